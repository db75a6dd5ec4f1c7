#include "Download/Alert.h"

#include "Const/ConstTxtEmb.h"
#include "Engine/Graphics/GrDevice.h"
#include "Platform/Dialog/DnDialog.h"
#include "Platform/OsUrl.h"

namespace {

class AlertDialog final : public DnDialog {
public:
    AlertDialog(const char* message, const char* question, uint32_t page) : m_page(page) {
        constexpr int32_t kWidth = 600, kHeight = 200, kLeft = 24, kRight = kWidth - kLeft;
        if (!DnDialogCreate(*this, ConstTxtEmbGet(kTxtAlertTitle), kWidth, kHeight, true)) return;
        int32_t top = 20, height = DnTextHeight(*this, message, kTextWrap, kRight - kLeft);
        DnDialogAdd(*this, {{.kind = DnKind::kText,
                             .place = {kLeft, top, kRight, top + height},
                             .text = message,
                             .textFlags = kTextWrap}});
        top += height + 8;
        DnControl link{.kind = DnKind::kLink,
                       .place = {kLeft, top, kRight, top + 18},
                       .id = kLink,
                       .text = OsUrlBuild(page),
                       .textFlags = kTextUnderline,
                       .color = kDnAccent};
        auto button = [](int32_t right, uint32_t id, uint32_t text, uint32_t flags) -> DnControl {
            return {.kind = DnKind::kButton,
                    .place = {right - 88, kHeight - 48, right, kHeight - 20},
                    .id = id,
                    .text = ConstTxtEmbGet(text),
                    .flags = flags};
        };
        if (question)
            DnDialogAdd(*this, {link,
                                {.kind = DnKind::kText,
                                 .place = {kLeft, kHeight - 48, kRight - 192, kHeight - 20},
                                 .text = question,
                                 .textFlags = uint32_t(kTextMiddle) | kTextBold},
                                button(kRight - 96, kYes, kTxtYes, kDnDefault),
                                button(kRight, kNo, kTxtNo, 0)});
        else
            DnDialogAdd(*this, {link, button(kRight, kYes, kTxtAlertOk, kDnDefault)});
        DnDialogFocus(*this, kYes);
    }

    void Command(uint32_t id) override {
        if (id == kLink) {
            if (GrDeviceExists()) HostWindowMinimize(GrDeviceGetWindow(nullptr));  // the browser may open behind it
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
    OsWindowRun(dialog);
}

bool AlertAsk(const char* message, const char* question, uint32_t page) {
    AlertDialog dialog(message, question, page);
    OsWindowRun(dialog);
    return dialog.isYes;
}
