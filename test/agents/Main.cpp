// AgentViewer: the agent world from above, on an open plane. Rings show where the server has the agents, dots where the
// player would see them. The server is 200 ms away. A click sends the player's agent, the green one, to that place. The
// space bar holds the server's ticks back for four seconds.
//
//     AgentViewer [PICTURE.ppm]     with a name: no window, but five seconds' traces in a picture
#include <cmath>
#include <deque>
#include <fstream>
#include <random>

#include "Client/Agent/AgWorld.h"
#include "Client/Char/ChCliRequests.h"
#include "Host/HostWindow.h"
#include "sample/servers/Common/GameMessages.h"
#include "test/Client/InMap.h"

namespace {

constexpr int32_t kSize = 800;
constexpr float kUnitsPerPixel = 2;
constexpr AgentId kFirstWalker = 10, kLastWalker = 21;
constexpr uint32_t kTickMs = 100, kLatencyMs = 200, kStallMs = 4000;
constexpr uint32_t kPaperColor = 0xFF1C2128, kServerColor = 0xFF8893A0, kOtherColor = 0xFFF0A040,
                   kOwnColor = 0xFF60D080;

class Stage : public InMap {
public:
    Stage() {
        for (AgentId id = kFirstWalker; id <= kLastWalker; ++id) AddNpc(id, {Anywhere(), Anywhere()}, id);
    }

    void Click(Vec2 point) {
        ChCliMoveToPoint({point.x, point.y});
        m_wanted = point;
    }
    void Stall() { m_stallEnd = m_now + kStallMs; }

    void Step(uint32_t ms) {
        for (m_now += ms; m_serverNow + kTickMs <= m_now; m_serverNow += kTickMs) m_underway.push_back(NextBatch());
        for (; m_underway.size() > kLatencyMs / kTickMs && m_now >= m_stallEnd; m_underway.pop_front())
            Tell(m_underway.front());
        AgWorldAdvance(ms);
        Sent();
    }

private:
    float Anywhere() { return std::uniform_real_distribution(-700.f, 700.f)(m_random); }

    Bytes NextBatch() {
        Bytes batch = Message(GameMessages::kTick, {kTickMs});
        if (auto point = std::exchange(m_wanted, {}))
            batch.Add(Message(GameMessages::kAgentMoves, {InMap::kOwn, point->x, point->y}));
        const AgentId id = kFirstWalker + m_serverNow / kTickMs % (kLastWalker - kFirstWalker + 1);
        if (!AgGetWorld().server[id].IsMoving())
            batch.Add(Message(GameMessages::kAgentMoves, {id, Anywhere(), Anywhere()}));
        return batch;
    }

    std::mt19937 m_random;
    uint32_t m_now = 0, m_serverNow = 0, m_stallEnd = 0;
    std::deque<Bytes> m_underway;  // messages that the player will get later
    std::optional<Vec2> m_wanted;
};

void DrawRing(const HostSurface& surface, Vec2 center, float inner, float outer, uint32_t color) {
    const Vec2 at = center * (1 / kUnitsPerPixel) + Vec2{kSize / 2, kSize / 2};
    for (int32_t y = int32_t(at.y - outer); y <= int32_t(at.y + outer); ++y)
        for (int32_t x = int32_t(at.x - outer); x <= int32_t(at.x + outer); ++x)
            if (float away = std::hypot(float(x) - at.x, float(y) - at.y); away >= inner && away <= outer)
                HostBlendRect(surface, {x, y, 1, 1}, color);
}

void Draw(const HostSurface& surface, bool onlyTraces) {
    for (const AgView* view : {&AgGetWorld().server, &AgGetWorld().client}) {
        for (const auto& agent : view->agents) {
            if (!agent) continue;
            const uint32_t color = !view->isClient                    ? kServerColor
                                   : agent->State().id == InMap::kOwn ? kOwnColor
                                                                      : kOtherColor;
            const Vec2 place = agent->Position().Place();
            if (onlyTraces) {
                DrawRing(surface, place, 0, 1, color);
                continue;
            }
            if (view->isClient)
                DrawRing(surface, place, 0, 8, color);
            else
                DrawRing(surface, place, 10, 11.5f, color);
            DrawRing(surface, place + agent->FacingAt(agent->Now()) * 30, 0, 2.5f, color);
        }
    }
}

int WritePicture(Stage& stage, const char* name) {
    std::vector<uint32_t> pixels(kSize * kSize, kPaperColor);
    stage.Click({600, 300});
    constexpr int kFrames = 250;
    for (int frame = 1; frame <= kFrames; ++frame) {
        stage.Step(20);
        const bool onlyTraces = frame < kFrames;
        Draw({pixels.data(), kSize, kSize, kSize}, onlyTraces);
    }
    std::ofstream file(name, std::ios::binary);
    file << "P6 " << kSize << ' ' << kSize << " 255\n";
    for (uint32_t pixel : pixels) file << char(pixel >> 16) << char(pixel >> 8) << char(pixel);
    return file ? 0 : 1;
}

}  // namespace

int main(int count, char** arguments) {
    Stage stage;
    if (count > 1) return WritePicture(stage, arguments[1]);
    HostWindow* window = HostWindowCreate("Agents", {kHostCentered, kHostCentered, kSize, kSize}, 0);
    if (!window) return 1;
    for (uint32_t last = ExeTimeMs();; HostInputWait(10)) {
        for (HostInput input; HostInputNext(input);) {
            if (input.kind == HostInputKind::kClose) return HostWindowClose(window), 0;
            if (input.kind == HostInputKind::kCharacter && input.value == ' ') stage.Stall();
            if (input.kind == HostInputKind::kMouseDown)
                stage.Click(Vec2{float(input.x - kSize / 2), float(input.y - kSize / 2)} * kUnitsPerPixel);
        }
        const uint32_t now = ExeTimeMs();
        stage.Step(now - std::exchange(last, now));
        const HostSurface surface = HostWindowGetSurface(window);
        HostBlendRect(surface, {0, 0, surface.width, surface.height}, kPaperColor);
        Draw(surface, false);
        HostWindowPresent(window);
    }
}
