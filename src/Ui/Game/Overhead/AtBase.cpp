#include "Ui/Game/Overhead/AtBase.h"

#include <optional>

#include "Base/rtl/Assign.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrGeoset.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrStage.h"
#include "Engine/Graphics/GrTexture.h"
#include "Engine/Graphics/GrTrans.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Game/Camera/GmCam.h"
#include "Ui/Game/Common/GmApi.h"
#include "Ui/Game/Common/GmNotices.h"
#include "Ui/Game/Overhead/AtRules.h"
#include "View/Agent/AvApi.h"

namespace {

constexpr uint32_t kPartyIconFile = 9125, kBubbleFile = 144538;
constexpr uint32_t kDigitFiles[] = {265565, 265566, 265569, 265567, 265568};  // by AtDigits
static_assert(std::size(kDigitFiles) == kAtDigitKinds);

struct Camera {
    GrMatrix view, projection;
};

std::optional<AtArt> s_art;
// The camera of the last AtUpdate. Frames that are created later need it, and the transform stacks may have changed by
// then.
std::optional<Camera> s_camera;
std::vector<AtFrame*> s_stacked, s_floats;  // the oldest first
bool s_goesLeft;                            // the side to which the last floating frame has moved

Owned<HGrMaterial> LoadMaterial(uint32_t file, uint32_t textureFlags, uint32_t stageFlags) {
    const Owned texture(GrTextureLoad(FileIdToName(file), textureFlags));
    const GrMaterialStage stage = {texture, kGrBlendByAlpha, kGrStageModulates | kGrStageAlphaFromTint | stageFlags};
    return Owned(GrMaterialCreate({&stage, 1}, kGrMaterialOnScreen, kGrSortTranslucent));
}

// Projects a point to the screen, from -1 to 1. None: it is off the screen.
std::optional<Vec2> ToScreen(const Vec3& point) {
    if (!s_camera) return {};
    const Vec3 seen = GrTransForwardPoint(s_camera->projection, GrTransForwardPoint(s_camera->view, point));
    if (!(seen.z > 0 && std::abs(seen.x) <= seen.z && std::abs(seen.y) <= seen.z)) return {};
    return Vec2{seen.x / seen.z, seen.y / seen.z};
}

std::vector<FrRect> RectsOf(std::span<AtFrame* const> frames) {
    std::vector<FrRect> rects;
    for (const AtFrame* frame : frames) rects.push_back(frame->Rect());
    return rects;
}

}  // namespace

void AtStartup() {
    EdCheck(!s_art);
    AtArt& art = s_art.emplace();
    art.background.Reset(GrMaterialCreateFromColor(0x40000000, kGrMaterialOnScreen));
    art.darkBackground.Reset(GrMaterialCreateFromColor(0x80000000, kGrMaterialOnScreen));
    art.bubble =
        LoadMaterial(kBubbleFile, kGrTextureHasFullDetail | kGrTextureHasOneLevel, kGrStageClampU | kGrStageClampV);
    for (uint32_t kind = 0; kind < kAtDigitKinds; ++kind)
        art.digits[kind] = LoadMaterial(kDigitFiles[kind], kGrTextureHasOneLevel, 0);
    art.partyIcon.Reset(
        FrameImageListLoad({.format = kImgArgb8888}, {16, 16}, {16, 16}, FileIdToName(kPartyIconFile), 1));
    art.skillIcons = UiIconImageListCreate(1, UiIconFading::kWithFrame);
}

void AtShutdown() {
    for (std::vector<AtFrame*>* frames : {&s_stacked, &s_floats})
        for (AtFrame* frame : std::exchange(*frames, {})) FrameDestroy(frame->Frame());  // OnDestroy changes the lists
    s_art.reset();
    s_camera.reset();
}

void AtUpdate() {
    s_camera = {GrTransGetCurrent(kGrStackView), GrTransGetCurrent(kGrStackProjection)};
    std::vector<AtFrame*> seen = s_stacked;
    std::erase_if(seen, [](AtFrame* frame) { return !frame->UpdatePlace(); });
    const std::vector<float> rises = AtStack(RectsOf(seen));
    for (size_t index = 0; index < seen.size(); ++index) seen[index]->MoveToPlace({0, rises[index]});
}

const AtArt& AtGetArt() {
    EdCheck(s_art.has_value());
    return *s_art;
}

Owned<HGrGeoset> AtCreateGeoset(std::span<const AtVertex> vertices, std::span<const uint16_t> indices) {
    return Owned(GrGeosetCreate(kGrFvfPosition | kGrFvfTexture0, uint32_t(vertices.size()), vertices.data(), indices));
}

void AtScaleModel(HGrModel model, float scale) {
    GrTransPush(kGrStackWorld);
    GrTransLoadIdentity(kGrStackWorld);
    GrTransScaleUniform(kGrStackWorld, scale);
    GrModelSetTransform(model, 0);
    GrTransPop(kGrStackWorld);
}

