#include "Ui/Game/Compass/CompassCanvas.h"

#include "Base/rtl/Time.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Engine/Archive/File.h"
#include "Engine/Frame/FrContent.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Kit/UiSound.h"
#include "View/Agent/AvApi.h"

namespace {

// Returns the hero of a flag, or null. Flag 1 belongs to the first hero.
const HeroEntry* FindHero(uint32_t flag) {
    uint32_t cursor = 0;
    for (uint32_t i = 1; const HeroEntry* hero = ChCliHeroEnumNext(cursor); ++i)
        if (i == flag) return hero;
    return nullptr;
}

AgLocation GetFlag(uint32_t flag) {
    const HeroEntry* hero = FindHero(flag);
    const AgLocation place = flag == kCompassPartyFlag ? ChCliGetPartyFlag() : hero ? hero->flag : kAgNowhere;
    return CompassIsFinite(place.Place()) ? place : kAgNowhere;
}

}  // namespace

AgentId CompassIntHeroAgent(uint32_t flag) { return FindHero(flag) ? FindHero(flag)->agent : 0; }

bool CompassFlagIsAvailable(uint32_t flag) {
    if (MsCliGetInstanceType() == kInstanceTown) return false;
    if (flag != kCompassPartyFlag) return FindHero(flag);
    const PartyClient::Party& own = PyCliGetPartyOrBlank(kPartyOwn);
    return ChCliHeroCount() || (PyCliIsLeader() && !(own.henchmen.empty() && own.heroes.empty()));
}

bool CompassFlagIsPlaced(uint32_t flag) { return flag < kCompassFlags && AgIsSomewhere(GetFlag(flag)); }

void CompassFlagRequest(uint32_t flag, const AgLocation& place) {
    if (flag == kCompassPartyFlag)
        ChCliPartyMoveFlag(place);
    else if (flag < kCompassFlags && FindHero(flag))
        ChCliHeroMoveFlag(CompassIntHeroAgent(flag), place);
}

void CompassFlagClear(uint32_t flagOrAll) {
    for (uint32_t flag = 0; flag < kCompassFlags; ++flag)
        if ((flagOrAll == flag || flagOrAll == kCompassAllFlags) && CompassFlagIsPlaced(flag))
            CompassFlagRequest(flag, kAgNowhere);
}

CompassCanvas::CompassCanvas(HFrame frame)
    : strokes(ChCliDrawOnCompass),
      m_frame(frame),
      m_lines(kArtCompassLine, kGrBlendAddByAlpha, kGrSortLastOpaque + 1),  // above the map, below all icons
      m_pingRings(kArtCompassPingRing, kGrBlendAddByAlpha),
      m_pingDots(kArtCompassPingDot, kGrBlendAddByAlpha),
      m_flagMesh(kArtCompassFlags, kGrBlendByAlpha, kGrSortLate),
      m_lastUpdateMs(TimeGetMs()) {}

void CompassCanvas::Ping(Vec2 place, GrArgb color) { AddPing({place, 0, color}); }
void CompassCanvas::PingAgent(AgentId agent) { AddPing({{}, agent, kRed}); }

void CompassCanvas::AddPing(const PingState& ping) {
    constexpr size_t kMostPings = 8;
    if (m_pings.size() == kMostPings) return;
    m_pings.push_back(ping);
    if (FrameIsShown(m_frame)) UiPlaySound(FileIdToName(kSoundPing));
}

void CompassCanvas::Update(const CompassView& view, const CompassMarker& markers) {
    const uint32_t now = TimeGetMs(), elapsedMs = now - m_lastUpdateMs;
    m_lastUpdateMs = now;
    UpdatePings(view, float(elapsedMs) / 1000);
    UpdateFlags(view, markers);
    strokes.Update(elapsedMs);
    strokes.Draw(view, m_lines);
    for (CompassMesh* mesh : {&m_lines, &m_pingRings, &m_pingDots, &m_flagMesh}) mesh->Flush();
}

// A ping sends out a ring every second, the first one wider than the others. Rings around agents are half as wide. A
// ring is a texture on the whole disc, so it ends at the rim.
void CompassCanvas::UpdatePings(const CompassView& view, float seconds) {
    constexpr float kLifeSeconds = 3, kDotSize = 19.2f;
    for (PingState& ping : m_pings) ping.age += seconds;
    std::erase_if(m_pings, [](const PingState& ping) {
        return ping.age > kLifeSeconds || (ping.agent && !AvAgentIsValid(ping.agent));
    });
    for (PingState& ping : m_pings) {
        if (ping.agent) ping.place = {AvGetAgentPosition(ping.agent).x, AvGetAgentPosition(ping.agent).y};
        const float phase = std::fmod(ping.age, 1.0f);
        const GrArgb fading = CompassFade(ping.color, 1 - phase * phase);
        constexpr float kLeastSpread = 0.001f;  // the ring's texture is scaled by 1 / spread
        const float spread = std::max(phase * (ping.age > 1 ? 0.4f : 1), kLeastSpread);
        const float diameter = 2 * kCompassRadius * spread / (ping.agent ? 2 : 1);
        const Vec2 middle = view.WorldToDisc(ping.place);
        m_pingRings.AddDisc(view, fading, [&](Vec2 disc) {
            return (disc - middle) * (1 / diameter) + Vec2{0.5f, 0.5f};
        });
        m_pingDots.Add({view.WorldToFrame(ping.place, kCompassDrawingRadius), kDotSize,
                        ping.age > kLifeSeconds - 1 ? fading : ping.color});
    }
}

// Looks up the flags in each update, because a hero's number changes when another hero joins or leaves. Also places and
// removes the flags in the world. While a cinematic hides the agents, no new flags appear in the world.
void CompassCanvas::UpdateFlags(const CompassView& view, const CompassMarker& markers) {
    for (uint32_t i = 0; i < kCompassFlags; ++i) {
        Flag& flag = m_flags[i];
        const AgLocation place = GetFlag(i);
        const bool isPlaced = AgIsSomewhere(place);
        if (place != flag.place && (AvAgentsShown() || !isPlaced)) {
            flag = {place, isPlaced && markers.FindInWorld(place.Place())};
            if (isPlaced) {
                AvFlagPlace(i, place);
                UiPlaySound(FileIdToName(kSoundFlag), true);  // only once for several flags
            } else {
                AvFlagRemove(i);
            }
            FrameContentClear(m_frame);  // repaints the buttons
        }
        // The texture has a column for each flag. The lower row is for flags on markers.
        const float u = float(i) / kCompassFlags, v = flag.isOnMarker ? 0.5f : 0;
        if (AgIsSomewhere(flag.place))
            m_flagMesh.Add({view.WorldToFrame(flag.place.Place()),
                            view.size * kCompassIconSize,
                            kCompassWhite,
                            {u, v, u + 0.25f, v + 0.5f}});
    }
}

void CompassCanvas::Paint(const FrPaint& paint) const {
    m_lines.Paint(m_frame, paint, kFrLayerFill);
    for (const CompassMesh* mesh : {&m_pingRings, &m_pingDots, &m_flagMesh})
        mesh->Paint(m_frame, paint, kCompassLayerSigns);
}
