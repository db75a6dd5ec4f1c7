// While it lives, no file of this process grows beyond some bytes, as on a disk that is nearly full.
#pragma once

#include <signal.h>
#include <sys/resource.h>

class FullDisk {
public:
    explicit FullDisk(rlim_t bytes = 0) {
        getrlimit(RLIMIT_FSIZE, &m_old);
        const rlimit small = {bytes, m_old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &small);
    }
    ~FullDisk() {
        setrlimit(RLIMIT_FSIZE, &m_old);
        signal(SIGXFSZ, m_oldEnd);
    }

    // The process is killed when it writes more, and leaves no dump.
    static void Kills() {
        const rlimit none = {};
        setrlimit(RLIMIT_CORE, &none);
        signal(SIGXFSZ, SIG_DFL);
    }

private:
    void (*m_oldEnd)(int) = signal(SIGXFSZ, SIG_IGN);
    rlimit m_old;
};
