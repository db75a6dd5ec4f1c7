// The game's store, which the login server runs as well. Numbers and texts without a name of their own are defined by
// that server: the client only passes them on.
#pragma once

#include "Net/Client/Gc.h"

void GcStoreRequestValue(uint32_t value);
void GcStoreListA();  // the server has two lists of items; the answers look alike
void GcStoreListB();
void GcStoreRequestStatus();

// The comment on each record names the GcPosted event that carries it.
struct GcStoreValue {  // kStoreValue
    uint32_t result;
    uint32_t value;
};

constexpr uint32_t kGcStoreItems = 128;
struct GcStoreList {  // kStoreList
    using Column = std::array<uint32_t, kGcStoreItems>;

    uint32_t result;
    uint32_t value2;  // the server sends value1 first
    uint32_t value1;
    uint32_t count;
    Column values;
    Column blocks[3][4];
    GcText<16> texts[kGcStoreItems];
};

struct GcStoreForm {
    uint32_t values[5];
    GcText<64> text1;
    GcText<16> text2;
    GcText<256> text3;
    GcText<32> text4;
    GcText<28> text5;
    GcText<28> text6;
    GcText<32> text7;
    GcText<32> text8;
    GcText<28> text9;
    GcText<4> text10;
    GcText<32> text11;
    GcText<4> text12;
    GcText<28> text13;
    GcText<12> text14;
    GcText<20> text15;
    GcText<64> text16;
};
void GcStoreSubmitForm(const GcStoreForm& form);
void GcStoreSubmitPair(const char16_t* text1, const char16_t* text2);

// Prices.
struct GcStorePrice {  // kStorePayment, kStorePhonePrice
    uint32_t result;
    uint32_t value1;
    uint32_t value2;
    uint32_t value3;
    uint32_t value4;
    uint32_t value5;
    float amount;
    uint32_t value7;
    uint32_t value8;
};
// Asks for the price of a payment by phone; GcStorePhoneQuery asks for the number to call.
void GcStorePhoneRequest(uint32_t a, uint32_t b, uint32_t c, const char16_t* text);

struct GcStoreCheckoutResult : GcStorePrice {  // kStoreCheckout
    uint32_t count;
    uint32_t values2[16];  // the server sends values1 first
    uint32_t values1[16];
};
// Both lists have the same length, up to 128.
void GcStoreCheckout(std::span<const uint32_t> items, std::span<const uint32_t> amounts);

struct GcStorePhone {  // kStorePhone
    uint32_t result;
    uint32_t value1;
    uint32_t value2;
    GcText<4> text1;
    GcText<20> text2;
    GcText<16> text3;
};
void GcStorePhoneQuery(uint32_t a, uint32_t b);

// The card's number and its security code are encrypted, so that only the store can read them.
struct GcStoreCard {
    uint32_t values[5];
    GcText<64> text1;
    GcText<64> text2;
    GcText<28> text3;
    GcText<4> text4;
    GcText<4> text5;
    GcText<32> number;
    GcText<12> text6;
    GcText<8> expiry;  // month/year
    GcText<32> text7;
    GcText<28> text8;
    GcText<64> text9;
    GcText<64> text10;
    GcText<10> text11;
    GcText<6> securityCode;
};
void GcStorePayment(const GcStoreCard& card, std::span<const uint32_t> items, std::span<const uint32_t> amounts);
