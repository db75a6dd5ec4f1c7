// The stylist's window: hair, face, skin and size.
#include "Base/rtl/Random.h"
#include "Client/Account/AcctCli.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Item/ItCli.h"
#include "Const/ConstLooks.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlSlider.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Looks/GmLooks.h"
#include "Ui/Game/Looks/GmLooksParts.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiSound.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

enum : TextId {
    kTextRandom = 34,
    kTextSize = 84438,
    kTextOtherSex = 84439,
    kTextHelm = 84440,
    kTextUsesLeft = 87540,
    kTextCostsPlain = 87541,
    kTextCostsFull = 87542,
    kTextAskPlain = 87543,
    kTextAskFull = 87544,
    kTextNoUses = 87739,
    kTextApply = 87740,
    kTextCannotPay = 87741,
};
enum Feature : uint32_t { kPlainMakeover = 101, kFullMakeover = 102 };  // only the full one may change the sex
constexpr int32_t kUsualSize = 8, kLargestSize = 15;                    // on the slider

struct Part {
    AppearanceField field;
    int32_t picker, label;  // the children's ids
    const char16_t *pickerName, *labelName;
    TextId text;
    GmDollPreset view;
};
// The parts of the look. The random button draws one number for each, in this order.
constexpr Part kParts[] = {
    {kAppearanceFace, 16, 9, u"FacePicker", u"FaceLabel", 84436, kGmDollFace},
    {kAppearanceHairColor, 15, 5, u"HairColorPicker", u"ColorLabel", 84435, kGmDollHair},
    {kAppearanceHairStyle, 14, 6, u"HairStylePicker", u"StyleLabel", 84434, kGmDollHair},
    {kAppearanceSkinColor, 17, 7, u"SkinColorPicker", u"SkinColorLabel", 84437, kGmDollFace},
};

uint32_t SexOf(AppearanceWord appearance) { return CharDataUnpackField(kAppearanceBodyType, appearance); }

uint32_t CountChoices(AppearanceField field, AppearanceWord appearance) {
    const uint32_t profession = CharDataUnpackField(kAppearanceProfession, appearance), sex = SexOf(appearance);
    if (!profession || profession >= kConstProfessions) return 1;
    uint32_t count = 0;
    if (field == kAppearanceFace)  // a rule is the number of faces that a set has
        for (uint32_t set = 0; set < kConstLooksSets; ++set)
            count += ConstCharAppearanceRule(kLooksFace, set, profession, sex);
    if (field == kAppearanceHairStyle) count = ConstCharHairStyleCount(profession, sex);
    if (field == kAppearanceHairColor) count = ConstCharHairColorCount(profession);
    if (field == kAppearanceSkinColor) count = ConstCharSkinCount(profession);
    return std::max(count, 1u);
}

// For the figures that show hair colours: replaces hairstyles with too little hair to see the colour.
AppearanceWord WithVisibleHair(AppearanceWord appearance) {
    const struct {
        uint32_t profession, sex;
        std::vector<uint32_t> styles;
        uint32_t shown;
    } substitutes[] = {
        {4, 0, {19}, 15}, {3, 0, {0, 4, 5, 6, 7, 8, 17, 18, 19}, 3},
        {3, 1, {4}, 3},   {1, 0, {0, 1, 21}, 3},
        {1, 1, {20}, 10}, {2, 0, {17, 20}, 4},
        {2, 1, {22}, 2},  {10, 0, {1}, 0},
        {10, 1, {6}, 3},  {8, 0, {2}, 3},
        {9, 0, {3}, 2},
    };
    for (const auto& row : substitutes)
        if (row.profession == CharDataUnpackField(kAppearanceProfession, appearance) && row.sex == SexOf(appearance) &&
            std::ranges::count(row.styles, CharDataUnpackField(kAppearanceHairStyle, appearance)))
            return CharDataWithField(appearance, kAppearanceHairStyle, row.shown);
    return appearance;
}

class Makeover : public GmWindow {
    enum Child : int32_t {  // the missing numbers are those of kParts
        kApply,
        kCancel,
        kRandom = 3,
        kPreview,
        kSizeLabel = 8,
        kInfo = 10,
        kCost,
        kOtherSex,
        kHelm,
        kSize = 18,
        kQuestion,
    };

    void OnCreate(UserWord) override {
        m_appearance = m_before = GmGetOwnAppearance();
        AddCheckBox(kOtherSex, 0, kTextOtherSex, u"CheckboxGender");
        AddCheckBox(kHelm, 0, kTextHelm, u"CheckboxHelm");
        AddButton(kApply, 0, kTextApply, u"Apply");
        AddButton(kCancel, 0, kTextCancel, u"Cancel");
        AddButton(kRandom, 0, kTextRandom, u"Random");
        FrameCreate(Frame(), 0, kPreview, GmPreviewProc, kGmDollPortrait, u"Preview");
        for (const Part& part : kParts) {
            AddLabel(part.label, part.text, part.labelName);
            FrameCreate(Frame(), 0, part.picker, GmLookPickerProc, part.view, part.pickerName);
        }
        AddLabel(kSizeLabel, kTextSize, u"ScaleLabel");
        const HFrame size = FrameCreate(Frame(), 0, kSize, UiCtlSliderSkinProc, 0, u"SizeSlider");
        CtlSliderSetRange(size, {0, kLargestSize});
        CtlSliderSetValue(size, CharDataBodyScaleStep(m_appearance) + kUsualSize);
        const uint32_t plain = AcctCliFeatureGetFree(kPlainMakeover), full = AcctCliFeatureGetFree(kFullMakeover);
        AddMarkup(kInfo, 0,
                  TextEncodeFormat(plain || full ? kTextUsesLeft : kTextNoUses, {{kNum1, plain}, {kNum2, full}}),
                  u"InfoText");
        CtlTextMlSetColor(AddMarkup(kCost, 0, nullptr, u"CostText"), kUiLabelText);
        FrameSetForm(Frame(), u"GmView-Hair");
        FillPickers();
        Listen(kItemEquipped, &Makeover::ShowPreview);
        Listen(kItemUnequipped, &Makeover::ShowPreview);
    }
    void AddLabel(int32_t id, TextId text, const char16_t* name) const {
        CtlTextSetColor(AddText(id, 0, TextEncodeId(text), name), kUiLabelText);
    }

