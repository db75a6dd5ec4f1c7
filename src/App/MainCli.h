// Runs the program, from its start to its end. The first thread starts everything and then waits. The game has a thread
// of its own, which runs everything from the start handler to the quit handler.
#pragma once

int MainRun(int argc, char** argv);
