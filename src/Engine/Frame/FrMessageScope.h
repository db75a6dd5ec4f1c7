// Marks that a message or a notice is being handled, for as long as the object lives. See FrameDeleteAfterMessages.
#pragma once

class FrMessageScope {
public:
    FrMessageScope();
    FrMessageScope(const FrMessageScope&) = delete;
    ~FrMessageScope();
};
