#include "Platform/Install/InFolder.h"

#include <vector>

#include "Base/rtl/Str.h"
#include "Host/HostFile.h"
#include "Host/HostSystem.h"
#include "Platform/Dialog/DnDialog.h"

namespace {

constexpr uint64_t kMegabyte = 1'000'000;
constexpr uint32_t kNeededMegabytes = 3600;

enum Id : uint32_t { kOk = 1, kCancel, kPath, kTree };

// Returns a text without the "&" that marks a shortcut, as these dialogs don't have any.
std::string Label(InText text) {
    std::string label = InString(text);
    std::erase(label, '&');
    return label;
}

bool IsEscape(const OsInputRecord& record) {
    return record.kind == OsInputKind::kKeyDown && record.value == kKeyEscape;
}

class MessageDialog : public DnDialog {
public:
    MessageDialog(InText title, const std::string& text) {
        if (!DnDialogCreate(*this, InString(title).c_str(), 480, 220)) return;
        DnDialogAdd(*this, {{.kind = DnKind::kText, .place = {24, 24, 456, 156}, .text = text, .textFlags = kTextWrap},
                            {.kind = DnKind::kButton,
                             .place = {368, 172, 456, 200},
                             .id = kOk,
                             .text = InString(InText::kOk),
                             .flags = kDnDefault}});
    }
    void Command(uint32_t) override { OsWindowClose(*this); }
    void Input(const OsInputRecord& record) override {
        if (IsEscape(record)) return Command(kOk);
        DnDialog::Input(record);
    }
};

std::vector<std::string> ListFolders(const std::string& folder) {
    std::vector<HostFileInfo> entries;
    HostFolderList(folder, entries);
    std::vector<std::string> names;
    for (const HostFileInfo& entry : entries) {
        if (entry.kind == HostFileKind::kFolder && !entry.name.starts_with('.')) names.push_back(entry.name);
    }
    return names;
}

class FolderDialog : public DnDialog {
public:
    explicit FolderDialog(const char16_t* path);

    void Command(uint32_t id) override;
    void ToggleOpen(uint32_t id, int32_t row) override;
    void Input(const OsInputRecord& record) override {
        if (IsEscape(record)) return Command(kCancel);
        DnDialog::Input(record);
    }

    char16_t chosen[kPathSize] = {};  // empty: none

private:
    void AddFolder(size_t row, const std::string& folder, const std::string& name, int32_t level);
    std::vector<DnListRow>& Rows() { return DnDialogFindId(*this, kTree)->rows; }

