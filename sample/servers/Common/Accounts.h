// The accounts of the stand-in login server and their characters. They are in a text file, which people can write, too:
//
//     [Account ana@example.com]          ; in lower case
//     password = open sesame
//     characters = Ana Lys, Bero Lys
//     friends = Dora Lys                 ; optional, like everything below
//     licence = 16                       ; the version that was accepted last; by default, the latest
//     unconfirmed = 1                    ; the player hasn't confirmed the e-mail address
//     card = 0, 40, 80                   ; the fields of a security card that the login asks for,
//     cardAnswer = 123                   ; and what they contain
//     closed = 90, 12                    ; the account is closed for 90 minutes, for reason 12; 0 minutes: for good
//     expires = 1                        ; the player has to log in again before entering the game
//     renames = 1                        ; name changes that the player has paid for
//
//     [Character Ana Lys]
//     map = 1
//     looks = 0x1234
//     level = 20                         ; the current level
//     pending = 107                      ; the character has to be renamed first
//     ranks = 0, 4                       ; of attributes 0, 1 and so on, as the skill table numbers them
//
// The servers write back what players change. Without a file, these changes are lost when the servers end.
#pragma once

#include <optional>

#include "Engine/Archive/Profile.h"
#include "sample/servers/Common/ClientMessage.h"

using Digest = std::array<uint8_t, 20>;

bool IsSameName(std::u16string_view one, std::u16string_view other);  // ignores capitals
// Returns false for a name that the file couldn't give back. The name is also part of a section's name there, and
// spaces at its ends are lost when it is read.
bool CanStoreName(std::u16string_view name);

// Yes and no are 1 and 0 here and in Account, as in the file.
struct Character {
    // Returns whether a character can have this name. A client ends its connection when it gets a longer one.
    static bool CanHaveName(std::u16string_view name) { return name.size() < 20 && CanStoreName(name); }

    std::u16string name;
    uint32_t map = 0;
    uint32_t looks = 0;
    uint32_t pendingTask = 0;                     // 107: the character needs a new name before it can play; 0: nothing
    uint32_t level = 0;                           // the current level; 0 counts as 1
    std::vector<uint8_t> summary = {};            // data for the character selection, from the game; empty: none yet
    std::vector<uint8_t> preferences = {};        // as the game last sent them; empty: none yet
    std::vector<uint32_t> savedPlace = {};        // map, x, y and plane where the character left the game in a town
    std::vector<std::u16string> belongings = {};  // written by Game/Bags.cpp; empty: what everybody begins with
    std::vector<uint32_t> skillBar = {};          // skills by slot; empty: those of the profession
    uint32_t learnedSkillBits = 0;                // skills learnt since the beginning, a bit each
    std::vector<uint32_t> attributeRanks = {};    // by attribute
    uint32_t experienceInLevel = 0;               // gained since the character reached its level
    uint32_t secondProfession = 0;                // 0: none
    uint32_t isForArena = 0;                      // the character only fights other players
    uint32_t title = 0;                           // the title that others see; 0: none
    uint32_t hiddenPieces = 0;                    // clothes that others don't see (Game/Relay.h)

    std::vector<std::u16string> formerNames = {};  // friends may still know the character by these
    std::optional<Id128> idBeforeRename = {};      // empty: never renamed since the servers started

    Id128 Id() const;                            // stays the same under a new name
    void Rename(const std::u16string& newName);  // Accounts::Save stores the new name
    using Dyes = std::array<uint32_t, 4>;        // of the armour on the chest, hands, legs and feet
    // Returns the data for the character selection. Until the game has sent any, it shows the armour that everybody
    // begins with, in `dyes` or in the profession's colour.
    std::vector<uint8_t> Summary(const std::optional<Dyes>& dyes = {}) const;
};

struct Contact {
    static constexpr uint32_t kFriend = 1, kIgnored = 2;
    std::u16string name;
    uint32_t kind;
};

struct Account {
    std::u16string name;
    Digest password;  // a digest of the password
    std::vector<Character> characters;
    std::vector<Contact> friends;
    std::vector<uint8_t> preferences;

    // What the login asks of the player, or allows.
    uint32_t acceptedLicence = 0;              // the version; 0: the latest
    uint32_t isUnconfirmed = 0;                // the player hasn't confirmed the e-mail address
    uint32_t mustLogInAgain = 0;               // before entering the game
    uint32_t renames = 0;                      // name changes that the player has paid for
    std::vector<uint32_t> securityCardFields;  // three fields that the login asks for; empty: there is no card
    std::u16string securityCardAnswer;         // what they contain
    std::vector<uint32_t> ban;                 // its minutes (0: for good) and its reason; empty: none

    std::optional<Id128> idBeforeRename = {};  // empty: never renamed since the servers started

    Id128 Id() const;  // stays the same under a new name
    void Rename(const std::u16string& newName);
    Character* Find(std::u16string_view character);  // also by a former name
    const Character* Find(std::u16string_view character) const { return const_cast<Account*>(this)->Find(character); }
};

class Accounts {
public:
    explicit Accounts(const std::u16string& path);

    Account* Find(std::u16string_view name);  // in lower case, as clients send it
    Account* Find(const Id128& id);
    Account* OwnerOf(std::u16string_view character);  // also by a former name
    bool HasCharacter(std::u16string_view name) { return OwnerOf(name); }
    void Save() const;

private:
    std::u16string m_path;
    std::vector<Account> m_accounts;
};

Digest MakePasswordDigest(std::u16string_view account, std::u16string_view password);
