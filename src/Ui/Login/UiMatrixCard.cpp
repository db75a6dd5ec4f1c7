// Asks for numbers from the player's security card: UiMatrixCardProc of UiLogin.h.
#include <algorithm>
#include <array>
#include <numeric>
#include <string>

#include "Base/rtl/Random.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Login/UiLogin.h"

namespace {

// Draws an empty card. The cells that the player has to look up are highlighted, and show their position in the answer.
class Card : public UiWindow {
    static constexpr uint32_t kAsked = 3;
    static constexpr uint32_t kSide = 9, kSideWithHeader = kSide + 1;  // the card has as many rows as columns

    void OnCreate(UserWord cells) override {
        std::copy_n(reinterpret_cast<const uint32_t*>(cells), kAsked, m_cells.begin());
    }

    void OnPaint(const FrPaint& paint) override {
        const float width = paint.width / kSideWithHeader, height = paint.height / kSideWithHeader;
        for (uint32_t row = 0; row < kSideWithHeader; ++row)
            for (uint32_t column = 0; column < kSideWithHeader; ++column) {
                const float x = width * float(column), top = paint.height - height * float(row);
                DrawCell(paint, {x, top - height, x + width, top}, GetCell(row, column));
            }
        if (paint.Wants(kFrLayerFill)) DrawGrid(paint);
    }

    struct Cell {
        char16_t label;  // 0: none
        GrArgb color;    // 0: not filled
    };
    Cell GetCell(uint32_t row, uint32_t column) const {
        constexpr GrArgb kHeader = 0x7F0000FF, kMarked = 0x7F00FF00;
        if (!row && !column) return {};
        if (!column) return {char16_t(u'0' + row), kHeader};
        if (!row) return {char16_t(u'A' + column - 1), kHeader};
        const auto found = std::ranges::find(m_cells, (row - 1) * kSide + column - 1);
        if (found == m_cells.end()) return {};
        return {char16_t(u'1' + (found - m_cells.begin())), kMarked};
    }

    void DrawCell(const FrPaint& paint, const FrRect& rect, const Cell& cell) const {
        if (!cell.label) return;
        if (paint.Wants(kFrLayerFill)) CtlAddSolid(Frame(), rect, cell.color, kFrLayerFill);
        if (paint.Wants(kFrLayerText))
            FrameContentAddText(
                Frame(),
                {.text = {&cell.label, 1}, .rect = rect, .flags = kFrTextCenter | kFrTextMiddle, .color = kUiText});
    }

    void DrawGrid(const FrPaint& paint) const {
        constexpr GrArgb kLine = 0xFF4A5462;
        const float thickness = FrameGetPixelSize();
        for (uint32_t i = 0; i <= kSideWithHeader; ++i) {
            const float x = (paint.width - thickness) * float(i) / kSideWithHeader;
            const float y = (paint.height - thickness) * float(i) / kSideWithHeader;
            CtlAddSolid(Frame(), {x, 0, x + thickness, paint.height}, kLine, kFrLayerFill);
            CtlAddSolid(Frame(), {0, y, paint.width, y + thickness}, kLine, kFrLayerFill);
        }
    }

    std::array<uint32_t, kAsked> m_cells{};
};

// A keypad with shuffled digits, so that somebody who watches the mouse can't learn the answer.
class Keypad : public UiWindow {
public:
    enum Notify : uint32_t { kDigit = 6, kClear = 7 };

private:
    static constexpr int32_t kDigits = 10, kClearKey = kDigits, kColumns = 3, kRows = 4;
    static constexpr float kKey = 32;

    void OnCreate(UserWord) override {
        constexpr TextId kTextClear = 61655;
        for (int32_t digit = 0; digit < kDigits; ++digit)
            CtlBtnSetBaseText(AddKey(digit), std::u16string(1, char16_t(u'0' + digit)).c_str());
        CtlBtnSetText(AddKey(kClearKey), TextEncodeId(kTextClear));
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        if (notify.childId == kClearKey)
            CtlNotify(Frame(), kClear);
        else
            CtlNotify(Frame(), kDigit, UserWord(notify.childId));
    }

    void OnArrange(const FrArrange& arrange) override {  // shuffles the digits each time
        std::array<int32_t, kDigits> places;
        std::iota(places.begin(), places.end(), 0);
        for (size_t i = places.size(); i > 1; --i)
            std::swap(places[i - 1], places[size_t(RandomRangeInt(0, int32_t(i)))]);
        for (int32_t digit = 0; digit < kDigits; ++digit) Put(digit, places[size_t(digit)], kKey, arrange.height);
        Put(kClearKey, kDigits, 2 * kKey + Gap(), arrange.height);  // fills the rest of the last row
    }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = {kColumns * kKey + (kColumns - 1) * Gap(), kRows * kKey + (kRows - 1) * Gap()};
    }

