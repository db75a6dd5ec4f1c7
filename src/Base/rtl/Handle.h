// Typed handles, through which modules use each other's objects. Each handle is one reference to its object, which is
// destroyed when its last handle closes. A handle has a key that stands for the type of its object, and every look-up
// names the key that it expects. A look-up with the wrong key, or with a closed handle, is fatal.
//
//     struct HFileRec : HandleRec {};          // the type that other modules see
//     using HFile = HFileRec*;
//     HFile file = HandleCreate<HFile>(new FileObject, "HFile", HandleKey("file"));
//     FileObject* object = HandleGet<FileObject>(file, HandleKey("file"));
#pragma once

#include "Base/rtl/EdAssert.h"
#include "Base/rtl/Types.h"

class HandleObject {
public:
    HandleObject() = default;
    HandleObject(const HandleObject&) = delete;
    virtual ~HandleObject() { EdCheck(references == 0); }

    uint32_t references = 0;  // the object's open handles
};

struct HandleRec {
    using ClosedCallback = void (*)(HandleRec* handle);
    using DuplicatedCallback = void (*)(HandleRec* from, HandleRec* to);

    HandleObject* object;  // null once closed
    const char* typeName;
    uint32_t accessKey;               // 0: any key is accepted
    ClosedCallback onClosed;          // may be null
    DuplicatedCallback onDuplicated;  // may be null
    HandleRec* nextFree;
};

consteval uint32_t HandleKey(const char (&text)[5]) {
    return uint32_t(text[0]) << 24 | uint32_t(text[1]) << 16 | uint32_t(text[2]) << 8 | uint32_t(text[3]);
}

HandleRec* HandleCreateRec(HandleObject* object, const char* typeName, uint32_t accessKey,
                           HandleRec::ClosedCallback onClosed, HandleRec::DuplicatedCallback onDuplicated);
HandleObject* HandleGetObject(const HandleRec* handle, uint32_t accessKey);  // null for a null handle
HandleRec* HandleCreateDuplicate(HandleRec* handle);                         // null for a null handle
void HandleClose(HandleRec* handle);
void HandleCloseSafe(HandleRec* handle);  // allows null

template <class H>
H HandleCreate(HandleObject* object, const char* typeName, uint32_t accessKey,
               HandleRec::ClosedCallback onClosed = nullptr, HandleRec::DuplicatedCallback onDuplicated = nullptr) {
    return static_cast<H>(HandleCreateRec(object, typeName, accessKey, onClosed, onDuplicated));
}
template <class Object>
Object* HandleGet(const HandleRec* handle, uint32_t accessKey) {
    return static_cast<Object*>(HandleGetObject(handle, accessKey));
}
template <class H>
H HandleDuplicate(H handle) {
    return static_cast<H>(HandleCreateDuplicate(handle));
}
