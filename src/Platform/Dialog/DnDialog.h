// Dialogs: windows of the program's own that contain a list of controls. The crash report, the start-up, the downloads
// and the installation use them, as there is no other interface yet.
//
//     DnDialogAdd(dialog, {{.kind = DnKind::kText, .place = {32, 48, 480, 68}, .text = "Ready?"},
//                          {.kind = DnKind::kButton, .place = {400, 300, 480, 328}, .id = 1, .text = "OK"}});
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

#include "Platform/Dialog/DnPaint.h"

enum class DnKind : uint8_t {
    kFill,
    kFrame,
    kStripes,  // stripes in both colours, two units wide
    kShade,    // darkens what is behind it
    kPicture,
    kShine,  // a light that moves across what is behind it; value: how far it has moved
    kText,
    kLink,
    kButton,
    kCheckBox,    // value: 0 or 1
    kBar,         // value: 0 to 4096
    kPercentBar,  // value: 0 to 100
    kEdit,
    kList,
};

enum DnControlFlags : uint32_t {
    kDnActivatable = 0x001,  // sends its id as a command
    kDnDefault = 0x004,      // Enter activates this control unless the focus is on one that can be activated
    kDnHoverable = 0x008,    // gets the focus when the pointer rests on it
    kDnTabStop = 0x010,
    // The dialog itself sets the flags that begin with kDnIs.
    kDnIsDefault = 0x020,  // at the moment, Enter activates this control
    kDnIsPressed = 0x040,
    kDnIsFocused = 0x080,
    kDnIsHovered = 0x100,
    kDnHidden = 0x200,
    kDnReadOnly = 0x400,   // an edit box that only shows its text
    kDnManyLines = 0x800,  // an edit box that wraps its text and takes Enter
    // A link to a web page. It changes colour under the pointer, and dots around it show the focus.
    kDnWebLink = 0x1000,
};

using DnPicture = void (*)(const DnPainter& painter, const OsRect& place);

struct DnListRow {
    std::string text;
    int32_t level;  // how far the row is indented
    bool hasMore;   // contains further rows, shown or not
    bool isOpen;
};

struct DnControl {
    DnKind kind;
    OsRect place;
    uint32_t id = 0;
    std::string text = {};
    uint32_t textFlags = 0;   // OsTextFlags, DnTextFlags
    uint32_t flags = 0;       // added to the flags that every control of this kind has
    uint32_t color = 0;       // 0: the default for this kind of control
    uint32_t otherColor = 0;  // for the text on a button or a bar, a highlighted link, or every second stripe
    int32_t value = 0;
    DnPicture picture = nullptr;
    size_t limit = 0;                  // for edit boxes: the greatest number of characters; 0: no limit
    std::vector<DnListRow> rows = {};  // for lists; `value` is the index of the selected row
    size_t caret = 0, anchor = 0;      // for edit boxes, in bytes: the selection is between them
    int32_t scroll = 0;                // lines or rows above the first one shown
    char16_t firstHalf = 0;            // for edit boxes: the first half of a surrogate pair, until the second arrives
};

class DnDialog : public OsWindowOwner {
public:
    virtual ~DnDialog() { OsWindowDestroyOwner(*this); }

    virtual void Command(uint32_t id) { (void)id; }
    // Called when a row of a list should open or close.
    virtual void ToggleOpen(uint32_t id, int32_t row) { (void)id, (void)row; }

    void Idle() override;
    void Input(const OsInputRecord& record) override;
    void Draw(const HostSurface& surface) override;

    std::vector<DnControl> controls;  // in drawing order: the last one is on top
    bool isDirty = true;
    bool knowsPointer = false;  // a position of the pointer has arrived since it entered the window
    uint32_t fonts[kDnFontCount];
};

bool DnDialogCreate(DnDialog& dialog, const char* title, int32_t width, int32_t height, bool isClosable = true);
void DnDialogAdd(DnDialog& dialog, std::initializer_list<DnControl> controls);
void DnDialogClear(DnDialog& dialog);
void DnDialogFocus(DnDialog& dialog, uint32_t id);

int32_t DnTextHeight(const DnDialog& dialog, std::string_view text, uint32_t textFlags, int32_t width);

DnControl* DnDialogFindId(DnDialog& dialog, uint32_t id);  // null: none
// Finds the first control whose flags in `mask` equal `value`. Returns null if there is none.
DnControl* DnDialogFindFlags(DnDialog& dialog, uint32_t mask, uint32_t value);
void DnDialogSetText(DnDialog& dialog, uint32_t id, std::string_view text);
void DnDialogSetValue(DnDialog& dialog, uint32_t id, int32_t value);
void DnDialogSetFlag(DnDialog& dialog, uint32_t id, DnControlFlags flag, bool isSet);
