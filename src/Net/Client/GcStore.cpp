#include "Net/Client/GcStore.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "Net/Client/GcAuth.h"
#include "Net/Client/GcTransaction.h"
#include "Net/Client/Vlm.h"

namespace {

using Words = std::vector<uint32_t>;
Words Copy(std::span<const uint32_t> words) { return {words.begin(), words.end()}; }

void OnValue(uint32_t sequence, uint32_t value) {
    if (auto* request = GcFindWaiting<GcStoreValue>(sequence)) request->record.value = value;
    auto* price = GcFindWaiting<GcStorePrice>(sequence);
    // Of the requests for a price, only a payment is answered like this.
    if (price && price->kind == GcRequest::kStorePayment) price->record.value1 = value;
}

using ItemBlock = std::array<uint32_t, 4>;
void OnItem(uint32_t sequence, uint32_t value, const ItemBlock& block1, const ItemBlock& block2,
            const ItemBlock& block3, const char16_t* text) {
    auto* request = GcFindWaiting<GcStoreList>(sequence);
    if (!request) return;
    GcStoreList& list = request->record;
    if (list.count == kGcStoreItems) {
        GcTransactionFinish(sequence, kGcListTooLong);
        return;
    }
    list.values[list.count] = value;
    for (size_t word = 0; word < block1.size(); ++word) {
        list.blocks[0][word][list.count] = block1[word];
        list.blocks[1][word][list.count] = block2[word];
        list.blocks[2][word][list.count] = block3[word];
    }
    list.texts[list.count++] = text;
}

void OnListEnd(uint32_t sequence, uint32_t value1, uint32_t value2) {
    auto* request = GcFindWaiting<GcStoreList>(sequence);
    if (!request) return;
    request->record.value1 = value1;
    request->record.value2 = value2;
    GcTransactionFinish(sequence, 0);
}

using PriceWords = MsgTable::Times<8, MsgTable::U32>;
void OnPrice(uint32_t sequence, PriceWords::Type words) {
    auto* price = GcFindWaiting<GcStorePrice>(sequence);
    auto* checkout = GcFindWaiting<GcStoreCheckoutResult>(sequence);
    if (!price && !checkout) return;
    GcStorePrice& record = price ? price->record : checkout->record;
    // The record swaps the second and the third word. For a checkout, value3 stays 0.
    record.value1 = words[0];
    record.value2 = words[2];
    if (price) record.value3 = words[1];
    record.value4 = words[3];
    record.value5 = words[4];
    record.amount = -std::bit_cast<float>(words[5]);  // arrives with the opposite sign
    record.value7 = words[6];
    record.value8 = words[7];
}

bool OnCheckout(uint32_t sequence, std::span<const uint32_t> list1, std::span<const uint32_t> list2) {
    if (list1.size() != list2.size()) return false;
    if (auto* request = GcFindWaiting<GcStoreCheckoutResult>(sequence)) {
        request->record.count = uint32_t(list1.size());
        std::ranges::copy(list1, request->record.values1);
        std::ranges::copy(list2, request->record.values2);
    }
    return true;
}

void OnPhone(uint32_t sequence, uint32_t value1, uint32_t value2, const char16_t* text1, const char16_t* text2,
             const char16_t* text3) {
    if (auto* request = GcFindWaiting<GcStorePhone>(sequence))
        request->record = {0, value1, value2, text1, text2, text3};
}

using namespace MsgTable;

using Block = Value<ItemBlock, 0x1005>;
constexpr MsgRecvDef kReceives[] = {
    R<28, OnValue, U32, U32>,
    R<29, OnListEnd, U32, U32, U32>,
    R<30, OnPrice, U32, PriceWords>,
    R<31, OnCheckout, U32, U32s<16>, U32s<16>>,
    R<35, OnItem, U32, U32, Block, Block, Block, Str<16>>,
    R<36, OnPhone, U32, U32, U32, Str<4>, Str<20>, Str<16>>,
};

// Gives the month two digits: "7/26" becomes "07/26".
GcText<8> FormatExpiry(const GcText<8>& expiry) {
    if (!*expiry || expiry.text[1] != '/') return expiry;
    GcText<8> text;
    StrPrintfW(text.text, std::size(text.text), u"0%s", expiry.text);
    return text;
}

const char16_t* LastFour(const char16_t* number) {
    const size_t length = StrLenW(number);
    return length > 4 ? number + length - 4 : number;
}

}  // namespace

