#include "Engine/Controls/CtlTextSelectable.h"

#include "Base/rtl/CharClass.h"
#include "Engine/Controls/CtlInstance.h"
#include "Engine/Frame/FrMouse.h"

namespace {

struct Item {
    bool HasNumber() const { return number.number != CtlNumberInFront::kNone; }

    CtlTextStore text;
    bool isSelected = false;
    bool isSelectable = true;
    CtlNumberInFront number;
};

// Returns a Latin letter as a capital without its accent, so that Ä comes beside A and not after Z. Returns any other
// character as it is.
char16_t ToPlainCapital(char16_t c) {
    constexpr char16_t kFirst = u'\u00C0';
    constexpr std::u16string_view kPlain =
        u"AAAAAAACEEEEIIIIDNOOOOO\u00D7OUUUUYTSAAAAAAACEEEEIIIIDNOOOOO\u00F7OUUUUYTY"  // to U+00FF
        u"AAAAAACCCCCCCCDDDDEEEEEEEEEEGGGGGGGGHHHHIIIIIIIIIIIIJJKKKLLLLLLLLLL"         // to U+0142
        u"NNNNNNNNNOOOOOOOORRRRRRSSSSSSSSTTTTTTUUUUUUUUUUUUWWYYYZZZZZZS";              // to U+017F
    static_assert(kFirst + kPlain.size() == 0x180);
    return c >= kFirst && c < kFirst + kPlain.size() ? kPlain[c - kFirst] : CharToUpper(c);
}

uint32_t TextFlags(const FrameMsg& msg) { return msg.style & kCtlSelectableIsOneLine ? uint32_t(kFrTextOneLine) : 0; }

void Draw(const FrameMsg& msg, const Item& item, const FrPaint& paint) {
    if (paint.Wants(kFrLayerText)) {
        FrRect rect = paint.Client();
        if (item.HasNumber()) {
            const std::u16string number = CtlFormatShort(u"%i", item.number.number);
            FrRect column = rect;
            rect.x0 = column.x1 = std::min(column.x1, column.x0 + item.number.width);
            CtlTextSelectableDrawNumber(msg.frame, {{number, column}});
        }
        if (!item.text.Shown().empty())
            CtlTextSelectableDrawText(msg.frame, {{item.text.Shown(), rect, TextFlags(msg)}});
    }
    CtlTextSelectableDrawSelection(msg.frame, paint);
}

void DrawText(HFrame frame, const CtlCaption& caption) {
    FrText text = caption.text;
    text.color = FrameIsEnabled(frame) ? 0 : CtlGrey(128);
    FrameContentAddText(frame, text, {}, caption.models);
}

void DrawSelection(HFrame frame, const Item& item, const FrPaint& paint) {
    const bool isOver = FrameIsMouseOver(frame);
    if (!paint.Wants(kFrLayerFace) || !item.isSelectable || (!item.isSelected && !isOver)) return;
    CtlAddSolid(frame, paint.outer, CtlGrey(!item.isSelected ? 0x40 : isOver ? 0x96 : 0x80), kFrLayerFace);
}

Vec2 Measure(const FrameMsg& msg, const Item& item, const FrMeasure& offered) {
    const float line = FrameGetFontHeight(msg.frame);
    Vec2 size{};
    if (item.text.IsReady())
        size = FrameMeasureText(msg.frame, {item.text.Shown(), {0, 0, offered.width, offered.height}, TextFlags(msg)});
    else if (msg.style & kCtlSelectableIsOneLine)
        size.y = std::min(offered.height, line);
    if (!item.HasNumber()) return size;
    return {std::min(size.x + item.number.width, offered.width), std::min(std::max(size.y, line), offered.height)};
}

void OnMouseDown(const FrameMsg& msg, const Item& item, const FrameMouseMsg& mouse) {
    if (mouse.button != kEvtLeftButton || !item.isSelectable) return;
    if (!item.isSelected) {
        CtlNotify(msg.frame, kCtlSelectableWantsSelect);
        if (!FrameIsValid(msg.frame)) return;
    }
    if (!(msg.style & kCtlSelectableActsOnRelease)) CtlNotify(msg.frame, kCtlSelectableActivated, UserWord(&mouse));
}

void SetSelectable(HFrame frame, Item& item, bool isSelectable) {
    if (!Assign(item.isSelectable, isSelectable)) return;
    FrameContentClear(frame);
    if (!isSelectable && item.isSelected) CtlNotify(frame, kCtlSelectableMustDeselect);
}

void SetText(HFrame frame, Item& item, const char16_t* text, bool isPlain) {
    if (text) {
        const bool isSame = !item.text.IsUnset() && item.text.Source() == text;
        if (isSame) return;
        if (!isPlain) return item.text.Set(frame, text);  // the frame changes when the text is decoded
        item.text.SetPlain(text);
    } else {
        if (item.text.IsUnset()) return;
        item.text.Clear();
    }
    CtlRefresh(frame);
}

}  // namespace

