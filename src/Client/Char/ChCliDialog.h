// Texts from the server, and the windows that it opens. The texts and lists in a notice are only valid while the notice
// is being handled.
#pragma once

#include "Client/Char/ChCli.h"

// Lines for the chat, with players' names already filled in. Lines without a sender are posted as kChatLine
// (Client/ChatLine.h).
struct ChCliAgentLine {
    uint32_t channel;  // a ChatChannel, as in the other lines
    CodedString text;
    CodedString tag;  // shown in place of the sender's name; null or empty: the name is shown
    AgentId sender;
    bool isShownElsewhere = false;  // in a dialogue with portraits, so it gets no speech bubble
};
struct ChCliNamedLine {
    uint32_t channel;
    CodedString text;
    const char16_t* sender;
    const char16_t* tag;  // shown after the sender's name; null or empty: none
};
struct ChCliPlayerLine {
    uint32_t channel;
    CodedString text;
    PlayerNumber sender;
};
constexpr UiEventCode<ChCliAgentLine> kChCliAgentLine{0x1000007F};
constexpr UiEventCode<ChCliNamedLine> kChCliNamedLine{0x10000080};
constexpr UiEventCode<ChCliPlayerLine> kChCliPlayerLine{0x10000081};

// Dialogues with characters and gadgets. The speech is posted first, then the answers that the player can choose.
struct ChCliDialogueSpeech {
    bool isCharacter;
    AgentId agent;
    CodedString text;  // null: the dialogue is over
};
struct ChCliAnswer {
    // Kinds of answers for which `value` is a skill or a web page. Any other kind only chooses the answer's icon.
    enum Kind : uint32_t { kSkill = 27, kWebPage = 28 };
    uint32_t kind;
    CodedString text;
    uint32_t id, value;
};
constexpr UiEventCode<ChCliDialogueSpeech> kChCliDialogueSpeech{0x100000A3};
constexpr UiEventCode<ChCliAnswer> kChCliAnswerOffered{0x100000A0};
// The message handler for the answers that characters and gadgets offer.
void ChCliOnAnswerOffered(uint32_t kind, CodedString text, uint32_t id, uint32_t value);

// Short texts, and effects on the whole screen.
struct ChCliBlurb {
    AgentId speaker;
    CodedString name, text;
    bool isSecondSpeaker;  // whether the second of the two speakers talks
};
struct ChCliHint {
    static constexpr uint32_t kClientsOwn = 0x10000000;  // set in the keys of the client's own hints
    uint32_t key;
    CodedString text;
    uint32_t pictureFile;  // 0: none
    uint32_t ms;           // how long the hint is shown
    uint32_t kind;         // what the hint is about: see kGmHintAppeared
};
struct ChCliScreenTint {
    uint32_t preset;  // the number of a screen effect
    float strength;   // 0: off
    uint32_t fifths;  // the strength as the server sent it
};
struct ChCliShake {
    float strength, seconds;
};
struct ChCliShakeNearAgent : ChCliShake {
    AgentId agent;
};
struct ChCliShakeNearPlace : ChCliShake {
    AgLocation place;
};
constexpr UiEventCode<ChCliBlurb> kChCliBlurb{0x1000000C};
constexpr UiEventCode<ChCliAgentText> kChCliSpeechBubble{0x10000017};
constexpr UiEventCode<CodedString> kChCliAnnouncement{0x10000028};
constexpr UiEventCode<ChCliScreenTint> kChCliScreenTint{0x10000034};
constexpr UiEventCode<ChCliShake> kChCliShake{0x10000070};
constexpr UiEventCode<ChCliShakeNearAgent> kChCliShakeNearAgent{0x10000072};
constexpr UiEventCode<ChCliShakeNearPlace> kChCliShakeNearPlace{0x10000073};
constexpr UiEventCode<ChCliHint> kChCliHintShown{0x100000DE};
constexpr UiEventCode<uint32_t> kChCliHintEnded{0x100000DF};

// Lines that stay on the screen until the server clears all of them.
struct ChCliNotice {
    enum Flags : uint32_t { kEmphasised = 0x1, kBeginsList = 0x2 };
    std::u16string text;  // a coded string
    uint32_t flags;
};
const ChCliNotice* ChCliNoticeEnumNext(uint32_t& cursor);
constexpr UiEventCode<> kChCliNoticesBegin{0x10000144};
constexpr UiEventCode<ChCliNotice> kChCliNoticeAdded{0x10000145};
constexpr UiEventCode<> kChCliNoticesCleared{0x10000146};

