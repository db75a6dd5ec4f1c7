#include "test/Engine/Model/ModelStage.h"

namespace {

constexpr uint32_t kRed = 1000001;

class MdlMaterials : public ModelStage {
protected:
    MdlMaterials() { PutTexture(kRed, 0xFFFF0000); }
    HModel Make(const char* text) { return Keep(ModelCreate(PutModel(5000, ModelParse(text)), {})); }
};

TEST_F(MdlMaterials, ShowTheTexturesOfTheirFile) {
    HModel box = Make("material paint 1000001 unlit\nuse paint\nbox 0 0 0 20 20 20");
    ASSERT_TRUE(ModelIsBuilt(box));
    EXPECT_EQ(Look(box), 0xFF0000u);
    EXPECT_TRUE(files.log.empty());
}

}  // namespace
