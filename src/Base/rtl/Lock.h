// Locks. Recursive, constant-initialised: ready before main() and still there in the exit handlers.
#pragma once

#include <mutex>

struct OsCriticalSection {
    std::recursive_mutex mutex;
};

inline void OsCriticalSectionEnter(OsCriticalSection& section) { section.mutex.lock(); }
inline void OsCriticalSectionLeave(OsCriticalSection& section) { section.mutex.unlock(); }

// Holds a lock to the end of the block:  OsLockGuard hold(s_timerLock);
class [[nodiscard]] OsLockGuard {
public:
    explicit OsLockGuard(OsCriticalSection& section) : m_lock(section.mutex) {}
    void Leave() { m_lock.unlock(); }  // to call out, and
    void Enter() { m_lock.lock(); }    // back in again

private:
    std::unique_lock<std::recursive_mutex> m_lock;
};
