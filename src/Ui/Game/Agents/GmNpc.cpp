// GmConversationProc (GmAgentWindows.h): a conversation with a character or an object.
#include "Base/rtl/Time.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Gadget/GdCli.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Controls/Skill/GmCtlSkImage.h"
#include "Ui/Controls/Skill/GmTipSkill.h"
#include "Ui/Game/Agents/GmAgentWindows.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiWeb.h"
#include "View/Agent/AvApi.h"

namespace {

enum AnswerKind : uint32_t { kOrdinary = 11, kWindowButton = 12, kFarewell = 15, kGoOn = 21, kGoBack = 26 };
enum AnswerId : uint32_t { kIdGoBack = 127, kIdClose = 128, kIdGoOn = 130 };

UiImages s_large(31108, {32, 32}, {256, 128}, 26), s_small(31109, {16, 16}, {128, 64}, 22);
struct Icon {
    const UiImages* images;  // null: answers of this kind have no icon
    uint32_t image;          // the next image is shown while the mouse is over the answer
};
// By the kind of the answer.
constexpr Icon kIcons[] = {
    {&s_large, 20}, {&s_large, 12}, {&s_large, 14}, {&s_large, 2},  {&s_large, 16}, {&s_large, 8},
    {&s_large, 10}, {&s_large, 6},  {&s_large, 22}, {&s_large, 18}, {&s_large, 24}, {&s_small, 0},
    {nullptr, 0},   {&s_small, 10}, {&s_small, 12}, {&s_small, 2},  {&s_large, 0},  {&s_large, 2},
    {&s_small, 4},  {&s_small, 20}, {&s_small, 18}, {&s_small, 6},  {&s_small, 8},  {&s_large, 4},
    {&s_small, 10}, {&s_small, 12}, {&s_small, 14}, {nullptr, 0},   {&s_small, 16},
};

constexpr uint32_t kAnswerChosen = 6;  // a notification; data: ChCliAnswer

// The creation parameter points to a ChCliAnswer.
class AnswerButton : public GmStackedWindow {
public:
    static void LoadShared() {
        s_large.Load();
        s_small.Load();
    }
    static void ReleaseShared() {
        s_large.Release();
        s_small.Release();
    }

private:
    enum Child : int32_t { kText, kIcon, kSkill };

    void OnCreate(UserWord answer) override {
        m_answer = *reinterpret_cast<const ChCliAnswer*>(answer);
        if (m_answer.kind == ChCliAnswer::kSkill) {
            SkImageMsgSetSkill(FrameIgnoreMouse(FrameCreate(Frame(), 0, kSkill, GmCtlSkImageProc)), m_answer.value);
            GmTipSkillSet(Frame(), m_answer.value);
            FrameSetTooltipPlacement(Frame(), kFrTipLeft | kFrTipTop, kFrTipLeft | kFrTipBottom);
        } else if (m_answer.kind < std::size(kIcons) && kIcons[m_answer.kind].images) {
            const CtlImageListPicture icon = {kIcons[m_answer.kind].images->List(), kIcons[m_answer.kind].image};
            FrameCreate(Frame(), kUiStacked, kIcon, CtlImageListProc, UserWord(&icon));
        }
        FrameSetFont(AddMarkup(kText, kUiStacked, m_answer.text), kStyleSmall);
        m_answer.text = nullptr;  // the text is only valid while the button is being created
    }
    void OnMouseOver(bool isOver) override {
        if (Get(kIcon)) {
            const uint32_t image = kIcons[m_answer.kind].image;
            CtlImageListSetIndex(Get(kIcon), isOver ? image + 1 : image);
        }
        if (Get(kSkill)) SkImageMsgShowHover(Get(kSkill), isOver);
        FrameSetFont(Get(kText), isOver ? kStyleSmallHovered : kStyleSmall);
        FrameContentClear(Frame());
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.button == kEvtLeftButton) SetPressed(true);
    }
    void OnMouseUp(const FrameMouseMsg& mouse) override {
        if (mouse.button != kEvtLeftButton) return;
        SetPressed(false);
        if (mouse.isInside) Notify(kAnswerChosen, UserWord(&m_answer));
    }
    void SetPressed(bool isPressed) {
        m_isPressed = isPressed;
        Rearrange();
        FrameContentClear(Frame());
    }
    void OnGetInsets(FrInsets& insets) override { insets = m_isPressed ? FrInsets{5, 3, 3, 5} : FrInsets{4, 4, 4, 4}; }
    void OnPaint(const FrPaint& paint) override {
        constexpr UiPictureFile kUsual = {31110}, kHovered = {31111};
        if (paint.Wants(kFrLayerFace))
            UiDrawPatch(Frame(), paint.outer, FrameIsMouseOver(Frame()) ? kHovered : kUsual, kFrLayerFace);
    }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kIcon), kUiFromLeft);
        stack.Place(Get(kSkill), kUiFromLeft, UiFixed(32, 32));
        stack.Gap(kMarginsLeft, 4);
        // Asks for at least 16 units. But a short text is placed in its own height, so that it's centred.
        const float leastHeight = stack.IsMeasuring() ? 16 : 0;
        stack.Place(Get(kText), kMarginsFillWidth | kMarginsCenter, {kMarginsMinHeight, 0, leastHeight});
    }

    ChCliAnswer m_answer = {};
    bool m_isPressed = false;
};

