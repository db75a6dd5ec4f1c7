#include "Net/Msg/Msg.h"
#include "Net/Msg/MsgSampleKey.h"

// Tests and ./play trust the sample's servers. The players' program replaces this function (App/Main.cpp).
[[gnu::weak]] const MsgKeyParams& MsgServerKeyParams() {
    static constexpr MsgKeyParams kKey = MsgSampleKey();
    return kKey;
}
