#include "Ui/Game/Tournaments/FeatBoard.h"

#include <cmath>

#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Mission/MsCli.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlPage.h"
#include "Engine/Controls/CtlView.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Tournaments/GmBand.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

constexpr struct { TextId title, header; } kPages[] = {{31715, 32232}, {31843, 32233}, {58890, 58891}};
constexpr uint32_t kMedals = 3;

// Where a feat stands on a board. The client's lists call a board a category, and its pages boards.
struct FeatPlace {
    const MsFeat* Find() const { return MsCliFeatGet(board, page, position); }
    CodedString RankText() const {
        constexpr TextId kTextRank = 27505;
        return TextEncodeFormat(kTextRank, {{kNum1, position + 1}});
    }

    uint32_t board, page, position;
};

void AddImage(HFrame parent, int32_t id, const UiImages& images, uint32_t index) {
    const CtlImageListPicture picture = {images.List(), index};
    FrameCreate(parent, 0, id, CtlImageListProc, UserWord(&picture));
}

// The last large picture is for all places without a medal.
UiImages s_smallMedals(193161, {32, 32}, {128, 32}, kMedals), s_largeMedals(193163, {64, 96}, {256, 128}, kMedals + 1);

// The tooltip of an entry. Creation parameter: a FeatPlace*.
class Detail : public GmWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = UiCtlTipProc; }
    static void LoadShared() { s_largeMedals.Load(); }
    static void ReleaseShared() { s_largeMedals.Release(); }

private:
    // The bullet kFirstBullet + i stands before the name kFirstName + i. The first name has none.
    static constexpr int32_t kMedal = 0, kResult = 1, kMap = 2, kFirstName = 3, kMostNames = 8, kFirstBullet = 11;
    static constexpr float kMedalWidth = 64, kMedalHeight = 96, kIndent = kMedalWidth + 4;
    static constexpr float kBulletSize = 7, kBulletRoom = 15;
    static constexpr TextId kTextResult = 34034;

    void OnCreate(UserWord param) override {
        const auto& place = *reinterpret_cast<const FeatPlace*>(param);
        const MsFeat* feat = place.Find();
        if (!feat) return;
        AddImage(Frame(), kMedal, s_largeMedals, std::min(place.position, kMedals));
        // Names the map on which the player reads the board.
        const TextId map = MsCliGetMapId() < kMapNone ? ConstMissionGet(MsCliGetMapId()).name : TextId(kTextEmpty);
        FrameSetFont(AddText(kMap, kUiStacked | kCtlTextIsOneLine, TextEncodeId(map)), kStyleLabel);
        CtlTextSetColor(Get(kMap), kUiLabelText);
        const CodedString result = TextEncodeFormat(
            kTextResult,
            {{kCoded1, TextEncodeId(kPages[place.page].title)}, {kCoded2, place.RankText()}, {kNum1, feat->score}});
        FrameSetFont(AddText(kResult, kUiStacked | kCtlTextIsOneLine, result), kStyleList);
        for (int32_t i = 0; i < std::min(int32_t(feat->names.size()), kMostNames); ++i) {
            AddText(kFirstName + i, kUiStacked | kCtlTextIsOneLine, TextEncodePlain(feat->names[size_t(i)].c_str()));
            if (i) FrameCreate(Frame(), 0, kFirstBullet + i, UiCtlBulletProc);
        }
    }
    void OnMeasure(const FrMeasure& measure) override {
        if (!Get(kMedal)) return;
        constexpr float kLeastTextWidth = 224;
        const float width =
            kIndent + std::max({kLeastTextWidth, FrameMeasure(Get(kMap), {}).x, FrameMeasure(Get(kResult), {}).x});
        *measure.wanted = {width, std::max(LayOut({width, 0}, kMeasure), kMedalHeight)};
    }
    void OnArrange(const FrArrange& arrange) override {
        if (Get(kMedal)) LayOut(arrange.ClientSize(), kPlace);
    }

    enum Pass { kMeasure, kPlace };
    // Lays out the names in lines, with a bullet between two names in a line. Returns the height of the texts.
    float LayOut(Vec2 size, Pass pass) const {
        // Returns the child's height.
        const auto put = [&](int32_t id, float x, float fromTop, Vec2 own) {
            if (pass == kPlace) FrameSetRect(Get(id), {x, size.y - fromTop - own.y}, own);
            return own.y;
        };
        put(kMedal, 0, 0, {kMedalWidth, kMedalHeight});
        float y = put(kMap, kIndent, 0, FrameMeasure(Get(kMap), {})) + 2;
        y += put(kResult, kIndent, y, FrameMeasure(Get(kResult), {})) + LineHeight();
        float x = kIndent, height = 0;
        for (int32_t i = 0; i < kMostNames && Get(kFirstName + i); ++i) {
            const Vec2 name = FrameMeasure(Get(kFirstName + i), {});
            if (i) {
                const bool fits = x + kBulletRoom + name.x <= size.x;
                if (pass == kPlace) FrameShow(Get(kFirstBullet + i), fits);
                put(kFirstBullet + i, x + 4, y + std::floor((name.y - kBulletSize) / 2), {kBulletSize, kBulletSize});
                x = fits ? x + kBulletRoom : kIndent;
                if (!fits) y += height + 4;
            }
            height = put(kFirstName + i, x, y, name);
            x += name.x;
        }
        return y + height;
    }
};

