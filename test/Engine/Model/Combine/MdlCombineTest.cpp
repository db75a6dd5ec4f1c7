#include <gmock/gmock.h>

#include <list>

#include "Engine/Model/Combine/MdlCombine.h"
#include "test/Engine/Model/ModelFixture.h"

namespace {

using testing::ElementsAre;

// The root is bone 0, so these are the bones 1 to 4.
const std::string kBones = R"(
    skeleton 4
    bone tail 0 -5 20
    bone hips 0 0 30
    bone chest 0 0 40 hips
    bone hand 9 0 40 chest
    link 7 hand 9 0 35
    material skin 100
    material cloth 101
    material own 102 slot 2
    seam 40
)";
constexpr char kLower[] = "use skin hips\nface 0 0 30 9 0 30 9 0 40 0 0 40\n";  // v is 0 at the upper edge

class MdlCombining : public testing::Test {
protected:
    ModelFileGeometry& Add(const std::string& text) {
        return pieces.emplace_back(ReadBack(ModelWriteExpandedFile(ModelParse(kBones + text))).geometry);
    }
    std::vector<uint32_t> Combine(MdlFilledSlots slots = {}) {
        std::vector<const ModelFileGeometry*> all;
        for (const ModelFileGeometry& piece : pieces) all.push_back(&piece);
        return MdlCombineGeometry(body, all, skeleton, slots);
    }
    struct Vertex {
        Vec3 position;
        uint32_t group;
        Vec3 normal;
        Vec2 texture;
    };
    // Returns the transform slots and the normal of each vertex at this height.
    std::vector<std::pair<std::vector<uint32_t>, Vec3>> At(float height) const {
        std::vector<std::pair<std::vector<uint32_t>, Vec3>> found;
        for (const MdlMesh& mesh : body.meshes)
            for (ByteCursor rest = mesh.vertices; !rest.empty();) {
                Vertex vertex;
                ByteCursorTake(rest, vertex);
                auto slot = mesh.groups.slots.begin();
                for (uint32_t group = 0; group < vertex.group; ++group) slot += mesh.groups.slotCounts[group];
                if (vertex.position.z == -height)
                    found.push_back({{slot, slot + mesh.groups.slotCounts[vertex.group]}, vertex.normal});
            }
        return found;
    }

    std::list<ModelFileGeometry> pieces;
    ModelFileAnim skeleton = ReadBack(ModelWriteExpandedFile(ModelParse(kBones))).anim;
    ModelFileGeometry body;
};

TEST_F(MdlCombining, WeldsSeamsSoThatTheyMoveAsOne) {
    const struct {
        const char* upper;
        size_t meshes, onSeam;
    } cases[] = {
        {"use skin chest\nface 0 9 50 9 9 50 9 0 40 0 0 40", 1, 2},   // the faces meet in the texture, too
        {"use skin chest\nface 0 0 40 9 0 40 9 9 50 0 9 50", 1, 4},   // the faces don't meet in the texture
        {"use cloth chest\nface 0 9 50 9 9 50 9 0 40 0 0 40", 2, 4},  // another material
    };
    const ModelFileAnim whole = skeleton;
    for (const auto& c : cases) {
        pieces.clear();
        body = {};
        skeleton = whole;
        Add(kLower);
        Add(c.upper);
        Combine();
        ASSERT_EQ(body.meshes.size(), c.meshes);
        const std::pair both(std::vector{0u, 1u}, Vec3{0, -1, 0});
        EXPECT_EQ(At(40), std::vector(c.onSeam, both)) << c.upper;
        EXPECT_THAT(At(30).at(0).first, ElementsAre(0));
        EXPECT_THAT(At(50).at(0).first, ElementsAre(1));
        EXPECT_EQ(body.meshes.front().levels[2].size() * c.meshes, 12u);
    }
}

