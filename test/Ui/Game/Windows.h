// The game view, and functions that operate its windows. `At` finds a control by the ids of the frames on the way to
// it.
#pragma once

#include <sstream>

#include "Client/Item/ItCli.h"
#include "Const/ConstText.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/FrIntern.h"
#include "Ui/Controls/GmCtlItemImage.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Common/GmParts.h"
#include "test/Client/Item/ItemMessages.h"
#include "test/Ui/CodedText.h"
#include "test/Ui/Game/InGame.h"

class Windows : public InGame {
protected:
    static constexpr uint32_t kInventory = 1, kWorn = 1, kPack = 2;

    Windows() { TextCacheSetFiles(0, ::FormsArchive::kFirstTexts, kConstTextFiles); }

    void EnterWithBags(uint32_t instanceType, uint32_t gold = 0) {
        Enter(instanceType);
        Say(kBagAdded, {kInventory, 2, 0, kWorn, 9});
        Say(kBagAdded, {kInventory, 1, 0, kPack, 20});
        Say(kGoldGained, {kInventory, gold});
        m_nextSlot = 0;
    }
    void Give(const ItemSpec& item) {
        world.Tell(item.Whole());
        Say(kItemPlaced, {kInventory, item.id, kPack, m_nextSlot++});
    }
    void Wear(const ItemSpec& item, uint32_t slot) {
        world.Tell(item.Whole());
        Say(kItemPlaced, {kInventory, item.id, kWorn, slot});
    }

    static HFrame At(HFrame frame, std::initializer_list<int32_t> ids) {
        for (int32_t id : ids) frame = frame ? FrameGetChild(frame, id) : 0;
        return frame;
    }
    HFrame At(std::initializer_list<int32_t> ids) const { return At(view, ids); }

    // Presses the button as a player can: only if it exists and is enabled.
    static void Push(HFrame button) {
        if (button && FrameIsEnabledInTree(button)) CtlBtnActivate(button);
    }
    static void Type(HFrame box, const char16_t* text) {
        CtlEditSetText(box, text);
        FrameNotifyParent(box, kCtlEditChanged);
    }
    template <class Dragged>
    static bool Drop(HFrame target, const Dragged& dragged) {
        uint32_t answer = 0;
        FrameDragMsg drag = {0, 0, Dragged::kKind, &dragged, &answer, 0, false};
        IFrameMsgSend(IFrameGetRecord(target), kFrQueryDrop, &drag);
        if (answer) IFrameMsgSend(IFrameGetRecord(target), kFrDrop, &drag);
        return answer;
    }

    // What the client has asked for since the last call, with all values.
    //
    //     EXPECT_EQ(Requests(), Request(kOfferItem, 100, 1) + Request(kSubmitOffer, 250));
    std::string Requests() {
        std::string all;
        for (const ClientMessage& message : Sent()) {
            // These only say that the target has changed.
            if (message.id == kWatchAgent || message.id == kWatchPlayer) continue;
            all += std::to_string(message.id);
            for (const ClientMessage::Field& field : message.fields)
                all += " " +
                       (field.text.empty() ? std::to_string(field.number) : std::filesystem::path(field.text).string());
            all += "; ";
        }
        return all;
    }
    static std::string Request(GameMessages::Request id, const auto&... values) {
        std::ostringstream text;
        text << id;
        ((text << ' ' << values), ...);
        return text.str() + "; ";
    }

private:
    uint32_t m_nextSlot = 0;
};

inline std::u16string Literal(const std::u16string& words) { return TextEncodePlain(words.c_str()); }
