// While one of these lives, a message or a notice is under way: see FrameDeleteAfterMessages.
#pragma once

class FrMessageScope {
public:
    FrMessageScope();
    FrMessageScope(const FrMessageScope&) = delete;
    ~FrMessageScope();
};
