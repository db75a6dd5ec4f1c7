#include "Ui/Controls/GmDoll.h"

#include <algorithm>
#include <optional>

#include "Client/Item/ItCli.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/ModelArrival.h"
#include "Ui/Controls/GmDollStage.h"
#include "Ui/Kit/UiWindow.h"

namespace {

constexpr uint32_t kAllParts = 0xFF;

class Doll : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.style |= kFrView; }

private:
    void OnCreate(UserWord) override {
        if (Has(kGmDollHasGlow)) m_backdrop.emplace();
        SetInteraction({});
    }
    bool OnMessage(uint32_t code, void* data, void*) override;
    void OnRender(const FrRender& draw) override;

    void OnMouseDown(const FrameMouseMsg& mouse) override {
        FrameMouseMsg copy = mouse;  // the data of notifications can't be const
        if (m_interaction.isTurnable) EvtOsCaptureMouse(uint32_t(mouse.button));
        FrameNotifyParent(Frame(), kGmDollPressed, &copy);
    }
    void OnMouseOver(bool isOver) override { FrameNotifyParent(Frame(), kGmDollHovered, FrameDataFromValue(isOver)); }
    void OnMouseLook(const FrameMouseMsg& mouse) override {
        constexpr float kZoomSpeed = 2, kTurnSpeed = 4;
        if (mouse.heldButtons & kEvtMiddleHeld) return Zoom(mouse.y * kZoomSpeed);
        m_camera.TurnBy(-mouse.x * kTurnSpeed);
    }
    void OnMouseWheel(const FrameMouseMsg& mouse) override {
        constexpr float kWheelSpeed = 0.001f;
        Zoom(float(mouse.WheelTurn()) * kWheelSpeed);
    }
    void Zoom(float share) {
        if (m_interaction.MayZoom() && !m_isZoomFixed) m_camera.ZoomBy(share);
    }

    bool Has(GmDollStyle style) const { return FrameGetStyle(Frame(), style); }
    void SetInteraction(const GmDollInteraction& interaction);
    void SetAppearance(AppearanceWord appearance);
    void SetComposite(HComposite composite, bool isZoomFixed);
    void SetItem(const GmDollItem& item);
    void ChangeDisplay(const GmDollDisplayChange& change);

    void Forget();
    void Build();
    void RebuildIfFilesArrived();
    void SetUpFigure();
    void Dress(uint32_t slot, bool isAtOnce = false) const;
    void ApplyHeight() const;
    void ApplyParts() const;
    void ApplyCape() const;
    std::vector<HGrModel> Animate(float seconds);

    AppearanceWord m_appearance = 0;
    std::array<uint32_t, kEquipSlots> m_items = {}, m_dyes = {};
    uint32_t m_hiddenParts = 0, m_display = 0, m_team = 0;
    std::optional<GuildCape> m_cape;
    GmDollInteraction m_interaction;
    bool m_isZoomFixed = false;
    float m_pause = 0, m_alpha = 1;

    Owned<HComposite> m_composite;
    HCompositePlayer m_built = nullptr;  // m_composite, if the doll has built it itself; otherwise null
    Owned<HModel> m_model;
    GmDollCamera m_camera;
    GmDollLights m_lights;
    std::optional<GmDollBackdrop> m_backdrop;
};

bool Doll::OnMessage(uint32_t code, void* data, void*) {
    switch (code) {
        case GmDollPause: m_pause = GmDollPause.Read(data); break;
        case GmDollSetAppearance: SetAppearance(GmDollSetAppearance.Read(data)); break;
        case GmDollSetGlow:
            if (m_backdrop) m_backdrop->SetColor(GmDollSetGlow.Read(data));
            break;
        case GmDollHideParts:
            m_hiddenParts = GmDollHideParts.Read(data) & kAllParts;
            ApplyParts();
            break;
        case GmDollSetComposite:
        case GmDollSetCompositeFixed:
            SetComposite(GmDollSetComposite.Read(data), code == GmDollSetCompositeFixed);
            break;
        case GmDollSetItem: SetItem(GmDollSetItem.Read(data)); break;
        case GmDollSetInteraction: SetInteraction(GmDollSetInteraction.Read(data)); break;
        case GmDollSetAlpha: m_alpha = std::clamp(GmDollSetAlpha.Read(data), 0.0f, 1.0f); break;
        case GmDollSetCape:
            m_cape = GmDollSetCape.Read(data) ? std::optional(*GmDollSetCape.Read(data)) : std::nullopt;
            ApplyCape();
            break;
        case GmDollSetTeam:
            m_team = GmDollSetTeam.Read(data);
            ApplyCape();
            break;
        case GmDollChangeDisplay: ChangeDisplay(GmDollChangeDisplay.Read(data)); break;
        case GmDollSetPreset: m_camera.Request(GmDollSetPreset.Read(data)); break;
        case GmDollSetArmour: {
            const GmDollArmour armour = GmDollSetArmour.Read(data);
            Build();
            if (m_built) CpsSetItem(m_built, armour.id, armour.dye, armour.tint);
            break;
        }
        default: return false;
    }
    return true;
}

