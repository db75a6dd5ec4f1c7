// The page for the height and the dyes: CrHeightProc and CrItemColorProc of CrPages.h.
#include <algorithm>
#include <cmath>

#include "Client/Item/ItCli.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlSlider.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Ui/Characters/UiPregame.h"
#include "Ui/Controls/GmCtlColorPick.h"
#include "Ui/Controls/GmCtlItemImage.h"
#include "Ui/Creation/CrPages.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Login/UiSounds.h"

namespace {

// The slider for the height. Its thumb is a beam of light, level with the top of the character's head.
class HeightSlider : public UiWindow {
public:
    static constexpr float kWidth = 260, kBeamHeight = 32, kRulerWidth = 32;
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = CtlSliderProc;
        *query.style |= kCtlSliderIsVertical;
    }

private:
    void OnCreate(UserWord) override { FrameSubscribe(Frame(), kFrPreDraw); }
    void OnDestroy() override { m_beam.Reset(); }

    void OnDrawElement(const FrDrawElement& part) override {
        constexpr uint32_t kBeam = 1080035;
        if (part.kind != kCtlSliderThumb) return;
        const Owned material =
            UiLoadMaterial(kBeam, kGrTextureHasOneLevel, kFrStageFades | kFrStageClamps | kGrStageHasTransform);
        const HGrModel beam = FrameContentAddQuad(Frame(), part.rect, material, {1, 1}, {}, part.layer);
        if (part.model) *part.model = beam;  // lets the base slider move the beam
        m_beam.Reset(beam ? HandleDuplicate(beam) : nullptr);
    }
    bool OnMessage(uint32_t code, void*, void* result) override {
        if (code != CtlSliderGetSize) return false;
        CtlSliderGetSize.Answer(result) = {
            .trackThickness = kRulerWidth, .thumbHeight = kBeamHeight, .thumbWidth = kWidth};
        return true;
    }

    // Lets the beam waver.
    void OnPreDraw(float seconds) override {
        constexpr float kSpeed = 5.737337f, kReach = 0.011021f;  // in radians per second, and in widths of the picture
        m_clock += seconds;
        if (!m_beam) return;
        GrTransPush(kGrStackTexture);
        GrTransLoadIdentity(kGrStackTexture);
        GrTransTranslate(kGrStackTexture, {std::sin(m_clock * kSpeed) * kReach, 0, 0});
        GrModelCaptureTransform(m_beam, 0);
        GrTransPop(kGrStackTexture);
    }

    Owned<HGrModel> m_beam;
    float m_clock = 0;
};
UserWord HeightSliderProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code != kFrDrawElement) return UiWindowProc<HeightSlider>(msg, data, result);
    // Leaves out the base slider, which would draw its own parts.
    return UiWindowIntercepts(CtlInstance<HeightSlider>(msg), msg.code, data, result);
}

// Draws the ruler behind the slider.
UserWord HeightRuleProc(const FrameMsg& msg, void* data, void* result) {
    constexpr UiPictureFile kPanel = {1080040}, kRule = {1080034};
    if (const FrPaint* paint = UiPaints(msg, data, kFrLayerFace)) {
        constexpr FrInsets kAround = {12, 40, 68, 4};  // the panel is also behind the label, below the ruler
        UiDrawPatch(msg.frame, UiGrow(paint->Client(), kAround), kPanel, kFrLayerFace);
        UiDrawPatch(msg.frame, paint->Client(), kRule, kFrLayerFace);
    }
    return FrameDefaultProc(msg, data, result);
}

class Height : public CrWindow {
    enum Child : int32_t { kLabel, kSlider, kRule };

