// The storage for materials. Its bag has a slot for each kind of material. Most kinds have a cell, at a fixed place.

#include "Client/Item/ItCli.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Frame/FrModel.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmTipItem.h"
#include "Ui/Game/Inventory/InvBag.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

constexpr CtlMessage<void(bool)> CellSetLit{65};
constexpr CtlMessage<void(uint32_t)> CellSetItem{66};
constexpr uint32_t kCellDragEnded = 9;

bool HasCell(uint32_t kind) {
    return kind < kConstMaterials && !(ConstItemGetKindEntry(kind).flags & ConstMaterial::kNeverStored);
}

class InvElementSlot : public UiWindow {
public:
    static void LoadShared() {
        s_icons[kLit] = LoadIcons(kArtMaterials, {.brightness = 0.25f});
        s_icons[kStocked] = LoadIcons(kArtMaterials, {});
        s_icons[kEmpty] = LoadIcons(kArtMaterials, {.saturation = 0.1f, .value = 0.55f});
    }
    static void ReleaseShared() { s_icons = {}; }

private:
    enum Look { kLit, kStocked, kEmpty, kLooks };
    static constexpr int32_t kCount = 1;
    static inline std::array<Owned<HGrMaterial>, kLooks> s_icons;

    static Owned<HGrMaterial> LoadIcons(uint32_t file, const GrColorChange& color) {
        const Owned sheet(
            GrTextureLoad(FileIdToName(file), kGrTextureHasFullDetail | kGrTextureHasOneLevel | kGrTextureIsWritable));
        if (color != GrColorChange{}) GrTextureAdjustColor(sheet, color);
        return UiMakeMaterial(sheet, kFrStageClamps | kFrStageFades);
    }

    void OnCreate(UserWord kind) override {
        m_kind = uint32_t(kind);
        FrameCreate(Frame(), kCtlTextIsRight | kCtlTextIsMiddle | kCtlTextIsOneLine, kCount, CtlTextProc);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        constexpr GrArgb kColors[kLooks] = {kUiCaption, kUiLabelText, kUiCaptionDisabled};
        if (code == CellSetLit) m_isLit = CellSetLit.Read(data);
        if (code == CellSetItem) {
            if (Assign(m_item, CellSetItem.Read(data)) && m_isDragged) FrameDragCancel();
            CtlTextSetText(Get(kCount), TextEncodeNumber(m_item ? ItCliItemGetQuantity(m_item) : 0));
            if (m_item)
                GmSetItemTip(Frame(), {m_item});
            else
                GmSetItemTip(Frame(), {m_kind}, GmTipItemKindProc);
            InvShowHand(Frame(), m_item);
        }
        CtlTextSetColor(Get(kCount), kColors[GetLook()]);
        FrameContentClear(Frame());
        return false;
    }
    Look GetLook() const { return m_isLit ? kLit : m_item ? kStocked : kEmpty; }

    void OnPaint(const FrPaint& paint) override {
        constexpr uint32_t kLayer = 8;  // the highest that is clipped like the frame's children
        constexpr uint32_t kColumns = 8;
        constexpr float kIcon = 1.0f / kColumns;
        const uint32_t icon = ConstItemGetKindEntry(m_kind).position;
        if (paint.Wants(kLayer))
            FrameContentAddQuad(Frame(), {paint.width - paint.height, 0, paint.width, paint.height}, s_icons[GetLook()],
                                {kIcon, kIcon}, {kIcon * float(icon % kColumns), kIcon * float(icon / kColumns)},
                                kLayer);
    }
    void OnArrange(const FrArrange& arrange) override {
        FrameSetRect(Get(kCount), {0, 0}, {arrange.width - arrange.height - 3, arrange.height});
    }

    void OnMouseDown(const FrameMouseMsg& mouse) override { m_dragDetector.Press(mouse); }
    void OnMouseMove(const FrameMouseMsg& mouse) override {
        if (m_dragDetector.BeginDragIfMoved(Frame(), mouse, m_item)) m_isDragged = true;
    }
    void OnMouseUp(const FrameMouseMsg&) override { m_dragDetector.Release(); }
    void OnOwnDragMove(const FrameDragMsg& drag) override { GmDragShowAnswer(Frame(), drag); }
    void OnOwnDragEnd(const FrameDragMsg&) override {
        m_isDragged = false;
        InvShowHand(Frame(), m_item);
        FrameNotifyParent(Frame(), kCellDragEnded);
    }

