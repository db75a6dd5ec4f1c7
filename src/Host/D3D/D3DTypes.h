// Direct3D's types and constants, as used by materials, vertex formats and shaders. Material files contain states and
// formats as plain numbers, so the values here must not change.
#pragma once

#include <cstdint>

using D3DResult = uint32_t;
constexpr D3DResult D3D_OK = 0;
constexpr D3DResult E_FAIL = 0x80004005;
constexpr D3DResult E_OUTOFMEMORY = 0x8007000E;
constexpr D3DResult D3DERR_OUTOFVIDEOMEMORY = 0x8876017C;
constexpr D3DResult D3DERR_DRIVERINTERNALERROR = 0x88760827;
constexpr D3DResult D3DERR_DEVICELOST = 0x88760868;
constexpr D3DResult D3DERR_NOTAVAILABLE = 0x8876086A;
constexpr D3DResult D3DERR_INVALIDCALL = 0x8876086C;
constexpr bool D3DFailed(D3DResult result) { return result >> 31; }  // errors have the highest bit set

using D3DColor = uint32_t;  // 0xAARRGGBB

enum D3DFormat : uint32_t {
    D3DFMT_UNKNOWN = 0,
    D3DFMT_R8G8B8 = 20,
    D3DFMT_A8R8G8B8 = 21,
    D3DFMT_X8R8G8B8 = 22,
    D3DFMT_R5G6B5 = 23,
    D3DFMT_X1R5G5B5 = 24,
    D3DFMT_A1R5G5B5 = 25,
    D3DFMT_A4R4G4B4 = 26,
    D3DFMT_A8 = 28,
    D3DFMT_X4R4G4B4 = 30,
    D3DFMT_L8 = 50,
    D3DFMT_A8L8 = 51,
    D3DFMT_A4L4 = 52,
    D3DFMT_V8U8 = 60,
    D3DFMT_D24S8 = 75,
    D3DFMT_D16 = 80,
    D3DFMT_R32F = 114,
    D3DFMT_DXT1 = 0x31545844,  // the letters "DXT1", as read from a file
    D3DFMT_DXT2 = 0x32545844,
    D3DFMT_DXT3 = 0x33545844,
    D3DFMT_DXT4 = 0x34545844,
    D3DFMT_DXT5 = 0x35545844,
};

enum D3DRenderState : uint32_t {
    D3DRS_ZENABLE = 7,
    D3DRS_FILLMODE = 8,
    D3DRS_ZWRITEENABLE = 14,
    D3DRS_ALPHATESTENABLE = 15,
    D3DRS_SRCBLEND = 19,
    D3DRS_DESTBLEND = 20,
    D3DRS_CULLMODE = 22,
    D3DRS_ZFUNC = 23,
    D3DRS_ALPHAREF = 24,
    D3DRS_ALPHAFUNC = 25,
    D3DRS_ALPHABLENDENABLE = 27,
    D3DRS_FOGENABLE = 28,
    D3DRS_FOGCOLOR = 34,
    D3DRS_FOGSTART = 36,  // the bits of a float
    D3DRS_FOGEND = 37,    // the bits of a float
    D3DRS_ZBIAS = 47,     // Direct3D 8 only: how many steps pixels move towards the viewer
    // The game never turns the stencil test on, so the device ignores these two states.
    D3DRS_STENCILPASS = 55,
    D3DRS_STENCILFUNC = 56,
    D3DRS_TEXTUREFACTOR = 60,
    // These four states are for vertices without a shader.
    D3DRS_LIGHTING = 137,
    D3DRS_AMBIENT = 139,
    D3DRS_FOGVERTEXMODE = 140,
    D3DRS_NORMALIZENORMALS = 143,
    D3DRS_MULTISAMPLEANTIALIAS = 161,
    D3DRS_COLORWRITEENABLE = 168,  // bits: 1 red, 2 green, 4 blue, 8 alpha
    D3DRS_DEPTHBIAS = 195,         // the bits of a float
};

enum D3DFillMode : uint32_t { D3DFILL_WIREFRAME = 2, D3DFILL_SOLID = 3 };
enum D3DFogMode : uint32_t { D3DFOG_NONE = 0, D3DFOG_LINEAR = 3 };
enum D3DCull : uint32_t { D3DCULL_NONE = 1, D3DCULL_CW = 2, D3DCULL_CCW = 3 };

