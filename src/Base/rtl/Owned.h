// A handle that closes itself. It converts to the plain handle, and may be null.
//
//     Owned texture(GrTextureLoad(name));
//     Owned<HGrModel> model;
//     model.Reset(GrModelCreate(parts));
#pragma once

#include <utility>

#include "Base/rtl/Handle.h"

template <class H>
class Owned {
public:
    Owned() = default;
    explicit Owned(H handle) : m_handle(handle) {}
    Owned(Owned&& other) noexcept : m_handle(other.Release()) {}
    Owned& operator=(Owned&& other) noexcept {
        Reset(other.Release());
        return *this;
    }
    ~Owned() { HandleCloseSafe(m_handle); }

    operator H() const { return m_handle; }
    H Get() const { return m_handle; }
    void Reset(H handle = nullptr) { HandleCloseSafe(std::exchange(m_handle, handle)); }
    H Release() { return std::exchange(m_handle, nullptr); }

private:
    H m_handle = nullptr;
};