void Doll::SetInteraction(const GmDollInteraction& interaction) {
    constexpr uint32_t kHandFile = 122693;
    constexpr uint32_t kToTurn = kFrTakesRight, kToZoom = kFrTakesMiddle | kFrTakesWheel;
    m_interaction = interaction;
    m_camera.SetGoalOfNextZoom(interaction.mayZoomTo);
    uint32_t taken = kFrTakesLeft | kFrTakesHover;
    if (interaction.isTurnable) taken |= kToTurn;
    if (interaction.MayZoom()) taken |= kToZoom;
    FrameSetMouseFlags(Frame(), taken, kToTurn | kToZoom);
    if (interaction.hasHandCursor)
        FrameSetCursorImage(Frame(), FileIdToName(kHandFile), {16, 16});
    else
        FrameSetCursor(Frame(), kFrCursorArrow);
}

// The figure. It is built only when it is needed, since windows often set many things before they show it.

void Doll::Forget() {
    m_built = nullptr;
    m_composite.Reset();
    m_model.Reset();
}

void Doll::Build() {
    if (m_composite) return;
    const uint32_t flags =
        kCpsFullDetail | kCpsOnlyBuiltItems | (Has(kGmDollHasSecondSkeleton) ? uint32_t(kCpsSecondSkeleton) : 0);
    const AppearanceWord appearance = m_appearance ? m_appearance : CharDataPackField(kAppearanceProfession, 1);
    CpsCreated<HCompositePlayer> made =
        CpsPlayerCreate(flags, Has(kGmDollIsSmall) ? kCpsHalfSize : kCpsFullSize, appearance);
    m_built = made.composite.Release();
    m_composite.Reset(m_built);
    m_model = std::move(made.model);
    SetUpFigure();
}

// A figure that was built before its files had arrived stays invisible, so it has to be built again.
void Doll::RebuildIfFilesArrived() {
    if (!m_model || !ModelMissingFilesArrived(m_model)) return;
    if (!m_built) return FrameNotifyParent(Frame(), kGmDollFilesArrived);
    const Owned replaced(m_built);
    m_composite.Release();
    Build();
    CpsTakeItems(m_built, replaced);
}

void Doll::SetUpFigure() {
    ModelSetPosition(m_model, {}, kModelForward);
    ApplyHeight();
    ApplyParts();
    ApplyCape();
    constexpr bool kAtOnce = true;
    for (uint32_t slot = 0; slot < kEquipSlots; ++slot) Dress(slot, kAtOnce);
    m_camera.Restart();
}

void Doll::SetAppearance(AppearanceWord appearance) {
    m_appearance = appearance;
    if (!m_built) return;
    const bool isUpdated = appearance && CpsUpdateAppearance(m_built, appearance);
    if (!isUpdated) return Forget();
    ApplyHeight();
}

void Doll::SetComposite(HComposite composite, bool isZoomFixed) {
    Owned given(HandleDuplicate(composite));  // before Forget, since it may be the doll's own composite
    Forget();
    m_isZoomFixed = composite && isZoomFixed;
    if (!composite) return;
    m_composite = std::move(given);
    m_model.Reset(CpsGetModel(composite));
    SetUpFigure();
}

void Doll::SetItem(const GmDollItem& item) {
    EdCheck(item.slot < kEquipSlots);
    m_items[item.slot] = item.item && ItCliItemExists(item.item) ? item.item : 0;
    m_dyes[item.slot] = item.dye;
    Dress(item.slot);
}