enum D3DCompare : uint32_t {
    D3DCMP_NEVER = 1,
    D3DCMP_LESS,
    D3DCMP_EQUAL,
    D3DCMP_LESSEQUAL,
    D3DCMP_GREATER,
    D3DCMP_NOTEQUAL,
    D3DCMP_GREATEREQUAL,
    D3DCMP_ALWAYS,
};

enum D3DBlend : uint32_t {
    D3DBLEND_ZERO = 1,
    D3DBLEND_ONE,
    D3DBLEND_SRCCOLOR,
    D3DBLEND_INVSRCCOLOR,
    D3DBLEND_SRCALPHA,
    D3DBLEND_INVSRCALPHA,
    D3DBLEND_DESTALPHA,
    D3DBLEND_INVDESTALPHA,
    D3DBLEND_DESTCOLOR,
    D3DBLEND_INVDESTCOLOR,
    D3DBLEND_SRCALPHASAT,
    // If one of these is the source's factor, it also sets the destination's factor.
    D3DBLEND_BOTHSRCALPHA,
    D3DBLEND_BOTHINVSRCALPHA,
};

enum D3DSamplerState : uint32_t {
    D3DSAMP_ADDRESSU = 1,
    D3DSAMP_ADDRESSV = 2,
    D3DSAMP_MAGFILTER = 5,
    D3DSAMP_MINFILTER = 6,
    D3DSAMP_MIPFILTER = 7,
    D3DSAMP_MIPMAPLODBIAS = 8,  // the bits of a float
    D3DSAMP_MAXANISOTROPY = 10,
};

enum D3DTextureAddress : uint32_t {
    D3DTADDRESS_WRAP = 1,
    D3DTADDRESS_MIRROR,
    D3DTADDRESS_CLAMP,
    D3DTADDRESS_BORDER,
    D3DTADDRESS_MIRRORONCE,
};

enum D3DTextureFilter : uint32_t { D3DTEXF_NONE, D3DTEXF_POINT, D3DTEXF_LINEAR, D3DTEXF_ANISOTROPIC };

enum D3DTextureStageState : uint32_t {
    D3DTSS_COLOROP = 1,
    D3DTSS_COLORARG1 = 2,
    D3DTSS_COLORARG2 = 3,
    D3DTSS_ALPHAOP = 4,
    D3DTSS_ALPHAARG1 = 5,
    D3DTSS_ALPHAARG2 = 6,
    // These four states hold the bits of a float.
    D3DTSS_BUMPENVMAT00 = 7,
    D3DTSS_BUMPENVMAT01 = 8,
    D3DTSS_BUMPENVMAT10 = 9,
    D3DTSS_BUMPENVMAT11 = 10,
    D3DTSS_TEXCOORDINDEX = 11,  // a set of texture coordinates in the vertex, or a D3DTextureSource
    // In Direct3D 8, the sampler's states are here, up to D3DTSS_MAXANISOTROPY.
    D3DTSS_ADDRESSU = 13,
    D3DTSS_ADDRESSV = 14,
    D3DTSS_MAGFILTER = 16,
    D3DTSS_MINFILTER = 17,
    D3DTSS_MIPFILTER = 18,
    D3DTSS_MIPMAPLODBIAS = 19,
    D3DTSS_MAXANISOTROPY = 21,
    D3DTSS_TEXTURETRANSFORMFLAGS = 24,
};

// Texture coordinates that the device computes in camera space.
enum D3DTextureSource : uint32_t {
    D3DTSS_TCI_CAMERASPACENORMAL = 0x10000,
    D3DTSS_TCI_CAMERASPACEPOSITION = 0x20000,
    D3DTSS_TCI_CAMERASPACEREFLECTIONVECTOR = 0x30000,
};
enum D3DTextureTransformFlags : uint32_t {
    D3DTTFF_DISABLE = 0,
    D3DTTFF_COUNT2 = 2,  // how many coordinates the transform returns
    D3DTTFF_COUNT3 = 3,
    D3DTTFF_PROJECTED = 256,  // divide by the last coordinate
};

