#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "Net/Diag/DiagReport.h"
#include "test/Platform/LoopbackServer.h"

namespace {

std::u16string ToWide(const std::string& text) { return std::filesystem::path(text).u16string(); }

class DiagReport : public ::testing::Test {
protected:
    DiagReport() {
        std::ofstream(m_names) << "127.0.0.1 page.test\n127.0.0.1 server.test\n";
        setenv("QM_HOSTS", m_names.c_str(), 1);
    }
    ~DiagReport() override { std::filesystem::remove(m_names); }

    std::filesystem::path m_names = std::filesystem::temp_directory_path() / ("diag." + std::to_string(getpid()));
};

TEST_F(DiagReport, ListsWhatAnswersAndWhatDoesNot) {
    LoopbackServer page, server;
    uint32_t port = ExeAddrGetPort(server.Address()), closed = [] {
        LoopbackServer gone;
        return ExeAddrGetPort(gone.Address());
    }();
    std::string request;
    std::thread web([&] {
        LoopbackPeer peer(page.Accept());
        request = peer.Receive(1000);
        peer.Send("HTTP/1.1 200 OK\r\n\r\n<html><body>You are 1.2.3.4</body></html>");
    });
    DiagHosts hosts = {.ipEchoHost = ToWide("page.test:" + std::to_string(ExeAddrGetPort(page.Address()))),
                       .servers = {u"server.test", u"nobody.invalid"},
                       .ports = {port, closed},
                       .traced = u"nobody.invalid"};
    DiagProgress progress;
    std::string report = DiagCollect(hosts, progress);
    web.join();
    EXPECT_EQ(request.find("GET /index.html HTTP/1.1\r\nHost: page.test"), 0u);
    for (std::string text :
         {"\nYou are 1.2.3.4\n", "nobody.invalid - address lookup failed\n", "Test complete\n<EOF>\n"})
        EXPECT_NE(report.find(text), report.npos) << text;
    EXPECT_NE(report.find("127.0.0.1:" + std::to_string(port) + " - connect succeeded\n"), report.npos);
    EXPECT_NE(report.find("127.0.0.1:" + std::to_string(closed) + " - connect failed\n"), report.npos);
}

TEST_F(DiagReport, StopsReadingAnEndlessPage) {
    LoopbackServer page;
    std::thread web([&] {
        LoopbackPeer peer(page.Accept());
        peer.Receive(1000);
        peer.Send("<body>" + std::string(10'000'000, 'x') + "</body>");
    });
    DiagProgress progress;
    std::string report =
        DiagCollect({.ipEchoHost = ToWide("page.test:" + std::to_string(ExeAddrGetPort(page.Address()))),
                     .traced = u"nobody.invalid"},
                    progress);
    web.join();
    EXPECT_NE(report.find("Invalid http response\n"), report.npos);
}

TEST_F(DiagReport, StopsWhenTheUserCancelsIt) {
    LoopbackServer silent;
    DiagHosts hosts = {.ipEchoHost = ToWide("page.test:" + std::to_string(ExeAddrGetPort(silent.Address())))};
    DiagProgress progress;
    std::thread user([&] {
        LoopbackPeer peer(silent.Accept());
        progress.isCancelled = true;
        peer.Receive(1000);
        peer.Receive(1000);
    });
    std::string report = DiagCollect(hosts, progress);
    user.join();
    EXPECT_EQ(progress.step, 2u);
    EXPECT_NE(report.find("Test canceled\n<EOF>\n"), report.npos);
}

}  // namespace
