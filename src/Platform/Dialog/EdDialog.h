// The window that shows a crash report and mails it. A process that has failed can't be trusted to open a window, so it
// starts the program again just for this.
#pragma once

// Call this at the start of main(). If the process was started to show a report, this shows it and ends the process.
// Otherwise it makes sure that a crash starts such a process.
void EdCrashDialog(int argc, char** argv);
