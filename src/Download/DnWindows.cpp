#include "Download/DnWindows.h"

#include "Base/rtl/Log.h"
#include "Base/rtl/Time.h"
#include "Const/ConstTxtEmb.h"
#include "Download/DnTrack.h"
#include "Platform/Dialog/DnPicture.h"
#include "Platform/Install/InFolder.h"
#include "Platform/Install/InInstall.h"

namespace {

constexpr int32_t kLeft = 48, kRight = kDnWindowWidth - kLeft;
constexpr int32_t kTextTop = 228, kBarTop = 260;

enum Id : uint32_t { kOk = 1, kChange, kFolder, kRun, kReinstall, kUninstall, kStatus, kFilesLeft, kBar };

bool Create(DnDialog& dialog, bool isClosable) {
    return DnDialogCreate(dialog, ConstTxtEmbGet(kTxtAlertTitle), kDnWindowWidth, kDnWindowHeight, isClosable);
}

DnControl OkButton(int32_t top, uint32_t id = kOk) {
    return {.kind = DnKind::kButton,
            .place = {kRight - 88, top, kRight, top + 28},
            .id = id,
            .text = ConstTxtEmbGet(kTxtOk),
            .flags = kDnDefault};
}

// A text with a title in front, and the button under it.
void AddMessage(DnDialog& dialog, std::string_view text) {
    size_t end = text.find("\n\n");
    std::string title(end == text.npos ? "" : text.substr(0, end)),
        body(end == text.npos ? text : text.substr(end + 2));
    DnDialogAdd(dialog,
                {{.kind = DnKind::kText,
                  .place = {kLeft, 180, kRight, 202},
                  .text = title,
                  .textFlags = kTextMedium | kTextBold,
                  .color = kDnAlarm},
                 {.kind = DnKind::kText, .place = {kLeft, 208, kRight, 306}, .text = body, .textFlags = kTextWrap},
                 OkButton(314)});
}

void AddFolder(DnDialog& dialog, const OsRect& place, const char16_t* path) {
    const OsRect icon{place.left + 10, place.top + 7, place.left + 26, place.top + 23};
    DnDialogAdd(dialog, {{.kind = DnKind::kPanel, .place = place},
                         {.kind = DnKind::kPicture, .place = icon, .picture = DnPictureFolder},
                         {.kind = DnKind::kText,
                          .place = {icon.right + 8, place.top, place.right - 10, place.bottom},
                          .id = kFolder,
                          .text = PathToHost(path),
                          .textFlags = kTextMiddle}});
}

// Slower and slower, so that it never seems to stand: it takes 45 seconds to the end.
int32_t ConnectingPosition(uint32_t ms) {
    uint32_t step = 4000;
    int32_t position = 0;
    for (; position < kDnBarEnd && ms > (step - 1) >> 12; ++position) {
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
        DnAddLogo(*this);
        DnDialogAdd(*this,
                    {{.kind = DnKind::kText, .place = {kLeft, kTextTop, kRight, kTextTop + 20}, .id = kStatus},
                     {.kind = DnKind::kText,
                      .place = {kLeft, kTextTop, kRight, kTextTop + 20},
                      .id = kFilesLeft,
                      .textFlags = kTextRight,
                      .color = kDnQuietText},
                     {.kind = DnKind::kPercentBar, .place = {kLeft, kBarTop - 4, kRight, kBarTop + 16}, .id = kBar}});
        Show(DnPhase::kConnecting, {});
        OsWindowRepaint(*this);
    }
    ~UpdateSplash() override { DnTrackStop(); }

    bool Update(FcStatus status, const FcProgress& progress) override {
        if (!m_hasFailed) {
            DnFigures figures = DnTrackQuery(status, progress);
            const uint32_t now = ExeTimeMs();
            if (figures.stamp != m_stamp && (now - m_shownMs >= 200 || figures.percent == 100)) {
                m_stamp = figures.stamp;
                m_shownMs = now;
                Show(figures.phase, figures);
            }
            if (status == FcStatus::kNoServer) {
                m_hasFailed = true;
                DnDialogClear(*this);
                DnAddLogo(*this);
                AddMessage(*this, ConstTxtEmbGet(kTxtUnableToConnect));
            }
        }
        return OsWindowPumpStep(false) && !m_isConfirmed;
    }
    bool IsReady() const override { return !m_hasFailed; }
    void Command(uint32_t) override { m_isConfirmed = true; }

private:
    void Show(DnPhase phase, const DnFigures& figures) {
        static constexpr uint32_t kTexts[] = {kTxtConnecting,    0,           kTxtDownloadingKilobytes,
                                              kTxtDecompressing, kTxtLoading, kTxtDownloadFailed};
        const uint64_t kilobytes = figures.bytes >> 10, rate = (figures.bytesPerSecond + 512) >> 10;
        char text[128];
        if (phase == DnPhase::kDownloading && kilobytes >= 1000)
            StrPrintfA(text, sizeof text, ConstTxtEmbGet(kTxtDownloadingMegabytes), kilobytes / 1000,
                       kilobytes / 100 % 10, rate);
        else
            StrPrintfA(text, sizeof text, ConstTxtEmbGet(kTexts[int(phase)]), kilobytes, rate);
        DnDialogSetText(*this, kStatus, text);
        *text = 0;
        if (phase != DnPhase::kConnecting && figures.filesLeft >= 0)
            StrPrintfA(text, sizeof text,
                       ConstTxtEmbGet(figures.filesLeft == 1 ? kTxtFileRemaining : kTxtFilesRemaining),
                       figures.filesLeft);
        DnDialogSetText(*this, kFilesLeft, text);
        DnDialogSetValue(*this, kBar, int32_t(figures.percent));
    }

    uint32_t m_stamp = 0;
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
            if (FollowConnection(status >= FcStatus::kServing)) LeaveConnecting();
        } else if (m_page == Page::kChosen) {
            InFolderValidate(m_folder) ? ShowProgress(Page::kDownloading, ConstTxtEmbGet(kTxtDownloading))
                                       : ShowFolder();
        } else if (m_page == Page::kDownloading) {
            DnSetProgress(*this, int32_t(DnTrackQuery(status, progress).position));
        }
        return OsWindowPumpStep(false) && m_page != Page::kEnd;
    }
    bool IsReady() const override { return m_page == Page::kDownloading; }
    void ShowNotInstalled() override { ShowFailure(ConstTxtEmbGet(kTxtUnableToInstall)); }

    void Command(uint32_t id) override {
        if (id == kChange) {
            if (InFolderBrowse(m_folder)) DnDialogSetText(*this, kFolder, PathToHost(m_folder));
        } else {
            m_page = m_page == Page::kFolder ? Page::kChosen : Page::kEnd;
        }
    }

