// The guild. Every player leads a copy of the same one, and what is changed lasts until the next map.
#pragma once

#include "sample/servers/Common/World.h"

class Guild : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
    void OnMessage(const ClientMessage& message) override;

private:
    void AddMember(const std::u16string& name, uint32_t rank, uint32_t minutesOffline);
    uint32_t SetRank(const std::u16string& name, uint32_t rank);
    uint32_t Remove(const std::u16string& name);
    uint32_t Serve(const ClientMessage& request);

    std::vector<std::u16string> m_members;
};

constexpr uint32_t kPlayersGuild = 1;
