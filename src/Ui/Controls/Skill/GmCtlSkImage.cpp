#include "Ui/Controls/Skill/GmCtlSkImage.h"

#include "Client/Item/ItCli.h"
#include "Engine/Archive/File.h"
#include "Engine/Frame/Margins.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrProgram.h"
#include "Ui/Controls/Skill/GmCtlSkImageEffect.h"
#include "Ui/Controls/Skill/GmCtlTextureCache.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "View/Stage/AvNotices.h"
#include "View/Stage/AvSelect.h"

namespace {

constexpr uint32_t kEmptySlotFile = 265559, kFramesFile = 265556, kFrameCells = 12;

struct FrameLook {
    uint32_t cell;  // the next cell is for elite skills
    GrArgb color;
};
FrameLook GetFrameLook(uint32_t id, bool showsType) {
    constexpr uint32_t kWanderer = 10;  // the profession whose blessings have their own frame
    const SkillRecord& skill = ConstSkillGet(id);
    if (!id) return {0, 0xFFFFFFFF};
    if (!showsType) return {0, 0xFFC3C1BB};
    switch (skill.type) {
        case kSkillTypeCondition: return {4, 0xFFDFB13E};
        case kSkillTypeBlessing:
            return skill.profession == kWanderer ? FrameLook{10, 0xFFBE9F49} : FrameLook{6, 0xFFA8D438};
        case kSkillTypeCurse: return {8, 0xFFE93DB5};
    }
    return {2, 0xFF4E9C49};
}

// Makes the unit square with two sets of texture coordinates: one for the picture, whose margin is cut off, and one for
// a cell of the sheet of frames.
Owned<HGrGeoset> MakeFramedSquare(uint32_t cell) {
    constexpr float kCell = 56, kSheet = 256, kMargin = 1.0f / 16;
    constexpr uint32_t kColumns = 4;
    constexpr uint16_t kIndices[] = {0, 2, 1, 1, 2, 3};
    struct Vertex {
        Vec3 position;
        Vec2 picture, frame;
    } vertices[4];
    auto inPicture = [](float share) { return kMargin + share * (1 - 2 * kMargin); };
    // Half a pixel inside the cell, so that the next cell doesn't show.
    auto inSheet = [](uint32_t index, float share) {
        return (float(index) * kCell + 0.5f + share * (kCell - 1)) / kSheet;
    };
    for (uint32_t i = 0; i < 4; ++i) {  // first the two lower corners
        const float right = i % 2 == 1 ? 1 : 0, down = i < 2 ? 1 : 0;
        vertices[i] = {{right, 1 - down, 0},
                       {inPicture(right), inPicture(down)},
                       {inSheet(cell % kColumns, right), inSheet(cell / kColumns, down)}};
    }
    return Owned(GrGeosetCreate(kGrFvfPosition | kGrFvfTexture0 | kGrFvfTexture0 << 1, 4, vertices, kIndices));
}

// The textures and shapes that all skill images share.
class Atelier {
public:
    Atelier() {
        const bool isSimpleDevice = !GrDeviceHasCaps(kGrCapsPixelShaders) || GrDeviceHasCaps(kGrCapsNeedsPrograms);
        if (isSimpleDevice) cache.SetFormat({{kImgDxt1, {64, 64}}});  // saves memory
        cache.Acquire(kEmptySlotFile);
        for (uint32_t cell = 0; cell < kFrameCells; ++cell) m_squares[cell] = MakeFramedSquare(cell);
    }
    ~Atelier() {
        cache.Release(kEmptySlotFile);
        SkImageCacheRelease();
    }

    Owned<HGrModel> MakeModel(uint32_t file, uint32_t frameCell, bool isDimmed) const {
        const Owned picture = cache.Get(file ? file : kEmptySlotFile);
        const GrMaterialStage stages[] = {{picture, kGrBlendByAlpha, kUiStageTinted},
                                          {m_frames, kGrBlendByAlpha, kUiStageTinted, 1},
                                          {m_grey, kGrBlendByAlpha, kUiStageTinted}};
        const Owned material(
            GrMaterialCreate({stages, isDimmed ? 3u : 2u}, kFrMaterialFlags | kGrMaterialWaitForTextures));
        return UiMakeModel(m_squares[frameCell].Get(), material);
    }

