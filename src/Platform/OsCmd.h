// The command line with which the program was started.
#pragma once

#include <span>
#include <string>

// main() calls this first. It copies the command line and erases the password from argv, which every user can read.
void OsCmdStoreAndHidePassword(int argc, char** argv);

// Returns the command line as one text: the program's path first, and words that contain spaces in double quotes. Empty
// before OsCmdStoreAndHidePassword.
const char16_t* OsCmdGetLine();
std::span<const std::string> OsCmdGetWords();  // for starting the program again
// Erases the command line, as crash reports may include any memory. Call it when the program won't be started again.
void OsCmdForget();
