// Hints, and notices about what was unlocked. They stay for as long as it takes to read them.
#include "Client/Char/ChCli.h"
#include "Client/Char/ChCliDialog.h"
#include "Client/Char/ChCliSkills.h"
#include "Client/ChatLine.h"
#include "Const/ConstMission.h"
#include "Engine/Archive/File.h"
#include "Engine/Controls/CtlImg.h"
#include "Engine/Controls/CtlTextMl.h"
#include "Engine/Frame/FrModel.h"
#include "Ui/Controls/GmDoll.h"
#include "Ui/Controls/Skill/GmCtlSkImage.h"
#include "Ui/Controls/Skill/GmSk.h"
#include "Ui/Controls/UiIcon.h"
#include "Ui/Game/Common/GmMessageInQueue.h"
#include "Ui/Game/Common/GmRecent.h"
#include "Ui/Game/Hud/GmHud.h"
#include "Ui/Game/Hud/GmHudPlace.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "View/Composite/Cps.h"

namespace {

// A picture beside a text.
class TimedNotice : public GmMessageInQueue<UiStackWindow> {
protected:
    static constexpr int32_t kPicture = 0, kText = 1;
    explicit TimedNotice(float leastSeconds) : m_leastSeconds(leastSeconds) {}

    HFrame AddText(int32_t id, uint32_t font, uint32_t style = 0) const {
        const HFrame text = FrameCreate(Frame(), kUiStacked | style, id, CtlTextMlProc);
        FrameSetFont(text, font);
        FrameIgnoreMouse(text);
        return text;
    }
    HFrame AddPicture(FrameProc proc, uint32_t style = 0, UserWord param = 0) const {
        const HFrame picture = FrameCreate(Frame(), kFrArrangedByParent | style, kPicture, proc, param);
        FrameIgnoreMouse(picture);
        return picture;
    }
    void AddImage(HGrTexture texture, Vec2 size, uint32_t style) const {
        const Owned<HGrMaterial> material = UiMakeMaterial(texture, kFrStageFades);
        CtlImgSetImage(AddPicture(CtlImgProc, style), {material, size});
    }
    virtual void OnAppear() = 0;

private:
    void OnCreated() override { FrameSetAlpha(Frame(), 0); }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId == kText && notify.code == kCtlTextMlArrived)
            ShowWhenTurnComes(std::max(m_leastSeconds, GmTextDisplaySeconds(CtlTextMlGetTextAfterMark(notify.child))));
    }
    float Begin(float readingSeconds) override {
        FrameActivate(Frame());
        OnAppear();
        return readingSeconds + 1;  // the notice takes a second to fade in
    }

    const float m_leastSeconds;
};

class UnlockBlurb : public TimedNotice {
public:
    UnlockBlurb() : TimedNotice(kShortestSeconds) {}
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = UiCtlTipProc;
        *query.style |= kFrTopLevel;
        *query.baseFlags |= kUiTipHasClose;
    }

