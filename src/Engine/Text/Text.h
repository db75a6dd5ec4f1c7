// Localised text. Code holds no visible wording. It names a string of the string files, with its parameters, and passes
// on this coded string. To be shown, a coded string is decoded in the player's language and by its grammar, once the
// string file is loaded.
//
//     CodedString date = TextEncodeFormat(kTextDate, {{kCoded1, TextEncodeId(kTextMonday)}, {kNum2, 24}});
//     TextDecode(date, OnText, UserWord(this));  // void OnText(UserWord user, const char16_t* text)
//
// Coded strings are passed between modules, in messages and in files. A broken one from outside is never fatal; it is
// shown as an empty text.
#pragma once

#include <initializer_list>
#include <span>
#include <type_traits>

#include "Base/rtl/Array.h"

using TextId = uint32_t;
constexpr TextId kTextNone = 100270;  // means "no string"
// String 0 is empty, too. It replaces strings that are broken or secret.
constexpr TextId kTextEmpty = 1, kTextLineBreak = 2, kTextNumber = 4, kTextPlain = 8, kTextComma = 9, kTextFemale = 10,
                 kTextMale = 11, kTextCancel = 24, kTextBack = 27, kTextNext = 28;

using CodedString = const char16_t*;           // 16-bit words, ending with a 0
bool TextIsCodedString(const char16_t* text);  // whether `text` begins with the id of a string, and is valid

// The kinds of parameters. They fill the slots of a template: %num1% to %num6%, and %str1% to %str3%.
enum TextSlot : uint32_t {
    kNum1 = 1,
    kNum2,
    kNum3,
    kNum4,
    kNum5,
    kNum6,
    kStr1,  // a plain text
    kStr2,
    kStr3,
    kCoded1,  // a coded string, for %str1% to %str3%
    kCoded2,
    kCoded3,
    kPlayer1,  // the number of a player; TextReplaceParams replaces it by the name
    kPlayer2,
    kPlayer3,
};
struct TextParam {
    template <class T>
    requires(std::is_integral_v<T> || std::is_enum_v<T>) TextParam(uint32_t itsKind, T value)
        : kind(itsKind), number(uint32_t(value)) {}
    TextParam(uint32_t itsKind, const char16_t* value) : kind(itsKind), text(value) {}

    uint32_t kind;
    uint32_t number = 0;
    const char16_t* text = nullptr;
};
using TextParams = std::initializer_list<TextParam>;

// The results live until the next TextBufferRelease.
CodedString TextEncodeId(TextId id);
CodedString TextEncodeFormat(TextId id, TextParams params);
// Returns the string with which `head` begins, but with these parameters. A secret string keeps its key.
CodedString TextEncodeCodedFormat(CodedString head, TextParams params);
CodedString TextAppendId(CodedString text, TextId id);  // `text` may be empty
CodedString TextAppendFormat(CodedString text, TextId id, TextParams params);
CodedString TextConcat(CodedString text, CodedString other);
CodedString TextBufferCopy(CodedString text);
inline CodedString TextEncodeNumber(uint32_t number) { return TextEncodeFormat(kTextNumber, {{kNum1, number}}); }
inline CodedString TextEncodePlain(const char16_t* text) { return TextEncodeFormat(kTextPlain, {{kStr1, text}}); }
uint32_t TextBufferRelease();  // returns how many buffers are kept for the next results

// These write to the caller's array, which holds a coded string or is empty.
void TextEncodeIdTo(Array<char16_t>& to, TextId id, TextParams params = {});
void TextAppendIdTo(Array<char16_t>& to, TextId id, TextParams params = {});
void TextAppendCoded(Array<char16_t>& to, CodedString text);

// Replaces numbers by coded strings, such as players' numbers (kPlayer1 to kPlayer3) by their names. `resolve` gets
// each number of a kind from `firstKind` to `lastKind`, at any depth, and returns the string; null leaves the slot
// empty.
using TextResolver = CodedString (*)(uint32_t number);
CodedString TextReplaceParams(CodedString text, uint32_t firstKind, uint32_t lastKind, TextResolver resolve);

// Calls `callback` with the text: immediately, if its string files are loaded, or else as soon as they are. The
// callback may decode and cancel texts. Its `text` is valid only during the call.
using TextDecodeCallback = void (*)(UserWord user, const char16_t* text);
void TextDecode(CodedString text, TextDecodeCallback callback, UserWord user);
void TextDecodeCancel(TextDecodeCallback callback, UserWord user);

// The languages of texts: those of OsLanguage, and kLanguageLast, which only the string files have.
constexpr uint32_t kLanguageCount = 18;  // 11 to 16 aren't used
constexpr uint32_t kLanguageLast = 17;
void TextSetLanguage(uint32_t language);  // for texts decoded from now on
uint32_t TextGetLanguage();
void TextSetGender(uint32_t gender);  // the player character's: 0 male, 1 female

uint32_t LangGetCount();                    // without the unused numbers that kLanguageCount includes
uint32_t LangGetPreferred(uint32_t index);  // from a list that begins with the system's language
bool LangIsValid(uint32_t language);        // the game has speech in this language
uint32_t LangPickValid(uint32_t language);  // `language` if it is valid, or else the system's, or else English
TextId LangGetNameId(uint32_t language);
TextId LangGetNameId2(uint32_t language);  // another form of the name

// Setting up. A string file holds 1024 strings, in the order of their ids. Missing files are requested with the
// callback.
void TextRegister();  // call this once, before the first context is created
constexpr uint32_t kTextsPerFile = 1024;
using TextFileRequestCallback = void (*)(uint32_t fileId);
void TextCacheSetCallback(TextFileRequestCallback callback);
void TextCacheSetFiles(uint32_t language, uint32_t firstFileId, uint32_t fileCount);
void TextSetSecureIds(std::span<const uint32_t> bits);  // the secret strings, which need a key; a bit for each string
void TextCacheUpdate(uint32_t elapsedMs);  // once per frame: loads files, drops unused ones and decodes waiting texts
