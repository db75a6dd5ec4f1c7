#include "Net/Client/GcCredentials.h"

#include <bit>

#include "Base/crypt/Cpt.h"
#include "Base/rtl/Secret.h"
#include "Net/Client/GcLogin.h"

GcDigest GcPasswordDigest(const char16_t* account, const char16_t* password) {
    constexpr size_t kPasswordSize = 101, kAccountSize = 64;  // with terminators
    char16_t text[kPasswordSize - 1 + kAccountSize];          // the account replaces the password's terminator
    size_t length = StrCopyCountW(text, password, kPasswordSize);
    StrCopyLowerW(text + length, account, kAccountSize);
    const auto digest = std::bit_cast<GcDigest>(CptHashBuffer(text, StrLenW(text) * sizeof *text));
    SecretOverwrite(text);
    return digest;
}

GcDigest GcLoginProof(uint32_t clientNonce, uint32_t serverNonce, const GcDigest& password) {
    return std::bit_cast<GcDigest>(CptHash(
        {{&clientNonce, sizeof clientNonce}, {&serverNonce, sizeof serverNonce}, {password.data(), password.size()}}));
}

bool GcPasswordLongEnough(const char16_t* password) {
    constexpr size_t kShortest = 7;
    return StrLenW(password) >= kShortest;
}
