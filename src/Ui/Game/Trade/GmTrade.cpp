#include "Ui/Game/Trade/GmTrade.h"

#include "Client/Char/ChCli.h"
#include "Client/ChatLine.h"
#include "Client/Item/ItCli.h"
#include "Engine/Archive/File.h"
#include "Ui/Game/Common/GmAgentName.h"
#include "Ui/Game/Common/GmGold.h"
#include "Ui/Game/Common/GmParts.h"
#include "Ui/Game/Trade/GmTradeRules.h"
#include "Ui/Kit/UiDialogs.h"
#include "Ui/Kit/UiSound.h"
#include "Ui/Widgets/UiSmall.h"

namespace {

enum : TextId {
    kTextDecline = 19,
    kTextAccept = 35,
    kTextTitle = 1099,
    kTextReceived = 1100,
    kTextGave = 1101,
    kTextChangeOffer = 1102,
    kTextPartnerAccepted = 1103,
    kTextPartnerOffer = 1104,
    kTextPartnerChanges = 1105,
    kTextOwnOffer = 1106,
    kTextSubmitOffer = 1107,
    kTextPrompt = 1108,
    kTextView = 1109,
    kTextWarnCustomized = 1110,
    kTextCancelled = 1113,
    kTextOfferWasChanged = 40466,
    kTextPartnerComposes = 73528,
    kTextWarnRemarked = 77619,
    kTextAcceptAnyway = 77620,
};
constexpr uint32_t kSoundCancelled = 134907, kSoundCompleted = 134909;

// Appends an entry to a list. Either may be null. Returns null if both are.
CodedString Join(CodedString list, CodedString entry, TextId separator) {
    if (!entry) return list;
    return list ? TextConcat(TextAppendId(list, separator), entry) : entry;
}

// Lists the items and the gold. Returns null if the offer is empty.
CodedString Describe(const TrdOffer& offer) {
    CodedString line = nullptr;
    for (const TrdOffer::Item& item : offer.items) {
        if (!ItCliItemExists(item.id)) continue;
        const CodedString name =
            ItCliItemGetInfo(item.id).flags & kItemStacks
                ? ItCliItemComposeText(item.id, kItTextsColored | kItTextsCounted | kItTextsAlwaysCounted, item.count)
                : ItCliItemComposeText(item.id, kItTextsColored);
        line = Join(line, name, kTextComma);
    }
    return Join(line, offer.gold ? ItCliFormatGold(offer.gold) : nullptr, kTextComma);
}

// Warns of items that may be worth less than they seem. Returns null if there are none.
CodedString GetWarning(const TrdOffer& offer) {
    CodedString customized = nullptr, remarked = nullptr;
    for (const TrdOffer::Item& item : offer.items) {
        if (!ItCliItemExists(item.id)) continue;
        const bool isRemarked = ItCliItemGetInfo(item.id).flags & kItemHasRemark;
        if (!isRemarked && !ItCliItemHasCustomText(item.id)) continue;
        const CodedString name = ItCliItemComposeText(item.id, kItTextsColored);
        CodedString& list = isRemarked ? remarked : customized;
        list = Join(list, name ? name : TextEncodeId(kTextUnknown), kTextLineBreak);
    }
    auto paragraph = [](TextId form, CodedString list) {
        return list ? TextAppendId(TextEncodeFormat(form, {{kCoded1, list}}), kTextLineBreak) : nullptr;
    };
    const CodedString lists =
        Join(paragraph(kTextWarnCustomized, customized), paragraph(kTextWarnRemarked, remarked), kTextLineBreak);
    return lists ? Join(lists, TextEncodeId(kTextAcceptAnyway), kTextLineBreak) : nullptr;
}

class Trade : public GmStackedWindow, private GmTradeRules::Display {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.base = CtlDefGroupProc; }

private:
    enum Child : int32_t {
        kModify,
        kCancel,
        kAccept,
        kPartnerHeading,
        kPartnerComposes,
        kChangeWarning,
        kOwnHeading,
        kPartnerCart,
        kOwnCart,
        kPartnerGold,
        kOwnGold,
        kQuestion,
        kPrompt,
        kDecline,
        kView,
    };
    static constexpr std::initializer_list<Child> kOfferButtons = {kCancel, kModify, kAccept};

