// The start menu, its button, and shortcuts to its entries.
#include <cmath>

#include "Const/ConstKey.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Graphics/GrFont.h"
#include "Settings/Pref.h"
#include "Ui/Game/Common/GmArt.h"
#include "Ui/Game/Common/GmDrag.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Game/Hud/GmHudPlace.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Widgets/GmCtlSelection.h"
#include "Ui/Widgets/UiSmall.h"
#include "Ui/Widgets/UiTip.h"

namespace {

constexpr float kIconSize = 24;
UiImages s_icons(143781, {24, 24}, {256, 256}, 72);
UiImages s_button(143780, {128, 27}, {128, 128}, 4);

// These files have four images for each picture: plain, highlighted, pressed, and both highlighted and pressed.
uint32_t ImageOf(uint32_t picture, bool isHighlighted, bool isPressed) {
    return 4 * picture + (isHighlighted ? 1 : 0) + (isPressed ? 2 : 0);
}

// Tells a click from the start of a drag.
class Press {
public:
    void Begin(const FrameMouseMsg& mouse) {
        *this = {};
        m_start = Vec2{mouse.x, mouse.y};
    }
    // Follows the mouse. Returns true once, when the press has become a drag.
    bool Track(const FrameMouseMsg& mouse, float distance) {
        const bool isLeftHeld = mouse.heldButtons & kEvtLeftHeld;
        if (!m_start || m_isDrag || !isLeftHeld) return false;
        m_isDrag = std::hypot(mouse.x - m_start->x, mouse.y - m_start->y) >= distance;
        return m_isDrag;
    }
    bool IsDrag() const { return m_isDrag; }
    bool IsHeld() const { return m_start && !m_isDrag; }
    bool End() { return std::exchange(*this, {}).IsHeld(); }  // true: it was a click

private:
    std::optional<Vec2> m_start;
    bool m_isDrag = false;
};

// An entry's picture, in its row and under the pointer while it is dragged.
class Icon : public UiWindow {
public:
    static constexpr CtlMessage<void(bool)> SetLit{76};
    static void LoadShared() { s_icons.Load(); }
    static void ReleaseShared() { s_icons.Release(); }
    static constexpr CtlMessage<void(bool)> SetHeld{77};

private:
    void OnCreate(UserWord entry) override {
        m_picture = GmStartMenuEntryGet(GmStartMenuEntry(entry)).iconIndex;
        FrameIgnoreMouse(Frame());
    }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerImage))
            s_icons.Draw(Frame(), paint.Client(), ImageOf(m_picture, m_isLit, m_isHeld), kFrLayerImage);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == SetLit && Assign(m_isLit, SetLit.Read(data))) FrameContentClear(Frame());
        if (code == SetHeld && Assign(m_isHeld, SetHeld.Read(data))) FrameContentClear(Frame());
        return true;
    }

    uint32_t m_picture = 0;
    bool m_isLit = false, m_isHeld = false;
};

// The common base of rows and shortcuts. A click chooses the entry, and a drag takes its icon along.
template <class Drag>
class Draggable : public UiWindow {
protected:
    static constexpr int32_t kIcon = 0;
    explicit Draggable(float dragDistance) : m_dragDistance(dragDistance) {}

    void NotifyDropped(const FrameDragMsg& drag) const {
        const Vec2 corner = {drag.x - kIconSize / 2, drag.y - kIconSize / 2};
        GmStartMenuDrop drop = {m_entry, FrameMapPoint(Frame(), corner, FrameGetParent(Frame()))};
        FrameNotifyParent(Frame(), kGmMenuDropped, &drop);
    }
    virtual void OnDropped(const FrameDragMsg& drag, uint32_t answer) = 0;

