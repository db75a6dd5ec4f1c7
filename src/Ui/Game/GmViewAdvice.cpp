// Messages that the game view shows by itself: errors, and lines in the chat about things that are easy to miss.
#include "Client/Account/AcctCli.h"
#include "Client/Account/Friend.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliHeroes.h"
#include "Client/Char/ChCliProgress.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/Chat/Chat.h"
#include "Client/Mission/MsCli.h"
#include "Client/Party/PyCli.h"
#include "Client/Party/PyCliEntry.h"
#include "Client/Party/PyCliSearch.h"
#include "Engine/Archive/File.h"
#include "Engine/Frame/FrText.h"
#include "Ui/Controls/UiAccountFeature.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/GmTopic.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiSound.h"
#include "Ui/Kit/UiWindow.h"

namespace {

void Say(TextId text, TextParams params) { CommCliShowCodedText(kChatSystem, TextEncodeFormat(text, params)); }

class ErrorText : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = CtlTextProc; }

private:
    static constexpr float kSeconds = 1.5f;

    void OnCreated() override {
        FrameSetSortKey(Frame(), 1);
        FrameSetFont(Frame(), kStyleLabel);
        CtlTextSetColor(Frame(), kGmRed);
        CtlTextSetGlyphFlags(Frame(), kGrTextOutline);
        FrameSetTimer(Frame(), 0, kSeconds);
    }
    void OnTimer(const FrTimer&) override { FrameFadeOutAndDestroy(Frame(), kSeconds); }
};

void ShowIfError(const ChatLine& line) {
    constexpr uint32_t kErrorSound = 230194;
    if (line.channel != kChatError) return;
    GmViewDestroy(kGmErrorText);
    GmViewAddChild(kGmErrorText, UiWindowProc<ErrorText>, kFrTopLevel | kCtlTextIsCentered | kCtlTextIsMiddle,
                   UserWord(line.text), u"TxtError");
    UiPlaySound(FileIdToName(kErrorSound));
    GmViewPlaceChildren(u"GmView-Popup");  // places the text
}

// Heroes.
void LetHeroSay(const HeroEntry& hero, CodedString words) {
    constexpr TextId kTextSays = 1643;
    const HeroData* data = ChCliHeroDataFind(hero.hero);
    const CodedString name =
        data && !data->name.empty() ? TextEncodePlain(data->name.c_str()) : ChCliAgentGetNameText(hero.agent);
    if (name && *name)
        CommCliShowCodedText(kChatTeam, TextEncodeFormat(kTextSays, {{kCoded1, name}, {kCoded2, words}}));
}

// Returns the name of the command's key, or the command's own name if it has no key.
CodedString NameKey(KeyCommand command) {
    const OsKeyCode key = GmCommandGetKey(command);
    return ConstKeyGetName(key == kKeyCount ? uint32_t(command) : uint32_t(key));
}

void WarnOfUnspentPoints(const HeroEntry& hero) {
    constexpr TextId kTextUnspentPoints = 56362;
    constexpr int32_t kFewPoints = 9;  // not worth a warning
    const int32_t total = ChCliAttribGetPointTotal(hero.agent), unspent = ChCliAttribGetPoints(hero.agent);
    const bool isMostlyUnspent = unspent * 2 > total;
    if (total > kFewPoints && isMostlyUnspent)
        LetHeroSay(hero, TextEncodeFormat(kTextUnspentPoints, {{kNum1, unspent}, {kCoded1, NameKey(kCmdDeckBuilder)}}));
}

void WarnIfUnprepared(const HeroEntry& hero) {
    constexpr TextId kTextNoSkills = 56560, kTextNoWeapon = 56561;
    constexpr uint32_t kSlots = 8;
    bool hasSkill = false;
    for (uint32_t slot = 0; slot < kSlots; ++slot) hasSkill |= ChCliGetSkillBarSkill(hero.agent, slot).skill != 0;
    if (!hasSkill) LetHeroSay(hero, TextEncodeFormat(kTextNoSkills, {{kCoded1, NameKey(kCmdDeckBuilder)}}));
    if (ItCliHasInventory(hero.inventory) && !ItCliGetEquippedItemId(hero.inventory, kEquipMainHand))
        LetHeroSay(hero, TextEncodeFormat(kTextNoWeapon, {{kCoded1, NameKey(kCmdInventory)}}));
}

void OnHeroActivated(const HeroEntry& hero) {
    constexpr uint32_t kHeroBarredFromMatches = 16;
    constexpr TextId kTextBarred = 82876, kTextItsName = 82779;
    WarnOfUnspentPoints(hero);
    if (hero.hero == kHeroBarredFromMatches && MsCliGetMapFlags() & kMapIsPvp)
        Say(kTextBarred, {{kCoded1, TextEncodeId(kTextItsName)}});
}

void OnHeroBehaviour(const HeroEntry& hero) {
    constexpr TextId kAnswers[] = {56359, 56360, 56361};
    if (hero.behaviour < std::size(kAnswers)) LetHeroSay(hero, TextEncodeId(kAnswers[hero.behaviour]));
}