    void OnCreate(UserWord param) override {
        const auto& opened = *reinterpret_cast<const TrdOpened*>(param);
        m_partner = opened.partner;
        m_rules.emplace(static_cast<Display&>(*this), opened.partnerAsks);
        FrameSetTitle(Frame(), AboutPartner(kTextTitle));
        if (opened.partnerAsks)
            BuildPrompt();
        else
            BuildOffers();
        ShowState();
        Listen(kTrdPartnerAccepted, [this] { Say(kTextPartnerAccepted); });
        Listen(kTrdPartnerItemCount, [this](uint32_t itemCount) {
            m_partnerItemCount = itemCount;
            ShowProgress();
        });
    }
    void OnDestroy() override {
        m_rules->StopListening();
        TrdCliSetPartnerName(nullptr);
    }
    void BuildPrompt() const {
        AddText(kPrompt, kUiStacked, AboutPartner(kTextPrompt), u"TxtPrompt");
        AddButton(kView, kUiStacked, kTextView, u"BtnView");
        AddButton(kDecline, kUiStacked, kTextDecline, u"BtnDecline");
    }
    void BuildOffers() {
        FrameDestroyChildren(Frame());  // removes the prompt
        // The chat marks the partner's lines.
        TrdCliSetPartnerName(ChCliPlayerGetName(m_partner));
        const HFrame modify = AddButton(kModify, kUiStacked, kTextSubmitOffer, u"BtnModify");
        FrameHandlerPush(modify, GmSingleClickProc, 0);  // a double click would take the offer back
        AddButton(kCancel, kUiStacked, kTextCancel, u"BtnCancel");
        AddButton(kAccept, kUiStacked, kTextAccept, u"BtnAccept");
        AddHeading(kPartnerHeading, AboutPartner(kTextPartnerOffer), u"TxtPartnerOffer");
        FrameCreate(Frame(), kUiStacked, kPartnerGold, GmGoldProc, 0, u"GoldPartner");
        // This text stands on a panel like a tooltip's.
        FrameHandlerPush(AddText(kPartnerComposes, kUiStacked | kCtlTextIsCentered, nullptr, u"TxtPartnerModifying"),
                         UiCtlTipProc, 0);
        const HFrame warning =
            FrameCreate(Frame(), kCtlTextIsCentered | kCtlTextIsBottom, kChangeWarning, UiCtlTextShyProc,
                        UserWord(TextEncodeId(kTextOfferWasChanged)), u"TxtWarnModified");
        CtlTextSetColor(warning, kGmRed);
        CtlTextSetGlyphFlags(warning, kGrTextOutline);
        FrameSetSortKey(warning, 1);
        AddHeading(kOwnHeading, TextEncodeId(kTextOwnOffer), u"TxtPlayerOffer");
        FrameCreate(Frame(), kUiStacked | kGmGoldCarried, kOwnGold, GmGoldEditProc, 0, u"GoldEditPlayer");
        FrameCreate(Frame(), kUiStacked | kGmCartIsPartners, kPartnerCart, GmTradeCartProc, 0, u"CartPartner");
        FrameCreate(Frame(), kUiStacked, kOwnCart, GmTradeCartProc, 0, u"CartPlayer");
        UiTextShyWatch(warning, kPartnerCart);  // fades the warning while the mouse is over the cart below it
        UpdatePartnerOffer();
        UpdateOwnCart();
    }
    void AddHeading(Child id, CodedString text, const char16_t* name) const {
        CtlTextSetColor(AddText(id, kUiStacked | kCtlTextIsOneLine, text, name), kUiLabelText);
    }
    bool IsViewed() const { return Get(kOwnCart); }
    CodedString AboutPartner(TextId form) const {
        return TextEncodeFormat(form, {{kCoded1, GmTextPlayerName(m_partner)}});
    }
    // Writes a line about the partner into the chat.
    void Say(TextId form, CodedString goods = TextEncodeId(kTextEmpty)) const {
        CommCliShowCodedText(kChatSystem,
                             TextEncodeFormat(form, {{kCoded1, GmTextPlayerNameEscaped(m_partner)}, {kCoded2, goods}}));
    }

