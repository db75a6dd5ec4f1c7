// Finds out which copy of the program this is: the installed copy runs the game, any other copy installs it.
#pragma once

bool MainInstCheck();        // may ask the player what to do. False: end the program
bool MainIsInstalledCopy();  // valid after MainInstCheck
