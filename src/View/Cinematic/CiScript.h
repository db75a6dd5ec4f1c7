// The script of a cinematic: a byte that says whether commands have groups, followed by the commands (CiCommand.h).
#pragma once

#include <bit>
#include <map>
#include <numbers>
#include <string>
#include <vector>

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/RtlMath.h"
#include "View/Cinematic/CiCommand.h"

struct CinematicCommand {
    float Real(size_t operand) const { return std::bit_cast<float>(operands[operand]); }  // a distance or an angle

    CiOpcode opcode;
    uint32_t group = 0, track = 0;
    float time = 0;                         // in seconds after the start of its track; may be negative
    std::array<uint32_t, 4> operands = {};  // for a text, its index in CiScript::texts
};

struct CiScript {
    // A range of `commands`. If other tracks' commands interrupt a track, only its last range is kept.
    struct Track {
        uint32_t first = 0, count = 0;
    };
    std::vector<CinematicCommand> commands;
    std::vector<Track> tracks;
    std::vector<std::u16string> texts;
    std::map<uint32_t, Vec3> positions;  // by token
};

// If the script is incomplete or invalid, logs this, and returns the commands before the error. Positions on the ground
// need a loaded map.
CiScript CinematicParse(ByteCursor bytes);

constexpr float kCiHalfTurn = std::numbers::pi_v<float>, kCiFullTurn = 2 * kCiHalfTurn;
float CiWrapAngle(float radians);  // returns the same direction, from -pi to pi
