// Where everybody is, and where they go. Players keep to the map's ways, and characters of scenes walk in straight
// lines. The clients keep everybody apart.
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

    // Whether the message makes the player give up what they are doing.
    static bool EndsCurrentAction(const ClientMessage& message);

    // The player's movements.
    void Halt();
    void HaltSoon();  // stops a little further on, because the client is ahead
    void Approach(uint32_t agent);
    bool StepAside();  // makes way if a friend stands in the same place; otherwise returns false
    void PutAt(Place place);
    bool IsOnItsWay() const;
    // Whether the player has passed this place on the current leg of the way, even if that was between two ticks.
    bool HasComeBy(float x, float y, float radius) const;

    // `agent` is the player, or was shown with the functions below.
    void Halt(uint32_t agent);
    // Finds other players, too. Returns nothing if there is no such agent.
    std::optional<Place> PlaceOf(uint32_t agent) const;
    void RecordFacing(uint32_t agent, uint32_t other);  // the clients have turned the agent to the other by themselves
    Place FreePlaceAt(Place place, uint32_t agent) const;  // `place`, or one beside it if somebody is there

    // Agents as this player's client sees them: characters and things of scenes, foes, and items. Low numbers are for
    // players. Friends can get as near to each other as twice the smaller `room`, but a friend who walks up to another
    // stops further away.
    static constexpr float kRoomAmongFriends = 10;
    void ShowCharacter(uint32_t agent, uint32_t npc, Place place, uint32_t side, float room = kRoomAmongFriends);
    void ShowPlayer(uint32_t number, Place place);
    void ShowGadget(uint32_t agent, uint32_t type, Place place);
    void ShowItem(uint32_t agent, uint32_t item, Place place);
    void RemoveFromView(uint32_t agent);
    void Walk(uint32_t agent, Place goal);
    bool IsOnItsWay(uint32_t agent) const;
    void MakeListen(uint32_t agent, Place speaker);  // stops the agent, and turns it to the speaker
    void GoOnAfterListening(uint32_t agent);         // lets the agent go on, or do what it was told meanwhile
    // Sends the agent to the first corner of the way. At the end of the way, it stops `gap` before the goal.
    void WalkTowards(uint32_t agent, Place goal, float speed, float gap);
    // Copies the agent's place and way from another player, so that both see it in the same place.
    void CopyAgentFrom(const Moving& other, uint32_t agent);

private:
    struct Leg {
        Place from, goal;
        float speed = 0;  // 0: the agent is at the goal already
        uint32_t startMs = 0;
        float turnSpeed = 0;                     // radians per second to the left, while standing
        std::optional<Place> behindTarget = {};  // where the way would end if nobody stood there

        Place Reached(uint32_t inMs = 0) const;  // where the agent is now, or will be in `inMs`
        bool IsOver() const { return Distance(Reached(), goal) == 0; }
        void Begin(Place newGoal, float newSpeed, uint32_t facingMode);
    };
    struct Agent : Leg {
        bool isSolid = true;
        std::optional<Place> plan = {};  // where a listening agent will go or look afterwards
    };

    // Throws an exception that names the agent if it wasn't shown with the functions above: a scene may have a wrong
    // number.
    const Agent& GetAgent(uint32_t agent) const;
    Agent& GetAgent(uint32_t agent) { return const_cast<Agent&>(std::as_const(*this).GetAgent(agent)); }
    void TellAll(std::initializer_list<Bytes> messages) const;
    void SendWay(uint32_t agent) const;
    void Look(uint32_t agent, float heading);  // unlike RecordFacing, also turns the agent in the client
    void Go(Ways::Corners way, uint32_t facingMode, uint32_t target = 0, std::optional<float> keyDirection = {});
    void GoToNextCorner();
    bool IsGoingSomewhere() const;                  // false if the player is only coming to rest
    void TurnTo(float heading, float speedFactor);  // 1: as fast as players can turn
    void StopTurning();
    bool FollowFurther();
    Bytes Style() const;  // the message that says how fast the player moves, and which way they look
    const Ways& GetWays() const { return Ways::Of(m_world, m_player.map); }

    Leg m_leg;
    Ways::Corners m_corners;  // the rest of the way, after this leg
    uint32_t m_target = 0;    // the agent at the end of the way; 0: none
    uint32_t m_followed = 0;  // the agent that the player follows wherever it goes; 0: none
    Place m_sought = {};      // where the agent was when the player set out for it
    float m_speedFactor = 1;
    // The direction in which the player steers with the keys. Empty while the mouse steers.
    std::optional<float> m_keyDirection;
    uint32_t m_facingMode = 1;  // kFacesForward in Moving.cpp
    std::map<uint32_t, Agent> m_agents;
};
