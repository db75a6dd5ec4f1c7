#include "Net/Client/GcCredentials.h"

#include <bit>

#include "Base/crypt/Cpt.h"
#include "Base/rtl/Secret.h"
#include "Net/Client/GcLogin.h"

GcDigest GcPasswordDigest(const char16_t* account, const char16_t* password) {
    char16_t text[100 + 64];
    size_t length = StrCopyCountW(text, password, 101);
    StrCopyLowerW(text + length, account, 64);
    const auto digest = std::bit_cast<GcDigest>(CptHashBuffer(text, StrLenW(text) * sizeof *text));
    SecretErase(text);
    return digest;
}

GcDigest GcLoginProof(uint32_t clientNonce, uint32_t serverNonce, const GcDigest& password) {
    return std::bit_cast<GcDigest>(CptHash(
        {{&clientNonce, sizeof clientNonce}, {&serverNonce, sizeof serverNonce}, {password.data(), password.size()}}));
}

bool GcPasswordLongEnough(const char16_t* password) { return StrLenW(password) > 6; }
