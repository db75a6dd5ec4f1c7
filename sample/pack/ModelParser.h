// Reads the text of a model, line by line.
#pragma once

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

#include "Base/rtl/NameKey.h"
#include "sample/pack/Lines.h"
#include "sample/pack/Model.h"
#include "sample/pack/ModelLoft.h"
#include "sample/pack/ModelMotion.h"

class ModelParser : LineReader {
public:
    explicit ModelParser(const ModelReadFile& readFile) : m_readFile(readFile) {}
    ModelRecords Parse(const std::string& source) {
        ParseLines(source);
        FinishModel();
        return std::move(m_model);
    }

private:
    static constexpr uint32_t kRootBone = 0;

    template <class T>
    using Keys = std::map<int32_t, T>;  // by time

    struct Bone {
        std::string name;
        Vec3 pivot = {};
        uint32_t parent = 0;
        Keys<Vec3> moves;
        Keys<Vec4> turns;
        std::optional<MdlLight> light;
        Vec3 ringScaling = {1, 1, 0};  // scales the bone's rings in width and depth, and moves those of pairs outwards
    };
    struct Motion : ModelMotion {
        std::string name;
        size_t sequence = 0;
    };
    struct LinkPoint {
        uint32_t key;
        uint32_t bone;
        Vec3 position;
    };
    struct Shape {
        uint32_t material;
        ModelShape surface;
    };

    // Convert a place and a rotation for the game, in which heights count downwards. Of a rotation, only z changes its
    // sign, because the game's quaternions turn the other way round.
    static Vec3 ToGameAxes(const Vec3& v) { return {v.x, v.y, -v.z}; }
    static Vec4 ToGameRotation(const Vec4& turn) { return {turn.x, turn.y, -turn.z, turn.w}; }
    static int32_t ToTicks(float seconds) {
        constexpr float kLongestSeconds = 600;
        if (seconds < 0 || seconds > kLongestSeconds) Refuse("a time is from 0 to 600 seconds");
        return int32_t(std::lround(seconds * float(kMdlTicksPerSecond)));
    }

    void ParseLine(const std::string& word, const std::string&) override {
        const auto read = kLines.find(word);
        if (read == kLines.end()) Refuse("no such line: " + word);
        (this->*read->second)();
    }

    Vec3 ReadVec3() {
        const float x = Read(), y = Read(), z = Read();
        return {x, y, z};
    }
    uint32_t ReadNumber(int base) {
        const std::string word = Read<std::string>();
        size_t end = 0;
        // stoul would also accept a sign. If it isn't called, `end` stays 0, and the word is refused.
        const unsigned long number = std::isxdigit(uint8_t(word[0])) ? std::stoul(word, &end, base) : 0;
        if (end != word.size() || number > 0xFFFFFFFF) Refuse("no such number: " + word);
        return uint32_t(number);
    }
    uint32_t ReadInteger() { return ReadNumber(0); }  // decimal, or hexadecimal after "0x"
    uint32_t ReadFileId() { return CheckFileId(ReadInteger()); }
    // Reads a name of up to seven letters, or the number that stands for one (Base/rtl/NameKey.h).
    uint32_t ReadNameKey() {
        if (HasNumber()) return ReadInteger();
        const std::string name = Read<std::string>();
        constexpr size_t kLongest = 7;
        if (name.size() > kLongest || !std::ranges::all_of(name, [](char c) { return c >= 'a' && c <= 'z'; }))
            Refuse("a name has up to seven lower-case letters: " + name);
        return NameKey(name);
    }
    GrRange ReadRange() {
        const float min = Read(), max = Read();
        if (!(min <= max)) Refuse("the smaller number comes first");
        return {min, max};
    }
    GrArgb ReadColor() { return ReadNumber(16) | 0xFF000000; }

