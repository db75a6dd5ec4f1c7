#include <algorithm>

#include "Client/Account/AcctCliContext.h"
#include "Engine/Archive/File.h"
#include "Platform/Install/InInstall.h"
#include "Platform/Path.h"

namespace {

using enum TemplateError;

constexpr size_t kLongestName = 259;  // 260 with the terminator

AcctCliContext::TemplateStore& Store() { return AcctCliState::Get().store; }

size_t IndexOf(TemplateKind kind) {
    EdCheck(kind < TemplateKind::kNone);
    return size_t(kind);
}

template <class Record>
Record& Get(const SlotTable<Record>& table, uint32_t id) {
    EdCheck(table.Get(id));
    return *table.Get(id);
}

// Names.

// Removes the characters that aren't allowed in names. Returns an empty text if no valid name is left.
std::u16string Clean(std::u16string_view name) {
    constexpr std::u16string_view kForbidden = u".*:/<>|\"?";
    std::u16string clean;
    while (!name.empty() && name.front() <= ' ') name.remove_prefix(1);
    for (char16_t c : name) {
        const bool isAllowed = c >= ' ' && kForbidden.find(c) == kForbidden.npos;
        const bool separatesNothing = c == '\\' && (clean.empty() || clean.back() == '\\');
        if (isAllowed && !separatesNothing && clean.size() < kLongestName) clean += c;
    }
    while (clean.ends_with(' ')) clean.pop_back();
    return clean.ends_with('\\') ? u"" : clean;
}

template <class Record>
Record* FindPath(const SlotTable<Record>& table, TemplateKind kind, const std::u16string& path) {
    return table.Find(
        [&](const Record& record) { return record.kind == kind && StrCmpIW(record.path.c_str(), path.c_str()) == 0; });
}

// The rules are in the comment at AcctCliTemplateFindNext. Only the first place where `text` occurs counts.
bool Matches(std::u16string_view path, std::u16string_view text) {
    const size_t at = path.find(text);
    if (at == path.npos) return false;
    const bool namesFolder = text.find('\\') != text.npos;
    if (namesFolder && at != 0) return false;
    const bool isInSubfolder = path.find('\\', at + text.size()) != path.npos;
    return !isInSubfolder;
}

template <class Record>
bool FindNext(const SlotTable<Record>& table, TemplateKind kind, std::u16string_view text, uint32_t& id) {
    EdCheck(id == 0 || Get(table, id).kind == kind);
    for (uint32_t cursor = id + 1; const Record* record = table.Next(cursor);)
        if (record->kind == kind && Matches(record->path, text)) {
            id = record->id;
            return true;
        }
    id = 0;
    return false;
}

// Files.

std::u16string PathOf(TemplateKind kind, const std::u16string& file) {
    return AcctCliTemplateGetKindPath(kind) + u'/' + file;
}

// Finds files or folders at any depth. The paths are relative to the folder for `kind`.
std::vector<std::u16string> Scan(TemplateKind kind, const char16_t* pattern, uint32_t what) {
    Array<PathFound> found;
    PathFindFiles(found, PathOf(kind, pattern).c_str(), what | kPathSubfolders);
    const std::u16string folder = AcctCliTemplateGetKindPath(kind);
    std::vector<std::u16string> paths;
    for (const PathFound& entry : found) {
        char16_t relative[kPathSize];
        if (!OsPathRelative(relative, folder.c_str(), entry.path, kPathSize)) continue;
        std::u16string& path = paths.emplace_back(relative);
        if (path.starts_with(u"./")) path.erase(0, 2);
        std::ranges::replace(path, u'/', u'\\');
    }
    return paths;
}

bool Write(const std::u16string& path, const std::u16string& code) {
    const std::string bytes(code.begin(), code.end());
    return PathCreateDirectory(path.c_str(), kPathParents | kPathNamesFile) == kPathCreated &&
           FileSave(path.c_str(), bytes.data(), uint32_t(bytes.size()));
}

// What differs between skill and equipment templates.

template <class Build>
struct Codec;
template <>
struct Codec<SkillTemplate> {
    static constexpr TemplateKind kKind = TemplateKind::kSkills;
    static constexpr auto ToText = AcctCliSkillsToText;
    static constexpr auto FromText = AcctCliSkillsFromText;
    static bool IsFilled(const SkillTemplate& build) { return build.primary != 0; }
};
template <>
struct Codec<EquipmentTemplate> {
    static constexpr TemplateKind kKind = TemplateKind::kEquipment;
    static constexpr auto ToText = AcctCliEquipmentToText;
    static constexpr auto FromText = AcctCliEquipmentFromText;
    static bool IsFilled(const EquipmentTemplate& build) { return !build.items.empty(); }
};

template <class Build>
TemplateError Read(uint32_t id, Build& build) {
    StoredTemplate& record = Get(Store().templates, id);
    EdCheck(record.kind == Codec<Build>::kKind);
    // An empty build counts as not read yet.
    if (const Build* cached = std::get_if<Build>(&record.cache); cached && Codec<Build>::IsFilled(*cached)) {
        build = *cached;
        return kNone;
    }
    build = {};
    const std::u16string path = PathOf(record.kind, record.file);
    HFile file = FileOpen(path.c_str(), kFileRead);  // FileLoad doesn't tell a missing file from an empty one
    if (!file) return kFileFailed;
    const std::vector<uint8_t> bytes = FileLoad(path.c_str());
    HandleClose(file);
    const std::optional<Build> read = Codec<Build>::FromText(std::u16string(bytes.begin(), bytes.end()));
    if (!read) return kInvalidCode;
    record.cache = build = *read;
    return kNone;
}

enum class IfFileExists { kReplace, kFail };

template <class Build>
TemplateError Save(std::u16string_view name, const Build& build, IfFileExists ifExists) {
    constexpr TemplateKind kKind = Codec<Build>::kKind;
    const std::u16string path = Clean(name);
    if (path.empty()) return kBadName;
    StoredTemplate* known = FindPath(Store().templates, kKind, path);
    const std::u16string file = known ? known->file : path + u".txt";
    if (ifExists == IfFileExists::kFail && OsPathIsFile(PathOf(kKind, file).c_str())) return kFileFailed;
    if (!Write(PathOf(kKind, file), Codec<Build>::ToText(build))) return kFileFailed;
    uint32_t id = 0;
    if (known) {
        id = known->id;
        known->cache = build;
    } else {
        id = Store().templates.AddAndNumber({kKind, path, file, build}, &StoredTemplate::id).id;
    }
    FrameBroadcast(known ? kTemplateReplaced : kTemplateAdded, id);
    return kNone;
}

// Saves the template under its new name, and then deletes the old file.
template <class Build>
TemplateError Rename(uint32_t id, std::u16string_view name) {
    Build build;
    TemplateError error = Read(id, build);
    if (error == kNone) error = Save(name, build, IfFileExists::kFail);
    if (error != kNone) return error;
    // If the new name is the same as the old one, Save has only restored a missing file, and there is nothing to
    // delete.
    if (FindPath(Store().templates, Codec<Build>::kKind, Clean(name)) == Store().templates.Get(id)) return kNone;
    return AcctCliTemplateDelete(id);
}

void Forget(uint32_t id) {
    Store().templates.EraseForReuse(id);
    FrameBroadcast(kTemplateRemoved, id);
}

}  // namespace

