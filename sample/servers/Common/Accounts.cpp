#include "sample/servers/Common/Accounts.h"

#include <algorithm>
#include <bit>
#include <filesystem>
#include <stdexcept>

#include "Base/crypt/Cpt.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "sample/servers/Common/Bytes.h"
#include "sample/servers/Common/Outfit.h"
#include "sample/servers/Common/Quotes.h"

namespace {

constexpr std::u16string_view kAccountPrefix = u"Account ", kCharacterPrefix = u"Character ";

std::u16string ToHex(std::span<const uint8_t> bytes) {
    std::u16string text;
    for (uint8_t byte : bytes) {
        text += char16_t(StrHexDigit(byte >> 4));
        text += char16_t(StrHexDigit(byte & 15));
    }
    return text;
}
std::vector<uint8_t> FromHex(std::u16string_view text) {
    std::vector<uint8_t> bytes;
    for (; text.size() >= 2; text = text.substr(2)) {
        char16_t pair[] = {text[0], text[1], 0};
        bytes.push_back(uint8_t(StrToUIntW(pair, nullptr, 16)));
    }
    return bytes;
}

Id128 MakeId(std::u16string_view name) {
    CptDigest digest = CptHashBuffer(name.data(), name.size() * sizeof name[0]);
    Id128 id;
    memcpy(id.data(), digest.data(), id.size());
    return id;
}

constexpr const char16_t* kFriendKeys[] = {u"friends", u"ignored"};  // by Contact::kind, which begins with 1

std::vector<std::u16string> ReadList(HProfile profile, const char16_t* section, const char16_t* key) {
    std::vector<std::u16string> list;
    for (uint32_t i = 0;; ++i) {
        std::u16string text = ProfileGetString(profile, section, key, u"", i);
        if (text.empty()) return list;
        list.push_back(text);
    }
}

void WriteList(HProfile profile, const char16_t* section, const char16_t* key, std::span<const std::u16string> list) {
    for (uint32_t i = 0; i < list.size(); ++i) ProfileSetString(profile, section, key, list[i].c_str(), i);
}

std::vector<uint32_t> ReadNumbers(HProfile profile, const char16_t* section, const char16_t* key) {
    std::vector<uint32_t> numbers;
    for (const std::u16string& text : ReadList(profile, section, key)) numbers.push_back(StrToUIntW(text.c_str()));
    return numbers;
}
void WriteNumbers(HProfile profile, const char16_t* section, const char16_t* key, std::span<const uint32_t> numbers) {
    for (uint32_t i = 0; i < numbers.size(); ++i) ProfileSetUInt(profile, section, key, numbers[i], i);
}

template <class Owner>
struct NumberEntry {
    const char16_t* key;
    uint32_t Owner::*member;
};
constexpr NumberEntry<Character> kCharactersNumbers[] = {{u"map", &Character::map},
                                                         {u"looks", &Character::looks},
                                                         {u"pending", &Character::pendingTask},
                                                         {u"level", &Character::level},
                                                         {u"experience", &Character::experienceInLevel},
                                                         {u"learnedSkills", &Character::learnedSkillBits},
                                                         {u"secondProfession", &Character::secondProfession},
                                                         {u"isForArena", &Character::isForArena},
                                                         {u"title", &Character::title},
                                                         {u"hiddenPieces", &Character::hiddenPieces}};
constexpr NumberEntry<Account> kAccountsNumbers[] = {{u"licence", &Account::acceptedLicence},
                                                     {u"unconfirmed", &Account::isUnconfirmed},
                                                     {u"expires", &Account::mustLogInAgain},
                                                     {u"renames", &Account::renames}};

Character ReadCharacter(HProfile profile, const std::u16string& name) {
    const std::u16string section = std::u16string(kCharacterPrefix) + name;
    Character character = {.name = name,
                           .summary = FromHex(ProfileGetString(profile, section.c_str(), u"summary", u"")),
                           .preferences = FromHex(ProfileGetString(profile, section.c_str(), u"preferences", u"")),
                           .savedPlace = ReadNumbers(profile, section.c_str(), u"place"),
                           .belongings = ReadList(profile, section.c_str(), u"belongings"),
                           .skillBar = ReadNumbers(profile, section.c_str(), u"skills"),
                           .attributeRanks = ReadNumbers(profile, section.c_str(), u"ranks"),
                           .formerNames = ReadList(profile, section.c_str(), u"formerNames")};
    for (const auto& [key, member] : kCharactersNumbers)
        character.*member = ProfileGetUInt(profile, section.c_str(), key, 0);
    return character;
}

Account ReadAccount(HProfile profile, const char16_t* section) {
    Account account = {.name = section + kAccountPrefix.size(),  // the rest of the section's name
                       .password = {},
                       .characters = {},
                       .friends = {},
                       .preferences = FromHex(ProfileGetString(profile, section, u"preferences", u"")),
                       .securityCardFields = ReadNumbers(profile, section, u"card"),
                       .securityCardAnswer = ProfileGetString(profile, section, u"cardAnswer", u""),
                       .ban = ReadNumbers(profile, section, u"closed")};
    for (const auto& [key, member] : kAccountsNumbers) account.*member = ProfileGetUInt(profile, section, key, 0);
    auto digest = FromHex(ProfileGetString(profile, section, u"digest", u""));
    if (digest.size() == account.password.size())
        std::ranges::copy(digest, account.password.begin());
    else
        account.password = MakePasswordDigest(account.name, ProfileGetString(profile, section, u"password", u""));
    for (const std::u16string& name : ReadList(profile, section, u"characters"))
        account.characters.push_back(ReadCharacter(profile, name));
    for (uint32_t kind = 1; kind <= std::size(kFriendKeys); ++kind)
        for (const std::u16string& name : ReadList(profile, section, kFriendKeys[kind - 1]))
            account.friends.push_back({name, kind});
    return account;
}

}  // namespace

