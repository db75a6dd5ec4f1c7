#include "Engine/Model/MdlPreload.h"

#include <algorithm>
#include <list>

#include "Base/rtl/Owned.h"
#include "Engine/Model/MdlFile.h"
#include "Engine/Model/Model.h"

namespace {

struct Entry {
    bool TryCreate() {
        if (!model && FileIsReady(file)) {
            // This model only keeps the file loaded, and must not be heard.
            model.Reset(ModelCreate(FileIdToName(id), {}, kModelIsSilent));
            file.Reset();
        }
        return model;
    }

    uint32_t id;
    Owned<HFile> file;  // null once there is a model
    Owned<HModel> model = {};
};

std::list<Entry>& Entries() {  // sorted by their last request, the latest at the end
    static auto& s_entries = *new std::list<Entry>;
    return s_entries;
}

}  // namespace

bool ModelPreloadFile(const char16_t* fileName) {
    const uint32_t id = FileNameGetId(fileName);
    if (!id) return true;
    std::list<Entry>& entries = Entries();
    if (const auto known = std::ranges::find(entries, id, &Entry::id); known != entries.end()) {
        entries.splice(entries.end(), entries, known);
        return known->TryCreate();
    }
    if (ModelFileIsCached(kModelGeometry, fileName)) return true;
    Owned file(FileArchiveOpenFile(nullptr, id, kMdlStreamModel, kFileRead));
    if (!file) return true;  // there is nothing to wait for
    return entries.emplace_back(Entry{id, std::move(file)}).TryCreate();
}

void ModelPreloadPump() {
    constexpr size_t kMost = 32;
    std::list<Entry>& entries = Entries();
    for (Entry& entry : entries) entry.TryCreate();
    // Removes the oldest models, but no file that is still being read.
    for (auto entry = entries.begin(); entry != entries.end() && entries.size() > kMost;)
        entry = entry->model ? entries.erase(entry) : std::next(entry);
}

void MdlPreloadShutdown() { Entries().clear(); }
