// The row of steps, one for each page: CrStepsProc of CrPages.h.
#include "Engine/Controls/CtlText.h"
#include "Ui/Characters/UiPregame.h"
#include "Ui/Creation/CrPages.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Login/UiSounds.h"
#include "Ui/Widgets/UiTip.h"

namespace {

constexpr TextId kLabels[] = {348, 349, 351, 346, 347, 350};
static_assert(std::size(kLabels) == kCrPages);
constexpr float kIconSize = 32;

UiImages s_icons(1080037, {32, 32}, {64, 64}, 4);

// A step. Its frame's id is its page. It shows the page's name if that is the current page, a tick for earlier pages,
// and a dot for later ones.
class Step : public CrWindow {
public:
    static void LoadShared() { s_icons.Load(); }
    static void ReleaseShared() { s_icons.Release(); }

private:
    static constexpr int32_t kLabel = 0;
    CrPage Page() const { return CrPage(FrameGetId(Frame())); }
    bool IsCurrent() const { return Page() == m_context->GetPage(); }

    void Build() override {
        FrameCreate(Frame(), kFrFillsParent | kFrSizesParent | kCtlTextIsCentered | kCtlTextIsMiddle, kLabel,
                    CtlTextProc, UserWord(TextEncodeId(kLabels[Page()])));
        Listen(kCrPageChanged, &Step::Refresh);
        Refresh();
    }
    void Refresh() {
        FrameShow(Get(kLabel), IsCurrent());
        UiSetTip(Frame(), IsCurrent() ? nullptr : TextEncodeId(kLabels[Page()]));
        CtlRefresh(Frame());
    }

    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = {kIconSize + (IsCurrent() ? FrameMeasure(Get(kLabel), measure.Available()).x : 0), kIconSize};
    }
    void OnPaint(const FrPaint& paint) override {
        constexpr uint32_t kTick = 1, kDot = 2;
        constexpr UiPictureFile kBand = {1080038, {64, 32}};
        if (!paint.Wants(kFrLayerFace)) return;
        if (IsCurrent())
            UiDrawPatch(Frame(), paint.Client(), kBand, kFrLayerFace);
        else
            s_icons.Draw(Frame(), paint.Client(), Page() < m_context->GetPage() ? kTick : kDot, kFrLayerFace);
    }
    void OnMouseDown(const FrameMouseMsg&) override {
        UiPlaySound(kUiSoundClick);
        m_context->SetPage(Page());
    }
};

class Steps : public CrWindow {
    void Build() override {
        FrameIgnoreMouse(Frame());
        for (int32_t page = 0; page < int32_t(kCrPages); ++page)
            FrameCreate(Frame(), kFrArrangedByParent, page, UiWindowProc<Step>, UserWord(m_context));
        Listen(kCrPageChanged, &Steps::AimCamera);
    }

    // Aims the scene's camera. Once the player has seen the character, the camera stays with it.
    void AimCamera() {
        const CrPage page = m_context->GetPage();
        m_hasSeenCharacter |= page >= kCrAppearance;
        UiPregameSetCamera(m_context->Pregame(), page == kCrAppearance ? UiCameraMode::kFace
                                                 : page == kCrBody     ? UiCameraMode::kBody
                                                 : m_hasSeenCharacter  ? UiCameraMode::kFree
                                                                       : UiCameraMode::kScenery);
    }

    void OnArrange(const FrArrange& arrange) override {
        std::array<float, kCrPages> widths;
        float x = arrange.width / 2;  // becomes the left end of the row, which is centred
        for (uint32_t page = 0; page < kCrPages; ++page) {
            widths[page] = FrameMeasure(Get(int32_t(page)), arrange.ClientSize()).x;
            x -= widths[page] / 2;
        }
        for (uint32_t page = 0; page < kCrPages; ++page) {
            FrameSetRect(Get(int32_t(page)), {x, 0}, {widths[page], kIconSize});
            x += widths[page];
        }
    }

    bool m_hasSeenCharacter = false;
};

}  // namespace

UserWord CrStepsProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Steps>(msg, data, result); }
