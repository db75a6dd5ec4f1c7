// Unplugs the only monitor, or plugs it in again, for the window under the mouse. Many monitors count as unplugged
// while they are switched off or sleep. Include this last: X defines very common names.
#pragma once

#define Screen XScreen
#include <X11/extensions/Xrandr.h>
#undef Screen

// SDL 2.26 never frees a monitor that was unplugged. Call this first, so that the leak detector doesn't report that.
extern "C" [[gnu::weak]] void __lsan_disable();  // null without the detector
inline void IgnoreLeaks() {
    if (__lsan_disable) __lsan_disable();
}

// A virtual screen's monitor can't be unplugged. So this sends the window the event that X would send.
inline void PlugMonitor(bool isPlugged) {
    Display* display = XOpenDisplay(nullptr);
    int firstEvent, firstError;
    XRRQueryExtension(display, &firstEvent, &firstError);
    XRRScreenResources* resources = XRRGetScreenResources(display, DefaultRootWindow(display));
    XEvent event{};
    auto& change = reinterpret_cast<XRROutputChangeNotifyEvent&>(event);
    change.type = firstEvent + RRNotify;
    change.subtype = RRNotify_OutputChange;
    change.output = resources->outputs[0];
    change.connection = isPlugged ? RR_Connected : RR_Disconnected;
    XSendEvent(display, PointerWindow, False, NoEventMask, &event);
    XRRFreeScreenResources(resources);
    XCloseDisplay(display);
}
