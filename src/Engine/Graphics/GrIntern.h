// Interning: equal objects are shared. Each living object is in a table, where its key says everything that the object
// is made of.
#pragma once

#include <span>
#include <string>
#include <unordered_map>
#include <vector>

#include "Engine/Graphics/GrId.h"

// What an object is made of, as bytes. Objects with equal keys are equal.
class GrContentKey {
public:
    // Adds another object by its address. The key keeps that object alive, so no other can get the same address.
    template <class T>
    GrContentKey& Add(const GrRef<T>& object) {
        m_objects.emplace_back(object.get());
        return Add(reinterpret_cast<UserWord>(object.get()));
    }
    template <class T>
    GrContentKey& Add(const T& value) {
        static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
        m_bytes.append(reinterpret_cast<const char*>(&value), sizeof value);
        return *this;
    }
    template <class Range>
    GrContentKey& AddAll(const Range& range) {
        Add(uint32_t(std::size(range)));
        for (const auto& value : range) Add(value);
        return *this;
    }
    const std::string& Bytes() const { return m_bytes; }
    const std::vector<GrRef<HandleObject>>& ReferencedObjects() const { return m_objects; }

private:
    std::string m_bytes;
    std::vector<GrRef<HandleObject>> m_objects;
};

// The base of interned objects. They remove themselves from the table when they are destroyed.
template <class T>
class GrInterned {
public:
    GrInterned() = default;
    GrInterned(const GrInterned&) = delete;

    // Finds the object with this key. If there is none, `make` creates it.
    template <class Make>
    static GrRef<T> Find(const GrContentKey& key, Make make) {
        auto [at, isNew] = Table().try_emplace(key.Bytes());
        if (isNew) {
            T* object = make();
            at = Table().find(key.Bytes());  // `make` may have added other objects, so `at` may be invalid
            at->second = object;
            object->GrInterned::m_key = &at->first;
            object->GrInterned::m_keyObjects = key.ReferencedObjects();
        }
        return GrRef<T>(at->second);
    }

protected:
    ~GrInterned() { RemoveFromTable(); }

    // Removes the object from the table. Its users keep the object, but the next Find with the same key makes a new
    // one.
    void RemoveFromTable() {
        // Erases by a copy of the key, because the key itself is a part of the erased entry.
        if (const std::string* key = std::exchange(m_key, nullptr)) Table().erase(std::string(*key));
    }

private:
    using Objects = std::unordered_map<std::string, T*>;
    static Objects& Table() {
        static Objects& s_table = *new Objects;
        return s_table;
    }

    const std::string* m_key = nullptr;
    std::vector<GrRef<HandleObject>> m_keyObjects;
};
