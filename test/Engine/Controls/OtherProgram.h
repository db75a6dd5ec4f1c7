// Another program on the test's screen, to copy from and to paste into. It speaks to the X server by itself, so that a
// text doesn't merely come back the way it went.
#pragma once

#include <sys/types.h>

#include <functional>
#include <string>

class OtherProgram {
public:
    ~OtherProgram() { Stop(); }

    void Copy(const std::string& text);  // and offer it until somebody else copies
    // The text comes when its owner has taken note: the test's own program goes on until then.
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
