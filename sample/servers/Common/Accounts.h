// The accounts of the stand-in login server and their characters, in a text file that people write too:
//
//     [Account ana@example.com]
//     password = open sesame
//     characters = Ana Lys, Bero Lys
//     friends = Dora Lys                 ; optional, as all that follows
//     licence = 16                       ; that was accepted last; without it, the latest
//     unconfirmed = 1                    ; the player hasn't confirmed the address
//     card = 0, 40, 80                   ; fields of a security card that are asked for,
//     cardAnswer = 123                   ; and what it has there
//     closed = 90, 12                    ; for so many minutes, and why; 0: for good
//     expires = 1                        ; once in the game, the player has to log in again
//     renames = 1                        ; that the player has paid for
//
//     [Character Ana Lys]
//     map = 1
//     looks = 0x1234
//     level = 20                         ; until it has been played
//     pending = 107                      ; it has to be renamed first
//
// What players change is written back. Without a file it is forgotten when the servers end.
#pragma once

#include <optional>

#include "Engine/Archive/Profile.h"
#include "sample/servers/Common/ClientMessage.h"

using Digest = std::array<uint8_t, 20>;

bool IsSameName(std::u16string_view one, std::u16string_view other);  // players needn't hit the capitals

struct Character {
    std::u16string name;
    uint32_t map = 0;
    uint32_t looks = 0;
    uint32_t pending = 0;                    // 107: it needs another name
    uint32_t level = 0;                      // to begin with
    std::vector<uint8_t> summary;            // as the game has last sent it; empty: not yet
    std::vector<uint8_t> preferences;        // as the game has last sent them; empty: not yet
    std::vector<uint32_t> place;             // where it left a town, as Game/Travel.cpp writes it
    std::vector<std::u16string> belongings;  // as Game/Bags.cpp does; none: what everybody begins with
    std::vector<uint32_t> skills = {};       // on its bar; none: those of its profession
    uint32_t learnedSkills = 0;              // beside these; a bit each
    std::vector<uint32_t> ranks = {};        // of its attributes, by their numbers
    uint32_t experience = 0;                 // from fights, in this level
    uint32_t secondProfession = 0;           // 0: none
    uint32_t isForArena = 0;                 // made to fight other players alone
    uint32_t title = 0;                      // that it shows; 0: none
    uint32_t hiddenPieces = 0;               // of its looks, a bit each

    std::vector<std::u16string> formerNames = {};  // by which friends still know it
    std::optional<Id16> id = {};                   // of one that was renamed, for as long as the servers run

    Id16 Id() const;  // the same under every name
    void Rename(const std::u16string& newName);
    std::vector<uint8_t> Summary() const;  // what the game shows of it before it is played
};

struct Friend {
    std::u16string name;
    uint32_t kind;  // 1: a friend, 2: ignored
};

struct Account {
    std::u16string name;
    Digest password;  // a digest of it
    std::vector<Character> characters;
    std::vector<Friend> friends;
    std::vector<uint8_t> preferences;

    // What stands between the player and the game.
    uint32_t licence = 0;  // 0: the latest
    uint32_t isUnconfirmed = 0;
    uint32_t expires = 0;
    uint32_t renames = 0;
    std::vector<uint32_t> card;
    std::u16string cardAnswer;
    std::vector<uint32_t> closed;

    Id16 Id() const;
    Character* Find(std::u16string_view character);
    const Character* Find(std::u16string_view character) const { return const_cast<Account*>(this)->Find(character); }
};

class Accounts {
public:
    explicit Accounts(const std::u16string& path);

    Account* Find(std::u16string_view name);
    Account* Find(const Id16& id);
    Account* OwnerOf(std::u16string_view character);
    bool HasCharacter(std::u16string_view name) { return OwnerOf(name); }
    void Save() const;

private:
    std::u16string m_path;
    std::vector<Account> m_accounts;
};

Digest MakePasswordDigest(std::u16string_view account, std::u16string_view password);
