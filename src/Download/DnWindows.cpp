#include "Download/DnWindows.h"

#include <optional>

#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Const/ConstTxtEmb.h"
#include "Download/DnTrack.h"
#include "Platform/Dialog/DnPicture.h"
#include "Platform/ExeIo.h"
#include "Platform/Install/InFolder.h"
#include "Platform/Install/InInstall.h"
#include "Platform/OsLocale.h"

namespace {

constexpr uint32_t kWhite = 0xFFFFFFFF;
constexpr OsRect kConnectionPlace = {415, 292, 495, 356};

enum Id : uint32_t { kOk = 1, kChange, kFolder, kRun, kReinstall, kUninstall, kStatus, kFilesLeft, kBar, kShine };

bool Create(DnDialog& dialog, bool isClosable) {
    return DnDialogCreate(dialog, ConstTxtEmbGet(kTxtAlertTitle), kDnWindowWidth, kDnWindowHeight, isClosable);
}

DnControl Button(const OsRect& place, uint32_t id, uint32_t text, uint32_t flags = 0) {
    return {.kind = DnKind::kButton, .place = place, .id = id, .text = ConstTxtEmbGet(text), .flags = flags};
}

void AddMessage(DnDialog& dialog, std::string_view text, int32_t textRight = 458) {
    constexpr OsRect kPanel = {32, 158, 480, 294};
    DnDialogAdd(dialog, {{.kind = DnKind::kFill, .place = kPanel, .color = 0xF0804040},
                         {.kind = DnKind::kFrame, .place = kPanel, .color = kDnBlack},
                         {.kind = DnKind::kText,
                          .place = {36, 162, textRight, 290},
                          .text = std::string(text),
                          .textFlags = uint32_t(kTextWrap) | kTextBold,
                          .color = kWhite},
                         Button({388, 258, 468, 282}, kOk, kTxtOk)});
}

void AddFolder(DnDialog& dialog, const OsRect& place, uint32_t color, const char16_t* path) {
    const int32_t left = place.left + 7, top = place.top + 4;
    DnDialogAdd(dialog,
                {{.kind = DnKind::kFill, .place = place, .color = color},
                 {.kind = DnKind::kFrame, .place = place},
                 {.kind = DnKind::kPicture, .place = {left, top, left + 16, top + 16}, .picture = DnPictureFolder},
                 {.kind = DnKind::kText,
                  .place = {left + 20, top, place.right - 2, top + 18},
                  .id = kFolder,
                  .text = PathToHost(path)}});
}

void AddConnectionPicture(DnDialog& dialog) {
    DnDialogAdd(dialog, {{.kind = DnKind::kPicture, .place = kConnectionPlace, .picture = DnPictureConnection}});
}

// How long it takes to connect isn't known, so the bar only shows that time passes. It moves ever more slowly, and is
// full after 45 seconds.
int32_t ConnectingPosition(uint32_t ms) {
    uint32_t step = 4000;  // how long the bar takes for the next step, in 4096ths of a millisecond
    int32_t position = 0;
    // A step needs its time rounded up to whole milliseconds, but uses it up rounded down.
    for (; position < kDnBarFull && ms > (step - 1) >> 12; ++position) {
        ms -= step >> 12;
        step += step >> 10;
    }
    return position;
}

class UpdateSplash final : public DnSplash {
public:
    UpdateSplash() {
        if (!Create(*this, true)) return;
        DnTrackStart(0);
        DnAddBackgroundAndLogo(*this);
        DnAddPercentBar(*this, "");
        Show({.phase = DnPhase::kConnecting});
        OsWindowRepaint(*this);
    }
    ~UpdateSplash() override { DnTrackStop(); }

