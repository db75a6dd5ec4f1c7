// Where everybody is. Players keep to the map's ways, those of scenes walk in straight lines, and the clients keep them
// all apart.
#pragma once

#include "sample/servers/Game/Ways.h"

class Moving : public GameService {
public:
    using GameService::GameService;
    void OnConnect() override;
    void OnEnter() override;
    void ShowTo(Player& viewer) const override;
    void OnMessage(const ClientMessage& message) override;
    void OnTick(uint32_t ms) override;

    static bool IsNewPlan(const ClientMessage& message);  // the player gives up what it was about to do

    // The player.
    void Halt();
    void ComeToRest();  // the same a moment later, for who may want to run on
    void Approach(uint32_t agent);
    bool StepAside();  // from a friend who stands in the same place; false: there is none
    void PutAt(Place place);
    bool IsOnItsWay() const;
    bool HasComeBy(float x, float y, float radius) const;  // on this leg of the way, however long ago the last tick was

    // The player, or one of the agents below.
    void Halt(uint32_t agent);
    std::optional<Place> PlaceOf(uint32_t agent) const;  // other players too
    void Face(uint32_t agent, uint32_t other);
    Place FreePlaceAt(Place place, uint32_t agent) const;  // or beside whoever stands there

    // Agents that only this player sees: those of scenes, and foes. Players have the low numbers.
    // Friends pass each other at twice the smaller `room`. Who goes to somebody stops further away.
    static constexpr float kRoomAmongFriends = 10;
    void AddCharacter(uint32_t agent, uint32_t npc, Place place, uint32_t side, float room = kRoomAmongFriends);
    void AddPlayer(uint32_t number, Place place);
    void AddGadget(uint32_t agent, uint32_t type, Place place);
    void AddItem(uint32_t agent, uint32_t item, Place place);
    void Remove(uint32_t agent);
    void Walk(uint32_t agent, Place goal);
    bool IsOnItsWay(uint32_t agent) const;
    void Listen(uint32_t agent, Place speaker);  // it stands and looks there
    void StopListening(uint32_t agent);          // and goes on with what it did, or was told to do meanwhile
    void Chase(uint32_t agent, Place goal, float speed, float gap);  // as far as the first corner of the way
    void WalkAs(const Moving& other, uint32_t agent);                // that both see

private:
    struct Leg {
        Place from, goal;
        float speed = 0;
        uint32_t startMs = 0;
        float turnSpeed = 0;                     // to the left, while it stands
        std::optional<Place> behindTarget = {};  // where the way would have ended without somebody there

        Place Reached(uint32_t inMs = 0) const;
        bool IsOver() const { return Distance(Reached(), goal) == 0; }
        void Begin(Place newGoal, float newSpeed, uint32_t facingMode);
    };
    struct Agent : Leg {
        bool isSolid = true;
        std::optional<Place> plan = {};  // while it listens: where it goes afterwards, or looks
    };

    void TellAll(std::initializer_list<Bytes> messages) const;
    void TellWay(uint32_t agent) const;
    void Look(uint32_t agent, float heading);
    void Go(Ways::Corners way, uint32_t facingMode, uint32_t target = 0, std::optional<float> pressed = {});
    void GoOn();
    void TurnTo(float heading, float rate);
    bool KeepFollowing();
    Bytes Style() const;  // of the way: how fast, and where the player looks
    const Ways& GetWays() const { return Ways::Of(m_world, m_player.map); }

    Leg m_leg;
    Ways::Corners m_corners;  // after this leg
    uint32_t m_target = 0;    // the agent at their end
    uint32_t m_followed = 0;  // wherever it goes
    Place m_sought = {};      // where the agent was when the player last set out for one
    float m_speedFactor = 1;
    std::optional<float> m_pressed;  // the direction of the keys
    uint32_t m_facingMode = 1;
    std::map<uint32_t, Agent> m_agents;
};
