// Controls that show game state, in a window of their own, with a server at the other end.
#pragma once

#include <gtest/gtest.h>

#include "Engine/Event/EvtInput.h"
#include "Engine/Event/EvtOs.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiWindow.h"
#include "View/Composite/Cps.h"
#include "test/Client/InMap.h"
#include "test/Client/Item/ItemMessages.h"
#include "test/Const/SampleTables.h"
#include "test/PackedContent.h"

template <class Device>
class GameKitOn : PackedParts, public Device {
protected:
    using enum GameMessages::News;

    static constexpr AgentId kOwn = InMap::kOwn;
    static constexpr uint32_t kInventory = 1, kEquipment = 9;

    explicit GameKitOn(const std::vector<std::string>& folders = {"forms"}, ImgSize screen = {1024, 768})
        : PackedParts(folders) {
        Event(EvtType::kWindowSize, EvtWindowSize{screen.width, screen.height});
        FrameInitialize(Device::device);
        [[maybe_unused]] static const bool s_hasFonts = (UiRegisterFonts(), true);
        FrameFormLoad(FileIdToName(96337));
        UiIconOverlayListCreate();
        window = FrameCreate(kFrRoot, kFrFillsParent, 1, UiWindowProc<Window>);
        Live(16);
    }
    ~GameKitOn() override {
        onNotify = nullptr;
        UiIconOverlayListRelease();
        FrameShutdown();
        CpsShutdown();
        ModelShutdown();
    }

    // `place` counts from the upper left corner of the window.
    HFrame Put(FrameProc proc, Vec2 place, Vec2 size, uint32_t style = 0, UserWord createParam = 0) {
        const HFrame frame = FrameCreate(window, style, ++m_count, proc, createParam);
        FrameSetRect(frame, {place.x, FrameGetPlacement(window).size.y - place.y - size.y}, size);
        return frame;
    }
    void Say(uint32_t id, const std::vector<MessageValue>& values = {}) { world.Say(id, values); }
    void Live(uint32_t ms) {
        for (uint32_t step; ms; ms -= step) {
            step = std::min(ms, 50u);
            world.Pass(step);
            TextCacheUpdate(step);
        }
    }
    void Click(HFrame frame) {
        Live(16);
        const Vec2 middle = FrameMapPoint(frame, FrameGetPlacement(frame).size * 0.5f, kFrRoot);
        const Vec2 screen = FrameGetPlacement(kFrRoot).size, place = {middle.x / screen.x, middle.y / screen.y};
        Event(EvtType::kMouseMove, EvtMouse{kEvtNoButton, 0, place.x, place.y, 0, 0});
        Event(EvtType::kMouseDown, EvtMouse{0, 0, place.x, place.y, 1, 0});
        Event(EvtType::kMouseUp, EvtMouse{0, 0, place.x, place.y, 0, 0});
        Live(16);
    }

    InMap world;
    HFrame window;
    // Gets the notifications that the controls define themselves.
    static inline std::function<void(const FrNotify&)> onNotify;

private:
    class Window : public UiWindow {
        void OnChildNotify(const FrNotify& notify) override {
            if (onNotify && notify.code >= kFrFirstOwnNotify) onNotify(notify);
        }
    };
    template <class T>
    void Event(EvtType type, const T& data) {
        const EvtRecord event = {type, true, sizeof data, &data};
        EvtOsTrack(event);
        EvtDispatchEvent(ServiceState<EvtContext, kPropEvents>::Get(), event);
    }

    SampleTables m_tables;
    int32_t m_count = 0;
};
