#include "Ui/Game/Common/GmApi.h"

#include "Const/ConstKey.h"
#include "Engine/Frame/FrApi.h"
#include "Engine/Frame/FrKey.h"
#include "Engine/Frame/FrMouse.h"
#include "Ui/Game/Common/GmParts.h"

namespace {

Vec2 s_viewSize = {};

constexpr uint32_t kMapIsFirstKind = 0x10000, kMapIsSecondKind = 0x100000, kMapIsSpecial = 0x4000000;
constexpr TextId kTextSpecialMap = 39906, kTextOutpostOfFirstKind = 53717, kTextOutpost = 8629;

struct TypeTexts {
    uint32_t type;
    TextId ofFirstKind, ofSecondKind;
};
constexpr TypeTexts kTypeTexts[] = {
    {2, 8624, 8636},        {5, 8625, 8637},        {12, kTextNone, 39659}, {15, 8626, 8638},
    {22, kTextNone, 39660}, {24, kTextNone, 39661}, {26, 8627, 8639},       {27, 8628, 8640},
    {32, 21694, 21697},     {35, 39535, 39539},     {36, 39536, 39540},
};

}  // namespace

float GmTextDisplaySeconds(std::u16string_view text) { return float(text.size()) * 0.075f + 1; }

TextId GmMapTypeGetTextId(uint32_t type, uint32_t mapFlags) {
    if (mapFlags & kMapIsSpecial) return kTextSpecialMap;
    for (uint32_t outpost : {0, 4, 7, 13, 16, 19})
        if (type == outpost) return mapFlags & kMapIsFirstKind ? kTextOutpostOfFirstKind : kTextOutpost;
    for (const TypeTexts& texts : kTypeTexts) {
        if (texts.type != type) continue;
        if (mapFlags & kMapIsFirstKind && texts.ofFirstKind != kTextNone) return texts.ofFirstKind;
        if (mapFlags & kMapIsSecondKind) return texts.ofSecondKind;
    }
    return kTextNone;
}

OsKeyCode GmCommandGetKey(uint32_t command) {
    uint32_t iterator = 0;
    OsKeyCode key;
    return FrameKeyFindBinding(command, iterator, key) ? key : kKeyCount;
}

CodedString GmCommandGetKeyName(uint32_t command) {
    const OsKeyCode key = GmCommandGetKey(command);
    return key == kKeyCount ? TextEncodeId(kTextEmpty) : ConstKeyGetName(key);
}

Vec2 GmViewGetSize() { return s_viewSize; }

void GmViewSetSize(Vec2 size) { s_viewSize = size; }

UserWord GmBlankProc(const FrameMsg& msg, void* data, void*) {
    if (msg.code == kFrAttached) FrameSetMouseFlags(msg.frame, 0, kFrTakesAll);
    if (msg.code == kFrMeasure) *FrameData<FrMeasure>(data).wanted = {};
    return 0;
}
