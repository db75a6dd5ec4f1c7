// Celebrates what the player has completed, with a model, a title and the rewards.
#include "Base/rtl/NameKey.h"
#include "Base/rtl/Owned.h"
#include "Client/ChatLine.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Const/ConstMission.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlModel.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"

namespace {

struct Celebration {
    uint32_t model = 0;  // 0: none
    uint32_t sequence = 0;
};
constexpr uint32_t kHardModeModel = 293044;
constexpr uint32_t kGoalSequence = NameKey("mgoalpx"), kBonusSequence = NameKey("mgoalsx"),
                   kSilverSequence = NameKey("silver");

bool IsInFirstCampaign() {
    const uint32_t region = MsCliGetMapRegionKind();
    return region == kRegionOfFirstCampaign || region == kRegionOfBeginners;
}

// Missions of the later campaigns are rated from 1 to 3.
Celebration ForRating(uint32_t rating) {
    constexpr uint32_t kSecondCampaignModel = 175190, kLaterModel = 229493;
    constexpr uint32_t kRatings[] = {NameKey("bronze"), kSilverSequence, NameKey("gold")};
    const uint32_t region = MsCliGetMapRegionKind();
    if (rating < 1 || rating > 3 || IsInFirstCampaign() || region == kRegionOfArenas) return {};
    if (PyCliIsInHardMode()) return {kHardModeModel, rating == 1 ? kGoalSequence : kRatings[rating - 1]};
    return {region == kRegionOfSecondCampaign ? kSecondCampaignModel : kLaterModel, kRatings[rating - 1]};
}

// Missions of the first campaign have a goal and a bonus, a bit for each.
constexpr uint32_t kGoal = 1, kBonus = 2;
Celebration ForGoals(uint32_t before, uint32_t now) {
    constexpr uint32_t kModel = 9179, kGoalAfterBonus = NameKey("mgoalps"), kBonusAfterGoal = NameKey("mgoalsp");
    constexpr uint32_t kHardModeSequences[] = {0, kGoalSequence, kBonusSequence,
                                               kSilverSequence};  // by the bits in `all`
    if (!IsInFirstCampaign()) return {};
    if (PyCliIsInHardMode()) {
        const uint32_t all = (before | now) & (kGoal | kBonus);
        return all ? Celebration{kHardModeModel, kHardModeSequences[all]} : Celebration{};
    }
    if (now & kGoal) return {kModel, before & kBonus ? kGoalAfterBonus : kGoalSequence};
    if (now & kBonus) return {kModel, before & kGoal ? kBonusAfterGoal : kBonusSequence};
    return {};
}

Celebration CelebrationOf(const GmCompletion& completion) {
    constexpr uint32_t kDone = NameKey("iactiv");
    switch (completion.kind) {
        case GmCompletion::kQuest: return {301094, kDone};
        case GmCompletion::kChallenge: return {301107, kDone};
        case GmCompletion::kMission: return ForRating(completion.record.rating);
        case GmCompletion::kGoals: return ForGoals(completion.record.goals, completion.record.newGoals);
        default: return {kHardModeModel, NameKey("complet")};  // kArea: the same model, in any mode
    }
}

// Returns the text for a reward of experience, gold and skill points.
CodedString SpecialText(const ChCliReward& reward) {
    constexpr TextId kTextExperience = 1237, kTextAndGold = 61802, kTextAndPoints = 64899, kTextAndBoth = 61803;
    const auto [experience, gold, points] = reward.values;
    if (!gold && points) return TextEncodeFormat(kTextAndPoints, {{kNum1, experience}, {kNum2, points}});
    if (!experience) return TextEncodeId(kTextUnknown);
    if (gold && points) return TextEncodeFormat(kTextAndBoth, {{kNum1, experience}, {kNum2, gold}, {kNum3, points}});
    if (gold) return TextEncodeFormat(kTextAndGold, {{kNum1, experience}, {kNum2, gold}});
    return TextEncodeFormat(kTextExperience, {{kNum1, experience}});
}

CodedString RewardText(TextId text, const ChCliReward& reward) {
    constexpr TextId kUnits[] = {kTextUnknown, 33633, 33635, 33634};  // by the reward's kind
    const TextId unit = reward.kind < std::size(kUnits) ? kUnits[reward.kind] : kTextUnknown;
    const TextId map = MsCliGetMapId() < kConstMaps ? ConstMissionGet(MsCliGetMapId()).name : kTextUnknown;
    return TextEncodeFormat(text, {{kNum1, reward.values[0]},
                                   {kNum2, reward.values[1]},
                                   {kNum3, reward.values[2]},
                                   {kCoded1, TextEncodeId(unit)},
                                   {kCoded2, TextEncodeId(map)}});
}

class QuestComplete : public UiWindow {
    enum Child { kTitle, kRewards, kModel };    // each disappears when the timer with its number ends
    static constexpr uint32_t kTimerCheck = 3;  // destroys this frame once nothing is left in it

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        FrameSetTimer(Frame(), kTimerCheck, 1);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        constexpr TextId kTextGoalReached = 1235, kTextBonusReached = 1236;
        if (code != GmQuestCompleteShow) return false;
        const GmCompletion completion = GmQuestCompleteShow.Read(data);
        const ChCliCompletion& record = completion.record;
        for (Child id : {kTitle, kRewards, kModel}) {
            FrameKillTimer(Frame(), id);
            DestroyChild(id);
        }
        Play(CelebrationOf(completion));
        if (record.title && *record.title) {
            AddText(kTitle, record.title);
            ShowInChat(record.title);
        }
        if (completion.kind == GmCompletion::kGoals && record.newGoals & kGoal)
            ShowInChat(TextEncodeId(kTextGoalReached));
        if (completion.kind == GmCompletion::kGoals && record.newGoals & kBonus)
            ShowInChat(TextEncodeId(kTextBonusReached));
        // The chat doesn't repeat the rewards of a quest.
        if (!record.rewards.empty()) ListRewards(record.rewards, completion.kind != GmCompletion::kQuest);
        return true;
    }
    static void ShowInChat(CodedString text) { CommCliShowCodedText(kChatSystem, text); }

