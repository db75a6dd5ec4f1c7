// The guild of all players, which lasts until the servers end. If it has no leader, the next player who arrives becomes
// its leader. Players who have left it can come back.
#pragma once

#include "sample/servers/Common/World.h"

class Guild : public GameService {
public:
    using GameService::GameService;
    static constexpr std::u16string_view kTag = u"LK";
    bool IsMember() const;
    // Removes deleted characters from the members. Call it before a character gets a name. Otherwise, the character
    // would also get the rank of a deleted one who had this name.
    static void ForgetDeletedCharacters(World& world);

    void OnEnter() override;
    void ShowTo(Player& viewer) const override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;

private:
    enum Rank : uint32_t { kNone, kInvited, kGuest, kMember, kOfficer, kLeader };
    enum Result : uint32_t;  // what the client is told about a request
    enum InvitationKind : uint32_t { kAsAlly, kAsGuest, kAsMember };
    struct Member {
        Rank rank;
        std::u16string inviter;
        uint32_t since, lastSeen;  // minutes since 2001
        uint32_t status;           // 0: offline
        bool isPlayer = false;     // false: an invented member, without an account
        Bytes Describe(std::u16string_view name) const;
        uint32_t MinutesOffline() const;
    };
    struct Invitation {
        uint32_t guild, kind;
        std::u16string inviter;
        Bytes Describe() const;
    };
    struct Ally {
        uint32_t role, since;
    };
    struct Records {
        Records();
        std::map<std::u16string, Member> members;                       // includes those who were invited or have left
        std::map<uint32_t, Ally> allies;                                // by guild; includes the players' own
        std::map<std::u16string, std::vector<Invitation>> invitations;  // by player
        std::optional<Bytes> announcement;  // what a player has announced; until then, the guild shows Dora Wren's
    };

    Records& GetRecords() const { return m_world.Shared<Records>(); }
    Rank RankOf(const std::u16string& name) const;
    // Finds players in any map. Returns null if the player isn't in the game.
    Player* FindPlayerInGame(const std::u16string& name) const;
    static void Tell(const World& world, const Bytes& news);  // sends the news to all members
    void Tell(const Bytes& news) const { Tell(m_world, news); }
    void DescribeGuild() const;  // to the player, who has to be a member
    void ShowToMap() const;
    bool HasLeader() const;
    void Join(const std::u16string& inviter) const;
    void Add(const std::u16string& name, Rank rank, const std::u16string& inviter) const;
    void RenameMember(const std::u16string& formerName, const std::u16string& name) const;
    void Invite(const std::u16string& name, const Invitation& invitation) const;
    // Takes an invitation back. Returns false if there was none.
    bool Withdraw(const std::u16string& name, uint32_t guild, uint32_t kind) const;

    // These functions carry out the player's requests.
    Result Pay(uint32_t price) const;  // from the player's own gold
    Result InviteGuild(std::u16string_view name);
    Result InvitePlayer(std::u16string name, uint32_t kind);
    Result AnswerInvitation(uint32_t guild, uint32_t kind, bool accepts);
    Result SetRank(const std::u16string& name, Rank rank);
    Result Remove(const std::u16string& name, Rank highest);  // fails if the member has a higher rank by now
    Result RemoveAlly(uint32_t guild);
    Result Leave();
    Result Serve(const ClientMessage& request);
};
