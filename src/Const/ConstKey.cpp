#include "Const/ConstKey.h"

#include <numeric>

#include "Const/ConstTable.h"

namespace {

struct Binding {
    uint32_t key, command, count = 1;  // how many adjacent keys have adjacent commands
};
constexpr Binding kBindings[] = {
    {kKeyAlt, kCmdShowOthers},
    {kKeyCtrl, kCmdShowFoes},
    {kKeyShift, kCmdSelectOnly},
    {kKeyQuote, kCmdTargetSelf},
    {kKeyBackslash, kCmdNearestFoe},
    {kKeyEscape, kCmdCancel},
    {kKeyLeftBracket, kCmdPreviousFoe},
    {kKeyRightBracket, kCmdNextFoe},
    {kKeySemicolon, kCmdNearestItem},
    {kKeySlash, kCmdSlash},
    {kKeyPrintScreen, kCmdScreenshot},
    {kKeyBackQuote, kCmdToggleChat},
    {kKeyBackspace, kCmdReply},
    {kKeyEnter, kCmdChat},
    {kKeySpace, kCmdAct},
    {kKeyTab, kCmdNextFoe},
    {kKeyDown, kCmdBack},
    {kKeyLeft, kCmdTurnLeft},
    {kKeyRight, kCmdTurnRight},
    {kKeyUp, kCmdForward},
    {kKeyF1, kCmdWeaponSet, 4},
    {kKeyF1 + 4, kCmdBag, 4},
    {kKeyF1 + 8, kCmdAllBags},
    {kKeyF1 + 9, kCmdHelp},
    {kKeyF1 + 10, kCmdOptions},
    {kKeyF1 + 11, kCmdLogOut},
    {'1', kCmdSkill, 8},
    {'A', kCmdTurnLeft},
    {'B', kCmdObserve},
    {'C', kCmdNearestFoe},
    {'D', kCmdTurnRight},
    {'E', kCmdStepRight},
    {'F', kCmdTargetSelf},
    {'G', kCmdGuild},
    {'H', kCmdAttributes},
    {'I', kCmdInventory},
    {'J', kCmdItemCreation},
    {'K', kCmdDeckBuilder},
    {'L', kCmdQuestLog},
    {'M', kCmdWorldMap},
    {'N', kCmdFriends},
    {'O', kCmdScoreChart},
    {'P', kCmdParty},
    {'Q', kCmdStepLeft},
    {'R', kCmdAutoRun},
    {'S', kCmdBack},
    {'T', kCmdCalledTarget},
    {'U', kCmdMapWindow},
    {'V', kCmdNearestAlly},
    {'W', kCmdForward},
    {'X', kCmdAboutFace},
    {'Y', kCmdMinions},
    {'Z', kCmdLookBack},
    {kKeyPadEnter, kCmdChat},
    {kKeyMouse0, kKeyUnknown},
    {kKeyMouse0 + 1, kKeyUnknown},
    {kKeyMouse0 + 2, kKeyUnknown},
    {kKeyHangul, kKeyUnknown},
    {kKeyHanja, kCmdEnglish},
    {kKeyRightAlt, kKeyUnknown},
    {kKeyRightCtrl, kCmdEnglish},
};
constexpr CommandsByKey kDefaults = [] {
    CommandsByKey commands = {};
    // A key without a command stands for itself. Some have kKeyUnknown instead, which means the same.
    std::iota(commands.begin(), commands.end(), 0u);
    // The codes between F12 and 0, and between 9 and A, aren't keys.
    std::fill(commands.begin() + kKeyF1 + 12, commands.begin() + '0', kKeyUnknown);
    std::fill(commands.begin() + '9' + 1, commands.begin() + 'A', kKeyUnknown);
    for (const auto& [key, command, count] : kBindings)
        for (uint32_t i = 0; i < count; ++i) commands[key + i] = command + i;
    return commands;
}();

struct Names {
    TextId name = kTextEmpty, shortName = kTextEmpty;
};
ConstTable<Names> s_names(ConstFile::kKeyNames, kConstKeyCodes, {{"name", &Names::name}, {"short", &Names::shortName}});

// Adjacent codes whose names differ only by a number.
struct NumberedRange {
    uint32_t first, last, firstNumber;
};
constexpr NumberedRange kNumberedCodes[] = {
    {kKeyF1, kKeyF1 + 11, 1},
    {kKeyPad0, kKeyPad0 + 9, 0},
    {kKeyMouse0, kKeyMouse0 + 4, 1},
    {kCmdWeaponSet, kCmdWeaponSet + 3, 1},
    {kCmdPartyMember, kCmdPartyMember + 7, 1},
    {kCmdPartyMember9, kCmdPartyMember9 + 3, 9},
    {kCmdSkill, kCmdSkill + 7, 1},
    {kCmdBag + 2, kCmdBag + 3, 1}};  // the first two bags have names of their own
constexpr uint32_t kHeroes = 3, kSkillsOfHero = 8;

CodedString Numbered(TextId name, uint32_t code) {
    for (const NumberedRange& range : kNumberedCodes)
        if (code >= range.first && code <= range.last)
            return TextEncodeFormat(name, {{kNum1, code - range.first + range.firstNumber}});
    if (code >= kCmdHeroSkill && code < kCmdHeroSkill + kHeroes * kSkillsOfHero) {
        const uint32_t skill = code - kCmdHeroSkill;
        return TextEncodeFormat(name, {{kNum1, skill % kSkillsOfHero + 1}, {kNum2, skill / kSkillsOfHero + 1}});
    }
    return TextEncodeId(name);
}

}  // namespace

const CommandsByKey& ConstKeyGetTable() { return kDefaults; }

CodedString ConstKeyGetName(uint32_t code) {
    constexpr char16_t kDelete = 127;
    // The names of the keypad's keys tell them from the other keys that print the same characters.
    const bool isOnKeypad = code >= kKeyPadPlus && code <= kKeyPadMinus;
    if (code < kKeyCount && !isOnKeypad) {
        const char16_t printed[] = {OsInputKeyChar(OsKeyCode(code)), 0};
        if (printed[0] > u' ' && printed[0] != kDelete) return TextEncodePlain(printed);
    }
    return Numbered(s_names[code].name, code);
}

CodedString ConstKeyGetShortName(uint32_t command) {
    EdCheck(command >= kConstFirstCommand);
    return Numbered(s_names[command].shortName, command);
}
