#include <algorithm>

#include "Const/ConstChar.h"
#include "Engine/Controls/CtlBtn.h"
#include "Engine/Controls/CtlText.h"
#include "Ui/Characters/UiChSelect.h"
#include "Ui/Characters/UiChSummary.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace {

constexpr float kHeight = 60, kGap = 8;

UiImages s_signs(1040000, {48, 48}, {256, 128}, kConstProfessions - 1);

// A character to choose, with the sign of its profession.
class Card : public UiWindow {
public:
    static void ChooseBase(FrBaseQuery& query) {
        *query.base = UiCtlBtnProc;
        *query.baseParam = 0;
        *query.style |= uint32_t(kCtlBtnIsRadio) | kUiBtnHasFace;
    }

private:
    enum Child : int32_t { kName = 0, kLevel = 1 };
    static constexpr float kSignSide = 48, kTextPlace = 52;

    void OnCreate(UserWord character) override {
        constexpr TextId kTextLevel = 458;
        const auto& info = *reinterpret_cast<const GcCharacterInfo*>(character);
        const auto summary = UiChSummaryRead(info);
        HFrame name = FrameCreate(Frame(), kCtlTextIsOneLine, kName, CtlTextProc);
        FrameSetFont(name, kUiFontButton);
        CtlTextSetBaseText(name, info.name);
        if (!summary) return;
        m_profession = summary->Profession();
        HFrame level = FrameCreate(Frame(), kCtlTextIsOneLine, kLevel, CtlTextProc,
                                   UserWord(TextEncodeFormat(kTextLevel, {{1, summary->level}})));
        FrameSetFont(level, kUiFontSmall);
        CtlTextSetColor(level, kUiQuietText);
    }

    void OnPaint(const FrBuildContent& build) override {
        constexpr uint32_t kLayer = 2;  // above the face
        if (!build.Wants(kLayer) || !m_profession || m_profession >= kConstProfessions) return;
        const float low = (build.height - kSignSide) / 2;
        s_signs.Draw(Frame(), {-4, low, kSignSide - 4, low + kSignSide}, m_profession - 1, kLayer);
    }

    void OnArrange(const FrArrange& arrange) override {
        const float half = arrange.height / 2;
        const bool isAlone = !FrameGetChild(Frame(), kLevel);
        for (Child child : {kName, kLevel}) {
            const HFrame text = FrameGetChild(Frame(), child);
            if (!text) continue;
            const float height = FrameGetFontHeight(text);
            const float low = isAlone ? half - height / 2 : child == kName ? half - 1 : half - 1 - height;
            FrameSetRect(text, {kTextPlace, low}, {arrange.width - kTextPlace, height});
        }
    }

    uint32_t m_profession = 0;
};

UserWord CardProc(const FrameMsg& msg, void* data, void* result) {
    UiKeepImages(msg.code, s_signs);
    return UiWindowProc<Card>(msg, data, result);
}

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

    void Add(const GcCharacterInfo& character) {
        FrameCreate(Frame(), 0, int32_t(m_names.size()), CardProc, UserWord(&character));
        m_names.emplace_back(character.name.text);
        FrameInvalidateLayout(Frame());
    }

    std::vector<std::u16string> m_names;
};

}  // namespace

UserWord UiChSelectorProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<ChSelector>(msg, data, result);
}