// A line of the board. Creation parameter: a FeatPlace*.
class Entry : public GmWindow {
public:
    static void LoadShared() { s_smallMedals.Load(); }
    static void ReleaseShared() { s_smallMedals.Release(); }

private:
    enum Child : int32_t { kRank, kScore, kName, kMedal };

    void OnCreate(UserWord param) override {
        const auto& place = *reinterpret_cast<const FeatPlace*>(param);
        const MsFeat& feat = *place.Find();
        m_position = place.position;
        const auto add = [this](Child id, CodedString text) {
            constexpr uint32_t kStyle = kUiStacked | kCtlTextIsOneLine | kCtlTextIsMiddle | kCtlTextIsCentered;
            CtlTextSetColor(AddText(id, kStyle, text), kUiPlainText);
            if (m_position < kMedals) FrameSetFont(Get(id), m_position == 0 ? kStyleLabel : kStyleList);
        };
        if (m_position < kMedals)
            AddImage(Frame(), kMedal, s_smallMedals, m_position);
        else
            add(kRank, place.RankText());
        add(kScore, TextEncodeNumber(feat.score));
        add(kName, feat.text.c_str());
        const bool hasDetail = feat.value;
        if (hasDetail) FrameSetTooltip(Frame(), 0, UiWindowProc<Detail>, &place, sizeof place);
    }
    void OnPaint(const FrPaint& paint) override {
        if (m_position % 2 == 0 && paint.Wants(kFrLayerFace)) GmPaintBand(Frame(), paint.outer, 0x20FFFFFF);
    }
    void OnLayout(const FrPlaced& placed) override {
        const bool isRight = UiGetMiddleInScreenFractions(Frame(), placed).x > 0.5f;
        FrameSetTooltipPlacement(Frame(), isRight ? kFrTipLeft : kFrTipRight, isRight ? kFrTipRight : kFrTipLeft);
    }
    void OnMeasure(const FrMeasure& measure) override {
        constexpr float kBesideName = 20 + 44 + 94 + 20;  // margins and columns, as in OnArrange
        *measure.wanted = {kBesideName + FrameMeasure(Get(kName), {}).x, m_position == 0 ? 40.0f : 32.0f};
    }
    void OnArrange(const FrArrange& arrange) override {
        constexpr uint32_t kColumn = kMarginsLeft | kMarginsFillHeight | kMarginsSubtractWidth;
        UiStack stack(arrange);
        stack.Gap(kMarginsLeft | kMarginsRight, 20);
        UiStack first = stack;
        first.rect.x1 = first.rect.x0 + 40;
        first.Place(Get(kMedal), kMarginsCenter, m_position == 0 ? UiFixed(32, 32) : UiFixed(24, 24));
        first.Place(Get(kRank), kMarginsFill);
        stack.Gap(kMarginsLeft, 44);
        stack.Place(Get(kScore), kColumn, {kMarginsFixedWidth, 90});
        stack.Gap(kMarginsLeft, 4);
        stack.Place(Get(kName), kMarginsFill);
    }

