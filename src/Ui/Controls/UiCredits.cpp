#include "Ui/Controls/UiCredits.h"

#include "Const/ConstChar.h"
#include "Const/ConstCredit.h"
#include "Engine/Controls/CtlDropList.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlText.h"
#include "Engine/Controls/CtlView.h"
#include "Engine/Graphics/GrFont.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiStack.h"

namespace {

class Category : public UiStackWindow {
    enum Part : uint32_t { kHeading, kTitle, kSingleNames, kPairedNames };

    void OnCreate(UserWord param) override {
        m_credit = *reinterpret_cast<const ConstCredit*>(param);
        FrameIgnoreMouse(Frame());
        for (Part part : {kHeading, kTitle})
            if (Has(part))
                CtlTextSetText(Add(part, part == kHeading ? kStyleTitle : kStyleLabel),
                               TextEncodeId(m_credit.texts[part]));
        FrameSubscribe(Frame(), kFrLanguageChanged);
        OnLanguageChanged({});
    }
    bool Has(Part part) const { return m_credit.texts[part] != kTextNone; }
    HFrame Add(Part part, TxtStyle font) {
        const HFrame text =
            FrameCreate(Frame(), kFrArrangedByParent | kFrSizesParent | kCtlTextIsOneLine, m_nextId++, CtlTextProc);
        FrameSetFont(text, font);
        CtlTextSetGlyphFlags(text, kGrTextGlow);
        return m_lines[part].emplace_back(text);
    }

    void OnLanguageChanged(const FrLanguage&) override {
        for (Part part : {kSingleNames, kPairedNames})
            if (Has(part)) FrameRequestText(Frame(), TextEncodeId(m_credit.texts[part]), part);
    }
    void OnTextReady(const FrTextReady& ready) override {
        const auto part = Part(ready.item);
        for (HFrame name : std::exchange(m_lines[part], {})) FrameDestroy(name);
        for (std::u16string_view rest = ready.text; !rest.empty();) {
            const std::u16string name(rest.substr(0, rest.find(u';')));
            rest.remove_prefix(std::min(name.size() + 1, rest.size()));
            CtlTextSetBaseText(Add(part, kStyleText), name.c_str());
        }
        Rearrange();
    }

    void StackChildren(UiStack& stack) const override {
        constexpr float kAbove[] = {64, 32, 4, 4}, kBelow[] = {16, 8, 4, 4};
        const auto& pairs = m_lines[kPairedNames];
        const bool isLone = pairs.size() == 1 && !Has(kSingleNames);
        const uint32_t lastCentered = isLone ? kPairedNames : kSingleNames;
        for (uint32_t part = kHeading; part <= lastCentered; ++part)
            for (HFrame line : m_lines[part]) {
                stack.Gap(kMarginsTop, kAbove[part]);
                stack.Place(line, kUiCenteredLine);
                stack.Gap(kMarginsTop, kBelow[part]);
            }
        if (isLone) return;
        const float middle = (stack.rect.x0 + stack.rect.x1) / 2;
        for (size_t i = 0; i < pairs.size(); i += 2) {
            stack.Gap(kMarginsTop, 4);
            UiStack left = stack, right = stack;
            left.rect.x1 = middle - 8;
            right.rect.x0 = middle + 8;
            if (i + 1 < pairs.size()) right.Place(pairs[i + 1], kUiLeftLine);
            const FrRect place = left.Place(pairs[i], kMarginsTop | kMarginsRight);
            stack.Gap(kMarginsTop, place.Height() + 4);
        }
    }

    ConstCredit m_credit;
    std::vector<HFrame> m_lines[4];
    int32_t m_nextId = 0;
};

class Credits : public UiWindow {
    enum Child { kList, kChapters };

    void OnCreate(UserWord) override {
        if (!FrameGetStyle(Frame(), kCreditsAreBrowsed)) {
            const HFrame list = FrameCreate(Frame(), kFrArrangedByParent | kFrSizesParent, kList, CtlFrameListProc);
            for (HFrame frame : {Frame(), list}) FrameIgnoreMouse(frame);
            return FrameSubscribe(Frame(), kFrTick);
        }
        const CtlViewChild list = {0, CtlFrameListProc};
        FrameCreate(Frame(), kFrArrangedByParent | kCtlViewHasBarRight, kList, UiViewProc, UserWord(&list));
        const HFrame chapters = FrameCreate(Frame(), kFrArrangedByParent, kChapters, UiCtlDropListProc);
        for (uint32_t chapter = 1; chapter < kConstChapters; ++chapter)
            CtlDropListAddItem(chapters, {TextEncodeId(ConstChapterGetNameText(chapter)), chapter});
    }

    void Show(uint32_t chapter) const {
        if (Get(kChapters)) CtlDropListFindValue(Get(kChapters), chapter);  // selects it, too
        CtlFrameListClear(Get(kList));
        for (uint32_t cursor = 0; const ConstCredit* credit = ConstCreditNext(chapter, cursor);)
            CtlFrameListAddItem(Get(kList), {0, int32_t(cursor), CreditsCategoryProc, UserWord(credit)});
    }
    bool OnMessage(uint32_t code, void* data, void*) override {
        if (code != CreditsShowChapter) return false;
        Show(CreditsShowChapter.Read(data));
        return true;
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kChapters && notify.code == kCtlDropListChosen)
            Show(CtlDropListGetItemValue(notify.child, int32_t(FrameValue(notify.data))));
        if (notify.code == kFrNotifySize) FrameInvalidateLayout(Frame());
    }

    void OnArrange(const FrArrange& arrange) override {
        if (Get(kChapters)) {
            UiStack stack(arrange);
            stack.Place(Get(kChapters), kUiFullRow);
            stack.Place(Get(kList), kMarginsFill);
            return;
        }
        const float height = FrameMeasure(Get(kList), {arrange.width, 0}).y;
        // The credits begin below the screen. OnTick moves them up until they are above it.
        FrameSetRect(Get(kList), {0, -height}, {arrange.width, height});
        m_end = height + arrange.height;
    }
    void OnTick(const FrUpdate& update) override {
        constexpr float kUnitsPerSecond = 16;
        if (!m_end) return;  // the names haven't been arranged yet
        m_offset += update.stepTime * kUnitsPerSecond;
        if (m_offset > *m_end)
            FrameDestroy(Frame());
        else
            FrameSetScrollOffset(Frame(), {0, m_offset});
    }

    float m_offset = 0;
    std::optional<float> m_end;
};

}  // namespace

UserWord CreditsProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Credits>(msg, data, result); }
UserWord CreditsCategoryProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Category>(msg, data, result);
}
