// QmSign signs a new version of the program, so that installed games accept it from their file servers.

#include <charconv>
#include <fstream>
#include <iostream>
#include <iterator>

#include "Base/rtl/Product.h"
#include "Host/HostFile.h"
#include "Host/HostSystem.h"
#include "Platform/Install/OsPatch.h"

namespace {

bool ReadKey(const std::string& path, HostSignatureKey& key) {
    std::ifstream file(path, std::ios::binary);
    return bool(file.read(reinterpret_cast<char*>(key.data()), key.size()));
}

bool MakeKey(const std::string& path, HostSignatureKey& key) {
    HostRandomBytes(key.data(), key.size());
    HostFile file;
    if (HostFileOpen(path, HostFileAccess::kSecret, file)) return false;
    bool isWritten = HostFileWrite(file.descriptor, key.data(), key.size(), 0) == int64_t(key.size());
    return HostFileClose(file.descriptor) == 0 && isWritten;
}

// Returns false if the word isn't a number from beginning to end.
bool ReadNumber(const std::string& word, uint32_t& number) {
    const char* end = word.data() + word.size();
    return std::from_chars(word.data(), end, number) == std::from_chars_result{end, {}};
}

int Fail(const std::string& what) {
    std::cerr << "QmSign: " << what << '\n';
    return 1;
}

}  // namespace

int main(int count, char** words) {
    uint32_t build = 0;
    const bool printsKey = count == 2, signsProgram = count == 4 && ReadNumber(words[3], build);
    if (!printsKey && !signsProgram) {
        std::cerr
            << "QmSign KEYFILE\n"
               "    prints the public key for src/Base/rtl/Product.h; makes KEYFILE if it is missing\n"
               "QmSign KEYFILE PROGRAM NUMBER\n"
               "    signs the program as this build, and prints the file id that the file servers announce for it;\n"
               "    keep the KEYFILE secret\n"
               "\n"
               "Games only accept a program with a higher NUMBER than their own. So use the one that BuildNumber()\n"
               "in the same header returns: it grows with each version. To go back to an old program, sign it\n"
               "with a new number. Libraries have the number 0.\n";
        return 2;
    }
    const std::string keyFile = HostPathFull(words[1]);
    HostSignatureKey key;
    bool isNew = printsKey && HostFileGetInfo(keyFile).kind == HostFileKind::kNone;
    bool hasKey = isNew ? MakeKey(keyFile, key) : ReadKey(keyFile, key);
    if (!hasKey) return Fail("no key in " + keyFile);
    if (printsKey) {
        for (uint32_t byte : HostPublicKey(key)) std::cout << byte << ", ";  // uint8_t would print characters
        std::cout << '\n';
        return 0;
    }

    std::ifstream stream(words[2], std::ios::binary);
    std::vector<uint8_t> program{std::istreambuf_iterator<char>(stream), {}};
    if (!HostIsProgram(program)) return Fail(words[2] + std::string(" isn't a program"));
    HostError error = HostFileReplace(words[2], OsPatchMakeSignedCopy(program, build, key), HostFileUse::kProgram);
    if (error) return Fail(words[2] + (": " + HostErrorText(error)));
    if (build != kOsPatchBuildOfAnyLibrary) std::cout << ProductFileId(build) << '\n';
    return 0;
}
