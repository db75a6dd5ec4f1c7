#include "Ui/Characters/UiChModel.h"
#include "View/Composite/CpsPlayer.h"
#include "test/View/Composite/CpsFixture.h"

namespace {

using ChModel = CpsFixture;

TEST_F(ChModel, AppearsInItsArmourWhenItsSkeletonArrives) {
    const std::vector<uint8_t> skeleton = FileLoad(FileIdToName(kSkeleton));
    FileArchiveRemoveId(nullptr, kSkeleton);
    UiChModel model;
    model.SetAppearance(kMan);
    model.MakeDefault();
    UiChSummary summary;
    summary.items = {{kIdPlate}};
    model.Dress(summary);
    const auto isVisible = [&] {
        model.Update(0.1f);
        CpsUpdate();
        return ModelIsBuilt(CpsGetPlayerOrDefault(nullptr)->Model());
    };
    EXPECT_FALSE(isVisible());
    files.Put(kSkeleton, skeleton);
    EXPECT_TRUE(isVisible());
    EXPECT_TRUE(PiecesNow(CpsGetPlayerOrDefault(nullptr)->Model()).contains(kPlate));
}

}  // namespace
