#include "Ui/Characters/UiCardSelect.h"

#include <cmath>
#include <limits>
#include <numbers>

#include "Engine/Graphics/GrDevice.h"
#include "Engine/Graphics/GrFont.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Graphics/GrTrans.h"
#include "Platform/OsLocale.h"
#include "Ui/Characters/UiCardModels.h"
#include "Ui/Kit/UiCamera.h"
#include "Ui/Kit/UiLook.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/Login/UiSounds.h"

namespace {

constexpr float kEyeDistance = 1.3032254f;  // from this distance, a field of view of 75 degrees spans -1 to 1
constexpr float kQuarterTurn = std::numbers::pi_v<float> / 2;

struct Card {
    Owned<HGrModel> face, glow, frame;
    bool isEnabled;
    bool hasAppeared = false, isDrawn = false, isHovered = false;
    MathSmoothDamp intro = {.smoothTime = 0.2f, .current = 0, .target = 1};  // 0: hidden, 1: upright
    MathSmoothDamp size = {.smoothTime = 0.1f, .current = 1, .target = 1};
    float glowShift = 0;

    CtlTextStore caption;
    bool isVertical = false;  // the caption runs along the card's height
    bool isTurned = false;    // it is vertical because it is turned, not because its letters are stacked
    std::vector<Owned<HGrModel>> lines;
};

class CardSelect : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.style |= kFrView; }

