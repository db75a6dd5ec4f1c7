// QmSign makes the publisher's keys, and signs new versions of the program, so that installed games accept them from
// their file servers.

#include <charconv>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <iterator>

#include "Base/crypt/BigNum.h"
#include "Base/rtl/Product.h"
#include "Host/HostFile.h"
#include "Host/HostSystem.h"
#include "Net/Msg/Msg.h"
#include "Net/Msg/MsgKey.h"
#include "Platform/Install/OsPatch.h"
#include "sample/servers/Common/SampleKey.h"

namespace {

// Returns false if the file doesn't contain exactly one key of this size.
bool ReadKey(const std::string& path, std::span<uint8_t> key) {
    std::ifstream file(path, std::ios::binary);
    return file.read(reinterpret_cast<char*>(key.data()), key.size()) && file.peek() == EOF;
}

bool MakeKey(const std::string& path, std::span<uint8_t> key) {
    HostRandomBytes(key.data(), key.size());
    HostFile file;
    if (HostFileOpen(path, HostFileAccess::kSecret, file)) return false;
    bool isWritten = HostFileWrite(file.descriptor, key.data(), key.size(), 0) == int64_t(key.size());
    return HostFileClose(file.descriptor) == 0 && isWritten;
}

bool IsMissing(const std::string& path) { return HostFileGetInfo(path).kind == HostFileKind::kNone; }

// Returns the public half for the Diffie-Hellman key agreement of game and servers.
ServerKey MakePublicKey(const ServerKey& secretKey) {
    const MsgKeyParams& params = MsgServerKeyParams();
    const BigNum number =
        BigNumModExp(BigNumInitU32(params.generator), BigNumInitBytes(secretKey), BigNumInitBytes(params.prime));
    ServerKey key{};
    std::ranges::copy(BigNumGetBytes(number), key.begin());
    return key;
}

// Prints a definition for Product.h, in the format that ./check expects.
void PrintKey(const char* name, std::span<const uint8_t> key) {
    std::printf("constexpr std::array<uint8_t, %zu> %s = {", key.size(), name);
    for (size_t i = 0; i < key.size(); ++i) std::printf("%s0x%02x,", i % 16 ? " " : "\n    ", key[i]);
    std::printf("\n};\n");
}

// `bytes` is a key or a text.
bool Contains(std::span<const uint8_t> program, const auto& bytes) {
    return !std::ranges::search(program, bytes).empty();
}

// Returns what is wrong with a program for players, or an empty text.
std::string FindMistake(std::span<const uint8_t> program, const HostSignatureKey& publisherKey,
                        const ServerKey& serverKey) {
    if (Contains(program, kSamplePublicKey)) return "trusts the sample's servers, whose secret key is public";
    if (!Contains(program, publisherKey)) return "lacks your kPublisherKey, and would never accept a new version";
    if (!Contains(program, serverKey)) return "lacks your kServerKey, and couldn't log in to your servers";
    std::vector<uint8_t> letters(program.begin(), program.end());
    std::erase(letters, 0);  // one of the addresses is in UTF-16
    for (std::string domain : {"quellmark.example", "tovrenic.example"})
        if (Contains(letters, domain)) return "still has addresses at " + domain;
    return {};
}

constexpr char kHowToCorrect[] =
    "Correct src/Base/rtl/Product.h, and build Qm.exe again. \"QmSign KEYFILE\" prints the keys for it.\n"
    "If players have your game, don't change its keys: use the old key files.";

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
    const bool printsKeys = count == 2, signsProgram = count == 4 && ReadNumber(words[3], build);
    if (!printsKeys && !signsProgram) {
        std::cerr
            << "QmSign KEYFILE\n"
               "    prints the public keys for src/Base/rtl/Product.h. The first time, makes the secret keys:\n"
               "    KEYFILE signs programs, and KEYFILE.servers is for the login and game servers\n"
               "QmSign KEYFILE PROGRAM NUMBER\n"
               "    signs the program as this build, and prints the file id that the file servers announce for it\n"
               "\n"
               "Games only accept a program with a higher NUMBER than their own. So use the one that BuildNumber()\n"
               "in the same header returns: it grows with each version. To go back to an old program, sign it\n"
               "with a new number. Libraries have the number 0.\n"
               "\n"
               "Keep both files secret.\n";
        return 2;
    }
    const std::string keyFile = HostPathFull(words[1]), serverKeyFile = keyFile + ".servers";
    HostSignatureKey key;
    ServerKey serverKey;
    // If only one of the files is missing, it is somewhere else. A new key wouldn't fit the published games.
    if (printsKeys && IsMissing(keyFile) && IsMissing(serverKeyFile)) {
        if (!MakeKey(keyFile, key) || !MakeKey(serverKeyFile, serverKey)) return Fail("can't write " + keyFile);
        std::cerr << "New secret keys: " << keyFile << " and " << serverKeyFile << '\n';
        if (kPublisherKey != HostSignatureKey{})
            std::cerr << "But src/Base/rtl/Product.h has other keys already. If players have your game, replace these\n"
                         "two files with the old ones.\n";
    }
    if (!ReadKey(keyFile, key)) return Fail("no key in " + keyFile);
    if (!ReadKey(serverKeyFile, serverKey)) return Fail("no key in " + serverKeyFile);
    if (printsKeys) {
        PrintKey("kPublisherKey", HostPublicKey(key));
        PrintKey("kServerKey", MakePublicKey(serverKey));
        return 0;
    }

    std::ifstream stream(words[2], std::ios::binary);
    std::vector<uint8_t> program{std::istreambuf_iterator<char>(stream), {}};
    if (!HostIsProgram(program)) return Fail(words[2] + std::string(" isn't a program"));
    const bool isLibrary = build == kOsPatchBuildOfAnyLibrary;
    const std::string mistake = isLibrary ? "" : FindMistake(program, HostPublicKey(key), MakePublicKey(serverKey));
    if (!mistake.empty()) return Fail(words[2] + (' ' + mistake) + ".\n" + kHowToCorrect);
    HostError error = HostFileReplace(words[2], OsPatchMakeSignedCopy(program, build, key), HostFileUse::kProgram);
    if (error) return Fail(words[2] + (": " + HostErrorText(error)));
    if (!isLibrary) std::cout << ProductFileId(build) << '\n';
    return 0;
}
