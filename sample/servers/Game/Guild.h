// The guild. Every player leads a copy of the same one, which lasts until the servers end.
#pragma once

#include "sample/servers/Common/World.h"

class Guild : public GameService {
public:
    using GameService::GameService;
    static constexpr std::u16string_view kTag = u"LK";

    void OnEnter() override;
    void OnMessage(const ClientMessage& message) override;

private:
    struct Copy {
        std::map<std::u16string, uint32_t> members;  // and their ranks; none: the player has left it
        std::vector<Bytes> told;                     // what the client has heard of it, and hears again in the next map
        Bytes announcement;
    };

    void Tell(const Bytes& news);
    void Finish() const;  // the client has heard all
    void Join();
    void Leave();
    void Return();
    void ShowCapeTo(Player& viewer) const;
    void Announce(const std::u16string& text, const std::u16string& author);
    void Invite(uint32_t guild, std::u16string_view name, std::u16string_view tag, uint32_t kind);
    void AddMember(const std::u16string& name, uint32_t rank, uint32_t minutesOffline);
    uint32_t AddInvited(const std::u16string& name, uint32_t kind);
    uint32_t SetRank(const std::u16string& name, uint32_t rank);
    uint32_t Remove(const std::u16string& name);
    uint32_t Serve(const ClientMessage& request);

    Copy* m_copy = nullptr;
};
