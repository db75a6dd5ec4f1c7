// A sampling profiler: shows how much of a thread's time goes into each of the given functions.
//
//     const Profile::Part parts[] = {{"map", &MapUpdate}, {"figures", &AvDraw}};
//     Profile profile(parts);      // starts sampling
//     ...
//     profile.Report(state);       // in percent; "rest" is the time outside all parts
#pragma once

#include <benchmark/benchmark.h>
#include <dlfcn.h>
#include <unistd.h>

#include <csignal>
#include <ctime>
#include <optional>
#include <span>
#include <string>
#include <vector>

class Profile {
public:
    struct Part {
        template <class Function>
        Part(const char* itsName, Function* itsFunction)
            : name(itsName), function(reinterpret_cast<const void*>(itsFunction)) {}
        const char* name;
        const void* function;
    };

    explicit Profile(std::span<const Part> parts) : m_parts(parts.begin(), parts.end()) {
        s_addresses.reserve(kMost);
        s_addresses.clear();
        struct sigaction action = {};
        action.sa_handler = OnSample;
        action.sa_flags = SA_RESTART;
        sigaction(SIGPROF, &action, nullptr);
        sigevent event = {};
        event.sigev_notify = SIGEV_THREAD_ID;
        event.sigev_signo = SIGPROF;
        event._sigev_un._tid = gettid();
        timer_create(CLOCK_THREAD_CPUTIME_ID, &event, &m_timer.emplace());
        const itimerspec each = {{0, 1'000'000}, {0, 1'000'000}};
        timer_settime(*m_timer, 0, &each, nullptr);
    }
    ~Profile() { Stop(); }

    // Reports each part's share of the samples. If parts call each other, a sample belongs to the innermost one.
    void Report(benchmark::State& state) {
        Stop();
        std::vector<double> counts(m_parts.size() + 1);
        double samples = 0;
        for (size_t at = 0; at < s_addresses.size(); ++at, ++samples) {
            size_t found = m_parts.size();
            for (; s_addresses[at]; ++at)
                if (found == m_parts.size()) found = Find(s_addresses[at]);
            ++counts[found];
        }
        for (size_t i = 0; i < counts.size(); ++i)
            state.counters[i < m_parts.size() ? std::string("% ") + m_parts[i].name : "% rest"] =
                100 * counts[i] / samples;
    }

private:
    static constexpr size_t kMost = 2'000'000, kDeepest = 100;

    void Stop() {
        if (m_timer) timer_delete(*m_timer);
        m_timer.reset();
    }
    size_t Find(const void* address) const {
        Dl_info info;
        if (!dladdr(address, &info)) return m_parts.size();
        size_t part = 0;
        while (part < m_parts.size() && m_parts[part].function != info.dli_saddr) ++part;
        return part;
    }

    // Follows the frame pointers, from the signal handler's stack frame to those of its callers. Each stack frame
    // begins with the address of the caller's stack frame, followed by the return address.
    static void OnSample(int) {
        struct Frame {
            const Frame* caller;
            const void* wayBack;
        };
        if (s_addresses.size() + kDeepest >= kMost) return;
        const auto* frame = static_cast<const Frame*>(__builtin_frame_address(0));
        for (size_t depth = 1; depth < kDeepest && frame->wayBack; ++depth) {
            s_addresses.push_back(frame->wayBack);
            const Frame* caller = frame->caller;
            constexpr ptrdiff_t kLongest = 1 << 20;
            if (caller <= frame ||
                reinterpret_cast<const char*>(caller) - reinterpret_cast<const char*>(frame) > kLongest)
                break;
            frame = caller;
        }
        s_addresses.push_back(nullptr);
    }

    // The return addresses of all samples, with a null after each sample.
    static inline std::vector<const void*> s_addresses;
    std::vector<Part> m_parts;
    std::optional<timer_t> m_timer;  // optional because the first timer's id is 0
};
