// Assembles sound scripts, with one instruction per line. The numbers behind an instruction are pushed first, from left
// to right; the other values that it needs are already on the stack. Engine/Sound/SndScriptOps.h lists the
// instructions.
//
//     again:                a label to jump to
//     category step         by its name
//     pitch 90..110         a random number each time
//     play 1600002 1600003  one of these files, at random
//     wait 400
//     jump again
#pragma once

#include <cstdint>
#include <string>
#include <vector>

std::string SoundScriptCompile(const std::string& source);
std::vector<uint32_t> SoundScriptFindFiles(const std::string& compiled);  // empty if this isn't a script
