#include "Engine/Sound/SndPlugin.h"

#include <mutex>
#include <utility>

#include "Engine/Archive/File.h"
#include "Engine/Sound/Sound.h"
#include "Host/HostLibrary.h"
#include "Platform/OsReg.h"
#include "Platform/Path.h"

namespace {

struct Entries {
    decltype(&ArtistryInitialize) initialize;
    decltype(&ArtistryDestroy) destroy;
    decltype(&ArtistrySetLogging) setLogging;
    decltype(&ArtistryStart) start;
    decltype(&ArtistryStop) stop;
    decltype(&ArtistryGetFormat) getFormat;
    decltype(&ArtistryGetData) getData;
    decltype(&ArtistryGetVolume) getVolume;
};

// These need no lock: they change only while the decode thread isn't running.
HostLibrary* s_library;
Entries s_entries;

std::mutex s_lock;  // the plug-in gets one call at a time
std::atomic<SndPluginState> s_state;
uint32_t s_currentPlay, s_playCount;  // s_currentPlay is 0 while the plug-in doesn't play

template <class Function>
bool Find(Function& entry, const char* name) {
    entry = reinterpret_cast<Function>(HostLibraryFind(s_library, name));
    return entry != nullptr;
}

bool FindEntries(Entries& e) {
    return Find(e.initialize, "ArtistryInitialize") && Find(e.destroy, "ArtistryDestroy") &&
           Find(e.setLogging, "ArtistrySetLogging") && Find(e.start, "ArtistryStart") && Find(e.stop, "ArtistryStop") &&
           Find(e.getFormat, "ArtistryGetFormat") && Find(e.getData, "ArtistryGetData") &&
           Find(e.getVolume, "ArtistryGetVolume");
}

bool IsCurrent(uint32_t play) { return play && play == s_currentPlay; }

}  // namespace

bool SndPluginLoad() {
    s_state = SndPluginState::kNone;
    char16_t path[512];
    OsRegGetSoftwareString(u"MusicPlugIn", u"MusicPath", path, std::size(path));
    if (!*path) return false;

    s_state = SndPluginState::kUnusable;
    PathJoin(path, path, u"ds_Quellmark.dll", std::size(path));
    const std::vector<uint8_t> bytes = FileLoad(path);
    std::string error;
    if (!bytes.empty()) s_library = HostLibraryLoad(bytes, error);
    if (!s_library || !FindEntries(s_entries) || !s_entries.initialize()) {
        SndPluginUnload();
        return false;
    }
    s_state = SndPluginState::kIdle;
    return true;
}

void SndPluginUnload() {
    if (s_entries.destroy) s_entries.destroy();  // also after initialize() has failed
    s_entries = {};
    s_currentPlay = 0;
    if (s_library) HostLibraryUnload(std::exchange(s_library, nullptr));
    if (s_state != SndPluginState::kUnusable) s_state = SndPluginState::kNone;
}

uint32_t SndPluginStart(const SndMusicState& state) {
    std::lock_guard hold(s_lock);
    if (!s_entries.start || !s_entries.start(&state)) return 0;
    s_state = SndPluginState::kPlaying;
    return s_currentPlay = ++s_playCount;
}

void SndPluginStop(uint32_t play) {
    std::lock_guard hold(s_lock);
    if (!IsCurrent(play)) return;
    s_entries.stop();
    s_currentPlay = 0;
    s_state = SndPluginState::kIdle;
}

bool SndPluginGetFormat(uint32_t play, SndFormat& format) {
    std::lock_guard hold(s_lock);
    return IsCurrent(play) && s_entries.getFormat(&format);
}

size_t SndPluginGetData(uint32_t play, std::span<uint8_t> room) {
    std::lock_guard hold(s_lock);
    if (!IsCurrent(play)) return 0;
    size_t filled = 0;
    while (filled < room.size()) {
        const auto left = uint32_t(room.size() - filled);
        const uint32_t written = std::min(s_entries.getData(&room[filled], left), left);
        if (!written) break;
        filled += written;
    }
    return filled;
}

int32_t SndPluginGetVolume(uint32_t play) {
    std::lock_guard hold(s_lock);
    return IsCurrent(play) ? s_entries.getVolume() : 0;
}

SndPluginState SndGetPluginState() { return s_state; }
