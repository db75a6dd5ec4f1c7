#include "Platform/Dialog/EdDialog.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "Base/rtl/Product.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Platform/Dialog/DnDialog.h"
#include "Platform/Dialog/EdMail.h"
#include "Platform/EdReport.h"

namespace {

constexpr uint32_t kSendMs = 60000;   // after this time, the mail counts as not sent
constexpr uint32_t kMailPollMs = 50;  // how often to look whether the mail is sent
constexpr int32_t kWidth = 560, kMarginX = 32, kMarginY = 28;
constexpr int32_t kFirstHeight = 384;  // until FitWindow knows all controls
constexpr int32_t kButtonHeight = 28, kButtonPadding = 10, kButtonGap = 12, kDetailsHeight = 230;
constexpr size_t kMaxNotesLength = 512;

// The controls. Those up to kDetails are in the order of their texts in EdDialogInput.
enum Id : uint32_t {
    kSend = 1,
    kCancel,
    kExplanation,
    kThanks,
    kNotesLabel,
    kReply,
    kSent,
    kNotSent,
    kCountdown,
    kDetails,
    kNotes,
    kReport
};

class ReportDialog : public DnDialog {
public:
    ReportDialog(const EdDialogInput& input, std::string report) : m_input(input), m_report(std::move(report)) {
        const bool hasCrashed = m_input.kind[0];
        if (!DnDialogCreate(*this, hasCrashed ? "Quellmark" : "Error", kWidth, kFirstHeight)) return;
        if (!hasCrashed)
            ShowText(m_report);
        else if (m_input.mailServer[0])
            ShowMail();
        else
            ShowReport();
    }

    void Run() {
        while (OsWindowPumpStep(m_mail == nullptr)) {  // blocks only while no mail is being sent
            if (!m_mail) continue;
            HostInputWait(kMailPollMs);
            UpdateMailStatus();
        }
    }

    void Command(uint32_t id) override {
        if (id == kDetails) return ShowDetails();
        if (id == kSend && !m_mail) return Send();
        // While the mail is being sent, the button kSend shows the countdown and closes the window.
        if (id == kSend || id == kCancel) OsWindowClose(*this);
    }

    void Input(const OsInputRecord& record) override {
        const bool isKey = record.kind == OsInputKind::kKeyDown;
        if (isKey && record.value == kKeyEscape) {
            OsWindowClose(*this);
            return;
        }
        const bool isShortcut = isKey && OsInputIsKeyDownAsync(kKeyAlt) && TakeShortcut(record.value);
        if (!isShortcut) DnDialog::Input(record);
    }

private:
    // Activates the control whose text has "&" before this letter. If the text is the label of the notes, the notes get
    // the focus.
    bool TakeShortcut(uint32_t key) {
        for (Id id : {kSend, kDetails, kNotesLabel, kReply}) {
            const char* mark = std::strchr(m_input.shownTexts[id - 1], '&');
            DnControl* control = DnDialogFindId(*this, id == kNotesLabel ? kNotes : id);
            const bool isShown = control && !(control->flags & kDnHidden);
            if (!mark || !isShown || std::toupper(uint8_t(mark[1])) != OsInputKeyChar(OsKeyCode(key))) continue;
            DnDialogFocus(*this, control->id);
            if (id == kNotesLabel) return true;
            for (OsInputKind kind : {OsInputKind::kKeyDown, OsInputKind::kKeyUp})
                DnDialog::Input({.kind = kind, .value = kKeySpace});
            return true;
        }
        return false;
    }

    // Returns a text without the "&" that marks the shortcut.
    std::string Text(Id id) {
        std::string text = m_input.shownTexts[id - 1];
        std::erase(text, '&');
        return text;
    }

    // Returns the place for the next control, below the existing ones.
    OsRect Below(int32_t space, int32_t height) {
        int32_t top = m_bottom + space;
        m_bottom = top + height;
        return {kMarginX, top, m_right, m_bottom};
    }

    void AddText(int32_t space, std::string text, uint32_t textFlags = 0, uint32_t color = 0) {
        OsRect place = Below(space, DnTextHeight(*this, text, textFlags, m_right - kMarginX));
        DnDialogAdd(*this, {{.kind = DnKind::kText,
                             .place = place,
                             .text = std::move(text),
                             .textFlags = textFlags | kTextWrap,
                             .color = color}});
    }

    void AddReport(int32_t space, int32_t height) {
        DnDialogAdd(*this, {{.kind = DnKind::kEdit,
                             .place = Below(space, height),
                             .id = kReport,
                             .text = m_report,
                             .textFlags = kTextMono,
                             .flags = kDnManyLines | kDnReadOnly}});
    }

    void AddOk() {
        OsRect place = Below(20, kButtonHeight);
        place.left = place.right - 100;
        DnDialogAdd(*this, {{.kind = DnKind::kButton, .place = place, .id = kCancel, .text = "OK"}});
        DnDialogFocus(*this, kCancel);
    }

    void FitWindow() { OsWindowResize(*this, m_right + kMarginX, m_bottom + kMarginY); }