    GmStartMenuEntry m_entry = kGmEntryNone;

private:
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        m_press.Begin(mouse);
        Icon::SetHeld(Get(kIcon), true);
    }
    void OnMouseMove(const FrameMouseMsg& mouse) override {
        if (!m_press.Track(mouse, m_dragDistance)) return;
        Icon::SetHeld(Get(kIcon), false);
        GmDragBegin(Frame(), Drag{m_entry});
        FrameCursorAttach(0, UiWindowProc<Icon>, m_entry, {kIconSize, kIconSize}, {kIconSize / 2, kIconSize / 2});
    }
    void OnMouseUp(const FrameMouseMsg& mouse) override {
        Icon::SetHeld(Get(kIcon), false);
        if (m_press.End() && mouse.isInside) CtlNotify(Frame(), kGmMenuChosen, m_entry);
    }
    void OnOwnDragMove(const FrameDragMsg& drag) override { GmDragShowAnswer(Frame(), drag); }
    void OnOwnDragEnd(const FrameDragMsg& drag) override {
        m_press.End();
        FrameClearCursor(Frame());
        if (drag.result && *drag.result) OnDropped(drag, *drag.result);
    }

    const float m_dragDistance;
    Press m_press;
};

class Shortcut : public Draggable<GmShortcutDrag> {
public:
    Shortcut() : Draggable(8) {}  // twice as far as a row, so that a click rarely moves it

private:
    void OnCreate(UserWord entry) override {
        m_entry = GmStartMenuEntry(entry);
        FrameCreate(Frame(), kFrFillsParent, kIcon, UiWindowProc<Icon>, entry);
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        UiSetTip(Frame(), GmStartMenuEntryText(m_entry));
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = {kIconSize, kIconSize}; }
    void OnLayout(const FrPlaced& placed) override {
        const auto [isLeft, isLow] = GmQuarter::InParent(placed);
        FrameSetTooltipPlacement(Frame(), (isLeft ? kFrTipRight : kFrTipLeft) | (isLow ? kFrTipTop : kFrTipBottom),
                                 (isLeft ? kFrTipLeft : kFrTipRight) | (isLow ? kFrTipBottom : kFrTipTop));
    }
    void OnMouseOver(bool isOver) override {
        Icon::SetLit(Get(kIcon), isOver);
        if (isOver)
            FrameSetCursorImage(Frame(), FileIdToName(kArtCursorHand), {7, 14});
        else
            FrameSetCursor(Frame(), kFrCursorArrow);
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        if (GmDragAs<GmShortcutDrag>(drag)) *drag.result = kGmDropShortcut;
        return true;
    }
    void OnDropped(const FrameDragMsg& drag, uint32_t answer) override {
        if (answer == kGmDropShortcut) return NotifyDropped(drag);
        if (answer == kGmDropMenuEntry) CtlNotify(Frame(), kGmMenuRemoved, m_entry);
    }
};

class Row : public Draggable<GmMenuEntryDrag> {
public:
    static constexpr CtlMessage<void(bool)> SetLit{64};
    Row() : Draggable(4) {}

private:
    enum Child { kHighlight = 1, kName, kKey };
    static constexpr float kHeight = 26, kNameLeft = 32, kNameGap = 12, kKeyColumn = 26, kRightMargin = 4;