    GmCtlTextureCache& cache = SkImageCacheAddRef();

private:
    Owned<HGrTexture> m_grey{GrTextureCreateSolid(0xC0404040)};
    Owned<HGrTexture> m_frames{GrTextureLoad(FileIdToName(kFramesFile), kGrTextureHasFullDetail)};
    std::array<Owned<HGrGeoset>, kFrameCells> m_squares;
};
Atelier* s_atelier;

class SkillImage : public UiWindow {
public:
    static void LoadShared() { s_atelier = new Atelier; }
    static void ReleaseShared() { delete std::exchange(s_atelier, nullptr); }

private:
    void OnCreate(UserWord) override {
        if (!FrameGetStyle(Frame(), kSkImageMarksUnmet)) return;
        Listen(kAvStatusChanged, [this](const AvStatusChange& change) {
            if (change.agent == AvSelectGetTarget()) ShowNeeds();
        });
        Listen(kAvComboStateChanged, [this] { ShowNeeds(); });
        Listen(kAvTargetChanged, [this] { ShowNeeds(); });
        Listen(kItemEquipped, [this](const ItEquipped& item) { OnWeapon(item.owner, item.slot); });
        Listen(kItemUnequipped, [this](const ItUnequipped& item) { OnWeapon(item.owner, item.slot); });
    }
    void OnDestroy() override { HoldPicture(0); }
    void OnWeapon(uint32_t inventory, uint32_t slot) {
        if (m_owner && slot == kEquipMainHand && inventory == SkGetInventoryId(m_owner)) ShowNeeds();
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case SkImageMsgPlayCapture:
                DestroyChild(kSkOverlayCapture);
                Show(kSkOverlayCapture, true);
                break;
            case SkImageMsgGetModel: SkImageMsgGetModel.Answer(result) = MakeModel(); break;
            case SkImageMsgSetOwner:
                if (Assign(m_owner, SkImageMsgSetOwner.Read(data))) ShowNeeds();
                break;
            case SkImageMsgSetAdrenaline: {
                const auto [value, total] = SkImageMsgSetAdrenaline.Read(data);
                if (const HFrame flames = Show(kSkOverlayAdrenaline, value < total))
                    SkAdrenalineSetFill(flames, float(value) / float(total));
                break;
            }
            case SkImageMsgSetAdrenalineTimer:
                if (const HFrame flames = Get(kSkOverlayAdrenaline))
                    SkAdrenalineSetCountdown(flames, SkImageMsgSetAdrenalineTimer.Read(data));
                break;
            case SkImageMsgSetDimmed:
                if (Assign(m_isDimmed, data != nullptr)) FrameContentClear(Frame());
                break;
            case SkImageMsgSetProgress: {
                const SkSeconds seconds = SkImageMsgSetProgress.Read(data);
                if (const HFrame bar = Show(kSkOverlayProgress, seconds.left > 0)) {
                    SkOverlayProgressSetColor(bar, GetLook().color);
                    SkOverlayProgressSet(bar, seconds);
                }
                break;
            }
            case SkImageMsgSetKeyLabel: {
                const uint32_t key = SkImageMsgSetKeyLabel.Read(data);
                EdCheck(key <= kKeyCount);
                if (const HFrame label = Show(kSkOverlayKey, key != kKeyCount)) SkKeyLabelSet(label, key);
                break;
            }
            case SkImageMsgSetRecharge: {
                const SkSeconds seconds = SkImageMsgSetRecharge.Read(data);
                if (const HFrame clock = Show(kSkOverlayRecharge, seconds.left > 0)) SkRechargeStart(clock, seconds);
                break;
            }
            case SkImageMsgShowDisabled: Show(kSkOverlayDisabled, data); break;
            case SkImageMsgShowUnusable: Show(kSkOverlayUnusable, data); break;
            case SkImageMsgShowReplaced: Show(kSkOverlayReplaced, data); break;
            case SkImageMsgShowHover: Show(kSkOverlayHover, data); break;
            case SkImageMsgShowPending: Show(kSkOverlayPending, data); break;
            case SkImageMsgShowActivating: Show(kSkOverlayActivating, data); break;
            case SkImageMsgShowDropTarget: Show(kSkOverlayDropTarget, data); break;
            case SkImageMsgSetHighlight: m_wantsHighlight = data; break;
            case SkImageMsgSetSkill: SetSkill(SkImageMsgSetSkill.Read(data)); break;
            default: return false;
        }
        ApplyPrecedence();
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kSkOverlayRecharge && notify.code == kSkRechargeEnded)
            SkImageMsgSetRecharge(Frame(), {});  // removes the clock
    }

    HFrame Show(SkOverlay overlay, bool isShown) const {
        if (!isShown) {
            DestroyChild(overlay);
            return 0;
        }
        const HFrame shown = Get(overlay);
        return shown ? shown : SkOverlayCreate(Frame(), overlay);
    }

    // Shows only one reason why the skill can't be used. But adrenaline also shows while the skill recharges, since it
    // is gathered then, too.
    void ApplyPrecedence() const {
        auto showUnless = [this](SkOverlay overlay, bool isHidden) {
            if (Get(overlay)) FrameShow(Get(overlay), !isHidden);
            return Get(overlay) && !isHidden;
        };
        const bool isUnusable = Get(kSkOverlayUnusable);
        const bool recharges = showUnless(kSkOverlayRecharge, isUnusable);
        const bool isPending = showUnless(kSkOverlayPending, isUnusable || recharges);
        const bool gathers = showUnless(kSkOverlayAdrenaline, isUnusable || isPending);
        Show(kSkOverlayHighlight, m_wantsHighlight && !(isUnusable || recharges || isPending || gathers || m_isUnmet));
    }

    void ShowNeeds() {
        const SkNeeds needs = SkGetTargetAndWeaponNeeds(m_skill, m_owner, FrameGetStyle(Frame(), kSkImageMarksUnmet));
        if (const HFrame marks = Show(kSkOverlayNeeds, needs != SkNeeds{})) SkNeedsSet(marks, needs);
        m_isUnmet = needs.isUnmet;
        ApplyPrecedence();
    }

    void SetSkill(uint32_t skill) {
        EdCheck(skill < kConstSkills);
        if (!Assign(m_skill, skill)) return;
        FrameContentClear(Frame());
        DestroyChild(kSkOverlayWait);
        HoldPicture(skill ? UiSkillGetImageFile(skill) : 0);
        if (const HFrame bar = Get(kSkOverlayProgress)) SkOverlayProgressSetColor(bar, GetLook().color);
        ShowNeeds();
    }
    void HoldPicture(uint32_t file) {
        if (file) s_atelier->cache.Acquire(file);
        if (const uint32_t before = std::exchange(m_file, file)) s_atelier->cache.Release(before);
    }

    FrameLook GetLook() const { return GetFrameLook(m_skill, FrameGetStyle(Frame(), kSkImageShowsType)); }
    Owned<HGrModel> MakeModel() const {
        uint32_t frameCell = GetLook().cell;
        if (ConstSkillGet(m_skill).flags & kSkillElite) ++frameCell;
        return s_atelier->MakeModel(m_file, frameCell, m_isDimmed);
    }
    void OnPaint(const FrPaint& paint) override {
        if (!paint.Wants(kFrLayerImage)) return;
        UiDrawStretched(Frame(), paint, MakeModel(), kFrLayerImage);
        if (m_file && !Get(kSkOverlayWait) && !FileExists(m_file)) SkOverlayCreate(Frame(), kSkOverlayWait, m_file);
    }
    void OnArrange(const FrArrange& arrange) override {
        FrRect rect = {0, 0, arrange.width, arrange.height};
        if (const HFrame label = Get(kSkOverlayKey)) MarginsPlaceFrame(label, kMarginsBottom | kMarginsRight, rect);
    }

    uint32_t m_skill = 0;
    uint32_t m_file = 0;  // the picture's file, which the texture cache keeps for this image; 0: none
    AgentId m_owner = 0;
    bool m_isDimmed = false, m_wantsHighlight = false, m_isUnmet = false;
};

}  // namespace

