// How the program replaces itself by a newer version. The new one is written beside the program with the extension
// ".tmp" and started; from there it writes itself over the ".exe" and starts that, which tidies up. A lock that each of
// them holds until it ends keeps these steps apart.
#pragma once

#include <span>
#include <vector>

#include "Host/HostPath.h"
#include "Host/HostSignature.h"

// Programs and libraries that come from elsewhere are used only when their makers signed them. The signature is part of
// the file, behind everything else, and covers the number of the build: so nobody can pass off an old version as new.
constexpr uint32_t kOsPatchLibrary = 0;  // libraries have this one
const HostKeyBytes& OsPatchBuildKey();
void OsPatchSetKey(const HostKeyBytes& publicKey);  // in place of the build's
bool OsPatchHasKey();                               // without one, nothing is trusted
bool OsPatchIsTrusted(std::span<const uint8_t> program, uint32_t build);
std::vector<uint8_t> OsPatchSign(std::span<const uint8_t> program, uint32_t build, const HostKeyBytes& secretKey);

// The number that this program was signed with, or else built with. The two differ when its publisher has gone back to
// an old version, which then has a new number.
uint32_t OsPatchGetBuild();

bool OsPatchStartup();  // the start-up's first step. False: another copy was started, so end this one

// Puts the new version beside the target, or else beside this program, and starts it: end this one. False: it isn't to
// be trusted as this build, and nothing happened.
bool OsPatchApply(std::span<const uint8_t> program, uint32_t build, const char16_t* target);

HostError OsPatchWrite(const char16_t* path, std::span<const uint8_t> program);
bool OsPatchLaunch(const char16_t* path);  // with the arguments of this run