    // The player's actions.
    bool OnMessage(uint32_t code, void*, void* result) override {
        switch (code) {
            case GmTradeView: m_rules->AcceptPrompt(); break;
            case GmTradeIsViewed: GmTradeIsViewed.Answer(result) = IsViewed(); break;
            case GmTradeGetPartner: GmTradeGetPartner.Answer(result) = m_partner; break;
            default: return false;
        }
        return true;
    }
    void OnCloseRequest(uint32_t& isRefused) override {
        isRefused = true;
        m_rules->CancelTrade();
    }
    void OnChildNotify(const FrNotify& notify) override {
        if (notify.code < kFrFirstOwnNotify) return;
        switch (notify.childId) {
            case kModify: return m_rules->SubmitOrWithdraw(GmGoldEditGetValue(Get(kOwnGold)));
            case kCancel:
            case kDecline: return m_rules->CancelTrade();
            case kView: return m_rules->AcceptPrompt();
            case kAccept: return AskAndAccept();
            case kQuestion:
                if (notify.code == kDlgMsgYes) m_rules->Accept();
                return;
            case kOwnGold:
                if (notify.code == kGmGoldEditChanged)
                    m_rules->WithdrawIfUnaffordable(uint32_t(FrameValue(notify.data)));
                return;
            case kOwnCart: {
                const auto item = FrameData<TrdOffer::Item>(notify.data);
                if (notify.code == kGmCartAdded) return m_rules->Add(item);
                return m_rules->Remove(item.id);
            }
        }
    }
    void AskAndAccept() {
        if (!m_rules->CanAccept()) return;
        if (const CodedString warning = GetWarning(*m_rules->GetPartnerOffer()))
            UiAsk(Frame(), kQuestion, warning);
        else
            m_rules->Accept();
    }

    // Called by GmTradeRules.
    void ShowState() override {
        const GmTradeRules::State state = m_rules->GetState();
        const bool isFree = m_rules->CanSendRequest(), isComposing = state == GmTradeRules::kComposing;
        if (state == GmTradeRules::kPrompt) {
            for (Child button : {kView, kDecline}) FrameEnable(Get(button), isFree);
            return;
        }
        if (!IsViewed()) {
            BuildOffers();
            Notify(kGmTradeViewed);
            if (!IsAlive()) return;
        }
        if (state != GmTradeRules::kOffered) DestroyChild(kQuestion);
        GmCartSetLocked(Get(kOwnCart), !isFree || !isComposing);
        GmCartSetFrozen(Get(kOwnCart), state == GmTradeRules::kLocked);
        // The gold is about to leave the player, but the offer stays as it is.
        if (state == GmTradeRules::kLocked) GmGoldEditSetTracking(Get(kOwnGold), false);
        FrameEnable(Get(kOwnGold), isFree && isComposing);
        FrameEnable(Get(kCancel), isFree);
        FrameEnable(Get(kModify), m_rules->CanSubmitOrWithdraw());
        FrameEnable(Get(kAccept), m_rules->CanAccept());
        CtlBtnSetText(Get(kModify), TextEncodeId(isComposing ? kTextSubmitOffer : kTextChangeOffer));
    }
    void UpdatePartnerOffer() override {
        if (!IsViewed()) return;
        DestroyChild(kQuestion);
        const TrdOffer* offer = m_rules->GetPartnerOffer();
        FrameShow(Get(kPartnerComposes), !offer);
        for (Child part : {kPartnerHeading, kPartnerGold, kPartnerCart}) FrameShow(Get(part), offer);
        FrameShow(Get(kChangeWarning), offer && m_rules->HasPartnerEverChangedOffer());
        GmCartClear(Get(kPartnerCart));
        if (offer) {
            GmGoldSetAmount(Get(kPartnerGold), offer->gold);
            for (const TrdOffer::Item& item : offer->items) GmCartAdd(Get(kPartnerCart), item);
        }
        ShowProgress();
        Rearrange();
    }
    void ShowProgress() const {
        const TextId form = m_rules->HasPartnerEverChangedOffer() ? kTextPartnerChanges : kTextPartnerComposes;
        if (IsViewed())
            CtlTextSetText(Get(kPartnerComposes), TextEncodeFormat(form, {{kCoded1, GmTextPlayerName(m_partner)},
                                                                          {kNum1, m_partnerItemCount}}));
    }
    void UpdateOwnCart() override {
        if (IsViewed()) GmCartSetItems(Get(kOwnCart), TrdCliGetOwnOffer().items);
    }
    void SettleAddition(bool isAccepted) override {
        if (isAccepted)
            GmCartConfirm(Get(kOwnCart));
        else
            GmCartReject(Get(kOwnCart));
    }
    void End(bool isCompleted) override {
        if (isCompleted) {
            if (const CodedString goods = Describe(TrdCliGetPartnerOffer())) Say(kTextReceived, goods);
            if (const CodedString goods = Describe(TrdCliGetOwnOffer())) Say(kTextGave, goods);
        } else {
            CommCliShowCodedText(kChatSystem, TextEncodeId(kTextCancelled));
        }
        UiPlaySound(FileIdToName(isCompleted ? kSoundCompleted : kSoundCancelled));
        if (IsViewed()) Notify(kGmTradeEnded);
        FrameDestroy(Frame());
    }

