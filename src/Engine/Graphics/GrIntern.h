// Equal objects are one object: a table of the living ones by all that makes them what they are.
#pragma once

#include <span>
#include <string>
#include <unordered_map>

#include "Engine/Graphics/GrId.h"

// What an object is made of, as bytes. Objects with equal keys are equal.
class GrIdentity {
public:
    template <class T>
    requires std::is_trivially_copyable_v<T> GrIdentity& Add(const T& value) {
        m_bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
        return *this;
    }
    template <class Range>
    GrIdentity& AddAll(const Range& range) {
        Add(uint32_t(std::size(range)));
        for (const auto& value : range) Add(value);
        return *this;
    }
    const std::string& Bytes() const { return m_bytes; }

private:
    std::string m_bytes;
};

// A base for such objects; they leave the table by themselves.
template <class T>
class GrInterned {
public:
    GrInterned() = default;
    GrInterned(const GrInterned&) = delete;

    // The object with this key, made by `make` when there is none.
    template <class Make>
    static GrRef<T> Find(const GrIdentity& key, Make make) {
        auto [at, isNew] = Table().try_emplace(key.Bytes());
        if (isNew) {
            T* object = make();
            at = Table().find(key.Bytes());  // making it may have made others
            at->second = object;
            object->GrInterned::m_key = &at->first;
        }
        return GrRef<T>(at->second);
    }

protected:
    ~GrInterned() {
        if (m_key) Table().erase(std::string(*m_key));
    }

private:
    using Objects = std::unordered_map<std::string, T*>;
    static Objects& Table() {
        static Objects& s_table = *new Objects;
        return s_table;
    }

    const std::string* m_key = nullptr;
};
