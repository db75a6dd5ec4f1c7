// Recursive locks. They are constant-initialised, so they work before main() and in exit handlers.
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
    // Leave releases the lock early, for instance to call other modules. Enter takes it again.
    void Leave() { m_lock.unlock(); }
    void Enter() { m_lock.lock(); }

private:
    std::unique_lock<std::recursive_mutex> m_lock;
};
