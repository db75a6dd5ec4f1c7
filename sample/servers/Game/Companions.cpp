#include "sample/servers/Game/Companions.h"

#include <cmath>

#include "Engine/Services/MapParams.h"
#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Moving.h"
#include "sample/servers/Game/Party.h"
#include "sample/servers/Game/PlayerBasics.h"

namespace {

using namespace GameMessages;

constexpr uint32_t kFirstAgent = 600;  // above the numbers of players and of characters in scenes
constexpr uint32_t kFirstNpc = 52;     // after the foes (Fight.cpp)
constexpr uint32_t kHeroId = 1, kHeroLevel = 12, kHealerProfession = 3, kMend = 9;  // kMend: the hero's only skill
constexpr uint32_t kHeroModel = 1350061;
constexpr uint32_t kHoundModel = 1352001;  // that of the wolves (Fight.cpp)
constexpr std::u16string_view kHoundName = u"Biscuit";
constexpr int32_t kSwingMs = 1500;  // from one blow to the next
enum Behaviour : uint32_t { kFights, kGuards, kAvoids };

std::optional<Place> FlagIn(const ClientMessage& order, size_t field) {
    const auto [x, y] = order.Point(field);
    return MapIsInRange(Vec2{x, y}) ? std::optional(Place{x, y, order.Number(field + 1)}) : std::nullopt;
}

}  // namespace

uint32_t Companions::AgentOf(Kind kind) const { return kFirstAgent + 2 * m_player.number + kind; }
std::optional<Companions::Kind> Companions::KindOf(uint32_t agent) const {
    for (Kind kind : kKinds)
        if (AgentOf(kind) == agent) return kind;
    return {};
}
Place Companions::PlaceOf(Kind kind) const {
    const std::optional<Place> place = m_player.Get<Moving>().PlaceOf(AgentOf(kind));
    return place ? *place : Beside(kind, m_player.place.facing);
}

// The hero goes on the player's left and the hound on the right, so that nobody hides anybody else.
Place Companions::Beside(Kind kind, float facing) const {
    const float left = kind == kHero ? 80 : -80;
    const Ways::Corners way =
        Ways::Of(m_world, m_player.map).Trace(m_player.place, -left * std::sin(facing), left * std::cos(facing));
    Place place = way.empty() ? m_player.place : way.back();
    place.facing = facing;
    return m_player.Get<Moving>().FreePlaceAt(place, AgentOf(kind));
}

// Finds the last place before `goal` where the water doesn't cover the hound's back and nobody else stands.
Place Companions::ShallowPlaceForHound(Place goal) const {
    constexpr float kBackHeight = 15, kStep = 0.1f;  // kStep: as a part of the way
    const Ways& ways = Ways::Of(m_world, m_player.map);
    const Place from = PlaceOf(kHound);
    goal = m_player.Get<Moving>().FreePlaceAt(goal, AgentOf(kHound));
    for (float part = 0; part < 1; part += kStep) {
        const Place spot = {std::lerp(goal.x, from.x, part), std::lerp(goal.y, from.y, part), goal.plane, goal.facing};
        if (ways.DepthAt(spot) < kBackHeight) return spot;
    }
    return from;
}

// Finds the place from which the hound bites. The player stands in front of the foe, so the hound goes to the foe's
// nearer side.
Place Companions::FlankOf(Place foe) const {
    constexpr float kAside = 98;  // the clients let nobody come nearer than 96 to a foe
    const Place hound = PlaceOf(kHound);
    const float x = foe.x - m_player.place.x, y = foe.y - m_player.place.y;  // from the player to the foe
    const bool isOnTheLeft = x * (hound.y - foe.y) > y * (hound.x - foe.x);  // the hound, as the player sees it
    const float scale = (isOnTheLeft ? kAside : -kAside) / std::max(std::hypot(x, y), 1.0f);
    // (-y, x) points to the player's left.
    const Ways::Corners way = Ways::Of(m_world, m_player.map).Trace(foe, -y * scale, x * scale);
    return way.empty() ? foe : way.back();
}

std::optional<Place> Companions::FlagOf(Kind kind) const { return m_all[kind].flag ? m_all[kind].flag : m_partysFlag; }

void Companions::TellMap(uint32_t event, Kind kind, uint32_t other, uint32_t value) const {
    m_player.Get<Fight>().Tell(event, AgentOf(kind), other, value);
}

