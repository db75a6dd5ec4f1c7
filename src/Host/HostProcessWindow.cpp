// Brings another process's window to the front, on X.
#include <X11/Xlib.h>

#include <cstdlib>
#include <memory>
#include <optional>

#include "Host/HostProcess.h"

namespace {

using Connection = std::unique_ptr<Display, decltype([](Display* display) { XCloseDisplay(display); })>;
using XMemory = std::unique_ptr<void, decltype([](void* memory) { XFree(memory); })>;

std::optional<unsigned long> GetNumber(Display* display, Window window, const char* property) {
    Atom type;
    int format;
    unsigned long count = 0, bytesAfter;
    unsigned char* data = nullptr;
    XGetWindowProperty(display, window, XInternAtom(display, property, False), 0, 1, False, AnyPropertyType, &type,
                       &format, &count, &bytesAfter, &data);
    XMemory owner(data);
    if (count == 0 || format != 32) return {};
    return *reinterpret_cast<unsigned long*>(data);  // Xlib stores each 32-bit number in a long
}

// Minimized windows count as shown, too: they aren't viewable, but have a WM_STATE.
bool IsShown(Display* display, Window window) {
    XWindowAttributes attributes;
    return XGetWindowAttributes(display, window, &attributes) &&
           (attributes.map_state == IsViewable || GetNumber(display, window, "WM_STATE").value_or(0) != 0);
}

Window FindWindow(Display* display, Window parent, unsigned long process) {
    Window root, above, *children = nullptr;
    unsigned count = 0;
    if (!XQueryTree(display, parent, &root, &above, &children, &count)) return 0;
    XMemory owner(children);
    for (unsigned i = count; i-- > 0;) {  // the topmost window first
        if (GetNumber(display, children[i], "_NET_WM_PID") == process && IsShown(display, children[i]))
            return children[i];
        if (Window found = FindWindow(display, children[i], process)) return found;
    }
    return 0;
}

}  // namespace

HostRaise HostProcessRaiseWindow(int process) {
    Connection display(XOpenDisplay(nullptr));
    if (!display) return HostRaise::kNoScreen;
    // Ignores errors, because windows may close while we look at them. By default, Xlib would end the program.
    auto previous = XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
    Window root = DefaultRootWindow(display.get());
    Window window = FindWindow(display.get(), root, static_cast<unsigned long>(process));
    if (window) {
        XEvent event{};
        event.xclient.type = ClientMessage;
        event.xclient.window = window;
        event.xclient.message_type = XInternAtom(display.get(), "_NET_ACTIVE_WINDOW", False);
        event.xclient.format = 32;
        event.xclient.data.l[0] = 2;        // tells the desktop that the user has asked for the window
        XMapRaised(display.get(), window);  // enough if there is no window manager to get the message
        XSendEvent(display.get(), root, False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
    }
    XSync(display.get(), False);
    XSetErrorHandler(previous);
    if (window) return HostRaise::kDone;
    return getenv("WAYLAND_DISPLAY") ? HostRaise::kUnseen : HostRaise::kNoWindow;
}
