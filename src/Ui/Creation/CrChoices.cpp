// The pages for the chapter, the profession, the sex and the name (CrPages.h).
#include "Engine/Controls/CtlText.h"
#include "Platform/OsLocale.h"
#include "Ui/Characters/UiCardSelect.h"
#include "Ui/Characters/UiChModel.h"
#include "Ui/Characters/UiPortrait.h"
#include "Ui/Controls/UiCharModel.h"
#include "Ui/Controls/UiNameCreator.h"
#include "Ui/Creation/CrPages.h"
#include "Ui/Kit/UiKit.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Login/UiSounds.h"

namespace {

// The first file of each kind of picture.
constexpr uint32_t kChapterPictures = 1080001, kProfessionPictures = 1080011, kSexPictures = 1080021;
constexpr uint32_t kHeadingPicture = 1080031;
constexpr uint32_t kSpareSlots = 2;  // a row with this many more slots than cards doesn't scroll

class CardPage : public CrWindow {
protected:
    static constexpr int32_t kCards = 0;
    virtual void Choose(int32_t card) = 0;

    void OnShow(bool isShown) override {
        if (isShown) CardSelectRestartIntro(Get(kCards));
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kCards || notify.code != kCardChosen) return;
        auto& choice = FrameData<CardChoice>(notify.data);
        const bool isDoubleClick = choice.isDoubleClick;
        Choose(choice.index);
        choice.isHighlighted = true;  // for players who come back to this page
        if (isDoubleClick) CtlNotify(Frame(), kCrChoiceConfirmed);
    }
};

class Chapter : public CardPage {
    void Build() override {
        constexpr int32_t kChapters = kConstLooksSets, kLatest = kChapters - 1;
        const HFrame cards = UiCardSelectCreate(Frame(), kCards,
                                                {.cardWidth = 0.5f,
                                                 .cardHeight = 0.5f,
                                                 .edgeDepth = 0,
                                                 .centreDepth = 0.5f,
                                                 .textDepth = 1,
                                                 .slotCount = kChapters + kSpareSlots});
        for (int32_t card = 0; card < kChapters; ++card)
            UiCardSelectAddPicture(cards, card, kChapterPictures + uint32_t(card),
                                   ConstChapterGetTitle(uint32_t(card) + 1));
        CardSelectSetSelection(cards, kLatest);
        Choose(kLatest);
    }
    void Choose(int32_t card) override { m_context->SetChapter(uint32_t(card) + 1); }
};

class Profession : public CardPage {
    enum Child : int32_t { kDescription = 1, kName };

    void Build() override {
        for (auto [child, name] : {std::pair(kDescription, u"Description"), std::pair(kName, u"Name")})
            FrameHandlerPush(FrameCreate(Frame(), kCtlTextIsCentered | kCtlTextIsMiddle, child, CtlTextProc, 0, name),
                             UiCtlTipProc, 0);
        FrameSetFont(Get(kName), kStyleLabel);
        FrameSetForm(Frame(), u"CharCreate-Profession");
        Deal();
        Describe();
        OnLanguageChanged({TextGetLanguage()});
        FrameSubscribe(Frame(), kFrLanguageChanged);
        Listen(kCrSexChanged, [this] {  // the names of professions have a gender
            Deal();
            Describe();
        });
        Listen(kCrChapterSet, &Profession::Deal);
        Listen(kCrProfessionChanged, [this] {
            Describe();
            Mark();
        });
    }

    // In some scripts, vertical captions are hard to read. The profession's name is then also shown horizontally.
    void OnLanguageChanged(const FrLanguage& now) override {
        using enum OsLanguage;
        const auto language = OsLanguage(now.language);
        FrameShow(Get(kName), language == kKorean || language == kTraditionalChinese ||
                                  language == kSimplifiedChinese || language == kJapanese);
    }

    void Deal() {
        DestroyChild(kCards);
        const uint32_t slots = m_context->GetChapter() == 1 ? 8 : 10;  // kSpareSlots more than there are professions
        const HFrame cards = UiCardSelectCreate(Frame(), kCards,
                                                {.cardWidth = 0.333f,
                                                 .cardHeight = 1.3f,
                                                 .edgeDepth = 0,
                                                 .centreDepth = 0.989f,
                                                 .textDepth = 1,
                                                 .slotCount = slots});
        constexpr GrRect kUsedPart = {0, 0, 230.0f / 256, 449.0f / 512};  // of each picture
        m_professions.clear();
        for (uint32_t profession = 1; profession < kConstProfessions; ++profession) {
            if (!m_context->IsProfessionAvailable(profession)) continue;
            CardSelectAddCard(cards, {UiCardLoadMaterial(kProfessionPictures + profession - 1), kUsedPart});
            CardSelectSetCardText(cards, {.index = int32_t(m_professions.size()),
                                          .text = TextEncodeId(ConstCharGetProfessionCardText(profession)),
                                          .isVertical = true});
            m_professions.push_back(profession);
        }
        Mark();
    }
    // Marks the card that the player wants. The server may not have confirmed it yet.
    void Mark() const {
        auto wanted = std::ranges::find(m_professions, m_context->GetChosenProfession());
        if (wanted == m_professions.end()) wanted = m_professions.begin();
        CardSelectSetSelection(Get(kCards), int32_t(wanted - m_professions.begin()));
    }

    void Describe() const {
        constexpr TextId kDescriptions[] = {425, 428, 429, 430, 431, 432, 426, 427, 31546, 31547};
        const uint32_t profession = m_context->GetProfession();
        const CodedString name = TextEncodeId(ConstCharGetProfessionName(profession));
        CtlTextSetText(Get(kName), name);
        CtlTextSetText(Get(kDescription), TextEncodeFormat(kDescriptions[profession - 1], {{kCoded1, name}}));
    }