void Companions::OnLeave() {
    if (!std::exchange(m_areHere, false)) return;
    // The player's own client forgets everybody when it leaves the map.
    for (const Player* other : OthersInMap())
        for (Kind kind : kKinds) other->Get<Moving>().RemoveFromView(AgentOf(kind));
}

bool Companions::OnCommand(std::u16string_view line) {
    if (line != u"companions") return false;
    if (m_areHere || !m_player.HasAgent()) return true;
    m_player.ticket.companionBehaviours = {kGuards, kGuards};
    Arrive();
    return true;
}

void Companions::ShowTo(Player& viewer) const {
    if (!m_areHere) return;
    // A look has a byte each for the size in percent and the lightness.
    constexpr uint32_t kHeroLook = 100 << 24, kHoundLook = 70 << 24 | 20 << 16;
    constexpr uint32_t kHoundLevel = 5, kHeroName = 99740, kKindOfHound = 100011;
    // Players can walk through companions, who would otherwise block narrow places such as a pier.
    constexpr float kRoom = 0;
    const uint32_t hero = AgentOf(kHero), hound = AgentOf(kHound);
    const auto npc = [&](Kind kind, uint32_t model, uint32_t look) {
        return Message(kNpcDescribed).U32(kFirstNpc + kind).U32(model).U32(0).U32(look).U32(0).U32(0);
    };
    viewer.Tell(
        npc(kHero, kHeroModel, kHeroLook).U8(kHealerProfession).U8(kHeroLevel).CountedText(EncodeText(kHeroName)));
    viewer.Tell(npc(kHound, kHoundModel, kHoundLook).U8(0).U8(kHoundLevel).CountedText(EncodeText(kKindOfHound)));
    for (Kind kind : kKinds) {
        Moving& moving = viewer.Get<Moving>();
        moving.ShowCharacter(AgentOf(kind), kFirstNpc + kind, PlaceOf(kind), kPlayersSide, kRoom);
        moving.CopyAgentFrom(m_player.Get<Moving>(), AgentOf(kind));
        viewer.Tell(Message(kAttackTiming).U32(AgentOf(kind)).Float(kSwingMs / 1000.f).Float(1));
    }
    viewer.Tell(m_wand.Describe());
    viewer.Tell(Message(kWornItem).U32(hero).U32(kMainHand).U32(m_wand.id));
    viewer.Tell(Message(kAgentName).U32(hound).CountedText(EncodeWords(kHoundName)));
    viewer.Tell(Message(kEvent).U32(kMaxHealth).U32(hero).U32(320));
    viewer.Tell(Message(kEvent).U32(kMaxEnergy).U32(hero).U32(30));
    viewer.Tell(Message(kEvent).U32(kMaxHealth).U32(hound).U32(180));
}

// All players in the map see the companions, but only their owner can command them, and sees their skills.
void Companions::Arrive() {
    const uint32_t hero = AgentOf(kHero), hound = AgentOf(kHound);
    const auto [heroBehaviour, houndBehaviour] = *m_player.ticket.companionBehaviours;
    m_areHere = true;
    m_wand = Item::Make("wand");
    ShowTo(m_player);
    for (Player* other : OthersInMap()) ShowTo(*other);
    Send(Message(kAttributeSheet).U32(hero).U8(0).U8(0));  // the hero has no attributes
    Send(Message(kProfessionChange).U32(hero).U8(kHealerProfession).U8(0).U8(0));
    Send(Message(kSkillBar).U32(hero).U16(1).U32(kMend).U16(1).U32(0).U8(1));
    constexpr bool kIsFemale = true, kNotDisabled = false;
    Send(Message(kHeroDescribed)
             .U16(kHeroId)
             .U8(kHeroLevel)
             .U8(kHealerProfession)
             .U8(0)
             .U32(kHeroModel)
             .U32(0)
             .U8(kIsFemale)
             .U8(kNotDisabled));
    Send(Message(kHeroActivated).U16(kHeroId).U32(hero).U32(0).U32(heroBehaviour));
    Send(Message(kPetAdded)
             .U32(hound)
             .U32(m_player.number)
             .CountedText(EncodeWords(kHoundName))
             .U32(kHoundModel)
             .U32(0)
             .U32(houndBehaviour));
    const std::vector<Player*> members = m_player.Get<Party>().MembersInMap();
    const uint32_t party = members[0]->number;  // the leader's number identifies the party
    for (Player* member : members) TellOfHero(*member, party, Hero::kJoins);
    // This comes last, because it makes the client open the hero's window again.
    Send(Message(kOwnParty).U16(party).U8(members[0] == &m_player));
}

