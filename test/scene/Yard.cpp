#include "test/scene/Yard.h"

#include <cmath>
#include <string>

#include "Base/rtl/NameKey.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlMaterial.h"

namespace {

enum File : uint32_t { kCrate = 1300001, kLantern = 1300002, kBanner = 1300003, kFigure = 1300004, kUrn = 1300005 };
enum DollFile : uint32_t { kDoll = 1300010, kLegs = 1300012, kChest, kArmor, kHead };
enum Sequence : uint32_t { kWalk = 2, kWave = 3, kWait = NameKey("sstdidl") };
constexpr uint32_t kHand = 39456;
constexpr Vec3 kEye = {60, -330, -120}, kTarget = {10, 0, -38};

}  // namespace

Yard::Yard(Exhibit exhibit) : m_exhibit(exhibit) {
    MdlSuspendReadiness(true);  // the pictures mustn't depend on the disk's speed
    HGrLight sun = GrLightCreate(GrLightKind::kDirectional, {190, 225, 255}, 0.6f);
    GrLightSetDirection(sun, MathVec3Normalize({0.45f, 0.6f, 0.7f}));
    GrLightSetSecondaryColor(sun, {120, 96, 84}, 0.6f);
    m_handles.push_back(sun);
    HGrMaterial ground = GrMaterialCreateFromColor(0xFF6E7A58, kGrMaterialTwoSided);
    m_ground = GrModelCreateDisc({0, 0, 0}, 48, 2000, GrMapping::kWhole, ground);
    m_handles.insert(m_handles.end(), {ground, m_ground});

    if (exhibit == Exhibit::kLife)
        PutLife();
    else if (exhibit == Exhibit::kCombined)
        PutCombined();
    else if (exhibit == Exhibit::kLevels)
        PutUrns();
    else
        PutImpostors();
}

void Yard::PutCombined() {
    const std::vector<uint32_t> bodies[] = {{kLegs}, {kChest, kHead}, {kLegs, kChest, kHead}, {kLegs, kArmor, kHead}};
    for (float x = -45; const std::vector<uint32_t>& pieces : bodies) {
        HModel body = Put(ModelCreateCombined(FileIdToName(kDoll), {}), {x, -70, 0}, 2.2f);
        ModelCombineFileIds(body, pieces);
        ModelPlaySequence(body, kWalk);
        x += 42;
    }
}

void Yard::PutUrns() {
    for (float x : {-58.0f, 17.0f, 92.0f}) ModelSetImpostorDistance(Put(kUrn, {x, -40, 0}, 0), INFINITY);
}

void Yard::PutImpostors() {
    for (float x = -95; uint32_t file : {kUrn, kLantern})
        for (float distance : {INFINITY, 1.0f}) {
            ModelSetImpostorDistance(Put(file, {x, 20, 0}, 0), distance);
            x += 58;
        }
}

void Yard::PutLife() {
    Put(kCrate, {-110, 40, 0}, 0.4f);
    Put(kCrate, {-140, 10, 0}, -0.3f);
    Put(kLantern, {-60, 60, 0}, 0);
    Put(kBanner, {120, 70, 0}, 0.2f);
    HModel waiting = Put(kFigure, {-10, 0, 0}, 2.8f);
    ModelPlaySequence(waiting, kWait);
    ModelPlaySequence(Put(kFigure, {50, 20, 0}, 1.9f), kWalk);
    HModel waving = Put(kFigure, {95, -30, 0}, 3.3f);
    ModelPlaySequence(waving, kWave);
    HModel carried = Put(kLantern, {}, 0);
    ModelSetScale(carried, 0.3f);
    ModelAttach(waiting, kHand, carried);
    m_models.pop_back();
}

Yard::~Yard() {
    MdlSuspendReadiness(false);
    for (HandleRec* handle : m_handles) HandleClose(handle);
}

HModel Yard::Put(uint32_t file, const Vec3& place, float turn) {
    return Put(ModelCreate(FileIdToName(file), place), place, turn);
}

HModel Yard::Put(HModel model, const Vec3& place, float turn) {
    ModelSetPosition(model, place, {std::sin(turn), std::cos(turn), 0});
    m_handles.push_back(model);
    m_models.push_back(model);
    return model;
}

std::vector<HGrModel> Yard::Step() {
    constexpr float kStep = 1.0f / 30;
    GrTransLoadIdentity(kGrStackProjection);
    GrTransPerspectiveFov(kGrStackProjection, 0.9f, 4000);
    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, kEye, kTarget, kModelUp);
    ModelViewChanged(kEye, MathVec3Normalize(kTarget - kEye));
    ModelSetWind({60, 20, 0});
    ModelAdvanceTime(kStep);
    GrTransLoadIdentity(kGrStackWorld);
    GrModelSetTransform(m_ground, 0);
    std::vector<HGrModel> drawn = {m_ground};
    for (size_t i = 0; i < m_models.size(); ++i) {
        // Moves the camera away from model to model, so that each shows less detail than the one before.
        if (m_exhibit == Exhibit::kLevels) ModelViewChanged({0, -1000 * float(i), 0}, kModelForward);
        ModelUpdate(m_models[i], &drawn, kStep);
    }
    GrModelBindViewList(drawn);
    return drawn;
}
