#include "Settings/Param.h"

#include "Base/rtl/Secret.h"
#include "Base/rtl/Str.h"
#include "Settings/Cmd.h"

namespace {

constexpr CmdRow kTable[] = {
    {u"authsrv", kParamAuthSrv, CmdType::kString},
    {u"bmp", kParamBmp},
    {u"character", kParamCharacter, CmdType::kString},
    {u"diag", kParamDiag},
    {u"dsound", kParamDsound},
    {u"dx8", kParamDx8},
    {u"email", kParamEmail, CmdType::kString},
    {u"exit", kParamExit},
    {u"fps", kParamFps, CmdType::kUInt},
    {u"fqdn", kParamFqdn},
    {u"image", kParamImage},
    {u"map", kParamMap, CmdType::kString},
    {u"mce", kParamMce},
    {u"mute", kParamMute},
    {u"newauth", kParamNewAuth},
    {u"nofqdn", kParamNoFqdn},
    {u"noshaders", kParamNoShaders},
    {u"nosound", kParamNoSound},
    {u"noui", kParamNoUi},
    {u"oldauth", kParamOldAuth},
    {u"password", kParamPassword, CmdType::kString},
    {u"perf", kParamPerf},
    {u"port", kParamPort, CmdType::kUInt},
    {u"portal", kParamPortal, CmdType::kString},
    {u"portaldll", kParamPortalDll, CmdType::kString},
    {u"repair", kParamRepair},
    {u"resetmap", kParamResetMap},
    {u"sndasio", kParamSndAsio},
    {u"sndfastbuf", kParamSndFastBuf},
    {u"sndwinmm", kParamSndWinMm},
    {u"uninstall", kParamUninstall},
    {u"update", kParamUpdate},
    {u"windowed", kParamWindowed},
};

// The ids of strings follow those of flags, and numbers come last. A few ids aren't in use.
constexpr uint32_t kFirstString = kParamFlagCount, kStringCount = 12;
constexpr uint32_t kFirstInt = kFirstString + kStringCount, kIntCount = 3;

constexpr size_t kStringSize = 260;

bool s_isParsed = false;
uint32_t s_flags[kParamFlagCount];
char16_t s_strings[kStringCount][kStringSize];
uint32_t s_ints[kIntCount];

}  // namespace

void ParamParse() {
    if (s_isParsed) return;
    s_isParsed = true;
    HCmdParser parser = CmdParserCreate(kTable);
    CmdParse(parser, nullptr);  // stops at the first word that it doesn't know; the options before that word count
    for (const CmdRow& row : kTable) {
        UserWord value = CmdGetValue(parser, row.id);
        switch (row.type) {
            case CmdType::kFlag: s_flags[row.id] = uint32_t(value); break;
            case CmdType::kUInt: s_ints[row.id - kFirstInt] = uint32_t(value); break;
            case CmdType::kString:
                StrCopyW(s_strings[row.id - kFirstString], reinterpret_cast<const char16_t*>(value), kStringSize);
                break;
            default: EdAssert("");
        }
    }
    HandleClose(parser);
}

uint32_t ParamGetFlag(uint32_t id) {
    EdCheck(id < kParamFlagCount);
    return s_flags[id];
}

void ParamSetFlag(uint32_t id, uint32_t value) {
    EdCheck(id < kParamFlagCount);
    s_flags[id] = value;
}

const char16_t* ParamGetString(uint32_t id) {
    EdCheck(id >= kFirstString && id < kFirstString + kStringCount);
    return s_strings[id - kFirstString];
}

void ParamSetString(uint32_t id, const char16_t* value) {
    EdCheck(id >= kFirstString && id < kFirstString + kStringCount);
    auto& string = s_strings[id - kFirstString];
    SecretOverwrite(string);
    StrCopyW(string, value, kStringSize);
}

uint32_t ParamGetInt(uint32_t id) {
    EdCheck(id >= kFirstInt && id < kFirstInt + kIntCount);
    return s_ints[id - kFirstInt];
}
