// The objects that a back-end refers to by id, and marks that say which devices hold copies of them. Also what textures
// and materials share for reading their files.
#pragma once

#include <span>

#include "Base/rtl/IdMgr.h"
#include "Engine/Graphics/GrTypes.h"

// Whether to wait for a file that is still being read.
enum class GrWait { kNever, kForFile };

class GrIdObject : public HandleObject {
public:
    explicit GrIdObject(GrIdType type);
    ~GrIdObject() override;  // devices drop their copies, and the id can be used again

    GrIdType Type() const { return m_type; }
    uint32_t Id() const { return m_id; }

private:
    GrIdType m_type;
    uint32_t m_id;
};

// A counted reference to an object. Handles are counted, too. T may be an incomplete type.
template <class T>
class GrRef {
public:
    GrRef() = default;
    explicit GrRef(T* object) : m_object(object) { AddReference(); }
    GrRef(const GrRef& other) : m_object(other.m_object) { AddReference(); }
    GrRef(GrRef&& other) noexcept : m_object(other.m_object) { other.m_object = nullptr; }
    GrRef& operator=(GrRef other) noexcept {
        std::swap(m_object, other.m_object);
        return *this;
    }
    ~GrRef() {
        if (!m_object) return;
        EdCheck(m_object->references > 0);
        if (--m_object->references == 0) delete m_object;
    }

    T* get() const { return static_cast<T*>(m_object); }
    T* operator->() const { return get(); }
    T& operator*() const { return *get(); }
    explicit operator bool() const { return m_object != nullptr; }
    bool operator==(const GrRef&) const = default;

private:
    void AddReference() {
        if (m_object) ++m_object->references;
    }

    HandleObject* m_object = nullptr;
};

// Finds an object by its id. An id that isn't in use is fatal.
GrIdObject* GrIdLookup(GrIdType type, uint32_t id);
bool GrIdExists(GrIdType type, uint32_t id);
template <class T, GrIdType Type>
T& GrIdGet(GrId<Type> id) {
    return *static_cast<T*>(GrIdLookup(Type, id.value));
}

// Returns the object behind a handle. A handle of another type is fatal.
GrIdObject* GrIdObjectFromHandle(GrIdType type, const HandleRec* handle);
template <class T>
T& GrObject(GrIdType type, const HandleRec* handle) {
    return *static_cast<T*>(GrIdObjectFromHandle(type, handle));
}

// Remembers that the device's back-end holds a copy of the object.
void GrIdMark(GrDeviceId device, GrIdType type, uint32_t id);
void GrIdInvalidate(GrIdType type, uint32_t id);  // every device that holds a copy drops it
void GrIdFreeDevice(GrDeviceId device);

// Marks textures that the device's next frame needs, whether or not it holds copies. `mask` has a bit for each entry of
// `textures`. If there are more than 31 entries, all are marked.
void GrIdMarkTextures(GrDeviceId device, std::span<const GrTextureId> textures, uint32_t mask);
void GrIdSendTextureMarks(GrDeviceId device);
void GrIdClearTextureMarks(GrDeviceId device);
// Tells the devices that hold a copy of the texture which part of it has changed: left, top, right and bottom.
void GrIdNotifyTexture(GrTextureId texture, const int32_t (&rect)[4]);

// A shader constant's name gets a number, which stays the same until the program ends. `registers` is the constant's
// size. It is only used to log when callers disagree; the smaller size stays.
uint32_t GrMaterialConstRegister(const char* name, uint32_t registers);
uint32_t GrMaterialConstGet(const char* name);  // for a constant of one register
const char* GrMaterialConstGetName(uint32_t id);
