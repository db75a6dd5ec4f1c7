// Every control in its states, on one screen. GALLERY=sheet.tga writes the picture, to be looked at after any change of
// what controls draw.
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlList.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlProgress.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Controls/CtlSlider.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Controls/DlgMsg.h"
#include "Engine/Graphics/GrImage.h"
#include "Engine/Graphics/GrTexture.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Engine/Frame/Offscreen.h"
#include "test/Engine/Text/TextFiles.h"

namespace {

class Gallery : public ControlTestOn<OffscreenDevice> {
protected:
    // Places count from the upper left, as one reads.
    HFrame Put(FrameProc proc, uint32_t style, float x, float y, float width, float height, UserWord param = 0) {
        return Make(proc, style, {x, 768 - y - height, x + width, 768 - y}, ++m_count, param);
    }
    void Label(float x, float y, const char16_t* text) { CtlTextSetBaseText(Put(CtlTextProc, 0, x, y, 300, 20), text); }
    HFrame Button(uint32_t style, float x, float y, const char16_t* text) {
        HFrame button = Put(CtlBtnProc, style, x, y, 140, 32);
        CtlBtnSetBaseText(button, text);
        return button;
    }
    HFrame Edit(uint32_t style, float y, const char16_t* text) {
        HFrame box = Put(CtlEditProc, style, 400, y, 220, 28);
        CtlEditSetText(box, text);
        return box;
    }
    HFrame Item(float y, const char16_t* text) {
        HFrame item = Put(CtlTextSelectableProc, kCtlSelectableIsOneLine, 680, y, 200, 20);
        CtlTextSelectableSetBaseText(item, text);
        return item;
    }

    ImgPicture Draw() {
        static HGrDevice s_device;
        static ImgPicture s_sheet;
        s_device = device;
        s_sheet = ImgPicture(kImgArgb8888, kScreen, 1);
        FrameHandlerPush(
            window,
            [](const FrameMsg& msg, void* data, void* result) {
                if (msg.code == kFrAfterDraw)
                    GrDeviceReadBackBuffer(s_device, kImgArgb8888, kScreen, s_sheet.levels[0]);
                else if (msg.code == kFrBuildContent && FrameData<FrBuildContent>(data).Wants(kFrLayerFace))
                    CtlAddSolid(msg.frame, FrameData<FrBuildContent>(data).drawing, 0xFF20242C, kFrLayerFace);
                return FrameDefaultProc(msg, data, result);
            },
            0);
        FrameContentClear(window);
        FrameSubscribe(window, kFrAfterDraw);
        Step();
        FrameUnsubscribe(window, kFrAfterDraw);
        return std::move(s_sheet);
    }
    static void Save(const ImgView& sheet, const char* path) {
        Array<uint8_t> file;
        ASSERT_TRUE(ImgTgaWrite(sheet, file));
        FILE* to = fopen(path, "wb");
        ASSERT_TRUE(to);
        fwrite(file.Data(), 1, file.Count(), to);
        fclose(to);
    }

    struct Point {
        const char* what;
        uint32_t x, y;
        GrArgb color;
    };
    static void Check(const ImgView& sheet, std::span<const Point> points) {
        for (const Point& point : points) {
            const GrArgb seen = reinterpret_cast<const GrArgb*>(sheet.levels[0])[point.y * kScreen.width + point.x];
            for (uint32_t shift = 0; shift < 24; shift += 8)
                EXPECT_NEAR(seen >> shift & 0xFF, point.color >> shift & 0xFF, 4) << point.what;
        }
    }

