// Impostors: a model that is far away is drawn as a single quad, with a picture of the model. There are pictures from
// eight directions, each of which is taken when it is first needed. Models of the same file that face about the same
// way share their pictures. A few texture sheets store all pictures. When the sheets are full, the least wanted
// pictures are removed.
#pragma once

#include <memory>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrMatrix.h"
#include "Engine/Model/MdlFile.h"

struct ImpostorImage;
struct ImpostorView;
constexpr int32_t kMdlImpostorFade = 3 * kMdlTicksPerSecond / 2;  // 1.5 seconds, in ticks

// The impostor of one model.
struct ImpostorInstance {
    ~ImpostorInstance();

    std::shared_ptr<ImpostorImage> image;
    Owned<HGrModel> quad;
    ImpostorView* shown = nullptr;  // the picture on the quad
    Vec3 position = {};
    // The rotations that tilt the quad like the model: one for a camera that looks along x, and one for a camera that
    // looks along y.
    Vec4 tilts[2] = {};
    // `fade` is 0 while only the model is visible, and kMdlImpostorFade while only the quad is. It has no value before
    // the first ModelImpostorSelect.
    std::optional<int32_t> fade;
    uint32_t fadeTime = 0;  // when `fade` last changed
};

struct ImpostorPlace {
    Vec3 position, forward, up;
};
// `variant` has those ModelCreateFlags that change how the model looks.
std::unique_ptr<ImpostorInstance> ModelImpostorCreate(const ModelFiles& files, const ImpostorPlace& place,
                                                      uint32_t variant);
void ModelImpostorPlace(ImpostorInstance& instance, const ImpostorPlace& place);

// Advances the fade between the model and its impostor, and puts the right picture on the quad. Returns true if the
// quad is visible, at least in part. `flags` are ModelUpdateFlags.
bool ModelImpostorSelect(ImpostorInstance& instance, const Vec3& eye, float squaredDistance, uint32_t flags);
void ModelImpostorSetTransform(ImpostorInstance& instance, const Vec3& eye, const GrMatrixRows& toView, float scale);
// Divides `alpha` between the quad and the model, and returns the model's share, or nothing if only the quad is
// visible.
std::optional<uint8_t> ModelImpostorUpdateFade(ImpostorInstance& instance, uint8_t alpha);

bool MdlImpostorsAreShown();  // returns true if impostors are enabled and not suppressed
void ModelImpostorsTick();    // call this before the models' clock advances
