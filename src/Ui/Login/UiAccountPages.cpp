// The pages of the account screens, with their panels and borders (UiAccount.h).
#include <algorithm>

#include "Const/ConstAccount.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Engine/Frame/FrModel.h"
#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Login/UiAccount.h"
#include "Ui/Widgets/UiRequirement.h"

namespace {

struct Field {
    const char16_t *labelName, *boxName;  // the frames' names
    TextId label;
    uint32_t size;  // of the box's text, including the terminator
    uint32_t style = 0;
};

// A page with boxes to fill in. Each box has the index of its field as its id; its label and its check have this index
// plus kFirstLabel and kFirstCheck.
class Page : public UiForm {
protected:
    static constexpr int32_t kFirstLabel = 20, kFirstCheck = 40, kHeading = 60, kExplanation = 61, kBorder = 62;

    void AddFields(std::span<const Field> fields) const {
        FrameSetSortKey(FrameCreate(Frame(), 0, kBorder, ActBorderProc, 0, u"Border"), -1);
        for (int32_t i = 0; const Field& field : fields) {
            AddLabel(kFirstLabel + i, field.labelName, field.label);
            AddEditBox(i++, field.boxName, field.size, field.style);
        }
    }
    void AddCheck(int32_t box, const char16_t* name, CodedString text) const {
        FrameCreate(Frame(), 0, kFirstCheck + box, UiRequirementProc, UserWord(text), name);
    }
    std::u16string Text(int32_t box) const { return CtlEditGetText(Get(box)); }

    virtual bool Check() const = 0;  // updates the checks, and returns whether the page is complete
    void OnChildNotify(const FrNotify& notify) override {
        const bool isBox = notify.childId < kFirstLabel;
        const bool isCheck = notify.childId >= kFirstCheck && notify.childId < kHeading;
        if (isBox && notify.code == kCtlEditChanged)  // the same number as kCtlDropListChosen, for the countries
            CtlNotify(Frame(), Check() ? kActPageComplete : kActPageIncomplete);
        else if (isCheck && notify.code == kFrNotifyMouse)
            FrameSetFocus(Get(notify.childId - kFirstCheck));
    }
};

class EmailPage : public Page {
    enum Box : int32_t { kEmail, kEmailAgain, kPassword, kPasswordAgain };
    static constexpr uint32_t kPasswordSize = 101, kShortestPassword = 7;

    void OnCreate(UserWord) override {
        constexpr Field kFields[] = {
            {u"EmailText", u"EmailEdit", 55, kUiAccountNameSize},
            {u"EmailVerifyText", u"EmailVerifyEdit", 56, kUiAccountNameSize},
            {u"PasswordText", u"PasswordEdit", 172, kPasswordSize, kCtlEditIsPassword},
            {u"PasswordVerifyText", u"PasswordVerifyEdit", 57, kPasswordSize, kCtlEditIsPassword}};
        constexpr TextId kTextPolicy = 54, kTextExplanation = 31429;
        constexpr TextId kTextIsEmail = 52, kTextEmailsMatch = 129, kTextIsLong = 297, kTextPasswordsMatch = 53;
        FrameHandlerPush(Frame(), ActPanelProc, kActPanelCool);
        AddTitle(kHeading, u"EmailPolicyText", kTextPolicy);
        AddMarkup(kExplanation, u"EmailExplain", TextEncodeId(kTextExplanation));
        AddFields(kFields);
        AddCheck(kEmail, u"ErrorEmail", TextEncodeId(kTextIsEmail));
        AddCheck(kEmailAgain, u"ErrorEmailVerify", TextEncodeId(kTextEmailsMatch));
        AddCheck(kPassword, u"ErrorPassword", TextEncodeFormat(kTextIsLong, {{kNum1, kShortestPassword}}));
        AddCheck(kPasswordAgain, u"ErrorPasswordVerify", TextEncodeId(kTextPasswordsMatch));
        FrameSetForm(Frame(), u"ActCrEmail");
    }

