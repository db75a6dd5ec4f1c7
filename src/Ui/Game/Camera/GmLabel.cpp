#include "Ui/Game/Camera/GmLabel.h"

#include <cmath>
#include <set>

#include "Client/Guild/GuCli.h"
#include "Engine/Controls/CtlText.h"
#include "Ui/Controls/GmMapEntry.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiWindow.h"

namespace {

constexpr TextId kTextGuildAndTag = 510, kTextHeldBy = 33061;
std::set<HFrame> s_banners;

class Banner : public UiWindow {
public:
    struct Param {
        MsBanner banner;
        float delay;
    };

private:
    enum Child : int32_t { kTitle, kSubtitle };
    enum Timer : uint32_t { kShowTitle, kShowSubtitle, kEnd };
    static constexpr float kFadeSeconds = 2, kUsualSeconds = 4;

    void OnCreate(UserWord word) override {
        const auto& [banner, delay] = *reinterpret_cast<const Param*>(word);
        m_seconds = banner.seconds > 0 ? std::round(banner.seconds) : kUsualSeconds;
        FrameIgnoreMouse(Frame());
        AddLine(kTitle, banner.title, kStyleBanner, banner.color);
        AddLine(kSubtitle, banner.subtitle, banner.subtitleHasLabelStyle ? kStyleLabel : kStyleTitle, banner.color);
        FrameSetTimer(Frame(), kShowTitle, delay);
        s_banners.insert(Frame());
    }
    void OnDestroy() override { s_banners.erase(Frame()); }

    void AddLine(Child id, CodedString text, uint32_t font, GrArgb color) const {
        const HFrame line = FrameCreate(Frame(), kFrArrangedByParent | kCtlTextIsCentered | kCtlTextIsMiddle, id,
                                        CtlTextProc, UserWord(text));
        FrameSetFont(line, font);
        CtlTextSetColor(line, color);
        FrameSetAlpha(line, 0);
    }

    void OnTimer(const FrTimer& timer) override {
        switch (timer.id) {
            case kShowTitle:
                FrameFadeIn(Get(kTitle), kFadeSeconds);
                FrameSetTimer(Frame(), kShowSubtitle, 1);
                FrameSetTimer(Frame(), kEnd, m_seconds);
                break;
            case kShowSubtitle: FrameFadeIn(Get(kSubtitle), kFadeSeconds); break;
            case kEnd: FrameFadeOutAndDestroy(Frame(), kFadeSeconds); break;
        }
    }

    void OnArrange(const FrArrange& area) override {
        constexpr float kGap = 12;
        const float title = FrameMeasure(Get(kTitle), area.ClientSize()).y,
                    subtitle = FrameMeasure(Get(kSubtitle), area.ClientSize()).y;
        const float bottom = (area.height - title - kGap - subtitle) / 2;
        FrameSetRect(Get(kSubtitle), {0, bottom}, {area.width, subtitle});
        FrameSetRect(Get(kTitle), {0, bottom + subtitle + kGap}, {area.width, title});
    }

    float m_seconds = 0;
};

void Create(HFrame parent, int32_t childId, const Banner::Param& param) {
    GmLabelFadeAll();
    FrameCreate(parent, kFrFillsParent, childId, UiWindowProc<Banner>, UserWord(&param));
}

CodedString DescribeMapType(uint32_t type) {
    static constexpr std::pair<uint32_t, TextId> kTexts[] = {
        // by the type of the map; MapType names only some of them, and kGmMapTypeClosed counts as one
        {0, 819}, {1, 23682}, {12, 23682}, {15, 23682}, {2, 23681},  {14, 23681}, {5, 31435},  {6, 31435},
        {7, 818}, {8, 1213},  {9, 820},    {10, 32240}, {11, 31434}, {13, 32241}, {18, 71287}, {19, 77605},
    };
    for (const auto& [itsType, text] : kTexts)
        if (itsType == type) return TextEncodeId(text);
    return nullptr;
}

CodedString NameGuild(const std::u16string& name, const std::u16string& tag) {
    return TextEncodeFormat(kTextGuildAndTag, {{kStr1, name.c_str()}, {kStr2, tag.c_str()}});
}

}  // namespace

void GmLabelCreate(HFrame parent, int32_t childId, const MsBanner& banner) {
    Create(parent, childId, {.banner = banner, .delay = 0});
}

void GmLabelCreateMapName(HFrame parent, int32_t childId) {
    constexpr uint32_t kNamelessMap = 646;
    const uint32_t map = MsCliGetMapId(), type = GmMapGetEntryKind(map);
    const bool isFieldOrTown = MapTypeIsField(type) || MsCliGetInstanceType() == kInstanceTown;
    if (map >= kConstMaps || map == kNamelessMap || !isFieldOrTown) return;

    const MapRecord& record = ConstMissionGet(map);
    MsBanner banner = {.title = TextEncodeId(record.name),
                       .subtitle = DescribeMapType(type),
                       .subtitleHasLabelStyle = false,
                       .seconds = 6,
                       .color = 0};  // the usual colour
    const GuildClient::Guild* owner = type == kMapTypeGuildHall ? GuCliGetGuild(GuCliGetFlaggedGuild()) : nullptr;
    if (owner) {
        banner.subtitle = NameGuild(owner->name, owner->tag);
        banner.subtitleHasLabelStyle = true;
    }
    const GuildClient::LocationHolder* holder = record.allianceTownNumber ? GuCliGetLocationHolder(map) : nullptr;
    if (holder) {
        const CodedString guild = NameGuild(holder->guildName, holder->tag);
        banner.subtitle =
            banner.subtitle ? TextEncodeFormat(kTextHeldBy, {{kCoded1, banner.subtitle}, {kCoded2, guild}}) : guild;
        banner.subtitleHasLabelStyle = true;
    }
    Create(parent, childId, {.banner = banner, .delay = 3});
}

void GmLabelFadeAll() {
    for (HFrame banner : std::exchange(s_banners, {})) {
        FrameKillAllTimers(banner);
        FrameFadeOutAndDestroy(banner, 1);
    }
}
