// AttribListProc (Attrib.h): an agent's attributes, with buttons that raise and lower their ranks.
#include "Client/Char/ChCliSkills.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstChar.h"
#include "Const/ConstMission.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Frame/FrLayout.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Game/Character/Attrib.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiTip.h"

namespace {

struct Subject {
    const AttribEntry& Entry() const { return ChCliAttribGet(agent, attribute); }
    bool IsSubjectOf(const ChCliAttribChanged& change) const {
        return change.agent == agent && change.entry.attribute == attribute;
    }
    AgentId agent;
    uint32_t attribute;
};

bool MayLowerHere() { return MsCliGetInstanceType() == kInstanceTown || MsCliIsCreating(); }
bool MayRaiseHere() { return MsCliGetInstanceType() == kInstanceTown || !(MsCliGetMapFlags() & kMapIsPvp); }

class GmTipCharAttrib : public UiTipProvider {
public:
    enum Topic { kLowering, kRaising, kRank, kMeaning };

    // Sets a tooltip. All tooltips of a row appear at the same place, wherever in the row their owner is.
    static void Set(HFrame owner, Subject subject, Topic topic) {
        constexpr float kOffsets[] = {-13, -46, -79, 0};  // by Topic
        const auto make = [](const UiTipFactory& record) -> std::unique_ptr<UiTipProvider> {
            return std::make_unique<GmTipCharAttrib>(static_cast<const Record&>(record));
        };
        const Record record = {{make}, subject, topic};
        FrameSetTooltip(owner, 0, UiTipProviderProc, &record, sizeof record);
        FrameSetTooltipPlacement(owner, kFrTipLeft | kFrTipTop,
                                 kFrTipBottom | (topic == kMeaning ? kFrTipLeft : kFrTipRight), {kOffsets[topic], 0});
    }

    struct Record : UiTipFactory {
        Subject subject;
        Topic topic;
    };
    explicit GmTipCharAttrib(const Record& record) : m_subject(record.subject), m_topic(record.topic) {}

private:
    static CodedString WithRemark(CodedString text, TextId remark, TextParams params = {}) {
        return TextAppendFormat(TextAppendId(TextAppendId(text, kTextLineBreak), kTextLineBreak), remark, params);
    }

    CodedString GetText() const override {
        constexpr TextId kTextRank = 707, kTextChangedRank = 708, kTextLower = 709, kTextOnlyInTowns = 710,
                         kTextRaise = 711, kTextLacksPoints = 712;
        const AttribEntry& entry = m_subject.Entry();
        const CodedString name = TextEncodeId(ConstAttribGetName(m_subject.attribute));
        const int32_t base = entry.baseRank, rank = std::max(entry.rank, 0);
        switch (m_topic) {
            case kRank:
                return TextEncodeFormat(rank == base ? kTextRank : kTextChangedRank,
                                        {{kNum1, base}, {kNum2, rank}, {kCoded1, name}});
            case kLowering: {
                const CodedString text = TextEncodeFormat(
                    kTextLower, {{kNum1, entry.refund}, {kNum2, base}, {kNum3, base - 1}, {kCoded1, name}});
                return MayLowerHere() ? text : WithRemark(text, kTextOnlyInTowns);
            }
            case kRaising: {
                const CodedString text = TextEncodeFormat(
                    kTextRaise, {{kNum1, entry.cost}, {kNum2, base}, {kNum3, base + 1}, {kCoded1, name}});
                const int32_t lacking = entry.cost - ChCliAttribGetPoints(m_subject.agent);
                return lacking > 0 ? WithRemark(text, kTextLacksPoints, {{kCoded1, name}, {kNum1, lacking}}) : text;
            }
            case kMeaning: break;
        }
        return TextAppendId(TextAppendId(name, kTextLineBreak), ConstAttribGetDescription(m_subject.attribute));
    }
    void ListNotifications(NoticeListener& listener, std::function<void()> refresh) override {
        listener.Listen(kChCliAttribPointsChanged, refresh);
        listener.Listen(kChCliAttribChanged, refresh);
    }

