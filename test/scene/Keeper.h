// A base for objects with many handles. Its destructor closes them, the newest first.
#pragma once

#include <vector>

#include "Base/rtl/Handle.h"

class Keeper {
public:
    Keeper() = default;
    Keeper(const Keeper&) = delete;
    ~Keeper() {
        for (; !m_handles.empty(); m_handles.pop_back()) HandleClose(m_handles.back());
    }

protected:
    template <class Handle>
    Handle Keep(Handle handle) {
        m_handles.push_back(handle);
        return handle;
    }

private:
    std::vector<HandleRec*> m_handles;
};
