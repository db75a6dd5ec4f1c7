// The data of the props layer.
#pragma once

#include <unordered_map>

#include "Base/rtl/Owned.h"
#include "Engine/Map/Props/Props.h"
#include "Engine/Map/Props/PropsFormat.h"

struct PropModelFile {
    std::u16string name;
    ModelBounds bounds = {0, 0, 0};  // set when the first model is made from the file
    bool staysOpaque = false;        // even while it hides the camera's target
};

// A prop that hides the player fades after a delay. When it is out of the way again, it reappears sooner and faster.
struct PropOpacity {
    static constexpr float kDelaySeconds = 1.5f;
    void Update(bool hidesTarget, float seconds);

    float alpha = 1;
    float delay = kDelaySeconds;  // runs down before the prop fades, and up again before it reappears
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

    uint32_t lastFrame = 0;  // the last frame that advanced its animation
    // The last main pass that drew the prop, and where its models are in the layer's `drawn`.
    uint32_t lastMainPass = 0;
    uint32_t firstModel = 0, modelCount = 0;
};

// Views for developers. kPartCount colours each model by its number of parts.
enum class PropsDebugMode { kCollision, kObstacles, kBoth, kLight, kSounds, kPartCount, kOff };

struct PropsLayer {
    explicit PropsLayer(const Vec4& rect);
    std::span<const HGrModel> DrawnOf(const Prop& prop) const {
        if (prop.lastMainPass != currentMainPass) return {};
        return std::span(drawn).subspan(prop.firstModel, prop.modelCount);
    }

    // `files` and `props` don't grow after the import, because other data points into them.
    std::vector<PropModelFile> files;
    std::vector<Prop> props;
    std::unordered_map<uint32_t, uint32_t> numberOfId;
    std::unordered_map<uint32_t, PropTextureHook> hooks;
    PropsPathTables pathTables;

    Partition<Prop, &Prop::place> partition;
    std::vector<Prop*> alwaysVisible;
    float drawDistance;

    Vec3 eye = {}, toTarget = {};
    std::vector<Prop*> visible[2];  // by PropsPass
    std::vector<HGrModel> drawn;
    uint32_t currentMainPass = 1;  // begins at 1, because 0 in a prop means that no pass has drawn it

    bool fadesForView = true;  // whether props may fade while they hide the camera's target
    PropsDebugMode debugMode = PropsDebugMode::kOff;
    PropsCubeMapSource cubeMapSource = nullptr;
    Owned<HGrTexture> scenePicture;  // for props with kPropBendsPicture
};

void PropCreateModel(PropsLayer& layer, Prop& prop);
void PropsBindScenePicture(PropsLayer& layer);  // gives the current picture to the props that distort it
