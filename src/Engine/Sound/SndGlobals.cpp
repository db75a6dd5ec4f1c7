// The part of Sound.h through which the game and the scripts communicate: global values and watchers.

#include <map>

#include "Engine/Sound/SndMain.h"

namespace {

struct SndGlobalWatcher {
    SndWatcherProc callback;
    UserWord user;
};

std::map<uint32_t, int32_t> s_values;
std::multimap<uint32_t, SndGlobalWatcher> s_watchers;

auto OldestWatcher(uint32_t key) {
    auto found = s_watchers.lower_bound(key);  // watchers with the same key stay in the order of their insertion
    return found != s_watchers.end() && found->first == key ? found : s_watchers.end();
}

}  // namespace

void SndGlobalsShutdown() {
    s_watchers.clear();
    s_values.clear();
}

size_t SndCountGlobalValues() { return s_values.size(); }
void SndSetGlobalValue(uint32_t key, int32_t value) { s_values[key] = value; }

int32_t SndGetGlobalValue(uint32_t key) {
    auto found = s_values.find(key);
    return found == s_values.end() ? 0 : found->second;
}

void SndSetMusicState(int32_t mode, int32_t bits) {
    SndSetGlobalValue(kSndKeyMusicMode, mode);
    SndSetGlobalValue(kSndKeyMusicBits, bits);
}

int32_t SndGetMusicMode() { return SndGetGlobalValue(kSndKeyMusicMode); }
void SndSetMapMusic(int32_t map) { SndSetGlobalValue(kSndKeyMapMusic, map); }

void SndAddGlobalWatcher(SndWatcherProc callback, uint32_t key, UserWord user) {
    EdCheck(callback);
    s_watchers.insert({key, {callback, user}});
}

void SndRemoveGlobalWatcher(uint32_t key) {
    if (auto found = OldestWatcher(key); found != s_watchers.end()) s_watchers.erase(found);
}

void SndFireWatcher(uint32_t key) {
    if (auto found = OldestWatcher(key); found != s_watchers.end()) found->second.callback(found->second.user);
}
