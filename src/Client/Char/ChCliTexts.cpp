// Chat lines, speech and announcements. A long text arrives in pieces, followed by the message that says what it is.

#include "Base/rtl/Log.h"
#include "Client/Account/Friend.h"
#include "Client/Char/ChCliContext.h"
#include "Client/ChatLine.h"
#include "Client/Mission/MsCliDisplay.h"
#include "Const/ConstSkill.h"

namespace {

using namespace MsgTable;

constexpr uint32_t kTintPresets = 9;

template <std::u16string ChCliMapState::*text>
void OnPiece(const char16_t* piece) {
    if (GameMsgRequire(HasRoom(ChCliMap().*text))) ChCliMap().*text += piece;
}

// Takes the line that has arrived, and puts names in place of players' numbers. Null: the line isn't shown.
CodedString TakeLine(const char16_t* sender, bool mayBeEmpty = true) {
    const std::u16string line = TakeUnlessTruncated(ChCliMap().line);
    const bool isValid = line.empty() ? mayBeEmpty : TextIsCodedString(line.c_str());
    if (!isValid) {
        LogPrintf(kLogProblem, "Invalid coded string received from server");
        return nullptr;
    }
    if (sender && FriendIsIgnored(sender)) return nullptr;
    return line.empty() ? u"" : TextReplaceParams(line.c_str(), kPlayer1, kPlayer3, ChCliPlayerGetNameText);
}

const char16_t* NameOf(PlayerNumber player) { return player ? ChCliPlayerGetName(player) : nullptr; }

// The wording depends on the speaker's sex or, without a speaker, on that of the player's character.
void OnLine(PlayerNumber speaker, uint32_t channel) {
    CodedString text = TakeLine(NameOf(speaker));
    if (!text || !GameMsgRequire(channel < kChatChannels)) return;
    if (!speaker) speaker = ChCliMap().ownPlayer;
    if (speaker && *text && HasKeyOrHigher(ChCliMap().players, speaker)) {
        const bool isFemale = CharDataUnpackField(kAppearanceBodyType, ChCliPlayerGetCharRecord(speaker).appearance);
        text = TextAppendId(text, isFemale ? kTextFemale : kTextMale);
    }
    FrameBroadcast(kChatLine, {ChatChannel(channel), text});
}

void OnAgentLine(AgentId sender, uint32_t channel, CodedString tag) {
    CodedString text = TakeLine(nullptr);
    if (text && GameMsgRequire(channel < kChatChannels)) FrameBroadcast(kChCliAgentLine, {channel, text, tag, sender});
}

void OnNamedLine(uint32_t channel, const char16_t* sender, const char16_t* tag) {
    constexpr bool kNotEmpty = false;
    CodedString text = TakeLine(sender, kNotEmpty);
    if (text && GameMsgRequire(channel < kChatChannels)) FrameBroadcast(kChCliNamedLine, {channel, text, sender, tag});
}

void OnPlayerLine(PlayerNumber sender, uint32_t channel) {
    CodedString text = TakeLine(NameOf(sender));
    if (text && GameMsgRequire(channel < kChatChannels)) FrameBroadcast(kChCliPlayerLine, {channel, text, sender});
}

void OnDialogueSpeech(AgentId speaker) {
    if (const CharAgent* own = CharAgentOwn()) own->Face(speaker);
    FrameBroadcast(kChCliDialogueSpeech,
                   {.isCharacter = true, .agent = speaker, .text = TextOrNull(TakeUnlessTruncated(ChCliMap().speech))});
}

void OnNotice(CodedString text, uint32_t flags) {
    std::vector<ChCliNotice>& notices = ChCliMap().notices;
    if (GameMsgRequire(HasRoom(notices)))
        FrameBroadcast(kChCliNoticeAdded, notices.emplace_back(ChCliNotice{text, flags}));
}

void OnNoticesCleared() {
    ChCliMap().notices.clear();
    FrameBroadcast(kChCliNoticesCleared);
}

void OnObjective(uint32_t id, uint32_t flags, CodedString text) {
    ChCliTable<ChCliObjective>& objectives = ChCliMap().objectives;
    if (objectives.contains(id) || !GameMsgRequire(HasRoom(objectives))) return;
    objectives[id] = {id, text, flags};
    FrameBroadcast(kChCliObjectiveAdded, objectives[id]);
}

void OnObjectiveDone(uint32_t id) {
    if (ChCliObjective* objective = ServiceFind(ChCliMap().objectives, id)) {
        objective->flags |= ChCliObjective::kDone;
        FrameBroadcast(kChCliObjectiveDone, id);
    }
}

void OnObjectiveText(uint32_t id, CodedString text) {
    if (ChCliObjective* objective = ServiceFind(ChCliMap().objectives, id)) {
        objective->text = text;
        FrameBroadcast(kChCliObjectiveChanged, id);
    }
}

// Called when the game begins for an observer. For a player, the game begins when the server announces the player's
// character.
void OnObservingBegins() {
    ChCliMapState& map = ChCliMap();
    map.notices.clear();
    map.objectives.clear();
    map.reportedLocation = kAgNowhere;
    FrameBroadcast(kChCliGameCanBeShown);
}

void OnBlurb(AgentId speaker, CodedString name, uint32_t isSecondSpeaker, CodedString text) {
    FrameBroadcast(kChCliBlurb, {speaker, name, text, isSecondSpeaker != 0});
}

void OnLabel(CodedString title, CodedString subtitle, uint32_t subtitleHasLabelStyle, uint32_t colour) {
    FrameBroadcast(kMsBanner, {.title = *title ? title : nullptr,
                               .subtitle = *subtitle ? subtitle : nullptr,
                               .subtitleHasLabelStyle = subtitleHasLabelStyle,
                               .color = colour});
}

void OnHint(uint32_t key, CodedString text, uint32_t seconds, uint32_t pictureFile, uint32_t kind) {
    constexpr uint32_t kExtraMs = 500;
    if (GameMsgRequire(!(key & ChCliHint::kClientsOwn)))
        FrameBroadcast(kChCliHintShown, {key, text, pictureFile, seconds * 1000 + kExtraMs, kind});
}

void OnScreenTint(uint32_t fifths, uint32_t preset) {
    if (GameMsgRequire(!fifths || preset < kTintPresets))
        FrameBroadcast(kChCliScreenTint, {preset, float(fifths) * 0.2f, fifths});
}

void OnShakeNearAgent(float strength, float seconds, AgentId agent) {
    FrameBroadcast(kChCliShakeNearAgent, {{strength, seconds}, agent});
}

void OnShakeNearPlace(float strength, float seconds, Vec2 point, uint32_t plane) {
    FrameBroadcast(kChCliShakeNearPlace, {{strength, seconds}, AgLocationAt(point, plane)});
}

struct NotNegative : Real {
    static bool Accepts(float number) { return number >= 0 && IsSane(number); }
};

constexpr MsgRecvDef kReceives[] = {
    R<52, GameMsgToNotice<kChCliAnnouncement>, Str<64>>,
    R<61, OnLabel, Str<8>, Str<128>, U8, U32>,
    R<69, GameMsgToNotice<kChCliShake>, NotNegative, NotNegative>,
    R<70, OnShakeNearAgent, NotNegative, NotNegative, Id>,
    R<71, OnShakeNearPlace, NotNegative, NotNegative, Sane<Point>, U16>,
    R<93, OnPiece<&ChCliMapState::line>, Str<122>>,
    R<94, OnLine, U16, U8>,
    R<95, OnAgentLine, Id, U8, Str<8>>,
    R<96, OnNamedLine, U8, Str<32>, Str<6>>,
    R<97, OnPlayerLine, U16, U8>,
    R<107, OnScreenTint, U8, U32>,
    R<122, OnHint, U32, Str<8>, U32, U32, U32>,
    R<123, GameMsgToNotice<kChCliHintEnded>, U32>,
    R<126, ChCliOnAnswerOffered, U8, Str<128>, U32, U32>,
    R<128, OnPiece<&ChCliMapState::speech>, Str<122>>,
    R<129, OnDialogueSpeech, Agent>,
    R<159, OnBlurb, Id, Str<32>, U8, Str<122>>,
    R<166, GameMsgToNotice<kChCliSpeechBubble>, Id, Str<122>>,
    R<172, OnObservingBegins>,
    R<185, GameMsgToNotice<kChCliNoticesBegin>>,
    R<186, OnNotice, Str<128>, U32>,
    R<187, OnNoticesCleared>,
    R<188, OnObjective, U32, U32, Str<128>>,
    R<189, OnObjectiveDone, U32>,
    R<190, OnObjectiveText, U32, Str<128>>,
};

}  // namespace

void ChCliTextsRegister() { GameMsgJoin({}, kReceives); }

const ChCliNotice* ChCliNoticeEnumNext(uint32_t& cursor) {
    const std::vector<ChCliNotice>& notices = ChCliMap().notices;
    return cursor < notices.size() ? &notices[cursor++] : nullptr;
}

const ChCliObjective* ChCliNoteEnumNext(uint32_t& cursor) { return EnumNext(ChCliMap().objectives, cursor); }
const ChCliObjective* ChCliNoteGet(uint32_t id) { return ServiceFind(ChCliMap().objectives, id); }

void ChCliOnAnswerOffered(uint32_t kind, CodedString text, uint32_t id, uint32_t value) {
    constexpr uint32_t kLastWebPage = 51;
    bool isValid = true;
    if (kind == ChCliAnswer::kSkill) isValid = value && value < kConstSkills;
    if (kind == ChCliAnswer::kWebPage) isValid = value <= kLastWebPage;
    if (GameMsgRequire(isValid)) FrameBroadcast(kChCliAnswerOffered, {kind, text, id, value});
}
