// Shows arbitrary words as a coded string, with arbitrary templates, in every language. The words may also be refused.
#include <cstring>

#include "Base/rtl/Prop.h"
#include "Engine/Text/TextExpand.h"
#include "Engine/Text/TextFixup.h"
#include "Engine/Text/TextRecord.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static PropContext* s_context = [] {
        TextRegister();
        return PropContextCreate(0);
    }();
    PropContextSetCurrent(s_context);
    if (size < 4) return 0;
    uint32_t language = data[0] % 6, gender = data[1] % 2;
    std::u16string words((size - 2) / 2, u'\0');
    memcpy(words.data(), data + 2, words.size() * 2);

    // The text after the coded string's end is the template of all strings in it.
    size_t end = std::min(words.find(u'\0'), words.size() - 1);
    std::u16string text = words.substr(end + 1);
    words.resize(end);
    std::u16string expanded, shown;
    if (TextIsCodedString(words.c_str())) {
        CodedString named = TextReplaceParams(words.c_str(), 13, 15, [](uint32_t) { return TextEncodeId(8); });
        named = TextConcat(TextEncodeFormat(9, {{10, named}}), named);
        EdCheck(TextIsCodedString(named));
        TextExpandIfValid(
            named, [&](TextId, uint64_t) { return text; }, expanded);
        TextBufferRelease();
    }
    TextFixupApply(shown, expanded + text, language, gender);

    TextRecordHeader header;
    if (size < sizeof header) return 0;
    memcpy(&header, data, sizeof header);
    if (header.bits > 0 && header.bits <= 16) TextRecordDecode({data, size}, data[5]);
    return 0;
}
