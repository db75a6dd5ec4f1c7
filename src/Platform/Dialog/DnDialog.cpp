#include "Platform/Dialog/DnDialog.h"

#include <algorithm>
#include <utility>

#include "Base/rtl/EdAssert.h"
#include "Platform/Dialog/DnControl.h"
#include "Platform/Dialog/DnPicture.h"

namespace {

constexpr uint32_t kHoverMs = 500;  // how long the pointer has to rest on a control to give it the focus

constexpr uint32_t FlagsOf(DnKind kind) {
    switch (kind) {
        case DnKind::kLink: return kDnActivatable | kDnTabStop | kDnHoverable;
        case DnKind::kButton:
        case DnKind::kCheckBox: return kDnActivatable | kDnTabStop;
        case DnKind::kEdit:
        case DnKind::kList: return kDnTabStop;
        default: return 0;
    }
}

bool Contains(const OsRect& place, int32_t x, int32_t y) {
    return x >= place.left && x < place.right && y >= place.top && y < place.bottom;
}

// Returns the uppermost control under the pointer that has all these flags.
DnControl* FindUnder(DnDialog& dialog, const OsInputRecord& record, uint32_t flags) {
    for (size_t i = dialog.controls.size(); i-- > 0;) {
        DnControl& control = dialog.controls[i];
        if (!(control.flags & kDnHidden) && (control.flags & flags) == flags &&
            Contains(control.place, record.x, record.y))
            return &control;
    }
    return nullptr;
}

DnControl* FindWith(DnDialog& dialog, uint32_t flags) { return DnDialogFindFlags(dialog, flags, flags); }

bool HandlesOwnInput(const DnControl& control) {
    return control.kind == DnKind::kEdit || control.kind == DnKind::kList;
}

bool IsTabStop(const DnControl& control) { return control.flags & kDnTabStop && !(control.flags & kDnHidden); }

void SetFocus(DnDialog& dialog, DnControl* focus) {
    DnControl* byEnter = nullptr;  // the control that Enter will activate
    for (DnControl& control : dialog.controls) {
        control.flags &= ~(kDnIsFocused | kDnIsDefault);
        if (!byEnter && control.flags & kDnDefault && !(control.flags & kDnHidden)) byEnter = &control;
    }
    if (focus) focus->flags |= kDnIsFocused;
    if (focus && (focus->flags & kDnActivatable)) byEnter = focus;
    if (byEnter) byEnter->flags |= kDnIsDefault;
    dialog.isDirty = true;
}

enum class Step {
    kStay,  // only makes sure that a control has the focus, if any can have it
    kForwards,
    kBackwards,
};

void MoveFocus(DnDialog& dialog, Step step) {
    std::vector<DnControl*> stops;
    for (DnControl& control : dialog.controls)
        if (IsTabStop(control)) stops.push_back(&control);
    if (stops.empty()) return SetFocus(dialog, nullptr);
    auto focused = std::ranges::find_if(stops, [](DnControl* stop) { return stop->flags & kDnIsFocused; });
    if (focused == stops.end()) return SetFocus(dialog, step == Step::kBackwards ? stops.back() : stops.front());
    size_t count = stops.size(), index = size_t(focused - stops.begin());
    if (step == Step::kForwards) index = (index + 1) % count;
    if (step == Step::kBackwards) index = (index + count - 1) % count;
    SetFocus(dialog, stops[index]);
}

void Press(DnDialog& dialog, DnControl* control) {
    if (!control) return;
    control->flags |= kDnIsPressed;
    dialog.isDirty = true;
}

// Ends the press of a control. If the key or the button of the mouse was released on that control, it is activated.
void Activate(DnDialog& dialog, DnControl* control) {
    bool isCommand = control && (control->flags & kDnIsPressed) && (control->flags & kDnActivatable);
    uint32_t id = isCommand ? control->id : 0;
    if (isCommand && control->kind == DnKind::kCheckBox) control->value = control->value ? 0 : 1;
    for (DnControl& other : dialog.controls) other.flags &= ~kDnIsPressed;
    dialog.isDirty = true;
    if (id) dialog.Command(id);  // comes last, because it may change the controls
}

void PressKey(DnDialog& dialog, const OsInputRecord& record) {
    OsWindowTimerKill(dialog);  // the pointer no longer moves the focus once a key is used
    DnControl* focused = FindWith(dialog, kDnActivatable | kDnIsFocused);
    switch (record.value) {
        case kKeyEnter:
        case kKeyPadEnter: return Press(dialog, focused ? focused : FindWith(dialog, kDnActivatable | kDnIsDefault));
        case kKeySpace: return Press(dialog, focused);
        case kKeyTab:
        case kKeyLeft:
        case kKeyUp:
        case kKeyRight:
        case kKeyDown: {
            if (FindWith(dialog, kDnIsPressed)) return;  // the focus stays until the press ends
            bool isBack = record.value == kKeyLeft || record.value == kKeyUp;
            if (record.value == kKeyTab) isBack = OsInputIsShiftDown();
            return MoveFocus(dialog, isBack ? Step::kBackwards : Step::kForwards);
        }
    }
}

// `control` is the hoverable control under the pointer, or null.
void MovePointer(DnDialog& dialog, DnControl* control) {
    DnControl* hovered = FindWith(dialog, kDnIsHovered);
    if (hovered == control) return;
    if (hovered) hovered->flags &= ~kDnIsHovered;
    if (control) {
        control->flags |= kDnIsHovered;
        OsWindowSetTimer(dialog, kHoverMs);
    } else {
        OsWindowTimerKill(dialog);
    }
    dialog.isDirty = true;
}

}  // namespace

