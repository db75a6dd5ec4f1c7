// How the program replaces itself by a newer version. The new one is written beside the program with the extension
// ".tmp" and started; from there it writes itself over the ".exe" and starts that, which tidies up. A lock that each of
// them holds until it ends keeps these steps apart.
#pragma once

#include <span>
#include <vector>

#include "Host/HostSignature.h"

// Programs and libraries that come from elsewhere are used only when their makers signed them. The signature is part of
// the file, behind everything else.
const HostKeyBytes& OsPatchBuildKey();
void OsPatchSetKey(const HostKeyBytes& publicKey);  // in place of the build's
bool OsPatchIsTrusted(std::span<const uint8_t> program);
std::vector<uint8_t> OsPatchSign(std::span<const uint8_t> program, const HostKeyBytes& secretKey);

bool OsPatchStartup();  // the start-up's first step. False: another copy was started, so end this one

// Puts the new version beside the target, or else beside this program, and starts it: end this one. False: it isn't to
// be trusted, and nothing happened.
bool OsPatchApply(std::span<const uint8_t> program, const char16_t* target);

bool OsPatchWrite(const char16_t* path, std::span<const uint8_t> program);
bool OsPatchLaunch(const char16_t* path);  // with the arguments of this run