UserWord CtlTextSelectableProc(const FrameMsg& msg, void* data, void* result) {
    auto self = [&]() -> Item& { return CtlInstance<Item>(msg); };
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, CtlDefProc); break;
        case kFrCreate: CtlInstanceCreate<Item>(msg); [[fallthrough]];
        case kFrFontChanged:
        case kFrTextReady:
        case kFrLanguageChanged: self().text.OnMessage(msg, data, kCtlSelectableArrived); break;
        case kFrDetached: CtlInstanceDelete<Item>(msg); break;
        case kFrPaint: Draw(msg, self(), FrameData<FrPaint>(data)); break;
        case kFrEnabledChanged:
            FrameContentClearLayers(msg.frame, FrLayerBit(kFrLayerText));
            if (!FrameValue(data) && self().isSelected) CtlNotify(msg.frame, kCtlSelectableMustDeselect);
            break;
        case kFrQueryInsets: FrameData<FrInsets>(result) = {1, 0, 1, 2}; break;
        case kFrMeasure: {
            auto& measure = FrameData<FrMeasure>(data);
            *measure.wanted = Measure(msg, self(), measure);
            break;
        }
        case kFrMouseDown: OnMouseDown(msg, self(), FrameData<FrameMouseMsg>(data)); break;
        case kFrMouseOver:
            if (self().isSelectable) FrameContentClear(msg.frame);
            break;
        case kFrMouseMove:
            if (self().isSelectable && msg.style & kCtlSelectableFollowsMouse && !self().isSelected)
                CtlNotify(msg.frame, kCtlSelectableWantsSelect);
            break;
        case kFrMouseUp: {
            const auto& mouse = FrameData<FrameMouseMsg>(data);
            if (self().isSelectable && msg.style & kCtlSelectableActsOnRelease && mouse.isInside &&
                mouse.button == kEvtLeftButton)
                CtlNotify(msg.frame, kCtlSelectableActivated, UserWord(data));
            break;
        }

        case CtlTextSelectableDeselect:
            EdCheck(self().isSelected);
            self().isSelected = false;
            FrameContentClear(msg.frame);
            break;
        case CtlTextSelectableSelect:
            EdCheck(!self().isSelected && self().isSelectable);
            self().isSelected = true;
            FrameContentClear(msg.frame);
            break;
        case CtlTextSelectableGetNumber: CtlTextSelectableGetNumber.Answer(result) = self().number; break;
        case CtlTextSelectableIsSelectable: CtlTextSelectableIsSelectable.Answer(result) = self().isSelectable; break;
        case CtlTextSelectableIsSelected: CtlTextSelectableIsSelected.Answer(result) = self().isSelected; break;
        case CtlTextSelectableGetText: CtlTextSelectableGetText.Answer(result) = self().text.Shown(); break;
        case CtlTextSelectableSetNumber:
            if (Assign(self().number, CtlTextSelectableSetNumber.Read(data))) CtlRefresh(msg.frame);
            break;
        case CtlTextSelectableSetSelectable:
            SetSelectable(msg.frame, self(), CtlTextSelectableSetSelectable.Read(data));
            break;
        case CtlTextSelectableSetText:
        case CtlTextSelectableSetBaseText:  // a CodedString is a const char16_t*, too
            SetText(msg.frame, self(), CtlTextSelectableSetText.Read(data), msg.code == CtlTextSelectableSetBaseText);
            break;
        case CtlTextSelectableDrawText:
        case CtlTextSelectableDrawNumber:  // both have a CtlCaption
            DrawText(msg.frame, CtlTextSelectableDrawText.Read(data));
            break;
        case CtlTextSelectableDrawSelection:
            DrawSelection(msg.frame, self(), CtlTextSelectableDrawSelection.Read(data));
            break;
    }
    return FrameDefaultProc(msg, data, result);
}

bool CtlTextSelectableCompareNumeric(const char16_t* a, const char16_t* b) {
    // Skips leading zeros, and returns how many digits follow.
    auto readNumber = [](const char16_t*& at) {
        while (*at == u'0' && CharIsDigit(at[1])) ++at;
        size_t count = 0;
        while (CharIsDigit(at[count])) ++count;
        return count;
    };
    while (*a && *b) {
        if (CharIsDigit(*a) && CharIsDigit(*b)) {
            const size_t aCount = readNumber(a), bCount = readNumber(b);
            if (aCount != bCount) return aCount > bCount;
            if (int order = StrCmpW(a, b, aCount)) return order > 0;
            a += aCount;
            b += bCount;
        } else {
            const char16_t aLetter = ToPlainCapital(*a++), bLetter = ToPlainCapital(*b++);
            if (aLetter != bLetter) return aLetter > bLetter;
        }
    }
    return *a && !*b;
}

bool CtlTextSelectableCompare(HFrame a, HFrame b) {
    return CtlTextSelectableCompareNumeric(CtlTextSelectableGetText(a).c_str(), CtlTextSelectableGetText(b).c_str());
}
