// Controls in a window that logs their notifications, as "child id:code=data".
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Frame/FrText.h"
#include "test/Engine/Frame/Fonts.h"
#include "test/Engine/Frame/FrameTest.h"

template <class Device>
class ControlTestOn : public FrameTestOn<Device> {
protected:
    using FrameTestOn<Device>::Event, FrameTestOn<Device>::Step;

    ControlTestOn() {
        DefineFonts();
        s_notices.clear();
        window = FrameCreate(kFrRoot, 0, 1, Window);
        FrameSetRect(window, {0, 0}, {1024, 768});
        Step();
    }

    HFrame Make(FrameProc proc, uint32_t style = 0, const FrRect& rect = {100, 100, 300, 140}, int32_t id = 7,
                UserWord createParam = 0) {
        HFrame control = FrameCreate(window, style, id, proc, createParam);
        FrameSetRect(control, {rect.x0, rect.y0}, {rect.Width(), rect.Height()});
        Step();
        return control;
    }
    // For tests without string files: texts are missing until DeliverText is called.
    static void ExpectTexts() { TextCacheSetFiles(0, 5000, 2); }
    static void DeliverText(HFrame frame, uint32_t item, const char16_t* text) {
        const FrTextReady ready = {item, text};
        IFrameMsgSend(IFrameGetRecord(frame), kFrTextReady, &ready);
    }
    static std::string TakeNotices() {
        std::string notices = std::exchange(s_notices, {});
        if (!notices.empty()) notices.pop_back();
        return notices;
    }

    // Sends a mouse event. `place` is relative to the client rectangle of `frame`.
    void Mouse(EvtType type, HFrame frame, Vec2 place, uint32_t modifiers = 0, uint32_t flags = 0) {
        place = FrameMapPoint(frame, place, FrameGetParent(window));
        if (type == EvtType::kMouseDown) m_held = 1;
        if (type == EvtType::kMouseUp) m_held = 0;
        Event(type, EvtMouse{type == EvtType::kMouseMove ? kEvtNoButton : 0, flags, place.x / 1024, place.y / 768,
                             m_held, modifiers});
        Step();
    }
    void Press(HFrame frame, Vec2 place, uint32_t modifiers = 0) {
        Mouse(EvtType::kMouseMove, frame, place);
        Mouse(EvtType::kMouseDown, frame, place, modifiers);
    }
    void MoveTo(HFrame frame, Vec2 place) { Mouse(EvtType::kMouseMove, frame, place); }
    void Release(HFrame frame, Vec2 place) { Mouse(EvtType::kMouseUp, frame, place); }
    void Click(HFrame frame, Vec2 place, uint32_t modifiers = 0) {
        Press(frame, place, modifiers);
        Release(frame, place);
    }
    void DoubleClick(HFrame frame, Vec2 place) {
        Click(frame, place);
        Mouse(EvtType::kMouseDown, frame, place, 0, kOsInputDoubleClick);
        Release(frame, place);
    }

    void KeyDown(uint32_t key, uint32_t modifiers = 0) {
        Event(EvtType::kKeyDown, EvtKey{OsKeyCode(key), 0, modifiers});
    }
    void KeyUp(uint32_t key) { Event(EvtType::kKeyUp, EvtKey{OsKeyCode(key), 0, 0}); }
    void Key(uint32_t key, uint32_t modifiers = 0) {
        KeyDown(key, modifiers);
        KeyUp(key);
    }
    void Type(std::u16string_view text) {
        for (char16_t c : text) Event(EvtType::kImeCharacter, EvtCharacter{c, 0, 0});
    }

    HFrame window;

private:
    static UserWord Window(const FrameMsg& msg, void* data, void* result) {
        if (msg.code == kFrChildNotify) {
            const auto& notify = FrameData<FrNotify>(data);
            if (notify.code >= kFrFirstOwnNotify) {
                s_notices += std::to_string(notify.childId) + ':' + std::to_string(notify.code);
                // Anything but a small number is a pointer, and isn't logged.
                const auto value = int64_t(FrameValue(notify.data));
                if (value && std::abs(value) < 100000) s_notices += '=' + std::to_string(value);
                s_notices += ' ';
            }
        }
        return FrameDefaultProc(msg, data, result);
    }

    uint32_t m_held = 0;
    static inline std::string s_notices;
};
using ControlTest = ControlTestOn<RecorderTest>;
