#include "test/Engine/Controls/OtherProgram.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>
#include <poll.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdlib>

namespace {

void Write(int output, const std::string& text) {
    if (write(output, text.data(), text.size()) < 0) _exit(1);
}

class Clipboard {
public:
    void Own() {
        XSetSelectionOwner(m_display, m_clipboard, m_window, CurrentTime);
        XSync(m_display, False);
    }
    void Offer(const std::string& text) {
        for (XEvent event; XNextEvent(m_display, &event), event.type != SelectionClear;)
            if (event.type == SelectionRequest) Answer(event.xselectionrequest, text);
    }

    std::string Ask() {
        XConvertSelection(m_display, m_clipboard, m_utf8, m_clipboard, m_window, CurrentTime);
        XEvent event;
        do XNextEvent(m_display, &event);
        while (event.type != SelectionNotify);
        if (event.xselection.property == None) return "nothing";
        Atom type;
        int format;
        unsigned long count, left;
        unsigned char* data;
        XGetWindowProperty(m_display, m_window, m_clipboard, 0, 1000, True, AnyPropertyType, &type, &format, &count,
                           &left, &data);
        return {reinterpret_cast<char*>(data), count};
    }

private:
    void Answer(const XSelectionRequestEvent& request, const std::string& text) {
        XEvent answer = {};
        answer.xselection.type = SelectionNotify;
        answer.xselection.requestor = request.requestor;
        answer.xselection.selection = request.selection;
        answer.xselection.target = request.target;
        answer.xselection.time = request.time;
        auto put = [&](Atom type, int format, const void* data, size_t count) {
            answer.xselection.property = request.property;
            XChangeProperty(m_display, request.requestor, request.property, type, format, PropModeReplace,
                            static_cast<const unsigned char*>(data), int(count));
        };
        if (request.target == m_utf8) put(m_utf8, 8, text.data(), text.size());
        if (request.target == m_targets) put(XA_ATOM, 32, &m_utf8, 1);
        XSendEvent(m_display, request.requestor, False, NoEventMask, &answer);
        XFlush(m_display);
    }

    Display* m_display = XOpenDisplay(nullptr);
    Window m_window = XCreateSimpleWindow(m_display, DefaultRootWindow(m_display), 0, 0, 1, 1, 0, 0, 0);
    Atom m_clipboard = XInternAtom(m_display, "CLIPBOARD", False);
    Atom m_utf8 = XInternAtom(m_display, "UTF8_STRING", False);
    Atom m_targets = XInternAtom(m_display, "TARGETS", False);
};

}  // namespace

void OtherProgram::Copy(const std::string& text) {
    Start([&](int output) {
        Clipboard clipboard;
        clipboard.Own();
        Write(output, "!");
        clipboard.Offer(text);
    });
    Read(1);
}

void OtherProgram::Paste() {
    Start([](int output) { Write(output, Clipboard().Ask()); });
}

bool OtherProgram::HasPasted() const {
    pollfd input = {m_input, POLLIN, 0};
    return poll(&input, 1, 0) == 1;
}

void OtherProgram::Start(const std::function<void(int output)>& work) {
    Stop();
    int ends[2];
    if (pipe(ends) != 0) std::abort();
    m_process = fork();
    if (m_process == 0) {
        prctl(PR_SET_PDEATHSIG, SIGKILL);  // a failed test must not leave the process behind
        work(ends[1]);
        _exit(0);
    }
    close(ends[1]);
    m_input = ends[0];
}

void OtherProgram::Stop() {
    if (!m_process) return;
    kill(m_process, SIGKILL);
    waitpid(m_process, nullptr, 0);
    close(m_input);
    m_process = 0;
}

std::string OtherProgram::Read(size_t longest) const {
    std::string text(longest, '\0');
    text.resize(size_t(std::max<ssize_t>(read(m_input, text.data(), longest), 0)));
    return text;
}
