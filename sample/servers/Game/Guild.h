// The guild. Every player leads a copy of the same one, which lasts until the servers end.
#pragma once

#include <set>

#include "sample/servers/Common/World.h"

class Guild : public GameService {
public:
    using GameService::GameService;
    static constexpr std::u16string_view kTag = u"LK";

    void OnEnter() override;
    void ShowTo(Player& viewer) const override;
    void OnMessage(const ClientMessage& message) override;

private:
    struct Copy {
        std::map<std::u16string, uint32_t> members;  // and their ranks; none: the player has left it
        std::set<uint32_t> allies;
        std::vector<Bytes> told;  // what the client has heard of it, and hears again in the next map
        Bytes announcement;
    };
    using Copies = std::map<std::u16string, Copy>;  // by their owners

    void Tell(const Bytes& news);
    void OnChanged() const;  // the client has heard all, and others see the player's cape
    void Join();
    void Leave();
    void Return();
    void Meet(const std::u16string& player, bool isMember);
    void Announce(const std::u16string& text, const std::u16string& author);
    void AddMember(const std::u16string& name, uint32_t rank, uint32_t minutesOffline);
    void AddAlly(uint32_t guild, uint32_t kind);
    void RemoveAlly(uint32_t guild);

    // What requests do. They answer with a result, and 0 is success.
    uint32_t Pay(uint32_t price) const;
    uint32_t InviteGuild(std::u16string_view name);
    uint32_t InvitePlayer(std::u16string name, uint32_t kind);
    uint32_t SetRank(const std::u16string& name, uint32_t rank);
    uint32_t Remove(const std::u16string& name);
    uint32_t Serve(const ClientMessage& request);

    Copy* m_copy = nullptr;
};
