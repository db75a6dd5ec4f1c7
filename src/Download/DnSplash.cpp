#include "Download/DnSplash.h"

#include <utility>
#include <vector>

#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Time.h"
#include "Const/ConstManifest.h"
#include "Const/ConstText.h"
#include "Const/ConstTxtEmb.h"
#include "Download/Alert.h"
#include "Download/DnArchive.h"
#include "Engine/Event/EvtContext.h"
#include "Platform/ExeIo.h"
#include "Platform/Install/InFolder.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Install/OsPatch.h"

namespace {

std::unique_ptr<DnSplash> s_splash;

enum class Applied {
    kStarted,
    kRefused,  // older than this program, or not signed, or a step of the installation failed
    kDamaged,  // can't be read from the archive
};

// The files that the start needs: those of its manifest, and the texts in the player's language. English texts fill
// gaps in these.
std::vector<uint32_t> FilesForStart(uint32_t language) {
    std::span<const uint32_t> manifest = ConstManifestGet(ConstManifest::kStart);
    std::vector<uint32_t> ids(manifest.begin(), manifest.end());
    constexpr uint32_t kEnglish = 0;
    for (uint32_t first : {ConstTextGetFirstFile(kEnglish), ConstTextGetFirstFile(language)})
        for (uint32_t i = 0; first && i < kConstTextFiles; ++i) ids.push_back(first + i);
    return ids;
}

// Starts or installs the new program, unless it is older than this one. OsPatchApply and InInstallExe make sure that it
// is signed as the build that the servers announced.
Applied ApplyNewExe(uint32_t clientId, bool isInstalled, const char16_t* folder) {
    const std::vector<uint8_t> program = FileLoad(FileIdToName(clientId));
    char16_t path[kPathSize];
    PathJoin(path, folder, GetProductShortName(), kPathSize);
    PathReplaceExtension(path, path, u".exe", kPathSize);
    const uint32_t build = clientId - ProductFileId(0);
    const bool isOlder = clientId < ProductFileId(OsPatchGetRunningBuild());
    if (!program.empty() && !isOlder) {
        const bool isApplied = isInstalled ? OsPatchApply(program, build, path) : InInstallExe(program, build, path);
        if (isApplied) return Applied::kStarted;
    }
    // Removes the program from the archive, so that it is fetched again.
    for (uint32_t id : {kFcClientProgram, clientId}) FileArchiveRemoveId(nullptr, id);
    if (!program.empty()) return Applied::kRefused;
    LogPrintf(kLogProblem, "The new program is damaged");
    return Applied::kDamaged;
}

class Update {
public:
    explicit Update(const DnStartOptions& options) : m_options(options) { InFolderDefault(m_folder, kPathSize); }

    bool Run() {
        constexpr uint32_t kDisplayHelpPage = 1;
        constexpr uint32_t kPatienceMs = 250;  // a window only opens if the update takes longer than this
        const uint32_t start = TimeGetRealMs();
        for (; !EvtPumpIsQuitting(); ExeSleep(s_splash ? 10 : 1)) {
            FcPumpMainThread();
            Step();
            if (m_state == State::kCancelled) break;
            if (!s_splash && m_options.isInstalled && !m_options.wantsEverything) {
                if (m_state == State::kDone) return true;
                if (m_state != State::kFailed && TimeGetRealMs() - start < kPatienceMs) continue;
            }
            if (!s_splash) {
                s_splash = m_options.isInstalled ? DnUpdateSplash() : DnInstallSplash(m_folder);
                continue;  // the window's progress begins now, but m_progress is older: gets it again first
            }
            if (!s_splash->window) {
                AlertShow(ConstTxtEmbGet(kTxtNo3d), kDisplayHelpPage);
                break;
            }
            s_splash->getsDamagedFiles = m_state == State::kFetchContent && m_lastDamagedMs;
            if (!s_splash->Update(m_status, m_progress)) break;
            // Waits while the monitor sleeps, as it may after a long update. The next steps open and close windows, and
            // SDL 2.26 crashes if there is no monitor (HostScreenIsOn).
            if (!HostScreenIsOn()) continue;
            if (m_state == State::kNewProgram && s_splash->CanApplyNewExe() && !Apply()) break;
            if (m_state == State::kDone) {
                OsWindowRepaint(*s_splash);
                if (m_options.wantsEverything) break;
                return true;
            }
        }
        s_splash.reset();
        return false;
    }

private:
    enum class State { kAsk, kFetchProgram, kNewProgram, kDiscs, kFetchContent, kDone, kFailed, kCancelled };

