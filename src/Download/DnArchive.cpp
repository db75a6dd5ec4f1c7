#include "Download/DnArchive.h"

#include <algorithm>
#include <memory>

#include "Base/rtl/Product.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Const/ConstTxtEmb.h"
#include "Download/DnWindows.h"
#include "Engine/Archive/ExeFile.h"
#include "Engine/Archive/Profile.h"
#include "Engine/Event/EvtContext.h"
#include "Host/HostFile.h"
#include "Platform/ExeIo.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Path.h"

namespace {

HArchive s_archive;

class RepairWindow : public DnDialog {
public:
    RepairWindow() {
        if (!DnDialogCreate(*this, ConstTxtEmbGet(kTxtAlertTitle), kDnWindowWidth, kDnWindowHeight, false)) return;
        DnAddBackgroundAndLogo(*this);
        DnAddProgress(*this, ConstTxtEmbGet(kTxtRepairing), {80, 298, 404, 326});
    }
    void Show(uint32_t done, uint32_t total) {
        if (!window) return;
        DnSetBarValue(*this, int32_t(uint64_t(done) * kDnBarFull / total));
        OsWindowRepaint(*this);
        OsWindowPumpStep();
    }
};
std::unique_ptr<RepairWindow> s_repair;

void ShowRepair(uint32_t done, uint32_t total) {
    if (!s_repair) s_repair = std::make_unique<RepairWindow>();
    s_repair->Show(done, total);
    if (done == total) s_repair.reset();
}

void GetArchivePath(char16_t (&path)[kPathSize]) {
    char16_t folder[kPathSize];
    PathGetModuleDir(folder, kPathSize);
    PathJoin(path, folder, GetProductShortName(), kPathSize);
    PathReplaceExtension(path, path, u".dat", kPathSize);
}

// One disc of a set, as described in its CDROM.ini.
struct Disc {
    uint64_t bytes;
    uint64_t setBytes;
    uint32_t number;
    uint32_t count;
    uint32_t chapter;
};

bool ReadDiscInfo(const char16_t* folder, Disc& disc) {
    char16_t path[kPathSize];
    PathJoin(path, folder, u"..\\CDROM.ini", kPathSize);
    HProfile profile = ProfileCreate();
    const bool hasDisc = ProfileAddFile(profile, path);
    auto read = [&](const char16_t* key, uint32_t index, uint32_t fallback) {
        return ProfileGetUInt(profile, u"CDROM", key, fallback, index);
    };
    disc = {.bytes = read(u"Bytes", 0, 1),
            .setBytes = read(u"Bytes", 1, 1),
            .number = read(u"Disc", 0, 1),
            .count = read(u"Disc", 1, 1),
            .chapter = read(u"Chapter", 0, 0)};
    HandleClose(profile);
    return hasDisc;
}

HArchive OpenDisc(const char16_t* folder, uint32_t number) {
    char16_t name[32], path[kPathSize];
    if (number == 1)
        StrPrintfW(name, 32, u"%s.dat", GetProductShortName());
    else
        StrPrintfW(name, 32, u"%s%u.dat", GetProductShortName(), number);
    PathJoin(path, folder, name, kPathSize);
    return FileArchiveOpen(path, kFileRead);
}

class DiscWindow : public DnDialog {
public:
    DiscWindow() {
        if (!DnDialogCreate(*this, ConstTxtEmbGet(kTxtAlertTitle), kDnWindowWidth, kDnWindowHeight)) return;
        ShowProgress();
    }

    // Installs the discs of a set, one after the other. Returns false if the player closes the window.
    bool Install(const char16_t* folder) {
        for (uint32_t number = 1;; ++number) {
            HArchive archive = WaitForDisc(folder, number);
            if (!archive) return false;
            const bool isCopied = ExeFileArchiveCopy(
                FileGetArchiveObject(archive), FileGetArchiveObject(s_archive),
                [](void* self, uint64_t done, uint64_t total) {
                    return static_cast<DiscWindow*>(self)->UpdateProgress(done, total);
                },
                this);
            HandleClose(archive);
            if (!isCopied) return false;
            if (number >= m_first.count) break;
            m_bytesBefore += m_disc.bytes;
        }
        InInstallSetChapter(m_first.chapter);
        return true;
    }

    void Command(uint32_t) override { m_isConfirmed = true; }

private:
    enum Id : uint32_t { kOk = 1 };

    void ShowProgress() {
        DnDialogClear(*this);
        DnAddBackgroundAndLogo(*this);
        DnAddPercentBar(*this, ConstTxtEmbGet(kTxtInstallingArchive));
        DnDialogAdd(*this, {{.kind = DnKind::kText,
                             .place = {56, 310, 484, 350},
                             .text = ConstTxtEmbGet(kTxtVirusScanner),
                             .textFlags = uint32_t(kTextWrap) | kTextBold,
                             .color = kDnPale}});
    }

