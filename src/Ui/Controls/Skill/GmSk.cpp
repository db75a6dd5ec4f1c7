#include "Ui/Controls/Skill/GmSk.h"

#include <algorithm>
#include <cmath>

#include "Base/rtl/Log.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliProgress.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstMatch.h"
#include "Const/ConstMission.h"
#include "Settings/Pref.h"

namespace {

enum : TextId {
    kTextRange = 859,
    kTextWithCaption = 876,
    kTextWithoutCaption = 877,
    kTextByAttribute = 878,
    kTextByTitle = 70166,
};
constexpr uint32_t kHighestBoughtRank = 12, kHighestRankFromTitle = 15;

uint32_t GetSkillRankFromTitle(uint32_t trackId) {
    const ChCliTitleTrack& track = ChCliGetTitleTrack(trackId);
    const ChCliTitleName& reached = ChCliGetTitleName(track.Title());
    const bool isDescribed = track.RankCount() && !reached.name.empty();  // false until the server has described both
    if (!track.Value() || !isDescribed) return 0;
    // Half of a title's ranks are enough for the highest rank in its skills.
    return uint32_t(std::min<uint64_t>(uint64_t(reached.rank) * 2 * kHighestRankFromTitle / track.RankCount(),
                                       kHighestRankFromTitle));
}

// The captions for a kind of skill. 0: no caption.
struct Captions {
    struct Pair {
        TextId For(bool isElite) const { return isElite ? elite : usual; }
        TextId usual = 0, elite = 0;
    };
    uint32_t key;  // the skill's type in kTypes; in the other tables, what their names say
    Pair plain, halfRange = {}, touch = {};
};
constexpr uint32_t kDisguise = 29;
constexpr Captions kTypes[] = {
    // Types without a name have no rules of their own. Attacks and global skills have their own tables below.
    {1, {34036, 34036}},
    {2, {931, 931}},
    {kSkillTypeStance, {956, 957}},
    {kSkillTypeCurse, {948, 949}, {64890, 71977}, {64891, 64889}},
    {5, {946, 947}, {64887, 71976}, {64888, 64886}},
    {kSkillTypeBlessing, {950, 951}},
    {7, {936, 937}, {82819, 82818}, {64885, 64884}},
    {kSkillTypeCondition, {940, 941}},
    {9, {32224, 32225}},
    {10, {960, 961}, {71979, 71978}, {64895, 64894}},
    {11, {32222, 32223}},
    {12, {952, 953}},
    {13, {52243, 52243}},
    {kSkillTypeShout, {944, 945}},
    {kSkillTypePlain, {942, 943}},
    {kSkillTypePassive, {kTextEmpty, kTextEmpty}},
    {18, {kTextEmpty, kTextEmpty}},
    {19, {923, 924}},
    {kSkillTypePetAttack, {938, 939}},
    {21, {958, 959}},
    {23, {32219, 32219}},
    {24, {32220, 32221}},
    {kSkillTypeWeaponSpell, {954, 955}},
    {26, {38863, 39729}},
    {kSkillTypeChant, {36382, 36383}},
    {28, {18450, 18451}},
    {kDisguise, {51773, 51773}},
};
constexpr Captions kAttacksByWeapons[] = {
    {kSkillWeaponsAll, {911, 912}},
    {kSkillWeaponAxe, {913, 914}},
    {kSkillWeaponBow, {915, 916}, {64883, 71973}},
    {kSkillWeaponHammer, {917, 918}},
    {kSkillWeaponSword, {921, 922}},
    {kSkillWeaponsMelee, {919, 920}},
    {kSkillWeaponScythe, {36630, 36631}},
    {kSkillWeaponSpear, {36632, 36633}, {}, {71975, 71974}},
    {kSkillWeaponsRanged, {40705, 40706}},
};
// These attacks are made with daggers.
constexpr Captions kAttacksByComboState[] = {{1, {927, 928}}, {2, {929, 930}}, {3, {925, 926}}};
// Only two professions and one title have global skills.
constexpr Captions kGlobalsByProfession[] = {{2, {932, 933}}, {8, {934, 935}}};
constexpr Captions kGlobalOfTitle = {40, {73526, 73527}}, kFlashBlessing = {kSkillTypeBlessing, {92313, 92312}};

const Captions* Find(std::span<const Captions> table, uint32_t key) {
    const auto found = std::ranges::find(table, key, &Captions::key);
    return found == table.end() ? nullptr : &*found;
}

const Captions* FindAttackCaptions(const SkillRecord& skill) {
    // Attacks with any melee weapon are described by their weapons, even if they have a combo state.
    constexpr uint32_t kLastComboState = 3;
    const bool isStateValid = skill.comboState <= kLastComboState;  // an invalid one is logged at the end
    const bool isByWeapons = !skill.comboState || (skill.weapons == kSkillWeaponsMelee && isStateValid);
    if (isByWeapons) {
        if (const Captions* found = Find(kAttacksByWeapons, skill.weapons)) return found;
        LogPrintf(kLogProblem,
                  "There is no string to describe an attack skill with attackCompat flags of 0x%04x. (skill %u)",
                  skill.weapons, skill.id);
        return nullptr;
    }
    if (const Captions* found = Find(kAttacksByComboState, skill.comboState);
        found && skill.weapons == kSkillWeaponDaggers)
        return found;
    LogPrintf(kLogProblem,
              "There is no string to describe an attack skill that provides combo state %u and has attackCompat flags "
              "of 0x%04x. (skill %u)",
              uint32_t(skill.comboState), skill.weapons, skill.id);
    return nullptr;
}

const Captions* FindGlobalCaptions(const SkillRecord& skill) {
    if (skill.title == kGlobalOfTitle.key) return &kGlobalOfTitle;
    if (const Captions* found = Find(kGlobalsByProfession, skill.profession)) return found;
    LogPrintf(kLogProblem,
              "There is no string to describe a global skill that is associated with profession %u and title %u. "
              "(skill %u)",
              uint32_t(skill.profession), uint32_t(skill.title), skill.id);
    return nullptr;
}

const Captions* FindCaptions(const SkillRecord& skill) {
    if (skill.type == kSkillTypeAttack) return FindAttackCaptions(skill);
    if (skill.type == kSkillTypeGlobal) return FindGlobalCaptions(skill);
    if (skill.type == kSkillTypeBlessing && skill.flags & kSkillKeepsAction) return &kFlashBlessing;
    return Find(kTypes, skill.type);
}

CodedString DescribeNumber(const SkillScale& scale, uint32_t lowRank, uint32_t highRank) {
    const uint32_t low = ConstSkillScaleValue(lowRank, scale.atRank0, scale.atRank15);
    const uint32_t high = ConstSkillScaleValue(highRank, scale.atRank0, scale.atRank15);
    const CodedString number =
        low == high ? TextEncodeNumber(low) : TextEncodeFormat(kTextRange, {{kNum1, low}, {kNum2, high}});
    return scale.atRank0 == scale.atRank15 ? number : GmSkColorText(u"<c=#8fff8f>", number);
}

CodedString DescribeAttribute(const SkillRecord& skill) {
    if (skill.title != kTitleNone)
        return TextEncodeFormat(kTextByTitle, {{kCoded1, TextEncodeId(ConstTitleGet(skill.title))}});
    if (skill.attribute == kAttributeNone || skill.type == kSkillTypeCondition) return TextEncodeId(kTextEmpty);
    return TextEncodeFormat(kTextByAttribute, {{kCoded1, TextEncodeId(ConstAttribGetName(skill.attribute))}});
}

CodedString GmSkBuildDescription(uint32_t id, uint32_t lowRank, uint32_t highRank, bool isConcise) {
    const SkillRecord& skill = ConstSkillGet(id);
    auto number = [=](const SkillScale& scale) { return DescribeNumber(scale, lowRank, highRank); };
    const CodedString body = TextEncodeFormat(
        isConcise ? skill.conciseDescription : skill.description,
        {{kCoded1, number(skill.scaleA)}, {kCoded2, number(skill.scaleB)}, {kCoded3, number(skill.scaleC)}});
    const TextId caption = GmSkGetTypeCaptionId(id);
    if (caption == kTextEmpty)
        return TextEncodeFormat(kTextWithoutCaption, {{kCoded1, body}, {kCoded2, DescribeAttribute(skill)}});
    return TextEncodeFormat(kTextWithCaption,
                            {{kCoded1, TextEncodeId(caption)}, {kCoded2, body}, {kCoded3, DescribeAttribute(skill)}});
}

}  // namespace

