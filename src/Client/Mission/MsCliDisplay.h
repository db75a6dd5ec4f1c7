// What a mission shows besides the world: its clock, progress bars, texts, the sides of a match and their scores. Texts
// are coded strings, and stay valid until the next message.
#pragma once

#include <array>
#include <optional>
#include <vector>

#include "Engine/Frame/FrNotice.h"
#include "Engine/Text/Text.h"

// The mission's clock.
std::optional<uint32_t> MsCliGetClockTime();  // the remaining ms or, without a limit, the elapsed ms
struct MsClockShown {
    bool hasPanel, hidesTime;
    CodedString caption;
};
std::optional<MsClockShown> MsCliGetClock();
constexpr UiEventCode<MsClockShown> kMsClockShown{0x10000091};
constexpr UiEventCode<> kMsClockRemoved{0x10000090};

// Progress bars. The notices contain a bar's index.
constexpr uint32_t kMsProgressBars = 32;
struct MsProgressBar {
    uint32_t index;
    CodedString name, description;  // may be null
    int32_t kind;                   // decides the bar's arrows (UiProgressSetArrows)
    float rate;                     // per second
    float value;                    // 0 to 1
    uint32_t fillColor, frameColor;
};
std::optional<MsProgressBar> MsCliProgressGet(uint32_t index);
void MsCliProgressAdvance(float seconds);  // call it in every frame
constexpr UiEventCode<uint32_t> kMsProgressAdded{0x100000AB};
constexpr UiEventCode<uint32_t> kMsProgressRemoved{0x100000AC};  // when this is posted, the bar can still be read
struct MsProgressChanged {
    uint32_t index;
    float rate, value;
};
constexpr UiEventCode<MsProgressChanged> kMsProgressChanged{0x100000AD};

// Texts. Other services post these notices, too.
struct MsBanner {
    CodedString title, subtitle;         // may be null
    uint32_t subtitleHasLabelStyle = 0;  // 0: the subtitle has the style of a title; otherwise, that of a label
    float seconds = -1;                  // -1: the usual time
    uint32_t color;                      // ARGB
};
constexpr UiEventCode<MsBanner> kMsBanner{0x10000029};
constexpr UiEventCode<CodedString> kMsNotifyText{0x1000009F};
constexpr UiEventCode<CodedString> kMsMessageBox{0x100000A7};

// The sides of a match, which the functions call members. Outside kInstanceField, only MsCliMemberExists and
// MsCliSideExistsInField may be called.
bool MsCliMemberExists(uint32_t key);
bool MsCliSideExistsInField(uint32_t key);  // true: the side exists, and the functions below may be called
uint32_t MsCliGetMemberCount();
uint32_t MsCliMemberFind(uint32_t key, uint32_t skip = 0);  // 0: none; skips the first `skip` sides with this key
std::vector<uint32_t> MsCliMemberListKeys();
CodedString MsCliMemberGetNameText(uint32_t index);
uint32_t MsCliMemberGetTeamValue(uint32_t index);  // 0: none
uint32_t MsCliMemberGetRegion(uint32_t index);     // 7: none
uint32_t MsCliMemberGetRank(uint32_t index);
uint32_t MsCliMemberGetRating(uint32_t index);
using MsCape = std::array<uint32_t, 7>;                    // the last two are the emblem and the trim
const MsCape* MsCliMemberGetGuildDetails(uint32_t index);  // null: the side shows no cape

// Scores, each with a clock of its own. The notice passes the server's numbers on.
uint32_t MsCliScoreGetTime(uint32_t index);  // like MsCliGetClockTime; 0: the score has no clock
struct MsScore {
    enum Flags : uint32_t { kHasClock = 2 };
    uint32_t index;
    uint32_t flags;
    uint32_t limit;
    CodedString caption;
    uint32_t value;
    CodedString secondCaption;
    uint32_t display, styleA, styleB;
};
constexpr UiEventCode<MsScore> kMsScoreShown{0x100000AE};
constexpr UiEventCode<uint32_t> kMsScoreRemoved{0x100000AF};