private:
    enum class Page { kConnecting, kFolder, kChosen, kDownloading, kFailure, kEnd };

    void ShowProgress(Page page, const char* text) {
        m_page = page;
        DnDialogClear(*this);
        DnAddLogo(*this);
        DnAddProgress(*this, text);
    }

    void ShowFolder() {
        m_page = Page::kFolder;
        DnDialogClear(*this);
        DnAddLogo(*this);
        DnDialogAdd(*this, {{.kind = DnKind::kText,
                             .place = {kLeft, 196, kRight, 218},
                             .text = InString(InText::kSelectFolder),
                             .textFlags = kTextMedium}});
        AddFolder(*this, {kLeft, 226, kRight - 96, 256}, m_folder);
        DnDialogAdd(*this, {{.kind = DnKind::kButton,
                             .place = {kRight - 88, 227, kRight, 255},
                             .id = kChange,
                             .text = ConstTxtEmbGet(kTxtChange)},
                            OkButton(314)});
        DnDialogFocus(*this, kOk);
    }

    void ShowFailure(const char* text) {
        m_page = Page::kFailure;
        DnDialogClear(*this);
        DnAddLogo(*this);
        AddMessage(*this, text);
    }

    // True: the line stands, and the player has seen it.
    bool FollowConnection(bool isConnected) {
        constexpr uint32_t kLeastMs = 750, kShineMs = 500;
        const uint32_t now = ExeTimeMs();
        if (!m_startMs) m_startMs = now - (now == 0);  // 0 is for "not yet"
        if (!isConnected || now - m_startMs < kLeastMs) {
            DnSetProgress(*this, ConnectingPosition(now - m_startMs));
            return false;
        }
        if (!m_connectedMs) {
            m_connectedMs = now - (now == 0);
            const OsRect picture{kRight - 80, kTextTop - 8, kRight, kTextTop + 24};
            DnDialogAdd(*this, {{.kind = DnKind::kPicture, .place = picture, .picture = DnPictureConnection},
                                {.kind = DnKind::kShine, .place = picture, .id = kStatus}});
            DnSetProgress(*this, kDnBarEnd);
        }
        DnDialogSetValue(*this, kStatus, int32_t(now - m_connectedMs) / 2);
        return int32_t(now - m_connectedMs) >= int32_t(kShineMs);
    }

    void LeaveConnecting() {
        char16_t path[kPathSize];
        if (InInstallGetPath(path, kPathSize))
            m_page = Page::kChosen;
        else
            ShowFolder();
    }

    char16_t (&m_folder)[kPathSize];
    Page m_page = Page::kEnd;
    uint32_t m_startMs = 0;      // 0: not yet
    uint32_t m_connectedMs = 0;  // the same
};