    void Build() override {
        constexpr TextId kTextHeight = 418;
        constexpr CtlSliderRange kRange = {-8, 7};
        FrameIgnoreMouse(Frame());
        AddHeading(kLabel, u"Label", kTextHeight);
        FrameIgnoreMouse(FrameCreate(Frame(), 0, kRule, HeightRuleProc, 0, u"SliderMarker"));
        FrameCreate(Frame(), 0, kSlider, HeightSliderProc, UserWord(&kRange), u"ScaleSlider");
        FrameSetAlpha(Frame(), 0);
        FrameSubscribe(Frame(), kFrPreDraw);
        Listen(kCrLooksChanged, &Height::ShowValue);
        Listen(kCrSexChanged, &Height::ShowValue);
        ShowValue();
    }
    void ShowValue() { CtlSliderSetValue(Get(kSlider), CharDataBodyScaleStep(m_context->GetAppearanceWord())); }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kSlider || (notify.code != kCtlSliderChanged && notify.code != kCtlSliderReleased))
            return;
        UiPlaySound(kUiSoundSlide);
        m_context->SetAppearanceField(kAppearanceBodyScale, uint32_t(CtlSliderGetValue(Get(kSlider))));
    }

    // Lets the slider fade in each time the page opens: OnPreDraw begins the fade.
    void OnShow(bool isShown) override {
        if (!isShown) return;
        m_isSeen = false;
        FrameSetAlpha(Frame(), 0);
    }
    void OnArrange(const FrArrange&) override { m_extent = {}; }  // OnPreDraw places the parts again

    // Keeps the slider next to the character, wherever the camera shows it.
    void OnPreDraw(float) override {
        if (!FrameIsVisible(Frame())) return;
        const Vec2 extent = UiPregameGetNewExtent(m_context->Pregame());
        const float smallest = extent.x, tallest = extent.y;
        const bool isDrawn = smallest || tallest, isSeen = isDrawn && smallest >= -1 && tallest <= 1;
        const float alpha = isSeen ? 1 : 0;
        if (Assign(m_isSeen, isSeen)) FrameFade(Frame(), 0, 1 - alpha, alpha, 1);
        if (!isSeen || !Assign(m_extent, extent)) return;
        constexpr float kWidth = HeightSlider::kWidth, kBeamHeight = HeightSlider::kBeamHeight;
        constexpr float kPastMiddle = 40;  // where the beam ends, to the right of the character's middle
        const Vec2 size = FrameGetPlacement(Frame()).size;
        const float low = (smallest + 1) / 2 * size.y, high = (tallest + 1) / 2 * size.y;
        const float left = size.x / 2 + kPastMiddle - kWidth, bottom = low - kBeamHeight / 2;
        const float height = high - low + kBeamHeight;
        FrameSetRect(Get(kSlider), {left, bottom}, {kWidth, height});
        FrameSetRect(Get(kRule), {left, bottom}, {HeightSlider::kRulerWidth, height});
        FrameSetRect(Get(kLabel), {left, low - 48}, {120, 24});
    }

    Vec2 m_extent = {};
    bool m_isSeen = false;
};

constexpr uint32_t kMage = 6, kCaptain = 9;
bool CanDyeHeadgear(uint32_t profession) { return profession != kMage && profession != kCaptain; }

// Shows an item that the character wears, and the dyes for it. The frame's id is the slot.
class ColorPicker : public CrWindow {
    enum Child : int32_t { kShowHead, kIcon, kColors };
    uint32_t Slot() const { return uint32_t(FrameGetId(Frame())); }

    void Build() override {
        constexpr TextId kTextShowHead = 409;
        FrameHandlerPush(Frame(), UiCtlTipProc, 0);
        const ItemImageCreate icon = {kItemImageFloats | kItemImageKeepsTip};
        FrameSetMouseFlags(FrameCreate(Frame(), 0, kIcon, GmCtlItemImageProc, UserWord(&icon), u"ItemIcon"), 0,
                           kFrTakesAll);
        const ColorPickCreate colors = {.colors = {kUiStartDyes}, .rows = 2};
        FrameCreate(Frame(), 0, kColors, GmCtlColorPickProc, UserWord(&colors), u"Colors");
        if (Slot() == kCrHeadSlot)
            FrameCreate(Frame(), kCtlBtnIsCheckBox, kShowHead, UiCtlBtnProc, UserWord(TextEncodeId(kTextShowHead)),
                        u"ShowHead");
        Listen(kCrItemChanged, &ColorPicker::Refresh);
        Listen(kCrSexChanged, &ColorPicker::Refresh);
        Listen(kCrProfessionChanged, &ColorPicker::Refresh);
        Listen(kMsGameLost, [this] { ItemImageMsgSetItem(Get(kIcon), {}); });
        Refresh();
    }

