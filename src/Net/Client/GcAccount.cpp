#include "Net/Client/GcAccount.h"

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Net/Client/GcTransaction.h"
#include "Net/Client/GcTravel.h"

namespace {

GcAccount s_account;

GcCharacterInfo* FindCharacter(const char16_t* name) {
    auto found = std::ranges::find_if(s_account.characters, [&](auto& info) { return StrCmpW(info.name, name) == 0; });
    return found != s_account.characters.end() ? &*found : nullptr;
}

}  // namespace

GcAccount& GcGetAccount() { return s_account; }

bool GcMayListGrow(size_t currentEntries) {
    constexpr size_t kMost = 0x1000;
    if (currentEntries >= kMost) LogPrintf(kLogProblem, "The login server fills a list without end");
    return currentEntries < kMost;
}

std::vector<GcFeature> GcReadFeatures(std::span<const uint8_t> bytes) {
    std::vector<GcFeature> features(bytes.size() / sizeof(GcFeature));
    std::copy_n(bytes.begin(), features.size() * sizeof(GcFeature), reinterpret_cast<uint8_t*>(features.data()));
    std::ranges::stable_sort(features, {}, &GcFeature::key);
    return features;
}

void GcClearCurrentCharacter() {
    s_account.character = {};
    s_account.characterId = {};
}

void GcClearAccountData() {
    GcClearCurrentCharacter();
    s_account.textRecords.clear();
    s_account.features.clear();
    s_account.status = 0;
}

GcCharacterInfo& GcFindOrAddCharacter(const char16_t* name) {
    if (GcCharacterInfo* known = FindCharacter(name)) return *known;
    return s_account.characters.emplace_back(GcCharacterInfo{.name = name});
}

void GcRemoveDeletedCharacter(const char16_t* name) {
    std::erase_if(s_account.characters, [&](const GcCharacterInfo& info) {
        return info.status == kGcCharacterDeleted && StrCmpW(info.name, name) == 0;
    });
}

bool GcGetCharacterInfo(uint32_t index, GcCharacterInfo& info) {
    bool exists = index < s_account.characters.size();
    info = exists ? s_account.characters[index] : GcCharacterInfo{};
    return exists;
}

bool GcFindCharacter(const char16_t* name, GcCharacterInfo& info) {
    GcCharacterInfo* found = FindCharacter(name ? name : s_account.character.text);
    info = found ? *found : GcCharacterInfo{};
    return found;
}

bool GcGetTextRecord(const GcId& id, GcTextRecord& record) {
    auto found = std::ranges::find(s_account.textRecords, id, &GcTextRecord::id);
    if (found == s_account.textRecords.end()) return false;
    record = *found;
    return true;
}

void GcGetLoginName(char16_t* out, size_t size) {
    EdCheck(out);
    StrCopyW(out, s_account.loginName, size);
}
bool GcIsLoggedIn() { return GcAuthLoggedIn() && *s_account.character; }
int32_t GcGetHomeRegion() { return s_account.homeRegion; }
int32_t GcGetCurrentRegion() { return s_account.currentRegion; }
void GcSetCurrentRegion(int32_t region) {
    if (region != kGcCurrentRegion) s_account.currentRegion = region;
}
uint32_t GcGetAccountKind() { return s_account.kind; }
uint64_t GcGetAccountBitsA() { return s_account.bitsA; }
uint64_t GcGetAccountBitsB() { return s_account.bitsB; }
uint32_t GcGetPaidRenames() { return s_account.usedRenames; }
void GcAddPaidRename() { ++s_account.usedRenames; }

uint32_t GcGetAccountFeature(uint32_t key) {
    auto found = std::ranges::lower_bound(s_account.features, key, {}, &GcFeature::key);
    return found != s_account.features.end() && found->key == key ? found->value : 0;
}

std::span<const uint8_t> GcGetPreferences() {
    EdCheck(s_account.hasLoggedIn);
    return s_account.preferences;
}
