#include "Download/Alert.h"

#include "Const/ConstTxtEmb.h"
#include "Engine/Graphics/GrDevice.h"
#include "Platform/Dialog/DnDialog.h"
#include "Platform/ExeIo.h"
#include "Platform/OsUrl.h"

namespace {

class AlertDialog final : public DnDialog {
public:
    AlertDialog(const char* message, const char* question, uint32_t page) : m_page(page) {
        if (!DnDialogCreate(*this, ConstTxtEmbGet(kTxtAlertTitle), 600, 200)) return;
        struct Rows {
            int32_t top, bottom;
        };
        auto text = [](const char* words, Rows rows) -> DnControl {
            return {.kind = DnKind::kText,
                    .place = {16, rows.top, 584, rows.bottom},
                    .text = words,
                    .textFlags = kTextWrap};
        };
        auto button = [](int32_t left, uint32_t id, uint32_t words) -> DnControl {
            return {.kind = DnKind::kButton,
                    .place = {left, 167, left + 76, 190},
                    .id = id,
                    .text = ConstTxtEmbGet(words),
                    .flags = kDnHoverable | (id == kYes ? uint32_t(kDnDefault) : 0),
                    .color = kDnPaper};
        };
        auto link = [page](Rows rows) -> DnControl {
            return {.kind = DnKind::kLink,
                    .place = {16, rows.top, 584, rows.bottom},
                    .id = kLink,
                    .text = OsUrlBuild(page),
                    .flags = kDnWebLink,
                    .color = kDnLinkColor,
                    .otherColor = kDnLitLinkColor};
        };
        if (question)
            DnDialogAdd(*this,
                        {text(message, {.top = 16, .bottom = 96}), text(question, {.top = 128, .bottom = 144}),
                         button(220, kYes, kTxtYes), button(304, kNo, kTxtNo), link({.top = 96, .bottom = 128})});
        else
            DnDialogAdd(*this, {text(message, {.top = 16, .bottom = 128}), button(262, kYes, kTxtAlertOk),
                                link({.top = 128, .bottom = 144})});
    }

    void Command(uint32_t id) override {
        if (id == kLink) {
            // Keeps the game's window from covering the browser.
            if (GrDeviceExists()) HostWindowMinimize(GrDeviceGetWindow(nullptr));
            OsUrlOpenPage(m_page);
            return;
        }
        isYes = id == kYes;
        OsWindowClose(*this);
    }

    bool isYes = false;

private:
    enum Id : uint32_t { kLink = 1, kYes, kNo };
    const uint32_t m_page;
};

}  // namespace

void AlertShow(const char* message, uint32_t page) {
    AlertDialog dialog(message, nullptr, page);
    if (dialog.window)
        OsWindowRunUntilClosed(dialog);
    else
        ExePrintAndSetExitCode(std::string(message) + '\n' + OsUrlBuild(page));
}

bool AlertAsk(const char* message, const char* question, uint32_t page) {
    AlertDialog dialog(message, question, page);
    OsWindowRunUntilClosed(dialog);  // without a window, this returns at once, and the answer is no
    return dialog.isYes;
}