enum D3DTextureOp : uint32_t {
    D3DTOP_DISABLE = 1,
    D3DTOP_SELECTARG1 = 2,
    D3DTOP_SELECTARG2 = 3,
    D3DTOP_MODULATE = 4,
    D3DTOP_MODULATE2X = 5,
    D3DTOP_ADD = 7,
    D3DTOP_ADDSMOOTH = 11,
    D3DTOP_BLENDTEXTUREALPHA = 13,
    D3DTOP_BLENDTEXTUREALPHAPM = 15,
    D3DTOP_BLENDCURRENTALPHA = 16,
    D3DTOP_MODULATEALPHA_ADDCOLOR = 18,
    D3DTOP_BUMPENVMAP = 22,
    D3DTOP_BUMPENVMAPLUMINANCE = 23,
    D3DTOP_DOTPRODUCT3 = 24,
};

enum D3DTextureArg : uint32_t {
    D3DTA_DIFFUSE = 0,
    D3DTA_CURRENT = 1,  // the result of the stage before; in the first stage, the diffuse colour
    D3DTA_TEXTURE = 2,
    D3DTA_TFACTOR = 3,
    // These two can be added to the values above.
    D3DTA_COMPLEMENT = 0x10,      // 1 minus the value
    D3DTA_ALPHAREPLICATE = 0x20,  // the alpha for all four components
};

// How many of each the device has. A constant is a register of four floats.
constexpr uint32_t kD3DStages = 8;  // texture stages
constexpr uint32_t kD3DVertexConstants = 256;
constexpr uint32_t kD3DPixelConstants = 32;
constexpr uint32_t kD3DVertexConstants8 = 96;  // in Direct3D 8
constexpr uint32_t kD3DPixelConstants8 = 8;    // in Direct3D 8
constexpr uint32_t kD3DLights = 32;

enum D3DPool : uint32_t { D3DPOOL_DEFAULT, D3DPOOL_MANAGED, D3DPOOL_SYSTEMMEM };

enum D3DUsage : uint32_t {
    D3DUSAGE_RENDERTARGET = 0x1,
    D3DUSAGE_WRITEONLY = 0x8,
    D3DUSAGE_SOFTWAREPROCESSING = 0x10,
    D3DUSAGE_DYNAMIC = 0x200,
};

enum D3DLock : uint32_t {
    D3DLOCK_READONLY = 0x10,
    D3DLOCK_NOSYSLOCK = 0x800,
    D3DLOCK_NOOVERWRITE = 0x1000,  // earlier draws don't use this part
    D3DLOCK_DISCARD = 0x2000,      // the old content isn't needed any more
    D3DLOCK_NO_DIRTY_UPDATE = 0x8000,
};

enum D3DClear : uint32_t { D3DCLEAR_TARGET = 1, D3DCLEAR_ZBUFFER = 2, D3DCLEAR_STENCIL = 4 };

enum D3DPrimitive : uint32_t { D3DPT_LINELIST = 2, D3DPT_LINESTRIP = 3, D3DPT_TRIANGLELIST = 4 };

// Vertex formats.
enum D3DFvf : uint32_t {
    D3DFVF_XYZ = 0x2,
    D3DFVF_XYZRHW = 0x4,    // positions are already in pixels
    D3DFVF_XYZB1 = 0x6,     // followed by four bytes: the bone's index
    D3DFVF_POSITION = 0xE,  // the mask for the three kinds of position
    D3DFVF_NORMAL = 0x10,
    D3DFVF_DIFFUSE = 0x40,
    D3DFVF_TEXCOUNT = 0xF00,
    D3DFVF_LASTBETA_D3DCOLOR = 0x8000,  // the bone's index is stored like a colour
};
constexpr uint32_t kD3DFvfTexCountShift = 8;

enum D3DDeclUsage : uint8_t {
    D3DDECLUSAGE_POSITION = 0,
    D3DDECLUSAGE_BLENDINDICES = 2,
    D3DDECLUSAGE_NORMAL = 3,
    D3DDECLUSAGE_TEXCOORD = 5,
    D3DDECLUSAGE_TANGENT = 6,
    D3DDECLUSAGE_BINORMAL = 7,
    D3DDECLUSAGE_COLOR = 10,
};

