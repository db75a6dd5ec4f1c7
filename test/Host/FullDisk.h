// While this object exists, no file of the process can grow beyond `bytes`, as on a disk that is nearly full.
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

    // From now on, writing more kills the process, without a core dump.
    static void KillOnOverflow() {
        const rlimit none = {};
        setrlimit(RLIMIT_CORE, &none);
        signal(SIGXFSZ, SIG_DFL);
    }

private:
    void (*m_oldEnd)(int) = signal(SIGXFSZ, SIG_IGN);
    rlimit m_old;
};
