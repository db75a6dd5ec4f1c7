// The part of Sound.h through which the game and the scripts communicate: global values and watchers.

#include <map>

#include "Engine/Sound/SndMain.h"

namespace {

struct SndGlobalWatcher {
    SndScriptCallback callback;
    UserWord user;
};

std::map<uint32_t, int32_t> s_values;
std::multimap<uint32_t, SndGlobalWatcher> s_scriptCallbacks;  // by the key with which scripts call them

auto OldestCallback(uint32_t key) {
    auto found = s_scriptCallbacks.lower_bound(key);  // those with the same key stay in the order of their insertion
    return found != s_scriptCallbacks.end() && found->first == key ? found : s_scriptCallbacks.end();
}

}  // namespace

void SndGlobalsShutdown() {
    s_scriptCallbacks.clear();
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

void SndAddGlobalWatcher(SndScriptCallback callback, uint32_t key, UserWord user) {
    EdCheck(callback);
    s_scriptCallbacks.insert({key, {callback, user}});
}

void SndRemoveGlobalWatcher(uint32_t key) {
    if (auto found = OldestCallback(key); found != s_scriptCallbacks.end()) s_scriptCallbacks.erase(found);
}

void SndFireWatcher(uint32_t key) {
    if (auto found = OldestCallback(key); found != s_scriptCallbacks.end()) found->second.callback(found->second.user);
}