TEST_F(MdlCombining, KeepsOnlyTheBonesThatAreNeeded) {
    skeleton.boneSets = {{.bones = {1, 3, 4}}};
    skeleton.mergedFiles = {MdlCopyAnim(skeleton)};
    Add(kLower);
    Combine();
    for (const ModelFileAnim* anim : {&skeleton, skeleton.mergedFiles[0].get()}) {
        std::vector<std::tuple<uint32_t, bool, uint32_t>> bones;
        for (const MdlBone& bone : anim->bones)
            bones.emplace_back(bone.parent, !(bone.flags & kMdlBoneHasNoTransformSlot), bone.linkPoints);
        EXPECT_EQ(bones, decltype(bones)({{0, false, 0}, {1, true, 0}, {2, false, 0}, {3, false, 1}}));
        EXPECT_THAT(anim->boneSets[0].bones, ElementsAre(2, 3));
    }
    EXPECT_EQ(body.slotCount, 1u);
}

TEST_F(MdlCombining, GivesEachEmitterTheLinkPointOnItsOwnBone) {
    skeleton.visibilityTracks.resize(1);
    skeleton.linkPoints[0].visibilityList = 1;
    Add("particles skin life 1 1\nemitter ring chest 0 0 41\ncloth cloth hand 0 0 40 9 9 1 1");
    Add("particles cloth life 1 1\nemitter ring tail 0 -5 22").visibilityLists = {{{MdlSwitchableKind::kCloud, 0}}};
    Combine();
    ASSERT_EQ(body.emitters.size(), 2u);
    for (const MdlEmitter& emitter : body.emitters)
        EXPECT_EQ(skeleton.linkPoints[emitter.place.linkPoint].position.z, emitter.cloud == 0 ? -1 : -2);
    EXPECT_THAT(body.visibilityLists.at(0), ElementsAre(MdlSwitchable{MdlSwitchableKind::kCloud, 1},
                                                        MdlSwitchable{MdlSwitchableKind::kLinkPoint, 2}));
    EXPECT_THAT(body.cloth.at(0).groups.slots, ElementsAre(0));
}

TEST_F(MdlCombining, LeavesOutWholePiecesThatDoNotFit) {
    Add(std::string(kLower) + "flags 1");
    Add(std::string(kLower) + "flags 2\nskeleton 5");
    Add(std::string(kLower) + "flags 4\nlight hand FFFFFF 1 1");
    Add("flags 8\nbone extra 0 0 0\nuse cloth extra\nbox 0 0 0 1 1 1");
    Add("flags 16\nuse cloth\nbox 0 0 0 1 1 1\nuse skin\nbox 0 0 0 1 1 1").meshes[1].format |= kGrFvfTangent;
    Add(std::string(kLower) + "flags 32").visibilityLists = {{{MdlSwitchableKind::kMesh, 0}}};
    EXPECT_THAT(Combine(), ElementsAre(1, 0, 0, 0, 0, 0));
    EXPECT_EQ(std::tuple(body.meshes.size(), body.textureNames.size(), body.fileFlags), std::tuple(1u, 1u, 1u));
}

TEST_F(MdlCombining, TakesNothingOnAnUnfitSkeleton) {
    Add(std::string(kLower) + "flags 1");
    skeleton.linkPoints.resize(31, skeleton.linkPoints[0]);
    EXPECT_THAT(Combine(), ElementsAre(0));
    skeleton.linkPoints = {{.bone = 5}};
    EXPECT_THAT(Combine(), ElementsAre(0));
    EXPECT_FALSE(body.HasAnythingToDraw());
}

TEST_F(MdlCombining, DropsWhatWouldShowAnEmptySlotIfAskedTo) {
    Add(std::string(kLower) + "use own\nbox 0 0 0 1 1 1");
    const ModelFileAnim whole = skeleton;
    for (bool isFilled : {false, true}) {
        body = {.flags = kMdlIgnoresFileTextures};
        skeleton = whole;
        Combine(isFilled << 2);
        EXPECT_EQ(body.meshes.size(), 1u + isFilled);
    }
}

}  // namespace
