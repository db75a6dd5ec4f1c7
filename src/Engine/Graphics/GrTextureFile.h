// The files that textures come from. Who asks for a name that is known gets the texture that is there; new ones are
// read in the background, a little in every frame.
#pragma once

#include <string>
#include <tuple>

#include "Base/rtl/List.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrTexData.h"

class GrTextureFile {
public:
    // The name's levels are wanted or not, and it holds a flat picture or a cube: these are different textures.
    using Key = std::tuple<std::u16string, bool, GrTextureKind>;
    static Key MakeKey(const char16_t* name, uint32_t textureFlags, GrTextureKind kind);
    static CIGrTextureData* Find(const Key& key);

    GrTextureFile(Key key, CIGrTextureData& texture);
    ~GrTextureFile();
    GrTextureFile(const GrTextureFile&) = delete;

    bool IsPending() const { return m_pending.IsLinked(); }
    bool IsOpen() const { return m_file != nullptr; }
    void Forget();   // the name is free for another texture
    void Restart();  // to read it again
    // Hands the contents to the texture when they are there. False: there is no such file, and won't be one.
    bool Read(bool wait, uint32_t* bytes);

    static void Poll();    // once a frame
    static void Finish();  // waits for what is on its way from the disk, but not for long

private:
    void Report(const char* fault) const;

    Key m_key;
    CIGrTextureData& m_texture;
    HFile m_file = nullptr;
    uint32_t m_lastPoll;
    Link<GrTextureFile> m_pending;
    friend struct GrTextureFiles;
};
