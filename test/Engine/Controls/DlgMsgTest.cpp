#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Controls/DlgMsg.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrTexture.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Engine/Frame/Offscreen.h"
#include "test/Engine/Text/TextFiles.h"

namespace {

class DlgMsgs : public ControlTest {
protected:
    static FrRect GetPlace(HFrame box, int32_t child) {
        const FramePlace place = FrameGetPlacement(FrameGetChild(box, child));
        const auto [x, y] = place.position;
        return {x, y, x + place.size.x, y + place.size.y};
    }
    static std::string Buttons(HFrame box) {
        std::string buttons;
        for (int32_t id : {2, 4, 5, 6})
            if (FrameGetChild(box, id)) buttons += char('0' + id);
        return buttons;
    }
    // Gives the parts fixed sizes, instead of measuring their texts.
    static UserWord Sizes(const FrameMsg& msg, void* data, void* result) {
        if (msg.code != kFrMeasure) return FrameDefaultProc(msg, data, result);
        const int32_t id = FrameGetId(msg.frame);
        const FrInsets insets = FrameGetInsets(msg.frame);
        const Vec2 size = id == 1 ? Vec2{280, 48} : id == 2 ? Vec2{70, 22} : Vec2{150, 22};
        *FrameData<FrMeasure>(data).wanted = {size.x - insets.left - insets.right, size.y - insets.bottom - insets.top};
        return 0;
    }
    static UserWord SizedBox(const FrameMsg& msg, void* data, void* result) {
        if (msg.code == kFrQueryBase) *FrameData<FrBaseQuery>(data).base = DlgMsgProc;
        if (msg.code != DlgMsgGetSkins) return FrameDefaultProc(msg, data, result);
        DlgMsgGetSkins.Answer(result) = {Sizes, Sizes};
        return 0;
    }
};

TEST_F(DlgMsgs, PlaceTheirParts) {
    HFrame box = Make(SizedBox, kDlgMsgHasOk | kDlgMsgHasCancel | kDlgMsgHasIcon0, {0, 0, 400, 200});
    EXPECT_EQ(GetPlace(box, 2), (FrRect{280, 0, 400, 22}));
    EXPECT_EQ(GetPlace(box, 5), (FrRect{130, 0, 280, 22}));
    EXPECT_EQ(GetPlace(box, 0), (FrRect{0, 144, 56, 200}));
    EXPECT_EQ(GetPlace(box, 1), (FrRect{66, 142, 346, 190}));
    EXPECT_EQ(FrameMeasure(box, {1024, 768}), (Vec2{366, 130}));
    EXPECT_EQ(FrameMeasure(Make(DlgMsgProc), {1024, 768}), (Vec2{330, 130}));
}

TEST_F(DlgMsgs, AreAsLargeAsTheirTextUpToTheScreen) {
    TextFiles files;
    std::u16string endless;
    for (int i = 0; i < 3000; ++i) endless += u"word ";
    files.Put(0, {{5,
                   u"Some words that need more than a line of a message box, and even more than two of them, to say "
                   u"what they have to say to the player"},
                  {6, endless}});
    for (TextId id : {5, 6}) {
        HFrame box = FrameCreate(window, 0, 7, DlgMsgProc, UserWord(TextEncodeId(id)));
        const HFrame view = FrameGetChild(box, 1);
        files.Wait([&] { return !CtlTextMlGetTextAfterMark(view).empty(); });
        Step();
        const float height = FrameGetPlacement(box).size.y;
        const bool scrolls = CtlViewGetVertScrollState(view).page;
        EXPECT_EQ(scrolls, id == 6);
        EXPECT_EQ(height == 768, id == 6) << height;
        FrameDestroy(box);
    }
}

TEST_F(DlgMsgs, EndWithAnAnswer) {
    const struct {
        uint32_t style;
        const char* buttons;
        const char *enter, *escape;
    } cases[] = {{0, "2", "7:7", "7:7"},
                 {kDlgMsgHasOk, "5", "7:10", "7:10"},
                 {kDlgMsgHasOk | kDlgMsgHasCancel, "25", "7:10", "7:7"},
                 {kDlgMsgHasYesNo, "46", "7:11", "7:9"},
                 {kDlgMsgHasYesNo | kDlgMsgHasCancel, "246", "7:11", "7:7"}};
    for (const auto& c : cases)
        for (bool isEnter : {true, false}) {
            HFrame box = Make(DlgMsgProc, c.style);
            EXPECT_EQ(Buttons(box), c.buttons);
            TakeNotices();
            Key(isEnter ? kKeyEnter : kKeyEscape);
            EXPECT_EQ(TakeNotices(), isEnter ? c.enter : c.escape) << c.style;
            EXPECT_FALSE(FrameIsValid(box));
            Step();
        }
    HFrame box = Make(DlgMsgProc);
    FrameNotifyParent(CtlViewGetContent(FrameGetChild(box, 1)), kCtlTextMlLinkActivated, FrameDataFromValue(5));
    EXPECT_EQ(TakeNotices(), "7:6=5");
    EXPECT_FALSE(FrameIsValid(box));
}

TEST_F(DlgMsgs, StayWhileTheirCheckBoxIsPressed) {
    HFrame box = Make(DlgMsgProc, kDlgMsgHasCheckBox | kDlgMsgStays);
    DlgMsgSetChecked(box, true);
    EXPECT_TRUE(DlgMsgIsChecked(box));
    CtlBtnActivate(FrameGetChild(box, 3));
    CtlBtnActivate(FrameGetChild(box, 3));
    EXPECT_EQ(TakeNotices(), "7:8 7:8=1");
    CtlBtnActivate(FrameGetChild(box, 2));
    CtlBtnActivate(FrameGetChild(box, 2));
    EXPECT_EQ(TakeNotices(), "7:7 7:7");
}

class DlgMsgPicture : public ControlTestOn<OffscreenDevice> {
protected:
    static UserWord TakePicture(const FrameMsg& msg, void* data, void* result) {
        if (msg.code == kFrAfterDraw) GrDeviceReadBackBuffer(nullptr, kImgArgb8888, kScreen, s_picture.levels[0]);
        return FrameDefaultProc(msg, data, result);
    }

