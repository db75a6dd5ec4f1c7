// Impostors: far away a model is one quad with a picture of itself, taken from the nearest of eight directions when it
// is first needed. Models of one file that face about the same way share their pictures, which lie in a few sheets;
// when these are full, the pictures that nobody looks at make room.
#pragma once

#include <memory>

#include "Base/rtl/Owned.h"
#include "Engine/Graphics/GrMatrix.h"
#include "Engine/Model/MdlFile.h"

struct ImpostorImage;
struct ImpostorView;
constexpr int32_t kMdlImpostorFade = 3 * kMdlTicksPerSecond / 2;

// What one model has.
struct ImpostorInstance {
    ~ImpostorInstance();

    std::shared_ptr<ImpostorImage> image;
    Owned<HGrModel> quad;
    ImpostorView* shown = nullptr;  // on the quad
    Vec3 position = {};
    Vec4 tilts[2] = {};           // of the quad, as seen along x and along y
    std::optional<int32_t> fade;  // from 0, the model alone, to kMdlImpostorFade; none before it is first seen
    uint32_t fadeTime = 0;
};

struct ImpostorPlace {
    Vec3 position, forward, up;
};
// `variant` is what its creation flags change in its looks.
std::unique_ptr<ImpostorInstance> ModelImpostorCreate(const ModelFiles& files, const ImpostorPlace& place,
                                                      uint32_t variant);
void ModelImpostorPlace(ImpostorInstance& instance, const ImpostorPlace& place);

// Lets the fade go on. True: the quad has its picture, and some of it is to be seen. The flags are ModelUpdateFlags.
bool ModelImpostorSelect(ImpostorInstance& instance, const Vec3& eye, float squaredDistance, uint32_t flags);
void ModelImpostorSetTransform(ImpostorInstance& instance, const Vec3& eye, const GrMatrixRows& toView, float scale);
// Shares an alpha between the quad and the model, and gives the model's. None: the quad has it all.
std::optional<uint8_t> ModelImpostorUpdateFade(ImpostorInstance& instance, uint8_t alpha);

bool MdlImpostorsAreShown();  // enabled, and not suppressed
void ModelImpostorsTick();    // before the models' clock goes on
