// The panel with the news on the login screen: UiMotdProc of UiLogin.h.
#include "Base/rtl/Time.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Graphics/GrFont.h"
#include "Net/Client/GcLogin.h"
#include "Platform/OsLocale.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Login/UiAnnounce.h"
#include "Ui/Login/UiLogin.h"
#include "Ui/Login/UiSounds.h"

namespace {

constexpr float kFadeSeconds = 0.25f;

// An announcement: its header, and below it the text, which can be folded away.
class Item : public UiWindow {
public:
    struct Param {
        const UiAnnouncement& announcement;
        bool isOpen;
    };

private:
    enum Child : int32_t { kButton = 0, kHeader = 1, kText = 2 };
    static constexpr float kIndent = 20, kGap = 10, kButtonSide = 16;

    void OnCreate(UserWord param) override {
        const auto& [announcement, isOpen] = *reinterpret_cast<const Param*>(param);
        constexpr uint32_t kStyle = kFrArrangedByParent | kFrSizesParent;
        m_header = FrameCreate(Frame(), kStyle, kHeader, CtlTextMlProc, UserWord(announcement.header.c_str()));
        // Headers are larger and brighter in traditional Chinese.
        const bool isTraditional = TextGetLanguage() == uint32_t(OsLanguage::kTraditionalChinese);
        FrameSetFont(m_header, isTraditional ? kStyleButton : kStyleList);
        CtlTextMlSetColor(m_header, isTraditional ? kUiCaption : kUiPlainText);
        CtlTextMlSetGlyphFlags(m_header, kGrTextUnderline | kGrTextShadow);
        m_text = FrameCreate(Frame(), kStyle, kText, CtlTextMlProc, UserWord(announcement.text.c_str()));
        CtlTextMlSetColor(m_text, kUiText);
        m_button = FrameCreate(Frame(), kFrArrangedByParent, kButton, UiCtlBtnExpandProc);
        for (HFrame child : {m_header, m_button}) FrameSetCursor(child, kFrCursorLink);
        SetOpen(isOpen);
    }

    void OnChildNotify(const FrNotify& notify) override {
        const bool isHeaderClicked =
            notify.childId == kHeader && (notify.code == kFrNotifyMouse || notify.code == kCtlTextMlLinkActivated);
        const bool isButtonClicked =
            notify.childId == kButton && (notify.code == kCtlBtnChecked || notify.code == kCtlBtnUnchecked);
        if (isHeaderClicked || isButtonClicked) {
            UiPlaySound(kUiSoundChoose);
            SetOpen(!m_isOpen);
        }
        if (notify.childId == kText && notify.code == kCtlTextMlLinkActivated)
            UiOpenUrlW(CtlTextMlGetLinkText(m_text, uint32_t(FrameValue(notify.data))).c_str());
    }

    void SetOpen(bool isOpen) {
        m_isOpen = isOpen;
        FrameShow(m_text, isOpen);
        CtlBtnSetChecked(m_button, isOpen);
        Rearrange();
    }

    float HeightOf(HFrame text, float width) const { return FrameMeasure(text, {width - kIndent, 0}).y; }

    void OnMeasure(const FrMeasure& measure) override {
        float height = HeightOf(m_header, measure.width) + 2 * kGap;
        if (m_isOpen) height += HeightOf(m_text, measure.width) + kGap;
        *measure.wanted = {measure.width, height};
    }

    void OnArrange(const FrArrange& arrange) override {
        float top = arrange.height - kGap;
        FrameSetRect(m_button, {0, top - kButtonSide}, {kButtonSide, kButtonSide});
        for (HFrame text : {m_header, m_text}) {
            const float height = HeightOf(text, arrange.width);
            FrameSetRect(text, {kIndent, top - height}, {arrange.width - kIndent, height});
            top -= height + kGap;
        }
    }

    HFrame m_header = 0, m_text = 0, m_button = 0;
    bool m_isOpen = false;
};

class Motd : public UiWindow {
    enum Child : int32_t { kTitle = 0, kList = 1 };
    static constexpr TextId kTextTitle = 33250;

    void OnCreate(UserWord) override {
        FrameHandlerPush(Frame(), UiPanelProc, 0);
        HFrame title = FrameCreate(Frame(), 0, kTitle, CtlTextProc, UserWord(TextEncodeId(kTextTitle)), u"Announce");
        FrameSetFont(title, kStyleLabel);
        m_list = FrameCreate(Frame(), kCtlViewHasBarRight, kList, UiViewProc, 0, u"List");
        FrameSetForm(Frame(), u"Motd");
        FrameSubscribe(Frame(), kFrLanguageChanged);
        FrameSubscribe(Frame(), kFrPosted);
        FrameSetAlpha(Frame(), 0);
        m_region = GcGetLoginServerRegion();
        Build();
    }

    void OnLanguageChanged(const FrLanguage&) override { Build(); }
    void OnPostedMessage(const FrPosted& posted) override {
        if (UiReadPosted(posted, GcPosted::kLoginServerKnown, m_region) ||
            GcPosted(posted.id) == GcPosted::kMotdChanged)
            Build();
    }

    // Shows the announcements for the player. They depend on the login server's region, so the panel is hidden until
    // the region is known.
    void Build() const {
        std::vector<UiAnnouncement> announcements;
        if (m_region >= 0) announcements = UiAnnouncementsGet(TextGetLanguage(), m_region, TimeGetUnixSeconds());
        if (announcements.empty()) return FrameFadeOut(Frame(), kFadeSeconds);
        CtlViewSetContent(m_list, {0, CtlFrameListProc});
        int32_t id = 0;
        for (const UiAnnouncement& announcement : announcements) {
            const Item::Param param = {.announcement = announcement, .isOpen = id == 0};
            CtlFrameListAddItem(m_list, {0, id++, UiWindowProc<Item>, UserWord(&param)});
        }
        FrameFade(Frame(), kFrFadeFromStart, 0, 1, kFadeSeconds);
    }

    HFrame m_list = 0;
    int32_t m_region = -1;  // of the login server; -1: not known yet
};

}  // namespace

UserWord UiMotdProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Motd>(msg, data, result); }