// A composite that the caller provides has its own armour, so only its hands are changed.
void Doll::Dress(uint32_t slot, bool isAtOnce) const {
    const bool isHand = slot == kEquipMainHand || slot == kEquipOffHand;
    if (!m_composite || (!m_built && !isHand)) return;
    uint32_t flags = isAtOnce ? uint32_t(kUiCharStandsAtOnce) : 0;
    if (m_display & kGmDollHidesHeadgear) flags |= kUiCharHidesHeadgear;
    if (m_display & kGmDollHidesCostume) flags |= kUiCharHidesCostume;
    if (m_display & kGmDollHidesCostumeHead) flags |= kUiCharHidesCostumeHead;
    UiCharModelSetItem(m_composite, m_model, m_items, m_dyes, slot, flags);
}

void Doll::ChangeDisplay(const GmDollDisplayChange& change) {
    const uint32_t before = m_display;
    m_display = (m_display & ~change.clear) | change.set;
    const uint32_t changed = before ^ m_display;
    if (changed & kGmDollHidesCape) ApplyCape();
    if (changed & kGmDollHidesHeadgear) Dress(kEquipHead);
    if (changed & kGmDollHidesCostume) Dress(kEquipCostume);
    if (changed & kGmDollHidesCostumeHead) Dress(kEquipCostumeHead);
}

void Doll::ApplyHeight() const {
    constexpr float kUsualHeight = 72, kLargestScale = 10000;  // ModelSetScale only accepts smaller ones
    const float scale = kUsualHeight / ModelGetBounds(m_model, kGmDollBodyBounds).top;
    if (m_built && Has(kGmDollHasUsualHeight) && scale > 0 && scale < kLargestScale) ModelSetScale(m_model, scale);
}

void Doll::ApplyParts() const {
    if (!m_built) return;
    const uint32_t shownParts = ~m_hiddenParts;
    // First the parts of the body, then the items on them.
    CpsPlayerShowComponents(m_built, shownParts, m_hiddenParts, shownParts, m_hiddenParts);
}

void Doll::ApplyCape() const {
    if (!m_built) return;
    if (m_display & kGmDollHidesCape || (!m_cape && !m_team)) return CpsClearEmblem(m_built);
    if (m_cape)
        CpsSetEmblem(m_built, *m_cape, m_team);
    else
        CpsSetTeamEmblem(m_built, m_team);
}

// Drawing.

std::vector<HGrModel> Doll::Animate(float seconds) {
    // Nothing is drawn if all parts are hidden. But the parts of a composite from the caller can't be hidden.
    if (m_hiddenParts == kAllParts && (m_built || !m_composite)) return {};
    RebuildIfFilesArrived();
    Build();
    CpsUpdate();
    std::vector<HGrModel> drawn;
    ModelPushView();
    ModelViewChanged(m_camera.Eye(), MathVec3Normalize(m_camera.Target() - m_camera.Eye()));
    ModelSetAlpha(m_model, uint8_t(m_alpha * 255));
    ModelUpdate(m_model, &drawn, m_pause > 0 ? 0 : seconds);
    ModelPopView();
    m_pause = std::max(m_pause - seconds, 0.0f);
    m_camera.Advance(m_model, seconds);
    if (!ModelIsBuilt(m_model)) drawn.clear();  // it would be a white pillar
    return drawn;
}

void Doll::OnRender(const FrRender& draw) {
    constexpr float kFarPlane = 250;
    const std::vector<HGrModel> drawn = Animate(draw.seconds);
    for (GrStack stack : {kGrStackProjection, kGrStackView, kGrStackWorld}) GrTransPush(stack);
    GrDevicePushHaze(nullptr);
    GrDeviceSetHaze(nullptr, 0, 0, 0);
    GrDeviceSetHazeHeight(nullptr, 0, 0);
    if (m_backdrop) m_backdrop->Draw(Frame(), draw.seconds, m_alpha);

    if (!drawn.empty()) {
        GrDeviceClear(nullptr, kGrClearDepth, 0);
        GrTransLoadIdentity(kGrStackView);
        GrTransLookAt(kGrStackView, m_camera.Eye(), m_camera.Target(), kModelUp);
        FrameSetFieldOfView(Frame(), m_camera.FieldOfView(), kFarPlane);
        GrModelBindViewList(drawn);
        m_lights.Render(drawn, m_camera.Angle());
    }
    GrDevicePopHaze(nullptr);
    for (GrStack stack : {kGrStackProjection, kGrStackView, kGrStackWorld}) GrTransPop(stack);
}

}  // namespace

UserWord GmDollProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Doll>(msg, data, result); }
