#include "View/Char/AvMusic.h"

#include "Base/rtl/NameKey.h"
#include "View/Char/AvChar.h"

namespace {

// Values that the music's scripts can read, and the function that they call when a piece could end.
constexpr uint32_t kKeyIsBattle = NameKey("musbatl"), kKeyFoeWasStrong = NameKey("musboss"),
                   kKeyOddsWereBad = NameKey("musepic");
constexpr uint32_t kKeyMayEnd = NameKey("batlend");
constexpr int32_t kPeaceMusic = 0, kBattleMusic = 2;
constexpr float kLongCalmSeconds = 30, kShortCalmSeconds = 5;
// Values of Battle::danger: the battle music begins, may end with the current piece, and ends after a short calm.
constexpr float kBattleDanger = 0.5f, kFadingDanger = 0.2f, kPeaceDanger = 0.1f;
constexpr float kBadOdds = 1.5f;

struct Battle {
    float calmSeconds = kLongCalmSeconds;  // since the party last hit a foe, or was hit
    float sinceLook = 0;                   // seconds since the last WeighSides
    float danger = 0;                      // the foes' strength, divided by the party's
    bool isOn = false;
};
Battle s_battle;

// Compares the strength of both sides. Returns whether a strong foe is near.
bool WeighSides() {
    constexpr float kNear = 1200, kFar = 2400;
    uint32_t own = 0, foes = 0;
    bool hasStrongFoe = false;
    AvForEachChar([&](const AvCharView& view) {
        const uint32_t level = view.vitals.Shown().level;
        if (view.IsInParty() && view.Filter(kAvAllies | kAvBystanders | kAvPlayers | kAvNoDead)) own += level;
        const float distance = AvCameraDistance(view.Position());
        if (distance >= kFar || !view.Filter(kAvHostiles | kAvNoDead)) return;
        const bool isStrong = view.look.Glows();  // only strong foes do
        if (isStrong) hasStrongFoe = true;
        foes += level * (isStrong ? 4 : 1) / (distance > kNear ? 3 : 1);
    });
    s_battle.danger = float(foes) / float(std::max(own, 1u));
    return hasStrongFoe;
}

void OnMayEnd(UserWord) {
    if (!s_battle.isOn || SndGetMusicMode() != kBattleMusic || s_battle.danger > kFadingDanger) return;
    s_battle.isOn = false;
    SndSetMusicState(kPeaceMusic);
}

}  // namespace

void AvMusicStartup() {
    s_battle = {};
    SndAddGlobalWatcher(OnMayEnd, kKeyMayEnd);
}

void AvMusicShutdown() { SndRemoveGlobalWatcher(kKeyMayEnd); }
void AvMusicResetTimer() { s_battle.calmSeconds = 0; }

void AvMusicUpdate(float seconds) {
    Battle& battle = s_battle;
    bool hasStrongFoe = false;  // only known in frames that compare the sides
    battle.sinceLook += seconds;
    if (battle.sinceLook >= 1 && AvMapGetInstanceType() != kAvInTown) {
        battle.sinceLook = 0;
        hasStrongFoe = WeighSides();
    }
    battle.calmSeconds += seconds;
    const bool isCalm = battle.calmSeconds >= kLongCalmSeconds;
    if (battle.isOn) {
        const bool isOver =
            (isCalm && !AvIsBusy()) || (battle.danger <= kPeaceDanger && battle.calmSeconds >= kShortCalmSeconds);
        battle.isOn = !isOver;
    } else {
        battle.isOn = AvIsBusy() && !isCalm && battle.danger >= kBattleDanger;
    }

    const int32_t musicToReplace = battle.isOn ? kPeaceMusic : kBattleMusic;  // other modes stay
    if (SndGetMusicMode() == musicToReplace) {
        SndSetGlobalValue(kKeyFoeWasStrong, !battle.isOn && hasStrongFoe);
        SndSetGlobalValue(kKeyOddsWereBad, !battle.isOn && battle.danger >= kBadOdds);
        SndSetMusicState(battle.isOn ? kBattleMusic : kPeaceMusic);
    }
    SndSetGlobalValue(kKeyIsBattle, battle.isOn);
}
