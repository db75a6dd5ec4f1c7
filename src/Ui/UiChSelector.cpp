#include <algorithm>

#include "Engine/Controls/CtlBtn.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/UiChSelect.h"
#include "Ui/UiWindow.h"

namespace {

constexpr float kHeight = 44, kGap = 8;

class ChSelector : public UiWindow {
    void OnMeasure(const FrMeasure& measure) override {
        *measure.wanted = {measure.width, std::max(0.0f, float(m_names.size()) * (kHeight + kGap) - kGap)};
    }

    void OnArrange(const FrArrange& arrange) override {
        float top = arrange.height;
        for (size_t i = 0; i < m_names.size(); ++i, top -= kHeight + kGap)
            FrameSetRect(FrameGetChild(Frame(), int32_t(i)), {0, top - kHeight}, {arrange.width, kHeight});
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code == kCtlBtnChecked)
            CtlNotify(Frame(), kUiChSelectorChosen, UserWord(m_names[size_t(notify.childId)].c_str()));
    }

    bool OnMessage(uint32_t code, void* data, void*) override {
        switch (code) {
            case UiChSelectorClear:
                FrameDestroyChildren(Frame());
                m_names.clear();
                return true;
            case UiChSelectorAdd: Add(UiChSelectorAdd.Read(data)); return true;
            case UiChSelectorSelect:
                for (size_t i = 0; i < m_names.size(); ++i)
                    CtlBtnSetChecked(FrameGetChild(Frame(), int32_t(i)), m_names[i] == UiChSelectorSelect.Read(data));
                return true;
        }
        return false;
    }

    void Add(const char16_t* name) {
        HFrame card = FrameCreate(Frame(), kCtlBtnIsRadio | kUiBtnHasFace, int32_t(m_names.size()), UiCtlBtnProc);
        m_names.push_back(name);
        CtlBtnSetBaseText(card, name);
        FrameInvalidateLayout(Frame());
    }

    std::vector<std::u16string> m_names;
};

}  // namespace

UserWord UiChSelectorProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ChSelector>(msg, data, result);
}
