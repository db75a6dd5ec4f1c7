#include "Ui/Controls/UiCtlWebLink.h"

#include "Const/ConstMission.h"
#include "Const/ConstSkill.h"
#include "Engine/Controls/CtlBtn.h"
#include "Platform/OsUrl.h"
#include "Ui/Kit/UiWeb.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiTip.h"

namespace {

constexpr uint32_t kGeneralPage = 4, kLastPage = 51;  // pages of OsUrl.h
constexpr uint32_t kQuestCount = 1440;

std::string GuildArticle(std::u16string name) {
    std::ranges::replace(name, u' ', u'_');
    std::string bytes(StrUtf8MaxBytes(name.c_str()) + 1, 0);
    StrToUtf8(bytes.data(), name.c_str(), bytes.size());
    return "Guild:" + OsUrlEncode(bytes.c_str());
}

class WebLink : public UiWindow {
    void OnCreate(UserWord) override {
        m_text = FrameCreate(Frame(), kFrArrangedByParent | kFrSizesParent, 0, CtlTextBtnProc,
                             UserWord(TextEncodeId(kTextUnknown)));
        LinkTo(kGeneralPage);
        FrameSubscribe(Frame(), kFrLanguageChanged);
    }
    void OnLanguageChanged(const FrLanguage&) override { SetTip(); }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCtlTextBtnActivated) UiOpenUrl(Address());
        // m_text is null if the text arrives while OnCreate still creates it. The parent isn't told about that text.
        if (notify.code == kCtlTextBtnArrived && m_text) FrameNotifyParent(Frame(), kUiWebLinkTextArrived, notify.data);
    }
    void OnArrange(const FrArrange& arrange) override {
        FrameSetRect(m_text, {0, 0},
                     {std::min(FrameMeasure(m_text, arrange.ClientSize()).x, arrange.width), arrange.height});
    }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = FrameMeasure(m_text, measure.Available());
        if (FrameGetStyle(Frame(), kUiWebLinkIsSpaced)) measure.wanted->y += 8;
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        const auto number = uint32_t(FrameValue(data));
        switch (code) {
            case UiWebLinkSetPage:
                EdCheck(number >= 1 && number <= kLastPage);
                LinkTo(number);
                break;
            case UiWebLinkSetQuest: LinkToArticle("Quest", number, kQuestCount); break;
            case UiWebLinkSetGuild: LinkTo(kOsUrlWikiPage, GuildArticle(UiWebLinkSetGuild.Read(data))); break;
            case UiWebLinkSetMap: {
                const auto [map, isInField] = UiWebLinkSetMap.Read(data);
                const bool isExplorable = map < kConstMaps && ConstMissionGet(map).type == kMapTypeField;
                LinkToArticle(!isInField ? "Outpost" : isExplorable ? "Explorable" : "Mission", map, kConstMaps);
                break;
            }
            case UiWebLinkSetSkill: LinkToArticle("Skill", number, kConstSkills); break;
            case UiWebLinkSetProfession: LinkToArticle("Skills_for_profession", number, kConstProfessions); break;
            case UiWebLinkGetText: UiWebLinkGetText.Answer(result) = m_text ? CtlTextBtnGetText(m_text) : u""; break;
            case UiWebLinkIsSet: UiWebLinkIsSet.Answer(result) = true; break;  // there is always a page
            case UiWebLinkSetText: CtlTextBtnSetText(m_text, UiWebLinkSetText.Read(data)); break;
            default: return false;
        }
        return true;
    }

    void LinkToArticle(const std::string& topic, uint32_t number, uint32_t count) {
        if (number < count)
            LinkTo(kOsUrlWikiPage, "Game_link:" + topic + '_' + std::to_string(number));
        else
            LinkTo(kGeneralPage);
    }
    void LinkTo(uint32_t page, std::string article = {}) {
        m_page = page;
        m_article = std::move(article);
        SetTip();
    }
    std::string Address() const { return OsUrlBuild(m_page, m_article); }

    // The tooltip shows the address. For a wiki article it shows only the host, since the rest tells players nothing.
    void SetTip() const {
        std::string shown = Address();
        if (const size_t scheme = shown.find("://"); scheme != shown.npos) shown.erase(0, scheme + 3);
        if (shown.find("wiki.") != shown.npos) shown = shown.substr(0, shown.find('/'));
        const std::u16string wide(shown.begin(), shown.end());
        UiSetTip(m_text, TextEncodePlain(wide.c_str()), kUiTipIsWide);
    }

    HFrame m_text = 0;
    uint32_t m_page = kGeneralPage;
    std::string m_article;
};

}  // namespace

UserWord UiCtlWebLinkProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<WebLink>(msg, data, result);
}
