// The flags, pings and strokes with which the party communicates on the compass.
#pragma once

#include "Client/Agent/Agent.h"
#include "Ui/Game/Compass/Compass.h"
#include "Ui/Game/Compass/CompassMarker.h"
#include "Ui/Game/Compass/CompassStrokes.h"

// Flags, as the server last reported them. A request changes nothing until the server has answered.
AgentId CompassIntHeroAgent(uint32_t flag);  // 0: there is no such hero
bool CompassFlagIsAvailable(uint32_t flag);
bool CompassFlagIsPlaced(uint32_t flag);
void CompassFlagRequest(uint32_t flag, const AgLocation& place);
constexpr uint32_t kCompassAllFlags = kCompassNoFlag;
void CompassFlagClear(uint32_t flagOrAll);  // a flag, or kCompassAllFlags

class CompassCanvas {
public:
    static constexpr GrArgb kRed = 0xFFFF0000;

    explicit CompassCanvas(HFrame frame);

    void Ping(Vec2 place, GrArgb color = kRed);
    void PingAgent(AgentId agent);
    void Update(const CompassView& view, const CompassMarker& markers);
    void Paint(const FrPaint& paint) const;

    CompassStrokes strokes;

private:
    struct PingState {
        Vec2 place;
        AgentId agent;  // the ping follows it; 0: none
        GrArgb color;
        float age = 0;
    };
    struct Flag {
        AgLocation place = kAgNowhere;
        bool isOnMarker = false;
    };
    void AddPing(const PingState& ping);
    void UpdatePings(const CompassView& view, float seconds);
    void UpdateFlags(const CompassView& view, const CompassMarker& markers);

    HFrame m_frame;
    CompassMesh m_lines, m_pingRings, m_pingDots, m_flagMesh;
    std::vector<PingState> m_pings;
    std::array<Flag, kCompassFlags> m_flags;
    uint32_t m_lastUpdateMs;
};