bool IsSameName(std::u16string_view one, std::u16string_view other) {
    return one.size() == other.size() && StrCmpIW(one.data(), other.data(), one.size()) == 0;
}

bool CanStoreName(std::u16string_view name) {
    if (name.empty() || name.front() == u' ' || name.back() == u' ') return false;
    return std::ranges::none_of(name, [](char16_t c) { return c < u' ' || c == u']' || c == u'"'; });
}

Id128 Character::Id() const { return idBeforeRename.value_or(MakeId(name)); }

void Character::Rename(const std::u16string& newName) {
    idBeforeRename = Id();  // keeps the id that was made from the first name
    formerNames.push_back(name);
    name = newName;
    std::erase(formerNames, newName);  // the character may have taken an old name again
}

std::vector<uint8_t> Character::Summary(const std::optional<Dyes>& dyes) const {
    if (!summary.empty()) return summary;
    constexpr uint32_t kVersion = 6;
    constexpr ArmourPiece kWorn[] = {ArmourPiece::kChest, ArmourPiece::kHands, ArmourPiece::kLegs, ArmourPiece::kFeet};
    const uint32_t profession = ProfessionOfLooks(looks);
    const ArmourStyle style = FirstArmourOf(profession);
    Bytes made;
    made.U16(kVersion)
        .U16(map)
        .U32(0)  // the value that the game server sends as kServerValue
        .U32(looks)
        .Zeros(16)  // no guild
        .U32(HomeCampaignOfLooks(looks) | level << 4 | isForArena << 9)
        .U8(std::size(kWorn))
        .U32(0);  // reserved
    for (size_t piece = 0; piece < std::size(kWorn); ++piece)
        made.U16(ArmourComposite(style.set, kWorn[piece], profession))
            .U16(dyes ? dyes->at(piece) : style.dye)
            .U8(kArmourDyeMode);
    const std::string bytes = made.ToString();
    return {bytes.begin(), bytes.end()};
}

Id128 Account::Id() const { return idBeforeRename.value_or(MakeId(name)); }

void Account::Rename(const std::u16string& newName) {
    idBeforeRename = Id();
    name = newName;
}

Character* Account::Find(std::u16string_view character) {
    const auto isIt = [&](std::u16string_view name) { return IsSameName(name, character); };
    const auto found = std::ranges::find_if(characters, [&](const Character& other) {
        return isIt(other.name) || std::ranges::any_of(other.formerNames, isIt);
    });
    return found != characters.end() ? &*found : nullptr;
}

