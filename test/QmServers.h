// Runs the stand-in servers in a process of their own, for tests of their clients.
#pragma once

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <stdexcept>
#include <string>
#include <vector>

class QmServers {
public:
    // Settings as on the command line. The system chooses the port.
    explicit QmServers(std::vector<std::string> settings) {
        std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "QmServers";
        settings.insert(settings.begin(), {program, "Listen.port=0"});
        std::vector<char*> words;
        for (std::string& word : settings) words.push_back(word.data());
        words.push_back(nullptr);

        int ends[2];
        if (pipe2(ends, O_CLOEXEC)) throw std::runtime_error("no pipe");
        m_process = fork();
        if (m_process == 0) {
            prctl(PR_SET_PDEATHSIG, SIGKILL);
            dup2(ends[1], STDOUT_FILENO);
            execv(words[0], words.data());
            _exit(127);
        }
        close(ends[1]);
        m_log = fdopen(ends[0], "r");
        setvbuf(m_log, nullptr, _IONBF, 0);  // no buffer, because poll doesn't see what is in it
        // Long enough for a busy machine, which has to compile the content first.
        constexpr int kLongestStartMs = 300'000;
        std::string line = WaitFor("listening on ", kLongestStartMs);
        port = uint16_t(std::stoi(line.substr(line.rfind(':') + 1)));
    }
    QmServers(const QmServers&) = delete;
    ~QmServers() {
        kill(m_process, SIGKILL);
        waitpid(m_process, nullptr, 0);
        fclose(m_log);
    }

    // Ends them as a computer does that shuts down. Returns whether they have ended in order.
    bool End() {
        siginfo_t end = {};
        kill(m_process, SIGTERM);
        waitid(P_PID, id_t(m_process), &end, WEXITED | WNOWAIT);  // leaves the process to the destructor
        return end.si_code == CLD_EXITED && end.si_status == 0;
    }
    void Hang() { kill(m_process, SIGSTOP); }  // leaves all connections open
    void GoOn() { kill(m_process, SIGCONT); }

    // Waits for the next line of the log that contains `text`, and gives up after `longestSilenceMs` without any line.
    std::string WaitFor(const std::string& text, int longestSilenceMs = 60'000) {
        char line[1024];
        for (pollfd pipe{fileno(m_log), POLLIN, 0}; poll(&pipe, 1, longestSilenceMs) > 0;) {
            if (!fgets(line, sizeof line, m_log))
                throw std::runtime_error("the servers ended before they logged: " + text);
            log += line;
            if (std::string(line).find(text) != std::string::npos) return line;
        }
        throw std::runtime_error("the servers fell silent before they logged: " + text);
    }

    // Returns what the servers have logged since the last call. Long tests have to call this, because the servers wait
    // when nobody reads their log.
    std::string ReadLog() {
        std::string lines;
        char line[1024];
        for (pollfd pipe{fileno(m_log), POLLIN, 0}; poll(&pipe, 1, 0) > 0 && fgets(line, sizeof line, m_log);)
            lines += line;
        return lines;
    }
    // Skips the lines that ReadLog would return. Returns whether one of them contained `text`.
    bool SkipLog(const std::string& text = "\n") { return ReadLog().find(text) != std::string::npos; }

    uint16_t port;
    std::string log;  // all lines that WaitFor has read

private:
    pid_t m_process;
    FILE* m_log;
};
