#include "Ui/Controls/GmCtlColorPick.h"

#include <cmath>

#include "Const/ConstColor.h"
#include "Const/ConstItem.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

enum Cell : uint32_t { kFrame = 0, kFrameLit = 2, kBlank = 3 };  // nothing shows cell 1
constexpr uint32_t kFile = 175123, kCells = 4;
UiImages s_cells(kFile, {32, 32}, {128, 32}, kCells, kUiTintedLook);

constexpr CtlMessage<void(HGrMaterial)> SwatchSetColor{75};  // null: no colour. The codes up to 74 belong to CtlBtn

// The base of a swatch: a radio button without its usual look.
UserWord GmCtlColorSwatchBaseProc(const FrameMsg& msg, void* data, void* result) {
    if (msg.code == kFrQueryBase) {
        *FrameData<FrBaseQuery>(data).style |= kCtlBtnIsRadio | kCtlBtnHasNoIndicator | kCtlBtnActsOnPress;
        CtlSetBase(data, CtlBtnProc);
    }
    return msg.code == kFrDrawElement || msg.code == kFrQueryInsets ? 0 : FrameDefaultProc(msg, data, result);
}

class Swatch : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = GmCtlColorSwatchBaseProc; }

private:
    static constexpr int32_t kSelection = 0;
    enum Layer : uint32_t { kLayerColor, kLayerFrame };
    static constexpr float kAtRest = 0.85f;

    void OnCreate(UserWord) override {
        const HFrame selection = FrameCreate(Frame(), kFrFillsParent | kFrHidden, kSelection, UiCtlAnimSelectionProc);
        FrameSetSortKey(selection, 2);
        FrameIgnoreMouse(selection);
        FrameSubscribe(Frame(), kFrTick);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != SwatchSetColor) return false;
        m_color.Reset(data ? HandleDuplicate(SwatchSetColor.Read(data)) : nullptr);
        FrameContentClear(Frame());
        return true;
    }

    bool IsOn() const { return CtlBtnIsChecked(Frame()) || CtlBtnIsPressed(Frame()); }
    bool IsLit() const { return IsOn() || FrameIsMouseOver(Frame()) || FrameHasFocus(Frame()); }
    void OnTick(const FrUpdate& update) override {
        constexpr float kNegligible = 0.001f;
        FrameShow(Get(kSelection), IsOn());
        // A lit swatch is larger, and lies above its neighbours.
        if (Assign(m_scale.target, IsLit() ? 1 : kAtRest)) FrameSetSortKey(Frame(), IsLit() ? 1 : 0);
        if (std::abs(m_scale.current - m_scale.target) < kNegligible) return;
        MathSmoothDampUpdate(m_scale, update.smoothedTime);
        FrameContentClear(Frame());
    }
    void OnPaint(const FrPaint& paint) override {
        const Vec2 growth = Vec2{paint.width, paint.height} * ((m_scale.current - 1) / 2);  // on each side; at most 0
        const FrRect rect = UiGrow(paint.Client(), {growth.x, growth.y, growth.x, growth.y});
        if (m_color && paint.Wants(kLayerColor))
            FrameContentAddQuad(Frame(), rect, m_color, {1.0f / kCells, 1}, {float(kBlank) / kCells, 0}, kLayerColor);
        if (paint.Wants(kLayerFrame)) s_cells.Draw(Frame(), rect, IsLit() ? kFrameLit : kFrame, kLayerFrame);
    }

    Owned<HGrMaterial> m_color;
    MathSmoothDamp m_scale = {.smoothTime = 0.075f, .current = kAtRest, .target = kAtRest};
};

class Picker : public UiWindow {
public:
    static void LoadShared() { s_cells.Load(); }
    static void ReleaseShared() { s_cells.Release(); }

private:
    void OnCreate(UserWord record) override {
        const auto& create = *reinterpret_cast<const ColorPickCreate*>(record);
        m_count = int32_t(create.colors.colors.size());
        m_rows = std::max(1, int32_t(create.rows));
        m_areCapeColors = create.areCapeColors;
        m_isFirstEmpty = create.isFirstEmpty;
        for (int32_t i = 0; i < m_count; ++i) FrameCreate(Frame(), 0, i, UiWindowProc<Swatch>);
        SetColors(create.colors);
    }
    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case ColorPickGetSelection: ColorPickGetSelection.Answer(result) = m_selected; break;
            case ColorPickSelect: Select(ColorPickSelect.Read(data)); break;
            case ColorPickSetColors: SetColors(ColorPickSetColors.Read(data)); break;
            default: return false;
        }
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code != kCtlBtnActivated) return;
        m_selected = notify.childId;  // the click has already unchecked the other swatches
        FrameNotifyParent(Frame(), kColorPicked, FrameDataFromValue(UserWord(m_selected)));
    }

    void Select(int32_t index) {
        EdCheck(index < m_count);
        if (m_selected >= 0) CtlBtnSetChecked(Get(m_selected), false);
        m_selected = index;
        if (index >= 0) CtlBtnSetChecked(Get(index), true);
    }
    void SetColors(const ColorPickColors& given) {
        EdCheck(std::ssize(given.colors) == m_count);
        const int32_t firstColored = m_isFirstEmpty ? 1 : 0;
        for (int32_t i = firstColored; i < m_count; ++i) {
            const uint32_t color = given.colors[size_t(i)];
            const Owned picture(GrTextureLoad(FileIdToName(kFile),
                                              kGrTextureIsWritable | kGrTextureHasFullDetail | kGrTextureHasOneLevel));
            GrTextureAdjustColor(picture, m_areCapeColors ? ConstColorDecodePair(ConstColorUnpack(color))
                                                          : ConstItemColorGet(color, kItemDyed, 0));
            SwatchSetColor(Get(i), UiMakeMaterial(picture, kUiStageTinted));
        }
        Select(given.selected);
    }

    void OnArrange(const FrArrange& arrange) override {
        if (arrange.width <= 0 || arrange.height <= 0 || !m_count) return;
        const int32_t columns = (m_count + m_rows - 1) / m_rows;
        // The height isn't divided among the rows, so lower rows may lie outside the frame.
        const float side = std::min(arrange.width / float(columns), arrange.height);
        for (int32_t i = 0; i < m_count; ++i)
            FrameSetRect(Get(i), {side * float(i % columns), arrange.height - side * float(i / columns + 1)},
                         {side, side});
    }

    int32_t m_count = 0, m_rows = 1, m_selected = -1;
    bool m_areCapeColors = false, m_isFirstEmpty = false;
};

}  // namespace

UserWord GmCtlColorPickProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Picker>(msg, data, result);
}
