#include "Client/Gadget/GdCli.h"

#include <map>

#include "Base/rtl/NameKey.h"
#include "Client/AgentViews.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/HasRoom.h"
#include "Client/Mission/MsCli.h"
#include "Client/Mission/MsCliDisplay.h"
#include "Client/Service.h"
#include "Const/ConstColor.h"
#include "Engine/Map/Map.h"
#include "Engine/Model/Model.h"

namespace {

using namespace MsgTable;

// The animation sequences of props. The server numbers them from 1, in this order. Two of them are the same.
constexpr auto kPropSequences =
    NameKeys({"iactiv",  "iassemb", "iclose",  "icust",   "icustb", "icustc",  "icustd", "icuste",  "ideact",
              "idstroy", "idisass", "ifire",   "ilaunch", "imotn",  "imotn",   "iopen",  "ireload", "iwarmup",
              "iwinnil", "iwinbl",  "iwinblb", "iwinblc", "iwinrd", "iwinrdb", "iwinrdc"});
constexpr uint32_t kTeams = 8;
constexpr uint32_t kSightOpen = 1, kSightBlocked = 2;

enum PropAnimationFlags : uint32_t { kShowsEnd = 0x1, kPlaysOnce = 0x2 };

enum GadgetFlags : uint32_t { kActive = 0x1, kUntargetable = 0x20 };
struct GadgetRecord {
    uint32_t type;
    bool hasModel;
    uint32_t flags = 0;
    std::u16string name;
};

AgOwner CreateGadget(AgentId agent, uint32_t type, uint32_t);
// Plain gadgets have no record. Their handler does nothing, but without one they wouldn't be created.
AgOwner CreatePlainGadget(AgentId, uint32_t, uint32_t) {
    return {[](const AgNotifyRecord&) {}};
}

struct GdCliContext {
    GdCliContext() {
        AgRegisterAgentKind(AgKind::kGadget, CreateGadget);
        AgRegisterAgentKind(AgKind::kPlainGadget, CreatePlainGadget);
    }