    // Plays the celebration's model. Until its file arrives, the model has no sequences, and the texts appear without
    // it.
    void Play(const Celebration& celebration) const {
        constexpr GrColorBytes kWhite = {255, 255, 255};
        if (!celebration.model) return;
        const FileName name = FileIdToName(celebration.model);
        const Owned model(ModelCreate(name, {}, kModelFullDetail | kModelNoImpostor | kModelIsSilent));
        const ModelSequenceRange found = model ? ModelFindSequences(model, celebration.sequence) : ModelSequenceRange{};
        if (!found.count) return;
        const HFrame view = FrameCreate(Frame(), kFrView | kFrFillsParent, kModel, Ctl3dModelProc);
        FrameIgnoreMouse(view);
        FrameSetSortKey(view, -1);
        Ctl3dModelSetFieldOfView(view, 1.309f);  // 75 degrees
        Ctl3dModelSetEye(view, {0, 250, -35});
        Ctl3dModelSetLight(view, {{1, -1, 1}, kWhite, 1, kWhite, 0.5f});
        Ctl3dModelSetModel(view, name);
        Ctl3dModelPlaySequence(view, {kModelPlayOnce, celebration.sequence});
        FrameSetTimer(Frame(), kModel, ModelGetSequenceInfo(model, found.first).seconds);
    }
    void AddText(Child id, CodedString text) const {
        constexpr float kSeconds = 7;
        const HFrame panel = FrameCreate(Frame(), kUiStacked, id, CtlTextMlProc);
        FrameSetFont(panel, id == kTitle ? kStyleTitle : kStyleButton);
        FrameHandlerPush(panel, UiCtlTipProc, 0);
        FrameIgnoreMouse(panel);
        CtlTextMlSetText(panel, text);
        FrameFade(panel, kFrFadeFromStart, 0, 1, 1);
        FrameSetTimer(Frame(), id, kSeconds);
    }
    void ListRewards(std::span<const ChCliReward> rewards, bool alsoInChat) const {
        constexpr TextId kTextHeading = 33631, kTextLine = 33630, kTextChatLine = 33632;
        if (rewards[0].kind == ChCliReward::kExperienceAndGold) {
            AddText(kRewards, SpecialText(rewards[0]));
            if (alsoInChat) ShowInChat(SpecialText(rewards[0]));
            return;
        }
        CodedString list = TextEncodeId(kTextHeading);
        for (const ChCliReward& reward : rewards) {
            list = TextConcat(TextAppendId(list, kTextLineBreak), RewardText(kTextLine, reward));
            if (alsoInChat) ShowInChat(RewardText(kTextChatLine, reward));
        }
        AddText(kRewards, list);
    }

    void OnTimer(const FrTimer& timer) override {
        if (timer.id == kModel)
            DestroyChild(kModel);
        else if (timer.id != kTimerCheck)
            FrameFadeOutAndDestroy(Get(int32_t(timer.id)), 1);
        else if (FrameEnumChild(Frame(), FrEnum::kFirst))
            FrameSetTimer(Frame(), kTimerCheck, 1);
        else
            FrameDestroy(Frame());
    }
    void OnArrange(const FrArrange& area) override {
        const float bar = GmCinematicBarHeight(area.ClientSize());
        UiStack stack(area);
        stack.Gap(kMarginsTop, bar + 70);
        stack.Gap(kMarginsBottom, bar + 60);
        stack.Place(Get(kTitle), kMarginsTop | kMarginsCenter);
        stack.Place(Get(kRewards), kMarginsBottom | kMarginsCenter);
    }
};

}  // namespace

UserWord GmQuestCompleteProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<QuestComplete>(msg, data, result);
}