uint32_t UiSkillGetImageFile(uint32_t skill) {
    const SkillRecord& record = ConstSkillGet(skill);
    return record.chineseImage && MsCliHomeRegionIsChina() ? record.chineseImage : record.image;
}

float GmSkGetActivationTime(uint32_t skill) { return ConstSkillGet(skill).activationSeconds; }

uint32_t GmSkGetAttributeRank(uint32_t skill, AgentId agent) {
    EdCheck(skill && agent);
    const SkillRecord& record = ConstSkillGet(skill);
    if (record.title != kTitleNone) return agent == ChCliGetOwnAgentId() ? GetSkillRankFromTitle(record.title) : 0;
    return record.attribute == kAttributeNone ? 0 : uint32_t(std::max(0, ChCliAttribGet(agent, record.attribute).rank));
}

uint32_t GmSkGetUsualForm(uint32_t skill) {
    const SkillRecord& record = ConstSkillGet(skill);
    const bool isPvpForm = record.flags & kSkillIsPvpVersion;
    return isPvpForm && record.alternative != kSkillNone ? record.alternative : skill;
}

uint32_t GmSkGetPvpForm(uint32_t skill) {
    const SkillRecord& record = ConstSkillGet(skill);
    const bool isPvpForm = record.flags & kSkillIsPvpVersion;
    return !isPvpForm && record.alternative != kSkillNone ? record.alternative : skill;
}

