// The panel that describes a character: UiChInfoProc of UiChSelect.h.
#include <algorithm>

#include "Const/ConstMission.h"
#include "Engine/Controls/CtlText.h"
#include "Ui/Characters/UiChSelect.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"

namespace {

enum Child : int32_t { kChapter, kLevel, kPlace, kName, kProfessions, kNothing, kKind };
constexpr Child kTexts[] = {kName, kProfessions, kKind, kChapter, kLevel, kPlace, kNothing};  // from the top
constexpr TextId kTextPlace = 455, kTextAdventurer = 456, kTextFighter = 457, kTextLevel = 458, kTextNothing = 460;
constexpr TextId kTextHall = 511, kTextProfessions = 767;
constexpr float kMargin = 15;

CodedString Professions(const UiChSummary& summary) {
    const uint32_t first = summary.Profession(), second = summary.secondProfession;
    if (!first || first >= kConstProfessions) return TextEncodeId(kTextUnknown);
    const CodedString name = TextEncodeId(ConstCharGetProfessionName(first));
    if (!second || second >= kConstProfessions) return name;
    return TextEncodeFormat(kTextProfessions,
                            {{kCoded1, name}, {kCoded2, TextEncodeId(ConstCharGetProfessionName(second))}});
}

// Chapter and Place return null if there is nothing to say.
CodedString Chapter(const UiChSummary& summary) {
    const bool hasChapter = !summary.isForArena && summary.campaign && summary.campaign < kConstChapters;
    return hasChapter ? TextEncodeId(ConstChapterGetNameText(summary.campaign)) : nullptr;
}
CodedString Place(const UiChSummary& summary) {
    if (!summary.IsInHall() && (!summary.map || summary.map >= kConstMaps)) return nullptr;
    const TextId name = summary.IsInHall() ? kTextHall : ConstMissionGet(summary.map).name;
    return TextEncodeFormat(kTextPlace, {{kCoded1, TextEncodeId(name)}});
}

class ChInfo : public UiWindow {
    void OnCreate(UserWord) override {
        FrameIgnoreMouse(Frame());
        for (Child child : kTexts) FrameCreate(Frame(), kFrSizesParent | kFrArrangedByParent, child, CtlTextProc);
        FrameSetFont(Get(kName), kStyleLabel);
        CtlTextSetColor(Get(kProfessions), kUiLabelText);
        for (Child child : {kNothing, kKind, kChapter, kLevel, kPlace}) CtlTextSetColor(Get(child), kUiQuietText);
    }

    void OnPaint(const FrPaint& paint) override {
        constexpr UiPictureFile kPanel = {296984, {128, 128}};
        constexpr uint32_t kLayerPanel = 1;  // just above kFrLayerFace
        constexpr float kRim = 36;           // the upper part of the picture, which lies outside the frame
        if (paint.Wants(kLayerPanel)) UiDrawPicture(Frame(), UiGrow(paint.outer, {0, 0, 0, kRim}), kPanel, kLayerPanel);
    }

    float UsualGap() const { return LineHeight() / 2; }
    // Returns the gap between the texts. It shrinks if there is little room.
    float Gap(Vec2 room) const {
        float height = 0, count = 0;  // of the visible texts
        for (Child child : kTexts) {
            if (!FrameIsVisible(Get(child))) continue;
            height += FrameMeasure(Get(child), {room.x - kMargin, room.y}).y;
            ++count;
        }
        const float gaps = std::max(count - 1, 1.0f);
        return std::clamp((room.y - height) / gaps, 0.0f, UsualGap());
    }

    static constexpr bool kPlaces = true;
    // Returns how much room the texts need. If `places` is true, also places them.
    Vec2 StackTexts(Vec2 room, float gap, bool places) const {
        const float width = room.x - kMargin;
        Vec2 used = {};
        for (Child child : kTexts) {
            if (!FrameIsVisible(Get(child))) continue;
            const Vec2 size = FrameMeasure(Get(child), {width, room.y});
            if (places) FrameSetRect(Get(child), {kMargin, room.y - used.y - size.y}, {width, size.y});
            used = {std::max(used.x, kMargin + size.x), used.y + size.y + gap};
        }
        return used;
    }
    void OnArrange(const FrArrange& arrange) override {
        StackTexts(arrange.ClientSize(), Gap(arrange.ClientSize()), kPlaces);
    }
    void OnMeasure(const FrMeasure& measure) override {
        constexpr Vec2 kLeastSize = {256, 140};
        const Vec2 used = StackTexts(measure.Available(), UsualGap(), !kPlaces);
        *measure.wanted = {std::max(used.x, kLeastSize.x), std::max(used.y, kLeastSize.y)};
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        if (code == UiChInfoShow) Show(UiChInfoShow.Read(data));
        if (code == UiChInfoGetSummary) UiChInfoGetSummary.Answer(result) = m_summary;
        return true;
    }

    void Show(const GcCharacterInfo& character) {
        m_summary = UiChSummaryRead(character);
        const TextId gender = m_summary && m_summary->IsFemale() ? kTextFemale : kTextMale;
        // Appends the gender, because some languages inflect the text by it.
        auto show = [&](Child child, CodedString text) {
            FrameShow(Get(child), text != nullptr);
            if (text) CtlTextSetText(Get(child), TextAppendId(text, gender));
        };
        if (m_summary && m_summary->isIncomplete) m_summary.reset();  // an incomplete one only gives the gender
        for (Child child : kTexts) FrameShow(Get(child), child == kName);
        CtlTextSetBaseText(Get(kName), character.name);
        if (m_summary) {
            show(kProfessions, Professions(*m_summary));
            show(kKind, TextEncodeId(m_summary->isForArena ? kTextFighter : kTextAdventurer));
            show(kChapter, Chapter(*m_summary));
            show(kLevel, TextEncodeFormat(kTextLevel, {{kNum1, m_summary->level}}));
            show(kPlace, Place(*m_summary));
        } else {
            show(kNothing, TextEncodeId(kTextNothing));
        }
        FrameInvalidateLayout(Frame());
    }

    std::optional<UiChSummary> m_summary;
};

}  // namespace

UserWord UiChInfoProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<ChInfo>(msg, data, result); }