UserWord GmCtlSkImageProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<SkillImage>(msg, data, result);
}

HFrame SkDragBegin(HFrame from, const SkDrag& drag, Vec2 size) {
    const HFrame image = FrameCursorAttach(0, GmCtlSkImageProc, 0, size, size * 0.5f);
    SkImageMsgSetSkill(image, drag.skill);
    FrameDragBegin(from, kEvtLeftButton, 0, SkDrag::kKind, &drag, sizeof drag);
    return FrameIsValid(image) ? image : 0;
}

Owned<HGrModel> GmCtlSkBuildQuad(const FrRect& rect, HGrMaterial material, Vec2 textureOrigin, Vec2 textureSize) {
    EdCheck(material);
    return Owned(FrModelMakeQuad(rect, textureOrigin, textureOrigin + textureSize, material));
}

std::optional<uint32_t> GmKeyGetGlyph(uint32_t key) {
    constexpr uint32_t kDigits = 10, kFunctionKeys = 12;
    for (const uint32_t zero : {uint32_t('0'), uint32_t(kKeyPad0)}) {
        if (key == zero) return kDigits - 1;  // the label of 0 follows that of 9
        if (key > zero && key < zero + kDigits) return key - zero - 1;
    }
    if (key >= kKeyF1 && key < kKeyF1 + kFunctionKeys) return kDigits + key - kKeyF1;
    return {};
}
