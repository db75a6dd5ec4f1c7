// Localised text. Code holds no visible wording: it names a string of the string files, with its parameters, and passes
// this coded string on. What is to be shown is decoded, in the player's language and by its grammar, as soon as the
// string file is there.
//
//     CodedString date = TextEncodeFormat(kTextDate, {{kCoded1, TextEncodeId(kTextMonday)}, {kNum2, 24}});
//     TextDecode(date, OnText, UserWord(this));  // void OnText(UserWord user, const char16_t* text)
//
// Coded strings travel: between modules, in messages, in files. What comes from outside is never fatal; a broken one
// shows as nothing.
#pragma once

#include <initializer_list>
#include <span>
#include <type_traits>

#include "Base/rtl/Array.h"

using TextId = uint32_t;
constexpr TextId kTextNone = 100270;  // where a string could be named and none is
constexpr TextId kTextEmpty = 1, kTextLineBreak = 2, kTextNumber = 4, kTextPlain = 8, kTextComma = 9, kTextFemale = 10,
                 kTextMale = 11, kTextCancel = 24, kTextBack = 27, kTextNext = 28;

using CodedString = const char16_t*;  // words up to a 0
bool TextIsCodedString(const char16_t* text);

// What fills a slot of a template: %num1% to %num6%, %str1% to %str3%.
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
    kPlayer1,  // the number of a player, see TextReplaceParams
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
CodedString TextEncodeCodedFormat(CodedString head,
                                  TextParams params);   // the string that `head` begins with, and its key
CodedString TextAppendId(CodedString text, TextId id);  // `text` may be empty
CodedString TextAppendFormat(CodedString text, TextId id, TextParams params);
CodedString TextConcat(CodedString text, CodedString other);
CodedString TextKeep(CodedString text);  // a copy
inline CodedString TextEncodeNumber(uint32_t number) { return TextEncodeFormat(kTextNumber, {{kNum1, number}}); }
inline CodedString TextEncodePlain(const char16_t* text) { return TextEncodeFormat(kTextPlain, {{kStr1, text}}); }
uint32_t TextBufferRelease();

// The same, kept by the caller; the array holds a coded string or nothing.
void TextEncodeIdTo(Array<char16_t>& to, TextId id, TextParams params = {});
void TextAppendIdTo(Array<char16_t>& to, TextId id, TextParams params = {});
void TextAppendCoded(Array<char16_t>& to, CodedString text);

// Puts in a coded string for each parameter from the first kind to the last, at any depth; null leaves its slot empty.
using TextResolver = CodedString (*)(uint32_t number);
CodedString TextReplaceParams(CodedString text, uint32_t firstKind, uint32_t lastKind, TextResolver resolve);

// The callback may run before TextDecode returns, or never: while the string file is missing. It may decode and cancel.
// The text is gone when it returns.
using TextDecodeCallback = void (*)(UserWord user, const char16_t* text);
void TextDecode(CodedString text, TextDecodeCallback callback, UserWord user);
void TextDecodeCancel(TextDecodeCallback callback, UserWord user);

// Languages of texts: those of OsLanguage, and one more.
constexpr uint32_t kLanguageCount = 18;  // the numbers between aren't used
constexpr uint32_t kLanguageLast = 17;
void TextSetLanguage(uint32_t language);  // of what is decoded from now on
uint32_t TextGetLanguage();
void TextSetGender(uint32_t gender);  // the player character's: 0 male, 1 female

uint32_t LangGetCount();
uint32_t LangGetPreferred(uint32_t place);  // the system's language comes first
bool LangIsValid(uint32_t language);        // the game is spoken in it
uint32_t LangPickValid(uint32_t language);  // or the nearest to it that is
TextId LangGetNameId(uint32_t language);
TextId LangGetNameId2(uint32_t language);

// The start: string files hold 1024 strings each, one after the other, and are asked for when they are missing.
void TextRegister();  // the context slot; once, before the first context
constexpr uint32_t kTextsPerFile = 1024;
using TextFileRequestCallback = void (*)(uint32_t fileId);
void TextCacheSetCallback(TextFileRequestCallback callback);
void TextCacheSetFiles(uint32_t language, uint32_t firstFileId, uint32_t fileCount);
void TextSetSecureIds(std::span<const uint32_t> bits);  // strings that are shown only to those who got their key
void TextCacheUpdate(uint32_t elapsedMs);               // loads, forgets and answers; once a frame