    Subject m_subject;
    Topic m_topic;
};

// The look of the buttons that change a rank. A button's user data says whether it raises the rank.
UserWord RankButtonLook(const FrameMsg& msg, void* data, void* result) {
    enum State : uint32_t { kAtRest, kLit, kPressed, kOff, kStates };
    static UiImages s_faces(109042, {32, 32}, {128, 64}, 2 * kStates);
    UiKeepImages(msg.code, s_faces);
    if (msg.code != kFrDrawElement && msg.code != CtlBtnDrawCaption) return FrameDefaultProc(msg, data, result);

    const bool raises = FrameGetUserData(msg.frame), isOver = FrameIsMouseOver(msg.frame);
    const bool isLit = isOver || FrameHasFocus(msg.frame);
    const State state = !FrameIsEnabledInTree(msg.frame) ? kOff
                        : CtlBtnIsPressed(msg.frame)     ? kPressed
                        : isLit                          ? kLit
                                                         : kAtRest;
    if (msg.code == kFrDrawElement) {
        const auto& part = FrameData<FrDrawElement>(data);
        const float x = (part.rect.x0 + part.rect.x1) / 2, y = (part.rect.y0 + part.rect.y1) / 2;
        if (part.kind == kCtlBtnFace)
            s_faces.Draw(msg.frame, {x - 16, y - 16, x + 16, y + 16}, raises ? kStates + state : state, part.layer);
        return 0;
    }
    // The number on the button moves by a few pixels, depending on the button's state.
    constexpr GrArgb kLitText = 0xFFFFF5DF;
    CtlCaption caption = CtlBtnDrawCaption.Read(data);
    const bool isDown = state == kPressed || state == kOff;
    const float down = !raises ? 1 : isDown ? 3 : 2;
    float left = 0;
    if (isOver) ++left;
    if (state == kOff) ++left;
    caption.text.rect = UiGrow(caption.text.rect, {left, down, -left, -down});
    UiDrawCaption(msg.frame, caption.text,
                  state == kOff ? kUiCaptionDisabled
                  : isLit       ? kLitText
                                : kUiPlainText,
                  caption.models);
    return 0;
}

template <bool kRaises>
class AttribBtn : public UiWindow {
    void OnCreate(UserWord subject) override {
        m_subject = *reinterpret_cast<const Subject*>(subject);
        const HFrame button = FrameCreate(Frame(), kCtlBtnHasNoIndicator | kFrFillsParent, 0, CtlBtnProc);
        FrameSetUserData(button, kRaises);
        FrameHandlerPush(button, RankButtonLook, 0);
        // The frame needs the tooltip, too, because a disabled button lets the mouse through to it.
        for (HFrame owner : {Frame(), button})
            GmTipCharAttrib::Set(owner, m_subject, kRaises ? GmTipCharAttrib::kRaising : GmTipCharAttrib::kLowering);
        Listen(kChCliAttribPointsChanged, [this](const ChCliAgentValue& points) {
            if (points.agent == m_subject.agent) Refresh();
        });
        Listen(kChCliAttribChanged, [this](const ChCliAttribChanged& change) {
            if (m_subject.IsSubjectOf(change)) Refresh();
        });
        Refresh();
    }
    void Refresh() const {
        const AttribEntry& entry = m_subject.Entry();
        const bool canRise = entry.cost != -1, canPay = ChCliAttribGetPoints(m_subject.agent) >= entry.cost;
        FrameShow(Frame(), kRaises ? canRise : entry.baseRank > 0);
        FrameEnable(Get(0), kRaises ? canPay && MayRaiseHere() : MayLowerHere());
        CtlBtnSetText(Get(0), TextEncodeNumber(kRaises ? entry.cost : entry.refund));
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        if (kRaises)
            ChCliAttribIncrease(m_subject.agent, m_subject.attribute);
        else
            ChCliAttribDecrease(m_subject.agent, m_subject.attribute);
    }

    Subject m_subject;
};

class AttribLevel : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = UiCtlImageBorderProc; }

private:
    void OnCreate(UserWord subject) override {
        m_subject = *reinterpret_cast<const Subject*>(subject);
        const HFrame text =
            FrameCreate(Frame(), kCtlTextIsOneLine | kCtlTextIsMiddle | kCtlTextIsCentered, 0, CtlTextProc);
        CtlTextSetGlyphFlags(text, kGrTextGlow);
        GmTipCharAttrib::Set(Frame(), m_subject, GmTipCharAttrib::kRank);
        Listen(kChCliAttribChanged, [this](const ChCliAttribChanged& change) {
            if (m_subject.IsSubjectOf(change)) Refresh();
        });
        Refresh();
    }
    void Refresh() const {
        constexpr GrArgb kLowered = 0xFFE65046, kRaised = 0xFF4BB3F6;
        const int32_t base = m_subject.Entry().baseRank, rank = std::max(m_subject.Entry().rank, 0);
        CtlTextSetText(Get(0), TextEncodeNumber(rank));
        CtlTextSetColor(Get(0), rank < base ? kLowered : rank > base ? kRaised : kUiPlainText);
    }
    void OnArrange(const FrArrange& arrange) override { FrameSetRect(Get(0), {0, -1}, arrange.ClientSize()); }

    Subject m_subject;
};

