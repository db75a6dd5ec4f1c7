// A command-line parser, driven by a table of options and positional arguments. It understands -fps 60, -fps=60,
// /fps60, -mute+, several flags in one word, quoted words, and @file for a file with more words.
#pragma once

#include <span>

#include "Base/rtl/Handle.h"

struct HCmdParserRec : HandleRec {};
using HCmdParser = HCmdParserRec*;

enum class CmdType : uint8_t { kFlag, kFloat, kInt, kString, kUInt };
// kOptional and kRequired are positional arguments, without a name.
enum class CmdKind : uint8_t { kOption, kOptional, kRequired };

struct CmdRow {
    const char16_t* name;
    uint32_t id;
    CmdType type = CmdType::kFlag;
    CmdKind kind = CmdKind::kOption;
    bool isOnByDefault = false;  // only for flags
    bool isCaseSensitive = false;
};

HCmdParser CmdParserCreate(std::span<const CmdRow> table);
// Returns a flag's 0 or 1, a number, the bits of a float, or the address of a string.
UserWord CmdGetValue(HCmdParser parser, uint32_t id);

enum class CmdError : uint32_t { kInvalidArgument, kInvalidFile, kInvalidValue, kTooFew, kTooMany };
// `argument` is the word, option or file that is wrong. `value` is only set for kInvalidValue. Both are in the message.
using CmdErrorHandler = void (*)(const char16_t* message, CmdError error, const char16_t* argument,
                                 const char16_t* value, UserWord user);
using CmdExtraWordHandler = bool (*)(const char16_t* word, UserWord user);  // true: the word is accepted

// Parses `text`, or the command line of this process if it is null. Values that were read before an error are kept.
bool CmdParse(HCmdParser parser, const char16_t* text, CmdErrorHandler onError = nullptr,
              CmdExtraWordHandler onExtraWord = nullptr, UserWord user = 0);
