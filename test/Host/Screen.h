// A virtual screen for a test, with a mouse and a keyboard that the test controls.
#pragma once

#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <sstream>
#include <string>
#include <vector>

class Screen {
public:
    explicit Screen(const char* size = "1280x720x24") {
        int ends[2];
        if (pipe(ends) != 0) std::abort();
        m_server =
            Start("Xvfb -noreset -nolisten tcp -dpi 96 -displayfd " + std::to_string(ends[1]) + " -screen 0 " + size);
        close(ends[1]);
        for (char c; read(ends[0], &c, 1) == 1 && c != '\n';) m_name += c;
        close(ends[0]);
        Choose();
        setenv("SDL_VIDEODRIVER", "x11", 1);
        unsetenv("WAYLAND_DISPLAY");  // otherwise, programs could open their windows on the developer's desktop
        // Keeps D-Bus from forking to start a session bus. With the sanitizers' allocator, this fork can hang.
        setenv("DBUS_SESSION_BUS_ADDRESS", "disabled:", 1);
    }
    ~Screen() {
        kill(m_server, SIGTERM);
        waitpid(m_server, nullptr, 0);
    }

    void Choose() const { setenv("DISPLAY", m_name.c_str(), 1); }  // makes later programs start on this screen

    // Real events from outside: Use("mousemove 20 30 click 1"), Use("key Return").
    void Use(const std::string& actions) { waitpid(Start("xdotool " + actions), nullptr, 0); }
    // Sets the keyboard's layouts and options: SetLayout("us,fr"), SetLayout("us -option caps:escape").
    void SetLayout(const std::string& layout) { waitpid(Start("setxkbmap -option -layout " + layout), nullptr, 0); }
    // Changes the screen as the desktop's settings do: Arrange("--output screen --mode 800x600").
    void Arrange(const std::string& changes) { waitpid(Start("xrandr " + changes), nullptr, 0); }
    void PretendWindowManager() {
        waitpid(Start("xprop -root -f _NET_SUPPORTING_WM_CHECK 32x -set _NET_SUPPORTING_WM_CHECK 1"), nullptr, 0);
    }
    // Sets a window's state as a window manager does: SetState("Title", "_NET_WM_STATE_HIDDEN").
    void SetState(const std::string& window, const std::string& state) {
        waitpid(Start("xprop -name " + window + " -f _NET_WM_STATE 32a -set _NET_WM_STATE " + state), nullptr, 0);
    }
    // Sets the widths of a window's frame, left, right, top and bottom: SetFrame("Title", "1,1,20,1").
    void SetFrame(const std::string& window, const std::string& widths) {
        waitpid(Start("xprop -name " + window + " -f _NET_FRAME_EXTENTS 32c -set _NET_FRAME_EXTENTS " + widths),
                nullptr, 0);
    }

private:
    static pid_t Start(const std::string& command) {
        std::istringstream stream(command);
        std::vector<std::string> words;
        for (std::string word; stream >> word;) words.push_back(word);
        std::vector<char*> arguments;
        for (std::string& word : words) arguments.push_back(word.data());
        arguments.push_back(nullptr);
        pid_t process = fork();
        if (process != 0) return process;
        prctl(PR_SET_PDEATHSIG, SIGKILL);  // a failed test must not leave the process behind
        freopen("/dev/null", "w", stderr);
        execvp(arguments[0], arguments.data());
        _exit(127);
    }

    pid_t m_server;
    std::string m_name = ":";
};