private:
    void OnCreate(UserWord shape) override {
        constexpr float kFilled = 0.875f;  // the part of its place that a card fills
        m_shape = *reinterpret_cast<const CardSelectCreate*>(shape);
        m_deck.emplace(m_shape);
        m_half = Vec2{m_shape.cardWidth, m_shape.cardHeight} * (kFilled / 2);
        m_frameModel = UiCardMakeFrame();
        for (uint32_t code : {kFrLanguageChanged, kFrPreDraw}) FrameSubscribe(Frame(), code);
        for (uint32_t key : {kKeyDown, kKeyLeft, kKeyRight, kKeyUp}) FrameKeyRegister(Frame(), key, kFrKeyAnyModifiers);
    }
    void OnDestroy() override {
        Clear();
        m_frameModel.Reset();
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case CardSelectAddCard: Add(CardSelectAddCard.Read(data)); break;
            case CardSelectClear: Clear(); break;
            case CardSelectDisableCard: Enable(CardSelectDisableCard.Read(data), false); break;
            case CardSelectEnableCard: Enable(CardSelectEnableCard.Read(data), true); break;
            case CardSelectGetSelection: CardSelectGetSelection.Answer(result) = m_selected; break;
            case CardSelectIsCardVisible:
                CardSelectIsCardVisible.Answer(result) = m_deck->IsVisible(CardSelectIsCardVisible.Read(data));
                break;
            case CardSelectRestartIntro: RestartIntro(); break;
            case CardSelectSetSelection:
                m_selected = CardSelectSetSelection.Read(data);
                ScrollChoiceIntoView();
                break;
            case CardSelectSetCardMaterial: {
                const auto [index, picture] = CardSelectSetCardMaterial.Read(data);
                GrModelSetMaterial(At(index).face, picture);
                break;
            }
            case CardSelectSetCardText: {
                const auto [index, text, isVertical] = CardSelectSetCardText.Read(data);
                At(index).isVertical = isVertical;
                At(index).caption.Set(Frame(), text, uint32_t(index));
                break;
            }
            default: return false;
        }
        return true;
    }

    int32_t Count() const { return int32_t(m_cards.size()); }
    Card& At(int32_t index) {
        EdCheck(index >= 0 && index < Count());
        return m_cards[size_t(index)];
    }

    void Add(const CardSelectCard& card) {
        m_cards.push_back({UiCardMakeFace(m_half, card.picture, card.texture), UiCardMakeGlow(m_half),
                           Owned(GrModelClone(m_frameModel)), card.isEnabled});
        m_deck->SetCount(uint32_t(Count()));
    }
    // Keeps the selection, because the cards may be about to be added again.
    void Clear() {
        m_cards.clear();
        m_enlarged = -1;
        m_deck->SetCount(0);
    }
    void Enable(int32_t index, bool isEnabled) {
        At(index).isEnabled = isEnabled;
        LayOut(At(index));
        if (!isEnabled && index == m_selected) Step(1);
    }
    void RestartIntro() {
        m_renderedFrames = 0;
        m_introSeconds = 0;
        for (Card& card : m_cards) {
            card.intro.current = card.intro.velocity = 0;
            card.hasAppeared = card.isDrawn = false;
        }
    }

    // Choosing a card, with the mouse or the arrow keys.

    void Choose(int32_t index, bool isDoubleClick = false) {
        UiPlaySound(kUiSoundChoose);
        m_selected = index;
        CardChoice choice = {index, isDoubleClick};
        CtlNotify(Frame(), kCardChosen, UserWord(&choice));
        if (!FrameIsValid(Frame()) || !choice.isHighlighted) return;
        m_enlarged = m_selected;
        ScrollChoiceIntoView();
    }
    void ScrollChoiceIntoView() {
        if (m_selected >= 0) m_deck->ScrollIntoView(m_selected);
    }

    // If no card is selected, the first step leads to the first or the last card.
    void Step(int32_t direction) {
        int32_t index = m_selected >= 0 ? m_selected : direction > 0 ? Count() - 1 : 0;
        for (int32_t tries = 0; tries < Count(); ++tries) {
            index = (index + direction + Count()) % Count();
            if (At(index).isEnabled) return Choose(index);
        }
    }
    void OnKeyDown(const FrameKeyMsg& key) override {
        if (key.code == kKeyRight || key.code == kKeyUp) Step(1);
        if (key.code == kKeyLeft || key.code == kKeyDown) Step(-1);
    }

    bool IsUnder(const Card& card, Vec2 pointer) const {
        constexpr float kSpread = 0.01f;  // widens the ray with the distance
        const float halfWidth = m_deck->HalfViewWidth();
        const Vec3 ray = MathVec3Normalize({pointer.x * halfWidth, pointer.y * halfWidth / Aspect(), kEyeDistance});
        float depth = std::numeric_limits<float>::infinity();
        return card.isDrawn && GrModelIntersectRay(card.face, {0, 0, -kEyeDistance}, ray, kSpread, depth);
    }
    void OnMouseMove(const FrameMouseMsg& mouse) override { m_pointer = {mouse.x, mouse.y}; }
    void OnMouseDown(const FrameMouseMsg& mouse) override {
        for (int32_t i = 0; i < Count(); ++i) {
            if (!IsUnder(At(i), {mouse.x, mouse.y})) continue;
            if (At(i).isEnabled) return Choose(i, mouse.isDoubleClick);
            return FrameNotifyParent(Frame(), kCardRefused, FrameDataFromValue(UserWord(i)));
        }
    }

    // The cards' captions. They are scaled so that those in the middle of the arc are as sharp as other texts.

    float Aspect() const { return m_size.y > 0 ? m_size.x / m_size.y : 1; }
    float UnitsPerPixel() const {
        const float seen = 2 * m_deck->HalfViewWidth() * (kEyeDistance + m_shape.centreDepth) / kEyeDistance;
        return seen / m_size.x * m_shape.textDepth;
    }

    void OnArrange(const FrArrange& arrange) override {
        m_size = arrange.ClientSize();
        m_deck->SetViewAspect(Aspect());
        for (Card& card : m_cards) LayOut(card);
    }
    void OnTextReady(const FrTextReady& ready) override {
        if (ready.item < m_cards.size() && m_cards[ready.item].caption.OnReady(ready)) LayOut(m_cards[ready.item]);
    }
    void OnLanguageChanged(const FrLanguage&) override {
        for (uint32_t i = 0; i < m_cards.size(); ++i) m_cards[i].caption.DecodeAgain(Frame(), i);
    }

    void LayOut(Card& card) const {
        constexpr float kUsable = 0.9375f;  // the part of the card that the caption may fill
        card.lines.clear();
        if (m_size.x <= 0 || !card.caption.IsReady()) return;
        const bool isStacked = card.isVertical && TextGetLanguage() == uint32_t(OsLanguage::kSimplifiedChinese);
        card.isTurned = card.isVertical && !isStacked;
        std::u16string text;
        for (char16_t letter : card.caption.Shown()) {
            if (isStacked && !text.empty()) text += u'\n';
            text += letter;
        }
        Vec2 half = m_half * (kUsable / UnitsPerPixel());
        if (card.isTurned) std::swap(half.x, half.y);
        const uint32_t flags = kFrTextBottom | (card.isTurned ? 0 : uint32_t(kFrTextCenter));
        Array<HGrModel> models;
        FrameLayoutText(Frame(),
                        {.text = text,
                         .rect = {-half.x, -half.y, half.x, half.y},
                         .flags = flags,
                         .glyphFlags = kGrTextGlow,
                         .color = card.isEnabled ? kUiCaption : kUiCaptionDisabled},
                        {}, &models);
        for (HGrModel line : models) card.lines.emplace_back(line);
    }

    // Moving and drawing the cards.

    void OnPreDraw(float seconds) override {
        // The intro's clock starts after this many rendered frames, because the first ones are slow.
        constexpr uint32_t kSlowFrames = 2;
        if (!FrameIsShown(Frame())) return;
        if (m_renderedFrames++ >= kSlowFrames) m_introSeconds += seconds;
        const bool isPointed = FrameIsMouseOver(Frame());
        m_deck->AdvanceScroll(seconds, isPointed ? m_pointer.x : 0);
        for (int32_t i = 0; IsAlive() && i < Count(); ++i) {
            Card& card = At(i);
            FlyIn(card, i, seconds);
            card.isDrawn = m_deck->IsVisible(i) && card.intro.current > 0;
            if (!card.isDrawn) continue;
            card.size.target = i == m_enlarged ? 1.2f : card.isHovered ? 1.1f : 1;
            MathSmoothDampUpdate(card.size, seconds);
            card.glowShift = std::fmod(card.glowShift + seconds / 2, 1.0f);
            Place(card, m_deck->PlaceAt(m_deck->ArcFraction(i)));
            // The selected card always counts as hovered.
            const bool isHovered = (isPointed && IsUnder(card, m_pointer)) || i == m_selected;
            if (!Assign(card.isHovered, isHovered)) continue;
            if (i != m_selected) UiPlaySound(kUiSoundHover);
            CardHover hover = {i, card.isHovered};
            FrameNotifyParent(Frame(), kCardHovered, &hover);
        }
    }

    // The cards appear one after another, within half a second.
    void FlyIn(Card& card, int32_t index, float seconds) const {
        const float start = Count() > 1 ? 0.5f * float(index) / float(Count() - 1) : 0;
        if (m_introSeconds <= start) return;
        if (!std::exchange(card.hasAppeared, true)) UiPlaySound(kUiSoundCard);
        MathSmoothDampUpdate(card.intro, seconds);
    }

    void Place(const Card& card, const UiCardDeck::Place& place) const {
        const auto& [p, t] = place;
        const GrMatrixRows rows = {{t.x, 0, -t.z, p.x}, {0, 1, 0, p.y}, {t.z, 0, t.x, p.z}};
        GrTransPush(kGrStackWorld);
        GrTransLoadIdentity(kGrStackWorld);
        GrTransMultiplyMatrix(kGrStackWorld, rows);
        GrTransRotate(kGrStackWorld, {1, 0, 0}, (card.intro.current - 1) * kQuarterTurn);
        GrTransScaleUniform(kGrStackWorld, card.size.current);
        UiCardPlaceFrame(card.frame, m_half);
        GrModelSetTransform(card.face, 0);
        GrModelSetTransform(card.glow, 0);
        GrTransScaleUniform(kGrStackWorld, UnitsPerPixel());
        if (card.isTurned) GrTransRotate(kGrStackWorld, {0, 0, 1}, -kQuarterTurn);
        for (HGrModel line : card.lines) GrModelSetTransform(line, 0);
        GrTransPop(kGrStackWorld);

        GrTransPush(kGrStackTexture);
        GrTransLoadIdentity(kGrStackTexture);
        GrTransTranslate(kGrStackTexture, {card.glowShift, 0, 0});
        GrModelCaptureTransform(card.glow, 0);
        GrTransPop(kGrStackTexture);
    }

    void OnRender(const FrRender&) override {
        constexpr float kFarPlane = 100;
        std::vector<HGrModel> cards, captions;
        for (int32_t i = 0; i < Count(); ++i) {
            const Card& card = At(i);
            if (!card.isDrawn) continue;
            cards.insert(cards.end(), {card.face, card.frame});
            if (i == m_enlarged) cards.push_back(card.glow);
            captions.insert(captions.end(), card.lines.begin(), card.lines.end());
        }
        const float side = m_deck->HalfViewWidth() / kEyeDistance * kFarPlane, up = side / Aspect();
        const UiCameraScope camera;
        GrTransFrustum(kGrStackProjection, {-side, -up, side, up}, kFarPlane);
        GrTransTranslate(kGrStackView, {0, 0, kEyeDistance});
        GrDeviceClear(nullptr, kGrClearDepth, 0);
        for (const auto* models : {&cards, &captions}) {
            GrModelBindViewList(*models);
            GrDeviceRenderModels(nullptr, *models);
        }
    }

    CardSelectCreate m_shape = {};
    std::optional<UiCardDeck> m_deck;
    Vec2 m_half = {};  // half of a card's size
    Vec2 m_size = {}, m_pointer = {};
    Owned<HGrModel> m_frameModel;
    std::vector<Card> m_cards;
    int32_t m_selected = -1;        // what CardSelectGetSelection returns; -1: none
    int32_t m_enlarged = -1;        // the card that the player has chosen in the carousel; -1: none
    uint32_t m_renderedFrames = 0;  // since the intro was started
    float m_introSeconds = 0;
};

}  // namespace

UserWord UiCardSelectProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<CardSelect>(msg, data, result);
}

HFrame UiCardSelectCreate(HFrame parent, int32_t id, const CardSelectCreate& shape) {
    const HFrame cards = FrameCreate(parent, kFrFillsParent, id, UiCardSelectProc, UserWord(&shape));
    FrameSetSortKey(cards, -1);
    FrameSetFont(cards, kStyleTitle);
    return cards;
}

void UiCardSelectAddPicture(HFrame cards, int32_t nextIndex, uint32_t file, TextId caption) {
    CardSelectAddCard(cards, {UiCardLoadMaterial(file)});
    CardSelectSetCardText(cards, {nextIndex, TextEncodeId(caption)});
}