class ChoiceDialog final : public DnDialog {
public:
    ChoiceDialog(const char16_t* installedPath, bool isUninstall) {
        if (!Create(*this, true)) return;
        DnAddLogo(*this);
        DnDialogAdd(
            *this,
            {{.kind = DnKind::kText, .place = {kLeft, 176, kRight, 196}, .text = ConstTxtEmbGet(kTxtInstalledAt)}});
        AddFolder(*this, {kLeft, 200, kRight, 230}, installedPath);
        int32_t top = 244;
        DnDialogAdd(*this, {{.kind = DnKind::kText,
                             .place = {kLeft, top, kRight, top + 20},
                             .text = ConstTxtEmbGet(kTxtWhatToDo),
                             .color = kDnQuietText}});
        for (auto [id, text] : {std::pair{kRun, kTxtRun}, {kReinstall, kTxtReinstall}, {kUninstall, kTxtUninstall}}) {
            if (id == kRun && isUninstall) continue;
            top += 24;
            DnDialogAdd(*this, {{.kind = DnKind::kLink,
                                 .place = {kLeft, top, kRight, top + 22},
                                 .id = id,
                                 .text = ConstTxtEmbGet(text),
                                 .textFlags = kTextMedium}});
        }
    }
    void Command(uint32_t id) override {
        choice = DnChoice(id - kRun);
        OsWindowClose(*this);
    }

    DnChoice choice = DnChoice::kClosed;
};

class ErrorWindow final : public DnDialog {
public:
    explicit ErrorWindow(const char* text) {
        if (!Create(*this, false)) return;
        DnAddLogo(*this);
        AddMessage(*this, text);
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
    OsWindowRun(dialog);
    return dialog.choice;
}

void DnErrorShow(const char* text) {
    LogPrintf(3, "%s", text);
    ErrorWindow window(text);
    OsWindowRun(window);
}

void DnAddLogo(DnDialog& dialog) {
    DnDialogAdd(dialog, {{.kind = DnKind::kPicture, .place = {26, 24, 486, 160}, .picture = DnPictureLogo}});
}

void DnAddProgress(DnDialog& dialog, const char* text, const char* note) {
    DnDialogAdd(dialog, {{.kind = DnKind::kText,
                          .place = {kLeft, kTextTop - 2, kRight, kTextTop + 20},
                          .text = text,
                          .textFlags = kTextMedium},
                         {.kind = DnKind::kBar, .place = {kLeft, kBarTop, kRight, kBarTop + 6}, .id = kBar},
                         {.kind = DnKind::kText,
                          .place = {kLeft, kBarTop + 24, kRight, kBarTop + 64},
                          .text = note,
                          .textFlags = kTextWrap,
                          .color = kDnQuietText}});
}

void DnSetProgress(DnDialog& dialog, int32_t position) { DnDialogSetValue(dialog, kBar, position); }

void DnAddQuestion(DnDialog& dialog, const char* text, uint32_t okId) {
    DnDialogAdd(dialog, {{.kind = DnKind::kText,
                          .place = {kLeft, 232, kRight, 280},
                          .text = text,
                          .textFlags = uint32_t(kTextWrap) | kTextMedium},
                         OkButton(314, okId)});
}