    void OnCreate(UserWord entry) override {
        m_entry = GmStartMenuEntry(entry);
        const bool isAvailable = GmStartMenuEntryAvailable(m_entry);
        FrameSetAlpha(FrameCreate(Frame(), kUiStacked, kIcon, UiWindowProc<Icon>, entry), isAvailable ? 1 : 0.4f);
        FrameSetSortKey(FrameCreate(Frame(), kFrFillsParent, kHighlight, GmCtlSelectionProc), -1);
        AddText(kName, GmStartMenuEntryText(m_entry), isAvailable ? kUiLabelText : kUiCaptionDisabled);
        if (const OsKeyCode key = GmCommandGetKey(GmStartMenuEntryGet(m_entry).command); key != kKeyCount)
            AddText(kKey, ConstKeyGetName(key), isAvailable ? 0 : kUiCaptionDisabled);
    }
    void AddText(Child id, CodedString text, GrArgb color) const {
        const HFrame label =
            FrameCreate(Frame(), kUiStacked | kCtlTextIsMiddle | kCtlTextIsOneLine, id, CtlTextProc, UserWord(text));
        FrameSetFont(label, kStyleList);
        CtlTextSetColor(label, color);
    }
    float WidthOf(Child id) const { return Get(id) ? FrameMeasure(Get(id), {}).x : 0; }
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = {kNameLeft + WidthOf(kName) + kNameGap + std::max(WidthOf(kKey), kKeyColumn) + kRightMargin,
                           kHeight};
    }
    void OnArrange(const FrArrange& arrange) override {
        FrameSetRect(Get(kIcon), {2, (arrange.height - kIconSize) / 2}, {kIconSize, kIconSize});
        FrameSetRect(Get(kName), {kNameLeft, 0}, {WidthOf(kName), arrange.height});
        if (!Get(kKey)) return;
        // The key's name is centred in its column or, if it is too wide for that, ends where the column ends.
        const float width = WidthOf(kKey), fromRight = std::max(width, (kKeyColumn + width) / 2);
        FrameSetRect(Get(kKey), {arrange.width - kRightMargin - fromRight, 0}, {width, arrange.height});
    }
    void OnMouseOver(bool isOver) override {
        SelectionSetHovered(Get(kHighlight), isOver);
        Icon::SetLit(Get(kIcon), isOver);
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code == SetLit) OnMouseOver(SetLit.Read(data));
        return true;
    }
    void OnDropped(const FrameDragMsg& drag, uint32_t) override { NotifyDropped(drag); }
};

// Passes a child's notification on to the parent, with a drop's position in the parent's coordinates.
void PassOn(HFrame frame, const FrNotify& notify) {
    if (notify.code == kGmMenuChosen) FrameNotifyParent(frame, notify.code, notify.data);
    if (notify.code != kGmMenuDropped) return;
    GmStartMenuDrop drop = FrameData<GmStartMenuDrop>(notify.data);
    drop.position = FrameMapPoint(frame, drop.position, FrameGetParent(frame));
    FrameNotifyParent(frame, notify.code, &drop);
}

class Menu : public UiStackWindow {
public:
    // Messages from the menu's button, which keeps the mouse while the player slides from it onto a row.
    static constexpr CtlMessage<void(Vec2)> ChooseAt{64}, LightAt{65};

private:
    void OnCreate(UserWord) override {
        constexpr GmStartMenuEntry kLine = kGmEntryNone;
        constexpr GmStartMenuEntry kOrder[] = {kGmEntryLogOut,
                                               kGmEntryOptions,
                                               kGmEntryHelp,
                                               kLine,
                                               kGmEntryScoreChart,
                                               kGmEntryParty,
                                               kGmEntryPartySearch,
                                               kGmEntryGuild,
                                               kGmEntryFriends,
                                               kLine,
                                               kGmEntryObserve,
                                               kGmEntryLeaveObserving,
                                               kGmEntryMapWindow,
                                               kGmEntryWorldMap,
                                               kLine,
                                               kGmEntryQuestLog,
                                               kGmEntryDeckBuilder,
                                               kGmEntryAllBags,
                                               kGmEntryInventory,
                                               kGmEntryAttributes};
        // A row's id is its entry. The ids of the lines come after all entries.
        for (int32_t lineId = kLine; GmStartMenuEntry entry : kOrder) {
            if (entry == kLine)
                FrameCreate(Frame(), kUiStacked, lineId++, UiCtlSeparatorProc);
            else if (GmStartMenuEntryVisible(entry))
                FrameCreate(Frame(), kUiStacked, int32_t(entry), UiWindowProc<Row>, entry);
        }
        FrameKeyRegister(Frame(), kKeyEscape, kFrKeyFirst);
    }
    void OnKeyDown(const FrameKeyMsg&) override { FrameClose(Frame()); }
    void OnGetInsets(FrInsets& insets) override { insets = {8, 9, 8, 8}; }
    void OnPaint(const FrPaint& paint) override {
        if (paint.Wants(kFrLayerFace)) UiDrawPatch(Frame(), paint.outer, {143778, {64, 64}}, kFrLayerFace);
    }
    void StackChildren(UiStack& stack) const override {
        for (HFrame row : UiGetChildren(Frame())) stack.Place(row, kUiFullRow);
    }
    void OnMeasure(const FrMeasure& measure) override {
        Vec2& wanted = *measure.wanted;
        wanted = {180, 0};
        for (HFrame row : UiGetChildren(Frame())) {
            const Vec2 size = FrameMeasure(row, {});
            wanted = {std::max(wanted.x, size.x), wanted.y + size.y};
        }
    }

