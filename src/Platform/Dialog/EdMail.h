// Mails a crash report. This is a small SMTP client of the program's own.
#pragma once

#include <string>

#include "Host/HostThread.h"

struct EdMail {
    std::string server;        // "host:port"; the default port is 25
    std::string recipients;    // "a@b.c; d@e.f"
    std::string replyAddress;  // empty: the user hasn't given an address
    std::string kind, file;    // the kind of the failure, and the source file where it happened
    uint32_t line;
    std::string notes;  // the notes that the user has written
    std::string report;
};

// Starts a thread that sends the mail. The thread's exit code is 0 if the mail was sent. There is no time limit.
HostThread* EdMailStart(const EdMail& mail);
