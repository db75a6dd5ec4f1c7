#include "App/MainCli.h"

int main(int argc, char** argv) { return MainRunClient(argc, argv); }
