// The windows that the server opens. Long lists arrive first, in pieces. The message that opens the window then uses
// the lists.
#include <utility>

#include "Client/Char/ChCliContext.h"
#include "Const/ConstMatch.h"
#include "Settings/Pref.h"

namespace {

using namespace MsgTable;
using Words = std::span<const uint32_t>;

// Kinds of vendors, named after what their messages contain.
constexpr uint32_t kVendorOfChoices = 10, kVendorOfThree = 12, kVendorOfTwo = 13, kVendorOfUnlocks = 15;
constexpr uint32_t kHeroLevel = 20;
constexpr uint32_t kSealedCards = 20, kSealedChapters = 5;

void Append(std::vector<uint32_t>& list, Words words) {
    if (GameMsgRequire(HasRoom(list))) list.insert(list.end(), words.begin(), words.end());
}
void OnFirstList(Words words) { Append(ChCliMap().firstList, words); }
void OnSecondList(Words words) { Append(ChCliMap().secondList, words); }
void OnEitherList(uint32_t which, Words words) {
    if (which == 2)
        OnSecondList(words);
    else
        OnFirstList(words);
}

std::vector<uint32_t> TakeFirst() { return TakeUnlessTruncated(ChCliMap().firstList); }
std::vector<uint32_t> TakeSecond() { return TakeUnlessTruncated(ChCliMap().secondList); }

void OnVendorChosen(AgentId vendor) {
    if (const CharAgent* own = CharAgentOwn()) own->Face(vendor);
    ChCli().vendor = vendor;
    ChCli().isVendorNew = true;
}

void Open(ChCliVendor vendor) {
    vendor.agent = ChCli().vendor;
    vendor.isVendorNew = std::exchange(ChCli().isVendorNew, false);
    FrameBroadcast(kChCliVendorOpened, vendor);
}

void OnVendor(uint32_t kind, uint32_t value) { Open({.kind = kind, .value = value}); }
void OnVendorWithWords(uint32_t kind, uint32_t value, Words words) {
    Open({.kind = kind, .value = value, .list = words});
}
void OnVendorWithOne(uint32_t kind, uint32_t a) { Open({.kind = kind, .numbers = {a}}); }
void OnVendorWithTwo(uint32_t kind, uint32_t a, uint32_t b) { Open({.kind = kind, .numbers = {a, b}}); }
void OnVendorWithList(uint32_t kind, uint32_t a) { Open({.kind = kind, .numbers = {a}, .list = TakeFirst()}); }

// The vendor's kind says how many of the numbers count. Other kinds open nothing.
void OnVendorWithThree(uint32_t kind, uint32_t a, uint32_t b, uint32_t c) {
    if (kind == kVendorOfTwo) Open({.kind = kind, .numbers = {a, b}});
    if (kind == kVendorOfThree) Open({.kind = kind, .numbers = {a, b, c}});
}

void OnVendorWithText(uint32_t kind, CodedString text) {
    const std::vector<uint32_t> list = TakeFirst();
    if (GameMsgRequire(!list.empty()))
        Open({.kind = kind, .numbers = {list[0]}, .list = Words(list).subspan(1), .text = text, .priceFactor = 1});
}

void OnVendorWithChoices(uint32_t kind) {
    constexpr uint32_t kMarked = 0x80000000;
    std::vector<ChCliVendorChoice> choices;
    for (uint32_t word : TakeFirst()) choices.push_back({word & ~kMarked, (word & kMarked) != 0});
    // Not tested earlier, because the first list has to be emptied in any case.
    if (kind == kVendorOfChoices) Open({.kind = kind, .choices = choices});
}

void OnHeroesOffered(uint32_t kind, RepeatedFields<U16, U8, U32, U32, U8> groups) {
    std::vector<ChCliVendorHero> heroes;
    for (auto [hero, profession, modelFile, skinFile, isMarked] : groups)
        heroes.push_back({hero, kHeroLevel, profession, modelFile, skinFile, isMarked != 0});
    auto exists = [](const ChCliVendorHero& one) {
        return one.hero < kConstHeroes && one.profession < kConstProfessions;
    };
    if (GameMsgRequire(std::ranges::all_of(heroes, exists))) FrameBroadcast(kChCliVendorHeroes, {kind, heroes});
}

void OnStock(uint32_t kind) {
    const std::vector<uint32_t> first = TakeFirst(), second = TakeSecond();
    if (GameMsgRequire(first.size() == second.size())) FrameBroadcast(kChCliVendorStock, {kind, first, second});
}

void OnItemsOffered(uint32_t kind) { FrameBroadcast(kChCliVendorItems, {kind, TakeFirst()}); }
void OnSkillsOffered(uint32_t kind) { FrameBroadcast(kChCliVendorSkills, {kind, TakeFirst(), TakeSecond()}); }
void OnUnlocked(uint32_t id, uint32_t value) { FrameBroadcast(kChCliVendorUnlocked, {kVendorOfUnlocks, id, value}); }

void OnSkillCapture() {
    const std::vector<uint32_t> skills = TakeFirst(), foes = TakeSecond();
    const bool areSkills = std::ranges::all_of(skills, [](uint32_t skill) { return skill && skill < kConstSkills; });
    constexpr uint32_t kNoVendor = 0;
    if (GameMsgRequire(areSkills && !foes.empty())) FrameBroadcast(kChCliOpenSkillCapture, {kNoVendor, skills, foes});
}
void OnReportOpening(const char16_t* name, uint32_t allowsLastChoice) {
    FrameBroadcast(kChCliOpenReport, {allowsLastChoice, name});
}

void OnSkillToPlace(AgentId agent, uint32_t skill) {
    FrameBroadcast(kChCliOpenSkillPlace, {agent, skill, ChCliSkillOwnedCount(skill) != 0});
}

void OnScoreSummary(uint32_t kind, uint32_t value1, uint32_t value2, CodedString text1, CodedString text2) {
    FrameBroadcast(kChCliOpenSummary, {kind, text1, value1, text2, value2});
}

void OnWindow(AgentId agent, uint32_t window, uint32_t value) {
    constexpr uint32_t kMaterials = 0x1, kExtraPane = 0x2;
    switch (window) {
        case 0: return FrameBroadcast(kChCliOpenStorage, {agent, (value & kMaterials) != 0, (value & kExtraPane) != 0});
        case 1: return FrameBroadcast(kChCliOpenTournaments, agent);
        case 2:
            if (GameMsgRequire(value < kConstFeats)) FrameBroadcast(kChCliOpenFeatBoard, {agent, value});
            return;
        case 3: return FrameBroadcast(kChCliOpenHairStyles);
        case 4: return FrameBroadcast(kChCliOpenMercenaries);
        case 5: return FrameBroadcast(kChCliOpenStore);
    }
}

void OnSealedDeck(AgentId agent, uint32_t seed) {
    PrefSetValue(kPrefSealedSeed, seed);
    PrefSetValue(kPrefSealedCount, kSealedCards);
    for (uint32_t chapter = 0; chapter < kSealedChapters; ++chapter) PrefSetFlag(kPrefSealedChapter + chapter, true);
    FrameBroadcast(kChCliSealedDeckSeeded, seed);
    FrameBroadcast(kChCliSkillBarChanged, agent);  // makes the windows read the skills again
}

constexpr MsgRecvDef kReceives[] = {
    R<120, OnHeroesOffered, U8, Repeat<32, U16, U8, U32, U32, U8>>,
    R<130, OnSkillToPlace, Id, Skill>,
    R<131, OnWindow, Id, U8, U32>,
    R<132, OnFirstList, U32s<16>>,
    R<133, OnItemsOffered, U8>,
    R<134, OnStock, U8>,
    R<193, OnScoreSummary, U32, U32, U32, Str<128>, Str<128>>,
    R<196, OnVendor, U8, U32>,
    R<197, OnVendorChosen, Agent>,
    R<198, OnVendorWithText, U8, Str<122>>,
    R<199, GameMsgToNotice<kChCliVendorValue>, U8, U32>,
    R<200, OnVendorWithWords, U8, U32, U32s<16>>,
    R<201, OnVendorWithTwo, U8, U32, U32>,
    R<202, OnVendorWithOne, U8, U8>,
    R<203, OnVendorWithList, U8, U32>,
    R<204, OnVendorWithChoices, U8>,
    R<205, GameMsgToNotice<kChCliVendorDone>, U8>,
    R<206, OnVendorWithThree, U8, U32, U8, U8>,
    R<207, OnUnlocked, U32, U32>,
    R<213, OnSkillCapture>,
    R<214, GameMsgToNotice<kChCliSkillCaptureDone>>,
    R<216, OnFirstList, U32s<8>>,
    R<217, OnSecondList, U32s<4>>,
    R<224, OnSealedDeck, Id, U32>,
    R<225, OnEitherList, U8, U32s<16>>,
    R<226, OnSkillsOffered, U8>,
    R<248, GameMsgToNotice<kChCliVendorQuoted>, U32, U32>,
    R<250, OnSecondList, U32s<16>>,
    R<254, OnReportOpening, Str<32>, U8>,
};

}  // namespace

void ChCliVendorsRegister() { GameMsgJoin({}, kReceives); }
