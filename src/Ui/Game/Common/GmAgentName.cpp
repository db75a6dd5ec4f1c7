#include "Ui/Game/Common/GmAgentName.h"

#include "Client/Char/ChCli.h"
#include "Client/Gadget/GdCli.h"
#include "Client/Item/ItCli.h"
#include "Ui/Game/Common/GmParts.h"
#include "View/Agent/AvApi.h"

namespace {

enum : TextId { kTextLevel = 705, kTextOneProfession = 825, kTextTwoProfessions = 826 };

CodedString OrUnknown(CodedString name) { return name && *name ? name : TextEncodeId(kTextUnknown); }

class NameLabel : public GmStackedWindow {
    enum Child : int32_t { kName, kProfessions };

    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        if (!HasStyle(kGmNameHasNoName)) {
            AddMarkup(kName, kUiStacked | kCtlTextMlIsOneLine);
            Listen(kChCliMinionRenamed, [this](const ChCliAgentText& renamed) { Follow(renamed.agent); });
        }
        AddMarkup(kProfessions, kUiStacked | kCtlTextMlIsOneLine);
        TellLines(CtlTextMlSetGlyphFlags, uint32_t(kGrTextShadow));
        if (HasStyle(kGmNameIsFaint)) FrameSetAlpha(Frame(), 0.5f);
        Listen(kChCliAgentDressed, &NameLabel::Follow);
        Listen(kAvLevelChanged, [this](const AvAgentValue& level) { FollowProfessions(level.agent); });
        Listen(kAvProfessionsChanged, [this](const AvProfessions& changed) { FollowProfessions(changed.agent); });
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        switch (code) {
            case GmAgentNameSetAgent: Show(GmAgentNameSetAgent.Read(data), 0); break;
            case GmAgentNameSetColor: TellLines(CtlTextMlSetColor, GmAgentNameSetColor.Read(data)); break;
            case GmAgentNameSetActive:
                m_isActive = GmAgentNameSetActive.Read(data);
                Follow(m_agent);
                break;
            case GmAgentNameSetGlyphFlags:
                TellLines(CtlTextMlSetGlyphFlags, GmAgentNameSetGlyphFlags.Read(data));
                break;
            case GmAgentNameSetPlayer: {
                const PlayerNumber player = GmAgentNameSetPlayer.Read(data);
                Show(ChCliPlayerGetAgentId(player), player);
                break;
            }
            case GmAgentNameSetName: SetName(GmAgentNameSetName.Read(data)); break;
            case GmAgentNameSetProfessions: {
                const GmProfessions told = GmAgentNameSetProfessions.Read(data);
                CtlTextMlSetText(Get(kProfessions), GmTextProfessions(told.primary, told.secondary, told.level));
                break;
            }
            default: return false;
        }
        return true;
    }

    void StackChildren(UiStack& stack) const override {
        if (!stack.IsMeasuring()) stack.Gap(kMarginsTop, 1);  // lowers the texts, but adds no height
        stack.Place(Get(kProfessions), kUiFromLeft);
        stack.Gap(kMarginsLeft, 6);
        // Without room, the name would be placed in its full width.
        if (stack.rect.Width() > 0) stack.Place(Get(kName), kUiFromLeft);
    }

