// Boxes and coloured textures from which tests build players, and a server that sends items.
#pragma once

#include <set>

#include "Const/Const.h"
#include "Engine/Graphics/GrInt.h"
#include "Engine/Model/MdlRec.h"
#include "View/Composite/CpsData.h"
#include "View/Composite/CpsTex.h"
#include "sample/pack/Model.h"
#include "test/Client/InMap.h"
#include "test/Engine/Graphics/Recorder.h"
#include "test/Engine/Image/TestImage.h"
#include "test/Engine/Model/ModelArchive.h"

class CpsFixture : public RecorderTest {
protected:
    // Each model has a texture of its own, whose file id is the model's plus kMark. By these textures, PiecesOf
    // recognises the parts of a body.
    enum File : uint32_t {
        kSkeleton = 100,
        kFace,
        kOtherFace,
        kChest,
        kLimb,
        kPlate,
        kRobe,
        kWeapon,
        kSkin = 200,
        kCloth = 202,
        kClothMask = 204,
    };
    enum Id : CompositeId { kIdPlate = 7, kIdSash, kIdRobe, kIdForOthers, kIdUnfinished, kIdNowhere, kIdShirt };
    static constexpr AppearanceWord kMan = 0x00100000;
    static constexpr uint32_t kRed = 0xF80000, kGrey = 0x808080, kBlueDye = 2, kMark = 1000;

    CpsFixture() {
        GrTextureSetBudget(false);
        const char* palette = "index\tcampaign\tprofession\tcolor\n0\t0\t1\t128 64 0 64 128\n1\t0\t1\t128 64 0 64 64\n";
        LoadTable(ConstFile::kSkin, palette);
        LoadTable(ConstFile::kHair, palette);
        LoadTable(ConstFile::kDyes, "index\tcolor\n2\t128 64 171 64 128\n");
        LoadTable(ConstFile::kAtlases, "atlas\twidth\theight\n0\t64\t64\n1\t64\t64\n");
        LoadTable(ConstFile::kAtlasRects,
                  "index\tatlas\tcomponent\trect\n0\t0\t0\t0 0 16 16\n1\t0\t3\t16 32 32 48\n2\t1\t3\t16 32 32 48\n");
        LoadTable(ConstFile::kCompositeClasses, "class\tcomponent\n15\t3\n");

        files.Put(kSkeleton,
                  ModelCompile(kBones + std::string("link 0x5F19EA9B body 9 0 30\nlink 0x0932B878 body -9 0 30\n"
                                                    "sequence 1 1\nsequence bstdidl 1\nsequence sstdidl 1")));
        for (uint32_t file : {kFace, kOtherFace, kChest, kLimb, kPlate, kRobe, kWeapon}) PutPiece(file);
        PutTexture(kSkin, kGrey);
        PutTexture(kCloth, kRed);
        PutTexture(kClothMask, 0, 8);
        for (uint32_t file : {kSkin, kCloth}) PutHalf(file);

        CpsData data = {.lists = std::vector<std::vector<uint16_t>>(kConstProfessions * kCpsLists)};
        auto item = [](uint32_t flags, uint32_t profession = 1, uint32_t itemClass = 15) {
            return flags | profession << CompositeRecord::kProfessionShift | itemClass << CompositeRecord::kClassShift;
        };
        data.records = {{},
                        {0, {kSkeleton}},
                        {0, {kFace, 0, 0, kSkin}},
                        {0, {kOtherFace, 0, 0, kSkin}},
                        {},  // bald
                        {0, {kChest, 0, 0, kSkin}},
                        {0, {kLimb}},
                        {item(0), {kPlate, kCloth, kClothMask}},
                        {item(CompositeRecord::kKeepsBody), {kPlate, kCloth}},
                        {item(0), {kRobe, kCloth, kClothMask}},
                        {item(0, 2), {kPlate}},
                        {item(CompositeRecord::kInDevelopment), {kPlate}},
                        {item(0, 1, 900), {kPlate}},
                        {item(0), {kChest, kSkin}}};
        auto* lists = &data.lists[kCpsLists];
        lists[kCpsSkeletons] = lists[kCpsSecondSkeletons] = {1};
        lists[kCpsMenFaces] = {2, 3};
        lists[kCpsMenHair] = {4};
        lists[kCpsBodyChests] = {5};
        lists[kCpsBodyLegs] = lists[kCpsBodyFeet] = lists[kCpsBodyHands] = {6};
        CpsDataSet(data);
        files.log.clear();
    }
    ~CpsFixture() override {
        CpsShutdown();
        CpsDataRelease();
        for (ConstFile table : m_tables) ConstLoadTable(table, "");
        GrTextureSetBudget(true);
    }

