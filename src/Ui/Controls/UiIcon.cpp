#include "Ui/Controls/UiIcon.h"

#include <algorithm>
#include <list>

#include "Client/Item/ItCliNotices.h"
#include "Const/ConstMission.h"
#include "Download/DnApi.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Graphics/GrBuild.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "View/Composite/Cps.h"

namespace {

constexpr uint32_t kIconFlags = kGrTextureHasFullDetail | kGrTextureIsWritable;
constexpr ImgSize kCell = {56, 56};

// When the cache is full, it drops the least recently used icon.
class UiIconCache {
public:
    using Key = std::pair<uint32_t, uint32_t>;
    explicit UiIconCache(size_t capacity) : m_capacity(capacity) {}

    template <class Make>
    Owned<HGrTexture> Get(Key key, Make make) {
        EdCheck(key.first);
        if (const auto known = std::ranges::find(m_entries, key, &Entry::key); known != m_entries.end())
            m_entries.splice(m_entries.begin(), m_entries, known);
        else
            m_entries.push_front({key, Owned(make())});
        if (m_entries.size() > m_capacity) m_entries.pop_back();
        return Owned(HandleDuplicate(m_entries.front().texture.Get()));
    }
    void Forget(Key key) {
        m_entries.remove_if([&](const Entry& entry) { return entry.key == key; });
    }

private:
    struct Entry {
        Key key;
        Owned<HGrTexture> texture;
    };
    size_t m_capacity;
    std::list<Entry> m_entries;
};

struct Icons {
    // Icons is created before the windows that show icons. So it gets these notices first, and drops an outdated icon
    // before they draw it again.
    Icons() {
        for (const auto notice : {kItemChanged, kItemFilesArrived})
            changes.Listen(notice, [](uint32_t item) {
                UiIconForgetItem(item);
                FrameBroadcast(kUiItemIconChanged, item);
            });
        changes.Listen(kItemRemoved, [](const ItSlot& removed) { UiIconForgetItem(removed.item); });
        changes.Listen(kItemReplacedOld, UiIconForgetItem);
    }

    UiIconCache items{54}, pvpItems{54}, pvpUpgrades{54}, skills{64};
    Owned<HFrameImageList> overlays;
    Owned<HGrTexture> lock;
    NoticeListener changes;
};
Icons* s_icons;  // not destroyed when the program ends, since the graphics device no longer exists then

Icons& GetIcons() {
    if (!s_icons) s_icons = new Icons;
    return *s_icons;
}

enum Overlay : uint32_t { kFrame, kEmptySlot, kEliteFrame, kCross, kGlow, kOverlays };

// kFrame and kEmptySlot replace the earlier overlay. The others are laid over it.
void SetOverlay(HFrameImageList list, uint32_t cell, Overlay overlay) {
    const bool replaces = overlay == kFrame || overlay == kEmptySlot;
    EdCheck(GetIcons().overlays);
    FrameImageListCopyImage(list, cell, GetIcons().overlays, overlay,
                            kFrImageSecondStage | (replaces ? 0u : kFrImageBlend));
}

void GreyOut(HFrameImageList list, uint32_t cell) {
    FrTextureArea place;
    const Owned picture(FrameImageListGetImageRect(list, cell, place));
    GrTextureAdjustColor(picture, {.saturation = 0.25f});
    FrameImageListSetImage(list, cell, picture, {0, 0});
}

class MissionImage : public UiWindow {
    enum Child { kPicture, kCaption };

    void OnCreate(UserWord map) override {
        constexpr TextId kTextLoading = 691;
        const HFrame picture = FrameCreate(Frame(), kFrFillsParent, kPicture, CtlImgProc);
        FrameSetSortKey(picture, 1);
        if (!FrameGetStyle(Frame(), kUiMissionImageHasNoBorder))
            FrameHandlerPush(picture, UiCtlImageBorderProc, kUiBorderLiesAbove);
        if (!FrameGetStyle(Frame(), kUiMissionImageHasNoCaption)) {
            // The picture covers this caption as soon as it has arrived.
            const HFrame caption =
                FrameCreate(Frame(), kFrFillsParent | kCtlTextIsOneLine | kCtlTextIsCentered | kCtlTextIsMiddle,
                            kCaption, CtlTextProc, UserWord(TextEncodeId(kTextLoading)));
            FrameSetFont(caption, kStyleLabel);
            CtlTextSetColor(caption, 0xFFE6E6E6);
        }
        SetMap(uint32_t(map));
        FrameIgnoreMouse(Frame());
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == UiMissionImageSetMap) SetMap(UiMissionImageSetMap.Read(data));
        return true;
    }
    void SetMap(uint32_t map) const {
        constexpr uint32_t kPictureOfMap0 = 164483;  // not the one in its record
        constexpr GrArgb kMissing = 0xFFFF00FF;
        if (map >= kConstMaps) return CtlImgSetImage(Get(kPicture), {});
        const uint32_t file = map ? ConstMissionGet(map).picture : kPictureOfMap0;
        if (file) DnRequestFiles({&file, 1}, kDnFetchFirst);
        const Owned material = file ? UiLoadMaterial(file, 0, kFrStageFades | kFrStageClamps)
                                    : Owned(GrMaterialCreateFromColor(kMissing, kFrMaterialFlags));
        CtlImgSetImage(Get(kPicture), {material, {256, 256}});
    }
    void OnMeasure(const FrMeasure& measure) override {
        const float side = std::min(measure.width, measure.height);
        *measure.wanted = {side, side};
    }
};

}  // namespace