    bool Update(FcStatus status, const FcProgress& progress) override {
        constexpr uint32_t kIntervalMs = 200;
        if (!m_hasFailed) {
            DnFigures figures = DnTrackQuery(status, progress);
            if (getsDamagedFiles && figures.phase == DnPhase::kLoading) {
                figures.phase = DnPhase::kFailed;
                figures.filesLeft = -1;
                figures.hash = ~figures.hash;  // has to change along with the phase
            }
            const uint32_t now = ExeTimeMs();
            if (figures.hash != m_shownHash && (now - m_shownMs >= kIntervalMs || figures.percent == 100)) {
                m_shownHash = figures.hash;
                m_shownMs = now;
                Show(figures);
            }
            if (status == FcStatus::kNoServer) {
                m_hasFailed = true;
                ShowFailure();
            }
        }
        return OsWindowPumpStep() && !m_isConfirmed;
    }
    bool CanApplyNewExe() const override { return !m_hasFailed; }
    void Command(uint32_t) override { m_isConfirmed = true; }

private:
    // Covers the progress with the error message.
    void ShowFailure() {
        constexpr OsRect kPanel = {20, 180, 492, 340};
        DnDialogAdd(*this, {{.kind = DnKind::kFill, .place = kPanel, .color = 0xC0C02040},
                            {.kind = DnKind::kFrame, .place = kPanel, .color = 0xFFC02040},
                            {.kind = DnKind::kText,
                             .place = {24, 184, 470, 334},
                             .text = ConstTxtEmbGet(kTxtUnableToConnect),
                             .textFlags = uint32_t(kTextWrap) | kTextBold,
                             .color = 0xFFFFFFE0},
                            {.kind = DnKind::kButton,
                             .place = {400, 308, 484, 332},
                             .id = kOk,
                             .text = ConstTxtEmbGet(kTxtOk),
                             .flags = kDnDefault,
                             .color = 0xE0E0E0C0,
                             .otherColor = 0xFF202020}});
    }

    void Show(const DnFigures& figures) {
        // Indexed by DnPhase, which has no value 1.
        static constexpr uint32_t kTexts[] = {kTxtConnecting,    0,           kTxtDownloadingKilobytes,
                                              kTxtDecompressing, kTxtLoading, kTxtDownloadFailed};
        const uint64_t kilobytes = figures.bytes >> 10, rate = (figures.bytesPerSecond + 512) >> 10;
        char text[128];
        if (figures.phase == DnPhase::kDownloading && kilobytes >= 1000)
            StrPrintfA(text, sizeof text, ConstTxtEmbGet(kTxtDownloadingMegabytes), kilobytes / 1000,
                       kilobytes / 100 % 10, rate);
        else
            StrPrintfA(text, sizeof text, ConstTxtEmbGet(kTexts[int(figures.phase)]), kilobytes, rate);
        DnDialogSetText(*this, kStatus, text);
        *text = 0;
        if (figures.phase != DnPhase::kConnecting && figures.filesLeft >= 0)
            StrPrintfA(text, sizeof text,
                       ConstTxtEmbGet(figures.filesLeft == 1 ? kTxtFileRemaining : kTxtFilesRemaining),
                       figures.filesLeft);
        DnDialogSetText(*this, kFilesLeft, text);
        DnDialogSetValue(*this, kBar, int32_t(figures.percent));
    }

    uint32_t m_shownHash = 0;
    uint32_t m_shownMs = 0;
    bool m_hasFailed = false;
    bool m_isConfirmed = false;
};

class InstallSplash final : public DnSplash {
public:
    explicit InstallSplash(char16_t (&folder)[kPathSize]) : m_folder(folder) {
        if (!Create(*this, true)) return;
        DnTrackStart(0);
        ShowProgress(Page::kConnecting, ConstTxtEmbGet(kTxtConnectingLong));
    }
    ~InstallSplash() override { DnTrackStop(); }

    bool Update(FcStatus status, const FcProgress& progress) override {
        const bool canFail = m_page == Page::kConnecting || m_page == Page::kDownloading;
        if (canFail && status == FcStatus::kNoServer) {
            ShowFailure(ConstTxtEmbGet(kTxtUnableToConnect));
        } else if (m_page == Page::kConnecting) {
            const bool isConnected = status == FcStatus::kServing || status == FcStatus::kDone;
            if (FollowConnection(isConnected)) LeaveConnecting();
        } else if (m_page == Page::kChosen) {
            if (InFolderValidate(m_folder))
                ShowProgress(Page::kDownloading, ConstTxtEmbGet(kTxtDownloading));
            else
                ShowFolder();
        } else if (m_page == Page::kDownloading) {
            DnSetBarValue(*this, int32_t(DnTrackQuery(status, progress).position));
        }
        return OsWindowPumpStep() && m_page != Page::kEnd;
    }
    bool CanApplyNewExe() const override { return m_page == Page::kDownloading; }
    void ShowInstallFailure() override {
        constexpr bool kShowsConnection = true;
        ShowFailure(ConstTxtEmbGet(kTxtUnableToInstall), kShowsConnection);
    }

