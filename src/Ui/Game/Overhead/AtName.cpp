// A name, and perhaps a description below it.
#include <algorithm>

#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Frame/FrText.h"
#include "Engine/Graphics/GrFont.h"
#include "Settings/Pref.h"
#include "Ui/Game/Overhead/AtBase.h"

namespace {

constexpr uint32_t kBorderFile = 143005;
constexpr float kWidest = 400, kLineGap = 5;

class AtName : public AtFrame {
    void OnCreate(UserWord createParam) override {
        for (int32_t line : {kFirstLine, kSecondLine})
            FrameSetMouseFlags(FrameCreate(Frame(), kFrArrangedByParent | kFrSizesParent, line, CtlTextMlProc), 0,
                               kFrTakesAll);
        Apply(*reinterpret_cast<const AvNamePlate*>(createParam));
        RegisterForStacking();
        ChooseFading();
        Listen(kPrefFlagChanged, [this](const PrefChange& change) {
            if (change.index == kPrefKeepFarNameTags) ChooseFading();
        });
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == AtNameChange) Apply(AtNameChange.Read(data));
        return code == AtNameChange;
    }

    void SetLine(int32_t line, CodedString text, GrArgb color, uint32_t font, uint32_t glyphFlags) {
        CtlTextMlSetText(Get(line), text);
        const bool hasColor = color >> 24;  // otherwise, the text gets its font's own colour
        CtlTextMlSetColor(Get(line), hasColor ? color : 0);
        CtlTextMlSetGlyphFlags(Get(line), glyphFlags | kGrTextShadow);
        FrameSetFont(Get(line), font);
    }

    void Apply(const AvNamePlate& plate) {
        constexpr int32_t kFirstDarkKey = -2;  // names with this key, or in front of it, have a darker background
        EdCheck(plate.name);
        m_agent = plate.agent;
        m_hasBackground = plate.hasBackground;
        m_isInteractive = plate.isInteractive;
        m_hasDarkBackground = plate.sortKey >= kFirstDarkKey;
        FrameSetSortKey(Frame(), plate.sortKey);

        SetLine(kFirstLine, plate.name, plate.nameColor, plate.nameFont, plate.nameTextFlags);
        const bool isDescribed = plate.description && *plate.description;
        if (isDescribed) SetLine(kSecondLine, plate.description, plate.descriptionColor, plate.descriptionFont, 0);
        FrameShow(Get(kSecondLine), isDescribed);
        Rearrange();
        FrameContentClearLayers(Frame(), FrLayerBit(kFrLayerFace));
    }

    void ChooseFading() {
        if (!PrefGetFlag(kPrefKeepFarNameTags)) return FrameSubscribe(Frame(), kFrTick);
        FrameUnsubscribe(Frame(), kFrTick);
        FrameSetAlpha(Frame(), 1);
    }

    void OnTick(const FrUpdate&) override {
        constexpr float kNear = 1000, kFar = 3000, kFaintest = 0.55f;
        const float farness = (SquaredDistanceToEye() - kNear * kNear) / (kFar * kFar - kNear * kNear);
        FrameSetAlpha(Frame(), 1 - (1 - kFaintest) * std::clamp(farness, 0.0f, 1.0f));
    }

    // The text keeps a distance of 1 from the left, the right and the upper edge.
    void OnMeasure(const FrMeasure& measure) override {
        const Vec2 room = {std::min(measure.width, kWidest), measure.height};
        const Vec2 name = FrameMeasure(Get(kFirstLine), room);
        const Vec2 description = HasSecondLine() ? FrameMeasure(Get(kSecondLine), room) : Vec2{};
        *measure.wanted = {std::max(name.x, description.x) + 2,
                           name.y + description.y + (description.y != 0 ? kLineGap : 0) + 1};
    }

    void OnArrange(const FrArrange& room) override {
        const Vec2 name = FrameMeasure(Get(kFirstLine), {std::min(room.width - 2, kWidest), room.height - 1});
        const float below = room.height - name.y - 1;
        FrameSetRect(Get(kFirstLine), {1, below}, name);
        if (HasSecondLine()) FrameSetRect(Get(kSecondLine), {1, 1}, {room.width - 2, std::max(below - kLineGap, 0.0f)});
    }

    void OnPaint(const FrPaint& paint) override {
        if (!HasSecondLine()) return AtFrame::OnPaint(paint);
        if (!m_hasBackground || !paint.Wants(kFrLayerFace)) return;
        constexpr float kBesideText = 7, kAboveAndBelow = 9;
        const FrRect& frame = paint.outer;
        FrameContentAddNinePatch(
            Frame(),
            {frame.x0 - kBesideText, frame.y0 - kAboveAndBelow, frame.x1 + kBesideText, frame.y1 + kAboveAndBelow},
            {FileIdToName(kBorderFile), {32, 32}}, kFrLayerFace);
    }
};

}  // namespace

UserWord AtCreateName(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<AtName>(msg, data, result); }
