#include "Engine/Graphics/GrId.h"

#include <string>
#include <vector>

#include "Base/rtl/BitArray.h"
#include "Base/rtl/Log.h"
#include "Engine/Graphics/GrInt.h"

namespace {

constexpr uint32_t kTypes = uint32_t(GrIdType::kNone);

// The objects of which a device's back-end holds copies, and the textures that its next frame needs.
struct DeviceMarks {
    BitArray held[kTypes];
    std::vector<uint32_t> textures;  // a bit for each texture id; never shrinks
};
struct Constant {
    std::string name;
    uint32_t registers;
};

struct State {
    IdMgr<GrIdObject> ids[kTypes];
    std::vector<DeviceMarks> devices;  // by device id
    bool isEverHeld[kTypes] = {};
    std::vector<Constant> constants;  // by id
};
// The state is never destroyed, because objects that live until the process ends still return their ids.
State& s_state = *new State;

uint32_t IndexOf(GrIdType type) {
    EdCheck(type < GrIdType::kNone);
    return uint32_t(type);
}

// Returns the key of the handles for a type of objects. 0: the type has no handles of its own.
uint32_t HandleKeyOf(GrIdType type) {
    switch (type) {
        case GrIdType::kDevice: return HandleKey("grdv");
        case GrIdType::kDynGeometry:
        case GrIdType::kGeoset: return HandleKey("grgm");
        case GrIdType::kModel: return HandleKey("grmd");
        case GrIdType::kPerfGraph: return HandleKey("grpg");
        case GrIdType::kPixelProgram:
        case GrIdType::kVertexProgram: return HandleKey("grmp");
        default: return 0;
    }
}

DeviceMarks& MarksOf(GrDeviceId device) {
    if (device.value >= s_state.devices.size()) s_state.devices.resize(device.value + 1);
    return s_state.devices[device.value];
}

// Calls `send` for every device that holds a copy, newest device first.
template <class Send>
void ForHolders(GrIdType type, uint32_t id, Send send) {
    if (!s_state.isEverHeld[IndexOf(type)]) return;
    for (uint32_t device = uint32_t(s_state.devices.size()); device-- > 1;)  // no device has id 0
        if (s_state.devices[device].held[IndexOf(type)].Get(id)) send(GrDeviceId{device});
}

}  // namespace

GrIdObject::GrIdObject(GrIdType type) : m_type(type), m_id(s_state.ids[IndexOf(type)].Add(this)) {}

GrIdObject::~GrIdObject() {
    GrIdInvalidate(m_type, m_id);
    s_state.ids[IndexOf(m_type)].Free(m_id);
}

GrIdObject* GrIdLookup(GrIdType type, uint32_t id) {
    GrIdObject* object = GrIdExists(type, id) ? s_state.ids[IndexOf(type)].Get(id) : nullptr;
    if (!object) {
        LogPrintf(kLogProblem, "Dereferenced id object of type %u is null.\n", type);
        EdAssert("");
    }
    return object;
}

bool GrIdExists(GrIdType type, uint32_t id) { return s_state.ids[IndexOf(type)].IsTaken(id); }

GrIdObject* GrIdObjectFromHandle(GrIdType type, const HandleRec* handle) {
    auto* object = HandleGet<GrIdObject>(handle, HandleKeyOf(type));
    EdCheck(object);
    if (object->Type() != type) {
        LogPrintf(kLogProblem, "Unexpected type on id object.  Expected %u, got %u.\n", type, object->Type());
        EdAssert("");
    }
    return object;
}

void GrIdMark(GrDeviceId device, GrIdType type, uint32_t id) {
    MarksOf(device).held[IndexOf(type)].Set(id);
    s_state.isEverHeld[IndexOf(type)] = true;
}

void GrIdInvalidate(GrIdType type, uint32_t id) {
    ForHolders(type, id, [&](GrDeviceId device) {
        MarksOf(device).held[IndexOf(type)].Reset(id);
        auto& command = GrDeviceGetBuffer(device, kGrBufferReleases).Add<GrCmdReleaseObject>();
        command.type = type;
        command.id = id;
    });
}

void GrIdFreeDevice(GrDeviceId device) { MarksOf(device) = {}; }

void GrIdMarkTextures(GrDeviceId device, std::span<const GrTextureId> textures, uint32_t mask) {
    std::vector<uint32_t>& words = MarksOf(device).textures;
    for (uint32_t i = 0; i < textures.size(); ++i) {
        const uint32_t id = textures[i].value;
        const bool isInMask = textures.size() > 31 || mask >> i & 1;
        if (id == kGrNoId || !isInMask) continue;
        if (id / 32 >= words.size()) words.resize(id / 32 + 1);
        words[id / 32] |= 1u << id % 32;
    }
}

void GrIdSendTextureMarks(GrDeviceId device) {
    const std::vector<uint32_t>& words = MarksOf(device).textures;
    if (words.empty()) return;
    size_t size = words.size() * sizeof(uint32_t);
    auto& command = GrDeviceGetBuffer(device, kGrBufferTextures).Add<GrCmdMarkTextures>(size);
    command.count = uint32_t(words.size());
    MemCopy(GrTail<uint32_t>(command), words.data(), size);
}

void GrIdClearTextureMarks(GrDeviceId device) {
    for (uint32_t& word : MarksOf(device).textures) word = 0;
}

void GrIdNotifyTexture(GrTextureId texture, const int32_t (&rect)[4]) {
    ForHolders(GrIdType::kTexture, texture.value, [&](GrDeviceId device) {
        auto& command = GrDeviceGetBuffer(device, kGrBufferTextures).Add<GrCmdUpdateTexture>();
        command.texture = texture;
        command.left = rect[0];
        command.top = rect[1];
        command.right = rect[2];
        command.bottom = rect[3];
    });
}

uint32_t GrMaterialConstRegister(const char* name, uint32_t registers) {
    std::vector<Constant>& constants = s_state.constants;
    for (uint32_t id = 0; id < constants.size(); ++id) {
        Constant& known = constants[id];
        if (known.name != name) continue;
        if (known.registers != registers) {
            LogPrintf(kLogProblem, "Constant %s already specified as %u registers not %u.", name, known.registers,
                      registers);
            known.registers = std::min(known.registers, registers);
        }
        return id;
    }
    constants.push_back({name, registers});
    return uint32_t(constants.size() - 1);
}

uint32_t GrMaterialConstGet(const char* name) { return GrMaterialConstRegister(name, 1); }

const char* GrMaterialConstGetName(uint32_t id) {
    return id < s_state.constants.size() ? s_state.constants[id].name.c_str() : "";
}
