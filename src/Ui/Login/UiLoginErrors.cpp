// Collects what the error messages about a failed login need: UiErrorOf of UiLogin.h.
#include "Client/Mission/MsCli.h"
#include "Ui/Login/UiLogin.h"

UiError UiErrorOf(const GcLoginResult& result) {
    return {.request = GcPosted::kLogin,
            .code = result.result,
            .subject = result.account,
            .server = result.address,
            .lastGame = MsCliGetReconnectAddress(),
            .region = result.region,
            .minutes = result.values[0],
            .reason = result.values[1]};
}

UiError UiErrorOf(const GcSelectResult& result) {
    return {.request = GcPosted::kCharacterSelected,
            .code = result.result,
            .subject = result.name,
            .server = result.address,
            .lastGame = MsCliGetReconnectAddress(),
            .region = GcGetHomeRegion()};
}