    void Choose(int32_t card) override { m_context->RequestProfession(m_professions[size_t(card)]); }

    std::vector<uint32_t> m_professions;  // by card
};

class Sex : public CardPage {
    struct Side {
        UiChModel model;
        Owned<HGrModel> background;
        std::optional<UiPortrait> portrait;
    };

    void Build() override {
        constexpr TextId kCaptions[] = {421, 420};
        UiCharModelLightsAcquire();
        const HFrame cards = UiCardSelectCreate(Frame(), kCards,
                                                {.cardWidth = 0.4f,
                                                 .cardHeight = 0.8f,
                                                 .edgeDepth = -0.2f,
                                                 .centreDepth = 0,
                                                 .textDepth = 1,
                                                 .slotCount = 2 + kSpareSlots});
        for (int32_t sex = 0; sex < 2; ++sex) {
            const uint32_t file = kSexPictures + uint32_t(sex);
            UiCardSelectAddPicture(cards, sex, file, kCaptions[sex]);
            m_sides[sex].background = UiPortrait::MakeBackground(file);
            m_sides[sex].portrait = UiPortrait::Create({256, 512});
        }
        CardSelectSetSelection(cards, int32_t(m_context->GetSex()));
        Dress();
        FrameSubscribe(Frame(), kFrPreDraw);
        Listen(kCrChapterSet, &Sex::Dress);
        Listen(kCrProfessionChanged, &Sex::Dress);
    }
    void OnDestroy() override { UiCharModelLightsRelease(); }

    void Dress() {
        for (uint32_t sex = 0; sex < 2; ++sex) {
            UiChModel& model = m_sides[sex].model;
            model.SetAppearance(m_context->GetAppearanceWordOfSex(sex));
            const uint32_t chapter = m_context->GetCampaign() + 1;               // the first while none is chosen
            model.DressDefault(chapter, m_context->GetSlotColour(kCrHeadSlot));  // the headgear's dye for all clothes
            model.Restart();
        }
    }

    void OnPreDraw(float seconds) override {
        // From the head. The camera is far away, and sees only a small angle.
        constexpr Vec3 kEye = {0, 67.06707f, 1.401402f}, kTarget = {0, 0, 0.700701f};
        constexpr float kAngle = 0.3126f;
        if (!FrameIsShown(Frame())) return;
        for (int32_t sex = 0; sex < 2; ++sex) {
            Side& side = m_sides[sex];
            if (!side.portrait) continue;
            side.model.Update(seconds);
            const auto point = side.model.GetLinkPoint(kCpsLinkHead);
            if (!point) continue;
            UiCharModelSetLightZone(side.model.DrawnModels());
            side.portrait->Draw(side.model.DrawnModels(), side.background,
                                {point->position + kEye, point->position + kTarget, kAngle});
            CardSelectSetCardMaterial(Get(kCards), {sex, side.portrait->Material()});
        }
    }

    void Choose(int32_t card) override { m_context->SetSex(uint32_t(card)); }

    Side m_sides[2];
};

class Name : public UiStacksChildren<CrWindow> {
    enum Child : int32_t { kLabel, kEntry };

    void Build() override {
        constexpr TextId kTextLabel = 359;
        FrameHandlerPush(Frame(), UiPanelProc, 0);
        FrameSetFont(AddLabel(kLabel, u"Label", kTextLabel), kStyleList);
        CtlTextSetColor(Get(kLabel), kUiLabelText);
        FrameCreate(Frame(), kUiStacked, kEntry, UiNameCreatorProc, UserWord(GmNameKind::kCharacter));
    }
    void StackChildren(UiStack& stack) const override {
        stack.Place(Get(kLabel), kUiLeftLine);
        stack.Gap(kMarginsTop, 4);
        stack.Place(Get(kEntry), kUiFullRow);
    }
    void OnFocus(bool hasFocus) override {
        if (hasFocus) FrameSetFocus(Get(kEntry));
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.childId != kEntry || notify.code != kUiNameChanged) return;
        UiPlaySound(kUiSoundLetter);
        m_context->SetNameAccepted(UiNameCreatorIsAcceptable(Get(kEntry)));
    }
    bool OnMessage(uint32_t code, void*, void* result) override {
        if (code == CrNameGet) CrNameGet.Answer(result) = UiNameCreatorGetName(Get(kEntry));
        return true;
    }
};

UserWord HeadingStripProc(const FrameMsg& msg, void* data, void* result) {
    if (const FrPaint* paint = UiPaints(msg, data, kFrLayerFace))
        UiDrawPicture(msg.frame, {-5, paint->height / 2 - 32, 251, paint->height / 2 + 32},
                      {kHeadingPicture, {256, 64}}, kFrLayerFace);
    return FrameDefaultProc(msg, data, result);
}

}  // namespace

HFrame CrWindow::AddHeading(int32_t id, const char16_t* name, TextId text) const {
    const HFrame heading =
        FrameCreate(Frame(), kCtlTextIsMiddle | kCtlTextIsOneLine, id, CtlTextProc, UserWord(TextEncodeId(text)), name);
    FrameSetFont(heading, kStyleLabel);
    CtlTextSetColor(heading, kUiLabelText);
    FrameHandlerPush(heading, HeadingStripProc, 0);
    return heading;
}

UserWord CrChapterProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Chapter>(msg, data, result);
}
UserWord CrProfessionProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Profession>(msg, data, result);
}
UserWord CrSexProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Sex>(msg, data, result); }
UserWord CrNameProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Name>(msg, data, result); }
