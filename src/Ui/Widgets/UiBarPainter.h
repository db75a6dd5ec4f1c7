// Draws the skins of the progress bars in UiCtlProgress.h.
#pragma once

#include "Engine/Controls/CtlProgress.h"
#include "Engine/Graphics/GrTexture.h"
#include "Ui/Kit/UiPicture.h"

float UiCtlProgressFade(float left, float length);  // smoothstep from 0 to 1 while `left` falls from `length` to 0
GrArgb UiCtlProgressBlendColor(float weight, GrArgb from, GrArgb to);

struct UiFade {
    void Start() { left = length; }
    bool IsRunning() const { return left > 0; }
    void Advance(float seconds) { left = std::max(left - seconds, 0.0f); }
    float Weight() const { return UiCtlProgressFade(left, length); }

    float length;
    float left = 0;
};

// A picture that slides along the bar with the value. It shows the filled track, then the end of the fill (the columns
// between `capStart` and `capEnd`), then the empty track. Without an end of the fill, `capEnd` is `capStart` - 1.
struct UiFillImage {
    Owned<HGrMaterial> material;
    float width, capStart, capEnd;
};
Owned<HGrMaterial> UiLoadFill(uint32_t file, std::optional<GrColorChange> change = {});
// Returns the texture coordinates at the bar's two ends.
Vec2 UiFillImageTextureRange(const UiFillImage& image, float length, float fraction);

// Load and release the pictures of the arrows, which two skins share.
void UiCtlProgressMarksAcquire();
void UiCtlProgressMarksRelease();

// Draws a horizontal bar into the layers that the message asks for. If the bar is taller than wide, the result is
// turned upright.
class UiBarPainter {
public:
    UiBarPainter(HFrame frame, const CtlProgressBar& bar, float frameAlpha);

    float Fraction(uint32_t part) const { return maximum ? std::min(float(part) / float(maximum), 1.0f) : 0; }
    bool HasRoomForText() const;

    // `opacity` is multiplied by the frame's. Without an image, the fill has plain colours.
    void Fill(uint32_t layer, const UiFillImage* image, uint32_t upTo, float opacity = 1, GrArgb color = kWhite);
    void Patch(uint32_t layer, const FrRect& around, const UiPictureFile& patch, float border, float opacity = 1,
               uint32_t op = kGrBlendByAlpha, GrArgb color = kWhite);
    void Solid(uint32_t layer, const FrRect& area, GrArgb color, float opacity = 1);
    float Text(uint32_t layer, const FrRect& area, uint32_t glyphFlags);  // returns the text's width; 0: not drawn
    // Draws arrows from the middle outwards: to the right for a rising value, and to the left for a falling one.
    // `textWidth` is the width of the text in the middle.
    void Arrows(uint32_t layer, int32_t count, float textWidth);

    FrRect rect;
    uint32_t value, maximum;
    std::u16string_view text;
    float alpha;

private:
    static constexpr GrArgb kWhite = 0xFFFFFFFF;
    void TintAndTurn(HGrModel model, float opacity = 1, GrArgb color = kWhite) const;

    HFrame m_frame;
    const FrPaint& m_paint;
    bool m_isUpright;
};
