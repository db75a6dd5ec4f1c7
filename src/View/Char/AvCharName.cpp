// The part of AvCharView that gives the character's name and colour, and decides which masks (AvMasks.h) include it.
#include "Client/Char/ChCliProgress.h"
#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliDisplay.h"
#include "Const/ConstColor.h"
#include "View/Char/AvChar.h"

namespace {

constexpr TextId kTextCorpse = 2027, kTextTagged = 2067, kTextTaggedOwnGuild = 2068, kTextTaggedAlliance = 32577;

constexpr uint32_t kGrey = 0xFFA0A0A0, kRed = 0xFFFF0000, kGreen = 0xFF00FF00, kLime = 0xFFA0FF00;
constexpr uint32_t kOwnInTown = 0xFF40FF40, kGroupedInTown = 0xFF6060FF, kAloneInTown = 0xFF9BBEFF;

uint32_t WithAlpha(uint32_t color, uint32_t alpha) { return (color & 0xFFFFFF) | alpha << 24; }

uint32_t Dimmed(uint32_t color) {
    uint32_t dimmed = color & 0xFF000000;
    for (int shift : {0, 8, 16}) dimmed |= (color >> shift & 0xFF) * 3 / 4 << shift;
    return dimmed;
}

bool HasSides() { return MsCliGetInstanceType() == kInstanceField && MsCliGetMemberCount() > 1; }

TextId TaggedTextFor(uint32_t guild) {
    if (AvMapGetInstanceType() != kAvInTown) return kTextTagged;
    if (guild == GuCliGetOwnGuildIndex()) return kTextTaggedOwnGuild;
    // The kinds after kInvited are those of guilds that have joined.
    const bool isInAlliance = GuCliGuildIsAllied(guild) && GuCliAllianceGetKind(guild) > AllianceKind::kInvited;
    return isInAlliance ? kTextTaggedAlliance : kTextTagged;
}

}  // namespace

uint32_t AvCharView::GetColor(bool isForText) const {
    if (IsPlayer() && AvMapGetInstanceType() == kAvInTown) {
        if (m_isOwn) return kOwnInTown;
        const uint32_t partySize = ChCliPlayerGetGroupBlock(m_player).partySize;
        return partySize > 1 ? kGroupedInTown : kAloneInTown;
    }
    if (AvMapGetInstanceType() == kAvInField && AvMapShowsTeamColors()) {
        if (const uint32_t team = vitals.Reported().teamColor) {
            const uint32_t color = isForText ? ConstColorGetTeamTextColor(team) : ConstColorGetTeamColor(team);
            return m_isDead ? Dimmed(color) : color;
        }
        if (IsHostile() && HasSides()) return kGrey;  // hostile, but of no side
    }
    return m_isDead ? kGrey : IsHostile() ? kRed : m_allegiance == kAllegianceBystander ? kLime : kGreen;
}

AvMarkStyle AvCharView::GetMarkStyle(bool isTarget) const {
    return {WithAlpha(GetColor(), isTarget ? 0xC0 : 0x60),
            AvMapShowsTeamColors() && IsHostile() ? AvMarkShape::kTurning : AvMarkShape::kPulsing};
}

CodedString AvCharView::GetDisplayName() const {
    const CodedString name = ChCliAgentGetNameText(Id());
    if (!IsPlayer()) return m_isDead ? TextEncodeFormat(kTextCorpse, {{kCoded1, name}}) : name;
    const uint32_t guild = m_isOwn && ChCliOwnTagSuppressed() ? 0 : vitals.Reported().guild;
    const char16_t* tag = guild ? GuCliGuildGetTag(guild) : nullptr;
    return tag && *tag ? TextEncodeFormat(TaggedTextFor(guild), {{kCoded1, name}, {kStr2, tag}}) : name;
}

AvDescription AvCharView::Describe(bool withSecondLine) {
    const uint32_t color = GetColor(kForText);
    AvDescription description = {.name = GetDisplayName(), .color = color, .nearColor = WithAlpha(color, 0xC0)};
    if (withSecondLine && IsPlayer() && AvMapGetInstanceType() == kAvInTown)
        if (const uint32_t title = ChCliPlayerGetTitle(m_player)) {
            constexpr bool kWithRank = true;
            description.secondLine = ChCliGetTitleLabel(title, IsFemale(), kWithRank);
            description.secondColor = Dimmed(color);
        }
    return description;
}

uint32_t AvCharView::GetProfession(uint32_t which) const {
    const uint32_t reported = vitals.Shown().professions[which];
    const bool isInRecord = which == 0 && Record().flags & (kCharHasProfession | kCharHero | kCharHenchman);
    return !reported && isInRecord ? Record().primary : reported;
}

std::optional<AvRank> AvCharView::Filter(uint32_t mask) const {
    constexpr AvMask kByAllegiance[] = {kAvAllies, kAvAnimals, kAvHostiles, kAvNeutrals, kAvMinions, kAvBystanders};
    const uint32_t flags = Record().flags, row = m_allegiance - kAllegianceAlly;
    const uint32_t reasons = kByAllegiance[row] | (IsPlayer() ? kAvPlayers : 0u) |
                             (flags & kCharHenchman ? kAvHenchmen : 0u) |
                             (attachments.HasMarker() ? kAvWithMarker : 0u);
    // The masks that exclude the dead follow one another in the order of kByAllegiance, as do those for the living.
    const uint32_t objections = (m_isDead ? kAvNoDeadAllies : kAvNoLivingAllies) << row |
                                (m_isDead && HasStatus(kStatusCorpseUsed) ? kAvNoUsedCorpses : 0u) |
                                (m_isControlled ? kAvNotControlled : 0u);
    const bool hasVanished = m_isDead && !(flags & kCharLeavesCorpse);
    if (flags & kCharIsUnselectable || hasVanished || !(mask & reasons) || mask & objections) return {};
    const bool comesLast =
        (m_isDead && mask & kAvDeadLast) || (m_allegiance == kAllegianceBystander && mask & kAvBystandersLast);
    return comesLast ? kAvRanksLast : kAvRanksFirst;
}