    std::vector<std::string> m_folders;  // the folder of each row, with '/' at its end
    bool m_isBusy = false;
};

FolderDialog::FolderDialog(const char16_t* path) {
    if (!DnDialogCreate(*this, InString(InText::kSelectFolder).c_str(), 560, 440)) return;
    DnDialogAdd(
        *this,
        {{.kind = DnKind::kText, .place = {24, 20, 536, 40}, .text = Label(InText::kLocation)},
         {.kind = DnKind::kEdit, .place = {24, 44, 536, 74}, .id = kPath, .text = PathToHost(path)},
         {.kind = DnKind::kText, .place = {24, 88, 536, 108}, .text = Label(InText::kFolders)},
         {.kind = DnKind::kList, .place = {24, 112, 536, 380}, .id = kTree, .value = -1},
         {.kind = DnKind::kButton,
          .place = {352, 396, 440, 424},
          .id = kOk,
          .text = InString(InText::kOk),
          .flags = kDnDefault},
         {.kind = DnKind::kButton, .place = {448, 396, 536, 424}, .id = kCancel, .text = InString(InText::kCancel)}});
    std::string home = HostUserFolder(HostFolder::kHome);
    AddFolder(0, home + '/', home, 0);
    AddFolder(1, "/", "/", 0);
    ToggleOpen(kTree, 0);
}

void FolderDialog::AddFolder(size_t row, const std::string& folder, const std::string& name, int32_t level) {
    Rows().insert(Rows().begin() + row, {.text = name, .level = level, .hasMore = !ListFolders(folder).empty()});
    m_folders.insert(m_folders.begin() + row, folder);
}

void FolderDialog::ToggleOpen(uint32_t, int32_t row) {
    DnListRow& parent = Rows()[row];
    const int32_t level = parent.level;
    isDirty = true;
    parent.isOpen = !parent.isOpen;
    size_t next = size_t(row) + 1;
    if (parent.isOpen) {
        const std::string folder = m_folders[row];  // a copy, because AddFolder changes the list
        for (const std::string& name : ListFolders(folder)) AddFolder(next++, folder + name + '/', name, level + 1);
    } else {
        while (next < Rows().size() && Rows()[next].level > level) {
            Rows().erase(Rows().begin() + next);
            m_folders.erase(m_folders.begin() + next);
        }
    }
}

void FolderDialog::Command(uint32_t id) {
    if (m_isBusy) return;  // a message is shown, and has to be closed first
    switch (id) {
        case kTree: {
            // Suggests a new folder for the game, inside the selected one.
            int32_t row = DnDialogFindId(*this, kTree)->value;
            return DnDialogSetText(*this, kPath, m_folders[row] + InString(InText::kProductName));
        }
        case kOk: {
            char16_t path[kPathSize];
            PathFromHost(path, DnDialogFindId(*this, kPath)->text, kPathSize);
            m_isBusy = true;
            if (InFolderValidate(path)) {
                StrCopyW(chosen, path, kPathSize);
                OsWindowClose(*this);
            }
            m_isBusy = false;
            return;
        }
        case kCancel: OsWindowClose(*this); return;
    }
}

}  // namespace

void InFolderDefault(char16_t* out, size_t size) {
    char16_t path[kPathSize];
    if (InInstallGetPath(path, kPathSize))
        PathGetDir(out, path, size);
    else
        PathGetModuleDir(out, size);
}

bool InFolderBrowse(char16_t (&path)[kPathSize]) {
    FolderDialog dialog(path);
    OsWindowRunUntilClosed(dialog);
    if (*dialog.chosen) StrCopyW(path, dialog.chosen, kPathSize);
    return *dialog.chosen;
}

HostError InFolderTestPath(char16_t (&path)[kPathSize]) {
    if (!*path || !OsPathFull(path, path, kPathSize)) return kHostBadPath;
    auto error = HostError(PathCreateDirectory(path, kPathParents | kPathSystemError));
    const std::string trial = PathToHost(path) + "/_temp$.dat";
    if (!error) error = HostFileReplace(trial, {});
    if (!error) HostFileDelete(trial);
    return error;
}

bool InFolderValidate(char16_t (&path)[kPathSize]) {
    // Finds the part of the path that exists. InFolderTestPath makes the missing folders, which are removed again
    // below.
    std::string existing = HostPathFull(PathToHost(path));
    while (!existing.empty() && HostFileGetInfo(existing).kind != HostFileKind::kFolder)
        existing.resize(existing.rfind('/'));

    char message[1024] = {};
    if (HostError error = InFolderTestPath(path)) {
        InText text = error == kHostBadPath ? InText::kInvalidFolder : InText::kCannotCreateFolder;
        StrPrintfA(message, sizeof message, "%s %s (%u)", InString(text).c_str(), HostErrorText(error).c_str(), error);
    } else if (uint64_t free = HostDiskFree(PathToHost(path)) / kMegabyte; free < kNeededMegabytes) {
        StrPrintfA(message, sizeof message, InString(InText::kNotEnoughSpace).c_str(), kNeededMegabytes, free);
    }
    for (std::string folder = PathToHost(path); folder.size() > existing.size(); folder.resize(folder.rfind('/')))
        HostFolderRemoveIfEmpty(folder);
    if (*message) InTell(InText::kInvalidFolder, message);  // all these messages have the same title
    return !*message;
}

void InTell(InText title, const std::string& text) {
    MessageDialog dialog(title, text);
    OsWindowRunUntilClosed(dialog);
}