    void ReadExactly(const std::string& expected) {
        const std::string word = Read<std::string>();
        if (word != expected) Refuse("no such word here: " + word);
    }
    uint32_t ReadMaterial() {
        const std::string name = Read<std::string>();
        const auto found = std::ranges::find(m_materialNames, name);
        if (found == m_materialNames.end()) Refuse("no such material: " + name);
        return uint32_t(found - m_materialNames.begin());
    }
    uint32_t ReadBone() { return FindBone(Read<std::string>()); }
    uint32_t FindBone(const std::string& name) const {
        const auto found = std::ranges::find(m_bones, name, &Bone::name);
        if (found == m_bones.end()) Refuse("no such bone: " + name);
        return uint32_t(found - m_bones.begin());
    }

    void ReadMaterialLine();
    void ReadMaterialColorTrack();
    void ReadBoneLine();
    void ReadLinkPoint();
    void ReadLight();
    void ReadMaterialForNextShapes();
    void ReadBox() {
        const Vec3 foot = ReadVec3();
        CurrentShape().AddBox(foot, ReadVec3());
    }
    void ReadLathe();
    void ReadBall();
    void ReadFace();
    void ReadCloth();
    // ModelBuilding.cpp: reads the lines for buildings, from "swatch" to "hip".
    void ReadNamedPicturePart();
    void ReadPicturePartForNextShapes();
    void ReadTileLength() { CurrentShape().mapping.tile = Read(); }
    void ReadPlacement();
    void ReadPlacedInclude();
    void ReadRod();
    void ReadLump();
    void ReadGable();
    void ReadRoof();
    void ReadHip();
    // Adds the next shapes to this material, and to the bones that the rest of the line names.
    void ReadBonesForNextShapes(uint32_t material);
    void CheckParticlesHaveEmitter() const;  // refuses the last particles if they have no emitter
    void ReadParticles();
    void ReadEmitter();
    void ReadSequence();
    void ReadTurnKey();
    void ReadMoveKey();
    // Reads a time in the last sequence. Returns it on the timeline that all sequences of the model share.
    int32_t ReadTimelineTicks();
    void AddSequence(uint32_t id, float seconds);

    // ModelFigure.cpp: reads the lines for living things.
    void ReadPicturePartForNextLofts();
    void ReadRingScalingOfBone();
    void ReadLocalSwell();
    void CheckLoftHasRings() const;  // refuses the last loft if it has fewer than two rings
    void ReadLoft();
    void ReadRing();
    void ReadWornPiece();
    void ReadArmBones() { ReadLimbBones(false); }
    void ReadLegBones() { ReadLimbBones(true); }
    void ReadLimbBones(bool isLeg);
    void ReadNamedPose();
    void ReadMotion();
    void ReadMotionCopy();
    void ReadKey();
    void ReadPoseForWholeMotion() { ReadIntoPose(CurrentMotion().held); }
    void RepeatMotionMirrored();
    void ReadGait();
    void ReadFootstepTime();
    void ReadFootstepSound() { m_footstepSound = ReadFileNameIndex(m_model.anim.soundNames); }
    void ReadIntoPose(ModelPose& pose);
    Motion& CurrentMotion();
    void AddFootstepCuesAndSounds(const Motion& motion);
    void AddLoftsToShapes();
    void BakeMotions();

