// An interface without a window, on a back-end that draws nothing.
#pragma once

#include "Engine/Event/EvtContext.h"
#include "Engine/Event/EvtInput.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Text/Text.h"
#include "bench/Measure.h"
#include "test/Engine/Graphics/IdleDevice.h"

class Interface {
public:
    Interface() {
        EvtRegister();
        TextRegister();
        m_context = EvtContextCreate([](const EvtInfo&, const void*) {}, {});
        PropContextSetCurrent(m_context->prop);
        EvtDispatchQueued(*m_context);
        FrameInitialize(m_device);
        Send(EvtType::kWindowSize, EvtWindowSize{1920, 1080});
    }
    ~Interface() {
        FrameShutdown();
        EvtContextEnd(*m_context);
    }

    // Applies `change` and draws the next picture. Returns the microseconds that both take.
    template <class Change>
    double Show(Change change) {
        return CostOf([&] {
            change();
            Send(EvtType::kElapsed, EvtNumber{16});
            Send(EvtType::kFrame, EvtNumber{16});
        });
    }

private:
    template <class T>
    void Send(EvtType type, const T& data) {
        EvtDispatchEvent(*m_context, {type, true, sizeof data, &data}, false);
    }

    const Owned<HGrDevice> m_device = CreateIdleDevice();
    EvtContext* m_context;
};
