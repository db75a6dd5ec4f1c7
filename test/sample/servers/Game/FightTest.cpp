// Fights in the meadows, as the client's game state shows them.
#include <gtest/gtest.h>

#include "Client/Agent/AgGround.h"
#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliProgress.h"
#include "Client/Char/ChCliRequests.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Item/ItCli.h"
#include "Client/Party/PyCli.h"
#include "Const/ConstChar.h"
#include "sample/servers/Game/Fight.h"
#include "sample/servers/Game/Ground.h"
#include "sample/servers/Game/Moving.h"
#include "sample/servers/Game/PlayerBasics.h"
#include "sample/servers/Game/Skills.h"
#include "test/Client/LocalGame.h"
#include "test/Problems.h"

namespace {

using namespace GameMessages;

constexpr float kFullHealth = 290;  // at level 20
constexpr float kWolfsHealth = 120;

TEST(Fight, IsWonWithSkillsAndLostByStandingStill) {
    constexpr uint32_t kFoes = 7;                                                     // in the map
    constexpr AgentId kOwn = 1, kWolf = Fight::kFirstFoe, kNextWolf = kWolf + kFoes;  // takes kWolf's place
    constexpr uint32_t kSecondWind = 0, kHeavySwing = 2;                              // their slots in the skill bar
    LocalGame game(2);
    Moving& moving = game.Own().Get<Moving>();
    auto health = [](AgentId agent) { return ChCliAgentGetEnergyAndHealth(agent).health; };
    auto stepUpTo = [&](AgentId wolf) { moving.PutAt({moving.PlaceOf(wolf)->x + 50, moving.PlaceOf(wolf)->y, 0}); };
    game.Settle();
    const auto experience = ChCliGetPointBalance(kBalanceExperience);

    stepUpTo(kWolf);
    ASSERT_TRUE(ChCliUseSkill(0, kHeavySwing, kWolf, false));
    ASSERT_TRUE(game.Within(2, [&] { return health(kWolf) < kWolfsHealth; }));
    EXPECT_LE(health(kWolf), kWolfsHealth - 15 - 10) << "the damage of the sword and of the skill";
    EXPECT_LT(ChCliAgentGetEnergyAndHealth(kOwn).energy, 17);
    EXPECT_TRUE(ChCliSkillBarRechargeRemaining(0, kHeavySwing));
    ASSERT_TRUE(game.Within(10, [&] { return health(kWolf) == 0; })) << "the attack goes on by itself";
    game.Play(1);
    EXPECT_EQ(ChCliGetPointBalance(kBalanceExperience), experience + 100);
    EXPECT_LT(health(kOwn), kFullHealth);

    ASSERT_TRUE(ChCliUseSkill(0, kSecondWind, 0, false));
    EXPECT_TRUE(game.Within(1, [] { return ChCliSkillBarSlotIsActive(0, kSecondWind); }));
    ChCliCancelAction();
    game.Tick();
    EXPECT_FALSE(ChCliSkillBarSlotIsActive(0, kSecondWind) || ChCliSkillBarSlotIsPending(0, kSecondWind));
    EXPECT_TRUE(game.Within(15, [&] { return health(kOwn) > kFullHealth - 1; }));

    ASSERT_TRUE(game.Within(30, [&] { return AgAgentExists(kNextWolf); }));
    game.Join(u"Mira Thorn").Get<Moving>().PutAt({-300, -4800, 0});  // isn't in the party, so she can't help
    stepUpTo(kNextWolf);
    ASSERT_TRUE(game.Within(100, [&] { return health(kOwn) == 0; }));
    ASSERT_TRUE(game.Within(7, [&] { return health(kOwn) > kFullHealth - 1; }));
    EXPECT_EQ(AgGetAgentPlace(kOwn), (Vec2{0, -4800}));
    EXPECT_EQ(ChCliAgentGetEnergyAndHealth(kOwn).energy, 20);
}

TEST(Fight, DoesntStopAPlayerWhoHasSetOutOnASlowConnection) {
    constexpr AgentId kOwn = 1;
    constexpr uint32_t kSecondWind = 0;  // its slot in the skill bar
    enum { kStands, kHasStopped, kRuns };
    for (const auto before : {kStands, kHasStopped, kRuns}) {
        LocalGame game(2);
        game.Settle();
        const auto run = [] { ChCliMoveDirection({-1, 0}, 1, 500, 0, true); };  // away from the foes
        if (before != kStands) {
            run();
            game.Play(1);
        }
        if (before == kHasStopped) ChCliSendOwnLocation();
        ASSERT_TRUE(ChCliUseSkill(0, kSecondWind, 0, false));
        game.Settle();
        game.Pass(100);  // the skill begins, but the client hasn't received the message yet
        const Vec2 start = AgGetAgentPlace(kOwn);
        run();
        game.Play(1);
        EXPECT_LT(AgGetAgentPlace(kOwn).x, start.x - 250) << before;
    }
}

// The client is ahead of the server by the ping. If the player stopped at the place that the server knows, the client
// would have to jump back.
TEST(Fight, StopsARunningCasterWhereTheClientHasThem) {
    constexpr uint32_t kForward = 1, kSecondWind = 1;
    constexpr float kRunning = 288;
    LocalServer server(2);
    LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
    ada.pingMs = 200;
    ada.Ask(Message(kMoveByKeys).Float(ada.place.x).Float(ada.place.y).U32(0).Float(-900).Float(0).U32(kForward));
    server.Pass(1000);
    ada.Ask(Message(kUseSkill).U32(kSecondWind).U32(0).U32(0).U8(0));
    server.Pass(100);
    const float x = ada.place.x;
    server.Pass(1000);
    EXPECT_NEAR(ada.place.x, x - 0.2f * kRunning, 1);
}

TEST(Fight, CountsTheHealthThatAWeaponGives) {
    LocalGame game(2);
    game.Settle();
    // The player equips the sword from the bag, and then the old weapon again.
    for (const float health : {kFullHealth + 30, kFullHealth}) {
        game.Own().Ask(Message(kEquipItem).U32(ItCliInventoryBagQuery(0)[0]));
        game.Tick();
        EXPECT_EQ(ChCliAgentGetEnergyAndHealth(1).health, health);
        const Bytes seen = Message(kEvent).U32(kMaxHealth).U32(1).U32(uint32_t(health));
        EXPECT_TRUE(game.Join(u"Mira Thorn").CountTold(seen)) << "newcomers see it, too";
    }
}

TEST(Fight, HasTheSameFoesForAllPlayersAndALevelForTheWinner) {
    constexpr AgentId kWolf = Fight::kFirstFoe, kLoot = 0x8000;
    constexpr uint32_t kDead = 0x10;
    LocalGame game(2);
    game.Own().character.level = 1;
    game.Own().character.experienceInLevel = 1950;
    LocalGame::Guest& mira = game.Join(u"Mira Thorn");
    game.Settle();
    const Moving &own = game.Own().Get<Moving>(), &hers = mira.Get<Moving>();
    EXPECT_EQ(hers.PlaceOf(kWolf)->x, own.PlaceOf(kWolf)->x);

    game.Own().Get<Moving>().PutAt({own.PlaceOf(kWolf)->x + 50, own.PlaceOf(kWolf)->y, 0});
    ChCliAttack(kWolf, false);
    EXPECT_TRUE(game.Within(20, [] { return AgAgentExists(kLoot); }));
    EXPECT_EQ(game.Own().character.level, 2u);
    EXPECT_EQ(game.Own().character.experienceInLevel, 50u);
    EXPECT_EQ(mira.CountTold(Message(kAgentStatusChange).U32(kWolf).U32(kDead)), 1);

    const float x = hers.PlaceOf(kWolf + 1)->x;
    game.Own().map = 55;
    for (int tick = 0; tick < 200; ++tick) game.Pass(100);
    EXPECT_NE(hers.PlaceOf(kWolf + 1)->x, x) << "the foes live on after the first player has left";
}

// Old Saltback waits where the road through the meadows ends.
uint32_t FindSaltback(const LocalServer::Guest& guest) { return guest.Get<Fight>().AnyFoeNear({-900, 4800, 0}, 50); }

// Ada Lovelock is the first character that newcomers play.
TEST(Fight, AdaOnlyBeatsOldSaltbackWithHerSkills) {
    constexpr AgentId kOwn = 1;
    enum Slot : uint32_t { kSecondWind, kHeavySwing = 2, kDeepCut, kHoldTheLine, kWhirlingBlade };
    Accounts accounts((SampleFolder() / "accounts.ini").u16string());
    const Character& ada = *accounts.OwnerOf(u"Ada Lovelock")->Find(u"Ada Lovelock");
    for (const bool usesSkills : {false, true}) {
        LocalGame game(2);
        game.Own().character.attributeRanks = ada.attributeRanks;
        const AgentId saltback = FindSaltback(game.Own());
        game.Own().Get<Moving>().PutAt({-900, 4500, 0});
        game.Settle();
        const auto health = [](AgentId agent) { return ChCliAgentGetEnergyAndHealth(agent).health; };
        const auto use = [&](Slot slot) {
            return !ChCliSkillBarRechargeRemaining(0, slot) && ChCliUseSkill(0, slot, saltback, false);
        };
        const auto isOver = [&] { return !health(kOwn) || !health(saltback); };
        int seconds = 0;
        for (; seconds < 90 && !isOver(); ++seconds) {
            ChCliAttack(saltback, false);
            if (usesSkills) {
                const bool defends = (health(kOwn) < kFullHealth / 2 && use(kSecondWind)) ||
                                     (health(kOwn) < kFullHealth * 3 / 4 && use(kHoldTheLine));
                if (!defends) use(kWhirlingBlade) || use(kDeepCut) || use(kHeavySwing);
            }
            game.Within(1, isOver);
        }
        EXPECT_EQ(health(saltback) == 0, usesSkills) << "after " << seconds << " seconds";
        EXPECT_EQ(health(kOwn) == 0, !usesSkills) << "after " << seconds << " seconds";
        EXPECT_GT(seconds, usesSkills ? 30 : 10);
    }
}

TEST(Fight, OldSaltbacksWaveOnlyReachesOpponentsWhoStayClose) {
    constexpr uint32_t kBreakingWave = 201, kDamage = 16;
    constexpr float kWave = 110;
    LocalServer server(2);
    LocalServer::Guest &ada = server.Join(u"Ada Lovelock"), &bram = server.Join(u"Bram Holt");
    LocalServer::Guest& passerBy = server.Join(u"Mira Thorn");
    const uint32_t saltback = FindSaltback(ada);
    const auto stand = [&](const LocalServer::Guest& guest, float distance) {
        const Place place = ada.Get<Moving>().PlaceOf(saltback).value();
        guest.Get<Moving>().PutAt({place.x + distance, place.y, 0});
    };
    for (LocalServer::Guest* guest : {&ada, &bram, &passerBy}) stand(*guest, 80);
    for (LocalServer::Guest* fighter : {&ada, &bram}) fighter->Ask(Message(kAttack).U32(saltback).U8(0));
    const Bytes cast = Message(kEventOfTwo).U32(Fight::kCasts).U32(saltback).U32(saltback).U32(kBreakingWave);
    for (int tick = 0; tick < 200 && !ada.CountTold(cast); ++tick) server.Pass(100);
    bram.Ask(Message(kCancelAction));  // otherwise he would run back to strike
    stand(bram, 300);
    for (int tick = 0; tick < 30; ++tick) server.Pass(100);
    for (const auto& [guest, hits] : {std::pair{&ada, 1}, {&bram, 0}, {&passerBy, 0}}) {
        const Bytes damage = Message(kAmountOfTwo).U32(kDamage).U32(guest->number).U32(saltback);
        EXPECT_EQ(ada.CountTold(Bytes(damage).Float(-kWave / kFullHealth)), hits) << guest->number;
    }
}

TEST(Fight, EverybodyWhoHasHurtAFoeIsRewarded) {
    constexpr uint32_t kWolf = Fight::kFirstFoe, kExperience = 100, kFirstLoot = 0x8000;
    LocalServer server(2);
    LocalServer::Guest* const guests[] = {&server.Join(u"Ada Lovelock"), &server.Join(u"Bram Holt"),
                                          &server.Join(u"Mira Thorn"), &server.Join(u"Tam Reed")};
    auto& [ada, bram, mira, tam] = guests;
    mira->Command(u"invite Ada Lovelock");  // Mira only watches, but she is in Ada's party. Tam is in nobody's
    for (LocalServer::Guest* fighter : {ada, bram}) fighter->Ask(Message(kAttack).U32(kWolf).U8(0));
    for (int tick = 0; tick < 300 && ada->Get<Fight>().IsLivingFoe(kWolf); ++tick) server.Pass(100);
    for (const auto& [guest, gained] :
         {std::pair{ada, kExperience}, {bram, kExperience}, {mira, kExperience}, {tam, 0u}})
        EXPECT_EQ(guest->character.experienceInLevel, gained) << guest->number;
    const auto lies = [&](uint32_t item) { return tam->Get<Moving>().PlaceOf(item).has_value(); };
    EXPECT_TRUE(lies(kFirstLoot + 2)) << "an item for each";
    EXPECT_FALSE(lies(kFirstLoot + 3));
    for (int tick = 0; tick < 300; ++tick) server.Pass(100);  // a fallen owner comes back from the gate
    const auto tamTries = [&] {
        tam->Ask(Message(kPickUpItem).U32(kFirstLoot).U8(0));
        for (int tick = 0; tick < 200; ++tick) server.Pass(100);
    };
    tamTries();
    EXPECT_TRUE(lies(kFirstLoot)) << "still reserved for its owner";
    for (const LocalServer::Guest* owner : {ada, bram, mira}) owner->Get<Ground>().OnLeave();
    tamTries();
    EXPECT_FALSE(lies(kFirstLoot)) << "its owner has left the map";
}

TEST(Fight, ASpellThatHurtsAFoeOnlyGraduallyIsRewardedToo) {
    constexpr uint32_t kBitterDraught = 12, kExperience = 40;
    LocalServer server(2);
    LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
    ada.character.attributeRanks.assign(kConstAttributes, 15);
    const uint32_t beetle = ada.Get<Fight>().AnyFoeNear({330, -4500, 0}, 50);
    ada.Ask(Message(kUseSkill).U32(kBitterDraught).U32(0).U32(beetle).U8(0));
    for (int tick = 0; tick < 200 && ada.Get<Fight>().IsLivingFoe(beetle); ++tick) server.Pass(100);
    EXPECT_EQ(ada.character.experienceInLevel, kExperience);
}

TEST(Fight, FriendsHealAndRaiseEachOther) {
    constexpr uint32_t kMend = 9, kHelpingHand = 2;
    LocalGame game(2);
    LocalGame::Guest& mira = game.Join(u"Mira Thorn");
    Moving &own = game.Own().Get<Moving>(), &hers = mira.Get<Moving>();
    auto health = [] { return ChCliAgentGetEnergyAndHealth(1).health; };
    auto help = [&](uint32_t skill) {
        hers.PutAt({own.PlaceOf(1)->x + 600, own.PlaceOf(1)->y, 0});  // out of the wolf's reach
        mira.Ask(Message(kUseSkill).U32(skill).U32(0).U32(skill == kMend ? 1 : 0).U8(0));
    };
    LocalGame::Guest& watcher = game.Join(u"Olga Observer", true);
    for (const char16_t* guest : {u"invite Ada Lovelock", u"invite Olga Observer"}) mira.Command(guest);
    game.Settle();
    own.PutAt({own.PlaceOf(Fight::kFirstFoe)->x + 50, own.PlaceOf(Fight::kFirstFoe)->y, 0});
    ASSERT_TRUE(game.Within(40, [&] { return health() < kFullHealth - 40; }));
    const auto wounded = health();
    help(kMend);
    EXPECT_TRUE(game.Within(3, [&] { return health() > wounded; }));
    ASSERT_TRUE(game.Within(100, [&] { return health() == 0; }));
    constexpr uint32_t kNeedsHelp = 100351;
    const Bytes call = Message(kLinePiece).CountedText(EncodeText(kNeedsHelp, u"Ada Lovelock"));
    EXPECT_EQ(mira.CountTold(call), 1);
    EXPECT_EQ(watcher.CountTold(call), 0) << "observers can't help";
    const Vec2 place = AgGetAgentPlace(1);
    game.Play(14);  // a second later the player would wake at the gate
    help(kHelpingHand);
    EXPECT_TRUE(game.Within(5, [&] { return health() > kFullHealth - 1; }));
    EXPECT_EQ(AgGetAgentPlace(1), place);
}

// The effects match the skills' descriptions, from which the client also writes the text of an effect's icon.
TEST(Fight, SkillsGrowWithTheRanksOfTheirUser) {
    constexpr uint32_t kMend = 9, kLanternWard = 10, kHealing = 55, kEffect = 8000 + kLanternWard;
    for (const auto& [rank, healed, seconds] : {std::tuple{0u, 20.f, 8.f}, {12u, 60.f, 18.f}}) {
        LocalServer server(2);
        LocalServer::Guest &ada = server.Join(u"Ada Lovelock"), &mira = server.Join(u"Mira Thorn");
        ada.character.attributeRanks.assign(51, rank);
        for (uint32_t skill : {kMend, kLanternWard}) {
            ada.Ask(Message(kUseSkill).U32(skill).U32(0).U32(mira.number).U8(0));
            for (int tick = 0; tick < 20; ++tick) server.Pass(100);
        }
        const Bytes number = Message(kAmountOfTwo).U32(kHealing).U32(mira.number).U32(ada.number);
        EXPECT_EQ(mira.CountTold(Bytes(number).Float(healed / kFullHealth)), 1);
        const Bytes icon = Message(kBuffAdded).U32(mira.number).U16(kLanternWard).U32(rank);
        EXPECT_EQ(mira.CountTold(Bytes(icon).U32(kEffect).Float(seconds)), 1);
    }
}

TEST(Fight, LeavesObserversAlone) {
    constexpr uint32_t kMend = 9, kHealing = 55;
    LocalServer server(3);
    LocalServer::Guest &ada = server.Join(u"Ada Lovelock"), &watcher = server.Join(u"Mira Thorn", true);
    ada.Ask(Message(kUseSkill).U32(kMend).U32(0).U32(watcher.number).U8(0));
    for (int tick = 0; tick < 20; ++tick) server.Pass(100);
    EXPECT_EQ(
        ada.CountTold(Message(kAmountOfTwo).U32(kHealing).U32(ada.number).U32(ada.number).Float(20 / kFullHealth)), 1);
    ada.told.clear();
    watcher.Command(u"health");
    EXPECT_TRUE(ada.told.empty()) << "observers have no health";
}

TEST(Fight, FriendsAndTheirHoundsStandBesideEachOther) {
    constexpr uint32_t kWolf = Fight::kFirstFoe, kHounds[] = {603, 605};
    LocalServer server(2);
    LocalServer::Guest* const guests[] = {&server.Join(u"Ada Lovelock"), &server.Join(u"Mira Thorn")};
    const Moving& moving = guests[0]->Get<Moving>();
    const Place wolf = moving.PlaceOf(kWolf).value();
    for (LocalServer::Guest* guest : guests) {
        guest->Command(u"companions");
        guest->Get<Moving>().PutAt({wolf.x, wolf.y - 400, 0});
        guest->Ask(Message(kAttack).U32(kWolf).U8(0));
    }
    for (int tick = 0; tick < 40; ++tick) server.Pass(100);
    EXPECT_GT(Distance(guests[0]->place, guests[1]->place), 50);
    for (const uint32_t hound : kHounds) {
        const Place place = moving.PlaceOf(hound).value();
        for (const LocalServer::Guest* guest : guests) EXPECT_GT(Distance(place, guest->place), 50);
        EXPECT_LT(Distance(place, moving.PlaceOf(kWolf).value()), 150);
    }
    EXPECT_GT(Distance(*moving.PlaceOf(kHounds[0]), *moving.PlaceOf(kHounds[1])), 50);
}

TEST(Companions, HoundsOfTwoPlayersBothGetToBite) {
    constexpr uint32_t kWolf = Fight::kFirstFoe, kHounds[] = {603, 605};
    for (int start = 0; start < 3; ++start) {  // from some places, the hounds could chase each other, not the wolf
        LocalServer server(2);
        LocalServer::Guest* const guests[] = {&server.Join(u"Ada Lovelock"), &server.Join(u"Mira Thorn")};
        const Place wolf = guests[0]->Get<Moving>().PlaceOf(kWolf).value();
        for (int i = 0; i < 2; ++i) {
            guests[i]->Command(u"companions");
            guests[i]->Get<Moving>().PutAt({wolf.x + 60.f * float(i), wolf.y - 500 - 20.f * float(start), 0});
        }
        for (int tick = 0; tick < 10; ++tick) server.Pass(100);
        for (int i = 0; i < 2; ++i) guests[i]->Ask(Message(kSetCompanionTarget).U32(kHounds[i]).U32(kWolf));
        int bites[2] = {};
        for (int tick = 0; tick < 80; ++tick) {
            guests[0]->told.clear();
            server.Pass(100);
            for (int i = 0; i < 2; ++i)
                bites[i] += guests[0]->CountTold(Message(kEventOfTwo).U32(Fight::kHits).U32(kHounds[i]).U32(0).U32(0));
        }
        EXPECT_TRUE(bites[0] && bites[1]) << "from " << start;
    }
}

TEST(Companions, FollowThePlayerAndAttackWhomTheyAreTold) {
    constexpr AgentId kOwn = 1, kHero = 602, kHound = 603, kWolf = Fight::kFirstFoe;
    TellProblems();
    g_hadProblem = false;  // ignores the problems of earlier tests
    LocalGame game(2);
    Moving& moving = game.Own().Get<Moving>();
    game.Settle();
    const Place wolf = *moving.PlaceOf(kWolf);
    moving.PutAt({wolf.x + 50, wolf.y, 0});
    game.Command(u"companions");
    game.Settle();
    EXPECT_TRUE(ChCliHeroFindByAgent(kHero));
    ChCliSetCompanionTarget(kHound, kWolf);
    EXPECT_TRUE(game.Within(20, [] { return ChCliAgentGetEnergyAndHealth(kWolf).health < kWolfsHealth; }));
    moving.PutAt({wolf.x, wolf.y - 600, 0});
    for (AgentId companion : {kHero, kHound})
        EXPECT_TRUE(game.Within(20, [=] { return AgGetAgentPlace(companion).y < AgGetAgentPlace(kOwn).y + 200; }));
    EXPECT_FALSE(g_hadProblem);  // the client could show everything that the companions did
}

// When the client receives the party, it opens the hero's window again if the hero is in it.
TEST(Companions, AreInThePartyFromItsFirstMessageOn) {
    LocalGame game(2);
    size_t heroes = 0;
    NoticeListener listener;
    listener.Listen(kPartyOwnChanged,
                    [&](const PartyOwnChanged&) { heroes = PyCliGetPartyOrBlank(kPartyOwn).heroes.size(); });
    game.Own().ticket.companionBehaviours = {1, 1};
    game.Tick();
    EXPECT_EQ(heroes, 1u);
}

TEST(Companions, DontBlockThePlayerWhereNobodyCanStepAside) {
    constexpr AgentId kOwn = 1, kHero = 602;
    struct Pier : AgGround {
        Pier() { AgSetGround(this); }
        ~Pier() override { AgSetGround(nullptr); }
        bool IsOnPath(const AgLocation&) override { return false; }  // nobody can step aside
    } pier;
    LocalGame game(2);
    game.Command(u"companions");
    game.Settle();
    const Vec2 start = AgGetAgentPlace(kOwn), flag = start - Vec2{200, 0}, end = start - Vec2{400, 0};
    const auto distance = [](Vec2 a, Vec2 b) { return std::hypot(a.x - b.x, a.y - b.y); };
    ChCliHeroMoveFlag(kHero, AgLocationAt(flag, 0));
    ASSERT_TRUE(game.Within(5, [&] { return distance(AgGetAgentPlace(kHero), flag) < 20; }));
    ChCliMoveToPoint(AgLocationAt(end, 0));
    EXPECT_TRUE(game.Within(5, [&] { return AgGetAgentPlace(kOwn) == end; }));
    ChCliFollow(kHero);
    game.Play(2);
    EXPECT_GT(distance(AgGetAgentPlace(kOwn), AgGetAgentPlace(kHero)), 60) << "a follower keeps a distance";
}

TEST(Companions, DontStandInThePlayersLegs) {
    constexpr AgentId kOwn = 1, kHero = 602, kHound = 603;
    constexpr AgentId kBeetle = Fight::kFirstFoe + 5;  // the beetle has no neighbours who would block the companions
    constexpr float kRoom = 50;
    LocalGame game(2);
    Moving& moving = game.Own().Get<Moving>();
    game.Command(u"companions");
    game.Settle();
    const auto stands = [](AgentId agent) { return AgGetAgentVelocity(agent) == Vec2{}; };
    const auto haveRoom = [&] {
        return std::ranges::all_of(std::array{kHero, kHound}, [&](AgentId companion) {
            const Vec2 way = AgGetAgentPlace(companion) - AgGetAgentPlace(kOwn);
            return !stands(kOwn) || !stands(companion) || std::hypot(way.x, way.y) > kRoom;
        });
    };
    moving.PutAt({-450, -1900, 0});
    game.Play(5);
    ChCliAttack(kBeetle, false);
    game.Play(3);
    EXPECT_FALSE(game.Within(10, [&] { return !haveRoom(); })) << "during the fight and afterwards";
    moving.PutAt(*moving.PlaceOf(kHound));
    game.Play(3);
    EXPECT_TRUE(haveRoom());

    const LocalGame::Guest& mira = game.Join(u"Mira Thorn");
    mira.Get<Moving>().PutAt(*moving.PlaceOf(kHero));
    game.Play(3);
    EXPECT_GT(Distance(*moving.PlaceOf(kHero), mira.place), kRoom) << "a hero keeps a distance from friends, too";
}

TEST(Skills, RaiseNobodyAboveLevel20) {
    LocalGame game(2);
    game.Own().character.level = 20;
    game.Own().Get<Skills>().GainExperience(1'000'000);
    game.Settle();
    EXPECT_EQ(ChCliGetPointBalance(kBalanceLevel), 20);
}

TEST(Skills, AreLearntPlacedAndFollowTheSecondProfession) {
    constexpr AgentId kOwn = 1;
    constexpr uint32_t kMend = 9, kSlot = 6, kThird = 3;
    LocalGame game(55);
    game.Settle();
    EXPECT_FALSE(ChCliSkillOwnedCount(kMend));
    game.Command(u"learn 9");
    game.Settle();
    ChCliPlaceSkill(kSlot);
    game.Settle();
    EXPECT_EQ(ChCliGetSkillBarSkill(kOwn, kSlot).skill, kMend);
    ChCliSetSecondaryProfession(kOwn, kThird);
    game.Settle();
    EXPECT_EQ(ChCliGetSecondaryProfession(kOwn), kThird);
    EXPECT_TRUE(ChCliSkillOwnedCount(10));

    constexpr uint32_t kOfTheFirst = 0b1111110, kLearned = 1 << kMend;
    LocalGame::Guest& mira = game.Join(u"Mira Thorn");
    mira.Command(u"learn 9");
    mira.Get<Skills>().OnEnter();
    EXPECT_TRUE(mira.CountTold(Message(kSkillsOwned).U16(1).U32(kOfTheFirst | kLearned))) << "in the next map";
}

TEST(Ground, IsClearedOfLootButNotOfWhatPlayersDropped) {
    constexpr uint32_t kMinuteMs = 60'000;
    LocalServer server(2);
    LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
    ada.Get<Ground>().Drop(Item::Make("claw"), ada.place, ada.number);
    ada.Get<Ground>().Drop(Item::Make("bow"), ada.place);
    const auto lies = [&](uint32_t agent) { return ada.Get<Moving>().PlaceOf(agent).has_value(); };
    server.Pass(kMinuteMs);
    EXPECT_TRUE(lies(0x8000) && lies(0x8001));
    server.Pass(5 * kMinuteMs);
    EXPECT_FALSE(lies(0x8000));
    EXPECT_TRUE(lies(0x8001)) << "somebody may come back for it";
    ada.Get<Ground>().Drop(Item::Make("claw"), ada.place, ada.number);
    ServerAddToClock(25 * 24 * 60 * kMinuteMs);
    ada.Ask(Message(kPickUpItem).U32(0x8001).U8(0));
    server.Pass(100);
    EXPECT_FALSE(lies(0x8000) || lies(0x8001)) << "even weeks later";
}

TEST(Ground, GivesAPlayerTheItemUnlessTheyAttackOnTheWay) {
    constexpr uint32_t kHoldTheLine = 5;
    enum Then { kNothing, kUsesASkill, kAttacks };
    for (const auto& [then, getsIt] : {std::pair{kNothing, true}, {kUsesASkill, true}, {kAttacks, false}}) {
        SCOPED_TRACE(then);
        LocalServer server(2);
        LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
        const uint32_t beetle = ada.Get<Fight>().AnyFoeNear({330, -4500, 0}, 50);
        ada.Get<Ground>().Drop(Item::Make("bow"), {165, -4650, 0});
        ada.Ask(Message(kPickUpItem).U32(0x8000).U8(0));
        server.Pass(100);
        if (then == kUsesASkill) ada.Ask(Message(kUseSkill).U32(kHoldTheLine).U32(0).U32(0).U8(0));
        if (then == kAttacks) ada.Ask(Message(kAttack).U32(beetle).U8(0));
        for (int tick = 0; tick < 20; ++tick) server.Pass(100);
        EXPECT_EQ(!ada.Get<Moving>().PlaceOf(0x8000), getsIt);
    }
}

TEST(Ground, DoesntGiveALatecomerTheNextItem) {
    LocalServer server(55);
    LocalServer::Guest &ada = server.Join(u"Ada Lovelock"), &mira = server.Join(u"Mira Thorn");
    const auto drop = [&](const char* key) { ada.Get<Ground>().Drop(Item::Make(key), mira.place); };
    const auto lies = [&] { return ada.Get<Moving>().PlaceOf(0x8000).has_value(); };
    drop("bow");
    for (LocalServer::Guest* player : {&ada, &mira}) player->Ask(Message(kPickUpItem).U32(0x8000).U8(0));
    server.Pass(100);
    ASSERT_FALSE(lies());
    drop("axe");
    server.Pass(100);
    EXPECT_TRUE(lies());
}

TEST(Companions, WaitAtTheirPartysFlagBesideEachOther) {
    constexpr uint32_t kHero = 602, kHound = 603;
    LocalServer server(55);
    LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
    ada.Command(u"companions");
    ada.Ask(Message(kMovePartyFlag).Float(300).Float(0).U32(0));
    for (int second = 0; second < 10; ++second) server.Pass(1000);
    EXPECT_GT(Distance(*ada.Get<Moving>().PlaceOf(kHero), *ada.Get<Moving>().PlaceOf(kHound)), 50);
}

TEST(Companions, LeaveTheHoundOnTheShore) {
    constexpr uint32_t kHero = 602, kHound = 603;
    LocalServer server(55);  // a map without wolves, which would keep the companions busy
    server.world.expandMap = [](uint32_t) { return MapGround{{}, [](Vec2 place) { return place.y - 300; }}; };
    LocalServer::Guest& ada = server.Join(u"Ada Lovelock");
    ada.Command(u"companions");
    ada.Get<Moving>().PutAt({0, 340, 0});
    for (int second = 0; second < 10; ++second) server.Pass(1000);
    EXPECT_NEAR(ada.Get<Moving>().PlaceOf(kHero)->y, 340, 100);
    EXPECT_LT(ada.Get<Moving>().PlaceOf(kHound)->y, 320);
}

}  // namespace