    void LoadTable(ConstFile table, const std::string& text) {
        EXPECT_TRUE(ConstLoadTable(m_tables.emplace_back(table), text)) << text;
    }
    void PutPiece(uint32_t file) {
        const std::string number = std::to_string(file);
        PutTexture(file + kMark, kGrey);
        files.Put(file, ModelCompile(kBones + ("material own " + std::to_string(file + kMark)) +
                                     "\nuse own body\nbox 0 0 0 1 1 1\nflags " + number +
                                     "\nmaterial all 200 slot 0\nuse all body\nbox 0 0 0 9 9 72"));
    }
    // The columns from `opaque` on are transparent.
    void PutTexture(uint32_t file, uint32_t rgb, uint32_t opaque = UINT32_MAX, uint32_t side = 16) {
        TestImage image(kImgArgb8888, {side, side}, 1), blocks(kImgDxt5, {side, side}, 1);
        for (uint32_t i = 0; i < side * side; ++i)
            image.At(i % side, i / side) = (i % side < opaque ? 0xFF000000 : 0) | rgb;
        ImgBltConvert(blocks, image);
        Array<uint8_t> bytes;
        ImgDdsWrite(blocks, bytes);
        files.Put(file, {bytes.Data(), bytes.Count()});
    }
    // The texture of half the size is green, so that tests recognise it.
    void PutHalf(uint32_t file) { PutTexture(file + 1, 0x00FC00, UINT32_MAX, 8); }

    void TellItem(uint32_t item, uint32_t file, uint32_t type, uint32_t flags = 0, uint32_t dye = 0,
                  uint32_t tint = 0) {
        Bytes message;
        message.U16(GameMessages::kItemDescribed)
            .U32(item)
            .U32(file)
            .U8(type)
            .U8(tint)
            .U16(dye)
            .U16(0)
            .U8(0)
            .U32(flags | kItemDyed);
        ASSERT_TRUE(world.Tell(message.U32(0).U32(0).U32(1).CountedText(u"\x8101\x1E40").U8(0)));
    }

    static std::set<uint32_t> PiecesOf(HModel model) {
        CpsUpdate();
        return PiecesNow(model);
    }
    static std::set<uint32_t> PiecesNow(HModel model) {
        std::set<uint32_t> pieces;
        for (const std::u16string& name : ModelGet(model).geometry->textureNames)
            if (const uint32_t file = FileNameGetId(name.c_str()); file > kMark) pieces.insert(file - kMark);
        return pieces;
    }
    // Returns the texel's strongest colour: r, g or b. Returns 'k' for black, and the brightness from '0' to '4' for a
    // grey.
    static char Seen(HGrTexture texture, uint32_t x, uint32_t y) {
        CIGrTextureData& data = GrTextureFromHandle(texture)->Data();
        data.EnsureLoaded();
        const ImgSize size = data.Describe().size;
        if (x >= size.width) return 'k';  // nothing has been painted on it yet
        std::vector<uint32_t> pixels(size.width * size.height);
        data.CopyLevelTo(0, 0, {pixels.data(), kImgArgb8888, size, size.width * 4});
        const uint32_t pixel = pixels[y * size.width + x];
        const int r = pixel >> 16 & 0xFF, g = pixel >> 8 & 0xFF, b = pixel & 0xFF;
        if (pixel >> 24 == 0) return 'k';
        if (std::max({r, g, b}) - std::min({r, g, b}) < 24) return char('0' + (g + 32) / 64);
        return r > g && r > b ? 'r' : g > b ? 'g' : 'b';
    }
    // Returns the colours of the chest's left and right half.
    static std::string ChestOf(HModel model, CpsAtlas atlas, uint32_t shrunk = 1) {
        CpsUpdate();
        return ChestNow(model, atlas, shrunk);
    }
    static std::string ChestNow(HModel model, CpsAtlas atlas, uint32_t shrunk = 1) {
        const Owned texture(ModelGetTexture(model, atlas).own);
        return {Seen(texture, 18 / shrunk, 40 / shrunk), Seen(texture, 30 / shrunk, 40 / shrunk)};
    }

    ModelArchive files;
    InMap world;

private:
    static constexpr char kBones[] = "skeleton 4\nbounds 14 72 0\nbone body 0 0 40\n";
    std::vector<ConstFile> m_tables;
};