void Companions::TellOfHero(Player& viewer, uint32_t party, Hero change) const {
    if (!m_areHere) return;
    const Bytes entry = Bytes().U16(party).U16(m_player.number).U16(AgentOf(kHero));
    viewer.Tell(change == Hero::kJoins ? Message(kPartyHero).Add(entry).U8(kHeroId).U8(kHeroLevel)
                                       : Message(kPartyHeroLeft).Add(entry));
}

void Companions::OnMessage(const ClientMessage& message) {
    if (!m_areHere) return;
    // In each of these messages, the first field is the companion's agent.
    constexpr uint32_t kOrders[] = {kSetCompanionBehaviour, kSetCompanionTarget, kToggleHeroSkill, kMoveHeroFlag,
                                    kUseHeroSkill};
    if (message.id == kMovePartyFlag) {
        m_partysFlag = FlagIn(message, 0);
        return Send(Message(kPartyFlag).Add(message.Bytes(0)).U16(message.Number(1)));
    }
    if (!std::ranges::count(kOrders, message.id)) return;
    if (const std::optional<Kind> kind = KindOf(message.Number(0))) Obey(*kind, message);
}

void Companions::Obey(Kind kind, const ClientMessage& order) {
    const uint32_t agent = AgentOf(kind);
    switch (order.id) {
        case kSetCompanionBehaviour:
            (*m_player.ticket.companionBehaviours)[kind] = order.Number(1);
            return Send(Message(kHeroBehaviour).U32(agent).U32(order.Number(1)));
        case kSetCompanionTarget:
            m_all[kind].target = order.Number(1);
            return Send(Message(kHeroTarget).U32(agent).U32(order.Number(1)));
        case kToggleHeroSkill: {
            const bool isOff = m_healsAtWill;  // it was on until now
            m_healsAtWill = !isOff;
            return Send(Message(kSkillSlotSwitched).U32(agent).U8(order.Number(1)).U8(isOff));
        }
        case kMoveHeroFlag:
            m_all[kind].flag = FlagIn(order, 1);
            return Send(Message(kHeroFlag).U32(agent).Add(order.Bytes(1)).U16(order.Number(2)));
        case kUseHeroSkill: return BeginHeroHeal();
    }
}

// Companions who come along to another map arrive a moment after the player, so that all clients know their owner.
void Companions::OnTick(uint32_t ms) {
    if (!m_areHere && m_player.ticket.companionBehaviours && m_player.HasAgent()) Arrive();
    if (!m_areHere) return;
    for (Kind kind : kKinds) Act(kind, ms);
}

void Companions::Act(Kind kind, uint32_t ms) {
    constexpr float kHeroReach = 700, kAtFlank = 50;
    constexpr int32_t kBlowMs = 500;  // until a blow lands
    constexpr int32_t kLookMs = 400;  // how often a companion looks for something to do
    Companion& own = m_all[kind];
    Fight& fight = m_player.Get<Fight>();
    if (CountDownEnds(own.blowMs, ms)) {
        if (kind == kHero && m_isHealing) {
            m_isHealing = false;
            TellMap(Fight::kCastEnds, kind);
            Send(Message(kSkillInactive).U32(AgentOf(kind)));
            Send(Message(kSkillUsed).U32(AgentOf(kind)).U16(kMend).U32(0));
            fight.HealPlayer(AgentOf(kind));
        } else {
            TellMap(Fight::kHits, kind);
            const bool shoots = kind == kHero;
            fight.LetCompanionStrike(AgentOf(kind), own.opponent, shoots);
        }
    }
    CountDown(own.restMs, ms);
    if (own.restMs) return;
    if (kind == kHero && m_healsAtWill && fight.IsBadlyHurt()) return BeginHeroHeal();

    own.restMs = kLookMs;
    if (own.target && !fight.IsLivingFoe(own.target)) {
        own.target = 0;
        Send(Message(kHeroTarget).U32(AgentOf(kind)).U32(0));
    }
    const uint32_t foe = own.target ? own.target : ChooseFoe(kind);
    if (own.opponent && !foe) TellMap(Fight::kStops, kind);
    own.opponent = foe;
    if (!foe) return GoToFlagOrPlayer(kind);
    Place goal = m_player.Get<Moving>().PlaceOf(foe).value();
    if (kind == kHound) goal = m_player.Get<Moving>().FreePlaceAt(FlankOf(goal), AgentOf(kHound));
    const float reach = kind == kHero ? kHeroReach : kAtFlank;
    if (Distance(PlaceOf(kind), goal) > reach) return Go(kind, goal);
    if (m_player.Get<Moving>().IsOnItsWay(AgentOf(kind)))
        for (const Player* viewer : PlayersInMap()) viewer->Get<Moving>().Halt(AgentOf(kind));
    else
        Go(kind, PlaceOf(kind));  // brings the companion back in clients that have stopped it in front of another foe
    TellMap(Fight::kAttacks, kind, foe);
    own.blowMs = kBlowMs;
    own.restMs = kSwingMs;
}