    uint32_t m_kind;
    uint32_t m_item = 0;
    InvDragDetector m_dragDetector;
    bool m_isLit = false, m_isDragged = false;
};

class InvElementBag : public UiWindow {
    static constexpr InvGrid kGrid = {.columns = 3, .cell = {50, 16}, .step = {72, 20}, .margin = 4};

    void OnCreate(UserWord position) override {
        m_position = uint32_t(position);
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        for (uint32_t kind = 0; kind < ItCliInventoryGetBagSlots(m_position); ++kind) {
            if (!HasCell(kind)) continue;
            FrameCreate(Frame(), 0, CellId(kind), UiWindowProc<InvElementSlot>, kind);
            m_kinds.push_back(kind);
        }
        Refresh();
        Listen(kBagCompacted, [this] { Refresh(); });
        Listen(kItemPlaced, [this](const ItSlot& placed) { OnSlotChanged(placed, placed.item); });
        Listen(kItemRemoved, [this](const ItSlot& removed) { OnSlotChanged(removed, 0); });
        Listen(kItemChanged, [this](uint32_t item) {
            if (ItCliItemExists(item) && ItCliItemGetBagIndex(item) == m_position) Refresh();
        });
    }
    void OnCreated() override {
        if (!FrameGetStyle(Frame(), kInvBagIsBare)) FrameHandlerPush(Frame(), UiCtlTitledPanelProc, 0);
    }

    // The ids of cells begin at 1.
    static int32_t CellId(uint32_t kind) { return int32_t(ConstItemGetKindEntry(kind).position) + 1; }
    HFrame Cell(uint32_t kind) const { return HasCell(kind) ? Get(CellId(kind)) : 0; }
    // Returns kConstMaterials if there is no item, or if it isn't a material.
    static uint32_t KindOf(uint32_t item) { return item ? ItCliItemGetMaterialKind(item) : kConstMaterials; }

    void Refresh() const {
        const std::vector<uint32_t> items = ItCliInventoryBagQuery(m_position);
        for (uint32_t kind : m_kinds) CellSetItem(Cell(kind), kind < items.size() ? items[kind] : 0);
    }
    void OnSlotChanged(const ItSlot& place, uint32_t item) const {
        if (InvIsOwn(place.owner) && place.position == m_position && Cell(place.slot))
            CellSetItem(Cell(place.slot), item);
    }
    void Light(HFrame cell) {
        if (cell == m_lit) return;
        if (m_lit) CellSetLit(m_lit, false);
        m_lit = cell;
        if (m_lit) CellSetLit(m_lit, true);
    }
    void Take(InvDropped dropped) {
        Light(0);
        if (Cell(KindOf(dropped.item))) InvRequestMove(dropped, m_position, KindOf(dropped.item));
    }

    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        Light(drag.value == kGmDragItem ? Cell(KindOf(GmDragGetItem(drag))) : 0);
        if (m_lit) *drag.result = kGmDropPut;
        return true;
    }
    void OnDropOver(bool isOver) override {
        if (!isOver) Light(0);
    }
    void OnDrop(const FrameDragMsg& drag) override { Take(InvGetDropped(drag)); }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == InvBagTake) Take(InvBagTake.Read(data));
        return false;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCellDragEnded) FrameNotifyParent(Frame(), kInvBagDragEnded);
    }

    void OnPaint(const FrPaint& paint) override { InvDrawBagBorder(Frame(), paint); }
    void OnArrange(const FrArrange& arrange) override {
        for (uint32_t kind : m_kinds)
            FrameSetRect(Cell(kind), kGrid.Place(ConstItemGetKindEntry(kind).position, arrange.height), kGrid.cell);
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = kGrid.Size(m_kinds.size()); }

    uint32_t m_position;
    std::vector<uint32_t> m_kinds;  // the kinds that have a cell
    HFrame m_lit = 0;
};

}  // namespace

UserWord InvElementBagProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<InvElementBag>(msg, data, result);
}