    bool Check() const override {
        std::u16string password = Text(kPassword), again = Text(kPasswordAgain);
        const bool isEmail = UiAccountNameTest(Text(kEmail), 0).fault == UiAccountNameFault::kNone;
        const bool isLong = password.size() >= kShortestPassword;
        const bool checks[] = {isEmail, isEmail && Text(kEmailAgain) == Text(kEmail), isLong,
                               isLong && again == password};
        for (std::u16string* secret : {&password, &again}) CtlEditEraseSecret(*secret);
        for (int32_t i = 0; bool hasPassed : checks) UiRequirementSetMet(Get(kFirstCheck + i++), hasPassed);
        return std::ranges::all_of(checks, std::identity());
    }

    bool OnMessage(uint32_t code, void*, void* result) override {
        if (code != ActEmailPageGet) return false;
        ActEmailPageGet.Answer(result) = {Text(kEmail), Text(kPassword)};
        return true;
    }
};

// The numbers of countries that the table holds for a second time: the Netherlands Antilles, El Salvador, Slovakia and
// St Lucia.
constexpr uint32_t kDuplicateCountries[] = {155, 167, 170, 174};
bool IsDuplicate(uint32_t country) {
    return std::ranges::find(kDuplicateCountries, country) != std::end(kDuplicateCountries);
}

// Sorts the list of countries. The item that asks the player to choose one comes first, then the countries where most
// players live. The first item's value is 0, and a country's value is its number plus 1.
uint32_t CountryRank(uint32_t value) {
    constexpr std::u16string_view kFirst[] = {u"CA", u"FR", u"DE", u"IT", u"ES", u"GB", u"US"};
    if (value == 0) return 0;
    const auto found = std::ranges::find(kFirst, ConstCountryGetCode(value - 1));
    return 1 + uint32_t(found - std::begin(kFirst));
}
bool ComesAfter(const char16_t* a, uint32_t valueA, const char16_t* b, uint32_t valueB) {
    const uint32_t rankA = CountryRank(valueA), rankB = CountryRank(valueB);
    return rankA == rankB ? CtlTextSelectableCompareNumeric(a, b) : rankA > rankB;
}

class AddressPage : public Page {
    enum Box : int32_t { kFirstName, kLastName, kLine1, kLine2, kCity, kPostalCode, kCountry };

    void OnCreate(UserWord) override {
        constexpr Field kFields[] = {
            {u"NameFirstText", u"NameFirstEdit", 45, 28}, {u"NameLastText", u"NameLastEdit", 46, 28},
            {u"Address1Text", u"Address1Edit", 47, 32},   {u"Address2Text", u"Address2Edit", 48, 32},
            {u"CityText", u"CityEdit", 49, 28},           {u"PostalText", u"PostalEdit", 50, 12}};
        constexpr TextId kTextComplete = 43, kTextHeading = 44, kTextCountry = 51, kTextChoose = 79;
        FrameHandlerPush(Frame(), ActPanelProc, kActPanelCool | kActPanelSecond);
        AddTitle(kHeading, u"AddressExplainText", kTextHeading);
        AddFields(kFields);
        AddLabel(kFirstLabel + kCountry, u"CountryText", kTextCountry);
        const HFrame countries =
            FrameCreate(Frame(), kCtlTakesFocus, kCountry, UiCtlDropListProc, 0, u"CountryDroplist");
        CtlDropListSetMaxHeight(countries, 160);
        CtlDropListSetCompare(countries, ComesAfter);
        CtlDropListAddItem(countries, {TextEncodeId(kTextChoose), 0});
        for (uint32_t i = 0; ConstCountryGetName(i); ++i)
            if (!IsDuplicate(i)) CtlDropListAddItem(countries, {ConstCountryGetName(i), i + 1});
        CtlDropListFindValue(countries, 0);
        // The only check, for the whole page. A click on it leads to the first box.
        AddCheck(kFirstName, u"ErrorAddress", TextEncodeId(kTextComplete));
        FrameSetForm(Frame(), u"ActCrAddress");
    }