// If the companion has arrived, but stands too close to somebody, it moves to a free place as soon as the player stands
// still.
void Companions::GoToFlagOrPlayer(Kind kind) const {
    constexpr float kNearOwner = 220, kAtFlag = 20;
    const std::optional<Place> flag = FlagOf(kind);
    const Place place = PlaceOf(kind);
    Place goal = flag.value_or(m_player.place);
    const Moving& moving = m_player.Get<Moving>();
    const auto isTaken = [&](Place spot) { return Distance(moving.FreePlaceAt(spot, AgentOf(kind)), spot) > 0; };
    const bool isThere = Distance(place, goal) <= (flag ? kAtFlag : kNearOwner);
    const bool bothStand = !moving.IsOnItsWay() && !moving.IsOnItsWay(AgentOf(kind));
    const bool isInTheWay = isThere && bothStand && isTaken(place);
    if (isThere && !isInTheWay) return;
    if (!flag) {
        // The companion looks where it goes. If it only makes room, it looks the same way as the player.
        const float facing = isInTheWay ? m_player.place.facing : std::atan2(goal.y - place.y, goal.x - place.x);
        goal = Beside(kind, facing);
    }
    if (kind == kHound) goal = ShallowPlaceForHound(goal);
    if (isInTheWay) {
        const bool isTooFar = !flag && Distance(goal, m_player.place) > kNearOwner;
        if (isTooFar || isTaken(goal)) return;  // there is no better place
    }
    if (Distance(place, goal) > kAtFlag) Go(kind, goal);
}

uint32_t Companions::ChooseFoe(Kind kind) const {
    constexpr float kReach = 600;
    const Fight& fight = m_player.Get<Fight>();
    const uint32_t behaviour = (*m_player.ticket.companionBehaviours)[kind];
    if (behaviour == kAvoids) return 0;
    uint32_t foe = fight.Opponent();
    if (!foe && behaviour == kFights) foe = fight.AnyFoeNear(PlaceOf(kind), kReach);
    const std::optional<Place> flag = FlagOf(kind);
    const bool isFarFromFlag = foe && flag && Distance(*m_player.Get<Moving>().PlaceOf(foe), *flag) > kReach;
    return isFarFromFlag ? 0 : foe;
}

void Companions::Go(Kind kind, Place goal) const {
    constexpr float kSpeed = 300;  // a little faster than players
    for (const Player* viewer : PlayersInMap()) viewer->Get<Moving>().WalkTowards(AgentOf(kind), goal, kSpeed, 0);
}

void Companions::BeginHeroHeal() {
    constexpr int32_t kCastMs = 1000, kRestMs = 2000;
    constexpr uint32_t kCastTime = 61;
    Companion& hero = m_all[kHero];
    const uint32_t agent = AgentOf(kHero);
    if (std::exchange(m_isHealing, true)) return;
    for (const Player* viewer : PlayersInMap()) viewer->Get<Moving>().Halt(agent);
    Send(Message(kSkillPending).U32(agent).U16(kMend).U32(0));
    Send(Message(kSkillActive).U32(agent).U16(kMend).U32(0));
    SendToMap(Message(kAmount).U32(kCastTime).U32(agent).Float(kCastMs / 1000.f));
    TellMap(Fight::kCasts, kHero, m_player.number, kMend);
    hero.blowMs = kCastMs;
    hero.restMs = kRestMs;
}
