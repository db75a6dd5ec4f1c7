// Items without a wearer: as models for the ground, and as pictures for the interface.
#include "Base/rtl/Log.h"
#include "Client/Item/ItCli.h"
#include "Const/ConstColor.h"
#include "Download/DnApi.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrBuild.h"
#include "View/Composite/CpsPlayer.h"

namespace {

constexpr uint32_t kPictureFlags = kGrTextureHasFullDetail | kGrTextureHasOneLevel | kGrTextureIsWritable;
constexpr ImgSize kPictureSize = {64, 64};
constexpr uint32_t kFallbackPicture = 54560, kFallbackMask = 54561;

uint32_t DefaultSex() {
    const CICompositePlayer* player = CpsGetPlayerOrDefault(nullptr);
    return player ? player->Sex() : 0;
}

// Returns null, and logs the reason, if there is no model for the item. Plain models can ignore `position`,
// because AvItemView places every model again.
HModel CreateItemModel(const ItItemInfo& item, const Vec3& position) {
    const CompositeId id = item.file;
    auto refuse = [&](const char* format) {
        LogPrintf(kLogProblem, format, id);
        return nullptr;
    };
    if (!CpsIsItemComposite(id)) return refuse("CICompositePlayer::CreateItemModel(): Composite id %u is not an item.");
    const CompositeRecord& record = *CpsDataGetRecord(id);
    if (const uint32_t plain = record.files[kCpsSlotPlainModel]) return ModelCreate(FileIdToName(plain), {});

    uint32_t sex = DefaultSex();
    if (!record.File(sex, kCpsSlotGeometry)) sex = 1 - sex;
    const uint32_t geometry = record.File(sex, kCpsSlotGeometry), profession = record.Profession();
    if (!geometry) return refuse("CICompositePlayer::CreateItemModel(): No geometry defined for composite id %u.");
    const uint32_t skeleton =
        profession < kConstProfessions ? CpsBuild{CpsDataGetHomeRace(profession), sex, profession}.Skeleton() : 0;
    if (!skeleton) return refuse("Composite: Failed to find skeleton for composite item %u");

    std::vector<uint32_t> files;
    CpsAddCompositeFiles(record, kCpsHalfSize, files);
    DnRequestFiles(files, kDnFetchFirst);
    const HModel model = CpsPlayerBuildModel(skeleton, kCpsHalfSize, position, kModelIgnoresFileTextures);
    ModelCombineFileIds(model, {&geometry, 1});
    CompositeComponent component;
    constexpr uint32_t kWaitsForTextures = 0;  // not kCpsTexMayLack, because nothing else is painted on this model
    component.Set(id, sex, kCpsHalfSize, kWaitsForTextures);
    component.SetItemDye(item.dye, item.flags, item.tint);
    component.Paint({CpsTexAtlasesOf(model), profession, sex, CpsDataGetCoveredComponent(id), kCpsHalfSize});
    return model;
}

}  // namespace

HModel CpsCreateItemModel(uint32_t item, const Vec3& position) {
    if (!item) return nullptr;
    const ItItemInfo& info = ItCliItemGetInfo(item);
    EdCheck(info.flags & kItemIsComposite);
    const HModel model = CreateItemModel(info, position);
    return model ? model : ModelCreate(u"", {});  // without a file, the model is a white pillar
}

uint32_t CpsGetItemGeometry(CompositeId id) {
    if (!CpsIsItemComposite(id)) {
        LogPrintf(kLogProblem, "CICompositePlayer::GetCompositeGeometry(): Composite id %u is not an item.", id);
        return 0;
    }
    const CompositeRecord& record = *CpsDataGetRecord(id);
    for (uint32_t file : {record.files[kCpsSlotPlainModel], record.File(DefaultSex(), kCpsSlotGeometry)})
        if (file) return file;
    LogPrintf(kLogProblem, "CICompositePlayer::GetCompositeGeometry(): Composite id %u does not have a geometry file.",
              id);
    return 0;
}

HGrTexture LoadUiTexture(uint32_t file, uint32_t itemFlags, uint32_t dye, uint32_t tint) {
    const uint32_t model = itemFlags & kItemIsComposite ? CpsGetItemGeometry(file) : file;
    if (!model) {
        LogPrintf(kLogProblem, "LoadUiTexture(): Composite %u does not have geometry.", file);
        return GrTextureCreateSolid(0xFFFFFFFF);
    }
    const ModelUiPictures stored = ModelUiImpostorLoad(FileIdToName(model), kPictureFlags, kPictureFlags);
    Owned picture(stored.image), mask(stored.mask);
    if (!picture) {
        picture.Reset(GrTextureLoad(FileIdToName(kFallbackPicture), kPictureFlags));
        mask.Reset(GrTextureLoad(FileIdToName(kFallbackMask), kPictureFlags));
        LogPrintf(kLogProblem, "LoadUiTexture(): Model (fileId = 0x%x) missing ui texture.", model);
    }
    if (!mask || ConstItemColorIsDefault(dye, itemFlags)) return picture.Release();

    const HGrTexture dyed = GrTextureCreateEmpty(kImgDxt3, kPictureSize, 0, kPictureFlags);
    GrTextureBltAll(dyed, {}, picture);
    GrTextureBltAll(dyed, {}, CpsTexMakeDyeLayer(picture, ConstItemColorGet(dye, itemFlags, tint), mask),
                    kCpsBltColors);
    return dyed;
}

// With kItemDyed, dye 0 means undyed. Without it, 0 would be a packed colour change.
HGrTexture CpsLoadUiTexture(uint32_t file) { return CpsLoadUiTextureEx(file, 0); }
HGrTexture CpsLoadUiTextureEx(uint32_t file, uint32_t itemFlags) { return CpsLoadUiTextureDyed(file, itemFlags, 0, 0); }
HGrTexture CpsLoadUiTextureDyed(uint32_t file, uint32_t itemFlags, uint32_t dye, uint32_t tint) {
    return LoadUiTexture(file, itemFlags | kItemDyed, dye, tint);
}
HGrTexture CpsLoadItemUiTexture(uint32_t item) {
    const ItItemInfo& info = ItCliItemGetInfo(item);
    return LoadUiTexture(info.file, info.flags, info.dye, info.tint);
}
