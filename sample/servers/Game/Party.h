// Who plays together.
#pragma once

#include "sample/servers/Common/World.h"

class Party : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
};
