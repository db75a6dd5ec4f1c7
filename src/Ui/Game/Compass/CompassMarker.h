// What stands on the compass at its place in the world: the server's markers, agents, and the goal of the quest.
#pragma once

#include <map>

#include "Client/Char/ChCliProgress.h"
#include "Ui/Game/Compass/CompassView.h"

class CompassMarker {
public:
    explicit CompassMarker(HFrame frame);

    void Refresh(uint32_t id);
    void RefreshAll();
    void Update(const CompassView& view);
    void Paint(const FrBuildContent& build) const;

    // Null: there is none. Points are those of the frame.
    const MapMarker* FindAtPoint(const CompassView& view, Vec2 point) const;
    const MapMarker* FindInWorld(Vec2 place) const;
    bool SetHovered(uint32_t id) { return std::exchange(m_hovered, id) != id; }  // true: it is another

    static uint32_t GetAlpha(float distance);  // on the disc

private:
    struct Entry {
        bool isVisible;
        uint32_t slot;
    };
    struct Page {  // of 4 x 4 icons, which are drawn together
        Owned<HGrTexture> texture;
        CompassMesh mesh;
    };
    void SetIcon(uint32_t slot, const MapMarker& marker);
    template <class Distance>
    const MapMarker* FindNearest(Distance distance) const;

    HFrame m_frame;
    std::map<uint32_t, Entry> m_entries;  // they keep their slots for good
    std::vector<Page> m_pages;
    uint32_t m_hovered = 0;
};

class CompassTarget {
public:
    explicit CompassTarget(HFrame frame);

    void SetQuest(const ChCliQuestMarker& quest);  // with a burst
    void ClearQuest();
    uint32_t GetQuest() const { return m_quest; }

    void Update(const CompassView& view, float seconds);
    void Paint(const FrBuildContent& build) const;

private:
    void AddAgents(const CompassView& view);
    void AddQuest(const CompassView& view, Vec2 goal);

    HFrame m_frame;
    CompassMesh m_dots, m_ring, m_questMark;
    uint32_t m_quest = 0;
    std::optional<Vec2> m_goal;
    std::vector<AgentId> m_agents;  // of one kind, while they are drawn
    float m_spin = 0;
};
