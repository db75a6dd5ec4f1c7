#include "Platform/Install/InInstall.h"

#include <vector>

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Str.h"
#include "Host/HostText.h"
#include "Platform/Install/InFolder.h"
#include "Platform/Install/InPlan.h"
#include "Platform/Install/OsPatch.h"
#include "Platform/Path.h"

namespace {

// Installed games are found by these names, so they stay the same if the publisher gets a new one.
constexpr char16_t kMakerKey[] = u"Software/Tovrenic";
constexpr char16_t kKey[] = u"Software/Tovrenic/Quellmark";
constexpr OsRegKey kUserRecord = {HostHive::kUser, kKey};
constexpr OsRegKey kRecords[] = {kUserRecord, {HostHive::kEverybody, kKey}};

// Logs that the program may have left in its own folder. This version only writes the first one and NetworkDiag.log.
constexpr const char16_t* kLogFiles[] = {
    u"" PUBLISHER ".log", u"MemLeak.log", u"MemErr.log", u"NetworkDiag.log", u"AvError.log",
};

std::vector<std::string> s_texts;

void GetRecorded(const char16_t* name, char16_t* out, size_t size) {
    for (const OsRegKey& record : kRecords) {
        OsRegGetString(record, name, size, out);
        if (*out) return;
    }
}

bool IsInstalled() {
    char16_t path[kPathSize];
    return InInstallGetPath(path, kPathSize);
}

// Quotes a word of a command in a menu entry: once for the command, and again for the entry.
std::string QuoteForMenu(const std::string& word) {
    std::string quoted = "\"";
    for (char c : word) {
        if (c == '"' || c == '`' || c == '$') quoted += "\\\\";
        if (c == '\\') quoted += "\\\\\\";
        if (c == '%') quoted += '%';  // a single one would begin a placeholder
        quoted += c;
    }
    return quoted + '"';
}

std::string MenuEntry(const std::string& program) {
    const std::string name = InString(InText::kProductName), command = QuoteForMenu(program);
    std::string entry = "[Desktop Entry]\nType=Application\nName=" + name + "\nExec=" + command +
                        "\nTerminal=false\nCategories=Game;RolePlaying;\nActions=WebSite;SupportSite;Uninstall;\n";
    auto addAction = [&](const char* id, const std::string& title, const std::string& action) {
        entry += std::string("\n[Desktop Action ") + id + "]\nName=" + title + "\nExec=" + action + '\n';
    };
    addAction("WebSite", InString(InText::kWebSite), "xdg-open " + QuoteForMenu(InString(InText::kWebSiteAddress)));
    addAction("SupportSite", InString(InText::kSupportSite),
              "xdg-open " + QuoteForMenu(InString(InText::kSupportSiteAddress)));
    addAction("Uninstall", "Uninstall", command + " -uninstall");
    return entry;
}

std::string MenuFolder() { return HostUserFolder(HostFolder::kMenu); }

std::span<const uint8_t> BytesOf(const std::string& text) {
    return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

// `path` is the installed program, and `target` the file that is written now.
InPlan BuildPlan(const char16_t* path, const char16_t* target, std::span<const uint8_t> program,
                 const std::string& menuEntry) {
    char16_t folder[kPathSize], self[kPathSize];
    PathGetDir(folder, path, kPathSize);
    GetModuleName(self, kPathSize);

    InPlan plan;
    plan.push_back(InMakeFolder(PathToHost(folder)));
    plan.push_back(InWriteFile(PathToHost(target), program, HostFileUse::kProgram));
    plan.push_back(InMakeKey(kMakerKey));
    plan.push_back(InMakeKey(kKey));
    plan.push_back(InSetText(kKey, u"Path", path));
    plan.push_back(InSetText(kKey, u"Src", self));  // the program that installs the game
    plan.push_back(InWriteFile(MenuFolder() + "/quellmark.desktop", BytesOf(menuEntry), HostFileUse::kData));
    plan.back()->isOptional = true;
    return plan;
}

}  // namespace

void InInstallInit(std::span<const char* const, size_t(InText::kCount)> texts) {
    EdCheck(s_texts.empty());
    s_texts.assign(texts.begin(), texts.end());
}

const std::string& InString(InText text) {
    EdCheck(size_t(text) < s_texts.size());
    return s_texts[size_t(text)];
}

bool InInstallGetPath(char16_t* out, size_t size) {
    char16_t path[kPathSize];
    GetRecorded(u"Path", path, kPathSize);
    return OsPathFull(out, path, size);
}

void InInstallGetCd(char16_t* out, size_t size) { GetRecorded(u"CD", out, size); }

int32_t InInstallGetTerritory() {
    for (const OsRegKey& record : kRecords) {
        uint32_t territory;
        if (OsRegGetDword(record, u"Territory", territory)) return int32_t(territory);
    }
    return -1;
}

void InInstallSetTerritory(uint32_t territory) {
    if (IsInstalled()) OsRegSetDword(kUserRecord, u"Territory", territory);
}

void InInstallSetChapter(uint32_t chapter) {
    char16_t name[20];
    StrPrintfW(name, 20, u"Chapter %d", chapter);
    if (IsInstalled()) OsRegSetString(kUserRecord, name, u"1");
}

bool InInstallExe(std::span<const uint8_t> program, uint32_t build, const char16_t* path) {
    if (!OsPatchIsTrusted(program, build)) return false;
    char16_t self[kPathSize], target[kPathSize];
    GetModuleName(self, kPathSize);
    StrCopyW(target, path, kPathSize);
    // `path` is this running program, so the new version replaces it later (OsPatch.h).
    if (StrCmpIW(self, path) == 0) PathReplaceExtension(target, path, u".tmp", kPathSize);

    // This isn't a step, so the menu's folder is never removed.
    PathCreateDirectory(TextFromHost(MenuFolder()).c_str(), kPathParents);
    const std::string menuEntry = MenuEntry(PathToHost(path));
    InPlan plan = BuildPlan(path, target, program, menuEntry);
    return InPlanDo(plan) && OsPatchApply(program, build, target);  // OsPatchApply writes a copy, and starts it
}

void InUninstall() {
    char16_t path[kPathSize], file[kPathSize];
    OsRegGetString(kUserRecord, u"Path", kPathSize, path);  // only the user's own record, never the one for all users
    if (!*path) return;
    for (const char16_t* extension : {u".dat", u".tmp"}) {  // the game's data, and the last update
        PathReplaceExtension(file, path, extension, kPathSize);
        OsPathDeleteFile(file);
    }
    for (const char16_t* name : kLogFiles) {
        PathGetDir(file, path, kPathSize);
        PathJoin(file, file, name, kPathSize);
        OsPathDeleteFile(file);
    }
    InPlan plan = BuildPlan(path, path, {}, {});  // to undo the steps, their data aren't needed
    InPlanUndoAll(plan);
    InTell(InText::kProductName, InString(InText::kUninstalled));
}

void InGetUserFilesDir(char16_t* out, size_t size) {
    EdCheck(out && size);
    char16_t documents[kPathSize];
    if (GetPersonalDir(documents, kPathSize))
        PathJoin(out, documents, TextFromHost(InString(InText::kProductName)).c_str(), size);
    else
        *out = 0;
}
