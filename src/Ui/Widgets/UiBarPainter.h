// What the skins of the bars are drawn with.
#pragma once

#include "Engine/Controls/CtlProgress.h"
#include "Engine/Graphics/GrTexture.h"
#include "Ui/Kit/UiPicture.h"

float UiCtlProgressFade(float left, float length);  // from 0 to 1, gently at both ends, as the time runs out
GrArgb UiCtlProgressBlendColor(float weight, GrArgb from, GrArgb to);

struct UiFade {
    void Start() { left = length; }
    bool IsRunning() const { return left > 0; }
    bool Advance(float seconds) { return std::exchange(left, std::max(left - seconds, 0.0f)) > 0; }  // true: it ran
    float Weight() const { return UiCtlProgressFade(left, length); }

    float length;
    float left = 0;
};

// A picture that slides with the value: the filled track, from one column to another the fill's end, the empty track.
struct UiFillImage {
    Owned<HGrMaterial> material;
    float width, capStart, capEnd;
};
Owned<HGrMaterial> UiLoadFill(uint32_t file, std::optional<GrColorChange> change = {});
Vec2 UiFillImageRange(const UiFillImage& image, float length, float fraction);  // of the picture, at the bar's two ends

void UiCtlProgressMarksAcquire();
void UiCtlProgressMarksRelease();

// Draws a lying bar into the layers that are asked for, and stands it up if it is higher than wide.
class UiBarPainter {
public:
    UiBarPainter(HFrame frame, const CtlProgressBar& bar, float frameAlpha);

    float Fraction(uint32_t part) const { return maximum ? std::min(float(part) / float(maximum), 1.0f) : 0; }
    bool HasRoomForText() const;

    // `opacity` is besides the frame's. Without an image the filling is plain.
    void Fill(uint32_t layer, const UiFillImage* image, uint32_t upTo, float opacity = 1, GrArgb color = kWhite);
    void Patch(uint32_t layer, const FrRect& around, const UiPatch& patch, float border, float opacity = 1,
               uint32_t op = kGrBlendByAlpha, GrArgb color = kWhite);
    void Solid(uint32_t layer, const FrRect& area, GrArgb color, float opacity = 1);
    float Text(uint32_t layer, const FrRect& area, uint32_t glyphFlags);  // its width; 0: it wasn't asked for
    void Marks(uint32_t layer, int32_t count, float gap);                 // beside a gap in the middle

    FrRect rect;
    uint32_t value, maximum;
    std::u16string_view text;
    float alpha;

private:
    static constexpr GrArgb kWhite = 0xFFFFFFFF;
    void Finish(HGrModel model, float opacity = 1, GrArgb color = kWhite) const;

    HFrame m_frame;
    const FrBuildContent& m_build;
    bool m_isUpright;
};