    void Refresh() {
        const uint32_t item = m_context->GetSlotItem(Slot());
        const bool isHead = Slot() == kCrHeadSlot,
                   isUndyeable = isHead && item && !CanDyeHeadgear(ItCliItemGetProfession(item));
        ItemImageMsgSetItem(Get(kIcon), {item});
        FrameShow(Get(kColors), !isUndyeable);
        FrameSetForm(Frame(), isUndyeable ? u"CharCreate-ItemColorNoHelmColor"
                              : isHead    ? u"CharCreate-ItemColorPickHead"
                                          : u"CharCreate-ItemColorPick");
        ColorPickSelect(Get(kColors), int32_t(std::ranges::find(kUiStartDyes, m_context->GetSlotColour(Slot())) -
                                              kUiStartDyes.begin()));
    }

    void OnChildNotify(const FrNotify& notify) override {
        const bool isDyed = notify.childId == kColors && notify.code == kColorPicked;
        const bool isToggled =
            notify.childId == kShowHead && (notify.code == kCtlBtnChecked || notify.code == kCtlBtnUnchecked);
        if (!isDyed && !isToggled) return;
        UiPlaySound(kUiSoundChoose);
        if (isDyed) m_context->SetSlotColour(Slot(), kUiStartDyes[FrameValue(notify.data)]);
        if (Slot() != kCrHeadSlot) return;
        if (isDyed) CtlBtnSetChecked(Get(kShowHead), true);  // a player who dyes the headgear wants to see it
        m_context->ShowHeadgear(CtlBtnIsChecked(Get(kShowHead)));
    }
};

// The colour pickers. The one that the mouse was last over stands out.
class ItemColors : public CrWindow {
    static constexpr int32_t kPickers = kCrDyedSlots, kFirstLabel = kPickers;
    static constexpr float kDim = 0.1f;

    void Build() override {
        constexpr TextId kFirstText = 385;
        constexpr const char16_t* kNames[kPickers][2] = {{u"Head", u"HeadLabel"},
                                                         {u"Torso", u"TorsoLabel"},
                                                         {u"Legs", u"LegsLabel"},
                                                         {u"Hands", u"HandsLabel"},
                                                         {u"Feet", u"FeetLabel"}};
        FrameIgnoreMouse(Frame());
        for (int32_t slot = 0; slot < kPickers; ++slot) {
            const auto& [picker, label] = kNames[slot];
            FrameCreate(Frame(), 0, slot, UiWindowProc<ColorPicker>, UserWord(m_context), picker);
            FrameIgnoreMouse(AddHeading(kFirstLabel + slot, label, kFirstText + TextId(slot)));
        }
        FrameSubscribe(Frame(), kFrMouseOverChanged);
        Listen(kCrProfessionChanged, &ItemColors::ShowProfession);
        ShowProfession();
    }

    void ShowProfession() {
        const uint32_t profession = m_context->GetProfession();
        FrameSetForm(Frame(), CanDyeHeadgear(profession) ? u"CharCreate-ItemColorGroup"
                                                         : u"CharCreate-ItemColorGroupNoHelmColor");
        constexpr int32_t kHead = 0, kTorso = 1;
        // A mage's headgear can't be dyed, so the torso stands out, too. A captain's can't either, but only the head
        // stands out.
        for (int32_t slot = 0; slot < kPickers; ++slot) {
            const bool standsOut = slot == kHead || (slot == kTorso && profession == kMage);
            FrameSetAlpha(Get(slot), standsOut ? 1 : kDim);
        }
    }
    void OnHoveredFrameChanged(const FrChange& change) override {
        constexpr float kSeconds = 0.25f;
        if (!FrameIsValid(change.now)) return;
        int32_t pointed = 0;
        while (pointed < kPickers && !FrameContains(Get(pointed), change.now)) ++pointed;
        if (pointed == kPickers) return;
        for (int32_t slot = 0; slot < kPickers; ++slot) {
            const bool standsOut = slot == pointed;
            FrameFade(Get(slot), 0, standsOut ? kDim : 1, standsOut ? 1 : kDim, kSeconds);
        }
    }
};

}  // namespace

UserWord CrHeightProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Height>(msg, data, result); }
UserWord CrItemColorProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ItemColors>(msg, data, result);
}