    // Returns the width that the button needs for its text, but at least `least`.
    int32_t ButtonWidth(Id id, int32_t least) {
        const float textWidth = OsWindowTextWidth(*this, DnFontOf(fonts, 0), Text(id));
        return std::max(least, int32_t(std::ceil(textWidth)) + 2 * kButtonPadding);
    }

    void ShowMail() {
        // The texts depend on the language and on the publisher's name. If they are long, the window gets wider.
        const int32_t details = ButtonWidth(kDetails, 120), cancel = ButtonWidth(kCancel, 100);
        const int32_t send = ButtonWidth(kSend, 188);
        m_right = std::max(m_right, kMarginX + details + kButtonGap + cancel + kButtonGap + send);
        AddText(kMarginY, Text(kExplanation));
        AddText(12, Text(kThanks), 0, kDnDim);
        AddText(20, Text(kNotesLabel));
        OsRect notes = Below(8, 70), reply = Below(12, 20), buttons = Below(24, kButtonHeight);
        auto button = [&](int32_t left, int32_t width) {
            return OsRect{left, buttons.top, left + width, buttons.bottom};
        };
        const int32_t sendLeft = m_right - send, cancelLeft = sendLeft - kButtonGap - cancel;
        DnDialogAdd(
            *this,
            {{.kind = DnKind::kEdit, .place = notes, .id = kNotes, .flags = kDnManyLines, .limit = kMaxNotesLength},
             {.kind = DnKind::kCheckBox, .place = reply, .id = kReply, .text = Text(kReply), .value = 1},
             {.kind = DnKind::kButton, .place = button(kMarginX, details), .id = kDetails, .text = Text(kDetails)},
             {.kind = DnKind::kButton, .place = button(cancelLeft, cancel), .id = kCancel, .text = Text(kCancel)},
             {.kind = DnKind::kButton,
              .place = button(sendLeft, send),
              .id = kSend,
              .text = Text(kSend),
              .flags = kDnDefault}});
        FitWindow();
    }

    // Without a mail server, the window only shows the report.
    void ShowReport() {
        AddText(kMarginY, "A serious error has ended Quellmark", kTextMedium | kTextBold);
        AddText(4, "This report was added to \"" PUBLISHER ".log\".", 0, kDnDim);
        AddReport(14, kDetailsHeight);
        AddOk();
        FitWindow();
    }

    void ShowDetails() {
        AddReport(20, kDetailsHeight);
        DnDialogSetFlag(*this, kDetails, kDnHidden, true);
        FitWindow();
    }

    void Send() {
        const DnControl& reply = *DnDialogFindId(*this, kReply);
        m_mail = EdMailStart({.server = m_input.mailServer,
                              .recipients = m_input.mailRecipients,
                              .replyAddress = reply.value ? m_input.replyAddress : "",
                              .kind = m_input.kind,
                              .file = m_input.file,
                              .line = m_input.line,
                              .notes = DnDialogFindId(*this, kNotes)->text,
                              .report = m_report});
        m_deadline = ExeTimeMs() + kSendMs;
        // The mail can't change any more. Instead of kCancel, kSend now closes the window.
        DnDialogSetFlag(*this, kNotes, kDnReadOnly, true);
        DnDialogSetFlag(*this, kReply, kDnHidden, true);
        DnDialogSetFlag(*this, kCancel, kDnHidden, true);
    }

    void UpdateMailStatus() {
        uint32_t exitCode = 1;  // not sent
        int32_t msLeft = int32_t(m_deadline - ExeTimeMs());
        const bool isSending = msLeft > 0 && !HostThreadWait(m_mail, 0, &exitCode);
        if (isSending) {
            char text[64];
            StrPrintfA(text, sizeof text, Text(kCountdown).c_str(), msLeft / 1000);
            return DnDialogSetText(*this, kSend, text);
        }
        HostThreadClose(m_mail);
        m_mail = nullptr;
        ShowText(Text(exitCode == 0 ? kSent : kNotSent));
    }

    void ShowText(std::string text) {
        DnDialogClear(*this);
        m_bottom = 0;
        AddText(kMarginY, std::move(text));
        AddOk();
        FitWindow();
    }

    const EdDialogInput& m_input;
    std::string m_report;
    int32_t m_right = kWidth - kMarginX;  // the right edge of the controls
    int32_t m_bottom = 0;                 // the lower edge of the lowest control
    HostThread* m_mail = nullptr;
    uint32_t m_deadline = 0;
};

}  // namespace

void EdCrashDialog(int argc, char** argv) {
    constexpr char kArgument[] = "-crashdialog";
    if (argc != 2 || StrCmpA(argv[1], kArgument) != 0) return EdSetDialogArgument(kArgument);
    static EdDialogInput s_input;
    if (std::fread(&s_input, sizeof s_input, 1, stdin) == 1) {
        std::string report;
        char buffer[4096];
        while (size_t size = std::fread(buffer, 1, sizeof buffer, stdin)) report.append(buffer, size);
        std::erase(report, '\r');
        ReportDialog(s_input, std::move(report)).Run();
    }
    std::_Exit(0);  // ends the process even while a mail is being sent
}