    TextFiles files;

private:
    int32_t m_count = 0;
};

TEST_F(Gallery, ShowsEveryControl) {
    files.Put(0, {{1,
                   u"Text with <b>bold</b> and <c=@Warning>red</c> words, <a=1>a link that goes on over a line</a> and"
                   u"<li>one</li><li>two <u>things</u></li>"},
                  {2, u"First"},
                  {3, u"Second page"},
                  {4, u"Third"}});
    files.Put(1, {{1024, u"Name"},
                  {1025, u"Level"},
                  {1026, u"Alan"},
                  {1027, u"20"},
                  {1028, u"Albert"},
                  {1029, u"12"},
                  {1030, u"Berta"},
                  {1031, u"7"},
                  {1032, u"Carla"},
                  {1033, u"3"},
                  {1034, u"Dora"},
                  {1035, u"1"},
                  {1036, u"Emil"},
                  {1037, u"15"},
                  {1040, u"Apple"},
                  {1041, u"Banana"},
                  {1042, u"Cherry"},
                  {1043, u"Fig"}});
    Label(30, 30, u"Buttons");
    Button(0, 30, 60, u"_Normal");
    FrameEnable(Button(0, 30, 100, u"Disabled"), false);
    CtlBtnSetChecked(Button(kCtlBtnIsCheckBox, 30, 140, u"Checked"), true);
    HFrame pressed = Button(0, 190, 60, u"Pressed");
    CtlTextBtnSetBaseText(Put(CtlTextBtnProc, 0, 190, 100, 140, 32), u"A link");

    Label(30, 220, u"Progress and sliders");
    for (float y = 250; uint32_t style : {0u, uint32_t(kCtlProgressShowsPercent), uint32_t(kCtlProgressShowsValue)}) {
        CtlProgressSetValue(Put(CtlProgressProc, style, 30, y, 240, 24), 65);
        y += 34;
    }
    CtlProgressSetValue(Put(CtlProgressProc, 0, 290, 250, 24, 92), 65);
    CtlSliderRange range = {0, 10};
    CtlSliderSetValue(Put(CtlSliderProc, 0, 30, 360, 240, 20, UserWord(&range)), 3);
    CtlSliderSetValue(Put(CtlSliderProc, kCtlSliderIsVertical, 290, 360, 20, 100, UserWord(&range)), 3);
    HFrame bars[] = {Put(CtlScrollProc, 0, 330, 250, 16, 210),
                     Put(CtlScrollProc, kCtlScrollIsHorizontal, 30, 400, 240, 16)};
    for (HFrame bar : bars) {
        CtlScrollSetRange(bar, {0, 300});
        CtlScrollSetPage(bar, 100);
        CtlScrollSetPosition(bar, 50);
    }

    Label(400, 30, u"Edit boxes");
    Edit(0, 60, u"Some text");
    HFrame focused = Edit(0, 100, u"Selected text");
    Edit(kCtlEditIsPassword, 140, u"secret");
    const uint32_t marks[] = {0, 0, 1, 1, 1, 0, 9, 9};
    CtlEditSetCharMarks(Edit(0, 180, u"Marked text"), marks);
    CtlEditSetSelection(Edit(kCtlEditKeepsSelection, 220, u"A text that is longer than the box is wide"), {42, 42});

    Label(680, 30, u"Items to select");
    Item(60, u"An item");
    CtlTextSelectableSelect(Item(82, u"Selected"));
    CtlTextSelectableSetNumber(Item(104, u"With a number"), {12, 40});
    FrameEnable(Item(126, u"Disabled"), false);
    HFrame hovered = Item(148, u"Under the mouse");

    Label(400, 290, u"A list that scrolls, marked-up text, and pages");
    const CtlViewChild list = {0, CtlFrameListSelectProc};
    HFrame view = Put(CtlViewProc, kCtlViewHasBarRight, 400, 320, 240, 140, UserWord(&list));
    for (int32_t id = 0; id < 30; ++id) {
        HFrame item = CtlFrameListAddItem(view, {0, id, CtlTextSelectableProc});
        CtlTextSelectableSetBaseText(item, CtlFormat(u"Item %u", id + 1).c_str());
    }
    CtlFrameListSelect(view, 2);
    Put(CtlTextMlProc, 0, 680, 320, 300, 140, UserWord(TextEncodeId(1)));
    HFrame pages = Put(CtlPageProc, 0, 400, 490, 580, 120);
    for (int32_t id = 0; id < 3; ++id)
        CtlPageAddPage(pages, {TextEncodeId(TextId(2 + id)), 0, id, CtlTextMlProc, UserWord(TextEncodeId(1))});

    Label(30, 500, u"A list with columns");
    const float widths[] = {0.7f};
    const CtlListCellInfo headers[] = {{.text = TextEncodeId(1024)}, {.text = TextEncodeId(1025)}};
    const CtlListColumns columns = {2, widths, headers};
    HFrame table = Put(CtlListProc, kCtlListHasHeader, 30, 530, 300, 84, UserWord(&columns));
    for (TextId id = 1026; id < 1038; id += 2) {
        const CtlListCellInfo cells[] = {{.text = TextEncodeId(id), .flags = id == 1030},
                                         {.text = TextEncodeId(id + 1)}};
        CtlListAddRow(table, {cells});
    }
    CtlListSelectRow(table, 2);

    Label(400, 630, u"Many lines");
    HFrame lines = Put(CtlEditProc, kCtlEditHasLines | kCtlEditKeepsSelection, 400, 660, 240, 82);
    CtlEditSetText(lines,
                   u"A text that is longer than the box is wide is broken into lines.\n\n"
                   u"The bar moves by lines, and the text goes on below.");
    CtlEditSetSelection(lines, {20, 7});

    Label(900, 30, u"Drop lists");
    HFrame dropLists[] = {Put(CtlDropListProc, 0, 900, 60, 100, 20), Put(CtlDropListProc, 0, 900, 90, 100, 20)};
    for (HFrame dropList : dropLists) {
        for (TextId id = 1040; id < 1044; ++id)
            (id == 1042 ? CtlDropListAddDisabledItem : CtlDropListAddItem)(dropList, {TextEncodeId(id), id});
        CtlDropListFindValue(dropList, 1041);
    }
    files.Wait([&] { return false; });

    FrameSetFocus(focused);
    CtlEditSetSelection(focused, {8, 0});
    Press(pressed, {20, 10});
    Release(hovered, {20, 10});
    Press(pressed, {20, 10});

    CtlDropListOpen(dropLists[1]);

    const ImgPicture sheet = Draw();
    if (const char* path = getenv("GALLERY")) Save(sheet, path);

    constexpr GrArgb kGround = 0x20242C;
    const Point points[] = {
        {"button", 40, 70, 0x404040},
        {"pressed button", 200, 70, 0xFF8080},
        {"progress", 180, 262, 0x808080},
        {"progress left", 200, 262, kGround},
        {"rising progress", 302, 290, 0x808080},
        {"rising progress left", 302, 275, kGround},
        {"slider's thumb", 104, 370, 0x808080},
        {"slider's track", 94, 370, 0xC8C8C8},
        {"vertical slider's thumb", 300, 427, 0x808080},
        {"upper arrow", 338, 255, 0x606060},
        {"thumb", 338, 300, 0x808080},
        {"track above it", 338, 290, 0xC8C8C8},
        {"right thumb", 145, 408, 0x808080},
        {"track on its right", 155, 408, 0xC8C8C8},
        {"edit box", 600, 74, 0x464646},
        {"edit box with the focus", 600, 114, 0x555555},
        {"selected item", 860, 92, 0x808080},
        {"selected item of a list", 600, 366, 0x808080},
        {"its scroll bar", 634, 350, 0x808080},
        {"tab of the page that is shown", 404, 504, 0xFF8080},
        {"selected row", 200, 570, 0x808080},
        {"closed drop list", 970, 70, 0x202020},
        {"open drop list's arrow", 990, 100, 0xFF8080},
    };
    Check(sheet, points);
}

TEST_F(Gallery, ShowsAMessageBox) {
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
    const ImgPicture sheet = Draw();
    if (const char* path = getenv("GALLERY_MESSAGE")) Save(sheet, path);
    // It is 330 x 130, in the middle of the screen.
    const Point points[] = {
        {"icon", 350, 330, 0xC00000}, {"picture", 425, 340, 0x00C000}, {"button", 460, 436, 0x404040}};
    Check(sheet, points);

    HFrame text = CtlViewGetContent(FrameGetChild(box, 1));
    Press(FrameGetChild(text, 1), {5, 5});
    EXPECT_EQ(TakeNotices(), "9:6=3");
    EXPECT_FALSE(FrameIsValid(box));
}

}  // namespace
