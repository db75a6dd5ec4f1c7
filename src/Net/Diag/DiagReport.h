// The steps of the diagnostics, and the report that they write.
#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

// Whom to ask. A host may have a port behind a colon.
struct DiagHosts {
    std::u16string webPage;  // shows the address that it is asked from
    std::vector<std::u16string> servers;
    std::vector<uint32_t> ports;  // of the servers
    std::u16string traced;
};
const DiagHosts& DiagBuildHosts();

constexpr uint32_t kDiagSteps = 6;
const char* DiagStepLabel(uint32_t step);

struct DiagProgress {
    std::atomic<uint32_t> step = 0;  // that is under way; kDiagSteps: the report is complete
    std::atomic<bool> isCancelled = false;
};
std::string DiagCollect(const DiagHosts& hosts, DiagProgress& progress);
