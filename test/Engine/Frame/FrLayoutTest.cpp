#include <filesystem>
#include <fstream>

#include "Engine/Frame/FrLayout.h"
#include "test/Engine/Frame/Fonts.h"
#include "test/Engine/Frame/FrameTest.h"

namespace {

class FrLayout : public FrameTest {
protected:
    static FrRect Place(HFrame frame) {
        const FramePlace place = FrameGetPlacement(frame);
        return {place.position.x, place.position.y, place.position.x + place.size.x, place.position.y + place.size.y};
    }
};

TEST_F(FrLayout, FormsPlaceTheChildrenThatTheyName) {
    const std::u16string file =
        (std::filesystem::temp_directory_path() / ("form-test-" + std::to_string(getpid()))).u16string();
    const std::u16string forms =
        u"\uFEFF[Login]\r\nDefSize=400,300\r\nCorner=10,20,80,24,br\r\nWide=10,20,80,24,LRT\r\nLeast=10,60,80,24,LT,"
        u"300\r\nMiddle=10,20,80,24\r\n"
        u"[Other]\r\nDefSize=1024,768\r\nHigh=900,10,100,20,SRT\r\n";
    std::ofstream(std::filesystem::path(file), std::ios::binary)
        .write(reinterpret_cast<const char*>(forms.data()), std::streamsize(2 * forms.size()));
    FrameFormLoad(file.c_str());
    std::filesystem::remove(file);

    Event(EvtType::kWindowSize, EvtWindowSize{1280, 800});
    HFrame window = Make(1);
    FrameSetRect(window, {200, 100}, {500, 360});
    HFrame corner = Make(2, window, 0, u"corner"), wide = Make(3, window, 0, u"Wide"),
           high = Make(4, window, 0, u"High"), middle = Make(5, window, 0, u"Middle"),
           free = Make(6, window, 0, u"Free"), least = Make(7, window, 0, u"Least");
    FrameSetRect(free, {1, 2}, {3, 4});
    for (const char16_t* name : {u"None", u"LOGIN", u"Other"}) FrameSetForm(window, name);
    Step();
    EXPECT_EQ(Place(corner), (FrRect{110, 256, 190, 280}));
    EXPECT_EQ(Place(wide), (FrRect{10, 316, 190, 340}));
    EXPECT_EQ(Place(least), (FrRect{10, 276, 310, 300}));
    EXPECT_EQ(Place(middle), (FrRect{60, 286, 140, 310}));
    EXPECT_EQ(Place(high), (FrRect{956, 670, 1056, 690}));
    EXPECT_EQ(Place(free), (FrRect{1, 2, 4, 6}));
}

TEST_F(FrLayout, CellsPlaceAndMeasureTheirChildren) {
    DefineFonts();
    HFrame window = Make(1);
    FrameSetRect(window, {100, 100}, {300, 200});
    const struct {
        int32_t id;
        Vec2 size;
        uint32_t flags;
        FrRect place;
    } children[] = {
        {2, {40, 20}, kFrCellLeft | kFrCellInParent, {0, 90, 40, 110}},
        {3, {60, 24}, kFrCellRightOf | kFrCellGap, {56, 88, 116, 112}},
        {4, {50, 30}, kFrCellInParent | kFrCellRight | kFrCellTop, {250, 170, 300, 200}},
    };
    for (const auto& child : children) {
        On(child.id, kFrMeasure, [size = child.size](void* data, void*) { *FrameData<FrMeasure>(data).wanted = size; });
        Make(child.id, window);
        FrameSetLayout(window, child.id, child.flags);
    }
    Step();
    for (const auto& child : children) EXPECT_EQ(Place(FrameGetChild(window, child.id)), child.place) << child.id;
    EXPECT_EQ(FrameMeasure(window, {300, 200}), (Vec2{116, 30}));

    // A list with a scroll bar at its side.
    HFrame list = Make(5);
    FrameSetRect(list, {0, 0}, {100, 80});
    On(6, kFrMeasure, [](void* data, void*) { *FrameData<FrMeasure>(data).wanted = {16, 10}; });
    HFrame bar = Make(6, list), rest = Make(7, list);
    FrameSetLayout(list, 6, kFrCellRight | kFrCellFullHeight);
    FrameSetLayout(list, 7, kFrCellLeftOf | kFrCellFullWidth | kFrCellSameSize);
    Step();
    EXPECT_EQ(Place(bar), (FrRect{84, 0, 100, 80}));
    EXPECT_EQ(Place(rest), (FrRect{0, 0, 84, 80}));
}

}  // namespace