    uint32_t m_position = 0;
};

constexpr CtlMessage<void(MsFeatBoard)> PageFill{64};

// The feats of one period. Creation parameter: the page's number.
class Page : public UiStacksChildren<GmWindow> {
    enum Child : int32_t { kHeader, kEntries };

    void OnCreate(UserWord page) override {
        FrameSetFont(AddText(kHeader, kUiStacked | kCtlTextIsCentered, TextEncodeId(kPages[page].header)), kStyleLabel);
        CtlTextSetColor(Get(kHeader), kUiLabelText);
        FrameCreate(Frame(), kUiStacked | kCtlListFitsWidth, kEntries, CtlFrameListProc);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != PageFill) return false;
        const MsFeatBoard shown = PageFill.Read(data);
        CtlFrameListClear(Get(kEntries));
        for (FeatPlace place = {shown.category, shown.board, 0}; place.Find(); ++place.position)
            CtlFrameListAddItem(Get(kEntries), {0, int32_t(place.position), UiWindowProc<Entry>, UserWord(&place)});
        return true;
    }
    void StackChildren(UiStack& stack) const override {
        stack.Gap(kMarginsTop, 6);
        stack.Place(Get(kHeader), kUiFullRow);
        stack.Gap(kMarginsTop, 8);
        stack.Place(Get(kEntries), kUiCenteredLine, {kMarginsMaxWidth, stack.rect.Width()});
    }
};

class FeatBoard : public GmWindow {
    enum Child : int32_t { kDescription, kTabs };

    void OnCreate(UserWord opening) override {
        FrameSetMinSize(Frame(), 400, 320);
        AddMarkup(kDescription, kFrArrangedByParent);
        const HFrame tabs = FrameCreate(Frame(), 0, kTabs, UiCtlPageProc);
        for (int32_t page = 0; page < std::ssize(kPages); ++page) {
            const CtlViewChild content = {0, UiWindowProc<Page>, UserWord(page)};
            CtlPageAddPage(
                tabs, {TextEncodeId(kPages[page].title), kCtlViewHasBarRight, page, UiViewProc, UserWord(&content)});
        }
        Listen(kChCliOpenFeatBoard, &FeatBoard::Show);
        Listen(kMsFeatBoardReady, [this](const MsFeatBoard& ready) {
            if (ready.category == m_board && ready.board < std::size(kPages))
                PageFill(CtlPageGetPage(Get(kTabs), int32_t(ready.board)), ready);
        });
        Show(*reinterpret_cast<const ChCliAgentValue*>(opening));
    }
    void Show(const ChCliAgentValue& opening) {
        m_board = opening.value;
        if (AgAgentExists(opening.agent)) FrameSetTitle(Frame(), GmTextAgentName(opening.agent));
        CtlTextMlSetText(Get(kDescription), TextEncodeId(ConstFeatGet(m_board).description));
        for (int32_t page = 0; page < std::ssize(kPages); ++page)
            PageFill(CtlPageGetPage(Get(kTabs), page), {m_board, uint32_t(page)});
        Ask();
    }
    void Ask() const {
        constexpr float kAskEverySeconds = 30;
        GmRestartTimer(Frame(), 0, kAskEverySeconds);
        MsCliFeatRequest(m_board, uint32_t(CtlPageGetCurrent(Get(kTabs))));
    }
    void OnTimer(const FrTimer&) override { Ask(); }
    void OnChildNotify(const FrNotify& notify) override {
        const bool hasBoard = m_board < kConstFeats;  // false while OnCreate adds the pages
        if (notify.childId == kTabs && notify.code == kCtlPagePicked && hasBoard) Ask();
    }
    void OnArrange(const FrArrange& arrange) override {
        UiStack stack(arrange);
        stack.Gap(kUiAllSides, 6);
        stack.Place(Get(kDescription), kUiFullRow);
        stack.Gap(kMarginsTop, LineHeight());
        stack.Place(Get(kTabs), kMarginsFill);
    }

    uint32_t m_board = kConstFeats;  // kConstFeats: none yet
};

}  // namespace

UserWord FeatBoardProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<FeatBoard>(msg, data, result);
}
