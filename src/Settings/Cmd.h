// A command-line parser for a table of options and positional arguments: -fps 60, -fps=60, /fps60, -mute+, flags in one
// word, quoted words, and files of more words after an "@".
#pragma once

#include <span>

#include "Base/rtl/Handle.h"

struct HCmdParserRec : HandleRec {};
using HCmdParser = HCmdParserRec*;

enum class CmdType : uint8_t { kFlag, kFloat, kInt, kString, kUInt };
enum class CmdKind : uint8_t { kOption, kOptional, kRequired };  // the last two: positional, without a name

struct CmdRow {
    const char16_t* name;
    uint32_t id;
    CmdType type = CmdType::kFlag;
    CmdKind kind = CmdKind::kOption;
    bool isOnByDefault = false;  // of a flag
    bool isCaseSensitive = false;
};

// A value as CmdGetValue gives it: a flag's 0 or 1, a number, a float's bits, or the address of a string.
HCmdParser CmdParserCreate(std::span<const CmdRow> table);
UserWord CmdGetValue(HCmdParser parser, uint32_t id);

enum class CmdError : uint32_t { kInvalidArgument, kInvalidFile, kInvalidValue, kTooFew, kTooMany };
using CmdErrorHandler = void (*)(const char16_t* message, CmdError error, const char16_t* text1, const char16_t* text2,
                                 UserWord user);
using CmdExtraWordHandler = bool (*)(const char16_t* word, UserWord user);  // true: it takes the word

// Without a text, the command line of this process. What was read before a mistake stays.
bool CmdParse(HCmdParser parser, const char16_t* text, CmdErrorHandler onError = nullptr,
              CmdExtraWordHandler onExtraWord = nullptr, UserWord user = 0);
