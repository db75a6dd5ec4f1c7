// Tracks keep the two views of an agent together. A track records each change of the agent's motion in the server view,
// and the twin in the client view follows the track on its own clock. Under local control, the track records the client
// view instead, and each change in the server view is checked against the track.
#pragma once

#include <vector>

#include "Client/Agent/AgAgent.h"

struct AgWorld;

class AgTracks {
public:
    explicit AgTracks(AgWorld& world) : m_world(world) {}

    void Add(AgentId id);
    void Forget(AgentId id);

    // Also true after ReleaseControl: the server doesn't turn an agent that the player has controlled.
    bool IsOrWasControlled(AgentId id) const { return m_tracks[id].isLocal || id == m_ownId; }
    void TakeControl(AgentId id);
    void ReleaseControl(AgentId id);

    // Records a change of the agent's motion. If the server contradicts a local prediction, all agents are moved to
    // where the server has them.
    void RecordOrReconcile(const AgAgent& agent, const AgView& view);
    void MoveAgentsAlongTracks();  // call this before the client view's clock advances
    void MoveAllToServer();

private:
    struct Mark {
        AgLocation location;
        uint32_t time;
    };
    struct Node : Mark {
        Vec2 velocity;
        float speed;
        AgMoveStyle style;

        AgLocation At(uint32_t when, const Mark& next) const;
    };
    // Where a follower should be now, and where it should go next.
    struct Course {
        AgLocation expected;
        AgLocation destination = kAgNowhere;
        AgMoveStyle style = {};
        Vec2 velocity = {};
    };
    struct Track {
        bool isLocal = false;
        std::vector<Node> nodes;  // oldest first
        Mark end = {};            // the end of the newest node's leg

        void Record(const AgAgent& agent);
        Course AdvanceToFollower(uint32_t now, Vec2 follower, bool isFollowerStanding);
        bool DropUntilNear(const AgLocation& point);
    };
    void MoveAlong(Track& track, AgAgent& agent);
    // Returns false if the server contradicts the track. Drops the nodes that the server's agent has passed.
    bool ConfirmPrediction(Track& track, const AgAgent& serverAgent) const;

    AgWorld& m_world;
    std::vector<Track> m_tracks;  // by agent
    AgentId m_ownId = 0;          // the agent that was last under local control
};
