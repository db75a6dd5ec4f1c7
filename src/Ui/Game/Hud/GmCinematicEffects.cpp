// What a cinematic shows on top of the world: bars, fades, subtitles and the skip button.
#include "Client/Mission/MsCli.h"
#include "Const/ConstFont.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Game/Camera/GmLabel.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "View/Cinematic/CiCli.h"

namespace {

constexpr GrArgb kBlack = 0xFF000000, kWhite = 0xFFFFFFFF;

void Fill(HFrame image, GrArgb color, uint32_t operation = kGrBlendByAlpha) {
    const Owned texture(GrTextureCreateSolid(color));
    const GrMaterialStage stage = {texture, operation, kFrStageFades};
    CtlImgSetImage(image, {Owned(GrMaterialCreate({&stage, 1}, kFrMaterialFlags)), {1, 1}});
}

class Effects : public UiWindow {
    enum Child { kSkip, kLowerBar, kUpperBar, kVeil, kLabel, kTally, kSubtitle };
    enum SortKey : int32_t { kBelowLabel = -1, kAboveLabel = 1, kAboveBars = 2 };

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        RegisterKey();
        if (FrameGetStyle(Frame(), kGmCinematicBeginsDark))
            FadeOut({.seconds = 0, .color = kBlack, .blend = kGrBlendByAlpha});
        Listen(kMsPermissionsChanged, [this] { RegisterKey(); });
        Listen(kCinematicBegan, &Effects::Begin);
        Listen(kCinematicEnded, [this] { End(); });
        Listen(kGmShowCinematicBars, [this](bool isOn) { ShowBars(isOn); });
        Listen(kCinematicSubtitle, &Effects::ShowSubtitle);
        Listen(kCinematicSkipTally, &Effects::ShowTally);
        Listen(kCinematicCantBeSkipped, [this] { DisableSkip(); });
        Listen(kCinematicFadeOut, &Effects::FadeOut);
        Listen(kCinematicFadeIn, &Effects::FadeIn);
        Listen(kCinematicTitleCard, [this](const CinematicTitleCard& card) {
            GmLabelCreate(
                Frame(), kLabel,
                {.title = card.title, .subtitle = card.subtitle, .seconds = float(card.ms) / 1000, .color = kWhite});
        });
    }
    // Replaces the child if it exists.
    HFrame Add(Child id, FrameProc proc, uint32_t style, SortKey sortKey, UserWord param = 0) const {
        DestroyChild(id);
        const HFrame child = FrameCreate(Frame(), style, id, proc, param);
        FrameSetSortKey(child, sortKey);
        return child;
    }

    // Lets the designers of cinematics toggle the bars with a key.
    void RegisterKey() const {
        FrameKeyUnregisterAll(Frame());
        if (MsCliAllowsFreeCamera()) FrameKeyRegister(Frame(), 'B', kFrKeyFirst | kFrKeyCtrl | kFrKeyShift);
    }
    void OnKeyDown(const FrameKeyMsg&) override { ShowBars(!Get(kLowerBar)); }
    void ShowBars(bool isOn) const {
        for (Child id : {kLowerBar, kUpperBar}) {
            if (isOn)
                Fill(Add(id, CtlImgProc, kUiStacked, kAboveLabel), kBlack);
            else
                DestroyChild(id);
        }
    }

    void Begin(bool hasScript) {
        constexpr TextId kTextSkip = 755, kTextTitle = 47340, kTextSubtitle = 47341;
        m_hasScript = hasScript;
        Add(kSkip, UiCtlBtnProc, kUiStacked | kUiBtnHasFace | kCtlBtnIsWider | kCtlBtnTakesEscape, kAboveBars,
            UserWord(TextEncodeId(kTextSkip)));
        Add(kTally, CtlTextProc, kUiStacked | kFrHidden, kAboveBars);
        ShowBars(true);
        if (hasScript) return;

        // There is nothing to see but a black screen with a title card, which stays until End removes it.
        constexpr float kForeverSeconds = 5000;
        FadeOut({.seconds = 0, .color = kBlack, .blend = kGrBlendByAlpha});
        GmLabelCreate(Frame(), kLabel,
                      {.title = TextEncodeId(kTextTitle),
                       .subtitle = TextEncodeId(kTextSubtitle),
                       .seconds = kForeverSeconds,
                       .color = kWhite});
    }
    void End() {
        for (Child id : {kSkip, kTally, kSubtitle}) DestroyChild(id);
        ShowBars(false);
        FadeIn(0.5f);
        if (!m_hasScript) DestroyChild(kLabel);  // a script's title card disappears by itself
    }