    void OnChildNotify(const FrNotify& notify) override { PassOn(Frame(), notify); }
    bool OnMessage(uint32_t code, void* data, void*) override {
        const Vec2 point = LightAt.Read(data);  // ChooseAt has the same data
        for (uint32_t entry = 0; entry < kGmEntryNone && IsAlive(); ++entry) {
            const HFrame row = Get(int32_t(entry));
            if (!row) continue;
            const FramePlace place = FrameGetPlacement(row);
            const Vec2 at = {point.x - place.position.x, point.y - place.position.y};
            const bool isThere = at.x >= 0 && at.x < place.size.x && at.y >= 0 && at.y < place.size.y;
            Row::SetLit(row, isThere && code == LightAt);
            if (isThere && code == ChooseAt) CtlNotify(Frame(), kGmMenuChosen, entry);
        }
        return true;
    }
};

class Bar : public UiWindow {
public:
    static void LoadShared() { s_button.Load(); }
    static void ReleaseShared() { s_button.Release(); }

private:
    static constexpr int32_t kMenu = 0;

    void OnCreate(UserWord) override {
        FrameSetMouseFlags(Frame(), kFrTakesDrops, 0);
        FrameSubscribe(Frame(), kFrLanguageChanged);
        OnLanguageChanged({});
    }
    void OnLanguageChanged(const FrLanguage&) override {
        constexpr TextId kTextMenu = 842;
        FrameRequestText(Frame(), TextEncodeId(kTextMenu));
    }
    void OnTextReady(const FrTextReady& ready) override {
        m_label = ready.text;
        FrameContentClear(Frame());
    }
    void OnMeasure(const FrMeasure& measure) override { *measure.wanted = {84, 21}; }
    void OnLayout(const FrPlaced& placed) override {
        if (!Assign(m_quarter, GmQuarter::InParent(placed))) return;
        FrameContentClear(Frame());
        FrameInvalidateLayout(Frame());
    }
    void OnArrange(const FrArrange& arrange) override {
        if (!Get(kMenu)) return;
        constexpr float kOverhang = 3;  // the menu begins a little outside the button
        const Vec2 size = FrameMeasure(Get(kMenu), {});
        FrameSetRect(Get(kMenu),
                     {m_quarter.isLeft ? -kOverhang : arrange.width - size.x + kOverhang,
                      m_quarter.isLow ? arrange.height : -size.y},
                     size);
    }

    // The button's sign is on the side that is closer to the screen's edge.
    void OnPaint(const FrPaint& paint) override {
        constexpr float kSign = 22, kMargin = 6;
        if (paint.Wants(kFrLayerFace)) {
            FrTextureArea place;
            const uint32_t image = ImageOf(0, FrameIsMouseOver(Frame()), Get(kMenu));
            const Owned material(FrameImageListGetImage(s_button.List(), image, place));
            if (!m_quarter.isLeft) {  // mirrors the image
                place.origin.x += place.size.x;
                place.size.x = -place.size.x;
            }
            FrameContentAddQuad(Frame(), paint.Client(), material, place.size, place.origin, kFrLayerFace);
        }
        FrRect labelRoom = {kSign, 0, paint.width - kMargin, paint.height};
        if (!m_quarter.isLeft) labelRoom = {kMargin, 0, paint.width - kSign, paint.height};
        if (paint.Wants(kFrLayerText))
            FrameContentAddText(Frame(), {m_label, labelRoom, kFrTextCenter | kFrTextMiddle | kFrTextOneLine,
                                          kStyleList, kGrTextGlow, kUiPlainText});
    }
    void OnMouseOver(bool) override { FrameContentClear(Frame()); }
    void OnShow(bool isShown) override {
        if (!isShown) Close();
    }

