// The marker over a player in a town: the size of the party, or a lone player's professions.
#include <algorithm>

#include "Client/Char/ChCli.h"
#include "Const/ConstFont.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/FrText.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Game/Overhead/AtBase.h"

namespace {

constexpr float kIconSize = 16, kIconGap = 1, kMargin = 2;

class AtParty : public AtFrame {
    enum Child : int32_t { kPartySize = 4, kProfessions, kIcon };

    void OnCreate(UserWord createParam) override {
        const AtPartyMarker& marker = *reinterpret_cast<const AtPartyMarker*>(createParam);
        m_agent = ChCliPlayerGetAgentId(marker.player);
        m_hasBackground = m_isInteractive = true;
        FrameSetFont(Frame(), kStyleText);
        if (marker.count < 2)
            CreateProfessions(marker);
        else
            CreateCount(marker);
        RegisterForStacking();
    }

    void CreateProfessions(const AtPartyMarker& marker) {
        const HFrame professions =
            FrameCreate(Frame(), (kFrArrangedByParent | kFrSizesParent) | (kGmNameHasNoName | kGmNameIsCharacter),
                        kProfessions, GmAgentNameProc);
        FrameIgnoreMouse(professions);
        GmAgentNameSetPlayer(professions, marker.player);
        GmAgentNameSetColor(professions, marker.color);
        GmAgentNameSetGlyphFlags(professions, kGrTextShadow);
    }

    void CreateCount(const AtPartyMarker& marker) {
        const CtlImageListPicture icon = {AtGetArt().partyIcon, 0};
        FrameCreate(Frame(), kFrArrangedByParent | kFrSizesParent, kIcon, CtlImageListProc, UserWord(&icon));
        const HFrame count =
            FrameCreate(Frame(), kFrSizesParent | (kCtlTextIsOneLine | kCtlTextIsMiddle | kCtlTextIsCentered),
                        kPartySize, CtlTextProc, UserWord(TextEncodeNumber(marker.count)));
        CtlTextSetColor(count, marker.color);
        CtlTextSetGlyphFlags(count, kGrTextShadow);
    }

    HFrame Text() const { return Get(kIcon) ? Get(kPartySize) : Get(kProfessions); }

    void OnMeasure(const FrMeasure& measure) override {
        Vec2 size = FrameMeasure(Text(), measure.Available());
        if (Get(kIcon)) size = {size.x + kIconGap + kIconSize, std::max(size.y, kIconSize)};
        *measure.wanted = size + Vec2{2 * kMargin, 2 * kMargin};
    }

    void OnArrange(const FrArrange& room) override {
        const Vec2 text = FrameMeasure(Text(), room.ClientSize());
        FrameSetRect(Text(), {kMargin, (room.height - text.y) / 2}, text);
        if (Get(kIcon))
            FrameSetRect(Get(kIcon), {kMargin + text.x + kIconGap, (room.height - kIconSize) / 2},
                         {kIconSize, kIconSize});
    }
};

}  // namespace

UserWord AtCreateParty(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AtParty>(msg, data, result);
}