Accounts::Accounts(const std::u16string& path) : m_path(path) {
    if (path.empty()) return;
    CheckQuotes(path);
    HProfile profile = ProfileCreate();
    if (!ProfileAddFile(profile, path.c_str()))
        throw std::runtime_error(std::filesystem::path(path).string() + ": can't be read");
    HProfSectionEnum sections = ProfileSectionEnumCreate(profile);
    while (const char16_t* section = ProfileSectionEnumNext(sections))
        if (std::u16string_view(section).starts_with(kAccountPrefix))
            m_accounts.push_back(ReadAccount(profile, section));
    HandleClose(sections);
    HandleClose(profile);
}

Account* Accounts::Find(std::u16string_view name) {
    // Ignores capitals, because the file does: two accounts whose names differ only in capitals would become one.
    auto found =
        std::ranges::find_if(m_accounts, [=](const Account& account) { return IsSameName(account.name, name); });
    return found != m_accounts.end() ? &*found : nullptr;
}

Account* Accounts::Find(const Id128& id) {
    auto found = std::ranges::find(m_accounts, id, &Account::Id);
    return found != m_accounts.end() ? &*found : nullptr;
}

Account* Accounts::OwnerOf(std::u16string_view character) {
    auto found = std::ranges::find_if(m_accounts, [&](Account& account) { return account.Find(character); });
    return found != m_accounts.end() ? &*found : nullptr;
}

void Accounts::Save() const {
    if (m_path.empty()) return;
    HProfile profile = ProfileCreate();
    for (const Account& account : m_accounts) {
        std::u16string section = std::u16string(kAccountPrefix) + account.name;
        ProfileSetString(profile, section.c_str(), u"digest", ToHex(account.password).c_str());
        ProfileSetString(profile, section.c_str(), u"preferences", ToHex(account.preferences).c_str());
        for (const auto& [key, member] : kAccountsNumbers)
            ProfileSetUInt(profile, section.c_str(), key, account.*member);
        WriteNumbers(profile, section.c_str(), u"card", account.securityCardFields);
        ProfileSetString(profile, section.c_str(), u"cardAnswer", account.securityCardAnswer.c_str());
        WriteNumbers(profile, section.c_str(), u"closed", account.ban);
        uint32_t counts[std::size(kFriendKeys)] = {};
        for (const Contact& other : account.friends) {
            const uint32_t list = other.kind - 1;
            ProfileSetString(profile, section.c_str(), kFriendKeys[list], other.name.c_str(), counts[list]++);
        }
        uint32_t index = 0;
        for (const Character& character : account.characters) {
            ProfileSetString(profile, section.c_str(), u"characters", character.name.c_str(), index++);
            std::u16string characterSection = std::u16string(kCharacterPrefix) + character.name;
            for (const auto& [key, member] : kCharactersNumbers)
                ProfileSetUInt(profile, characterSection.c_str(), key, character.*member);
            ProfileSetString(profile, characterSection.c_str(), u"summary", ToHex(character.summary).c_str());
            ProfileSetString(profile, characterSection.c_str(), u"preferences", ToHex(character.preferences).c_str());
            WriteNumbers(profile, characterSection.c_str(), u"place", character.savedPlace);
            WriteNumbers(profile, characterSection.c_str(), u"skills", character.skillBar);
            WriteNumbers(profile, characterSection.c_str(), u"ranks", character.attributeRanks);
            WriteList(profile, characterSection.c_str(), u"belongings", character.belongings);
            WriteList(profile, characterSection.c_str(), u"formerNames", character.formerNames);
        }
    }
    if (!ProfileSaveFile(profile, m_path.c_str())) LogPrintf(kLogProblem, "the accounts can't be written");
    HandleClose(profile);
}

// Returns the digest with which clients prove their password: that of the password and the account's lower-case name.
Digest MakePasswordDigest(std::u16string_view account, std::u16string_view password) {
    std::u16string text(password);
    for (char16_t c : account) text += c >= 'A' && c <= 'Z' ? char16_t(c + 32) : c;
    return std::bit_cast<Digest>(CptHashBuffer(text.data(), text.size() * sizeof text[0]));
}
