// Tooltips with a text, which is marked up: what other players wrote needs CtlTextMlQuote.
//
//     UiSetTip(button, TextEncodeId(kTextSell));
#pragma once

#include <memory>

#include "Engine/Frame/FrNotice.h"
#include "Engine/Frame/FrTypes.h"
#include "Engine/Text/Text.h"

enum UiTipStyle : uint32_t { kUiTipIsNarrow = 0x400, kUiTipIsWide = 0x800 };  // 200 or 600 at most, instead of 400

FrameProcedure UiTipTextProc;                                       // create parameter: a CodedString
void UiSetTip(HFrame owner, CodedString text, uint32_t style = 0);  // it keeps a copy; null: none

// One whose text follows the game while it is shown.
class UiTipProvider {
public:
    virtual ~UiTipProvider() = default;
    virtual CodedString GetText() const = 0;
    // Listens to the notices that may change the text, and calls `refresh` when one has.
    virtual void ListNotifications(NoticeListener& listener, std::function<void()> refresh) = 0;
};
// The create parameter points to a record that begins with this, and goes on with what the provider needs.
struct UiTipFactory {
    std::unique_ptr<UiTipProvider> (*make)(const UiTipFactory& record);
};
FrameProcedure UiTipProviderProc;

// Such a tooltip without a class: `word` makes its text from `value`, and again after each of these notices.
void UiSetLiveTip(HFrame owner, CodedString (*word)(uint32_t value), uint32_t value, uint32_t noticeCode);
