// Maps for tests, as text and as bytes.
#pragma once

#include <sstream>

#include "Base/rtl/Owned.h"
#include "Base/rtl/Riff.h"
#include "Engine/Map/MapFile.h"
#include "sample/pack/Map.h"
#include "sample/pack/Model.h"
#include "test/Engine/Graphics/IdleDevice.h"
#include "test/Engine/Model/ModelArchive.h"

using TestBytes = std::vector<uint8_t>;

inline TestBytes Hex(const std::string& text) {
    std::istringstream words(text);
    TestBytes bytes;
    for (unsigned byte; words >> std::hex >> byte;) bytes.push_back(uint8_t(byte));
    return bytes;
}

inline TestBytes GetChunk(ByteCursor file, uint32_t id) {
    Owned riff(RiffOpen(0, file));
    const ByteCursor chunk = RiffGetChunk(riff, id);
    return {chunk.begin(), chunk.end()};
}

inline TestBytes WithChunk(ByteCursor file, uint32_t id, ByteCursor chunk) {  // if `chunk` is empty, removes the chunk
    Owned riff(RiffOpen(kRiffWritable, file));
    Array<uint8_t>& bytes = RiffBeginChunk(riff, id);
    bytes.Clear();
    bytes.Append(chunk);
    RiffEndChunk(riff, id);
    Array<uint8_t> out;
    RiffWrite(riff, out);
    return {out.begin(), out.end()};
}

inline TestBytes CompileTestMap(const std::string& text) {
    const std::string bytes = MapCompile(text);
    return {bytes.begin(), bytes.end()};
}

constexpr uint32_t kTestHut = 21, kTestBridge = 22;
inline void PutTestModels(ModelArchive& files) {
    files.Put(kTestHut, ModelCompile(R"(
        material wall 31 unlit
        use wall
        box 0 0 0 200 200 200
        outline 0  -100 -100 0  100 -100 0  100 100 0  -100 100 0  -100 -100 0
        obstacle 0 0 0 200 200 200)"));
    files.Put(kTestBridge, ModelCompile(R"(
        material deck 31 unlit
        use deck
        face -100 -500 40  100 -500 40  100 500 40  -100 500 40
        walk 1  -100 -500 40  100 -500 40  100 500 40  -100 500 40
        outline 0  -80 -500 0 link 1 1  80 -500 0  80 500 0 link 2 1  -80 500 0  -80 -500 0
        outline 1  -80 -500 0 link 1 0  80 -500 0  80 500 0 link 2 0  -80 500 0  -80 -500 0
        inside 1 0 0 40
        flags 0x10)"));
}

// A plain 100 above the sea, with something in each layer. A river runs from west to east, under a bridge.
constexpr char kTestMap[] = R"(
    area 0 0 3072 3072
    ground grass 32 8
    level 100
    ridge 300 -300  -500 1536  3600 1536

    model hut 21
    model bridge 22
    prop hut 600 600 id 5 texture 31
    prop bridge 1536 1536 at 100 id 7
    wall 2400 300 2400 900
    walkable 1536 500
    walkable 1536 2500
    point 1 100 200 facing 0 value 3
    point 2 300 400
    preview 1536 0 900 1536 1536 100

    weather day
        haze 102030 5000 15000
        sky 31 clouds 31 0.5 dome 31 0.5 0.5 sun 31 0.1
        deck 31 900 band 0.25
        water 2A6470 0.8
    weather fog
        haze 102030 1000 3000
        sky 31
    region fog 600 2500 200 400 tag 1
    region fog edge 100  2000 2200  3000 2200  3000 3000
    region fog nowhere tag 2

    lamp 600 300 90 FFB060 1.5 60 400
    foam 31
    mirror 0 0 100 3060B0 C8D8E8 506040
    occluder 520 600 680 600 0 180
    sounds around 41 music 42
    sound 1536 1536 300 900 around 43 music 44 600
)";
