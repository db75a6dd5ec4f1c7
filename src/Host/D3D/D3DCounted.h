// Reference counting for the classes behind the interfaces. A new object has one reference.
#pragma once

#include <utility>

#include "Host/D3D/D3DGl.h"

template <class Interface>
class D3DCounted : public Interface {
public:
    D3DCounted(const D3DCounted&) = delete;
    D3DCounted& operator=(const D3DCounted&) = delete;

    void AddRef() { ++m_owners; }
    void Release() final {
        if (--m_owners == 0) delete this;
    }

protected:
    D3DCounted() { D3DGlAddContextUser(); }  // every object keeps the OpenGL context alive
    virtual ~D3DCounted() { D3DGlRemoveContextUser(); }

private:
    uint32_t m_owners = 1;
};

// A reference to a counted object, or null.
template <class T>
class D3DRef {
public:
    D3DRef() = default;
    explicit D3DRef(T* object) : m_object(object) {
        if (object) object->AddRef();
    }
    D3DRef(const D3DRef& other) : D3DRef(other.m_object) {}
    D3DRef(D3DRef&& other) noexcept : m_object(std::exchange(other.m_object, nullptr)) {}
    D3DRef& operator=(D3DRef other) noexcept {
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~D3DRef() {
        if (m_object) m_object->Release();
    }

    static D3DRef Take(T* object) {  // takes over the caller's reference
        D3DRef owner;
        owner.m_object = object;
        return owner;
    }
    T* Give() { return std::exchange(m_object, nullptr); }  // the caller has to release the object

    T* Get() const { return m_object; }
    T* operator->() const { return m_object; }
    T& operator*() const { return *m_object; }
    explicit operator bool() const { return m_object; }

private:
    T* m_object = nullptr;
};

// Counts the objects that have to be released before the device is reset.
class D3DVideoMemory {
public:
    explicit D3DVideoMemory(D3DPool pool) : m_isCounted(pool == D3DPOOL_DEFAULT) {
        if (m_isCounted) ++s_count;
    }
    D3DVideoMemory(const D3DVideoMemory&) = delete;
    ~D3DVideoMemory() {
        if (m_isCounted) --s_count;
    }

    static uint32_t GetCount() { return s_count; }

private:
    static inline uint32_t s_count;
    bool m_isCounted;
};
