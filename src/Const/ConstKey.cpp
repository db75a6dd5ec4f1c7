#include "Const/ConstKey.h"

#include "Const/ConstTable.h"

namespace {

constexpr ConstKeyBindings kDefaults = {
    137, 148, 208, 160, 147, 5,   6,   7,   8,   175, 158, 11,  12,  149, 195, 192, 174, 161, 190, 19,
    136, 128, 149, 23,  24,  25,  26,  27,  172, 162, 163, 173, 129, 130, 131, 132, 178, 179, 180, 181,
    184, 228, 141, 135, 116, 116, 116, 116, 48,  164, 165, 166, 167, 168, 169, 170, 171, 57,  116, 116,
    116, 116, 116, 116, 116, 162, 194, 147, 163, 146, 160, 186, 138, 139, 218, 143, 142, 140, 185, 189,
    191, 145, 183, 172, 159, 182, 188, 173, 177, 253, 144, 91,  92,  93,  94,  95,  96,  97,  98,  99,
    100, 101, 102, 103, 104, 136, 106, 116, 116, 116, 110, 111, 116, 187, 116, 187, 116,
};

struct Names {
    TextId name = kTextEmpty, shortName = kTextEmpty;
};
ConstTable<Names> s_names(ConstFile::kKeyNames, kConstKeyCodes, {{"name", &Names::name}, {"short", &Names::shortName}});

// Codes that share a name and differ by a number.
struct Family {
    uint32_t first, last, firstNumber;
};
constexpr Family kFamilies[] = {{32, 43, 1},   {95, 104, 0},  {107, 111, 1}, {129, 132, 1},
                                {150, 157, 1}, {198, 201, 9}, {164, 171, 1}, {180, 181, 1}};
constexpr uint32_t kFirstHeroSkill = 229, kHeroes = 3, kSkillsOfHero = 8;

CodedString Numbered(TextId name, uint32_t code) {
    for (const Family& family : kFamilies)
        if (code >= family.first && code <= family.last)
            return TextEncodeFormat(name, {{kNum1, code - family.first + family.firstNumber}});
    if (const uint32_t skill = code - kFirstHeroSkill; skill < kHeroes * kSkillsOfHero)
        return TextEncodeFormat(name, {{kNum1, skill % kSkillsOfHero + 1}, {kNum2, skill / kSkillsOfHero + 1}});
    return TextEncodeId(name);
}

}  // namespace

const ConstKeyBindings& ConstKeyGetTable() { return kDefaults; }

CodedString ConstKeyGetName(uint32_t code) {
    constexpr char16_t kDelete = 127;
    if (code < kKeyCount && (code < kKeyPadPlus || code > kKeyPadMinus)) {
        const char16_t printed[] = {OsInputKeyChar(OsKeyCode(code)), 0};
        if (printed[0] > u' ' && printed[0] != kDelete) return TextEncodePlain(printed);
    }
    return Numbered(s_names[code].name, code);
}

CodedString ConstKeyGetShortName(uint32_t command) {
    EdCheck(command >= kConstFirstCommand);
    return Numbered(s_names[command].shortName, command);
}