constexpr CtlMessage<void(uint32_t)> BodyAnswer{64};
enum BodyNotify : uint32_t { kBodyIsDone = 6, kBodyWantsButton = 7 };  // kBodyWantsButton has a ChCliAnswer as data

// What the character says, and the answers below it: first those that the text contains as links, then those that the
// server sends one by one.
class Body : public GmStackedWindow {
    enum Child : int32_t { kText, kSentAnswer, kLinkAnswer };

    void OnCreate(UserWord param) override {
        const auto& speech = *reinterpret_cast<const ChCliDialogueSpeech*>(param);
        m_isCharacter = speech.isCharacter;
        CtlTextMlSetColor(AddMarkup(kText, kUiStacked | kCtlTextMlTakesOutLinks, speech.text), kUiPlainText);
        Listen(kChCliAnswerOffered, [this](const ChCliAnswer& answer) {
            if (answer.kind == kWindowButton)
                Notify(kBodyWantsButton, UserWord(&answer));
            else
                Add(kSentAnswer, answer);
        });
        Listen(kUiUrlOpened, &Body::SendPending);
        Listen(kUiUrlDeclined, &Body::SendPending);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == BodyAnswer && !IsUnread()) Send(BodyAnswer.Read(data));
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kText && notify.code == kCtlTextMlLinks)
            SetLinks(FrameData<std::vector<CtlTextMlLink>>(notify.data));
        if (notify.childId != kText && notify.code == kAnswerChosen && !IsUnread())
            Choose(FrameData<ChCliAnswer>(notify.data));
    }

    void Add(Child id, const ChCliAnswer& answer) const {
        FrameCreate(Frame(), kUiStacked, id, UiWindowProc<AnswerButton>, UserWord(&answer));
    }
    // A link that contains other tags comes in several pieces.
    void SetLinks(const std::vector<CtlTextMlLink>& pieces) const {
        while (Get(kLinkAnswer)) DestroyChild(kLinkAnswer);
        for (auto piece = pieces.begin(); piece != pieces.end();) {
            const uint32_t id = piece->link;
            std::u16string text;
            for (; piece != pieces.end() && piece->link == id; ++piece) text += piece->text;
            const uint32_t kind = id == kIdGoBack  ? kGoBack
                                  : id == kIdClose ? kFarewell
                                  : id == kIdGoOn  ? kGoOn
                                                   : kOrdinary;
            Add(kLinkAnswer, {kind, GmText::Escaped(text), id, 0});
        }
    }
    // Nobody reads a question this fast. The click belongs to a double click on an answer to the last question.
    bool IsUnread() const {
        constexpr uint32_t kMsToRead = 250;
        return TimeGetMs() - m_openedMs < kMsToRead;
    }
    void Choose(const ChCliAnswer& answer) {
        if (answer.id == kIdClose) {
            Notify(kBodyIsDone);
            return;
        }
        const bool hasWebPage = answer.kind == ChCliAnswer::kWebPage && answer.value;
        if (!hasWebPage) return Send(answer.id);
        m_pending = answer.id;
        UiOpenWebLink(answer.value);
    }
    void SendPending() {
        if (!m_pending) return;
        const uint32_t id = *m_pending;
        m_pending.reset();
        Send(id);
    }
    void Send(uint32_t id) {
        if (m_hasAnswered) return;
        m_hasAnswered = m_isCharacter ? ChCliAnswerCharacter(id) : ChCliAnswerGadget(id);
    }

    void OnMeasure(const FrMeasure& measure) override {
        GmStackedWindow::OnMeasure(measure);
        measure.wanted->x = measure.width;
    }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kText), kUiFullRow);
        float gap = LineHeight();  // above the first button; the others are closer together
        for (Child kind : {kLinkAnswer, kSentAnswer})
            for (HFrame button : UiGetChildren(Frame())) {
                if (FrameGetId(button) != kind) continue;
                stack.Gap(kMarginsTop, gap);
                gap = 4;
                stack.Place(button, kMarginsTop | kMarginsCenter | kMarginsSubtractHeight,
                            {kMarginsFixedWidth, std::min(250.0f, stack.rect.Width())});
            }
        stack.Gap(kMarginsTop, 4);
    }

    const uint32_t m_openedMs = TimeGetMs();
    bool m_isCharacter = false, m_hasAnswered = false;
    // An answer with a web page. It is sent when the player has opened or declined the page.
    std::optional<uint32_t> m_pending;
};

