#include "Ui/UiContext.h"

#include <optional>

#include "Base/rtl/Assign.h"
#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Time.h"
#include "Ui/Controls/UiDistrictCounts.h"
#include "Ui/Game/Common/GmContext.h"

namespace {

std::optional<UiContext> s_context;

}  // namespace

void UiContextCreate(const StartupOptionsBlock& options) {
    EdCheck(!s_context);
    s_context = {options};
    UiDistrictCountsCreate();
    GmContextCreate();
}

void UiContextDestroy() {
    if (!s_context) return;
    UiDistrictCountsDestroy();
    GmContextDestroy();
    s_context.reset();
}

UiContext& UiContextGet() {
    EdCheck(s_context.has_value());
    return *s_context;
}

void UiContextSetSession(const GcId& account) {
    UiContext& context = UiContextGet();
    if (context.account == account) return;
    UiDistrictCountsClear();
    GmContextReset();
    context.account = account;
    context.loginMinute = context.noticeMinute = TimeGetMinutes();
}

void UiContextResetIfOtherCharacter(const GcId& character) {
    if (Assign(UiContextGet().character, character)) GmContextReset();
}