    template <class Message, class Value>
    void TellLines(Message message, Value value) const {
        for (HFrame line : UiGetChildren(Frame())) message(line, value);
    }
    void Show(AgentId agent, PlayerNumber player) {
        m_agent = agent;
        m_player = player;
        m_isActive = true;
        TellLines(CtlTextMlSetText, TextEncodeId(kTextEmpty));
        Follow(agent);
    }
    void Follow(AgentId agent) {
        if (agent != m_agent || !m_isActive) return;
        SetName(FindName());
        FollowProfessions(agent);
    }
    void FollowProfessions(AgentId agent) const {
        if (agent != m_agent || !m_isActive) return;
        CtlTextMlSetText(Get(kProfessions), IsCharacter() ? GmAgentTextProfessions(agent, !HasStyle(kGmNameHasNoLevel))
                                                          : TextEncodeId(kTextEmpty));
    }
    void SetName(CodedString name) const {
        const bool isKnown = name && *name;  // an unknown name leaves the text as it is
        if (isKnown && Get(kName)) CtlTextMlSetText(Get(kName), name);
    }
    bool IsCharacter() const {
        return m_player || HasStyle(kGmNameIsCharacter) || AvGetAgentKind(m_agent) == kAvKindCharacter;
    }
    CodedString FindName() const {
        if (IsCharacter()) {
            const CodedString name = m_player ? ChCliPlayerGetNameText(m_player) : ChCliAgentGetNameText(m_agent);
            // Players' names must not act as markup.
            return name && *name ? GmText::EscapedWithWhatFollows(name) : nullptr;
        }
        if (AvGetAgentKind(m_agent) == kAvKindGadget) return GdCliGetName(m_agent);
        const uint32_t item = AvGetAgentKind(m_agent) == kAvKindItem ? AvItemGetItem(m_agent) : 0;
        return ItCliItemExists(item) ? ItCliItemComposeText(item, kItTextsAll) : nullptr;
    }

    AgentId m_agent = 0;
    PlayerNumber m_player = 0;
    bool m_isActive = true;
};

}  // namespace

CodedString GmTextProfessions(uint32_t primary, uint32_t secondary, int32_t level) {
    const bool hasLevel = level != kGmNoLevel;
    if (!primary || primary >= kConstProfessions)
        return hasLevel ? TextEncodeFormat(kTextLevel, {{kNum1, level}}) : TextEncodeId(kTextEmpty);
    const CodedString first = TextEncodeId(ConstCharGetProfessionLetters(primary));
    if (!secondary || secondary >= kConstProfessions)
        return hasLevel ? TextEncodeFormat(kTextOneProfession, {{kCoded1, first}, {kNum1, level}})
                        : TextEncodeFormat(kTextOneProfession, {{kCoded1, first}});
    const CodedString second = TextEncodeId(ConstCharGetProfessionLetters(secondary));
    return hasLevel ? TextEncodeFormat(kTextTwoProfessions, {{kCoded1, first}, {kCoded2, second}, {kNum1, level}})
                    : TextEncodeFormat(kTextTwoProfessions, {{kCoded1, first}, {kCoded2, second}});
}

CodedString GmAgentTextProfessions(AgentId agent, bool withLevel) {
    const AvProfessions professions = AvGetAgentProfessions(agent);
    const uint8_t level = withLevel ? AvGetAgentLevel(agent) : kAvNoLevel;
    return GmTextProfessions(professions.primary, professions.secondary, level == kAvNoLevel ? kGmNoLevel : level);
}

CodedString GmTextPlayerName(uint32_t player) { return OrUnknown(ChCliPlayerGetNameText(player)); }
CodedString GmTextPlayerNameEscaped(uint32_t player) {
    const char16_t* name = ChCliPlayerGetName(player);
    const bool looksLikeMarkup = name && std::u16string_view(name).find(u'<') != std::u16string_view::npos;
    return looksLikeMarkup ? GmText::Escaped(name) : GmTextPlayerName(player);
}
CodedString GmTextAgentName(AgentId agent) { return OrUnknown(ChCliAgentGetNameText(agent)); }
CodedString GmTextCharacterNameOrSomeone(AgentId agent) {
    if (AvGetAgentKind(agent) != kAvKindCharacter) return TextEncodeId(kTextSomeone);
    const PlayerNumber player = AvGetAgentPlayerNumber(agent);
    return player ? GmTextPlayerNameEscaped(player) : GmTextAgentName(agent);
}

UserWord GmAgentNameProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<NameLabel>(msg, data, result);
}