private:
    static constexpr int32_t kHeader = 2, kName = 3;
    static constexpr float kShortestSeconds = 6;
    static constexpr Vec2 kItemPicture = {52, 64}, kOtherPicture = {64, 64};
    static constexpr struct {  // by GmUnlock::Kind
        TextId header, chatLine;
    } kTexts[] = {{55785, 55786}, {1154, 1157}, {1155, 1158}, {1156, 1159}};

    void OnCreate(UserWord param) override {
        GmUnlock unlock = *reinterpret_cast<const GmUnlock*>(param);
        m_kind = unlock.kind;
        AddPictureAndTexts(unlock);
        m_name = unlock.name;
        CtlTextMlSetText(AddText(kHeader, kStyleTitle), TextEncodeId(kTexts[m_kind].header));
        CtlTextMlSetText(AddText(kName, kStyleLabel), unlock.name);
        if (unlock.description && *unlock.description)
            CtlTextMlSetText(AddText(kText, kStyleText), unlock.description);
        else
            ShowWhenTurnComes(kShortestSeconds);
    }
    // Adds the picture, and fills in the texts of `unlock`.
    void AddPictureAndTexts(GmUnlock& unlock) {
        auto fillTexts = [&](const auto& record) {
            unlock.name = TextEncodeId(record.name);
            if (record.description != kTextNone) unlock.description = TextEncodeId(record.description);
        };
        switch (m_kind) {
            case GmUnlock::kHero:
                fillTexts(ConstHeroGet(unlock.id));
                AddDoll(unlock);
                break;
            case GmUnlock::kItem:
                if (unlock.file) AddImage(Owned(CpsLoadUiTexture(unlock.file)), kItemPicture, kCtlImgCovers);
                break;
            case GmUnlock::kMap:
                fillTexts(ConstMissionGet(unlock.id));
                AddPicture(UiMissionImageProc, kUiMissionImageHasNoCaption, unlock.id);
                break;
            case GmUnlock::kSkill:
                unlock.name = GmSkGetName(unlock.id);
                unlock.description = GmSkGetDescriptionText(unlock.id);
                SkImageMsgSetSkill(AddPicture(GmCtlSkImageProc), unlock.id);
        }
    }
    void AddDoll(const GmUnlock& hero) const {
        const HFrame doll = AddPicture(GmDollProc, kGmDollHasGlow | kGmDollHasUsualHeight | kGmDollIsOverGlow);
        FrameHandlerPush(doll, UiCtlImageBorderProc, kUiBorderLiesAbove);
        GmDollSetComposite(doll, CpsCreate(hero.file, hero.geometryFile).composite);
        GmDollSetAlpha(doll, 0);
        GmDollSetGlow(doll, {0xFFFFFFFF});
        GmDollSetPreset(doll, {.preset = kGmDollPortrait, .isAtOnce = true});
        FrameSubscribe(Frame(), kFrTick);
    }
    // The doll's model doesn't fade with its frame.
    void OnTick(const FrUpdate&) override { GmDollSetAlpha(Get(kPicture), FrameGetAlpha(Frame())); }
    void OnAppear() override {
        CommCliShowCodedText(kChatSystem, TextEncodeFormat(kTexts[m_kind].chatLine, {{kCoded1, m_name.c_str()}}));
    }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        if (mouse.isDoubleClick) FrameDestroy(Frame());
    }
    void StackChildren(UiStack& stack) const override {
        const Vec2 picture = m_kind == GmUnlock::kItem ? kItemPicture : kOtherPicture;
        stack.PlaceBeside(Get(kPicture), UiFixed(picture.x, picture.y), 10, [&](UiStack& beside) {
            beside.Place(Get(kHeader), kUiLeftLine);
            beside.Gap(kMarginsTop, 2);
            beside.Place(Get(kName), kUiLeftLine);
            if (Get(kText)) beside.Gap(kMarginsTop, LineHeight() / 2);
            beside.Place(Get(kText), kUiLeftLine, {kMarginsMinWidth, 200});
        });
    }

    GmUnlock::Kind m_kind = GmUnlock::kItem;
    std::u16string m_name;
};

class Hint : public TimedNotice {
public:
    Hint() : TimedNotice(0) {}
    static void ChooseBaseAndStyle(FrBaseQuery& query) {
        *query.base = UiCtlHintProc;
        *query.style |= kFrTopLevel;
        *query.baseFlags |= kUiHintHasClose;
    }

private:
    void OnCreate(UserWord param) override {
        constexpr uint32_t kSlots = 8;
        const auto& hint = *reinterpret_cast<const ChCliHint*>(param);
        if (hint.ms) ShowWhenTurnComes(float(hint.ms) / 1000);
        m_kind = hint.kind;
        if (hint.kind >= kGmHintFirstSkillSlot && hint.kind < kGmHintFirstSkillSlot + kSlots) {
            const AgentId own = ChCliGetOwnAgentId();
            const uint32_t skill = own ? ChCliGetSkillBarSkill(own, hint.kind - kGmHintFirstSkillSlot).skill : 0;
            if (skill) SkImageMsgSetSkill(AddPicture(GmCtlSkImageProc), skill);
        } else if (hint.pictureFile) {
            m_pictureSize = 96;
            AddImage(Owned(GrTextureLoad(FileIdToName(hint.pictureFile))), {m_pictureSize, m_pictureSize}, kCtlImgFits);
        }
        if (hint.text && *hint.text)
            CtlTextMlSetText(AddText(kText, kStyleList), hint.text);
        else if (!hint.ms)
            ShowWhenTurnComes(GmTextDisplaySeconds({}));  // without a time, the hint would block its queue for ever
    }
    void OnAppear() override { FrameBroadcast(kGmHintAppeared, m_kind); }
    void OnLayout(const FrPlaced&) override {
        if (Assign(m_isLeft, GmQuarter::OnScreen(Frame()).isLeft)) FrameInvalidateLayout(Frame());
    }
    void StackChildren(UiStack& stack) const override {
        const uint32_t side = m_isLeft ? kMarginsLeft : kMarginsRight;
        const float picture = Get(kPicture) ? m_pictureSize : 0, gap = picture > 0 ? 8 : 0;
        stack.Place(Get(kPicture), kMarginsTop | side, UiFixed(picture, picture));
        stack.Gap(side, picture + gap);
        const FrRect text = stack.Place(Get(kText), kUiLeftLine);
        // The picture and the text are side by side, so their heights don't add up.
        stack.neededSize = {picture + gap + text.Width(), std::max(picture, text.Height())};
    }

    uint32_t m_kind = 0;
    float m_pictureSize = 64;
    bool m_isLeft = true;
};

}  // namespace

UserWord GmUnlockBlurbProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<UnlockBlurb>(msg, data, result);
}
UserWord GmHintProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Hint>(msg, data, result); }