    void DisableSkip() const {
        if (Get(kSkip)) FrameEnable(Get(kSkip), false);
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kSkip || notify.code != kCtlBtnActivated) return;
        DisableSkip();
        CiCliRequestSkip();
    }
    void ShowTally(const CinematicSkipTally& tally) {
        constexpr TextId kTextTally = 756;
        if (!Get(kTally)) return;
        FrameShow(Get(kTally), tally.wanting);
        CtlTextSetText(Get(kTally), TextEncodeFormat(kTextTally, {{kNum1, tally.wanting}, {kNum2, tally.players}}));
        FrameInvalidateLayout(Frame());
    }
    void ShowSubtitle(const CinematicSubtitle& subtitle) {
        const HFrame text = Add(kSubtitle, CtlTextMlProc, kUiStacked, kAboveBars);
        FrameIgnoreMouse(text);
        FrameSetFont(text, kStyleSubtitle);
        CtlTextMlSetGlyphFlags(text, kGrTextShadow);
        CtlTextMlSetText(text, subtitle.text);
        GmRestartTimer(Frame(), 0, float(subtitle.ms) / 1000);
    }
    void OnTimer(const FrTimer&) override { DestroyChild(kSubtitle); }

    void FadeOut(const CinematicFade& fade) {
        if (!Get(kVeil)) FrameSetAlpha(Add(kVeil, CtlImgProc, kFrFillsParent, kBelowLabel), 0);
        Fill(Get(kVeil), fade.color, fade.blend);
        if (fade.seconds > 0)
            FrameFadeIn(Get(kVeil), fade.seconds);
        else
            GmSetAlphaNow(Get(kVeil), 1);
    }
    void FadeIn(float seconds) {
        if (Get(kVeil)) FrameFadeOutAndDestroy(Get(kVeil), seconds);
    }

    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = measure.Available(); }
    void OnArrange(const FrArrange& area) override {
        const float bar = GmCinematicBarHeight(area.ClientSize());
        auto placeIn = [&](const FrRect& rect, Child id, uint32_t flags) {
            UiStack stack(area);
            stack.rect = rect;
            stack.Place(Get(id), flags);
        };
        const FrRect lower = {0, 0, area.width, bar}, upper = {0, area.height - bar, area.width, area.height};
        placeIn(lower, kLowerBar, kMarginsFill);
        placeIn(upper, kUpperBar, kMarginsFill);
        placeIn(UiGrow(lower, -6), kSkip, kMarginsRight | kMarginsBottom);
        placeIn(upper, kTally, kMarginsCenter);
        placeIn({0.1f * area.width, 0, 0.9f * area.width, bar}, kSubtitle, kMarginsCenter);
    }

    bool m_hasScript = true;
};

class Overlay : public UiWindow {
    void OnCreate(UserWord color) override {
        FrameIgnoreMouse(Frame());
        Fill(FrameCreate(Frame(), kFrFillsParent, 0, CtlImgProc), GrArgb(color));
    }
};

}  // namespace

float GmCinematicBarHeight(Vec2 screen) {
    // The bars leave a picture of this shape, but together they cover at least an eighth and at most half of the
    // screen.
    constexpr float kPictureAspect = 1.85f;
    const float bothBars = std::clamp(screen.y - screen.x / kPictureAspect, screen.y / 8, screen.y / 2);
    return bothBars / 2;
}

UserWord GmCinematicEffectsProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Effects>(msg, data, result);
}
UserWord GmOverlayProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Overlay>(msg, data, result);
}
