#include "Ui/Login/UiAnnounce.h"

#include <chrono>
#include <optional>

#include "Base/rtl/Log.h"
#include "Base/rtl/TokenTable.h"
#include "Const/ConstTime.h"
#include "Engine/Archive/File.h"
#include "Engine/Archive/Profile.h"
#include "Engine/Text/Text.h"

namespace {

// The traits that an announcement can ask for: the player's language, and the login server's region. A language's bit
// is its number, and a region's bit is its number plus kRegionShift.
constexpr uint32_t kRegionShift = 16, kLanguages = 11, kRegions = 7;
constexpr Token kTraits[] = {
    {u"LangEnglish", 0},  {u"LangKorean", 1},  {u"LangFrench", 2}, {u"LangGerman", 3}, {u"LangItalian", 4},
    {u"LangSpanish", 5},  {u"LangCHT", 6},     {u"LangCHS", 7},    {u"LangJPN", 8},    {u"LangPolish", 9},
    {u"LangRussian", 10}, {u"LocAmerica", 16}, {u"LocKorea", 17},  {u"LocEurope", 18}, {u"LocCHT", 19},
    {u"LocJPN", 20},      {u"LocCHS", 21},     {u"LocCHN", 22},
};
// Players with a language or region that has no trait get the announcements for English, or for America.
uint32_t TraitsOf(uint32_t language, int32_t region) {
    const uint32_t knownLanguage = language < kLanguages ? language : 0;
    const uint32_t knownRegion = uint32_t(region) < kRegions ? uint32_t(region) : 0;
    return 1u << knownLanguage | 1u << (kRegionShift + knownRegion);
}

std::optional<uint32_t> ReadTraits(const char16_t* text) {
    uint32_t traits = 0;
    char16_t name[256];
    while (StrTokenW(text, name, std::size(name), u" \t\"")) {
        const uint32_t bit = TokenTableFind(kTraits, name);
        if (bit == kNoToken) {
            LogPrintf(kLogProblem, "Unknown flag token '%s' in MotD file", name);
            return {};
        }
        traits |= 1u << bit;
    }
    return traits;
}

void AddSent(std::vector<UiAnnouncement>& to, uint32_t traits) {
    constexpr uint32_t kFile = 10;
    HProfile file = ProfileCreate();
    ProfileAddFile(file, FileIdToName(kFile));
    HProfSectionEnum sections = ProfileSectionEnumCreate(file);
    while (const char16_t* section = ProfileSectionEnumNext(sections)) {
        if (StrCmpIW(section, u"ChatFilter") == 0) continue;  // not an announcement
        auto get = [&](const char16_t* key) { return ProfileGetString(file, section, key, u""); };
        const auto all = ReadTraits(get(u"exact"));
        if (!all) continue;
        const auto some = ReadTraits(get(u"partial"));
        if (!some) continue;
        const bool hasAll = (*all & ~traits) == 0, hasSome = *some == 0 || (*some & traits) != 0;
        if (!hasAll || !hasSome) continue;
        auto encode = [&](const char16_t* key) { return TextEncodePlain(get(key)); };
        to.push_back({encode(u"header"), encode(u"text")});
    }
    HandleClose(sections);
    HandleClose(file);
}

// Adds one of the game's own announcements. The text's id follows the header's id.
void AddOwn(std::vector<UiAnnouncement>& to, TextId header) {
    to.push_back({TextEncodeId(header), TextEncodeId(header + 1)});
}

void AddSeasons(std::vector<UiAnnouncement>& to, uint32_t time) {
    struct Moment {  // UTC
        uint8_t month, day, hour;
    };
    constexpr struct {
        Moment start, end;
        TextId header;
    } kSeasons[] = {
        // in the order in which the player sees them
        {{1, 24, 20}, {2, 7, 20}, 99835},    {{6, 20, 19}, {7, 4, 19}, 99845}, {{10, 11, 19}, {11, 2, 20}, 99855},
        {{12, 12, 20}, {1, 2, 20}, 99859},   {{3, 7, 19}, {3, 21, 19}, 99837}, {{4, 1, 7}, {4, 2, 7}, 99839},
        {{4, 3, 19}, {4, 17, 19}, 99841},    {{4, 15, 19}, {5, 6, 19}, 99843}, {{7, 17, 19}, {7, 31, 19}, 99847},
        {{8, 18, 19}, {9, 1, 19}, 99849},    {{9, 6, 19}, {9, 20, 19}, 99851}, {{10, 1, 7}, {11, 1, 8}, 99853},
        {{11, 14, 20}, {11, 28, 20}, 99857},
    };
    using namespace std::chrono;
    const sys_seconds now{seconds{time}};
    const year thisYear = year_month_day(floor<days>(now)).year();
    auto timeOf = [&](const Moment& m) { return sys_days(thisYear / m.month / m.day) + hours(m.hour); };
    for (const auto& [start, end, header] : kSeasons) {
        const bool isAfterStart = timeOf(start) < now, isBeforeEnd = now < timeOf(end);
        const bool spansNewYear = end.month < start.month;  // runs at the beginning and at the end of every year
        if (spansNewYear ? isAfterStart || isBeforeEnd : isAfterStart && isBeforeEnd) AddOwn(to, header);
    }
}

void AddWeekly(std::vector<UiAnnouncement>& to, uint32_t time) {
    struct Weekly {
        uint32_t event;  // its number in the rotation
        TextId header;
    };
    constexpr Weekly kEventsA[] = {{12, 100069},  {130, 100071}, {25, 100073},  {24, 100075}, {131, 100077},
                                   {129, 100079}, {23, 100081},  {132, 100083}, {128, 100085}};
    constexpr Weekly kEventsB[] = {{28, 100057}, {6, 100059}, {30, 100061}, {14, 100063}, {9, 100065}, {92, 100067}};
    auto add = [&](std::span<const Weekly> events, uint32_t current) {
        for (const auto& [event, header] : events)
            if (event == current) AddOwn(to, header);
    };
    constexpr uint32_t kYear2001 = 978307200;
    const uint32_t minutes = (time - kYear2001) / 60;
    add(kEventsA, ConstWeekRotationA(minutes));
    add(kEventsB, ConstWeekRotationB(minutes));
}

}  // namespace

std::vector<UiAnnouncement> UiAnnouncementsGet(uint32_t language, int32_t region, uint32_t time) {
    std::vector<UiAnnouncement> found;
    AddSent(found, TraitsOf(language, region));
    AddSeasons(found, time);
    AddWeekly(found, time);
    return found;
}