void AtFrame::RegisterForStacking() {
    m_isStacked = true;
    s_stacked.push_back(this);
}

void AtFrame::StepAsideAndFloat(float gap, float assumedWidth) {
    UpdatePlace();
    float step = 0;
    if (assumedWidth && s_floats.size() == 1 && s_floats[0]->Rect() == FrRect{}) {
        step = assumedWidth + gap;
    } else if (!assumedWidth || !s_floats.empty()) {
        // The sides alternate. Frames with `assumedWidth` don't use up a side while there is no other frame.
        s_goesLeft = !s_goesLeft;
        step = AtStepAside(m_rect, RectsOf(s_floats), s_goesLeft ? -1 : 1, gap);
    }
    m_offset.x += step;
    MoveToPlace({step, 0});
    FrameShow(Frame(), false);    // until OnUpdate places it again
    FrameEnable(Frame(), false);  // lets the mouse through
    FrameSubscribe(Frame(), kFrUpdate);
    s_floats.push_back(this);
}

void AtFrame::OnDestroy() {
    ForceAgentHighlight(false);
    std::erase(s_stacked, this);
    std::erase(s_floats, this);
}

bool AtFrame::Project() {
    constexpr float kAboveChest = 12;
    std::optional<Vec2> onScreen;
    if (AvAgentIsValid(m_agent)) {
        Vec3 point = AvGetAgentPosition(m_agent);
        const float height = m_anchor == Anchor::kChest ? 0.75f * AvGetAgentHeight(m_agent) + kAboveChest
                                                        : AvGetAgentNameHeight(m_agent);
        point.z -= height;  // z points down
        onScreen = ToScreen(point);
    }
    if (FrameIsVisible(Frame()) != onScreen.has_value()) FrameShow(Frame(), onScreen.has_value());
    if (onScreen) m_anchorPoint = FrameMapNormalized(FrameGetParent(Frame()), *onScreen);
    return onScreen.has_value();
}

void AtFrame::CenterOnAnchor(Vec2 size) { m_rect = AtCenterInView(m_anchorPoint + m_offset, size, GmViewGetSize().x); }

bool AtFrame::UpdatePlace() {
    constexpr Vec2 kMargin = {3, 3};
    if (!Project()) return false;
    const Vec2 size = FrameMeasure(Frame(), GmViewGetSize()) + kMargin;
    if (m_isStacked) m_offset.y = size.y / 2;
    CenterOnAnchor(size);
    return true;
}

void AtFrame::MoveToPlace(Vec2 offset) {
    m_rect = AtMoved(m_rect, offset);
    FrameMove(Frame(), {m_rect.x0, m_rect.y0});
}

bool AtFrame::HasSecondLine() const { return Get(kSecondLine) && FrameIsVisible(Get(kSecondLine)); }

float AtFrame::SquaredDistanceToEye() const {
    return Vec3LengthSquared(AvGetAgentPosition(m_agent) - GmCamGetCurrentView().eye);
}

void AtFrame::OnPaint(const FrPaint& paint) {
    if (!m_hasBackground || !paint.Wants(kFrLayerFace)) return;
    FrameContentAddQuad(Frame(), paint.Client(),
                        m_hasDarkBackground ? AtGetArt().darkBackground : AtGetArt().background, {1, 1}, {0, 0},
                        kFrLayerFace);
}

bool AtFrame::TryAnswerHitTest(const FrHitTest& test) {
    constexpr float kSlack = 10;  // the name reacts a little beyond its edges
    bool isHit = m_isInteractive;
    if (isHit && HasSecondLine()) {  // the second line lets the mouse through
        const Vec2 line = FrameGetPlacement(Get(kFirstLine)).size;
        isHit = test.y > test.height - line.y - kSlack && test.x < line.x + kSlack;
    }
    *test.hit = isHit ? kFrPartClient : kFrPartNone;
    return true;
}

void AtFrame::OnMouseDown(const FrameMouseMsg& mouse) {
    if (!m_isInteractive || !AvAgentIsValid(m_agent) || mouse.button != kEvtLeftButton || !mouse.isInside) return;
    FrameBroadcast(kGmSelectAgent, {kGmClickByMouse | (mouse.isDoubleClick ? uint32_t(kGmClickIsDouble) : 0), m_agent});
}

void AtFrame::OnMouseOver(bool isOver) { ForceAgentHighlight(isOver && m_isInteractive && AvAgentIsValid(m_agent)); }

// A frame that has forced the highlight always releases it, even if the agent no longer exists.
void AtFrame::ForceAgentHighlight(bool isForced) {
    if (Assign(m_forcesHighlight, isForced)) FrameBroadcast(kGmForceHighlight, isForced ? m_agent : 0);
}