    std::map<uint32_t, GadgetType> types;
    std::map<AgentId, GadgetRecord> gadgets;
    std::u16string speech;  // the pieces received so far
};
using State = ServiceState<GdCliContext, kPropGd>;

GadgetRecord* FindGadget(AgentId agent) {
    const AgAgentInfo info = AgGetAgentInfo(agent);
    return info.kind == AgKind::kGadget ? static_cast<GadgetRecord*>(info.record) : nullptr;
}
bool HasModel(AgentId agent) { return FindGadget(agent) && FindGadget(agent)->hasModel; }

void OnNotification(const AgNotifyRecord& notification) {
    const GadgetRecord& gadget = *static_cast<GadgetRecord*>(notification.record);
    if (notification.code == AgNotifyCode::kCreated && gadget.hasModel)
        Views().AvCreateGadget(notification.agent, gadget.type);
    if (notification.code != AgNotifyCode::kRemoved) return;
    if (gadget.hasModel) Views().AvDestroyGadget(notification.agent);
    State::Get().gadgets.erase(notification.agent);
}

AgOwner CreateGadget(AgentId agent, uint32_t type, uint32_t) {
    GdCliContext& context = State::Get();
    if (!HasKeyOrHigher(context.types, type)) return {};
    GadgetRecord& gadget = context.gadgets[agent];
    gadget = {type, !(GdCliGetType(type).flags & kGadgetHasNoModel)};
    return {OnNotification, &gadget};
}

void OnType(uint32_t number, uint32_t modelFile, uint32_t flags, uint32_t scale, CodedString name) {
    if (!GameMsgRequire(HasRoomFor(State::Get().types, number))) return;
    GadgetType& type = State::Get().types[number];
    type = {modelFile, flags, scale, *name ? name : type.name};
}

void OnTypeWithoutModel(uint32_t number) {
    if (GameMsgRequire(HasRoomFor(State::Get().types, number))) State::Get().types[number].flags = kGadgetHasNoModel;
}

void OnSpeechPiece(const char16_t* piece) {
    if (GameMsgRequire(HasRoom(State::Get().speech))) State::Get().speech += piece;
}

void OnDialogueSpeech(AgentId gadget) {
    const std::u16string speech = TakeUnlessTruncated(State::Get().speech);
    const CodedString text = speech.empty() ? nullptr : speech.c_str();
    FrameBroadcast(kChCliDialogueSpeech, {.isCharacter = false, .agent = gadget, .text = text});
}

void OnLaunch(AgentId agent) {
    if (!HasModel(agent)) return;
    Views().AvGadgetLaunch(agent);
    FindGadget(agent)->flags &= ~kActive;
}

void OnTeam(AgentId agent, uint32_t team) {
    if (HasModel(agent)) Views().AvGadgetSetTeamColor(agent, team);
}

void OnSide(AgentId agent, uint32_t side) {
    if (HasModel(agent) && GameMsgRequire(MsCliSideExistsInField(side))) Views().AvGadgetSetAppearance(agent, side);
}

void OnName(AgentId agent, CodedString name) {
    if (GadgetRecord* gadget = FindGadget(agent); gadget && *name) gadget->name = name;
}

void OnSwitched(AgentId agent, uint32_t flags) {
    GadgetRecord* gadget = FindGadget(agent);
    if (!gadget) return;
    const uint32_t changed = gadget->flags ^ flags;
    gadget->flags = flags;
    if (!gadget->hasModel) return;
    if (flags & kActive)
        Views().AvGadgetPlayActivate(agent, flags);
    else
        Views().AvGadgetPlayIdle(agent, flags);
    if (changed & kUntargetable) Views().AvGadgetSetUntargetable(agent, flags & kUntargetable);
}

void OnPropAnimation(uint32_t prop, uint32_t animation, uint32_t flags) {
    const uint32_t sequence = animation ? kPropSequences[animation - 1] : 0;
    uint32_t playFlags = 0;
    if (flags & kShowsEnd) playFlags |= kModelPlayFromEnd | kModelPlayAtOnce;
    if (flags & kPlaysOnce) playFlags |= kModelPlayOnce;
    MapPropPlaySequence(prop, sequence, playFlags);
}

void OnPropTeam(uint32_t prop, uint32_t team) {
    if (team) {
        MapPropSetTint(prop, ConstColorGetTeamColors(team));
        return;
    }
    constexpr uint32_t kPaintedSlots[] = {1, 2};  // a prop's model has its painted texture in one of these
    for (uint32_t slot : kPaintedSlots) MapPropResetTexture(prop, slot);
}

// Paints a prop's texture in the colours of a side in the match. The side may have left by then, because this happens
// when the prop is first seen. Only the second texture shows the emblem.
void PaintPropForSide(HGrTexture texture, uint32_t side, bool isSecondTexture) {
    if (!MsCliSideExistsInField(side)) return;
    const bool hasEmblem = isSecondTexture && Views().CpsPaintSideEmblem(texture, side);
    if (hasEmblem) return;
    if (const uint32_t team = MsCliMemberGetTeamValue(MsCliMemberFind(side)))
        GrTextureAdjustColor(texture, ConstColorGetTeamColors(team));
}

void OnPropSide(uint32_t prop, uint32_t side) {
    if (GameMsgRequire(!side || MsCliSideExistsInField(side)))
        MapPropSetTextureHook(prop, side, side ? PaintPropForSide : nullptr);
}

// The whole prop either blocks the sight or doesn't, so the last gate that changes decides.
void OnPropGates(uint32_t prop, uint32_t closed, uint32_t changed) {
    for (; changed; changed &= changed - 1) {  // clears the lowest bit
        const uint32_t gate = MathLowestSetBit(changed);
        const bool isClosed = closed >> gate & 1;
        MapSetPropPathPlane(prop, gate, !isClosed);
        MapSetSightBlockerState(prop, isClosed ? kSightBlocked : kSightOpen);
    }
}

using Type = Below<0x100000, Id>;
constexpr MsgRecvDef kReceives[] = {
    R<264, OnType, Type, U32, U32, U8, Str<32>>,
    R<265, OnTypeWithoutModel, Type>,
    R<266, GameMsgToNotice<kGdCliText>, U32, Str<122>>,
    R<267, ChCliOnAnswerOffered, U8, Str<122>, U32, U16>,
    R<268, OnSpeechPiece, Str<122>>,
    R<269, OnDialogueSpeech, U32>,
    R<270, OnLaunch, U32>,
    R<271, OnPropAnimation, U16, Below<kPropSequences.size() + 1, U8>, U32>,
    R<272, OnPropTeam, U16, Below<kTeams, U8>>,
    R<273, OnPropSide, U16, U32>,
    R<274, OnPropGates, U16, U32, U32>,
    R<275, OnTeam, U32, U8>,
    R<276, OnName, U32, Str<32>>,
    R<277, OnSide, U32, U32>,
    R<278, OnSwitched, U32, U32>,
};

}  // namespace

void GdCliRegister() {
    State::RegisterSlot();
    // Keeps the types. The gadgets are removed with their agents.
    ServiceAddMapReset(ServiceResetTurn::kGadget, [] { State::Get().speech.clear(); });
    GameMsgJoin({}, kReceives);
}

const GadgetType& GdCliGetType(uint32_t type) { return FindOrBlank(State::Get().types, type); }

CodedString GdCliGetName(AgentId agent) {
    const GadgetRecord* gadget = FindGadget(agent);
    if (!gadget) return nullptr;
    const std::u16string& name = gadget->name.empty() ? GdCliGetType(gadget->type).name : gadget->name;
    return name.empty() ? nullptr : name.c_str();
}
