// Sound scripts, an instruction a line. Its numbers are pushed first, from left to right; those that it needs beyond
// them are on the stack already. Engine/Sound/SndScriptOps.h tells what each does.
//
//     again:                a place to jump to
//     category step         by its name
//     pitch 90..110         drawn by lot each time
//     play 1600002 1600003  one of these files
//     wait 400
//     jump again
#pragma once

#include <cstdint>
#include <string>
#include <vector>

std::string SoundScriptCompile(const std::string& source);
std::vector<uint32_t> SoundScriptFindFiles(const std::string& compiled);  // none of what is no script
