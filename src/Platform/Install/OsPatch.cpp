#include "Platform/Install/OsPatch.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "Base/rtl/CharClass.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Product.h"
#include "Host/HostFile.h"
#include "Host/HostLibrary.h"
#include "Host/HostProcess.h"
#include "Host/HostThread.h"
#include "Platform/EdReport.h"
#include "Platform/ExeIo.h"
#include "Platform/OsCmd.h"
#include "Platform/Path.h"

namespace {

// The signature at the end of a program's file.
struct Trailer {
    std::array<char, 8> mark = {'Q', 'm', 'S', 'i', 'g', 'n', 'e', 'd'};
    uint32_t build;
    HostSignature signature;  // signs everything before it
};

HostSignatureKey s_publicKey = kPublisherKey;
HostLock* s_lock;

constexpr uint32_t kMaxKept = 100;      // how many running programs KeepRunningProgram can keep
constexpr uint32_t kExtensions = 1000;  // ".000" to ".999"

struct PatchPath {
    char16_t text[kPathSize];
    operator const char16_t*() const { return text; }
};

PatchPath WithExtension(const char16_t* path, const char16_t* extension) {
    PatchPath result;
    PathReplaceExtension(result.text, path, extension, kPathSize);
    return result;
}

PatchPath WithNumber(const char16_t* path, uint32_t number) {
    char16_t extension[8];
    StrPrintfW(extension, 8, u".%03u", number);
    return WithExtension(path, extension);
}

// Returns whether the extension is ".tmp", or ".000" to ".999".
bool IsUpdateCopy(const char16_t* path) {
    std::u16string_view extension = OsPathExtension(path);
    if (extension.size() != 4) return false;
    return StrCmpIW(extension.data(), u".tmp", 4) == 0 ||
           std::all_of(extension.begin() + 1, extension.end(), CharIsDigit);
}

void Lock() {
    if (HostError error = HostLockTake("TV-Mutex-OsPatch", kHostNoLimit, s_lock))
        LogPrintf(kLogProblem, "OsPatch: no lock [%u]", error);
}

void Unlock() {
    if (s_lock) HostLockRelease(s_lock);
    s_lock = nullptr;
}

// Keeps the file of a running program under a different name until the next start. Replacing the program would remove
// the file.
void KeepRunningProgram(const char16_t* path) {
    HostFile file;
    HostError error = HostFileOpen(PathToHost(path), HostFileAccess::kWrite, file);
    if (!error) HostFileClose(file.descriptor);
    const bool isRunning = error == kHostInUse;  // the system doesn't let anybody write to a running program
    if (!isRunning) return;
    for (uint32_t i = 0; i < kMaxKept; ++i) {
        std::string kept = PathToHost(WithNumber(path, i).text);
        HostFileDelete(kept);
        if (HostFileAddHardLink(PathToHost(path), kept) == kHostOk) return;
    }
}

std::vector<uint8_t> ReadFile(const char16_t* path) {
    std::ifstream file(PathToHost(path), std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

[[noreturn]] void FailPatch(const char* format, const char16_t* path) {
    char message[kPathSize];
    StrPrintfA(message, sizeof message, format, path);
    EdAssert(message);
}

}  // namespace

void OsPatchSetPublicKey(const HostSignatureKey& publicKey) { s_publicKey = publicKey; }
bool OsPatchHasPublicKey() { return s_publicKey != HostSignatureKey{}; }

bool OsPatchIsTrusted(std::span<const uint8_t> program, uint32_t build) {
    bool isTrusted = false;
    if (OsPatchHasPublicKey() && program.size() > sizeof(Trailer) && HostIsProgram(program)) {
        Trailer trailer;
        memcpy(&trailer, program.last(sizeof trailer).data(), sizeof trailer);
        isTrusted = trailer.mark == Trailer().mark && trailer.build == build &&
                    HostSignatureIsValid(program.first(program.size() - sizeof trailer.signature), trailer.signature,
                                         s_publicKey);
    }
    if (!isTrusted) LogPrintf(kLogProblem, "OsPatch: not signed as build %u [%u]", build, program.size());
    return isTrusted;
}

std::vector<uint8_t> OsPatchMakeSignedCopy(std::span<const uint8_t> program, uint32_t build,
                                           const HostSignatureKey& secretKey) {
    Trailer trailer = {.build = build, .signature = {}};
    std::vector<uint8_t> file(program.begin(), program.end());
    file.resize(file.size() + sizeof trailer);
    memcpy(&file[program.size()], &trailer, sizeof trailer);
    const size_t signedSize = file.size() - sizeof trailer.signature;
    std::ranges::copy(HostSign({file.data(), signedSize}, secretKey), &file[signedSize]);
    return file;
}

uint32_t OsPatchGetRunningBuild() {
    Trailer trailer;
    std::ifstream file(HostProgramPath(), std::ios::binary);
    file.seekg(-std::streamoff(sizeof trailer), std::ios::end);
    const bool isSigned =
        file.read(reinterpret_cast<char*>(&trailer), sizeof trailer) && trailer.mark == Trailer().mark;
    return isSigned ? trailer.build : BuildNumber();
}

bool OsPatchStartup() {
    Lock();
    PatchPath path;
    GetModuleName(path.text, kPathSize);
    const PatchPath program = WithExtension(path, u".exe");
    if (IsUpdateCopy(path)) {
        // This program's file may be empty: if the old program was started again and got the lock first, it has emptied
        // the file.
        const std::vector<uint8_t> own = ReadFile(path);
        const bool isReplaced = HostIsProgram(own) && OsPatchWrite(program, own) == kHostOk;
        if (isReplaced && OsPatchLaunch(program)) return false;
    } else if (StrCmpIW(path, program) == 0) {
        // An update that still waits for the lock finds its file empty, and doesn't replace this program. If there was
        // no update, this leaves an empty file, too.
        HostFileReplace(PathToHost(WithExtension(path, u".tmp").text), {});
        // Deletes old programs and updates, which are numbered without gaps.
        for (uint32_t i = 0; i < kMaxKept; ++i)
            if (!OsPathDeleteFile(WithNumber(path, i))) break;
    }
    Unlock();
    return true;
}

bool OsPatchApply(std::span<const uint8_t> program, uint32_t build, const char16_t* target) {
    if (!OsPatchIsTrusted(program, build)) return false;
    Lock();
    PatchPath path;
    if (OsPathIsFile(target))
        StrCopyW(path.text, target, kPathSize);
    else
        GetModuleName(path.text, kPathSize);
    PatchPath copy = WithExtension(path, u".tmp");
    HostError error = OsPatchWrite(copy, program);
    for (uint32_t i = 0; error; ++i) {
        if (error == kHostDiskFull) ExeIoEndProgram("Disk full!");
        // A different name only helps if something else has this one, such as a folder.
        bool isInTheWay = HostFileGetInfo(PathToHost(copy.text)).kind != HostFileKind::kNone;
        if (!isInTheWay || i == kExtensions) FailPatch("Unable to write patch file '%S'", copy);
        copy = WithNumber(path, i);
        error = OsPatchWrite(copy, program);
    }
    if (!OsPatchLaunch(copy)) FailPatch("Unable to execute patch file '%S'", copy);
    return true;
}

HostError OsPatchWrite(const char16_t* path, std::span<const uint8_t> program) {
    KeepRunningProgram(path);
    HostError error = HostFileReplace(PathToHost(path), program, HostFileUse::kProgram);
    if (error) LogPrintf(kLogProblem, "OsPatch: write failed [%u]", error);
    return error;
}

bool OsPatchLaunch(const char16_t* path) {
    // HostProcessStart succeeds even if the system then can't load the program. The game would close without a word.
    const std::string missing = HostLibraryFindMissing(PathToHost(path));
    if (!missing.empty()) {
        const std::string text =
            "The new version of the game can't start, because libraries are missing or too old:\n\n" + missing;
        ExePrintAndSetExitCode(text);
        EdShowFatalMessage(text.c_str());
        return true;  // the caller ends this process in order, so that the archive keeps the downloaded program
    }
    std::span<const std::string> words = OsCmdGetWords();
    std::vector<std::string> command = {PathToHost(path)};
    if (!words.empty()) command.insert(command.end(), words.begin() + 1, words.end());
    HostError error = HostProcessStart(command);
    // Only the program is logged: its arguments may hold the password, and the log goes into crash reports.
    if (error) LogPrintf(kLogProblem, "CreateProcess(%s) failed [%u]", command[0].c_str(), error);
    return !error;
}