    void OnChildNotify(const FrNotify& notify) override {
        const auto value = uint32_t(FrameValue(notify.data));
        if (notify.childId == kQuestion) {
            if (notify.code == kDlgMsgYes) Send();
        } else if (notify.childId == kSize) {
            if (notify.code == kCtlSliderChanged || notify.code == kCtlSliderReleased)
                Change(CharDataWithField(m_appearance, kAppearanceBodyScale, value - kUsualSize));  // may be below 0
        } else if (const Part* part = std::ranges::find(kParts, notify.childId, &Part::picker);
                   part != std::end(kParts)) {
            if (notify.code == kGmLookPicked) Change(CharDataWithField(m_appearance, part->field, value));
        } else if (notify.code == kCtlBtnActivated) {
            OnButton(notify.childId);
        }
    }
    void OnButton(int32_t id) {
        switch (id) {
            case kApply: return Ask();
            case kCancel: FrameClose(Frame()); return;
            case kHelm: return ShowPreview();
            case kRandom: {
                AppearanceWord appearance = m_appearance;
                for (const Part& part : kParts)
                    appearance = CharDataWithField(appearance, part.field,
                                                   RandomGetU32() % CountChoices(part.field, appearance));
                return Change(appearance);
            }
            case kOtherSex:
                m_appearance = CharDataWithField(m_appearance, kAppearanceBodyType, 1 - SexOf(m_appearance));
                for (const Part& part : kParts) {
                    const uint32_t last = CountChoices(part.field, m_appearance) - 1;
                    const uint32_t choice = std::min(CharDataUnpackField(part.field, m_appearance), last);
                    m_appearance = CharDataWithField(m_appearance, part.field, choice);
                }
                return FillPickers();
        }
    }

    void FillPickers() {
        // All figures have the same size.
        const AppearanceWord base = CharDataWithField(m_appearance, kAppearanceBodyScale, 0);
        for (const Part& part : kParts) {
            const AppearanceWord figure = part.field == kAppearanceHairColor ? WithVisibleHair(base) : base;
            std::vector<GmLook> looks;
            for (uint32_t choice = 0; choice < CountChoices(part.field, base); ++choice)
                looks.push_back({CharDataWithField(figure, part.field, choice)});
            GmLookPickerSetLooks(Get(part.picker), looks);
        }
        Show();
    }
    void Change(AppearanceWord appearance) {
        if (Assign(m_appearance, appearance)) Show();
    }
    void Show() {
        for (const Part& part : kParts)
            GmLookPickerSelect(Get(part.picker), CharDataUnpackField(part.field, m_appearance));
        CtlTextMlSetText(Get(kCost), TextEncodeId(UsesFullMakeover() ? kTextCostsFull : kTextCostsPlain));
        FrameShow(Get(kCost), m_appearance != m_before);
        FrameEnable(Get(kApply), m_appearance != m_before);
        ShowPreview();
    }
    void ShowPreview() {
        GmLook look = GmGetOwnTownLook();
        look.appearance = m_appearance;
        if (!CtlBtnIsChecked(Get(kHelm))) look.items[kEquipHead] = 0;
        GmPreviewShow(Get(kPreview), look);
    }
    bool IsSexChanged() const { return SexOf(m_appearance) != SexOf(m_before); }
    // When the plain makeovers have run out, the full ones also pay for other changes.
    bool UsesFullMakeover() const {
        return IsSexChanged() || (!AcctCliFeatureGetFree(kPlainMakeover) && AcctCliFeatureGetFree(kFullMakeover));
    }

    void Ask() const {
        const bool isFull = UsesFullMakeover();
        if (AcctCliFeatureGetFree(isFull ? kFullMakeover : kPlainMakeover))
            UiAsk(Frame(), kQuestion, TextEncodeId(isFull ? kTextAskFull : kTextAskPlain));
        else
            UiAsk(Frame(), kQuestion, TextEncodeId(kTextCannotPay), kDlgMsgHasOk | kDlgMsgHasIcon0);
    }
    void Send() const {
        constexpr uint32_t kSoundScissors = 144759;
        ChCliBuyLooks(m_appearance);
        UiPlaySound(FileIdToName(kSoundScissors));
        FrameClose(Frame());
    }

    AppearanceWord m_before = 0, m_appearance = 0;
};

}  // namespace

UserWord GmHairStyleProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Makeover>(msg, data, result);
}
