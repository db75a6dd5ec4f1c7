#include "Net/Diag/Diag.h"

#include "Host/HostFile.h"
#include "Net/Diag/DiagReport.h"
#include "Platform/Dialog/DnDialog.h"
#include "Platform/ExeThread.h"
#include "Platform/Install/InInstall.h"
#include "Platform/OsUrl.h"
#include "Platform/Path.h"

namespace {

constexpr int32_t kWidth = 400, kMargin = 24, kRow = 24, kButtonWidth = 120, kButtonHeight = 28;
constexpr int32_t kStatusLeft = kWidth - 110;  // where "Complete" and "Testing..." begin
constexpr uint32_t kPollMs = 100;
constexpr uint32_t kButton = 1, kFirstStatus = 10;  // ids of the controls; one status for each step

// Converts the line ends to CR LF, which players' editors expect, and drops NULs. The output of programs may have both.
std::string WithLineEnds(const std::string& report) {
    std::string text;
    for (char c : report) {
        if (c == '\n') text += '\r';
        if (c != '\r' && c != '\0') text += c;
    }
    return text;
}

struct Run {
    std::string path;
    DiagProgress progress;
};

uint32_t Collect(ExeThreadRecord& self) {
    auto& run = *reinterpret_cast<Run*>(self.data);
    std::string text = WithLineEnds(DiagCollect(DiagGetHosts(), run.progress));
    HostFileReplace(run.path, {reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    run.progress.step = kDiagSteps;
    return 0;
}

class Dialog final : public DnDialog {
public:
    explicit Dialog(DiagProgress& progress) : m_progress(progress) {
        int32_t top = kMargin;
        int32_t buttonTop = kMargin + int32_t(kDiagSteps) * kRow + kMargin;
        if (!DnDialogCreate(*this, "Quellmark", kWidth, buttonTop + kButtonHeight + kMargin)) return;
        for (uint32_t step = 0; step < kDiagSteps; ++step, top += kRow)
            DnDialogAdd(*this, {{.kind = DnKind::kText,
                                 .place = {kMargin, top, kStatusLeft - 10, top + kRow},
                                 .text = DiagStepLabel(step)},
                                {.kind = DnKind::kText,
                                 .place = {kStatusLeft, top, kWidth - kMargin, top + kRow},
                                 .id = kFirstStatus + step}});
        DnDialogAdd(
            *this,
            {{.kind = DnKind::kButton,
              .place = {(kWidth - kButtonWidth) / 2, buttonTop, (kWidth + kButtonWidth) / 2, buttonTop + kButtonHeight},
              .id = kButton,
              .text = "Cancel",
              .flags = kDnDefault}});
        OsWindowSetTimer(*this, kPollMs);
    }

    void Command(uint32_t) override {
        if (m_progress.step == kDiagSteps) {
            OsWindowClose(*this);
        } else {
            m_progress.isCancelled = true;
            DnDialogSetText(*this, kButton, "Canceling");
        }
    }

    void Input(const OsInputRecord& record) override {
        if (record.kind == OsInputKind::kTimer) return ShowProgress();
        if (record.kind == OsInputKind::kKeyDown && record.value == kKeyEscape) return Command(kButton);
        DnDialog::Input(record);
    }

private:
    void ShowProgress() {
        uint32_t step = m_progress.step;
        for (uint32_t i = 0; i < kDiagSteps; ++i) {
            const char* status = i < step ? "Complete" : i == step ? "Testing..." : "";
            DnDialogSetText(*this, kFirstStatus + i, status);
        }
        if (step < kDiagSteps) return;
        if (m_progress.isCancelled)
            OsWindowClose(*this);
        else
            DnDialogSetText(*this, kButton, "View results");
    }

    DiagProgress& m_progress;
};

}  // namespace

void DiagRun(HostWindow* game) {
    char16_t folder[kPathSize], reportPath[kPathSize];
    InGetUserFilesDir(folder, kPathSize);
    PathJoin(reportPath, folder, DiagLogName(), kPathSize);
    Run run = {.path = PathToHost(reportPath)};
    if (game) HostWindowHide(game);
    Dialog dialog(run.progress);
    HostThread* thread = ThreadCreate(Collect, reinterpret_cast<UserWord>(&run), u"Diag");
    bool wantsReport = false;
    if (dialog.window) {
        OsWindowRunUntilClosed(dialog);
        // If the program is being ended, the dialog is still open.
        const bool hasUserClosed = !OsWindowClose(dialog);
        wantsReport = hasUserClosed && run.progress.step == kDiagSteps && !run.progress.isCancelled;
        run.progress.isCancelled = true;  // otherwise, the thread would go on until its last step
    }
    HostThreadWait(thread, kHostNoLimit);
    HostThreadClose(thread);
    if (game) HostWindowShow(game);
    if (!wantsReport) return;
    if (game) HostWindowMinimize(game);  // so that it doesn't cover the report
    OsUrlShellOpenW(reportPath);
}
