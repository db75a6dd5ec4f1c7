#include "Base/rtl/Handle.h"

#include <memory>
#include <utility>
#include <vector>

#include "Base/rtl/HandleStats.h"
#include "Base/rtl/Lock.h"
#include "Base/rtl/Str.h"

namespace {

constexpr uint32_t kBlockSize = 256;
constexpr uint32_t kFreedKey = 0xFFFFFFFF;

// Closed records go to one list while new handles come from another. So the record of a closed handle isn't used again
// at once, and any look-up with the old handle fails.
struct Table {
    OsCriticalSection lock;
    std::vector<std::unique_ptr<HandleRec[]>> blocks;
    uint32_t live = 0;
    HandleRec* available = nullptr;  // the list for new handles
    HandleRec* closed = nullptr;     // becomes the list for new handles when that one is empty
};
Table& s_table = *new Table;  // never destroyed: exit handlers may still close handles

void Push(HandleRec*& list, HandleRec* record) {
    record->nextFree = list;
    list = record;
}

void AddBlock() {
    EdCheck(s_table.blocks.size() * kBlockSize == s_table.live);  // every record is in use
    HandleRec* block = s_table.blocks.emplace_back(new HandleRec[kBlockSize]).get();
    for (uint32_t i = kBlockSize; i--;) {
        block[i] = {.accessKey = kFreedKey};
        Push(s_table.available, &block[i]);
    }
}

HandleRec* TakeRecord() {
    OsLockGuard hold(s_table.lock);
    if (!s_table.available) std::swap(s_table.available, s_table.closed);
    if (!s_table.available) AddBlock();
    HandleRec* record = s_table.available;
    s_table.available = record->nextFree;
    ++s_table.live;
    return record;
}

void GiveRecordBack(HandleRec* record) {
    OsLockGuard hold(s_table.lock);
    Push(s_table.closed, record);
    EdCheck(s_table.live > 0);
    if (--s_table.live) return;
    // The last handle has closed, so all records are freed. Look-ups with old handles aren't noticed then.
    s_table.blocks.clear();
    s_table.available = s_table.closed = nullptr;
}

}  // namespace

HandleRec* HandleCreateRec(HandleObject* object, const char* typeName, uint32_t accessKey,
                           HandleRec::ClosedCallback onClosed, HandleRec::DuplicatedCallback onDuplicated) {
    EdCheck(object);
    ++object->references;
    HandleRec* record = TakeRecord();
    *record = {object, typeName, accessKey, onClosed, onDuplicated, nullptr};
    return record;
}

HandleObject* HandleGetObject(const HandleRec* handle, uint32_t accessKey) {
    if (!handle) return nullptr;
    EdCheck(handle->object);
    if (handle->accessKey && handle->accessKey != accessKey) {
        char text[80];  // the wording of this report is fixed
        StrPrintfA(text, sizeof text, "accessKey (0x%x) != rec->accessKey (0x%x),  recObject (0x%x)", accessKey,
                   handle->accessKey, uintptr_t(handle->object));
        EdAssert(text);
    }
    return handle->object;
}

HandleRec* HandleCreateDuplicate(HandleRec* handle) {
    if (!handle) return nullptr;
    EdCheck(handle->object);
    HandleRec* copy =
        HandleCreateRec(handle->object, handle->typeName, handle->accessKey, handle->onClosed, handle->onDuplicated);
    if (copy->onDuplicated) copy->onDuplicated(handle, copy);
    return copy;
}

void HandleClose(HandleRec* handle) {
    EdCheck(handle && handle->object && handle->object->references > 0);
    if (--handle->object->references == 0) delete handle->object;
    handle->object = nullptr;
    handle->accessKey = kFreedKey;
    if (handle->onClosed) handle->onClosed(handle);
    GiveRecordBack(handle);
}

void HandleCloseSafe(HandleRec* handle) {
    if (handle) HandleClose(handle);
}

uint32_t HandleCountOpen() {
    OsLockGuard hold(s_table.lock);
    return s_table.live;
}
