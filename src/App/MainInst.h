// Which copy of the program this is: the installed one plays, any other one installs.
#pragma once

bool MainInstCheck();        // may ask the player. False: there is nothing to do here any more
bool MainIsInstalledCopy();  // after the check
