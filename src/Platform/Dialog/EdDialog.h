// The window that shows a crash report and mails it. A process that fails can't be trusted with a window any more, so
// it starts the program anew, only for this.
#pragma once

// At the start of main(). In a process that was started to show a report, this does so and ends the process. In any
// other it lets crashes open that window.
void EdCrashDialog(int argc, char** argv);
