// Another program on the test's screen, to copy from and to paste into. It has its own connection to the X server, so a
// text really has to pass through the clipboard.
#pragma once

#include <sys/types.h>

#include <functional>
#include <string>

class OtherProgram {
public:
    ~OtherProgram() { Stop(); }

    void Copy(const std::string& text);  // offers the text until another program copies something
    // Asks for the clipboard's text. If the test itself has copied this text, the test has to keep handling events
    // until HasPasted.
    void Paste();
    bool HasPasted() const;
    std::string TakePasted() const { return Read(1000); }

private:
    void Start(const std::function<void(int output)>& work);
    void Stop();
    std::string Read(size_t longest) const;

    pid_t m_process = 0;
    int m_input = 0;
};