enum D3DDeclType : uint8_t { D3DDECLTYPE_FLOAT2, D3DDECLTYPE_FLOAT3, D3DDECLTYPE_FLOAT4, D3DDECLTYPE_D3DCOLOR };

// The input registers of Direct3D 8's vertex shaders.
enum D3DVertexRegister : uint8_t {
    D3DVSDE_POSITION = 0,
    D3DVSDE_BLENDINDICES = 2,
    D3DVSDE_NORMAL = 3,
    D3DVSDE_DIFFUSE = 5,
    D3DVSDE_TEXCOORD0 = 7,  // followed by the other sets
};

struct D3DVertexElement {
    uint16_t offset;  // in the vertex
    D3DDeclType type;
    D3DDeclUsage usage;
    uint8_t usageIndex;
};

// An input register of a Direct3D 8 vertex shader. Declarations list them in the order of the data in the vertex.
struct D3DVertexInput {
    bool operator==(const D3DVertexInput&) const = default;

    D3DVertexRegister inputRegister;
    D3DDeclType type;
};

enum D3DTransform : uint32_t {
    D3DTS_VIEW = 2,
    D3DTS_PROJECTION = 3,
    D3DTS_TEXTURE0 = 16,  // followed by those of the other stages
    D3DTS_WORLD = 256,
};

struct D3DLight {
    bool isPoint;  // false: a directional light
    float diffuse[4], ambient[4];
    float position[3], direction[3];
    float range;
    float attenuation0, attenuation1;  // strength = 1 / (attenuation0 + distance * attenuation1)
};

struct D3DRect {
    int32_t left, top, right, bottom;
};

struct D3DViewport {
    bool operator==(const D3DViewport&) const = default;

    uint32_t x, y, width, height;  // y is 0 at the top
};

struct D3DGammaRamp {
    uint16_t red[256], green[256], blue[256];

    bool operator==(const D3DGammaRamp&) const = default;
};

struct D3DLockedRect {
    uint8_t* bits;
    int32_t pitch;  // bytes from one row to the next; in DXT formats, from one row of blocks to the next
};

struct D3DSurfaceDesc {
    D3DFormat format;
    uint32_t width, height;
};

struct D3DAdapterIdentifier {
    char description[512];
    uint64_t driverVersion;  // four 16-bit numbers, the first one in the highest bits
    uint32_t vendorId, deviceId;
    uint32_t videoMemory;  // megabytes
};

struct D3DCaps {
    bool hardwareRasterization, hardwareTransform;
    bool fullScreenGamma;
    bool canRenderWindowed;
    bool onlyPowersOfTwo;    // for the sizes of textures
    bool mipLinear;          // can blend between the levels of textures
    bool cubeMipPoint;       // cube textures can have levels
    uint32_t maxAnisotropy;  // 1: none
    uint32_t maxUserClipPlanes;
    uint32_t maxTextureBlendStages, maxSimultaneousTextures;
    uint32_t maxVertexShaderConst;
    // The newest shader versions, written like a shader's first word: 0xFFFE0200, 0xFFFF0200.
    uint32_t vertexShaderVersion, pixelShaderVersion;
};

// Multisampling: one of these values, or the number of samples. With D3DMULTISAMPLE_NONMASKABLE, the card chooses the
// number by D3DPresentParameters::multisampleQuality.
enum D3DMultisample : uint32_t { D3DMULTISAMPLE_NONE = 0, D3DMULTISAMPLE_NONMASKABLE = 1 };

enum D3DPresentInterval : uint32_t {
    D3DPRESENT_INTERVAL_DEFAULT = 0,
    D3DPRESENT_INTERVAL_ONE = 1,
    D3DPRESENT_INTERVAL_IMMEDIATE = 0x80000000,
};

enum D3DCreate : uint32_t {
    D3DCREATE_PUREDEVICE = 0x10,
    D3DCREATE_SOFTWARE_VERTEXPROCESSING = 0x20,
    D3DCREATE_HARDWARE_VERTEXPROCESSING = 0x40,
};

struct HostWindow;

struct D3DPresentParameters {
    HostWindow* window;  // created with kHostWindowOpenGl
    uint32_t width, height;
    D3DFormat format;
    D3DFormat depthFormat;
    uint32_t multisample, multisampleQuality;
    bool windowed;
    uint32_t interval;
};
