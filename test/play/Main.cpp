// The game as ./play starts it: the players' program, but it trusts the sample's servers, and prints its problems.
#include "App/MainCli.h"
#include "Net/Msg/Msg.h"
#include "sample/servers/Common/SampleKey.h"
#include "test/Problems.h"

int main(int argc, char** argv) {
    TellProblems();
    MsgSetServerKey(kSamplePublicKey);
    return MainRunClient(argc, argv);
}
