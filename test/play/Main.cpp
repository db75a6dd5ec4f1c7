// The game as ./play starts it: the players' program, which also tells its problems.
#include "App/MainCli.h"
#include "test/Problems.h"

int main(int argc, char** argv) {
    TellProblems();
    return MainRun(argc, argv);
}
