// The inside of the props layer.
#pragma once

#include <unordered_map>

#include "Base/rtl/Owned.h"
#include "Engine/Map/Props/Props.h"
#include "Engine/Map/Props/PropsFormat.h"

struct PropModelFile {
    std::u16string name;
    ModelBounds bounds = {0, 0, 0};  // known when the first model is made of it
    bool neverFades = false;
};

// One that hides the player waits, and then fades. It comes back sooner, and faster.
struct PropOpacity {
    static constexpr float kDelay = 1.5f;
    void Update(bool isOccluding, float seconds);

    float alpha = 1;
    float delay = kDelay;
};

struct Prop {
    PropPlacement placement;
    PropModelFile* file;
    const char16_t* textureName = nullptr;
    PartitionRecord place;

    Owned<HModel> model;
    uint32_t sequence = 0, sequenceFlags = 0;
    std::optional<GrColorChange> tint;
    uint32_t hookValue = 0;
    PropOpacity opacity;

    uint32_t lastFrame = 0;                   // in which its clock moved
    uint32_t lastMainPass = 0;                // in which it was drawn,
    uint32_t firstDrawn = 0, drawnCount = 0;  // and as which of the layer's `drawn`
};

enum class PropsDebugMode { kCollision, kObstacles, kBoth, kLight, kSounds, kPartCount, kOff };

struct PropsLayer {
    explicit PropsLayer(const Vec4& rect);
    std::span<const HGrModel> DrawnOf(const Prop& prop) const {
        if (prop.lastMainPass != mainPasses) return {};
        return std::span(drawn).subspan(prop.firstDrawn, prop.drawnCount);
    }

    std::vector<PropModelFile> files;  // as the layer's list
    std::vector<Prop> props;           // neither grows after the import: they are pointed to
    std::unordered_map<uint32_t, uint32_t> numberOfId;
    std::unordered_map<uint32_t, PropTextureHook> hooks;
    PropsPathTables pathTables;

    Partition<Prop, &Prop::place> partition;
    std::vector<Prop*> alwaysVisible;
    float drawDistance;

    Vec3 eye = {}, toTarget = {};
    std::vector<Prop*> visible[2];  // for each pass
    std::vector<HGrModel> drawn;
    uint32_t mainPasses = 1;

    bool isFading = true;
    PropsDebugMode debugMode = PropsDebugMode::kOff;
    PropsCubeMapSource cubeMapSource = nullptr;
    Owned<HGrTexture> picture;  // of the screen effects, as the models have it
};

void PropCreateModel(PropsLayer& layer, Prop& prop);
void PropsFollowPicture(PropsLayer& layer);