class Conversation : public GmWindow {
    enum Child : int32_t { kName, kButton, kView };
    static constexpr float kWidth = 272, kMostHeight = 350;
    static constexpr MarginsSize kButtonSize = {kMarginsMinWidth, 100};

    void OnCreate(UserWord param) override {
        const auto& speech = *reinterpret_cast<const ChCliDialogueSpeech*>(param);
        const CodedString name = !AvAgentIsValid(speech.agent) ? nullptr
                                 : speech.isCharacter          ? ChCliAgentGetNameText(speech.agent)
                                                               : GdCliGetName(speech.agent);
        if (name && *name) FrameSetFont(AddText(kName, kUiStacked, name), kStyleLabel);
        const CtlViewChild body = {0, UiWindowProc<Body>, param};
        FrameCreate(Frame(), kUiStacked | kCtlViewHasBarRight, kView, UiViewProc, UserWord(&body));
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kButton && notify.code == kCtlBtnActivated)
            BodyAnswer(Get(kView), uint32_t(FrameGetUserData(notify.child)));
        if (notify.childId != kView) return;
        if (notify.code == kBodyIsDone) FrameClose(Frame());
        if (notify.code == kBodyWantsButton) AddWindowButton(FrameData<ChCliAnswer>(notify.data));
    }
    void AddWindowButton(const ChCliAnswer& answer) const {
        const HFrame button =
            FrameCreate(Frame(), kUiStacked | kUiBtnHasFace, kButton, UiCtlBtnProc, UserWord(answer.text));
        FrameSetUserData(button, answer.id);
        FrameReorder(button, kFrAfter, 0);  // the first button is on the right
    }

    // Places the buttons in a row at the bottom, and returns the size of the row. Works on a copy, so the caller's
    // `stack` keeps its room.
    Vec2 StackButtons(UiStack stack) const {
        Vec2 row{};
        for (HFrame button : UiGetChildren(Frame())) {
            if (FrameGetId(button) != kButton) continue;
            const FrRect place =
                stack.Place(button, kMarginsRight | kMarginsBottom | kMarginsSubtractWidth, kButtonSize);
            row = {row.x + place.Width(), std::max(row.y, place.Height() + LineHeight() / 2)};
        }
        return row;
    }
    void StackName(UiStack& stack) const {
        if (Get(kName)) {
            stack.Place(Get(kName), kUiFullRow);
            stack.Gap(kMarginsTop, LineHeight());
        }
    }
    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        StackName(stack);
        stack.Gap(kMarginsBottom, StackButtons(stack).y);
        stack.Place(Get(kView), kMarginsFill);
    }
    void OnMeasure(const FrMeasure& measure) override {
        const Vec2 buttons = StackButtons(UiStack::ForTightMeasuring(0));
        const float width = std::max(kWidth, buttons.x);
        UiStack stack = UiStack::ForTightMeasuring(width);
        StackName(stack);
        const float height = buttons.y + stack.neededSize.y;
        const float roomForView = std::clamp(measure.height - height, 1.0f, kMostHeight);
        *measure.wanted = {width, height + FrameMeasure(Get(kView), {width, roomForView}).y};
    }
};

}  // namespace

UserWord GmConversationProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Conversation>(msg, data, result);
}