    void Step() {
        if (m_state == State::kAsk) {
            Ask([&] { return FcGetServerInfo(m_clientId); });
            if (m_status == FcStatus::kDone) {
                // Without a key, no other program would be trusted.
                const bool isNewer = OsPatchHasPublicKey() && m_clientId > ProductFileId(OsPatchGetRunningBuild());
                m_state = m_options.isInstalled && !isNewer ? State::kDiscs : State::kFetchProgram;
            }
        }
        if (m_state == State::kFetchProgram && Fetch([] { return FcRequestClientUpdate(); }))
            m_state = State::kNewProgram;
        if (m_state == State::kDiscs) {
            m_state = State::kFetchContent;
            if (m_options.usesDiscs) {
                s_splash.reset();  // the installation from discs opens its own window
                if (!DnArchiveInstallFromDisc()) m_state = State::kCancelled;
            }
        }
        // The game can't start without some of these files, and nothing else requests them. So missing files are
        // requested again.
        constexpr uint32_t kRetryMs = 1000;
        if (m_state == State::kFetchContent && TimeGetRealMs() - m_lastDamagedMs >= kRetryMs) {
            const uint32_t flags = kFcUrgent | (m_options.wantsEverything ? kFcEverything : 0u);
            const std::vector<uint32_t> files = FilesForStart(m_options.language);
            if (!Fetch([&] { return FcRequestFiles(files, flags); })) return;
            if (FcHasFailedFiles(files, flags))
                m_lastDamagedMs = TimeGetRealMs();
            else
                m_state = State::kDone;
        }
    }

    // Gets the status and the progress. If the downloads end or the servers are lost between the two calls, the status
    // is out of date, so it is requested again.
    template <class Question>
    void Ask(Question question) {
        m_status = question();
        if (FcGetProgress(m_progress) >= FcStatus::kDone && m_status < FcStatus::kDone) m_status = question();
        if (m_status == FcStatus::kNoServer) m_state = State::kFailed;
    }

    template <class Request>
    bool Fetch(Request request) {
        if (!m_request) m_request = request();
        Ask([&] { return FcGetRequestStatus(m_request); });
        if (m_status != FcStatus::kDone) return false;
        m_request = 0;
        return true;
    }

    // Returns false if this process has to end.
    bool Apply() {
        switch (ApplyNewExe(m_clientId, m_options.isInstalled, m_folder)) {
            case Applied::kStarted: return false;
            case Applied::kDamaged:
                if (!std::exchange(m_isProgramRepeated, true)) {
                    m_state = State::kFetchProgram;
                    return true;
                }
                [[fallthrough]];
            case Applied::kRefused:
                m_state = m_options.isInstalled ? State::kDiscs : State::kFailed;
                if (!m_options.isInstalled) s_splash->ShowInstallFailure();
                return true;
        }
        return false;
    }

    const DnStartOptions m_options;
    char16_t m_folder[kPathSize];
    State m_state = State::kAsk;
    FcStatus m_status = FcStatus::kLookingUp;
    FcProgress m_progress{};
    uint32_t m_clientId = 0;
    uint32_t m_request = 0;
    uint32_t m_lastDamagedMs = 0;      // when files last turned out to be damaged; 0: never
    bool m_isProgramRepeated = false;  // the program arrived damaged, and was requested again
};

}  // namespace

bool DnSplashRun(const DnStartOptions& options) { return Update(options).Run(); }

void DnSplashClose() { s_splash.reset(); }