    // ModelFacts.cpp: reads the lines for everything invisible, such as sounds and walkable planes.
    void ReadInclude();
    void ReadBounds() { m_bounds = {Read(), Read(), Read()}; }
    void ReadTreeTrunkBounds() { m_treeTrunkBounds = {Read(), Read(), 0}; }
    void ReadReduce() {
        m_model.reduction[0] = Read();
        m_model.reduction[1] = Read();
    }
    void ReadImpostorDistance();
    void ReadFileFlags() { m_model.geometry.fileFlags = ReadInteger(); }
    void ReadInfoFlags() { m_model.anim.infoFlags = ReadInteger(); }
    void ReadLinkToParent() { m_model.anim.attachKey = ReadInteger(); }
    void ReadModelScale() { m_model.anim.scale = Read(); }
    void ReadIcon();
    void ReadSkeletonId();
    void SetStandalone();
    void ReadSeamHeight() { m_seamHeights.push_back(Read()); }
    void ReadSequenceFile() { ReadFileNameIndex(m_model.mergedNames); }
    void ReadCue();
    void ReadTimeAndAttachedModel() { ReadAttachedModelAt(ReadTimelineTicks()); }
    void ReadAlwaysAttachedModel() { ReadAttachedModelAt(kMdlAlways); }
    void ReadSequenceSound();
    void ReadAmbientSound();
    void ReadNamedSound() {
        m_model.anim.keyedSounds.push_back({.key = ReadNameKey(), .sound = ReadFileNameIndex(m_model.anim.soundNames)});
    }
    void ReadWalkFace();
    void ReadSolidBox();
    void ReadBlockingOutline();
    void ReadWalkSeedPoint();
    void ReadSightHull();
    std::string ReadFile(const std::string& name) const;
    uint32_t ReadFileNameIndex(
        std::vector<std::u16string>& names);  // returns the file's index in `names`; adds new ones
    ModelShape& ReadWalkPlane();              // reads only a plane's number; adds the plane if it is new
    std::vector<Vec3> ReadCorners();
    void AddCue(MdlSequence& sequence, const ModelCue& cue);
    void ReadAttachedModelAt(int32_t time);
    void ReadSoundAt(uint32_t sequenceId, int32_t time);
    void MakeCollisions();
    void SetPieceSeams(MdlMesh& mesh, const std::vector<Vec3>& vertexPositions);

    // Returns the shape that is being built, after telling it where the next parts go.
    ModelShape& CurrentShape() {
        if (m_shapes.empty()) Refuse("a line with \"use\" comes first");
        m_shapes[m_currentShape].surface.placement = m_placement;
        return m_shapes[m_currentShape].surface;
    }
    uint32_t AddLinkPoint(uint32_t key, uint32_t bone, const Vec3& position) {
        m_linkPoints.push_back({key, bone, position});
        return uint32_t(m_linkPoints.size() - 1);
    }

    void FinishModel();
    void SortRecords();
    void ConvertBones();
    void ConvertLinkPoints();
    void MakeMeshesAndBounds();
    template <class T>
    MdlTrack<T> MakeTrack(Keys<T> keys, const T& rest);

    static const std::map<std::string, void (ModelParser::*)()> kLines;

    std::vector<std::string> m_materialNames;
    std::vector<Bone> m_bones = {{.name = "root"}};
    std::vector<uint32_t> m_boneIndexInFile;  // each bone's index in the file, where bones follow their parents
    std::vector<LinkPoint> m_linkPoints;
    std::vector<Shape> m_shapes;
    size_t m_currentShape = 0;                    // the index of the shape that is being built
    ModelShape::Placement m_placement, m_origin;  // of the next shapes, and of the file that is being read
    std::map<std::string, std::pair<uint32_t, ModelShape::Mapping>> m_namedPictureParts;  // each with its material
    std::vector<ModelShape> m_walkPlanes;
    std::vector<float> m_seamHeights;  // the heights at which pieces are joined
    std::optional<ModelBounds> m_bounds, m_treeTrunkBounds;
    std::vector<Vec4> m_regions;                        // the part of each material's picture that lofts use
    Vec4 m_loftPicturePart = {0, 0, 100, 100};          // the part of the region that the next lofts use, in percent
    std::vector<std::pair<size_t, ModelLoft>> m_lofts;  // each with the index of its shape
    std::vector<ModelLoft::Swell> m_swells;
    // Set while "wear" reads a piece: the picture for the piece's next material, or 0 for the material's own.
    std::optional<uint32_t> m_piecePicture;
    ModelRig m_rig;
    std::map<std::string, ModelPose> m_poses;
    std::vector<Motion> m_motions;
    std::optional<uint32_t> m_footstepSound;
    const ModelReadFile& m_readFile;
    ModelRecords m_model;
};
