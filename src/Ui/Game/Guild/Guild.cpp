#include "Ui/Game/Guild/Guild.h"

#include "Base/rtl/Time.h"
#include "Client/Mission/MsCli.h"
#include "Const/ConstTime.h"
#include "Engine/Controls/CtlMarkup.h"
#include "Engine/Controls/CtlPage.h"
#include "Ui/Controls/UiTabard.h"
#include "Ui/Game/Common/GmContext.h"
#include "Ui/Game/Guild/GuildParts.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiLanguage.h"
#include "Ui/Kit/UiLook.h"

namespace {

enum : TextId {
    kTextNameAndTag = 510,
    kTextToHall = 511,
    kTextLeaveHall = 512,
    kTextAlliancePage = 533,
    kTextInvitationsPage = 534,
    kTextRosterPage = 535,
    kTextStatusPage = 536,
    kTextNothing = 537,
    kTextStatus = 31242
};

// What the guild window shows to members of a guild.
class GuildView : public GmWindow {
    enum Child : int32_t { kName, kStatus, kTravel, kPages };

    void OnCreate(UserWord) override {
        FrameSetFont(AddText(kName, kCtlTextIsOneLine, nullptr, u"TxtGuild"), kStyleLabel);
        CtlTextSetColor(Get(kName), kUiLabelText);
        const HFrame travel = AddButton(kTravel, 0, GuildIsInHall() ? kTextLeaveHall : kTextToHall, u"BtnTravel");
        // A form may let the button overlap the other children.
        constexpr int32_t kInFront = 1;
        FrameSetSortKey(travel, kInFront);
        CtlTextMlSetColor(AddMarkup(kStatus, 0, nullptr, u"TxtStatus"), kUiQuietText);
        AddPages();
        FrameSetForm(Frame(), u"GuildNav");
        RefreshOn(kAllianceGuildAdded, kAllianceGuildRemoved, kGuildTold, kGuildToldInShort, kGuildScoreChanged,
                  kGuildStandingChanged, kGuildStatusChanged, kGuildServerValueChanged, kGuildRatingChanged,
                  kGuildCapeChanged, kGuildMemberAdded, kGuildMemberChanged);
        Refresh();
    }
    void RefreshOn(auto... notices) {
        (Listen(notices, [this] { Refresh(); }), ...);
    }
    void AddPages() const {
        constexpr std::pair<TextId, FrameProc> kContents[] = {{kTextRosterPage, GuildRosterProc},
                                                              {kTextStatusPage, GuildStatusProc},
                                                              {kTextInvitationsPage, GuildInvitationsProc},
                                                              {kTextAlliancePage, GuildAllianceProc}};
        const HFrame pages = FrameCreate(Frame(), 0, kPages, UiCtlPageProc, 0, u"Pages");
        for (int32_t id = 0; const auto& [caption, proc] : kContents)
            CtlPageAddPage(pages, {TextEncodeId(caption), 0, id++, proc});
        CtlPageShow(pages, GuildContextGet().page);
    }

    void Refresh() const {
        const GuildClient::Guild& guild = GuildGetOrBlank(kOwnGuild);
        FrameShow(Get(kTravel), GuildCanTravel() && guild.status >= kGuildStatusHall);
        CtlTextSetText(Get(kName), GuildTitleText(guild.name, guild.tag));

        const GuildStanding standing = GuCliAllianceGetFaction();
        const TextId faction =
            standing.faction < kGuildNoFaction ? ConstCharGetFactionText(standing.faction) : TextId(kTextNothing);
        const TextId region = UiRegionTextId(int32_t(guild.region));
        const char16_t* leader = GuCliGuildGetLeaderName();
        CtlTextMlSetText(
            Get(kStatus),
            TextEncodeFormat(kTextStatus, {{kNum1, guild.rating},
                                           {kNum2, standing.points},
                                           {kNum3, guild.score},
                                           {kCoded1, TextEncodeId(region == kTextNone ? TextId(kTextNothing) : region)},
                                           {kCoded2, leader ? GmText::Escaped(leader) : TextEncodeId(kTextNothing)},
                                           {kCoded3, TextEncodeId(faction)}}));
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kPages && notify.code == kCtlPagePicked)
            GuildContextGet().page = int32_t(FrameValue(notify.data));
        if (notify.childId == kTravel && notify.code == kCtlBtnActivated) Travel();
    }
    void Travel() const {
        FrameEnable(Get(kTravel), false);  // one request is enough: the window closes when the player leaves the map
        if (GuildIsInHall())
            FrameBroadcast(kUiTravelHome);
        else
            FrameBroadcast(kUiTravelToHall, GuCliGetOwnGuildRef().key);
    }
};

class GuildWindow : public GmWindow {
    enum Child : int32_t { kContent, kFailure };

    void OnCreate(UserWord) override {
        m_requests.emplace(Frame(), kFailure);
        FrameSetMinSize(Frame(), 460, 420);
        Listen(kGuildJoined, [this] { Build(); });
        Listen(kGuildLeft, [this] { Build(); });
        Listen(kGuildAvailable, [this] { Build(); });
        Build();
    }
    // Only one GuildRequests may exist, and this object can outlive its frame for a moment.
    void OnDestroy() override { m_requests.reset(); }
    void Build() const {
        DestroyChild(kContent);
        if (!GuCliIsAvailable()) return;
        FrameCreate(Frame(), kFrFillsParent, kContent,
                    GuildIsJoined() ? UiWindowProc<GuildView> : GuildInvitationsProc);
    }

    std::optional<GuildRequests> m_requests;
};

}  // namespace

UserWord GuildProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<GuildWindow>(msg, data, result);
}

GuildContext& GuildContextGet() { return GmContextGet().Get<GuildContext>(); }

bool GuildIsInHall() { return MsCliGetMapType() == kMapTypeGuildHall && !GuildGetOrBlank(kOwnGuild).visitsCurrentHall; }

bool GuildCanTravel() {
    if (!MsCliIsObserving()) return MsCliGetMapRegionKind() != kRegionOfBeginners;
    const uint32_t home = MsCliGetLastMapId();  // where the observer came from
    return home >= kMapNone || ConstMissionGet(home).regionKind != kRegionOfBeginners;
}

const GuildClient::Guild& GuildGetOrBlank(uint32_t guild) {
    static const GuildClient::Guild kBlank;
    const GuildClient::Guild* known = GuCliGetGuild(guild);
    return known ? *known : kBlank;
}

CodedString GuildTitleText(const std::u16string& name, const std::u16string& tag) {
    return TextEncodeFormat(kTextNameAndTag, {{kStr1, name.c_str()}, {kStr2, tag.c_str()}});
}

CodedString GuildDateText(uint32_t minutes) {
    constexpr bool kIsLong = true;
    return ConstTimeFormatShortDate(kIsLong, TimeSecondsToFileTime(minutes * 60));
}

CodedString GuildQuestion(TextId text, const std::u16string& name) {
    return TextEncodeFormat(text, {{kStr1, CtlTextMlQuote(name).c_str()}});
}

void GuildShowOrHideCape(HFrame tabard, const GuildCape* cape) {
    FrameShow(tabard, cape);
    if (cape) UiTabardSet(tabard, {0, cape});
}