    TextFiles files;
    static inline ImgPicture s_picture{kImgArgb8888, kScreen, 1};
};

TEST_F(DlgMsgPicture, HasTheIconThePictureAndTheButtons) {
    auto makePicture = [](uint32_t side, GrArgb color) {
        ImgPicture picture(kImgArgb8888, {side, side}, 1);
        std::fill_n(reinterpret_cast<GrArgb*>(picture.levels[0]), side * side, color);
        return picture;
    };
    constexpr uint32_t kPicture = 7000;
    Array<uint8_t> bytes;
    ASSERT_TRUE(ImgTgaWrite(makePicture(16, 0xFF00C000), bytes));
    HFile file = FileOpenId(kPicture, kFileWrite);
    FileSetData(file, bytes.Data(), bytes.Count());
    HandleClose(file);
    files.Put(0, {{1, u"<a=3><img fileId=7000 size=(32,32)></a>A message with a picture and an icon"}, {2, u"Yes"}});

    HFrameImageList icons = FrameImageListCreate({kImgArgb8888}, {64, 64});
    HGrTexture icon = GrTextureCreate(makePicture(64, 0xFFC00000));
    for (int i = 0; i < 3; ++i) FrameImageListAllocIndex(icons);
    FrameImageListSetImage(icons, 1, icon, {0, 0});
    DlgMsgSetIconImageList(icons);
    HandleClose(icon);
    HandleClose(icons);

    HFrame box = FrameCreate(window, kDlgMsgHasYesNo | kDlgMsgHasIcon1, 9, DlgMsgProc, UserWord(TextEncodeId(1)));
    DlgMsgSetYesText(box, TextEncodeId(2));
    files.Wait([] { return false; });
    for (int i = 0; i < 20; ++i) Step(100);
    FrameHandlerPush(box, TakePicture, 0);
    FrameSubscribe(box, kFrAfterDraw);
    Step();
    // The box is 330 x 130 pixels large, in the middle of the screen.
    const struct {
        const char* what;
        uint32_t x, y;
        GrArgb color;
    } points[] = {{"icon", 350, 330, 0xC00000}, {"picture", 425, 340, 0x00C000}, {"button", 460, 436, 0x404040}};
    for (const auto& point : points) {
        const GrArgb seen = reinterpret_cast<const GrArgb*>(s_picture.levels[0])[point.y * kScreen.width + point.x];
        for (uint32_t shift = 0; shift < 24; shift += 8)
            EXPECT_NEAR(seen >> shift & 0xFF, point.color >> shift & 0xFF, 4) << point.what;
    }

    HFrame text = CtlViewGetContent(FrameGetChild(box, 1));
    Press(FrameGetChild(text, 1), {5, 5});
    EXPECT_EQ(TakeNotices(), "9:6=3");
    EXPECT_FALSE(FrameIsValid(box));
}

}  // namespace
