#include "Net/Diag/DiagReport.h"

#include <algorithm>
#include <future>

#include "Base/rtl/DnsName.h"
#include "Base/rtl/Product.h"
#include "Base/rtl/Str.h"
#include "Base/rtl/Time.h"
#include "Host/HostProcess.h"
#include "Host/HostSystem.h"
#include "Net/Diag/DiagTalk.h"

namespace {

using Command = std::vector<std::string>;

constexpr const char* kLabels[kDiagSteps] = {
    "Gathering adapter settings",   "Detecting network connections", "Discovering external address",
    "Checking server connectivity", "Tracing network paths",         "Running DirectX diagnostic",
};

constexpr uint32_t kWebPort = 80;

std::u16string ServerHostName(const char16_t* service, uint32_t number) {
    char16_t name[128];
    constexpr uint32_t kDomain = 0, kNoSubNumber = 1, kNoFlags = 0;  // names leave out a sub-number of 1
    DnsNameBuild(kDomain, service, number, kNoSubNumber, name, std::size(name), kNoFlags);
    return name;
}

std::string ToText(const char16_t* text) {
    char narrow[512];
    StrToAnsi(narrow, text, sizeof narrow);
    return narrow;
}
std::string ToText(const SocketAddress& address, ExeAddrFormat format) {
    char16_t text[64];
    ExeAddrToString(address, text, std::size(text), format);
    return ToText(text);
}

class Report {
public:
    Report(const DiagHosts& hosts, DiagProgress& progress) : m_hosts(hosts), m_progress(progress) {}
    std::string Write();

private:
    template <class... Args>
    void Add(const char* format, const Args&... args) {
        char text[1024];
        StrPrintfA(text, sizeof text, format, args...);
        m_text += text;
    }
    void AddHeader(const char* name);
    void Run(uint32_t step);
    std::string RunCommand(const Command& command) const;
    void FindOwnAddress();
    void ConnectToServers();
    void TracePath();
    std::vector<SocketAddress> LookUp(const std::u16string& host, uint32_t port);

    const DiagHosts& m_hosts;
    DiagProgress& m_progress;
    std::string m_text;
};

std::string Report::Write() {
    Add(PUBLISHER " diagnostic utility [%u]\n\n%s\n\n", BuildNumber(), HostSystemName().c_str());
    for (uint32_t step = 0; step < kDiagSteps && !m_progress.isCancelled; ++step) {
        m_progress.step = step;
        AddHeader(kLabels[step]);
        uint32_t start = ExeTimeMs();
        Run(step);
        Add("Completed in %3.2f seconds\n\n", (ExeTimeMs() - start) * 0.001);
    }
    AddHeader("Result");
    Add("Test %s\n<EOF>\n", m_progress.isCancelled ? "canceled" : "complete");
    return std::move(m_text);
}

void Report::AddHeader(const char* name) {
    std::string line(78, '=');
    Add("\n%s\n= %s\n%s\n", line.c_str(), name, line.c_str());
}

void Report::Run(uint32_t step) {
    switch (step) {  // in the order of kLabels
        case 0: m_text += RunCommand({"ip", "address"}); break;
        case 1: m_text += RunCommand({"ss", "-n", "-t", "-u"}); break;
        case 2: FindOwnAddress(); break;
        case 3: ConnectToServers(); break;
        case 4: TracePath(); break;
        case 5: m_text += RunCommand({"glxinfo", "-B"}); break;  // describes the graphics card and its driver
    }
}

std::string Report::RunCommand(const Command& command) const {
    std::string line;
    for (const std::string& word : command) line += (line.empty() ? "" : " ") + word;
    std::string text = "*--> " + line + " <--*\n";
    int exitCode;
    HostError error = HostProcessRun(command, text, m_progress.isCancelled, exitCode);
    char end[512] = "";
    if (error != kHostOk)
        StrPrintfA(end, sizeof end, "Exec() failed %u\n%s\n", error, HostErrorText(error).c_str());
    else if (exitCode > 0)  // below 0: the command was killed
        StrPrintfA(end, sizeof end, "'%s' exit code %d\n", line.c_str(), exitCode);
    return text + end;
}

std::vector<SocketAddress> Report::LookUp(const std::u16string& host, uint32_t port) {
    std::vector<SocketAddress> addresses = DiagLookUp(host, port, m_progress.isCancelled);
    if (addresses.empty()) Add("%s - address lookup failed\n", host.c_str());
    return addresses;
}

void Report::FindOwnAddress() {
    std::vector<SocketAddress> addresses = LookUp(m_hosts.ipEchoHost, kWebPort);
    if (addresses.empty()) return;
    std::string name = ToText(m_hosts.ipEchoHost.c_str());
    std::vector<DiagConnection> connections = {{.address = addresses[0]}};
    DiagConnectAll(connections, "GET /index.html HTTP/1.1\r\nHost: " + name + "\r\n\r\n", m_progress.isCancelled);
    if (!connections[0].isConnected) return Add("Connect failed\n");

    constexpr std::string_view kStart = "<body>", kEnd = "</body>";
    const std::string& page = connections[0].answer;
    size_t start = page.find(kStart), end = page.find(kEnd, start);
    if (start == page.npos || end == page.npos) return Add("Invalid http response\n");
    start += kStart.size();
    m_text += page.substr(start, end - start) + "\n\n";
}

void Report::ConnectToServers() {
    for (const std::u16string& host : m_hosts.servers) {
        if (m_progress.isCancelled) return;
        std::vector<SocketAddress> addresses = LookUp(host, ProductPort());  // the port is replaced below
        if (addresses.empty()) continue;
        std::vector<DiagConnection> connections;
        for (uint32_t port : m_hosts.ports)
            for (SocketAddress& address : addresses) {
                SocketHtons(uint16_t(port), address);
                connections.push_back({.address = address});
            }
        DiagConnectAll(connections, {}, m_progress.isCancelled);
        Add("%s\n", host.c_str());
        for (const DiagConnection& connection : connections)
            Add("%20s - connect %s\n", ToText(connection.address, ExeAddrFormat::kHostAndPort).c_str(),
                connection.isConnected ? "succeeded" : "failed");
        Add("\n");
    }
}

void Report::TracePath() {
    std::vector<std::future<std::string>> traces;
    for (const SocketAddress& address : LookUp(m_hosts.traced, kWebPort))  // the port doesn't matter here
        traces.push_back(std::async(std::launch::async, &Report::RunCommand, this,
                                    Command{"tracepath", "-n", ToText(address, ExeAddrFormat::kHost)}));
    for (std::future<std::string>& trace : traces) m_text += trace.get();
}

}  // namespace

const DiagHosts& DiagGetHosts() {
    static const DiagHosts s_hosts = {
        .ipEchoHost = kConnectionTestHost,
        .servers = {ServerHostName(u"Auth", 1), ServerHostName(u"File", 1), ServerHostName(u"File", 2)},
        .ports = {ProductPort(), kWebPort},
        .traced = ServerHostName(u"Auth", 1),
    };
    return s_hosts;
}

const char* DiagStepLabel(uint32_t step) { return kLabels[step]; }

std::string DiagCollect(const DiagHosts& hosts, DiagProgress& progress) { return Report(hosts, progress).Write(); }
