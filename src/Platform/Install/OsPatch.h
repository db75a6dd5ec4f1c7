// Replaces the program with a newer version. The new version is written next to the program, with the extension ".tmp",
// and started. The new version then copies itself over the ".exe" and starts this copy, which tidies up. Each of these
// processes holds a lock until it ends, so that the steps don't overlap.
#pragma once

#include <span>
#include <vector>

#include "Host/HostPath.h"
#include "Host/HostSignature.h"

// Programs and libraries from other sources are only used if their makers have signed them. The signature is at the end
// of the file, and includes the build number, so nobody can pass off an old version as new.
constexpr uint32_t kOsPatchBuildOfAnyLibrary = 0;             // all libraries are signed with this number
void OsPatchSetPublicKey(const HostSignatureKey& publicKey);  // replaces kPublisherKey
bool OsPatchHasPublicKey();                                   // false: no program is trusted
bool OsPatchIsTrusted(std::span<const uint8_t> program, uint32_t build);
std::vector<uint8_t> OsPatchMakeSignedCopy(std::span<const uint8_t> program, uint32_t build,
                                           const HostSignatureKey& secretKey);

// The build number with which this program was signed; if it isn't signed, the number with which it was built. The two
// differ if the publisher has gone back to an old version, and signed it with a new number.
uint32_t OsPatchGetRunningBuild();

// Call this first in the start-up. Returns false if a different copy was started, and this process has to end.
bool OsPatchStartup();

// Writes the new version next to `target`, or if there is no such file, next to this program, and starts it. The caller
// then has to end this process. Returns false, and does nothing, if the program isn't signed with this build number.
bool OsPatchApply(std::span<const uint8_t> program, uint32_t build, const char16_t* target);

HostError OsPatchWrite(const char16_t* path, std::span<const uint8_t> program);

// Starts a program with the arguments of this process, or tells the player which libraries it lacks. In both cases, the
// caller then has to end this process. Returns false if the program can't be started for another reason.
bool OsPatchLaunch(const char16_t* path);
