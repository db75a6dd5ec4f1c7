#include "test/gallery/Gallery.h"

#include <cmath>
#include <cstring>
#include <vector>

#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlEditAutoComplete.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlIme.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Controls/CtlList.h"
#include "Engine/Controls/CtlModel.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlProgress.h"
#include "Engine/Controls/CtlScroll.h"
#include "Engine/Controls/CtlSlider.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Controls/DlgMsg.h"
#include "Engine/Frame/FrIntern.h"
#include "Engine/Frame/FrModel.h"
#include "Engine/Frame/FrMouse.h"
#include "Engine/Graphics/GrBuild.h"
#include "Engine/Graphics/GrMaterial.h"
#include "Engine/Graphics/GrTexture.h"
#include "test/Engine/Image/TestImage.h"
#include "test/gallery/Look.h"

namespace {

using Text = const char16_t*;

bool s_isStill;  // true: nothing moves, so that each picture is the same

HFrame Put(HFrame parent, FrameProc proc, uint32_t style = 0, UserWord param = 0) {
    static int32_t s_id = 0;
    return FrameCreate(parent, style, ++s_id, proc, param);
}
CodedString Coded(Text text) {
    constexpr TextId kTextItself = 8;
    return TextEncodeFormat(kTextItself, {{kStr1, text}});
}

// Makes the control look as if it were in this state. Really, only one control can have the mouse or the focus.
HFrame Feign(HFrame control, FrameState state) {
    IFrameSetState(IFrameGetRecord(control), state, true);
    FrameContentClear(control);
    return control;
}
HFrame Hover(HFrame control) { return Feign(control, kFrIsMouseOver); }
HFrame Press(HFrame control) {
    const FrameMouseMsg press = {.isInside = true, .heldButtons = 1};
    IFrameMsgSend(IFrameGetRecord(control), kFrMouseDown, &press);
    return control;
}
HFrame Disable(HFrame control) {
    FrameEnable(control, false);
    return control;
}

HFrame Label(HFrame parent, Text text, Font font = kFontText, uint32_t style = 0) {
    HFrame label = Put(parent, CtlTextProc, style | kCtlTextIsMiddle | kCtlTextIsOneLine);
    FrameSetFont(label, font);
    CtlTextSetBaseText(label, text);
    return label;
}
HFrame Button(HFrame parent, Text text, uint32_t style = 0) {
    HFrame button = Put(parent, LookBtn, kCtlTakesFocus | style);
    CtlBtnSetBaseText(button, text);
    return button;
}
HFrame Check(HFrame choice) {
    CtlBtnSetChecked(choice, true);
    return choice;
}
HFrame Link(HFrame parent, Text text) {
    HFrame link = Put(parent, CtlTextBtnProc);
    CtlTextBtnSetColor(link, kAccent);
    CtlTextBtnSetHoverColor(link, kInk);
    CtlTextBtnSetBaseText(link, text);
    return link;
}
HFrame Edit(HFrame parent, Text text, uint32_t style = 0) {
    HFrame box = Put(parent, LookEdit, kCtlTakesFocus | kCtlEditKeepsSelection | style);
    CtlEditSetText(box, text);
    return box;
}
HFrame Item(HFrame parent, Text text) {
    HFrame item = Put(parent, LookItem, kCtlSelectableIsOneLine);
    CtlTextSelectableSetBaseText(item, text);
    return item;
}
HFrame Progress(HFrame parent, uint32_t value, uint32_t style = 0) {
    HFrame bar = Put(parent, LookProgress, style);
    FrameSetFont(bar, kFontSmall);
    CtlProgressSetValue(bar, value);
    return bar;
}
HFrame Slider(HFrame parent, uint32_t style = 0) {
    const CtlSliderRange range = {0, 10};
    HFrame slider = Put(parent, LookSlider, kCtlTakesFocus | style, UserWord(&range));
    CtlSliderSetValue(slider, 6);
    return slider;
}
HFrame Bar(HFrame parent, uint32_t style = 0) {
    HFrame bar = Put(parent, LookScroll, style);
    CtlScrollSetRange(bar, {0, 300});
    CtlScrollSetPage(bar, 100);
    CtlScrollSetPosition(bar, 80);
    return bar;
}

HFrame Scrolling(HFrame parent) {
    const CtlViewChild list = {0, CtlFrameListSelectProc};
    HFrame view = Put(parent, LookView, kCtlViewHasBarRight, UserWord(&list));
    int32_t id = 0;
    for (Text name : {u"Amber Coast", u"Birchwater", u"Cinder Hollow", u"Duskfen", u"Elder Reach", u"Frostmere",
                      u"Greywillow", u"Highmoor", u"Ironvale"}) {
        HFrame item = CtlFrameListAddItem(view, {kCtlSelectableIsOneLine, id++, CtlTextSelectableProc});
        FrameHandlerPush(item, LookItem, 0);
        CtlTextSelectableSetBaseText(item, name);
    }
    CtlFrameListSelect(view, 1);
    return view;
}

HFrame Table(HFrame parent) {
    static constexpr float kWidths[] = {0.74f};
    constexpr CtlListTextLook kQuiet = {kQuietInk, 0};
    const CtlListCellInfo headers[] = {{.text = Coded(u"Name"), .textLook = kQuiet},
                                       {.text = Coded(u"Level"), .textLook = kQuiet}};
    const CtlListColumns columns = {2, kWidths, headers};
    HFrame table = Put(parent, LookList, kCtlTakesFocus | kCtlListHasHeader, UserWord(&columns));
    constexpr Text kRows[][2] = {{u"Alric", u"20"}, {u"Brenna", u"17"}, {u"Corin", u"12"}, {u"Dara", u"8"}};
    for (const auto& [name, level] : kRows) {
        const CtlListCellInfo cells[] = {{.text = Coded(name)}, {.text = Coded(level)}};
        CtlListAddRow(table, {cells});
    }
    CtlListSelectRow(table, 2);
    return table;
}

HFrame DropList(HFrame parent) {
    HFrame list = Put(parent, LookDropList, kCtlTakesFocus);
    uint32_t value = 0;
    for (Text name : {u"Ranger", u"Healer", u"Warden"}) CtlDropListAddItem(list, {Coded(name), value++});
    CtlDropListAddDisabledItem(list, {Coded(u"Seer"), value});
    CtlDropListSelect(list, 1);
    return list;
}

HFrame Marked(HFrame parent, Text text) {
    HFrame marked = Put(parent, CtlTextMlProc);
    CtlTextMlSetLinkColor(marked, kAccent);
    CtlTextMlSetLinkHoverColor(marked, kInk);
    CtlTextMlSetText(marked, Coded(text));
    return marked;
}

HFrame Pages(HFrame parent) {
    HFrame pages = Put(parent, LookPage);
    int32_t id = 0;
    for (Text name : {u"Story", u"Map", u"Deeds"})
        CtlPageAddPage(pages, {Coded(name), 0, id++, CtlTextMlProc,
                               UserWord(Coded(u"The old road leads north, past the mill and over the hills."))});
    CtlPageDisable(pages, 2);
    return pages;
}

// A message box usually covers everything else, and darkens it. Here it is a plain group among the other controls.
HFrame MessageBox(HFrame parent) {
    HFrame box = Put(parent, CtlDefGroupProc, kDlgMsgHasOk | kDlgMsgHasCancel | kDlgMsgStays);
    FrameHandlerPush(box, DlgMsgProc, 0);
    DlgMsgSetText(box, Coded(u"Leave the party at the mill?"));
    DlgMsgSetOkText(box, Coded(u"Leave"));
    DlgMsgSetCancelText(box, Coded(u"Stay"));
    for (HFrame child = FrameEnumChild(box, FrEnum::kFirst); child; child = FrameEnumChild(box, FrEnum::kNext, child))
        if (FrameHasHandler(child, CtlBtnProc)) FrameHandlerPush(child, LookBtn, 0);
    return box;
}

// Sends an input method's event to a window of an edit box.
template <class Event>
HFrame Tell(HFrame frame, Event event, std::u16string_view texts) {
    struct {
        Event event;
        char16_t texts[32];
    } told = {event, {}};
    told.event.size = uint32_t(sizeof(char16_t) * texts.copy(told.texts, std::size(told.texts)));
    FrameSend(frame, kCtlImeUpdate, &told);
    return frame;
}
HFrame Composing(HFrame parent) {
    struct {
        EvtComposition event;
        char16_t text[12];
        ImeRun run;
    } composed = {{.start = 5, .end = 10, .caret = 10, .isComposing = true, .runCount = 1}, u"Wren of mi", {8, 10}};
    composed.event.textBytes = sizeof composed.text;
    composed.event.runBytes = sizeof composed.run;
    const EvtImeState state = {.flags = uint32_t(ImeLanguage::kJapanese)};
    FrameRecord& box = IFrameGetRecord(Put(parent, LookEdit, kCtlEditComposes));
    IFrameMsgSend(box, kFrFocusChanged, FrameDataFromValue(1));
    IFrameMsgSend(box, kFrImeState, &state);
    IFrameMsgSend(box, kFrComposition, &composed);
    return box.handle;
}

// The same picture, shown by every control that can show one.
constexpr ImgSize kPictureSize = {64, 64};
constexpr Vec2 kPictureRoom = {48, 36};
HGrTexture MakePicture() {
    // The picture is drawn larger and then shrunk, so that its waves are smooth.
    constexpr uint32_t kShrinks = 2;
    TestImage drawn(kImgArgb8888, {kPictureSize.width << kShrinks, kPictureSize.height << kShrinks}, kShrinks + 1);
    DrawPicture(drawn, false);
    ImgMipGenerate(drawn, 1, kShrinks + 1);
    TestImage image(kImgArgb8888, kPictureSize, 1);
    std::memcpy(image.levels[0], drawn.levels[kShrinks], image.Bytes(0));
    return GrTextureCreate(image);
}
HGrMaterial MakePictureMaterial() {
    HGrTexture texture = MakePicture();
    const GrMaterialStage stage = {.texture = texture, .op = kGrBlendByAlpha, .flags = kFrStageClamps | kFrStageFades};
    HGrMaterial material = GrMaterialCreate({&stage, 1}, kFrMaterialFlags);
    HandleClose(texture);
    return material;
}
HFrame Picture(HFrame parent, uint32_t style) {
    const CtlImgPicture picture = {MakePictureMaterial(), {64, 64}};
    HFrame frame = Put(parent, CtlImgProc, style, UserWord(&picture));
    HandleClose(picture.material);
    return frame;
}
HFrame ListPicture(HFrame parent) {
    HGrTexture texture = MakePicture();
    CtlImageListPicture picture = {FrameImageListCreate({kImgArgb8888}, kPictureSize)};
    picture.index = FrameImageListAllocIndex(picture.list);
    FrameImageListSetImage(picture.list, picture.index, texture, {0, 0});
    HFrame frame = Put(parent, CtlImageListProc, 0, UserWord(&picture));
    HandleClose(picture.list);
    HandleClose(texture);
    return frame;
}
HFrame DraggedPicture(HFrame parent) {
    HGrMaterial material = MakePictureMaterial();
    HGrModel model = FrModelMakeQuad({0, 0, kPictureRoom.x, kPictureRoom.y}, {0, 0}, {1, 1}, material);
    HFrame frame = Put(parent, CtlDragModelProc, 0, UserWord(model));
    HandleClose(model);
    HandleClose(material);
    return frame;
}

HFrame Figure(HFrame parent) {
    constexpr uint32_t kFigure = 1300004, kWalk = 2;
    HFrame view = Put(parent, Ctl3dModelProc, kFrView);
    Ctl3dModelSetEye(view, {200, 230, -100});
    Ctl3dModelSetTarget(view, {0, 0, -36});
    Ctl3dModelSetLight(view, {MathVec3Normalize({-0.3f, -0.7f, 0.6f}), {220, 235, 255}, 0.7f, {130, 110, 100}, 0.4f});
    Ctl3dModelSetModel(view, FileIdToName(kFigure));
    Ctl3dModelPlaySequence(view, {s_isStill ? kModelPlayFrozen : 0u, kWalk});
    return view;
}

HFrame s_open;  // the drop list that is opened when everything is in place

// The gallery shows several columns (kColumns). Each has groups of controls, one below the other, and a group consists
// of lines. The cells of a line stand side by side, to the right of the caption if there is one. Cells without a width
// of their own share the rest of the line evenly.
struct Cell {
    HFrame (*make)(HFrame parent);
    float width = 0;
};
struct Line {
    Text caption;
    float height;
    std::vector<Cell> cells;
};
struct Group {
    Text title;
    std::vector<Line> lines;
};
constexpr float kBox = 26, kLow = 20, kGap = 8;
using F = HFrame;

const std::vector<Group> kColumns[] = {
    {{u"Buttons",
      {{u"At rest", kBox, {{[](F p) { return Button(p, u"Travel"); }}}},
       {u"Mouse over", kBox, {{[](F p) { return Hover(Button(p, u"Travel")); }}}},
       {u"Pressed", kBox, {{[](F p) { return Press(Button(p, u"Travel")); }}}},
       {u"Disabled", kBox, {{[](F p) { return Disable(Button(p, u"Travel")); }}}},
       {u"Takes Enter", kBox, {{[](F p) { return Button(p, u"Enter World", kCtlBtnTakesEnter); }}}}}},
     {u"Choices",
      {{u"Check box", kLow, {{[](F p) { return Button(p, u"Show names", kCtlBtnIsCheckBox); }}}},
       {u"Checked", kLow, {{[](F p) { return Check(Button(p, u"Show names", kCtlBtnIsCheckBox)); }}}},
       {u"Disabled", kLow, {{[](F p) { return Disable(Check(Button(p, u"Show names", kCtlBtnIsCheckBox))); }}}},
       {u"Radio", kLow, {{[](F p) { return Check(Button(p, u"Day", kCtlBtnIsRadio | kCtlBtnStartsGroup)); }}, {[](F p) {
                             return Button(p, u"Night", kCtlBtnIsRadio);
                         }}}}}},
     {u"Text",
      {{u"Label", kLow, {{[](F p) { return Label(p, u"Level 20"); }}}},
       {u"Centred", kLow, {{[](F p) { return Label(p, u"Level 20", kFontText, kCtlTextIsCentered); }}}},
       {u"Right", kLow, {{[](F p) { return Label(p, u"Level 20", kFontText, kCtlTextIsRight); }}}},
       {u"Link", kLow, {{[](F p) { return Link(p, u"Read more"); }}}},
       {u"Mouse over", kLow, {{[](F p) { return Hover(Link(p, u"Read more")); }}}}}},
     {u"Input method",
      {{u"Reading", kLow, {{[](F p) {
            return Tell(Put(p, CtlImeReadingProc), EvtReading{true, 3, 2}, {u"m\0i\0l\0", 6});
        }}}},
       {nullptr, 19, {{[](F p) {
            return Tell(Put(p, LookCandidates), EvtCandidates{false, 9, 1, 1, 0, 3, 3}, {u"mill\0mile\0mint\0", 15});
        }}}}}}},

    {{u"Edit boxes",
      {{u"At rest", kBox, {{[](F p) { return Edit(p, u"Wren of Duskfen"); }}}},
       {u"Selection", kBox, {{[](F p) {
            HFrame box = Edit(p, u"Wren of Duskfen");
            CtlEditSetSelection(box, {8, 15});
            return Feign(box, kFrHasFocus);
        }}}},
       {u"Hint", kBox, {{[](F p) {
            HFrame box = Edit(p, u"");
            CtlEditSetHint(box, Coded(u"Find a friend"));
            return box;
        }}}},
       {u"Password", kBox, {{[](F p) { return Edit(p, u"quellmark", kCtlEditIsPassword); }}}},
       {u"Marked", kBox, {{[](F p) {
            static constexpr uint32_t kMarks[] = {0, 0, 0, 0, 0, 1, 1, 1, 1};
            HFrame box = Edit(p, u"Wren Oxxy");
            CtlEditSetCharMarks(box, kMarks);
            return box;
        }}}},
       {u"Composing", kBox, {{Composing}}},
       {u"Disabled", kBox, {{[](F p) { return Disable(Edit(p, u"Wren of Duskfen")); }}}},
       {u"Completes", kBox, {{[](F p) {
            HFrame box = Put(p, CtlEditAutoCompleteProc, kCtlTakesFocus);
            FrameHandlerPush(box, LookEdit, 0);
            std::u16string words;
            for (Text name : {u"Wren", u"Willow", u"Winter"}) {
                words += Coded(name);
                words += u'\0';
            }
            CtlEditSetWords(box, words);
            CtlEditSetText(box, u"Wren");
            return box;
        }}}},
       {u"Many lines", 62, {{[](F p) {
            return Edit(p, u"Meet at the mill at dusk.\nBring rope, and a lamp for the way back.", kCtlEditHasLines);
        }}}}}},
     {u"Drop lists",
      {{u"Closed", kBox, {{DropList}}},
       {u"Disabled", kBox, {{[](F p) { return Disable(DropList(p)); }}}},
       {u"Open", kBox, {{[](F p) { return s_open = DropList(p); }}}}}}},

    {{u"Items",
      {{u"At rest", kLow, {{[](F p) { return Item(p, u"Oak staff"); }}}},
       {u"Mouse over", kLow, {{[](F p) { return Hover(Item(p, u"Oak staff")); }}}},
       {u"Selected", kLow, {{[](F p) {
            HFrame item = Item(p, u"Oak staff");
            CtlTextSelectableSelect(item);
            return item;
        }}}},
       {u"Numbered", kLow, {{[](F p) {
            HFrame item = Item(p, u"Oak staff");
            CtlTextSelectableSetNumber(item, {12, 28});
            return item;
        }}}},
       {u"Disabled", kLow, {{[](F p) { return Disable(Item(p, u"Oak staff")); }}}}}},
     {u"Scrolling list", {{nullptr, 103, {{Scrolling}}}}},
     {u"Columns", {{nullptr, 103, {{Table}}}}},
     {u"Pages", {{nullptr, 72, {{Pages}}}}}},

    {{u"Progress",
      {{u"Percent", kLow, {{[](F p) { return Progress(p, 65, kCtlProgressShowsPercent); }}}},
       {u"Value", kLow, {{[](F p) { return Progress(p, 30, kCtlProgressShowsValue); }}}},
       {u"Slider", kLow, {{[](F p) { return Slider(p); }}}},
       {u"Disabled", kLow, {{[](F p) { return Disable(Slider(p)); }}}},
       {u"Scroll bar", 12, {{[](F p) { return Bar(p, kCtlScrollIsHorizontal); }}}}}},
     {u"Marked-up text", {{nullptr, 38, {{[](F p) {
                               return Marked(
                                   p,
                                   u"Words can be <b>bold</b>, <u>underlined</u> or <c=#E2B866>coloured</c>, and "
                                   u"<a=1>links</a> lead on to more.");
                           }}}}}},
     {u"Pictures",
      {{u"Ways to fit",
        kPictureRoom.y,
        {{[](F p) { return Picture(p, 0); }}, {[](F p) { return Picture(p, kCtlImgCovers); }}, {[](F p) {
             return Picture(p, kCtlImgFits);
         }}}},
       {u"Icon, drag", kPictureRoom.y, {{ListPicture, kPictureRoom.x}, {DraggedPicture}}}}},
     {u"Model and upright controls",
      {{nullptr,
        90,
        {{Figure},
         {[](F p) { return Progress(p, 65); }, 14},
         {[](F p) { return Slider(p, kCtlSliderIsVertical); }, 14},
         {[](F p) { return Bar(p); }, 12}}}}},
     {u"Message box", {{nullptr, 76, {{MessageBox}}}}}},
};

// The measures of the gallery's columns and cards.
constexpr float kMargin = 40, kTop = 92, kGutter = 20, kPadding = 18, kCaption = 84;
constexpr float kCardWidth = (kGalleryWidth - 2 * kMargin - 3 * kGutter) / 4, kInner = kCardWidth - 2 * kPadding;
constexpr float kHeading = 32, kBetweenGroups = 12;

void Place(HFrame frame, float x, float top, float width, float height) {
    FrameSetRect(frame, {x, kGalleryHeight - top - height}, {width, height});
}

void PlaceLine(HFrame parent, const Line& line, float x, float top) {
    float width = kInner;
    if (line.caption) {
        Place(Label(parent, line.caption, kFontSmall), x, top, kCaption, line.height);
        x += kCaption;
        width -= kCaption;
    }
    constexpr float kBetween = 10;
    float left = width - kBetween * float(line.cells.size() - 1), shares = 0;
    for (const Cell& cell : line.cells) {
        left -= cell.width;
        shares += cell.width ? 0 : 1;
    }
    for (const Cell& cell : line.cells) {
        const float cellWidth = cell.width ? cell.width : std::floor(left / shares);
        Place(cell.make(parent), x, top, cellWidth, line.height);
        x += cellWidth + kBetween;
    }
}

void Fill(HFrame gallery) {
    Place(Label(gallery, u"Controls", kFontTitle), kMargin, 30, 600, 40);
    Place(Label(gallery, u"Every state, in plain skins", kFontSmall, kCtlTextIsRight), kGalleryWidth - kMargin - 400,
          34, 400, 40);
    float x = kMargin + kPadding;
    for (const std::vector<Group>& column : kColumns) {
        float top = kTop + kPadding - 6;
        for (const Group& group : column) {
            Place(Label(gallery, group.title, kFontHeading), x, top, kInner, 20);
            top += kHeading;
            for (const Line& line : group.lines) {
                PlaceLine(gallery, line, x, top);
                top += line.height + kGap;
            }
            top += kBetweenGroups;
        }
        x += kCardWidth + kGutter;
    }
}

void Draw(HFrame frame, const FrPaint& paint) {
    if (!paint.Wants(kFrLayerFace)) return;
    CtlAddSolid(frame, paint.outer, 0xFF11161E, kFrLayerFace);
    for (uint32_t column = 0; column < std::size(kColumns); ++column) {
        const float x = kMargin + float(column) * (kCardWidth + kGutter);
        AddPlate(frame, {x, kMargin - 12, x + kCardWidth, kGalleryHeight - kTop}, kCard, kFrLayerFace);
    }
}

UserWord GalleryProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlDefGroupProc); break;
        case kFrCreate: FrameSubscribe(msg.frame, kFrUpdate); break;
        case kFrPaint: Draw(msg.frame, FrameData<FrPaint>(data)); break;
        case kFrUpdate:
            ModelAdvanceTime(FrameData<FrUpdate>(data).stepTime);
            TextCacheUpdate(uint32_t(std::lrint(FrameData<FrUpdate>(data).stepTime * 1000)));
            TextBufferRelease();
            break;
    }
    return FrameDefaultProc(msg, data, result);
}

}  // namespace

HFrame GalleryCreate(bool isStill) {
    s_isStill = isStill;
    HFrame gallery = FrameCreate(kFrRoot, kFrFillsParent, 1, GalleryProc);
    Fill(gallery);
    CtlDropListOpen(s_open);
    return gallery;
}