// Guilds and parties.
void OnInvitation(const GuildClient::Invitation& invitation) {
    constexpr TextId kTextToAlliance = 32919, kTextAsGuest = 1844, kTextAsMember = 32920;
    const char16_t *guild = invitation.guildName.c_str(), *inviter = invitation.inviter.c_str();
    switch (invitation.kind) {
        case GuildInvitationKind::kAlliance: return Say(kTextToAlliance, {{kStr1, guild}});
        case GuildInvitationKind::kGuest: return Say(kTextAsGuest, {{kStr1, inviter}, {kStr2, guild}});
        case GuildInvitationKind::kMember: return Say(kTextAsMember, {{kStr1, inviter}, {kStr2, guild}});
    }
}

void RemindOfInvitations() {
    static constexpr std::pair<GuildInvitationKind, TextId> kReminders[] = {{GuildInvitationKind::kMember, 32923},
                                                                            {GuildInvitationKind::kAlliance, 32921},
                                                                            {GuildInvitationKind::kGuest, 32922}};
    for (const auto& [kind, text] : kReminders)
        if (const uint32_t count = GuCliGetInvitationCount(kind)) Say(text, {{kNum1, count}});
}

void AddToMetPlayers(const PartyClient::Player& player) {
    const char16_t* name = ChCliPlayerGetName(player.number);
    if (!name || player.number == MsCliGetPlayerNumber()) return;
    const std::u16string nameWithoutTag = CtApiCopyUntilBracket(name);
    // The client doesn't know the player's account, so the character's name stands in for it.
    const char16_t* account = nameWithoutTag.c_str();
    FriendApiAdd(nameWithoutTag.c_str(), account, FriendType::kMetInParty);
}

void AddPartyToMetPlayers() {
    for (const PartyClient::Player& player : PyCliGetPartyOrBlank(kPartyOwn).players) AddToMetPlayers(player);
}

void OnJoinRequest(uint32_t id) {
    constexpr TextId kTextWantsToJoin = 57793;
    if (const PartyClient::SearchEntry* entry = PyCliSearchGet(id))
        Say(kTextWantsToJoin, {{kStr1, entry->name.c_str()}});
}

void OnRequestFailed(const PartyError& error) {
    if (error.text && *error.text) CommCliShowCodedText(kChatError, error.text);
}

void OnEntryFailed(const PartyEntryError& error) {
    const bool isAboutBattle = error.battleCode != kPartyNoBattleError;
    if (!PyCliIsLeader() || isAboutBattle || !error.text || !*error.text) return;
    GmViewDestroy(kGmPartyMessage);
    const bool isServersWord = error.code == kPartyNoError;  // the server's own text, which may not be about an error
    UiMessageDialogCreate(GmViewFrame(), kGmPartyMessage, error.text, isServersWord ? kUiMessageIsPlain : 0u);
}

void OnFeatureChanged(const AcctFeature& feature) {
    constexpr TextId kTextFeatureCount = 1728;
    const uint32_t kind = UiAccountFeatureKindOf(feature.id);
    if (kind >= kUiAccountFeatureKinds) return;
    if (const uint32_t count = UiAccountFeatureGetCount(kind))
        Say(kTextFeatureCount, {{kNum1, count}, {kCoded1, TextEncodeId(UiAccountFeatureGetName(kind))}});
}

void OnQuestAdded(const ChCliQuestMarker& marker) {
    constexpr TextId kTextQuestAdded = 1735;
    if (const ChCliQuest* quest = ChCliGetQuestEntry(marker.id); quest && !quest->name.empty())
        FrameBroadcast(kMsNotifyText, TextEncodeFormat(kTextQuestAdded, {{kCoded1, quest->name.c_str()}}));
}

void Begin() {
    if (MsCliGetInstanceType() == kInstanceTown) RemindOfInvitations();
    for (uint32_t cursor = 0; const HeroEntry* hero = ChCliHeroEnumNext(cursor);) {
        WarnOfUnspentPoints(*hero);
        if (MsCliGetInstanceType() == kInstanceField) WarnIfUnprepared(*hero);
    }
    AddPartyToMetPlayers();
}

}  // namespace

extern const GmTopic kGmAdviceTopic = {
    .notices =
        {
            GmOn(kChatLine, ShowIfError),
            GmOn(kChCliHeroActivated, OnHeroActivated),
            GmOn(kChCliHeroBehaviourChanged, OnHeroBehaviour),
            GmOn(kGuildInvitationAdded, OnInvitation),
            GmOn(kPartyOwnChanged, AddPartyToMetPlayers),
            GmOn(kPartyPlayerJoined,
                 [](const WithParty<PartyClient::Player>& joined) { AddToMetPlayers(joined.entry); }),
            GmOn(kPartySearchJoinRequestReceived, OnJoinRequest),
            GmOn(kPartyRequestFailed, OnRequestFailed),
            GmOn(kPartyEntryFailed, OnEntryFailed),
            GmOn(kAccountFeatureChanged, OnFeatureChanged),
            GmOn(kChCliQuestAdded, OnQuestAdded),
        },
    .begin = Begin,
};
