#include "Engine/Model/MdlMaterial.h"
#include "Ui/Controls/GmDoll.h"
#include "sample/pack/Content.h"
#include "test/Const/SampleTables.h"
#include "test/Ui/Kit/KitFixture.h"

namespace {

// The sample's people, on the real device. DOLLS=sheet.tga saves the picture.
class Dolls : public KitGallery {
protected:
    static constexpr float kSide = 192;
    static constexpr AppearanceWord kWoman = 0x00100C01;
    static constexpr CompositeId kCoat = 121;

    Dolls() {
        for (const ContentFile& file : ContentFind(SampleFolder() / "content/figures")) {
            const std::string bytes = ContentCompile(file);
            FileSave(FileIdToName(file.id), bytes.data(), uint32_t(bytes.size()));
        }
        CpsStartup();
        MdlSuspendReadiness(true);
    }
    ~Dolls() override {
        for (HFrame doll : m_dolls) FrameDestroy(doll);
        MdlSuspendReadiness(false);
        CpsShutdown();
        ModelShutdown();
    }

    HFrame Add(GmDollPreset preset) {
        const float x = float(m_dolls.size() % 5) * 200, y = float(m_dolls.size() / 5) * 200;
        const HFrame doll =
            m_dolls.emplace_back(FrameCreate(window, kGmDollHasGlow, int32_t(m_dolls.size()), GmDollProc));
        FrameSetRect(doll, {x, float(kScreen.height) - y - kSide}, {kSide, kSide});
        GmDollSetGlow(doll, {0xFF00A000});
        GmDollSetAppearance(doll, kWoman);
        GmDollSetArmour(doll, {kCoat, 2, kCpsDefaultTint});
        GmDollSetPreset(doll, {preset, true});
        return doll;
    }
    // Returns the strongest colour above the middle of each doll: blue for a coat or the window, red for skin or linen,
    // green for the glow.
    std::string Read(const ImgPicture& sheet) const {
        std::string seen;
        for (size_t i = 0; i < m_dolls.size(); ++i) {
            const uint8_t* p = sheet.levels[0] + 4 * ((i / 5 * 200 + 84) * kScreen.width + i % 5 * 200 + 106);
            seen += "bgr"[std::max_element(p, p + 3) - p];
        }
        return seen;
    }

    // Waits for the wanted colours, because textures load gradually, and the dolls fade in afterwards.
    void Expect(const std::string& wanted) {
        int frames = 0;
        const ImgPicture& sheet = Draw([&](const ImgPicture& now) {
            ModelAdvanceTime(0.2f);
            return ++frames > 6 && Read(now) == wanted;
        });
        if (const char* file = std::getenv("DOLLS")) Save(sheet, file);
        EXPECT_EQ(Read(sheet), wanted);
    }

private:
    const SampleTables m_tables;
    std::vector<HFrame> m_dolls;
};

TEST_F(Dolls, ShowWhatTheirPresetsLookAt) {
    for (GmDollPreset preset : {kGmDollWhole, kGmDollChest, kGmDollPortrait, kGmDollFace, kGmDollHair}) Add(preset);
    GmDollHideParts(Add(kGmDollWhole), UINT32_MAX);
    GmDollSetAlpha(Add(kGmDollFace), 0);
    GmDollSetAppearance(Add(kGmDollUpperBody), 0);                       // another body, in its shirt
    GmDollSetComposite(Add(kGmDollFace), CpsCreate(1350062).composite);  // a townsman
    Expect("bbrrrgbrr");
}

TEST_F(Dolls, AppearInTheirArmourWhenTheSkeletonArrives) {
    const FileName skeleton = FileIdToName(1350005);
    const std::vector<uint8_t> bytes = FileLoad(skeleton);
    FileArchiveRemoveId(nullptr, FileNameGetId(skeleton));
    Add(kGmDollChest);
    Expect("g");
    FileSave(skeleton, bytes.data(), uint32_t(bytes.size()));
    Expect("b");
}

}  // namespace
