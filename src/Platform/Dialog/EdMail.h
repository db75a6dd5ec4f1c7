// Mails a crash report, by a small SMTP dialogue of its own.
#pragma once

#include <string>

#include "Host/HostThread.h"

struct EdMail {
    std::string server;        // "host:port"; without a port it is 25
    std::string recipients;    // "a@b.c; d@e.f"
    std::string replyAddress;  // empty: none
    std::string kind, file;    // what failed, and where
    uint32_t line;
    std::string notes;  // the user's
    std::string report;
};

// The thread's exit code is 0 when the mail was sent. It takes as long as the network does.
HostThread* EdMailStart(const EdMail& mail);