// Gives AttribLevel its own insets. In OnGetInsets, the border behind it would replace them.
UserWord AttribLevelProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code != kFrQueryInsets) return UiWindowProc<AttribLevel>(msg, data, result);
    FrameData<FrInsets>(result) = {0, 1, 0, 1};
    return 0;
}

class Row : public UiWindow {
    enum Child { kDecrease, kIncrease, kLevel, kName };

    void OnCreate(UserWord record) override {
        const Subject subject = *reinterpret_cast<const Subject*>(record);
        FrameCreate(Frame(), 0, kDecrease, UiWindowProc<AttribBtn<false>>, record, u"BtnDec");
        FrameCreate(Frame(), 0, kIncrease, UiWindowProc<AttribBtn<true>>, record, u"BtnInc");
        FrameCreate(Frame(), 0, kLevel, AttribLevelProc, record, u"Level");
        const HFrame name = FrameCreate(Frame(), kCtlTextIsOneLine | kCtlTextIsMiddle, kName, CtlTextProc,
                                        UserWord(TextEncodeId(ConstAttribGetName(subject.attribute))), u"Name");
        FrameSetMouseFlags(name, kFrTakesHover, 0);
        CtlTextSetColor(name, kUiLabelText);
        CtlTextSetGlyphFlags(name, kGrTextGlow);
        GmTipCharAttrib::Set(name, subject, GmTipCharAttrib::kMeaning);
        FrameSetForm(Frame(), u"Attributes-ListItem");
    }
};

class AttribList : public UiWindow {
    void OnCreate(UserWord) override {
        const CtlViewChild rows = {0, CtlFrameListProc};
        FrameCreate(Frame(), kCtlViewHasBarRight | kFrSizesParent | kFrFillsParent, 0, UiViewProc, UserWord(&rows));
        // Sorted by attribute, so that the order doesn't depend on when an attribute was added.
        CtlFrameListSetCompare(Get(0), [](HFrame a, HFrame b) { return FrameGetId(a) > FrameGetId(b); });
        if (!FrameGetStyle(Frame(), kAttribListHasNoBorder)) FrameHandlerPush(Get(0), UiCtlImageBorderProc, 0);
        Listen(kChCliAttribRemoved, [this](const ChCliAgentValue& removed) {
            if (removed.agent == m_agent && Has(removed.value)) CtlFrameListRemoveItem(Get(0), int32_t(removed.value));
        });
        Listen(kChCliAttribChanged, [this](const ChCliAttribChanged& change) {
            if (change.agent == m_agent && !Has(change.entry.attribute)) Add(change.entry.attribute);
        });
        // Fills the list again only in the next update, because this notice comes before the new prices are known.
        Listen(kChCliProfessionsChanged, [this](const ChCliProfessions& change) {
            if (change.agent == m_agent) FrameSubscribe(Frame(), kFrUpdate);
        });
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == AttribListSetAgent && Assign(m_agent, AttribListSetAgent.Read(data))) Fill();
        return false;
    }
    void OnUpdate(const FrUpdate&) override {
        FrameUnsubscribe(Frame(), kFrUpdate);
        Fill();
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = FrameMeasure(Get(0), measure.Available()); }

    bool Has(uint32_t attribute) const { return CtlFrameListGetItem(Get(0), int32_t(attribute)); }
    void Add(uint32_t attribute) const {
        const Subject subject = {m_agent, attribute};
        CtlFrameListAddItem(Get(0), {0, int32_t(attribute), UiWindowProc<Row>, UserWord(&subject)});
    }
    void Fill() const {
        CtlFrameListClear(Get(0));
        if (!m_agent) return;
        uint32_t cursor = 0;
        while (const AttribEntry* entry = ChCliAttribEnumNext(m_agent, cursor)) Add(entry->attribute);
    }

    AgentId m_agent = 0;
};

}  // namespace

UserWord AttribListProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AttribList>(msg, data, result);
}
