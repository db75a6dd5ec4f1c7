// GmSkBarProc (GmSkills.h): a bar with eight skills.
#include "Client/Mission/MsCli.h"
#include "Const/ConstSkill.h"
#include "Ui/Game/Skills/GmCellGrid.h"
#include "Ui/Game/Skills/GmSkBarSlot.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace {

// The look of the bar, and the place of its tooltips, depend on the edge of the screen that is nearest. Tooltips appear
// on the other side of the bar.
enum Edge { kLow, kLeft, kRight, kHigh };
constexpr struct {
    uint32_t fixedFile, editableFile;  // whether the player can change the skills here
    FrInsets margins;
    uint32_t ownerSides, tipSides;
    Vec2 tipOffset;
} kEdges[] = {
    // by Edge
    {143021, 143023, {16, 11, 16, 7}, kFrTipTop | kFrTipLeft, kFrTipBottom | kFrTipLeft, {0, 18}},
    {143022, 143024, {11, 16, 7, 16}, kFrTipTop | kFrTipRight, kFrTipTop | kFrTipLeft, {18, 0}},
    {143022, 143024, {7, 16, 11, 16}, kFrTipTop | kFrTipLeft, kFrTipTop | kFrTipRight, {-18, 0}},
    {143021, 143023, {16, 7, 16, 11}, kFrTipBottom | kFrTipLeft, kFrTipTop | kFrTipLeft, {0, -18}},
};

class SkillBar : public UiWindow {
    GmCellGrid GetGrid(Vec2 room) const {
        constexpr float kStep = 1;  // from cell to cell, without gaps
        const bool isOneRow = FrameGetStyle(Frame(), kSkBarIsOneRow);
        return {kSkillBarSlots, room, kStep, isOneRow};
    }

    void OnCreate(UserWord) override {
        const uint32_t style = FrameGetStyle(Frame(), kSkBarAlwaysHasTips | kSkBarOpensDeck | kSkBarIsActive);
        for (uint32_t slot = 0; slot < kSkillBarSlots; ++slot)
            FrameCreate(Frame(), style, int32_t(slot), GmSkBarSlotProc);
        FaceEdge();
    }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code == SkBarGetCellSize) SkBarGetCellSize.Answer(result) = FrameGetPlacement(Get(0)).size;
        if (code == SkBarSetAgent)
            for (uint32_t slot = 0; slot < kSkillBarSlots; ++slot)
                SkSlotSetAgent(Get(int32_t(slot)), SkBarSetAgent.Read(data));
        return false;
    }

    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = GetGrid(measure.Available()).Size(); }
    void OnArrange(const FrArrange& arrange) override {
        const GmCellGrid grid = GetGrid(arrange.ClientSize());
        for (uint32_t slot = 0; slot < kSkillBarSlots; ++slot)
            FrameSetRect(Get(int32_t(slot)), grid.Place(slot), grid.Cell());
    }
    static Edge FindEdge(const FrPlaced& placed) {
        const bool isInLeftHalf = 2 * placed.x + placed.width <= placed.parentWidth;
        const bool isInLowerHalf = 2 * placed.y + placed.height <= placed.parentHeight;
        if (placed.height > placed.width) return isInLeftHalf ? kLeft : kRight;
        return isInLowerHalf ? kLow : kHigh;
    }
    void OnLayout(const FrPlaced& placed) override {
        if (Assign(m_edge, FindEdge(placed))) FaceEdge();
    }
    void FaceEdge() const {
        const auto& edge = kEdges[m_edge];
        for (uint32_t slot = 0; slot < kSkillBarSlots; ++slot)
            FrameSetTooltipPlacement(Get(int32_t(slot)), edge.ownerSides, edge.tipSides, edge.tipOffset);
        FrameContentClear(Frame());
    }
    void OnPaint(const FrPaint& paint) override {
        if (!FrameGetStyle(Frame(), kSkBarHasBackground) || !paint.Wants(kFrLayerFace)) return;
        const auto& edge = kEdges[m_edge];
        const Vec2 size = GetGrid({paint.width, paint.height}).Size();
        FrRect rect = UiGrow({0, paint.height - size.y, size.x, paint.height}, edge.margins);
        // Mirrors the pictures, which are made for the left and the lower edge.
        if (m_edge == kRight) std::swap(rect.x0, rect.x1);
        if (m_edge == kHigh) std::swap(rect.y0, rect.y1);
        UiDrawPatch(Frame(), rect, {m_isEditable ? edge.editableFile : edge.fixedFile, {64, 64}}, kFrLayerFace);
    }

    Edge m_edge = kLow;
    const bool m_isEditable = MsCliGetInstanceType() == kInstanceTown;
};

}  // namespace

UserWord GmSkBarProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<SkillBar>(msg, data, result);
}
