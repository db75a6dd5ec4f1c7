// An interface without a window, on a back-end that draws nothing.
#pragma once

#include <chrono>

#include "Engine/Event/EvtContext.h"
#include "Engine/Event/EvtInput.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Graphics/GrBackEnd.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Text/Text.h"

class Interface {
public:
    Interface() {
        GrBackEndSet(GrBackEndKind::kDx9, [](GrDeviceId, std::span<const uint8_t>) { return GrDdiResult::kOk; });
        m_device = GrDeviceCreate(GrBackEndKind::kDx9, 0, nullptr);
        GrDeviceSetMode(m_device, GrDevMode::kWindowed);
        EvtRegister();
        TextRegister();
        m_context = EvtContextCreate([](const EvtInfo&, const void*) {}, {});
        PropContextSetCurrent(m_context->prop);
        EvtDrain(*m_context);
        FrameInitialize(m_device);
        Send(EvtType::kWindowSize, EvtWindowSize{1920, 1080});
    }
    ~Interface() {
        FrameShutdown();
        EvtContextEnd(*m_context);
        HandleClose(m_device);
    }

    // A picture with what `change` does before it, in microseconds.
    template <class Change>
    double Show(Change change) {
        const auto start = std::chrono::steady_clock::now();
        change();
        Send(EvtType::kElapsed, EvtNumber{16});
        Send(EvtType::kFrame, EvtNumber{16});
        return std::chrono::duration<double, std::micro>(std::chrono::steady_clock::now() - start).count();
    }

private:
    template <class T>
    void Send(EvtType type, const T& data) {
        EvtDispatchEvent(*m_context, {type, true, sizeof data, &data}, false);
    }

    HGrDevice m_device;
    EvtContext* m_context;
};
