// What a player's character can do: professions, attributes, the skill bar and its recharge, and experience. What a
// skill does is in FightSkills.cpp. "/learn 9" teaches skill 9. "/learn all" teaches all skills, and fills the bar.
// "/reward" gives the reward for a mission.
#pragma once

#include "sample/servers/Common/Outfit.h"
#include "sample/servers/Common/World.h"

class Skills : public GameService {
public:
    using GameService::GameService;
    void OnEnter() override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;
    bool OnCommand(std::u16string_view line) override;

    // Every use of a skill ends with Recharge or Refuse. If the same skill is on the bar several times, `copy` says
    // which one is meant, counting from 0.
    void Recharge(uint32_t skill, uint32_t copy, uint32_t seconds);
    void Refuse(uint32_t skill, uint32_t copy);
    bool IsRecharging(uint32_t skill, uint32_t copy) const;
    const std::vector<uint32_t>& Bar() const { return m_bar; }
    uint32_t Rank(uint32_t attribute) const;  // 0 if there is no such attribute
    void GainExperience(uint32_t amount);

private:
    struct Recharging {
        uint32_t skill, copy;
        int32_t msLeft;
    };
    uint32_t FirstProfession() const { return ProfessionOfLooks(m_player.character.looks); }
    void TellProfessions() const;
    void TellSkills() const;
    void TellBar() const;
    void SaveBar() const;  // with the character
    void ChooseSecond(uint32_t profession);
    uint32_t AllPoints() const;  // attribute points, including those that are spent
    uint32_t PointsLeft() const;
    void TellRank(uint32_t attribute) const;
    void ChangeRank(uint32_t requestId, uint32_t attribute, bool raises);  // raises or lowers the rank by 1
    void ChangeBar(const ClientMessage& message);
    void Learn(uint32_t skill);
    void LearnAllAndFillBar();
    void PlaceLearned(uint32_t slot);

    std::vector<uint32_t> m_bar;
    uint32_t m_skillToPlace = 0;  // the skill that waits for a slot on the bar; 0: none
    std::vector<Recharging> m_recharges;
};
