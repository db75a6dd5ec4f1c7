// Sound scripts: files that play other files, wait, draw lots, and choose the music. A script that breaks a rule stops,
// and lives on only until its sounds have ended. SndScriptOps.h has the instructions.
#pragma once

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Riff.h"
#include "Engine/Sound/Device/SndParams.h"

void SndScriptSeed(uint32_t seed);  // all scripts draw from one generator
bool SndIsScript(ByteCursor file);

struct HSndScriptCodeRec : HandleRec {};
using HSndScriptCode = HSndScriptCodeRec*;
HSndScriptCode SndScriptCodeLoad(const char16_t* fileName, HRiff riff);

// One run of the code, for a voice. Closing it ends the loops, scripts and music that it has started.
struct HSndScriptContextRec : HandleRec {};
using HSndScriptContext = HSndScriptContextRec*;
HSndScriptContext SndScriptContextCreate(HSndScriptCode code, const SndPlayParams& voice);
uint32_t SndScriptRun(HSndScriptContext context);  // the ms until the next run. 0: all is over
void SndScriptStop(HSndScriptContext context, uint32_t fadeMs);
void SndScriptRestart(HSndScriptContext context);

// For the sounds that it has started, and those that it will.
void SndScriptSetPosition(HSndScriptContext context, const Vec3& position);
void SndScriptSetVolume(HSndScriptContext context, float volume);
float SndScriptGetLevel(HSndScriptContext context);

void SndScriptSetValue(HSndScriptContext context, uint32_t key, int32_t value);
bool SndScriptTakeEnvironmentRequest(HSndScriptContext context);
uint32_t SndScriptGetEnvironment(HSndScriptContext context);
