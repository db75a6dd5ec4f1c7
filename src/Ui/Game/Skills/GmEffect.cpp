#include "Ui/Game/Skills/GmEffect.h"

#include <cmath>

#include "Base/rtl/Log.h"
#include "Const/ConstSkill.h"
#include "Ui/Game/Common/GmRecent.h"
#include "Ui/Game/Skills/GmEffectIcon.h"
#include "Ui/Kit/UiPicture.h"

namespace {

// A skill's icon has the id kFirstSkill + skill. In strips with kEffectsAreUpkeep, the ids are kFirstUpkeep + buff.
enum IconId : int32_t { kArea = 1, kCounter, kMorale, kFirstSkill, kFirstUpkeep = kFirstSkill + 0x1000000 };

// The icons are sorted by group. The user data of an icon's frame is the icon's group.
enum Group : UserWord { kOfArea, kOfMorale, kOfCounter, kOfUpkeep, kOfFirstType };
Group GetGroup(uint32_t skill) {
    // Icons are sorted in the order of these types. All other types share the group after them. The numbers are types
    // that have no name in SkillType.
    constexpr uint32_t kTypes[] = {
        kSkillTypeCondition, kSkillTypeCurse, kSkillTypeGlobal, 5, 10, kSkillTypeStance, 19, 12, kSkillTypeBlessing};
    const uint32_t type = ConstSkillGet(skill).type;
    const bool isUnknown = !type || type >= kSkillTypes;
    if (isUnknown) {
        LogPrintf(kLogProblem,
                  "GmEffect::ActivateEffect() ERROR: Skill type %u could not be assigned to a sort group. (Skill: %u) "
                  "\n PLEASE REPORT THIS ERROR IN THE FORUMS!",
                  type, skill);
        return Group(kOfFirstType + std::size(kTypes) + 1);  // behind all other icons
    }
    return Group(kOfFirstType + UserWord(std::ranges::find(kTypes, type) - kTypes));
}

class Strip : public UiWindow {
    bool IsUpkeep() const { return FrameGetStyle(Frame(), kEffectsAreUpkeep); }

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        if (IsUpkeep())
            return Listen(kChCliCausedBuffAdded, [this](const ChCliBuffAdded<BuffSourceEntry>& added) {
                if (added.agent == m_agent) AddUpkeep(added.entry);
            });
        Listen(kChCliSufferedBuffAdded, [this](const ChCliBuffAdded<BuffTargetEntry>& added) {
            if (added.agent == m_agent) AddEffect(added.entry);
        });
        Listen(kChCliDisplayValueChanged, [this] { AddStatus(); });
        Listen(kChCliMoraleChanged, [this] { AddStatus(); });
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == EffectsWatch) {
            m_agent = EffectsWatch.Read(data);
            Rebuild();
        }
        if (code == EffectsSetCellSize && Assign(m_cell, EffectsSetCellSize.Read(data))) Rearrange();
        return false;
    }

    void Rebuild() {
        FrameDestroyChildren(Frame());
        if (!m_agent) return;
        uint32_t cursor = 0;
        if (IsUpkeep()) {
            while (const BuffSourceEntry* entry = ChCliBuffSourceEnumNext(m_agent, cursor)) AddUpkeep(*entry);
            return;
        }
        AddStatus();
        while (const BuffTargetEntry* entry = ChCliBuffTargetEnumNext(m_agent, cursor)) AddEffect(*entry);
    }
    void AddStatus() {
        if (m_agent && ChCliAgentGetDisplayValue(m_agent))
            FindOrAdd(kCounter, GmEffectCounterIconProc, kOfCounter, {m_agent});
        if (m_agent && EffectGetMoraleChange(m_agent)) FindOrAdd(kMorale, GmEffectMoraleIconProc, kOfMorale, {m_agent});
    }
    void AddUpkeep(const BuffSourceEntry& entry) {
        FindOrAdd(kFirstUpkeep + int32_t(entry.buff), GmEffectUpkeepIconProc, kOfUpkeep,
                  {m_agent, entry.skill, entry.buff, entry.target});
    }
    void AddEffect(const BuffTargetEntry& entry) {
        constexpr uint32_t kSkillOfHardMode = 1912;
        if (entry.skill == kSkillOfHardMode)
            FindOrAdd(kArea, GmEffectAreaIconProc, kOfArea, {m_agent});
        else
            EffectIconAdd(FindOrAdd(kFirstSkill + int32_t(entry.skill), GmEffectSkillIconProc, GetGroup(entry.skill),
                                    {m_agent, entry.skill}),
                          entry);
        // Conditions don't count among the latest skills, on which the help guide offers articles.
        if (ConstSkillGet(entry.skill).type != kSkillTypeCondition) GmHelpGuideNoteSkill(entry.skill);
    }
    HFrame FindOrAdd(int32_t id, FrameProc proc, Group group, const EffectIconSubject& subject) {
        if (Get(id)) return Get(id);
        const HFrame icon = FrameCreate(Frame(), kFrArrangedByParent | kFrSizesParent, id, proc, UserWord(&subject));
        FrameSetUserData(icon, group);
        PlaceTip(icon);
        MoveToEndOfGroup(icon);
        Pop(icon);
        return icon;
    }

    bool MoveToEndOfGroup(HFrame icon) const {  // false: it is already there
        const std::vector<HFrame> icons = UiGetChildren(Frame());
        const auto laterGroup =
            std::ranges::find_if(icons, [=](HFrame other) { return FrameGetUserData(other) > FrameGetUserData(icon); });
        const HFrame next = laterGroup == icons.end() ? 0 : *laterGroup;
        if (FrameEnumChild(Frame(), FrEnum::kNext, icon) == next) return false;
        FrameReorder(icon, kFrBefore, next);
        FrameInvalidateLayout(Frame());
        return true;
    }
    void Pop(HFrame icon) {
        EffectIconPop(icon);
        ++m_topKey;
        FrameSetSortKey(icon, m_topKey);
    }
    void OnChildNotify(const FrNotify& notify) override {
        // An icon that is already at the end of its group stays quiet.
        if (notify.code == kEffectIconRenewed && MoveToEndOfGroup(notify.child)) Pop(notify.child);
        if (notify.code == kEffectIconEnded) FrameDestroy(notify.child);
    }

    // The icons begin in the corner that is nearest to a corner of the screen.
    void OnLayout(const FrPlaced& placed) override {
        const Vec2 middle = UiGetMiddleInScreenFractions(Frame(), placed);
        const bool isTall = placed.height > placed.width;
        if (!Assign(m_corner, {middle.x >= 0.5f, middle.y < 0.5f, isTall})) return;
        for (const HFrame icon : UiGetChildren(Frame())) PlaceTip(icon);
        FrameInvalidateLayout(Frame());
    }
    void PlaceTip(HFrame icon) const {
        constexpr uint32_t kSideways = kFrTipLeft | kFrTipRight, kUpright = kFrTipTop | kFrTipBottom;
        const uint32_t inward =
            (m_corner.isRight ? kFrTipLeft : kFrTipRight) | (m_corner.isLow ? kFrTipTop : kFrTipBottom);
        // Flips one direction, so that the tooltip appears beside a tall strip, and above or below a wide one.
        const uint32_t flipped = inward ^ (m_corner.isTall ? kSideways : kUpright);
        FrameSetTooltipPlacement(icon, inward, flipped);
    }

    float GetCell(Vec2 room) const { return std::max(1.0f, std::min({room.x, room.y, m_cell})); }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = measure.Available();
        if (FrameGetStyle(Frame(), kEffectsFillRoom)) return;
        const float cell = GetCell(measure.Available()), count = float(UiGetChildren(Frame()).size());
        const float length = std::max(measure.width, measure.height);
        const float thickness = std::min(measure.width, measure.height);
        const float lines = std::max(1.0f, std::floor(thickness / cell));
        const float perLine = length >= 2 * cell ? std::ceil(count / lines) : 1;
        const Vec2 wide = Vec2{perLine, std::min(lines, count)} * cell;
        *measure.wanted = measure.width >= measure.height ? wide : Vec2{wide.y, wide.x};
    }
    void OnArrange(const FrArrange& arrange) override {
        const float cell = GetCell(arrange.ClientSize());
        const bool isOneLine = std::min(arrange.width, arrange.height) < 2 * cell;
        const uint32_t perLine = isOneLine ? UINT32_MAX : uint32_t(std::max(arrange.width, arrange.height) / cell);
        for (uint32_t index = 0; const HFrame icon : UiGetChildren(Frame())) {
            Vec2 way = Vec2{float(index % perLine), float(index / perLine)} * cell;
            if (arrange.height > arrange.width) std::swap(way.x, way.y);
            FrameSetRect(icon,
                         {m_corner.isRight ? arrange.width - cell - way.x : way.x,
                          m_corner.isLow ? way.y : arrange.height - cell - way.y},
                         {cell, cell});
            ++index;
        }
    }

    struct Corner {
        bool isRight = false, isLow = false, isTall = false;
        bool operator==(const Corner&) const = default;
    } m_corner;
    AgentId m_agent = 0;
    float m_cell = 52;
    int32_t m_topKey = 0;
};

}  // namespace

UserWord GmEffectProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Strip>(msg, data, result); }
