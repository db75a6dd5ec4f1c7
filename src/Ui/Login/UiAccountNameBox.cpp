// The box for an account's name: UiAccountNameBoxProc of UiLogin.h.
#include <vector>

#include "Engine/Controls/CtlEdit.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Login/UiLogin.h"

namespace {

class AccountNameBox : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = UiCtlEditFieldProc;
        *query.style |= kCtlEditRefusesBlanks;
    }

private:
    void OnCreate(UserWord) override {
        CtlEditSetMaxCount(Frame(), kUiAccountNameSize);
        FrameSubscribe(Frame(), kFrPosted);
        FrameSubscribe(Frame(), kFrLanguageChanged);
    }

    // Behind the typed name, draws the service that will be appended to it, such as "@korea".
    void OnPaint(const FrPaint& paint) override {
        constexpr GrArgb kColor = 0x60FFFFFF;
        constexpr float kGap = 4;
        if (!paint.Wants(kFrLayerText)) return;
        const std::u16string typed = CtlEditGetText(Frame());
        const std::u16string_view service = UiAccountNameMissingService(typed, m_territory);
        const float x = kGap + FrameMeasureText(Frame(), {.text = typed, .rect = paint.Client()}).x;
        if (!service.empty() && x < paint.width)
            FrameContentAddText(Frame(), {.text = service,
                                          .rect = {x, 0, paint.width, paint.height},
                                          .flags = kFrTextMiddle | kFrTextOneLine,
                                          .color = kColor});
    }

    void OnNotify(const FrNotify& notify, uint32_t&) override {
        if (notify.code == kCtlEditChanged) MarkWrongLetters();
    }
    void OnLanguageChanged(const FrLanguage&) override { FrameContentClear(Frame()); }
    void OnPostedMessage(const FrPosted& posted) override {
        if (GcPosted(posted.id) == GcPosted::kLoginServerKnown) FrameContentClear(Frame());
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case UiAccountNameBoxGet: {
                std::u16string& name = UiAccountNameBoxGet.Answer(result);
                name = CtlEditGetText(Frame());
                name += UiAccountNameMissingService(name, m_territory);
                return true;
            }
            case UiAccountNameBoxSetTerritory:
                m_territory = UiAccountNameBoxSetTerritory.Read(data);
                FrameContentClear(Frame());
                return true;
        }
        return false;
    }

    // Marks only letters that no login accepts. UiLoginDialog.cpp has stricter rules if there is no account portal.
    void MarkWrongLetters() const {
        std::vector<uint32_t> marks;
        for (char16_t letter : CtlEditGetText(Frame())) {
            const bool isWrong = !UiAccountNameAccepts(letter, kUiAccountNameIsPortals);
            marks.push_back(isWrong ? 1 : 0);
        }
        CtlEditSetCharMarks(Frame(), marks);
    }

    UiTerritory m_territory = UiTerritory::kInternational;
};

}  // namespace

UserWord UiAccountNameBoxProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<AccountNameBox>(msg, data, result);
}
