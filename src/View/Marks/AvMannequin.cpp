#include "View/Marks/AvMannequin.h"

#include <map>

#include "Base/rtl/NameKey.h"
#include "Download/DnApi.h"
#include "View/Composite/Cps.h"
#include "View/Stage/AvContext.h"

namespace {

constexpr uint32_t kPose = NameKey("ustdidl");
constexpr float kScale = 2.5f;

struct Mannequin {
    Vec3 position = {};
    Vec2 facing = {1, 0};
    CpsCreated<HCompositePlayer> figure;
};
std::map<uint32_t, Mannequin> s_mannequins;

Mannequin& At(uint32_t number) {
    EdCheck(number < kAvMannequins);
    return s_mannequins[number];
}

}  // namespace

void AvMannequinPlace(uint32_t number, const Vec3& position, Vec2 facing) {
    At(number).position = position;
    At(number).facing = facing;
}

void AvMannequinSet(uint32_t number, uint32_t appearance, std::span<const AvMannequinItem> items) {
    Mannequin& mannequin = At(number);
    mannequin.figure = CpsPlayerCreate(kCpsFullDetail, kCpsFullSize, appearance, mannequin.position);

    std::vector<CompositeId> worn;
    for (const AvMannequinItem& item : items) {
        CpsSetItem(mannequin.figure.composite, item.composite, item.dye, item.tint);
        worn.push_back(item.composite);
    }
    std::vector<uint32_t> files;
    CpsCollectManifestFiles(worn, files);
    DnRequestFiles(files, kDnFetchFirst);

    const HModel model = mannequin.figure.model;
    ModelSetPositionForward(model, mannequin.position, {mannequin.facing.x, mannequin.facing.y, 0});
    ModelPlaySequence(model, kPose);
    ModelSetScale(model, kScale);
}

void AvMannequinClear(uint32_t number) {
    if (s_mannequins.contains(number)) At(number).figure = {};
}

void AvMannequinDraw(const Vec3& eye, std::vector<HGrModel>& models) {
    for (const auto& [number, mannequin] : s_mannequins) {
        const bool isNear = Vec3LengthSquared(mannequin.position - eye) < kAvViewDistance * kAvViewDistance;
        if (mannequin.figure.model && isNear) ModelUpdate(mannequin.figure.model, &models, 0);
    }
}

void AvMannequinDestroyAll() { s_mannequins.clear(); }
