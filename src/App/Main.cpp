#include "App/MainCli.h"

int main(int argc, char** argv) { return MainRun(argc, argv); }
