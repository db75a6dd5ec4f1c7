// The program from its start to its end. The first thread starts everything and then waits; the game runs on a thread
// of its own, from the start handler to the quit handler.
#pragma once

int MainRunClient(int argc, char** argv);
