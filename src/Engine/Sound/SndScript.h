// Sound scripts: files that play other files, wait, make random choices, and select the music. A faulty instruction
// stops the script, but the sounds that it has started play on. SndScriptOps.h lists the instructions.
#pragma once

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Riff.h"
#include "Engine/Sound/Device/SndParams.h"

void SndScriptSeed(uint32_t seed);  // all scripts share one random generator
bool SndIsScript(ByteCursor file);

struct HSndScriptCodeRec : HandleRec {};
using HSndScriptCode = HSndScriptCodeRec*;
HSndScriptCode SndScriptCodeLoad(const char16_t* fileName, HRiff riff);

// A script that a voice is running. Closing the handle ends the loops, scripts and music that it has started.
struct HSndScriptContextRec : HandleRec {};
using HSndScriptContext = HSndScriptContextRec*;
HSndScriptContext SndScriptContextCreate(HSndScriptCode code, const SndPlayParams& voice);
// Returns the ms until the next run. 0: the script and its sounds have ended.
uint32_t SndScriptRun(HSndScriptContext context);
void SndScriptStop(HSndScriptContext context, uint32_t fadeMs);
void SndScriptRestart(HSndScriptContext context);

// The position and the volume also apply to sounds that the script has already started.
void SndScriptSetPosition(HSndScriptContext context, const Vec3& position);
void SndScriptSetVolume(HSndScriptContext context, float volume);
float SndScriptGetLevel(HSndScriptContext context);  // how loud its sounds are now, as SndGetSoundLevel

void SndScriptSetValue(HSndScriptContext context, uint32_t key, int32_t value);
// Returns whether the script has asked for a reverb preset since the last call.
bool SndScriptTakeEnvironmentRequest(HSndScriptContext context);
uint32_t SndScriptGetEnvironment(HSndScriptContext context);
