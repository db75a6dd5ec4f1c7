// The command line that the program was started with.
#pragma once

#include <span>
#include <string>

// The first thing that main() does. It keeps a copy and takes the password out of argv, where every user can read it.
void OsCmdStart(int argc, char** argv);

// As one text: the program's path first, words with blanks in double quotes. Empty before OsCmdStart.
const char16_t* OsCmdGetLine();
std::span<const std::string> OsCmdGetWords();  // uncut, to start the program again
void OsCmdForget();                            // once nothing will start it again: crash reports show all memory