    void Command(uint32_t id) override {
        if (id == kChange) {
            if (InFolderBrowse(m_folder)) DnDialogSetText(*this, kFolder, PathToHost(m_folder));
        } else {
            m_page = m_page == Page::kFolder ? Page::kChosen : Page::kEnd;
        }
    }

private:
    enum class Page {
        kConnecting,
        kFolder,
        kChosen,  // has no controls of its own: the chosen folder will be checked
        kDownloading,
        kFailure,
        kEnd,
    };

    void ShowProgress(Page page, const char* text) {
        m_page = page;
        DnDialogClear(*this);
        DnAddBackgroundAndLogo(*this);
        if (page == Page::kDownloading) AddConnectionPicture(*this);
        DnAddProgress(*this, text, {60, 298, 502, 326});
    }

    void ShowFolder() {
        m_page = Page::kFolder;
        DnDialogClear(*this);
        DnAddBackgroundAndLogo(*this);
        AddConnectionPicture(*this);
        DnDialogAdd(*this, {{.kind = DnKind::kShade, .place = {0, 214, kDnWindowWidth, 298}}});
        AddFolder(*this, {15, 230, 404, 254}, kDnFace, m_folder);
        DnDialogAdd(*this, {Button({417, 258, 496, 282}, kOk, kTxtOk, kDnDefault),
                            Button({417, 230, 496, 254}, kChange, kTxtChange)});
    }

    void ShowFailure(const char* text, bool showsConnection = false) {
        m_page = Page::kFailure;
        DnDialogClear(*this);
        DnAddBackgroundAndLogo(*this);
        if (showsConnection) AddConnectionPicture(*this);
        AddMessage(*this, text);
    }

    // Returns true once the window has shown for a moment that there is a connection.
    bool FollowConnection(bool isConnected) {
        constexpr uint32_t kLeastMs = 750;
        constexpr int32_t kShineMs = 500;
        const uint32_t now = ExeTimeMs();
        if (!m_startMs) m_startMs = now;
        const uint32_t elapsedMs = now - *m_startMs;
        if (!isConnected || elapsedMs < kLeastMs) {
            DnSetBarValue(*this, ConnectingPosition(elapsedMs));
            return false;
        }
        if (!m_connectedMs) {
            m_connectedMs = now;
            AddConnectionPicture(*this);
            DnDialogAdd(*this, {{.kind = DnKind::kShine, .place = kConnectionPlace, .id = kShine}});
            DnSetBarValue(*this, kDnBarFull);
        }
        const int32_t shownMs = int32_t(now - *m_connectedMs);
        DnDialogSetValue(*this, kShine, shownMs / 2);  // moves by one pixel in 2 ms
        return shownMs >= kShineMs;
    }

    void LeaveConnecting() {
        char16_t path[kPathSize];
        if (InInstallGetPath(path, kPathSize))
            m_page = Page::kChosen;  // m_folder is already the folder of the installed program
        else
            ShowFolder();
    }

