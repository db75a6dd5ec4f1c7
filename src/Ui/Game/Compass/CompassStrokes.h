// The lines that players draw on the compass for each other. Each point fades separately, so a stroke disappears from
// its beginning to its end.
#pragma once

#include <deque>
#include <map>

#include "Client/Char/ChCliProgress.h"
#include "Ui/Game/Compass/CompassView.h"

Vec2 CompassGridToWorld(ChCliCompassPoint point);

// Places are in world coordinates. A stroke with a single point is a click, for which the caller shows a ping instead.
class CompassStrokes {
public:
    using Send = std::function<void(uint32_t stroke, std::span<const ChCliCompassPoint> points)>;
    explicit CompassStrokes(Send send) : m_send(std::move(send)) {}

    // The stroke that the player draws.
    void Begin(Vec2 place, uint32_t nowMs);
    void Extend(Vec2 place, uint32_t nowMs);
    bool Finish(Vec2 place);  // true: it was a click

    // The strokes of the other players. They arrive in pieces, so a single point isn't a click if it continues a
    // stroke.
    bool IsRemoteClick(const ChCliCompassStroke& drawn) const;
    void AddRemote(const ChCliCompassStroke& drawn);
    void SetRoute(std::span<const ChCliCompassPoint> points);  // replaces the route that the game draws

    void Update(uint32_t elapsedMs);
    void Draw(const CompassView& view, CompassMesh& mesh) const;
    size_t Count() const { return m_strokes.size(); }

private:
    static constexpr uint32_t kOwn = 0, kGame = 0xFFFFFFFF;  // owners that aren't players' numbers
    static constexpr uint32_t kPointMs = 25, kSendMs = 250;

    struct Key {
        uint32_t owner, id;
        auto operator<=>(const Key&) const = default;
    };
    struct Point {
        Vec2 place;
        uint32_t ageMs = 0;
        uint32_t delayMs = 0;  // other players' points appear one after another, as they were drawn
    };
    using Strokes = std::map<Key, std::deque<Point>>;
    Strokes::iterator Erase(Strokes::iterator stroke);
    void SendOutgoing();

    Send m_send;
    Strokes m_strokes;
    // An id is used again as late as possible. By then the old stroke has faded for the other players, too.
    std::deque<uint32_t> m_freeIds = {7, 6, 5, 4, 3, 2, 1, 0};
    uint32_t m_nextId = 8;

    uint32_t m_ownStrokeId = 0;
    bool m_isDrawing = false;
    uint32_t m_lastPointMs = 0;
    std::vector<ChCliCompassPoint> m_outgoing;
    uint32_t m_untilSendMs = kSendMs;
};

constexpr float kCompassDrawingRadius = 0.375f;  // keeps strokes and pings inside the bezel
