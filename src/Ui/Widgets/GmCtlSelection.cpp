#include "Ui/Widgets/GmCtlSelection.h"

#include "Ui/Kit/UiArt.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace {

class RowHighlight : public UiWindow {
    void OnCreate(UserWord) override { FrameIgnoreMouse(Frame()); }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) UiArtDrawFrame(Frame(), paint.outer, kFrLayerFace, m_isSelected, m_isHovered);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != SelectionSetHovered && code != SelectionSetSelected) return false;
        bool& state = code == SelectionSetHovered ? m_isHovered : m_isSelected;
        if (Assign(state, data != nullptr)) FrameContentClear(Frame());
        return false;
    }

    bool m_isHovered = false, m_isSelected = false;
};

}  // namespace

UserWord GmCtlSelectionProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<RowHighlight>(msg, data, result);
}
