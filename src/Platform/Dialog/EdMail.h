// Mails a crash report, with a small SMTP client of its own.
#pragma once

#include <string>

#include "Host/HostThread.h"

struct EdMail {
    std::string server;        // "host:port"; the default port is 25
    std::string recipients;    // "a@b.c; d@e.f"
    std::string replyAddress;  // empty: the user gave none
    std::string kind, file;    // what failed, and where
    uint32_t line;
    std::string notes;  // written by the user
    std::string report;
};

// Starts a thread that sends the mail. Its exit code is 0 if the mail was sent. There is no time limit.
HostThread* EdMailStart(const EdMail& mail);
