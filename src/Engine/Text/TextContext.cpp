#include "Engine/Text/TextContext.h"

#include "Base/rtl/Prop.h"

TextContext& TextGetContext() {
    auto* context = reinterpret_cast<TextContext*>(PropGet(kPropText));
    EdCheck(context);
    return *context;
}

void TextRegister() {
    PropRegisterSlot(kPropText, [] { return reinterpret_cast<UserWord>(new TextContext); });
    PropRegisterSlotDestroy(kPropText, [](UserWord state) { delete reinterpret_cast<TextContext*>(state); });
}

Array<char16_t>& TextTakeBuffer() {
    constexpr uint32_t kGrowth = 128;
    TextContext& context = TextGetContext();
    if (context.usedBuffers == context.buffers.size()) context.buffers.emplace_back(kGrowth);
    Array<char16_t>& buffer = context.buffers[context.usedBuffers++];
    buffer.Clear();
    return buffer;
}

uint32_t TextBufferRelease() {
    constexpr size_t kKept = 16;
    TextContext& context = TextGetContext();
    context.usedBuffers = 0;
    while (context.buffers.size() > kKept) context.buffers.pop_back();
    return uint32_t(context.buffers.size());
}

void TextSetSecureIds(std::span<const uint32_t> bits) {
    TextContext& context = TextGetContext();
    EdCheck(context.secureBits.empty() || context.secureBits.size() == bits.size());  // the number of strings is fixed
    context.secureBits = bits;
}

bool TextIsSecure(TextId id) {
    std::span<const uint32_t> bits = TextGetContext().secureBits;
    return id / 32 < bits.size() && bits[id / 32] >> id % 32 & 1;
}

void TextSetLanguage(uint32_t language) {
    EdCheck(language < kLanguageCount);
    TextGetContext().language = language;
}

uint32_t TextGetLanguage() { return TextGetContext().language; }

void TextSetGender(uint32_t gender) {
    EdCheck(gender <= 1);
    TextGetContext().gender = gender;
}
