// The window that shows a crash report and mails it. A process that has failed can't be trusted to open a window, so it
// starts the program again only for this window.
#pragma once

// Call this at the start of main(). If the process was started to show a report, this function shows the report and
// ends the process. Otherwise, the function makes sure that a crash starts such a process.
void EdCrashDialog(int argc, char** argv);
