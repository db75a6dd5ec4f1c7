// Icons that mark places in the world on the compass: the server's markers, agents, and the quest's goal.
#pragma once

#include <map>

#include "Base/rtl/Assign.h"
#include "Client/Char/ChCliProgress.h"
#include "Ui/Game/Compass/CompassView.h"

// The icons of all the server's markers.
class CompassMarker {
public:
    explicit CompassMarker(HFrame frame);

    void RefreshMarker(uint32_t markerId);
    void RefreshAllVisibility();
    void Update(const CompassView& view);
    void Paint(const FrPaint& paint) const;

    // These return the nearest visible marker, or null. `point` is in the frame's coordinates.
    const MapMarker* FindAtPoint(const CompassView& view, Vec2 point) const;
    const MapMarker* FindInWorld(Vec2 place) const;
    bool SetHovered(uint32_t markerId) { return Assign(m_hovered, markerId); }  // true: it has changed

    static uint32_t GetAlpha(float distanceFromMiddle);  // on the disc; 255: opaque

private:
    struct Entry {
        bool isVisible;
        uint32_t slot;
    };
    struct IconSheet {  // a texture of 4 x 4 icons, which are drawn together
        Owned<HGrTexture> texture;
        CompassMesh mesh;
    };
    void CopyIconToSheet(uint32_t slot, const MapMarker& marker);
    template <class Distance>
    const MapMarker* FindNearest(Distance distance) const;

    HFrame m_frame;
    std::map<uint32_t, Entry> m_entries;  // by the marker's id; an entry never changes its slot
    std::vector<IconSheet> m_iconSheets;
    uint32_t m_hovered = 0;  // the id of the marker under the mouse; 0: none
};

// The dots of all agents, with a ring around the player's target, and the mark of the current quest's goal.
class CompassTarget {
public:
    explicit CompassTarget(HFrame frame);

    void SetQuest(const ChCliQuestMarker& quest);  // also shows a burst of light
    void ClearQuest();
    uint32_t GetQuest() const { return m_quest; }  // 0: none

    void Update(const CompassView& view, float seconds);
    void Paint(const FrPaint& paint) const;

private:
    void AddAgentDots(const CompassView& view);
    void AddQuestMark(const CompassView& view, Vec2 goal);

    HFrame m_frame;
    CompassMesh m_dots, m_ring, m_questMark;
    uint32_t m_quest = 0;
    std::optional<Vec2> m_goal;
    std::vector<AgentId> m_agents;  // AddAgentDots fills this with one group of agents at a time
    float m_spin = 0;
};
