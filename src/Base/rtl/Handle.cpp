#include "Base/rtl/Handle.h"

#include <memory>
#include <vector>

#include "Base/rtl/HandleStats.h"
#include "Base/rtl/Lock.h"
#include "Base/rtl/Str.h"

namespace {

constexpr uint32_t kBlockSize = 256;
constexpr uint32_t kFreedKey = 0xFFFFFFFF;

// Closed records go to one free list while new handles come from the other. So the record of a closed handle isn't used
// again at once, and any look-up with the old handle fails.
struct Table {
    OsCriticalSection lock;
    std::vector<std::unique_ptr<HandleRec[]>> blocks;
    uint32_t live = 0;
    HandleRec* free[2] = {};
    int receiving = 0;  // the index of the free list that takes the closed records
};
Table& s_table = *new Table;

void PushFree(int list, HandleRec* record) {
    record->nextFree = s_table.free[list];
    s_table.free[list] = record;
}

void AddBlock() {
    EdCheck(s_table.blocks.size() * kBlockSize == s_table.live);
    HandleRec* block = s_table.blocks.emplace_back(new HandleRec[kBlockSize]).get();
    for (uint32_t i = kBlockSize; i--;) {
        block[i] = {.accessKey = kFreedKey};
        PushFree(!s_table.receiving, &block[i]);
    }
}

HandleRec* TakeRecord() {
    OsLockGuard hold(s_table.lock);
    if (!s_table.free[!s_table.receiving]) s_table.receiving = !s_table.receiving;
    if (!s_table.free[!s_table.receiving]) AddBlock();
    HandleRec*& first = s_table.free[!s_table.receiving];
    HandleRec* record = first;
    first = record->nextFree;
    ++s_table.live;
    return record;
}

void GiveRecordBack(HandleRec* record) {
    OsLockGuard hold(s_table.lock);
    PushFree(s_table.receiving, record);
    EdCheck(s_table.live > 0);
    if (--s_table.live) return;
    s_table.blocks.clear();
    s_table.free[0] = s_table.free[1] = nullptr;
}

}  // namespace

HandleRec* HandleCreateRec(HandleObject* object, const char* typeName, uint32_t accessKey, HandleRec::Release release,
                           HandleRec::Duplicate duplicate) {
    EdCheck(object);
    ++object->references;
    HandleRec* record = TakeRecord();
    *record = {object, typeName, accessKey, release, duplicate, nullptr};
    return record;
}

HandleObject* HandleGetObject(const HandleRec* handle, uint32_t accessKey) {
    if (!handle) return nullptr;
    EdCheck(handle->object);
    if (handle->accessKey && handle->accessKey != accessKey) {
        char text[80];
        StrPrintfA(text, sizeof text, "accessKey (0x%x) != rec->accessKey (0x%x),  recObject (0x%x)", accessKey,
                   handle->accessKey, uintptr_t(handle->object));
        EdAssert(text);
    }
    return handle->object;
}

HandleRec* HandleDuplicateRec(HandleRec* handle) {
    if (!handle) return nullptr;
    EdCheck(handle->object);
    HandleRec* copy =
        HandleCreateRec(handle->object, handle->typeName, handle->accessKey, handle->release, handle->duplicate);
    if (copy->duplicate) copy->duplicate(handle, copy);
    return copy;
}

void HandleClose(HandleRec* handle) {
    EdCheck(handle && handle->object && handle->object->references > 0);
    if (--handle->object->references == 0) delete handle->object;
    handle->object = nullptr;
    handle->accessKey = kFreedKey;
    if (handle->release) handle->release(handle);
    GiveRecordBack(handle);
}

void HandleCloseSafe(HandleRec* handle) {
    if (handle) HandleClose(handle);
}

uint32_t HandleCountOpen() {
    OsLockGuard hold(s_table.lock);
    return s_table.live;
}