// The objectives on this map.
struct ChCliObjective {
    enum Flags : uint32_t { kDone = 0x2 };
    uint32_t id;
    std::u16string text;  // a coded string
    uint32_t flags;
};
const ChCliObjective* ChCliNoteEnumNext(uint32_t& cursor);  // lists the objectives
const ChCliObjective* ChCliNoteGet(uint32_t id);            // finds an objective
constexpr UiEventCode<ChCliObjective> kChCliObjectiveAdded{0x10000153};
constexpr UiEventCode<uint32_t> kChCliObjectiveDone{0x10000154};
constexpr UiEventCode<uint32_t> kChCliObjectiveChanged{0x10000155};

// Windows.
struct ChCliStorageOpening {
    AgentId agent;
    bool hasMaterials, hasExtraPane;
};
struct ChCliReportOpening {     // opens the dialog for reporting a player
    uint32_t allowsLastChoice;  // 0: the last choice is disabled
    const char16_t* name;       // the player to report
};
struct ChCliSkillToPlace {
    AgentId agent;
    uint32_t skill;
    bool isOwned;
};
struct ChCliScoreSummary {
    uint32_t kind;
    CodedString text1;
    uint32_t value1;
    CodedString text2;
    uint32_t value2;
};
using ChCliList = std::span<const uint32_t>;
struct ChCliLists {
    uint32_t kind;  // the vendor's kind; 0 without a vendor
    ChCliList first, second;
};
constexpr UiEventCode<ChCliStorageOpening> kChCliOpenStorage{0x10000040};
constexpr UiEventCode<AgentId> kChCliOpenTournaments{0x10000041};
constexpr UiEventCode<ChCliAgentValue> kChCliOpenFeatBoard{0x10000042};
constexpr UiEventCode<> kChCliOpenHairStyles{0x10000043};
constexpr UiEventCode<> kChCliOpenMercenaries{0x10000044};
constexpr UiEventCode<> kChCliOpenStore{0x10000045};
constexpr UiEventCode<ChCliLists> kChCliOpenSkillCapture{0x10000052};  // the skills, and the foes that have them
constexpr UiEventCode<> kChCliSkillCaptureDone{0x10000053};
constexpr UiEventCode<uint32_t> kChCliSealedDeckSeeded{0x10000061};
constexpr UiEventCode<ChCliReportOpening> kChCliOpenReport{0x1000006D};
constexpr UiEventCode<ChCliSkillToPlace> kChCliOpenSkillPlace{0x100000A2};
constexpr UiEventCode<ChCliScoreSummary> kChCliOpenSummary{0x10000156};

// Vendors. In all of these records, `kind` is the vendor's kind, on which the values, numbers and lists depend.
struct ChCliVendorChoice {
    uint32_t id;
    bool isMarked;
};
struct ChCliVendor {
    uint32_t kind;
    AgentId agent;
    uint32_t value;
    bool isVendorNew;  // the first window since the player turned to this vendor
    // Each kind of vendor uses only some of the members below.
    std::array<uint32_t, 3> numbers;
    ChCliList list;
    std::span<const ChCliVendorChoice> choices;
    CodedString text;
    float priceFactor;
};
struct ChCliVendorHero {
    uint32_t hero, level, profession, modelFile, skinFile;
    bool isMarked;
};
struct ChCliVendorHeroes {
    uint32_t kind;
    std::span<const ChCliVendorHero> heroes;
};
struct ChCliVendorValue {
    uint32_t kind, value;
};
struct ChCliVendorQuote {
    uint32_t item, price;
};
struct ChCliVendorUnlock {
    uint32_t kind, id, value;
};
constexpr UiEventCode<ChCliVendor> kChCliVendorOpened{0x100000B2};
constexpr UiEventCode<ChCliVendorValue> kChCliVendorValue{0x100000B3};
constexpr UiEventCode<ChCliVendorHeroes> kChCliVendorHeroes{0x100000B4};
constexpr UiEventCode<ChCliLists> kChCliVendorItems{0x100000B5};  // only the first list is used
constexpr UiEventCode<ChCliLists> kChCliVendorStock{0x100000B6};  // two lists of the same length
constexpr UiEventCode<ChCliLists> kChCliVendorSkills{0x100000B7};
constexpr UiEventCode<uint32_t> kChCliVendorDone{0x100000B8};  // the vendor's kind
constexpr UiEventCode<ChCliVendorUnlock> kChCliVendorUnlocked{0x100000B9};
constexpr UiEventCode<ChCliVendorQuote> kChCliVendorQuoted{0x100000BA};
