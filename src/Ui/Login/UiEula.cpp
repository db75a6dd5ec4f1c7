// The licence that players have to accept: UiEulaProc of UiLogin.h.
#include "Const/ConstEula.h"
#include "Download/DnApi.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlView.h"
#include "Platform/OsLocale.h"
#include "Ui/Kit/UiForm.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Login/UiLogin.h"

namespace {

// A line of the licence. Licences are long; as each line is a frame of its own, only the visible ones are drawn.
class Line : public UiWindow {
    void OnCreate(UserWord line) override { m_line = *reinterpret_cast<const FrTextLine*>(line); }
    void OnPaint(const FrPaint& paint) override {
        if (!paint.Wants(kFrLayerText)) return;
        FrameContentAddText(
            Frame(),
            {.text = {m_line.text, m_line.count}, .rect = paint.Client(), .flags = kFrTextOneLine, .color = kUiText});
    }
    void OnMeasure(const FrMeasure& measure) override {
        constexpr float kGap = 2;
        *measure.wanted = {m_line.rect.Width(), m_line.rect.Height() + kGap};
    }

    FrTextLine m_line{};
};

class Eula : public UiForm {
    enum Child : int32_t { kTitle = 0, kText = 1, kAccept = 2, kDecline = 3 };
    static constexpr TextId kTextTitle = 82, kTextAccept = 83, kTextDecline = 84;

    void OnCreate(UserWord region) override {
        m_licence = ConstEulaGet(int32_t(region));
        AddTitle(kTitle, u"TxtTitle", kTextTitle);
        const CtlViewChild list = {0, CtlFrameListProc};
        m_lines = FrameCreate(Frame(), kCtlViewHasBarRight, kText, UiViewProc, UserWord(&list), u"TxtEula");
        AddButton(kAccept, u"BtnAccept", kTextAccept, kCtlBtnTakesEnter);
        AddButton(kDecline, u"BtnDecline", kTextDecline, kCtlBtnTakesEscape);
        FrameSetForm(Frame(), u"ActDlgEula");
        FrameSubscribe(Frame(), kFrLanguageChanged);
        Load();
    }

    void OnLanguageChanged(const FrLanguage&) override { Load(); }
    void OnTimer(const FrTimer&) override { Load(); }

    void OnChildNotify(const FrNotify& notify) override {
        const bool isAnswer = notify.childId == kAccept || notify.childId == kDecline;
        if (!isAnswer || notify.code != kCtlBtnActivated) return;
        for (Child button : {kAccept, kDecline}) FrameEnable(Get(button), false);
        if (notify.childId == kAccept)
            CtlNotify(Frame(), kUiEulaAccepted, m_version);
        else
            CtlNotify(Frame(), kUiLoginStepCancelled);
    }

    void OnArrange(const FrArrange& arrange) override {
        // With a different text size, the lines break elsewhere, even if the window is as wide as before.
        const bool hasNewTextSize = Assign(m_pixelSize, FrameGetPixelSize());
        if (hasNewTextSize || m_width != arrange.width) ShowLines(arrange.width);
    }

    // Loads the licence. While its text is missing the version stays 0, so that a player who accepts it unseen is asked
    // again at the next login.
    void Load() {
        CtlFrameListClear(m_lines);
        m_text.clear();
        m_version = 0;
        const uint32_t language = TextGetLanguage();
        const bool hasFile = language < uint32_t(OsLanguage::kCount);
        const uint32_t id = m_licence.firstFile + (hasFile ? language : uint32_t(OsLanguage::kEnglish));
        HFile file = FileOpenId(id, kFileRead);
        if (!file) return Fetch(id);
        uint32_t length;
        const char16_t* text = FileGetText(file, length);
        m_text.assign(text + 1, length - 1);  // without the byte-order mark
        std::erase(m_text, u'\r');
        FileReleaseData(file, text);
        HandleClose(file);
        m_version = m_licence.version;
        ShowLines(m_width);
    }

    void Fetch(uint32_t id) {
        constexpr float kRetrySeconds = 0.5f;
        if (Assign(m_requested, id)) DnRequestFiles({&id, 1}, kDnFetchFirst);
        FrameKillTimer(Frame(), 0);
        FrameSetTimer(Frame(), 0, kRetrySeconds);
    }

    void ShowLines(float width) {
        constexpr float kAround = 48, kUnlimited = 100000;  // kAround: the margins and the scroll bar
        m_width = width;
        CtlFrameListClear(m_lines);
        if (m_text.empty() || width <= kAround) return;
        Array<FrTextLine> lines;
        FrameMeasureText(Frame(), {.text = m_text, .rect = {0, 0, width - kAround, kUnlimited}}, {.lines = &lines});
        for (const FrTextLine& line : lines) CtlFrameListAddItem(m_lines, {0, 0, UiWindowProc<Line>, UserWord(&line)});
    }

    ConstEula m_licence{};
    uint32_t m_version = 0;    // the version of the text that is shown
    uint32_t m_requested = 0;  // the file that was requested last
    std::u16string m_text;
    float m_width = 0, m_pixelSize = 0;
    HFrame m_lines = 0;
};

}  // namespace

UserWord UiEulaProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Eula>(msg, data, result); }
