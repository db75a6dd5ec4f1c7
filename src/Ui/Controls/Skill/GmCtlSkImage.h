// The picture of a skill in its frame, with overlays that show whether the skill charges, recharges or can't be used.
//
//     HFrame image = FrameCreate(Frame(), 0, kImage, GmCtlSkImageProc);
//     SkImageMsgSetSkill(image, skill);
#pragma once

#include <optional>

#include "Base/rtl/Owned.h"
#include "Client/Agent/Agent.h"
#include "Const/ConstSkill.h"
#include "Engine/Controls/CtlApi.h"
#include "Platform/OsInput.h"

FrameProcedure GmCtlSkImageProc;
enum SkImageStyle : uint32_t {
    kSkImageShowsType = 0x400,   // the frame's shape and colour show the type of the skill; used for effects
    kSkImageMarksUnmet = 0x800,  // marks the skill while the owner's target or weapon doesn't suit it
};

struct SkAdrenaline {
    uint32_t value = 0, total = 0;
};
struct SkSeconds {
    float left = 0, total = 0;  // infinite: there is no countdown
};
constexpr CtlMessage<void()> SkImageMsgPlayCapture{64};
constexpr CtlMessage<Owned<HGrModel>()> SkImageMsgGetModel{65};  // a copy of the picture, in the unit square
constexpr CtlMessage<void(AgentId)> SkImageMsgSetOwner{66};
constexpr CtlMessage<void(SkAdrenaline)> SkImageMsgSetAdrenaline{67};
constexpr CtlMessage<void(float)> SkImageMsgSetAdrenalineTimer{68};  // seconds until the adrenaline is lost
constexpr CtlMessage<void(bool)> SkImageMsgShowDisabled{69};         // the hero mustn't use the skill
constexpr CtlMessage<void(bool)> SkImageMsgSetDimmed{70};
constexpr CtlMessage<void(SkSeconds)> SkImageMsgSetProgress{71};  // the time that is left of an effect, as a bar
constexpr CtlMessage<void(bool)> SkImageMsgShowUnusable{72};
constexpr CtlMessage<void(bool)> SkImageMsgShowReplaced{73};
constexpr CtlMessage<void(uint32_t)> SkImageMsgSetKeyLabel{74};  // an OsKeyCode; kKeyCount: none
constexpr CtlMessage<void(bool)> SkImageMsgShowHover{75};
constexpr CtlMessage<void(bool)> SkImageMsgShowPending{76};
constexpr CtlMessage<void(bool)> SkImageMsgShowActivating{77};
constexpr CtlMessage<void(SkSeconds)> SkImageMsgSetRecharge{78};
constexpr CtlMessage<void(bool)> SkImageMsgShowDropTarget{79};
constexpr CtlMessage<void(bool)> SkImageMsgSetHighlight{80};  // shown only while the skill can be used
constexpr CtlMessage<void(uint32_t)> SkImageMsgSetSkill{81};  // 0: none

// What FrameDragMsg holds while a skill is dragged.
struct SkDrag {
    static constexpr uint32_t kKind = 8;
    static constexpr uint32_t kFromNoBar = kSkillBarSlots;
    uint32_t skill;
    AgentId agent;
    uint32_t slot = kFromNoBar;
};
HFrame SkDragBegin(HFrame from, const SkDrag& drag, Vec2 size);  // returns the skill image that follows the pointer

Owned<HGrModel> GmCtlSkBuildQuad(const FrRect& rect, HGrMaterial material, Vec2 textureOrigin, Vec2 textureSize);

// Returns the cell of a key's label. The labels are in sheets of 5 x 5 cells: the digits, then F1 to F12. Other keys
// have none.
std::optional<uint32_t> GmKeyGetGlyph(uint32_t key);
