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

enum Sex : uint32_t { kMan, kWoman };
struct Features {
    Sex sex = kMan;
    uint32_t face = 0, hair = 0, hairColor = 0, skin = 0;
};
AppearanceWord Person(const Features& features) {
    return CharDataPackField(kAppearanceProfession, 1) | CharDataPackField(kAppearanceBodyType, features.sex) |
           CharDataPackField(kAppearanceFace, features.face) | CharDataPackField(kAppearanceHairStyle, features.hair) |
           CharDataPackField(kAppearanceHairColor, features.hairColor) |
           CharDataPackField(kAppearanceSkinColor, features.skin);
}

CpsCreated<HComposite> Make(const FigureLook& look) {
    CpsCreated<HCompositePlayer> player = CpsPlayerCreate(kCpsFullDetail, kCpsFullSize, look.appearance);
    const uint32_t profession = CharDataUnpackField(kAppearanceProfession, look.appearance);
    // A set of armour has five pieces, of which the first one is the headgear.
    const uint32_t firstPiece = look.hasHeadgear ? 0 : 1, endPiece = look.armour ? 5 : 0;
    for (uint32_t piece = firstPiece; piece < endPiece; ++piece)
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
    return {{.appearance = Person({.skin = 1}), .sequence = kStand, .turn = 20},
            {.appearance = Person({.sex = kWoman, .hairColor = 3}),
             .armour = 1,
             .dye = kGreen,
             .held = {{kCpsLinkRightHand, kStaff}},
             .sequence = kStandWithStaff,
             .turn = 10},
            {.appearance = Person({.face = 2, .hair = 1, .hairColor = 4, .skin = 3}),
             .armour = 2,
             .dye = kBlue,
             .held = {{kCpsLinkRightHand, kSword}, {kCpsLinkShield, kShield}},
             .sequence = kStandWithSword,
             .turn = -15},
            {.appearance = Person({.sex = kWoman, .face = 1, .hair = 1, .hairColor = 1, .skin = 6}),
             .armour = 2,
             .dye = kYellow,
             .sequence = kWalk,
             .seconds = 0.1f,
             .turn = -50}};
}

std::vector<FigureLook> FiguresFighting() {
    return {{.appearance = Person({.sex = kWoman, .face = 2, .hair = 2, .hairColor = 2, .skin = 1}),
             .armour = 1,
             .dye = kPurple,
             .held = {{kCpsLinkLeftHand, kBow}},
             .sequence = kShoot,
             .seconds = 0.7f,
             .turn = 70},
            {.appearance = Person({.face = 1, .hair = 2, .hairColor = 1, .skin = 5}),
             .armour = 1,
             .sequence = kRun,
             .seconds = 0.2f,
             .turn = 70},
            {.appearance = Person({.skin = 2}),
             .armour = 2,
             .dye = kRed,
             .hasHeadgear = true,
             .held = {{kCpsLinkRightHand, kSword}, {kCpsLinkShield, kShield}},
             .sequence = kStrike,
             .seconds = 0.3f,
             .turn = -50},
            {.appearance = Person({.sex = kWoman, .hair = 3, .hairColor = 5, .skin = 2}),
             .armour = 1,
             .dye = kWhite,
             .hasHeadgear = true,
             .sequence = kCast,
             .seconds = 0.6f,
             .turn = -30}};
}