Owned<HGrTexture> UiIconGetItemTexture(uint32_t item) {
    return GetIcons().items.Get({item, 0}, [=] { return CpsLoadItemUiTexture(item); });
}

Owned<HGrTexture> UiIconGetPvpItemTexture(uint32_t pvpItem, uint32_t dye) {
    const ConstPvpItem& row = ConstItemPvpGetItem(pvpItem);
    return GetIcons().pvpItems.Get({pvpItem, dye},
                                   [&] { return CpsLoadUiTextureDyed(row.file, row.flags, dye, row.tint); });
}

Owned<HGrTexture> UiIconGetPvpUpgradeTexture(uint32_t upgrade) {
    const ConstPvpItem& row = ConstItemPvpGetUpgrade(upgrade);
    return GetIcons().pvpUpgrades.Get({upgrade, 0}, [&] { return CpsLoadUiTextureEx(row.file, row.flags); });
}

void UiIconForgetItem(uint32_t item) {
    if (s_icons) s_icons->items.Forget({item, 0});
}

void UiIconOverlayListCreate() {
    constexpr uint32_t kFile = 104946;
    EdCheck(!GetIcons().overlays);
    GetIcons().overlays.Reset(FrameImageListLoad({kImgArgb8888, kGrBlendByAlpha, kFrStageFades}, kCell, {256, 128},
                                                 FileIdToName(kFile), kOverlays));
}

void UiIconOverlayListRelease() { delete std::exchange(s_icons, nullptr); }

Owned<HFrameImageList> UiIconImageListCreate(uint32_t cellCount, UiIconFading fading) {
    const FrImageLook look = {kImgArgb8888, kGrBlendByAlpha, fading == UiIconFading::kWithFrame ? kFrStageFades : 0};
    Owned list(FrameImageListCreate(look, kCell));
    FrameImageListAdd(list, look);  // a second stage, for SetOverlay
    FrameImageListUpdate(list, kGrMaterialWaitForTextures, kGrSortByMaterial);
    while (cellCount--) FrameImageListAllocIndex(list);
    return list;
}

void UiIconSetSkillImage(HFrameImageList list, uint32_t cell, uint32_t skill, uint32_t flags) {
    constexpr uint32_t kLockFile = 122685;
    Icons& icons = GetIcons();
    if (flags & kUiIconIsLocked) {
        if (!icons.lock) icons.lock.Reset(GrTextureLoad(FileIdToName(kLockFile), kIconFlags));
        FrameImageListSetImage(list, cell, icons.lock, {0, 0});
        SetOverlay(list, cell, kFrame);
    } else if (const uint32_t file = skill ? UiSkillGetImageFile(skill) : 0) {
        const Owned picture =
            icons.skills.Get({skill, 0}, [=] { return GrTextureLoad(FileIdToName(file), kIconFlags); });
        FrameImageListSetImage(list, cell, picture, {4, 4});
        SetOverlay(list, cell, kFrame);
        if (ConstSkillGet(skill).flags & kSkillElite) SetOverlay(list, cell, kEliteFrame);
    } else {
        SetOverlay(list, cell, kEmptySlot);
    }
    if (flags & kUiIconHasGlow) SetOverlay(list, cell, kGlow);
    if (flags & kUiIconHasCross) SetOverlay(list, cell, kCross);
    if (flags & kUiIconIsDimmed) GreyOut(list, cell);
}

void UiIconSetImageFile(HFrameImageList list, uint32_t cell, const char16_t* fileName) {
    EdCheck(fileName && *fileName);
    FrameImageListSetImage(list, cell, Owned(GrTextureLoad(fileName, kIconFlags)), {0, 0});
    SetOverlay(list, cell, kFrame);
}

UserWord UiMissionImageProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<MissionImage>(msg, data, result);
}
