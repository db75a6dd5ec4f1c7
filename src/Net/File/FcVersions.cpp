#include "Net/File/FcVersions.h"

#include <algorithm>

namespace {

// Ids up to this one belong to the player's own files, and to special files such as the dependency list.
constexpr uint32_t kLastSpecialId = 8191;

struct IdRange {
    uint32_t lowest;
    uint32_t highest;
};
bool GetIds(ExeFileArchive* archive, uint32_t id, IdRange& ids) {
    return ExeFileArchiveGetIdRange(archive, id, ids.lowest, ids.highest);
}

void SetAside(ExeFileArchive* archive, uint32_t id) {
    ExeFileArchiveAlias(archive, id | kFcReplaced, id);
    ExeFileArchiveRemove(archive, id);
}

// Removes a version with all its ids. For one that has been set aside, the highest bit of `baseId` is set.
void RemoveVersion(ExeFileArchive* archive, uint32_t baseId) {
    IdRange ids;
    while (GetIds(archive, baseId, ids)) ExeFileArchiveRemove(archive, ids.highest);
}

}  // namespace

bool FcVersionIsCurrent(ExeFileArchive* archive, FcVersion version) {
    IdRange ids;
    return ExeFileArchiveHasStream(archive, version.fileId, 0) && GetIds(archive, version.fileId, ids) &&
           ids.lowest == version.baseId && ids.highest == version.fileId;
}

uint32_t FcVersionSetOldAside(ExeFileArchive* archive, FcVersion newVersion) {
    IdRange ids;
    // Each round removes or renames one entry that is in the way.
    for (uint32_t id : {newVersion.baseId, newVersion.baseId | kFcReplaced}) {
        while (GetIds(archive, id, ids)) {
            uint32_t lowest = ids.lowest & ~kFcReplaced, highest = ids.highest & ~kFcReplaced;
            if (lowest < newVersion.baseId) {  // this id belongs to a different file
                ExeFileArchiveRemove(archive, ids.lowest);
            } else if (highest > newVersion.fileId) {  // newer than the servers' version
                ExeFileArchiveRemove(archive, ids.highest);
            } else if (ids.lowest < kFcReplaced && ids.lowest != newVersion.fileId) {
                SetAside(archive, ids.lowest);
            } else if (ids.highest < kFcReplaced && ids.highest != newVersion.fileId) {
                SetAside(archive, ids.highest);
            } else if (ids.highest == newVersion.fileId) {  // the new version itself, which isn't in use yet
                return 0;
            } else if (!ExeFileArchiveHasStream(archive, ids.highest, 0)) {  // an old version that was never finished
                ExeFileArchiveRemove(archive, ids.highest);
            } else {
                // An old version that has been set aside. Its file id is the highest of its ids below the new
                // version's.
                for (uint32_t oldId : {highest, lowest})
                    if (oldId < newVersion.fileId) return oldId;
                return 0;
            }
        }
    }
    return 0;
}

void FcVersionMakeCurrent(ExeFileArchive* archive, FcVersion version) {
    RemoveVersion(archive, version.baseId | kFcReplaced);
    if (version.baseId == version.fileId) return;
    const bool isNamed = ExeFileArchiveAlias(archive, version.baseId, version.fileId);
    EdCheck(isNamed);
}

void FcVersionReplaceByOld(ExeFileArchive* archive, FcVersion version) {
    ExeFileArchiveRemove(archive, version.fileId);
    IdRange ids;
    if (!GetIds(archive, version.baseId | kFcReplaced, ids)) return;
    for (uint32_t id : {ids.lowest, ids.highest}) ExeFileArchiveAlias(archive, id & ~kFcReplaced, id);
    for (uint32_t id : {ids.lowest, ids.highest}) ExeFileArchiveRemove(archive, id);
}

void FcVersionsSetOutdatedAside(ExeFileArchive* archive) {
    Array<FcVersion> wanted;
    FcDepAllPairs(wanted);
    std::ranges::sort(wanted, {}, &FcVersion::baseId);
    Array<ArchiveListRecord> stored;
    ExeFileArchiveList(archive, stored);

    ExeFileArchiveSetAutoCommit(archive, false);  // all changes are committed together
    for (const ArchiveListRecord& record : stored) {
        if (record.lowestId <= kLastSpecialId || record.lowestId >= kFcReplaced) continue;
        auto found = std::ranges::lower_bound(wanted, record.lowestId, {}, &FcVersion::baseId);
        if (found == wanted.end() || found->baseId != record.lowestId || found->fileId == record.highestId) continue;
        SetAside(archive, record.lowestId);
        SetAside(archive, record.highestId);
    }
    ExeFileArchiveSetAutoCommit(archive, true);
}

void FcVersionsRemoveDropped(ExeFileArchive* archive, std::span<const uint8_t> oldList,
                             std::span<const uint8_t> newList) {
    Array<FcVersion> before, now;
    if (FcDepParsePairs(oldList, before) != FcDepError::kNone) return;
    FcDepParsePairs(newList, now);
    std::ranges::sort(now, {}, &FcVersion::baseId);
    for (FcVersion version : before) {
        if (!FcVersionHasServedIds(version) || std::ranges::binary_search(now, version.baseId, {}, &FcVersion::baseId))
            continue;
        for (uint32_t mark : {0u, kFcReplaced}) {
            RemoveVersion(archive, version.baseId | mark);  // can be older than the old list, with another file id
            ExeFileArchiveRemove(archive, version.fileId | mark);  // can still wait to be stored, without a base id
        }
    }
}