    // The window is only as wide as the carts and the buttons, so that it doesn't reach under the bags. Longer texts
    // about the partner wrap.
    void OnMeasure(const FrMeasure& measure) override {
        UiStack stack = UiStack::ForTightMeasuring(0);
        stack.Place(Get(kOwnCart), kUiLeftLine);
        StackButtons(stack, kOfferButtons);
        GmStackedWindow::OnMeasure({IsViewed() ? stack.neededSize.x : measure.width, measure.height, measure.wanted});
    }
    void StackChildren(UiStack& stack) const override {
        const float half = LineHeight() / 2;
        if (!IsViewed()) {
            stack.Place(Get(kPrompt), kUiFullRow);
            stack.Gap(kMarginsTop, half);
            return StackButtons(stack, {kDecline, kView});
        }
        StackRow(stack, kPartnerHeading, kPartnerGold);
        stack.Place(Get(kPartnerComposes), kUiFullRow);
        const FrRect cart = stack.Place(Get(kPartnerCart), kUiLeftLine);
        // The warning also covers the gap below the cart, so that its text doesn't touch the slots.
        if (!stack.IsMeasuring())
            FrameSetRect(Get(kChangeWarning), {cart.x0, cart.y0 - half}, {cart.Width(), cart.Height() + half});
        stack.Gap(kMarginsTop, half);
        StackRow(stack, kOwnHeading, kOwnGold);
        stack.Place(Get(kOwnCart), kUiLeftLine);
        stack.Gap(kMarginsTop, half);
        StackButtons(stack, kOfferButtons);
    }
    void StackRow(UiStack& stack, Child heading, Child gold) const {
        constexpr float kHeight = 24;
        if (!FrameIsVisible(Get(heading))) return;
        const FrRect money = stack.Place(Get(gold), kMarginsRight | kMarginsTop | kMarginsSubtractHeight,
                                         {kMarginsFixedHeight, 0, kHeight});
        const float margin = LineHeight() / 2;
        if (!stack.IsMeasuring())
            FrameSetRect(Get(heading), {margin, money.y0 + (kHeight - LineHeight()) / 2},
                         {std::max(money.x0 - 2 * margin, 0.0f), LineHeight()});
    }
    void StackButtons(UiStack& stack, std::initializer_list<Child> buttons) const {
        for (Child button : buttons) {
            stack.Place(Get(button), kMarginsRight | kMarginsTop | kMarginsSubtractWidth, {kMarginsMinWidth, 100});
            stack.Gap(kMarginsRight, 4);
        }
    }

    std::optional<GmTradeRules> m_rules;
    PlayerNumber m_partner = 0;
    uint32_t m_partnerItemCount = 0;  // in the offer that the partner is still composing
};

}  // namespace

UserWord GmTradeProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Trade>(msg, data, result); }