uint32_t GmSkGetSealedSeed() { return ConstSealedDeckIsMap(MsCliGetMapId()) ? PrefGetValue(kPrefSealedSeed) : 0; }

bool GmSkIsInSealedDeck(uint32_t skill, uint32_t seed) {
    const SkillRecord& record = ConstSkillGet(skill);
    const bool isElite = record.flags & kSkillElite;
    return ConstSealedDeckContains(skill, seed, record.profession, isElite) ||
           ConstSealedDeckContains(skill, seed, 0, isElite);
}

bool GmSkIsUsableHere(uint32_t skill) {
    constexpr uint32_t kMapTypeWithLevels = 1, kTopLevel = 20;
    const uint32_t map = MsCliGetMapId();
    if (!skill || map == kMapNone) return true;
    const uint32_t flags = ConstSkillGet(skill).flags;
    const MapRecord& rules = ConstMissionGet(map);
    if (flags & kSkillRestricted && rules.flags & kMapIsPvp) return false;
    const bool isForLowLevels = rules.type == kMapTypeWithLevels && rules.highestLevel != kTopLevel;
    if (flags & kSkillElite && isForLowLevels) return false;

    const uint32_t seed = GmSkGetSealedSeed();
    if (!seed || ConstSealedDeckIsOpenMap(map)) return true;  // no deck limits the skills
    const uint32_t usual = GmSkGetUsualForm(skill);
    const SkillRecord& record = ConstSkillGet(usual);
    if (record.flags & kSkillElite && record.profession != ChCliGetPrimaryProfession(ChCliGetOwnAgentId()))
        return false;
    return GmSkIsInSealedDeck(usual, seed);
}

CodedString GmSkGetName(uint32_t skill) { return TextEncodeId(ConstSkillGet(skill).name); }