void AcctCliTemplateLoadKind(TemplateKind kind) {
    if (std::exchange(Store().isLoaded[IndexOf(kind)], true)) return;
    for (const std::u16string& folder : Scan(kind, u"*", kPathFolders))
        if (const std::u16string path = Clean(folder); !path.empty() && !FindPath(Store().folders, kind, path))
            Store().folders.AddAndNumber({kind, path}, &TemplateFolder::id);
    for (const std::u16string& file : Scan(kind, u"*.txt", kPathFiles))
        if (const std::u16string path = Clean(file.substr(0, file.rfind('.')));
            !path.empty() && !FindPath(Store().templates, kind, path))
            Store().templates.AddAndNumber({kind, path, file}, &StoredTemplate::id);
    FrameBroadcast(kTemplatesLoaded, kind);
}

bool AcctCliTemplateIsLoaded(TemplateKind kind) { return Store().isLoaded[IndexOf(kind)]; }

void AcctCliTemplateUnloadKind(TemplateKind kind) {
    for (uint32_t cursor = 0; const TemplateFolder* folder = Store().folders.Next(cursor);)
        if (folder->kind == kind) Store().folders.EraseForReuse(folder->id);  // there is no notice about folders
    for (uint32_t cursor = 0; const StoredTemplate* record = Store().templates.Next(cursor);)
        if (record->kind == kind) Forget(record->id);
    Store().isLoaded[IndexOf(kind)] = false;
}

std::u16string AcctCliTemplateGetKindPath(TemplateKind kind) {
    constexpr const char16_t* kFolders[] = {u"Templates/Skills", u"Templates/Equipment"};
    char16_t path[kPathSize];
    InGetUserFilesDir(path, kPathSize);
    PathJoin(path, path, kFolders[IndexOf(kind)], kPathSize);
    return path;
}

bool AcctCliTemplateFindNext(TemplateKind kind, std::u16string_view text, uint32_t& id) {
    return FindNext(Store().templates, kind, text, id);
}

bool AcctCliTemplateFolderFindNext(TemplateKind kind, std::u16string_view text, uint32_t& id) {
    return FindNext(Store().folders, kind, text, id);
}

std::u16string_view AcctCliTemplateFolderGetPath(uint32_t folder) { return Get(Store().folders, folder).path; }
TemplateKind AcctCliTemplateGetKind(uint32_t id) { return Get(Store().templates, id).kind; }

std::u16string_view AcctCliTemplateGetName(uint32_t id) {
    const std::u16string_view path = Get(Store().templates, id).path;
    return path.substr(path.rfind('\\') + 1);
}

TemplateError AcctCliTemplateGetSkills(uint32_t id, SkillTemplate& build) { return Read(id, build); }
TemplateError AcctCliTemplateGetEquipment(uint32_t id, EquipmentTemplate& build) { return Read(id, build); }
TemplateError AcctCliTemplateSaveSkills(std::u16string_view name, const SkillTemplate& build) {
    return Save(name, build, IfFileExists::kReplace);
}
TemplateError AcctCliTemplateSaveEquipment(std::u16string_view name, const EquipmentTemplate& build) {
    return Save(name, build, IfFileExists::kReplace);
}

TemplateError AcctCliTemplateRename(uint32_t id, std::u16string_view name) {
    return AcctCliTemplateGetKind(id) == TemplateKind::kSkills ? Rename<SkillTemplate>(id, name)
                                                               : Rename<EquipmentTemplate>(id, name);
}

TemplateError AcctCliTemplateDelete(uint32_t id) {
    const StoredTemplate& record = Get(Store().templates, id);
    if (!FileDelete(PathOf(record.kind, record.file).c_str())) return kFileFailed;
    Forget(id);
    return kNone;
}
