// The guild's announcement, which officers write, and its history.

#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Game/Guild/GuildParts.h"
#include "Ui/Kit/UiLook.h"

namespace {

class Panel : public GmWindow {
protected:
    static constexpr int32_t kTitle = 0, kFirstOwnChild = 1;

    void AddTitle(TextId text) const {
        const HFrame title = AddText(kTitle, kCtlTextIsOneLine, TextEncodeId(text), u"TxtTitle");
        FrameSetFont(title, kStyleLabel);
        CtlTextSetColor(title, kUiLabelText);
    }
};

// The announcement, or "message of the day".
class GuildMotd : public Panel {
    enum Child : int32_t { kAuthor = kFirstOwnChild, kMessage, kEdit, kCancel, kSubmit };
    enum : TextId { kTextEdit = 18, kTextOk = 23, kTextHowToEdit = 578, kTextAuthor = 579, kTextTitle = 580 };

    void OnCreate(UserWord) override {
        AddTitle(kTextTitle);
        AddButton(kEdit, 0, kTextEdit, u"BtnEdit");
        AddButton(kSubmit, 0, kTextOk, u"BtnSubmit");
        AddButton(kCancel, 0, kTextCancel, u"BtnCancel");
        constexpr uint32_t kStyle =
            kCtlEditHasLines | kCtlEditRefusesLineFeeds | kCtlEditHidesScrollBar | kCtlEditComposes;
        CtlEditSetMaxCount(FrameCreate(Frame(), kStyle, kMessage, UiCtlEditFieldProc, 0, u"EditMessage"), 256);
        CtlTextSetColor(AddText(kAuthor, kCtlTextIsOneLine | kCtlTextIsRight, nullptr, u"TxtAuthor"), kUiQuietText);
        FrameSetForm(Frame(), u"GuildMotd");
        SetEditing(false);
        ShowPublished();

        Listen(kGuildAnnouncementChanged, [this] { ShowPublished(); });
        Listen(kGuildOwnRankChanged, [this] {
            if (m_isEditing && !GuildIsOfficer())
                Cancel();
            else
                SetEditing(m_isEditing);  // updates the buttons
        });
        Listen(kGuildRequestAnswered, [this](const GuildAnswer& answer) {
            const bool isRefused = answer.cookie == m_submitted && answer.result;
            if (isRefused) ShowPublished();
        });
    }
    void OnChildNotify(const FrNotify& notify) override {
        const auto isPressed = [&](Child button) {
            return notify.childId == button && notify.code == kCtlBtnActivated;
        };
        const auto isTyped = [&](uint32_t key) { return notify.childId == kMessage && notify.code == key; };
        if (isPressed(kEdit)) return Edit();
        if (!m_isEditing) return;
        if (isPressed(kSubmit) || isTyped(kCtlEditEnter)) return Submit();
        if (isPressed(kCancel) || isTyped(kCtlEditEscape)) return Cancel();
    }

    void Edit() {
        ShowPublished();  // the box may still show a text that the server hasn't accepted yet
        SetEditing(true);
        CtlTextSetText(Get(kAuthor), TextEncodeId(kTextHowToEdit));
        FrameSetFocus(Get(kMessage));
    }
    void Cancel() {
        SetEditing(false);
        ShowPublished();
        FrameSetFocus(0);
    }
    void Submit() {
        const std::u16string text = CtlEditGetText(Get(kMessage));
        SetEditing(false);
        ShowAuthor(text.empty() ? nullptr : GuCliGetOwnCharacterName());
        FrameSetFocus(0);
        m_submitted = GuildNewCookie();
        GuCliSetAnnouncement(text.c_str(), m_submitted);
    }

    void SetEditing(bool isEditing) {
        m_isEditing = isEditing;
        CtlEditSetReadOnly(Get(kMessage), !isEditing);
        for (Child button : {kEdit, kSubmit, kCancel}) {
            FrameShow(Get(button), GuildIsOfficer());
            const bool isUsable = button == kEdit ? !isEditing : isEditing;
            FrameEnable(Get(button), GuildIsOfficer() && isUsable);
        }
    }
    void ShowPublished() const {
        if (m_isEditing) return;
        CtlEditSetText(Get(kMessage), GuCliGetAnnouncement().c_str());
        ShowAuthor(GuCliGetAnnouncementAuthor().c_str());
    }
    void ShowAuthor(const char16_t* name) const {
        CtlTextSetText(Get(kAuthor),
                       name && *name ? TextEncodeFormat(kTextAuthor, {{kStr1, name}}) : TextEncodeId(kTextEmpty));
    }

    bool m_isEditing = false;
    uint32_t m_submitted = 0;  // the cookie of the announcement that the player has submitted
};

class HistoryLine : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = CtlTextProc; }
    void OnGetInsets(FrInsets& insets) override { insets = {4, 4, 4, 4}; }
};

class GuildHistory : public Panel {
    static constexpr int32_t kList = kFirstOwnChild;
    enum : TextId { kTextTitle = 577, kTextDated = 31279 };

    void OnCreate(UserWord) override {
        AddTitle(kTextTitle);
        const CtlViewChild lines = {0, CtlFrameListProc};
        FrameCreate(Frame(), kCtlViewHasBarRight, kList, UiViewProc, UserWord(&lines), u"ListEvents");
        FrameSetForm(Frame(), u"GuildHistory");
        for (uint32_t i = 0; const GuildClient::Event* event = GuCliGetEvent(i); ++i) Add(*event);
        Listen(kGuildEventAdded, &GuildHistory::Add);
    }
    void Add(const GuildClient::Event& event) {
        const CodedString text =
            TextEncodeFormat(kTextDated, {{kCoded1, GuildDateText(event.date)}, {kCoded2, event.text.c_str()}});
        CtlFrameListAddItem(Get(kList), {0, ++m_count, UiWindowProc<HistoryLine>, UserWord(text)});
        CtlFrameListMoveItem(Get(kList), {m_count, {kCtlListFirst}});
    }

    int32_t m_count = 0;
};

class GuildStatus : public UiWindow {
    void OnCreate(UserWord) override {
        for (HFrame panel : {FrameCreate(Frame(), 0, 0, UiWindowProc<GuildMotd>, 0, u"MOTD"),
                             FrameCreate(Frame(), 0, 1, UiWindowProc<GuildHistory>, 0, u"History")})
            FrameHandlerPush(panel, UiCtlImageBorderProc, kUiBorderIsPlain);
        FrameSetForm(Frame(), u"GuildStatus");
    }
};

}  // namespace

UserWord GuildStatusProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<GuildStatus>(msg, data, result);
}