CodedString GmSkGetAttributeLabel(uint32_t skill) {
    const uint32_t attribute = ConstSkillGet(skill).attribute;
    return TextEncodeId(attribute == kAttributeNone ? kTextEmpty : ConstAttribGetName(attribute));
}

TextId GmSkGetTypeCaptionId(uint32_t skill, bool isPlain) {
    const SkillRecord& record = ConstSkillGet(skill);
    if (record.type == kDisguise && MsCliMapGivesSkills()) return kTextEmpty;
    const Captions* captions = FindCaptions(record);
    if (!captions) return kTextUnknown;
    if (isPlain) return captions->plain.usual;

    // Concise descriptions don't mention the range, so the caption does.
    const bool isElite = record.flags & kSkillElite, tellsRange = PrefGetFlag(kPrefConciseText);
    const TextId touch = captions->touch.For(isElite), halfRange = captions->halfRange.For(isElite);
    if (tellsRange && record.flags & kSkillNeedsTouch && touch) return touch;
    if (tellsRange && record.flags & kSkillHasHalfRange && halfRange) return halfRange;
    return captions->plain.For(isElite);
}

CodedString GmSkGetTypeCaptionText(uint32_t skill) {
    constexpr bool kIsPlain = true;
    return TextEncodeId(GmSkGetTypeCaptionId(skill, kIsPlain));
}

CodedString GmSkGetDescriptionTextRange(uint32_t skill, bool isConcise) {
    const bool isByTitle = ConstSkillGet(skill).title != kTitleNone;
    return GmSkBuildDescription(skill, 0, isByTitle ? kHighestRankFromTitle : kHighestBoughtRank, isConcise);
}

CodedString GmSkGetDescriptionText(uint32_t skill) {
    return GmSkGetDescriptionTextRange(skill, PrefGetFlag(kPrefConciseText));
}

CodedString GmSkGetDescriptionTextAtRank(uint32_t skill, uint32_t rank) {
    return GmSkBuildDescription(skill, rank, rank, PrefGetFlag(kPrefConciseText));
}

CodedString GmSkGetDescriptionTextFor(uint32_t skill, AgentId agent) {
    return agent ? GmSkGetDescriptionTextAtRank(skill, GmSkGetAttributeRank(skill, agent))
                 : GmSkGetDescriptionText(skill);
}

void GmSkFollowDescription(NoticeListener& listener, std::function<GmSkOfAgent()> shown,
                           std::function<void()> refresh) {
    listener.Listen(kChCliAttribChanged, [=](const ChCliAttribChanged& change) {
        const GmSkOfAgent now = shown();
        if (change.agent == now.agent && change.entry.attribute == ConstSkillGet(now.skill).attribute) refresh();
    });
    listener.Listen(kChCliTitleTrackChanged, [=](uint32_t track) {
        if (track == ConstSkillGet(shown().skill).title) refresh();
    });
    listener.Listen(kPrefFlagChanged, [=](const PrefChange& change) {
        if (change.index == kPrefConciseText) refresh();
    });
}

CodedString GmSkColorText(const char16_t* tag, CodedString text) {
    return TextConcat(TextConcat(TextEncodePlain(tag), text), TextEncodePlain(u"</c>"));
}

CodedString GmSkFormatSeconds(float seconds) {
    constexpr const char16_t* kFractions[] = {u"\u00BC", u"\u00BD", u"\u00BE"};
    EdCheck(seconds >= 0);
    auto quarters = uint32_t(std::lrint(seconds * 4));
    if (seconds > 0 && quarters == 0) quarters = 1;  // otherwise a very short time would have no text
    const CodedString whole = quarters >= 4 ? TextEncodeNumber(quarters / 4) : TextEncodeId(kTextEmpty);
    return quarters % 4 ? TextAppendFormat(whole, kTextPlain, {{kStr1, kFractions[quarters % 4 - 1]}}) : whole;
}
