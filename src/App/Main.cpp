// Qm.exe, the program that players get.
#include "App/MainCli.h"
#include "Base/rtl/Product.h"
#include "Net/Msg/Msg.h"
#include "Net/Msg/MsgSampleKey.h"

// Replaces the function in MsgServerKey.cpp, so that players trust the publisher's servers.
const MsgKeyParams& MsgServerKeyParams() {
    static constexpr MsgKeyParams kKey = [] {
        MsgKeyParams key = MsgSampleKey();
        if (kServerKey != std::array<uint8_t, 64>{}) key.serverPublic = kServerKey;
        return key;
    }();
    return kKey;
}

int main(int argc, char** argv) { return MainRunClient(argc, argv); }
