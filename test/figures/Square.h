// The harbour's square as a player sees it: people who stand, walk, fight and have fallen, with their shadows and
// names.
#pragma once

#include "Ui/Game/Common/GmApi.h"
#include "test/View/Agent/ViewMap.h"

class Square : public ViewMap {
public:
    Square(HGrDevice device, ImgSize size);
    ~Square();

    // Calls `see` once, in the last frame, when the device's picture is complete.
    void Live(float seconds, std::function<void()> see = nullptr);

private:
    enum : AgentId { kCaster = 10, kFighter, kWalker, kFallen, kWolf, kGuard };

    void SetScene();
    void Act();

    HFrame m_view = 0;
};
