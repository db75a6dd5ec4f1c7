// Tooltips with a text. It may have markup, so texts from other players need CtlTextMlQuote.
//
//     UiSetTip(button, TextEncodeId(kTextSell));
#pragma once

#include <memory>

#include "Engine/Frame/FrNotice.h"
#include "Engine/Frame/FrTypes.h"
#include "Engine/Text/Text.h"

enum UiTipStyle : uint32_t { kUiTipIsNarrow = 0x400, kUiTipIsWide = 0x800 };  // at most 200 or 600 wide, instead of 400

FrameProcedure UiTipTextProc;                                       // creation parameter: a CodedString
void UiSetTip(HFrame owner, CodedString text, uint32_t style = 0);  // copies the text; null: no tooltip

// Provides the text of a tooltip that is updated while it is shown.
class UiTipProvider {
public:
    virtual ~UiTipProvider() = default;
    virtual CodedString GetText() const = 0;
    // Listens to the notices that may change the text, and calls `refresh` after each.
    virtual void ListNotifications(NoticeListener& listener, std::function<void()> refresh) = 0;
};
// The creation parameter of UiTipProviderProc points to a record that begins with this, followed by the provider's own
// data.
struct UiTipFactory {
    std::unique_ptr<UiTipProvider> (*make)(const UiTipFactory& record);
};
FrameProcedure UiTipProviderProc;

// Sets a tooltip that is updated while it is shown, without a provider class. `makeText` returns the text for `value`.
// It is called at first, and again after each notice with this code.
void UiSetLiveTip(HFrame owner, CodedString (*makeText)(uint32_t value), uint32_t value, uint32_t noticeCode);
