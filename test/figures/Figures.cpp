#include "test/figures/Figures.h"

#include <cmath>

#include "Base/rtl/NameKey.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrLight.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Engine/Model/MdlMaterial.h"

namespace {

enum File : uint32_t {
    kSword = 1062001,
    kShield,
    kBow = 1062004,
    kStaff,
};
enum Sequence : uint32_t {
    kStand = NameKey("ustdidl"),
    kStandWithSword = NameKey("sstdidl"),
    kStandWithStaff = NameKey("cstdidl"),
    kWalk = NameKey("uwlkfor"),
    kRun = NameKey("urunfor"),
    kStrike = NameKey("sattack"),
    kShoot = NameKey("battack"),
    kCast = NameKey("uspcst"),
};
enum Dye : uint32_t { kBlue = 2, kGreen, kPurple, kRed, kYellow, kWhite = 12 };

AppearanceWord Person(uint32_t sex, uint32_t face, uint32_t hair, uint32_t hairColor, uint32_t skin) {
    return CharDataPackField(kAppearanceProfession, 1) | CharDataPackField(kAppearanceBodyType, sex) |
           CharDataPackField(kAppearanceFace, face) | CharDataPackField(kAppearanceHairStyle, hair) |
           CharDataPackField(kAppearanceHairColor, hairColor) | CharDataPackField(kAppearanceSkinColor, skin);
}

CpsCreated<HComposite> Make(const FigureLook& look) {
    CpsCreated<HCompositePlayer> player = CpsPlayerCreate(kCpsFullDetail, kCpsFullSize, look.appearance);
    const uint32_t profession = CharDataUnpackField(kAppearanceProfession, look.appearance);
    for (uint32_t piece = !look.hasHeadgear; look.armour && piece < 5; ++piece)
        CpsSetItem(player.composite, 100 * look.armour + 20 * piece + profession, look.dye, kCpsDefaultTint);
    return {Owned<HComposite>(player.composite.Release()), std::move(player.model)};
}

}  // namespace

Figures::Figures(std::span<const FigureLook> looks, float spacing) {
    MdlSuspendReadiness(true);  // the pictures mustn't depend on the disk's speed
    HGrLight sun = GrLightCreate(GrLightKind::kDirectional, {215, 238, 255}, 0.6f);
    GrLightSetDirection(sun, MathVec3Normalize({0.45f, 0.6f, 0.6f}));
    GrLightSetSecondaryColor(sun, {140, 120, 110}, 0.7f);
    HGrMaterial ground = GrMaterialCreateFromColor(0xFF6E7A58, kGrMaterialTwoSided);
    m_ground = GrModelCreateDisc({0, 0, 0}, 48, 2000, GrMapping::kWhole, ground);
    m_handles = {sun, ground, m_ground};

    float x = -spacing * float(looks.size() - 1) / 2;
    for (const FigureLook& look : looks) {
        CpsCreated<HComposite> made = Make(look);
        CpsUpdate();
        const HModel model = m_models.emplace_back(made.model.Release());
        m_handles.insert(m_handles.end(), {made.composite.Release(), model});
        const float turn = look.turn * kMathDegree;
        ModelSetPosition(model, {x, 0, 0}, {std::sin(turn), -std::cos(turn), 0});
        for (const auto& [link, file] : look.held) ModelAttach(model, link, Owned(ModelCreate(FileIdToName(file), {})));
        ModelPlaySequence(model, look.sequence, kModelPlayAtOnce | kModelPlayOnce);
        ModelUpdate(model, nullptr, look.seconds);
        x += spacing;
    }
}

Figures::~Figures() {
    MdlSuspendReadiness(false);
    for (HandleRec* handle : m_handles) HandleClose(handle);
}

std::vector<HGrModel> Figures::Show(float height, float distance, float fieldOfView) {
    const Vec3 eye = {0, -distance, -height - distance / 8}, target = {0, 0, -height};
    GrTransLoadIdentity(kGrStackProjection);
    GrTransPerspectiveFov(kGrStackProjection, fieldOfView, 4000);
    GrTransLoadIdentity(kGrStackView);
    GrTransLookAt(kGrStackView, eye, target, kModelUp);
    ModelViewChanged(eye, MathVec3Normalize(target - eye));
    GrTransLoadIdentity(kGrStackWorld);
    GrModelSetTransform(m_ground, 0);
    std::vector<HGrModel> drawn = {m_ground};
    for (HModel model : m_models) ModelUpdate(model, &drawn, 0);
    GrModelBindViewList(drawn);
    return drawn;
}

std::vector<FigureLook> FiguresStanding() {
    return {{Person(0, 0, 0, 0, 1), 0, 0, false, {}, kStand, 0, 20},
            {Person(1, 0, 0, 3, 0), 1, kGreen, false, {{kCpsLinkRightHand, kStaff}}, kStandWithStaff, 0, 10},
            {Person(0, 2, 1, 4, 3),
             2,
             kBlue,
             false,
             {{kCpsLinkRightHand, kSword}, {kCpsLinkShield, kShield}},
             kStandWithSword,
             0,
             -15},
            {Person(1, 1, 1, 1, 6), 2, kYellow, false, {}, kWalk, 0.1f, -50}};
}

std::vector<FigureLook> FiguresFighting() {
    return {{Person(1, 2, 2, 2, 1), 1, kPurple, false, {{kCpsLinkLeftHand, kBow}}, kShoot, 0.7f, 70},
            {Person(0, 1, 2, 1, 5), 1, 0, false, {}, kRun, 0.2f, 70},
            {Person(0, 0, 0, 0, 2),
             2,
             kRed,
             true,
             {{kCpsLinkRightHand, kSword}, {kCpsLinkShield, kShield}},
             kStrike,
             0.3f,
             -50},
            {Person(1, 0, 3, 5, 2), 1, kWhite, true, {}, kCast, 0.6f, -30}};
}