    Vec2 InMenu(const FrameMouseMsg& mouse) const { return FrameMapPoint(Frame(), {mouse.x, mouse.y}, Get(kMenu)); }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        m_press.Begin(mouse);
        if (Get(kMenu)) return Close();
        FrameCreate(Frame(), kUiStacked, kMenu, UiWindowProc<Menu>);
        FrameInvalidateLayout(Frame());
        FrameContentClear(Frame());
    }
    void OnMouseMove(const FrameMouseMsg& mouse) override {
        m_press.Track(mouse, 4);
        if (m_press.IsDrag() && Get(kMenu)) Menu::LightAt(Get(kMenu), InMenu(mouse));
    }
    void OnMouseUp(const FrameMouseMsg& mouse) override {
        const bool wasDrag = m_press.IsDrag();
        m_press = {};
        if (wasDrag && Get(kMenu)) Menu::ChooseAt(Get(kMenu), InMenu(mouse));
    }
    bool TryAnswerDropQuery(const FrameDragMsg& drag) override {
        if (GmDragAs<GmShortcutDrag>(drag)) *drag.result = kGmDropMenuEntry;
        return true;
    }

    void Close() const {
        DestroyChild(kMenu);
        FrameContentClear(Frame());
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kFrNotifySize) FrameInvalidateLayout(Frame());
        if (notify.code == kFrNotifyClose) return Close();
        const bool isChoice =
            notify.code == kGmMenuChosen && GmStartMenuEntryEnabled(GmStartMenuEntry(FrameValue(notify.data)));
        if (!isChoice && notify.code != kGmMenuDropped) return;
        PassOn(Frame(), notify);
        if (IsAlive()) Close();
    }

    std::u16string m_label;
    GmQuarter m_quarter;
    Press m_press;
};

// The index of the window record that says where an entry's shortcut is. kPrefWindowByForm means that there is none;
// kPrefWindowOpen is always set.
uint32_t ShortcutPreference(GmStartMenuEntry entry) { return GmStartMenuEntryGet(entry).iconPreference; }

HFrame CreateShortcut(GmStartMenuEntry entry, HFrame parent, int32_t childId) {
    if (const HFrame old = FrameGetChild(parent, childId)) FrameDestroy(old);
    return FrameCreate(parent, 0, childId, UiWindowProc<Shortcut>, entry);
}

}  // namespace

UserWord GmStartMenuBarProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Bar>(msg, data, result);
}

bool GmStartMenuIconShown(GmStartMenuEntry entry) {
    return !(PrefGetWindow(ShortcutPreference(entry)).flags & kPrefWindowByForm);
}

HFrame GmStartMenuIconCreate(GmStartMenuEntry entry, HFrame parent, int32_t childId) {
    const HFrame icon = CreateShortcut(entry, parent, childId);
    FrameSetPlacementRecord(icon, PrefWindowToFrame(PrefGetWindow(ShortcutPreference(entry))));
    return icon;
}

void GmStartMenuIconPlace(GmStartMenuEntry entry, HFrame parent, int32_t childId, Vec2 position) {
    const HFrame icon = CreateShortcut(entry, parent, childId);
    const Vec2 room = FrameGetPlacement(icon).parentSize;
    FrameSetRectAnchored(icon, position, {kIconSize, kIconSize},
                         PrefWindowAnchor({position.x, position.y}, {kIconSize, kIconSize}, {room.x, room.y}));
    PrefWindowRecord record = PrefGetWindowMerged(ShortcutPreference(entry), FrameGetPlacementRecord(icon));
    record.flags = (record.flags & ~kPrefWindowByForm) | kPrefWindowOpen;
    PrefSetWindow(ShortcutPreference(entry), record);
}

void GmStartMenuIconRemove(GmStartMenuEntry entry, HFrame parent, int32_t childId) {
    if (const HFrame icon = FrameGetChild(parent, childId)) FrameDestroy(icon);
    PrefSetWindow(ShortcutPreference(entry), {kPrefWindowOpen | kPrefWindowByForm, 0, 0, 0, 0});
}
