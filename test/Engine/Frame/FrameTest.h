// Frames without a window, on a back-end that draws nothing. The screen has 1024 x 768 pixels, of one unit each.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstring>
#include <functional>
#include <map>
#include <string>

#include "Base/rtl/Str.h"
#include "Engine/Event/EvtContext.h"
#include "Engine/Event/EvtInput.h"
#include "Engine/Event/EvtOs.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Text/Text.h"
#include "test/Engine/Graphics/Recorder.h"

template <class Device>
class FrameTestOn : public Device {
protected:
    FrameTestOn() {
        EvtRegister();
        TextRegister();
        m_context = EvtContextCreate([](const EvtInfo&, const void*) {}, {});
        PropContextSetCurrent(m_context->prop);
        EvtDispatchQueued(*m_context);
        Event(EvtType::kWindowSize, EvtWindowSize{1024, 768});
        FrameInitialize(Device::device);
        Step();
        s_log.clear();
    }
    ~FrameTestOn() override {
        s_answers.clear();
        FrameShutdown();
        EvtContextEnd(*m_context);
        s_logged.clear();
    }

    template <class T>
    void Event(EvtType type, const T& data) {
        const EvtRecord event = {type, true, sizeof data, &data};
        EvtOsTrack(event);
        EvtDispatchEvent(*m_context, event);
    }
    void TakeInput() {  // handles the input of a real window
        EvtPumpWindowMessages(m_context->events);
        EvtDispatchQueued(*m_context);
    }
    void TakePosted() { EvtDispatchQueued(*m_context); }
    void Step(uint32_t ms = 16) {
        Event(EvtType::kElapsed, EvtNumber{ms});
        Event(EvtType::kFrame, EvtNumber{ms});
    }

    // The procedure of all frames here. It logs the messages that the test asks for, as "child id:code=value" (the
    // value of a notification is its code), and gives the test's answers.
    using Answer = std::function<void(void* data, void* result)>;
    static UserWord Proc(const FrameMsg& msg, void* data, void* result) {
        if (!msg.frame) return 0;
        const int32_t id = FrameGetId(msg.frame);
        if (std::ranges::count(s_logged, msg.code)) {
            s_log += std::to_string(id) + ':' + std::to_string(msg.code);
            if (msg.code == kFrChildNotify || msg.code == kFrNotify)
                s_log += '=' + std::to_string(FrameData<FrNotify>(data).code);
            else if (FrameValue(data) <= 1)
                s_log += '=' + std::to_string(FrameValue(data));
            s_log += ' ';
        }
        auto found = s_answers.find({id, msg.code});
        if (found == s_answers.end() || !found->second) return FrameDefaultProc(msg, data, result);
        Answer(found->second)(data, result);
        return 0;
    }
    static HFrame Make(int32_t id, HFrame parent = 0, uint32_t style = 0, const char16_t* name = nullptr) {
        return FrameCreate(parent, style, id, Proc, 0, name);
    }
    static void On(int32_t id, uint32_t code, Answer answer) { s_answers[{id, code}] = std::move(answer); }
    static void Log(std::initializer_list<uint32_t> codes) {
        s_logged = codes;
        s_log.clear();
    }
    static std::string TakeLog() {
        std::string log = std::exchange(s_log, {});
        if (!log.empty()) log.pop_back();
        return log;
    }

    static inline std::string s_log;

private:
    EvtContext* m_context;
    static inline std::vector<uint32_t> s_logged;
    static inline std::map<std::pair<int32_t, uint32_t>, Answer> s_answers;
};
using FrameTest = FrameTestOn<RecorderTest>;
