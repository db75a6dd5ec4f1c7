// The steps of the diagnostics, and the report that they write.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

// The hosts to contact. A name may end in a colon and a port.
struct DiagHosts {
    std::u16string ipEchoHost;  // a web host whose page shows the caller's own address
    std::vector<std::u16string> servers;
    std::vector<uint32_t> ports;  // to try on each of the servers
    std::u16string traced;        // the host to which the network path is traced
};
const DiagHosts& DiagGetHosts();

constexpr uint32_t kDiagSteps = 6;
const char* DiagStepLabel(uint32_t step);

struct DiagProgress {
    std::atomic<uint32_t> step = 0;  // the current step; kDiagSteps: the report is complete
    std::atomic<bool> isCancelled = false;
};
std::string DiagCollect(const DiagHosts& hosts, DiagProgress& progress);