    int32_t SelectedItem() const { return CtlDropListGetSelection(Get(kCountry)); }

    bool Check() const override {
        auto has = [this](Box box) { return !Text(box).empty(); };
        auto hasCountry = [this] { return CtlDropListGetItemValue(Get(kCountry), SelectedItem()) != 0; };
        const bool isComplete = has(kFirstName) && has(kLastName) && has(kCity) && has(kPostalCode) &&
                                (has(kLine1) || has(kLine2)) && hasCountry();
        UiRequirementSetMet(Get(kFirstCheck + kFirstName), isComplete);
        return isComplete;
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code == ActAddressPageSet) Fill(ActAddressPageSet.Read(data));
        if (code == ActAddressPageGet)
            ActAddressPageGet.Answer(result) = {
                .firstName = Text(kFirstName).c_str(),
                .lastName = Text(kLastName).c_str(),
                .line1 = Text(kLine1).c_str(),
                .line2 = Text(kLine2).c_str(),
                .postalCode = Text(kPostalCode).c_str(),
                .city = Text(kCity).c_str(),
                .country = CtlDropListGetItemText(Get(kCountry), SelectedItem()).c_str()};
        return code == ActAddressPageSet || code == ActAddressPageGet;
    }

    void Fill(const GcPostalAddress& address) const {
        // In the order of the boxes.
        const char16_t* texts[] = {address.firstName, address.lastName, address.line1,
                                   address.line2,     address.city,     address.postalCode};
        for (int32_t box = 0; const char16_t* text : texts) CtlEditSetText(Get(box++), text);
        for (int32_t i = 0; i < int32_t(CtlDropListGetCount(Get(kCountry))); ++i)
            if (StrCmpIW(CtlDropListGetItemText(Get(kCountry), i).c_str(), address.country) == 0)
                CtlDropListSelect(Get(kCountry), i);
        Check();
        CtlNotify(Frame(), kActPageIncomplete);  // there is nothing to save until the player changes something
    }
};

}  // namespace

UserWord ActPanelProc(const FrameMsg& msg, void* data, void* result) {
    constexpr struct Picture {
        uint32_t file;
        GrColorChange pale;  // the change for kActPanelPale
    } kFirst = {191398, {.hue = -1.6f, .saturation = 0.46f}}, kSecond = {191400, {.hue = -2.5f}};
    constexpr float kHeight = 380, kRightMargin = 8;
    const UserWord answer = UiArtPanel(msg, data, result);
    if (const FrPaint* paint = UiPaints(msg, data, kFrLayerFace)) {
        const Picture& picture = msg.flags & kActPanelSecond ? kSecond : kFirst;
        const Owned texture(GrTextureLoad(FileIdToName(picture.file), kGrTextureIsWritable));
        if (msg.flags & kActPanelCool) GrTextureAdjustColor(texture, {.hue = -3});
        if (msg.flags & kActPanelPale) GrTextureAdjustColor(texture, picture.pale);
        const FrRect& r = paint->outer;
        FrameContentAddQuad(msg.frame, {r.x0, std::max(r.y1 - kHeight, r.y0), r.x1 - kRightMargin, r.y1},
                            UiMakeMaterial(texture, kFrStageFades | kFrStageClamps), {1, 1}, {}, kFrLayerFace);
    }
    return answer;
}

UserWord ActBorderProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrCreated) {
        FrameIgnoreMouse(msg.frame);
        FrameHandlerPush(msg.frame, UiCtlImageBorderProc, kUiBorderIsPlain);
    }
    return FrameDefaultProc(msg, data, result);
}

UserWord ActEmailPageProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<EmailPage>(msg, data, result);
}
UserWord ActAddressPageProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AddressPage>(msg, data, result);
}
