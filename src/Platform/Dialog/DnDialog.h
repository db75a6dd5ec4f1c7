// Dialogs: windows of the program's own that hold a list of controls. They serve the crash report, the start-up, the
// downloads and the installation, when there is no other interface yet.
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
    kStripes,  // of both colours, two pixels each
    kShade,    // darkens what is below it
    kPicture,
    kShine,  // a light that passes over what is below it; value: how far it is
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
    kDnDefault = 0x004,      // Enter means this one while the focus is on none that can be activated
    kDnHoverable = 0x008,    // takes the focus when the pointer rests on it
    kDnTabStop = 0x010,
    kDnIsDefault = 0x020,  // these the dialog sets by itself
    kDnIsPressed = 0x040,
    kDnIsFocused = 0x080,
    kDnIsHovered = 0x100,
    kDnHidden = 0x200,
    kDnReadOnly = 0x400,   // an edit box that only shows its text
    kDnManyLines = 0x800,  // an edit box that wraps its text and takes Enter
    kDnWebLink = 0x1000,   // a link to a page: it lights up under the pointer, and the focus shows as dots
};

using DnPicture = void (*)(const DnPainter& painter, const OsRect& place);

struct DnListRow {
    std::string text;
    int32_t level;  // how far it is indented
    bool hasMore;   // below it, shown or not
    bool isOpen;
};

struct DnControl {
    DnKind kind;
    OsRect place;
    uint32_t id = 0;
    std::string text = {};
    uint32_t textFlags = 0;   // OsTextFlags, DnTextFlags
    uint32_t flags = 0;       // beside those that its kind has anyway
    uint32_t color = 0;       // 0: the usual one of its kind
    uint32_t otherColor = 0;  // of the text on a button or a bar; of a link that is lit
    int32_t value = 0;
    DnPicture picture = nullptr;
    size_t limit = 0;                  // of an edit box, in characters; 0: none
    std::vector<DnListRow> rows = {};  // of a list; value: the selected one
    size_t caret = 0, anchor = 0;      // of an edit box: the selection lies between them
    int32_t scroll = 0;                // lines or rows above the first one shown
    char16_t firstHalf = 0;            // of a character that is being typed
};

class DnDialog : public OsWindowOwner {
public:
    virtual ~DnDialog() { OsWindowDestroyOwner(*this); }

    virtual void Command(uint32_t id) { (void)id; }
    virtual void Toggle(uint32_t id, int32_t row) { (void)id, (void)row; }  // a list's row opens or closes

    void Idle() override;
    void Input(const OsInputRecord& record) override;
    void Draw(const HostSurface& surface) override;

    std::vector<DnControl> controls;  // the last one lies on top
    bool isDirty = true;
    uint32_t fonts[kDnFontCount];
};

bool DnDialogCreate(DnDialog& dialog, const char* title, int32_t width, int32_t height, bool isClosable);
void DnDialogAdd(DnDialog& dialog, std::initializer_list<DnControl> controls);
void DnDialogClear(DnDialog& dialog);
void DnDialogFocus(DnDialog& dialog, uint32_t id);

int32_t DnTextHeight(const DnDialog& dialog, std::string_view text, uint32_t textFlags, int32_t width);  // when wrapped

DnControl* DnDialogFindId(DnDialog& dialog, uint32_t id);                       // null: none
DnControl* DnDialogFindFlags(DnDialog& dialog, uint32_t mask, uint32_t value);  // null: none
void DnDialogSetText(DnDialog& dialog, uint32_t id, std::string_view text);
void DnDialogSetValue(DnDialog& dialog, uint32_t id, int32_t value);
void DnDialogSetFlag(DnDialog& dialog, uint32_t id, DnControlFlags flag, bool isSet);