void DnDialog::Idle() {
    if (!isDirty) return;
    isDirty = false;
    OsWindowRepaint(*this);
}

void DnDialog::Input(const OsInputRecord& record) {
    // Other mouse input goes to the focused control, in which the pointer may be selecting text.
    bool isPointing = record.kind == OsInputKind::kMouseDown || record.kind == OsInputKind::kMouseWheel;
    DnControl* target = isPointing ? FindUnder(*this, record, 0) : FindWith(*this, kDnIsFocused);
    if (target && HandlesOwnInput(*target)) {
        if (record.kind == OsInputKind::kMouseDown) SetFocus(*this, target);
        bool isTaken = target->kind == DnKind::kEdit ? DnEditHandleInput(*this, fonts, *target, record)
                                                     : DnListHandleInput(*this, *target, record);
        if (isTaken) {
            isDirty = true;
            return;
        }
    }
    switch (record.kind) {
        case OsInputKind::kKeyDown: return PressKey(*this, record);
        case OsInputKind::kKeyUp:
            if (record.value == kKeyEnter || record.value == kKeyPadEnter || record.value == kKeySpace)
                Activate(*this, FindWith(*this, kDnIsPressed | kDnActivatable));
            return;
        case OsInputKind::kMouseDown: OsWindowTimerKill(*this); return Press(*this, target);
        case OsInputKind::kMouseUp: return Activate(*this, FindUnder(*this, record, 0));
        case OsInputKind::kCaptureLost: return Activate(*this, nullptr);
        case OsInputKind::kMouseMove:
            // The first position may be that of a resting pointer, over which the dialog has opened, or another window
            // has closed. It mustn't take the focus from the answer that Enter is about to give.
            if (!std::exchange(knowsPointer, true)) return;
            return MovePointer(*this, FindUnder(*this, record, kDnHoverable));
        case OsInputKind::kMouseLeave: knowsPointer = false; return MovePointer(*this, nullptr);
        case OsInputKind::kTimer: {
            OsWindowTimerKill(*this);
            DnControl* hovered = FindWith(*this, kDnIsHovered);
            if (hovered && !(hovered->flags & kDnIsFocused)) SetFocus(*this, hovered);
            return;
        }
        default: return;
    }
}

void DnDialog::Draw(const HostSurface& surface) {
    DnPainter painter{this, surface, OsWindowScale(*this), fonts};
    HostBlendRect(surface, {0, 0, surface.width, surface.height}, kDnPaper);
    for (const DnControl& control : controls)
        if (!(control.flags & kDnHidden)) DnControlDraw(painter, control);
}

bool DnDialogCreate(DnDialog& dialog, const char* title, int32_t width, int32_t height, bool isClosable) {
    if (!OsWindowCreate(dialog, title, width, height, isClosable)) return false;
    DnAddFonts(dialog, dialog.fonts);
    uint32_t icon[kDnIconSize * kDnIconSize];
    DnPictureIcon(icon);
    OsWindowSetIcon(dialog, {icon, kDnIconSize, kDnIconSize, kDnIconSize});
    return true;
}

void DnDialogAdd(DnDialog& dialog, std::initializer_list<DnControl> controls) {
    for (const DnControl& control : controls) {
        dialog.controls.push_back(control);
        dialog.controls.back().flags |= FlagsOf(control.kind);
    }
    MoveFocus(dialog, Step::kStay);
}

void DnDialogClear(DnDialog& dialog) {
    dialog.controls.clear();
    dialog.isDirty = true;
}

void DnDialogFocus(DnDialog& dialog, uint32_t id) { SetFocus(dialog, DnDialogFindId(dialog, id)); }

int32_t DnTextHeight(const DnDialog& dialog, std::string_view text, uint32_t textFlags, int32_t width) {
    uint32_t font = DnFontOf(dialog.fonts, textFlags);
    int32_t lines = 0;
    while (!text.empty()) {
        size_t next;  // where the next line begins
        HostFontWrap(OsWindowFont(dialog, font), text, float(width) * OsWindowScale(dialog), next);
        text.remove_prefix(next);
        ++lines;
    }
    return lines * OsWindowFontHeight(dialog, font);
}

DnControl* DnDialogFindId(DnDialog& dialog, uint32_t id) {
    auto found = std::ranges::find(dialog.controls, id, &DnControl::id);
    return found == dialog.controls.end() ? nullptr : &*found;
}

DnControl* DnDialogFindFlags(DnDialog& dialog, uint32_t mask, uint32_t value) {
    EdCheck((value & ~mask) == 0);
    auto found = std::ranges::find_if(dialog.controls,
                                      [&](const DnControl& control) { return (control.flags & mask) == value; });
    return found == dialog.controls.end() ? nullptr : &*found;
}

void DnDialogSetText(DnDialog& dialog, uint32_t id, std::string_view text) {
    DnControl* control = DnDialogFindId(dialog, id);
    EdCheck(control);
    if (control->text == text) return;
    control->text = text;
    control->caret = control->anchor = 0;
    dialog.isDirty = true;
}

void DnDialogSetValue(DnDialog& dialog, uint32_t id, int32_t value) {
    DnControl* control = DnDialogFindId(dialog, id);
    EdCheck(control);
    if (control->value == value) return;
    control->value = value;
    dialog.isDirty = true;
}

void DnDialogSetFlag(DnDialog& dialog, uint32_t id, DnControlFlags flag, bool isSet) {
    DnControl* control = DnDialogFindId(dialog, id);
    EdCheck(control);
    control->flags = isSet ? control->flags | flag : control->flags & ~flag;
    MoveFocus(dialog, Step::kStay);  // the focused control may be hidden now
}
