// Which copy of the program this is: the installed one plays, any other one installs.
#pragma once

bool MainInstCheck();        // may ask the player what to do. False: end the program
bool MainIsInstalledCopy();  // valid after MainInstCheck
