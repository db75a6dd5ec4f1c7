// The device behind the handle: its settings, and the commands that were written since the last submit.
#pragma once

#include <array>
#include <memory>
#include <string>
#include <vector>

#include "Engine/Graphics/GrDebug.h"
#include "Engine/Graphics/GrInt.h"

struct GrHaze {
    GrArgb color = 0;
    float start = 0, end = 0;
    float low = 0, high = 0;
};

class CIGrDevice : public GrIdObject {
public:
    explicit CIGrDevice(GrBackEndKind kind);
    ~CIGrDevice() override;

    GrDeviceId DeviceId() const { return {Id()}; }
    GrCommandBuffer& Buffer(uint32_t index) {
        // A buffer can't grow while it is being executed, so the next one takes its commands.
        if (index == m_runningBuffer) index = (index + 1) % kBuffers;
        return m_buffers[index];
    }
    template <class Command>
    Command& Add(size_t tailBytes = 0) {
        return Buffer(kGrBufferDrawing).Add<Command>(tailBytes);
    }

    // Passes everything written so far to the back-end. Commands that the layer writes meanwhile go into a later
    // buffer.
    bool Submit();
    bool IsSubmitting() const { return m_runningBuffer != kNoBuffer; }
    bool ApplySettings();  // sends the settings that have changed

    // Drawing begins a frame if none is open. A frame consists of scenes, which are submitted one by one.
    void BeginScene();
    bool EndScene();
    void EndFrame();
    bool IsSceneOpen() const { return m_isSceneOpen; }
    bool IsFrameOpen() const { return m_isFrameOpen; }

    const GrBackEndKind backEnd;
    struct Setting {
        uint32_t value = 0;
        bool isPresent = false;
    };
    using Settings = std::array<Setting, uint32_t(GrDevSetting::kCount)>;
    std::array<Settings, uint32_t(GrDevMode::kNone)> settings;  // by window mode; kNone is the number of modes
    GrDevMode mode = GrDevMode::kNone;
    uint32_t dirty = kGrDirtyAll;
    std::u16string title;
    uint32_t resets = 0;
    bool wasReset = false;  // the device was reset since the last frame, so the next frame isn't shown

    std::vector<GrHaze> haze = {{}};  // a stack; the last entry is in use
    std::vector<Vec4> shaderConstants;
    GrRef<CIGrTexture> cursor;
    GrRef<CIGrTexture> renderTarget;
    GrLayerTotals layerTriangles{};  // for each layer, the triangles drawn since the device was created
    uint32_t debugView = 0;
    std::unique_ptr<GrDebugView> debug;

private:
    static constexpr uint32_t kBuffers = 3;
    static constexpr uint32_t kNoBuffer = kBuffers;

    void AddFrameTime();

    GrCommandBuffer m_buffers[kBuffers];
    uint32_t m_runningBuffer = kNoBuffer;  // the index of the buffer that is being executed
    bool m_isFrameOpen = false;
    bool m_isSceneOpen = false;
    uint64_t m_lastFrameEnd = 0;  // from TimeGetFileTime
    HGrPerfGraph m_frameTimes;
};

// For both, a null handle means the current device. GrDeviceFind returns null if there is none.
CIGrDevice* GrDeviceFind(HGrDevice handle);
CIGrDevice& GrDeviceGet(HGrDevice handle);