    char16_t (&m_folder)[kPathSize];
    Page m_page = Page::kEnd;  // if the window can't be created
    std::optional<uint32_t> m_startMs, m_connectedMs;
};

class ChoiceDialog final : public DnDialog {
public:
    ChoiceDialog(const char16_t* installedPath, bool isUninstall) {
        if (!Create(*this, true)) return;
        DnAddBackgroundAndLogo(*this);
        AddFolder(*this, {54, 204, 466, 228}, 0xFF949088, installedPath);
        auto line = [this](int32_t top, DnKind kind, uint32_t text, uint32_t id = 0) {
            DnDialogAdd(*this, {{.kind = kind,
                                 .place = {54, top, 502, top + 24},
                                 .id = id,
                                 .text = ConstTxtEmbGet(text),
                                 .textFlags = kTextMedium,
                                 .color = kDnDim}});
        };
        line(180, DnKind::kText, kTxtInstalledAt);
        line(isUninstall ? 264 : 240, DnKind::kText, kTxtWhatToDo);
        if (!isUninstall) line(264, DnKind::kLink, kTxtRun, kRun);
        line(288, DnKind::kLink, kTxtReinstall, kReinstall);
        line(312, DnKind::kLink, kTxtUninstall, kUninstall);
    }
    void Command(uint32_t id) override {
        choice = id == kRun ? DnChoice::kRun : id == kReinstall ? DnChoice::kReinstall : DnChoice::kUninstall;
        OsWindowClose(*this);
    }

    DnChoice choice = DnChoice::kClosed;
};

class ErrorWindow final : public DnDialog {
public:
    explicit ErrorWindow(const char* text) {
        if (!Create(*this, false)) return;
        DnAddBackgroundAndLogo(*this);
        AddMessage(*this, text, 476);  // up to the right edge of the panel
    }
    void Command(uint32_t) override { OsWindowClose(*this); }
};

}  // namespace

std::unique_ptr<DnSplash> DnUpdateSplash() { return std::make_unique<UpdateSplash>(); }
std::unique_ptr<DnSplash> DnInstallSplash(char16_t (&folder)[kPathSize]) {
    return std::make_unique<InstallSplash>(folder);
}

DnChoice DnStartupDialog(const char16_t* installedPath, bool isUninstall) {
    ChoiceDialog dialog(installedPath, isUninstall);
    OsWindowRunUntilClosed(dialog);
    return dialog.choice;
}

void DnErrorShow(const char* text) {
    LogPrintf(kLogSerious, "%s", text);
    ErrorWindow window(text);
    if (window.window)
        OsWindowRunUntilClosed(window);
    else
        ExePrintAndSetExitCode(text);
}

void DnAddBackgroundAndLogo(DnDialog& dialog) {
    DnCoverWithBackground(dialog, 0);
    // For players who read Traditional Chinese, the logo fills the window.
    const bool isLarge = OsLocaleLanguage() == OsLanguage::kTraditionalChinese;
    const OsRect place = isLarge ? OsRect{0, 0, kDnWindowWidth, kDnWindowHeight} : OsRect{28, 50, 488, 186};
    DnDialogAdd(dialog, {{.kind = DnKind::kPicture, .place = place, .picture = DnPictureLogo}});
}

void DnCoverWithBackground(DnDialog& dialog, int32_t top) {
    DnDialogAdd(dialog, {{.kind = DnKind::kStripes,
                          .place = {0, top, kDnWindowWidth, kDnWindowHeight},
                          .color = 0xFF737373,
                          .otherColor = 0xFF7D7D7D}});
}

void DnAddProgress(DnDialog& dialog, const char* text, const OsRect& textPlace) {
    DnDialogAdd(dialog,
                {{.kind = DnKind::kText, .place = textPlace, .text = text, .textFlags = kTextLarge, .color = kDnDim},
                 {.kind = DnKind::kBar, .place = {80, 330, 404, 334}, .id = kBar}});
}

void DnAddPercentBar(DnDialog& dialog, const char* text) {
    auto line = [](uint32_t id, const char* words, uint32_t flags) -> DnControl {
        return {.kind = DnKind::kText,
                .place = {28, 234, 484, 254},
                .id = id,
                .text = words,
                .textFlags = flags | kTextBold,
                .color = kDnPale};
    };
    DnDialogAdd(dialog, {line(kStatus, text, 0),
                         line(kFilesLeft, "", kTextRight),
                         {.kind = DnKind::kPercentBar, .place = {28, 254, 484, 278}, .id = kBar}});
}

void DnSetBarValue(DnDialog& dialog, int32_t value) { DnDialogSetValue(dialog, kBar, value); }