    void ShowPrompt(uint32_t number) {
        char text[128];
        StrPrintfA(text, sizeof text, ConstTxtEmbGet(kTxtInsertDisc), number);
        DnCoverWithBackground(*this, 230);
        DnDialogAdd(*this, {{.kind = DnKind::kText,
                             .place = {28, 250, 484, 300},
                             .text = text,
                             .textFlags = uint32_t(kTextWrap) | kTextLarge,
                             .color = kDnPale},
                            {.kind = DnKind::kButton,
                             .place = {350, 308, 484, 332},
                             .id = kOk,
                             .text = ConstTxtEmbGet(kTxtOk),
                             .flags = kDnDefault,
                             .color = kDnDim,
                             .otherColor = kDnPale}});
    }

    // Waits for a disc. Looks for it every second, and immediately when the player clicks the button.
    HArchive WaitForDisc(const char16_t* folder, uint32_t number) {
        constexpr uint32_t kLookMs = 1000, kStepMs = 10;
        for (bool isPrompted = false;; isPrompted = true) {
            const bool hasDisc = ReadDiscInfo(folder, m_disc);
            const bool isOfThisSet = !m_first.chapter || m_disc.chapter == m_first.chapter;
            if (hasDisc && m_disc.number == number && isOfThisSet) {
                if (HArchive archive = OpenDisc(folder, number)) {
                    if (number == 1) m_first = m_disc;
                    m_first.chapter = m_disc.chapter;  // the first disc may lack this number
                    if (isPrompted) ShowProgress();
                    return archive;
                }
            }
            if (!isPrompted) ShowPrompt(number);
            m_isConfirmed = false;
            for (uint32_t waited = 0; waited < kLookMs && !m_isConfirmed; waited += kStepMs) {
                if (!PumpWindow()) return nullptr;
                ExeSleep(kStepMs);
            }
        }
    }

    bool UpdateProgress(uint64_t done, uint64_t total) {
        constexpr uint32_t kShowMs = 500;
        if (uint32_t now = ExeTimeMs(); now - m_shownMs >= kShowMs) {
            m_shownMs = now;
            double part = total ? double(done) / double(total) : 1;
            double all =
                (part * double(m_disc.bytes) + double(m_bytesBefore)) / double(std::max<uint64_t>(m_first.setBytes, 1));
            DnSetBarValue(*this, int32_t(std::min(all, 1.0) * 100));  // this bar is full at 100
            OsWindowRepaint(*this);
        }
        return PumpWindow();
    }

    static bool PumpWindow() { return OsWindowPumpStep() && !EvtPumpIsQuitting(); }

    Disc m_first{};  // the first disc, which describes the whole set
    Disc m_disc{};
    uint64_t m_bytesBefore = 0;
    uint32_t m_shownMs = 0;
    bool m_isConfirmed = false;
};

}  // namespace

bool DnArchiveOpen() {
    constexpr int kAttempts = 10;  // a program that is just ending may still use the archive
    constexpr uint32_t kRetryMs = 500;
    char16_t path[kPathSize];
    GetArchivePath(path);
    // Other users mustn't read the account's name and the key to the running game. Players who share an installation
    // can all write to the archive, so they can still read it.
    HostFileLetOnlyWritersRead(PathToHost(path));
    for (int attempt = 0; !s_archive && attempt < kAttempts; ++attempt) {
        if (attempt) ExeSleep(kRetryMs);
        s_archive = FileArchiveOpen(path, kFileRead | kFileWrite, nullptr, ShowRepair);
    }
    s_repair.reset();  // still open if the repair never got to its end
    if (!s_archive) {
        char text[kPathSize + 512];
        StrPrintfA(text, sizeof text, ConstTxtEmbGet(kTxtUnableToOpenArchive), path);
        DnErrorShow(text);
        return false;
    }
    FileArchiveSetDefault(s_archive);
    return true;
}

void DnArchiveClose() {
    if (!s_archive) return;
    FileArchiveSetAutoCommit(s_archive, true);  // commits pending changes
    FileArchiveFlush(s_archive);
    HandleClose(s_archive);
    s_archive = nullptr;
}

HArchive DnArchiveGet() {
    EdCheck(s_archive);
    return s_archive;
}

bool DnArchiveInstallFromDisc() {
    char16_t folder[kPathSize];
    InInstallGetCd(folder, kPathSize);
    if (!*folder) return true;
    DiscWindow window;
    return window.Install(folder);
}
