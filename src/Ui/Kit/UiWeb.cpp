#include "Ui/Kit/UiWeb.h"

#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Engine/Controls/DlgMsg.h"
#include "Engine/Graphics/GrDevice.h"
#include "Host/HostText.h"
#include "Host/HostWindow.h"
#include "Platform/OsUrl.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiWindow.h"

namespace {

constexpr TextId kTextQuestion = 68604, kTextParagraphBreak = 7, kTextWiki = 69099, kTextNeverAsk = 68605;

bool IsWiki(const std::string& address) { return address.find("wiki.") != std::string::npos; }
PrefFlag AskingFlag(const std::string& address) {
    return IsWiki(address) ? kPrefWarnOnUrlLaunchWiki : kPrefWarnOnUrlLaunchGeneric;
}

// Minimises a game that fills the screen, since the browser may open behind it.
void Open(const std::string& address) {
    if (GrDeviceExists() && GrDeviceGetMode(nullptr) == GrDevMode::kFullScreen)
        HostWindowMinimize(GrDeviceGetWindow(nullptr));
    OsUrlShellOpen(address);
    FrameBroadcast(kUiUrlOpened, address);
}

struct Link {
    uint32_t page;
    TextId text;
};
// For each country, the links to the pages that create and change an account share a text.
constexpr Link kLinks[] = {
    {26, 40153}, {27, 13},    {28, 14},    {29, 16},    {30, 15},    {31, 40153}, {32, 13},    {33, 89069}, {34, 16},
    {35, 15},    {36, 15},    {4, 12},     {8, 31412},  {17, 59044}, {40, 87515}, {41, 87516}, {42, 87517}, {43, 87518},
    {44, 87519}, {45, 87520}, {46, 87521}, {47, 87522}, {48, 87523}, {49, 87524}, {50, 87524}, {51, 87523},
};
const Link& GetLink(UserWord index) {
    EdCheck(index < std::size(kLinks));
    return kLinks[index];
}

class Question : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = UiMsgBoxProc;
        *query.baseParam = 0;  // the window's own parameter is the address, not a text for the box
        *query.style |= kDlgMsgHasOk | kDlgMsgHasCancel | kDlgMsgHasCheckBox | kDlgMsgHasIcon2;
    }

private:
    void OnCreate(UserWord address) override {
        m_address = reinterpret_cast<const char*>(address);
        UiDialogDressAndLabelButtons(Frame());
        const std::u16string shown = CtlTextMlQuote(TextFromHost(m_address));  // the address may contain markup
        CodedString text = TextEncodeFormat(kTextQuestion, {{kStr1, shown.c_str()}});
        if (IsWiki(m_address)) text = TextAppendId(TextAppendId(text, kTextParagraphBreak), kTextWiki);
        DlgMsgSetText(Frame(), text);
        DlgMsgSetCheckBoxText(Frame(), TextEncodeId(kTextNeverAsk));
    }

    void OnNotify(const FrNotify& notify, uint32_t&) override {
        if (notify.code == kDlgMsgCancel) FrameBroadcast(kUiUrlDeclined, m_address);
        if (notify.code != kDlgMsgOk) return;
        if (DlgMsgIsChecked(Frame())) PrefSetFlag(AskingFlag(m_address), 0);
        Open(m_address);
    }

    std::string m_address;
};

}  // namespace

void UiOpenWebLink(uint32_t page) { UiOpenUrl(OsUrlBuild(page)); }
void UiOpenUrl(const std::string& address) { FrameBroadcast(kUiOpenUrl, address); }
void UiOpenUrlW(const char16_t* address) { UiOpenUrl(TextToHost(address)); }

UserWord UiCtlUrlProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: {
            const auto& query = FrameData<FrBaseQuery>(data);
            *query.base = CtlTextBtnProc;
            *query.baseParam = UserWord(TextEncodeId(GetLink(query.createParam).text));
            return 0;
        }
        case kFrCreate: *msg.user = CtlCreateParam<UserWord>(data); break;
        case kFrNotify:
            if (FrameData<FrNotify>(data).code == kCtlTextBtnActivated) UiOpenWebLink(GetLink(*msg.user).page);
            break;
        case UiCtlUrlSetLink:
            *msg.user = UiCtlUrlSetLink.Read(data);
            CtlTextBtnSetText(msg.frame, TextEncodeId(GetLink(*msg.user).text));
            return 0;
    }
    return FrameDefaultProc(msg, data, result);
}

void UiWebOpenOrAsk(HFrame root, const char* address) {
    constexpr int32_t kQuestion = 8;  // kUiRootWebQuestion of UiScreens.h
    if (!PrefGetFlag(AskingFlag(address))) return Open(address);
    if (HFrame old = FrameGetChild(root, kQuestion)) FrameDestroy(old);
    FrameCreate(root, 0, kQuestion, UiWindowProc<Question>, UserWord(address));
}
