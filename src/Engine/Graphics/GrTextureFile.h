// The files of textures. Loading a file again gives the same texture. New files are read in the background, a few in
// each frame.
#pragma once

#include <string>
#include <tuple>

#include "Base/rtl/List.h"
#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrTexData.h"

class GrTextureFile {
public:
    // File name, whether the texture has mip levels, and its kind. Each combination is a different texture.
    using Key = std::tuple<std::u16string, bool, GrTextureKind>;
    static Key MakeKey(const char16_t* name, uint32_t textureFlags, GrTextureKind kind);
    static CIGrTextureData* Find(const Key& key);

    GrTextureFile(Key key, CIGrTextureData& texture);
    ~GrTextureFile();
    GrTextureFile(const GrTextureFile&) = delete;

    bool IsPending() const { return m_pending.IsLinked(); }
    bool IsOpen() const { return m_file != nullptr; }
    void RemoveFromNameTable();  // the next load of the name makes a new texture
    void Requeue();              // reads the file again
    // Passes the file's contents to the texture once they have arrived, and adds their size to `bytes`. Returns false
    // if there is no such file.
    bool Read(GrWait wait, uint32_t* bytes);

    static void PollAll();            // once a frame
    static void WaitBrieflyForAll();  // waits for files that are being read, but not for long

private:
    void MarkUnusable(const char* fault) const;

    Key m_key;
    CIGrTextureData& m_texture;
    HFile m_file = nullptr;
    uint32_t m_lastPoll;
    Link<GrTextureFile> m_pending;
    friend struct GrTextureFiles;
};
