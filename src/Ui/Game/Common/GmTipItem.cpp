#include "Ui/Game/Common/GmTipItem.h"

#include "Client/Account/AcctCli.h"
#include "Client/Item/ItCli.h"
#include "Const/ConstSkill.h"
#include "Ui/Controls/GmCtlItemImage.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Game/Common/GmItem.h"
#include "Ui/Game/Common/GmParts.h"
#include "View/Agent/AvApi.h"

namespace {

enum : TextId {
    kTextPortions = 1060,
    kTextNoPortion = 1061,
    kTextEndUpkeep = 1114,
    kTextRareMaterial = 2457,
    kTextCommonMaterial = 2458,
};

class Tip : public GmStackedWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = UiCtlTipProc; }

    void OnMeasure(const FrMeasure& measure) override {
        constexpr float kWidest = 400;
        GmStackedWindow::OnMeasure({std::min(measure.width, kWidest), measure.height, measure.wanted});
        const bool isLimited = measure.height > 0;
        if (isLimited) measure.wanted->y = std::min(measure.wanted->y, measure.height);
    }
};

// Shows items' names and descriptions, one below the other. Each item has two children: the description, with an even
// id, and the name, with the next id.
class ItemTip : public Tip {
protected:
    virtual void Describe() = 0;

    // The defaults stand for the item's own quantity and for any level.
    ItTexts GetTexts(uint32_t item, uint32_t count = 0, uint32_t level = 0) const {
        return ItCliItemExists(item) ? ItCliItemGetTexts(item, m_tip.flags, count, level) : ItTexts{};
    }
    void Show(const ItTexts& texts, int32_t place = 0) const {
        FrameSetFont(SetText(2 * place + 1, texts.name), kStyleList);
        SetText(2 * place, texts.description);
    }
    HFrame SetText(int32_t id, CodedString text) const {
        const HFrame child = Get(id) ? Get(id) : AddMarkup(id, kUiStacked);
        CtlTextMlSetText(child, text && *text ? text : TextEncodeId(kTextEmpty));
        return child;
    }
    void StackChildren(UiStack& stack) const override {
        for (int32_t name = 1; Get(name); name += 2) {
            if (name > 1) stack.Gap(kMarginsTop, LineHeight() / 2);
            stack.Place(Get(name), kUiFullRow);
            if (CtlTextMlGetTextAfterMark(Get(name - 1)).empty()) continue;
            stack.Gap(kMarginsTop, 5);
            stack.Place(Get(name - 1), kUiFullRow);
        }
    }

    GmTipItem m_tip = {};

private:
    void OnCreate(UserWord tip) override {
        m_tip = *reinterpret_cast<const GmTipItem*>(tip);
        Describe();
        Listen(kItemChanged, [this](uint32_t item) {
            if (item == m_tip.item || item == m_tip.value) Describe();  // `value` may be a second item
        });
    }
};

class OneItem : public ItemTip {
    void Describe() override {
        const AgentId owner = GmItemGetItemsAgent(ItCliItemGetOwner(m_tip.item));
        const uint8_t level = HasStyle(kGmTipAtOwnersLevel) && AvAgentIsKnown(owner) ? AvGetAgentLevel(owner) : 0;
        Show(GetTexts(m_tip.item, 0, level == kAvNoLevel ? 0 : level));
    }
};
class Pair : public ItemTip {
    void Describe() override {
        Show(GetTexts(m_tip.item));
        Show(GetTexts(m_tip.value), 1);
    }
};
class Counted : public ItemTip {
    void Describe() override { Show(GetTexts(m_tip.item, m_tip.value)); }
};
class PvpItem : public ItemTip {
    void Describe() override { Show(ItCliPvpItemGetTexts(m_tip.item, m_tip.flags)); }
};
class PvpUpgrade : public ItemTip {
    void Describe() override { Show(AcctCliUpgradeDescribe(m_tip.item, m_tip.flags)); }
};
class Kind : public ItemTip {
    void Describe() override {
        const bool isCommon = ConstItemGetKindEntry(m_tip.item).flags & ConstMaterial::kCommon;
        Show({ItCliItemKindGetName(m_tip.item), TextEncodeId(isCommon ? kTextCommonMaterial : kTextRareMaterial)});
    }
};

class Portions : public ItemTip {
    static constexpr int32_t kLine = 2;  // the id after those of the item's two texts

    void Describe() override {
        EdCheck(m_tip.value);
        Show(GetTexts(m_tip.item));
        const CodedString name = ItCliItemExists(m_tip.item) ? ItCliItemComposeText(m_tip.item, m_tip.flags) : nullptr;
        if (!name) return;
        const uint32_t portions = ItCliItemGetQuantity(m_tip.item) / m_tip.value;
        SetText(kLine, portions
                           ? TextEncodeFormat(kTextPortions, {{kCoded1, name}, {kNum1, portions}, {kNum2, m_tip.value}})
                           : TextEncodeFormat(kTextNoPortion, {{kCoded1, name}}));
    }
    void StackChildren(UiStack& stack) const override {
        ItemTip::StackChildren(stack);
        stack.Gap(kMarginsTop, LineHeight());
        stack.Place(Get(kLine), kUiFullRow);
    }
};

class Upkeep : public Tip {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        Tip::ChooseBaseAndStyle(query);
        *query.style |= kFrTopLevel;
    }

private:
    void OnCreate(UserWord param) override {
        const auto& upkeep = *reinterpret_cast<const GmUpkeepInfo*>(param);
        FrameIgnoreMouse(Frame());
        FrameSetFont(Frame(), kStyleText);
        CtlTextMlSetColor(AddMarkup(0, kUiStacked, TextEncodeId(ConstSkillGet(upkeep.skill).name)), 0xFFFFFF80);
        CtlTextMlSetColor(AddMarkup(1, kUiStacked, GmTextCharacterNameOrSomeone(upkeep.agent)), kUiCaption);
        CtlTextMlSetColor(AddMarkup(2, kUiStacked, TextEncodeId(kTextEndUpkeep)), kUiCaption);
    }
    void StackChildren(UiStack& stack) const override {
        for (HFrame line : UiGetChildren(Frame())) stack.Place(line, kUiFullRow);
    }
};

void SetImageTip(HFrame image, const ItemImageItem& item, int32_t quantity) {
    const bool isCounted = quantity != kItemImageOwnQuantity;
    const FrameProc proc = item.source == ItemSource::kPvpItem      ? GmTipPvpItemProc
                           : item.source == ItemSource::kPvpUpgrade ? GmTipPvpUpgradeProc
                           : isCounted                              ? GmTipItemCountProc
                                                                    : GmTipItemProc;
    GmSetItemTip(image, {item.item, kItTextsAll, isCounted ? uint32_t(quantity) : 0}, proc, kGmTipAtOwnersLevel);
}

}  // namespace

void GmGiveItemImagesTips() { ItemImageSetTipFunction(SetImageTip); }

UserWord GmTipItemProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<OneItem>(msg, data, result);
}
UserWord GmTipItemPairProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Pair>(msg, data, result);
}
UserWord GmTipItemCountProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Counted>(msg, data, result);
}
UserWord GmTipItemPortionsProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Portions>(msg, data, result);
}
UserWord GmTipItemKindProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Kind>(msg, data, result);
}
UserWord GmTipPvpItemProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<PvpItem>(msg, data, result);
}
UserWord GmTipPvpUpgradeProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<PvpUpgrade>(msg, data, result);
}
UserWord GmUpkeepInfoProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Upkeep>(msg, data, result);
}