    float Gap() const { return LineHeight() / 2; }
    void Put(int32_t key, int32_t place, float width, float height) const {
        const float pitch = kKey + Gap();
        const float x = pitch * float(place % kColumns), top = height - pitch * float(place / kColumns);
        FrameSetRect(FrameGetChild(Frame(), key), {x, top - kKey}, {width, kKey});
    }
    HFrame AddKey(int32_t id) const {
        HFrame key = FrameCreate(Frame(), kUiBtnHasFace, id, UiCtlBtnProc);
        FrameHandlerSetFlags(key, UiCtlBtnProc, kUiBtnIsCompact, 0);
        return key;
    }
};

enum Child : int32_t {
    kTitle = 0,
    kCancel = 1,
    kOk = 2,
    kAnswer = 3,
    kHelp = 4,
    kCard = 5,
    kKeypad = 6,
    kWait = 7,
    kError = 8,
};
constexpr TextId kTextTitle = 58760, kTextHelp = 58761, kTextOk = 31;
constexpr uint32_t kAnswerSize = 32;  // includes the terminator

class MatrixCard : public UiStackForm {
public:
    MatrixCard() : UiStackForm(kCardSide + kGap + kAnswerWidth) {}

private:
    static constexpr float kCardSide = 256, kGap = 24, kAnswerWidth = 120;

    void OnCreate(UserWord cells) override {
        FrameSetFont(AddTitle(kTitle, u"TxtTitle", kTextTitle), kStyleList);
        AddMarkup(kHelp, u"TxtHelp", TextEncodeId(kTextHelp));
        AddEditBox(kAnswer, u"EditAnswer", kAnswerSize, kCtlEditIsPassword);
        FrameCreate(Frame(), 0, kCard, UiWindowProc<Card>, cells, u"Card");
        FrameCreate(Frame(), 0, kKeypad, UiWindowProc<Keypad>, 0, u"Keypad");
        AddButton(kOk, u"BtnOk", kTextOk, uint32_t(kCtlBtnTakesEnter) | kFrDisabled);
        AddButton(kCancel, u"BtnCancel", kTextCancel, kCtlBtnTakesEscape);
    }
    void StackParts(UiStack& stack) const override {
        for (Child text : {kTitle, kHelp}) {
            stack.Place(Get(text), kUiFullRow);
            stack.Gap(kMarginsTop, LineHeight());
        }
        stack.PlaceBeside(Get(kCard), UiFixed(kCardSide, kCardSide), kGap, [this](UiStack& answer) {
            StackEditBox(answer, kAnswer, kAnswerWidth);
            answer.Gap(kMarginsTop, LineHeight());
            answer.Place(Get(kKeypad), kUiCenteredLine);
        });
        stack.Gap(kMarginsTop, LineHeight());
        StackButtons(stack, {kOk, kCancel});
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kCancel && notify.code == kCtlBtnActivated) CtlNotify(Frame(), kUiLoginStepCancelled);
        if (notify.childId == kOk && notify.code == kCtlBtnActivated) Submit();
        if (notify.childId == kWait && notify.code == kDlgMsgCancel) GcCancelPending(GcRequest::kSubmitCode);
        if (notify.childId == kError && (notify.code == kUiDialogClosed || notify.code == kUiDialogAgreed))
            CtlNotify(Frame(), kUiLoginStepCancelled);
        if (notify.childId == kAnswer && notify.code == kCtlEditChanged) UpdateButton();
        if (notify.childId != kKeypad) return;
        if (notify.code == Keypad::kClear) SetAnswer(u"");
        if (notify.code == Keypad::kDigit)
            SetAnswer(CtlEditGetText(Get(kAnswer)) + char16_t(u'0' + FrameValue(notify.data)));
    }

    // A wrong answer ends the login.
    void OnPostedMessage(const FrPosted& posted) override {
        uint32_t result;
        if (!UiReadPosted(posted, GcPosted::kCodeSubmitted, result)) return;
        CloseWaitDialog(kWait);
        if (result == 0)
            CtlNotify(Frame(), kUiMatrixCardDone);
        else if (result == kGcCancelled)
            CtlNotify(Frame(), kUiLoginStepCancelled);
        else
            UiErrorDialogCreate(Frame(), kError, {GcPosted::kCodeSubmitted, result});
    }

    void Submit() const {
        std::u16string answer = CtlEditGetText(Get(kAnswer));
        SetAnswer(u"");
        DisableAndOpenWaitDialog(kWait);
        GcSubmitCode(answer.c_str());
        CtlEditEraseSecret(answer);
    }
    void SetAnswer(const std::u16string& answer) const {
        if (answer.size() < kAnswerSize) CtlEditSetText(Get(kAnswer), answer.c_str());
        UpdateButton();
    }
    void UpdateButton() const { FrameEnable(Get(kOk), CtlEditGetTextLength(Get(kAnswer)) != 0); }
};

}  // namespace

UserWord UiMatrixCardProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<MatrixCard>(msg, data, result);
}