void GcStoreRegister() { MsgChannelRegister(kLoginChannel, {}, kReceives); }

void GcStoreRequestValue(uint32_t value) {
    GcQueueRequest(GcRequest::kStoreValue, GcPosted::kStoreValue, GcStoreValue{},
                   [value](auto& request) { AuthSend<29>(request.sequence, value); });
}

void GcStoreListA() {
    GcQueueRequest(GcRequest::kStoreList, GcPosted::kStoreList, GcStoreList{},
                   [](auto& request) { AuthSend<39>(request.sequence); });
}

void GcStoreListB() {
    GcQueueRequest(GcRequest::kStoreList, GcPosted::kStoreList, GcStoreList{},
                   [](auto& request) { AuthSend<48>(request.sequence); });
}

void GcStoreRequestStatus() {
    GcQueueRequest(GcRequest::kStoreStatus, GcPosted::kStoreStatus, GcResult{},
                   [](auto& request) { AuthSend<45>(request.sequence); });
}

void GcStoreSubmitForm(const GcStoreForm& form) {
    GcQueueRequest(GcRequest::kStoreForm, GcPosted::kStoreValue, GcStoreValue{}, [form](auto& request) {
        AuthSend<31>(request.sequence, form.values, form.text1, form.text2, form.text3, form.text4, form.text5,
                     form.text6, form.text7, form.text8, form.text9, form.text10, form.text11, form.text12, form.text13,
                     form.text14, form.text15, form.text16);
    });
}

void GcStoreSubmitPair(const char16_t* text1, const char16_t* text2) {
    GcQueueRequest(GcRequest::kStorePair, GcPosted::kStoreValue, GcStoreValue{},
                   [text1 = GcText<64>(text1), text2 = GcText<16>(text2)](auto& request) {
                       AuthSend<36>(request.sequence, text1, text2);
                   });
}

void GcStorePhoneRequest(uint32_t a, uint32_t b, uint32_t c, const char16_t* text) {
    GcQueueRequest(GcRequest::kStorePhonePrice, GcPosted::kStorePhonePrice, GcStorePrice{},
                   [=, text = GcText<18>(text)](auto& request) { AuthSend<51>(request.sequence, a, b, c, text); });
}

void GcStorePhoneQuery(uint32_t a, uint32_t b) {
    GcQueueRequest(GcRequest::kStorePhone, GcPosted::kStorePhone, GcStorePhone{},
                   [=](auto& request) { AuthSend<52>(request.sequence, a, b); });
}

void GcStoreCheckout(std::span<const uint32_t> items, std::span<const uint32_t> amounts) {
    EdCheck(items.size() <= kGcStoreItems && items.size() == amounts.size());
    GcQueueRequest(GcRequest::kStoreCheckout, GcPosted::kStoreCheckout, GcStoreCheckoutResult{},
                   [items = Copy(items), amounts = Copy(amounts)](auto& request) {
                       AuthSend<43>(request.sequence, items, amounts);
                   });
}

void GcStorePayment(const GcStoreCard& card, std::span<const uint32_t> items, std::span<const uint32_t> amounts) {
    EdCheck(items.size() <= kGcStoreItems && items.size() == amounts.size());
    GcQueueRequest(GcRequest::kStorePayment, GcPosted::kStorePayment, GcStorePrice{},
                   [card, items = Copy(items), amounts = Copy(amounts)](auto& request) {
                       AuthSend<54>(request.sequence, card.values, VlmEncryptText(card.number, card.securityCode),
                                    LastFour(card.number), card.text1, card.text2, card.text3, card.text4, card.text5,
                                    card.text6, FormatExpiry(card.expiry), card.text7, card.text8, card.text9,
                                    card.text10, card.text11, items, amounts);
                   });
}
