// What the stand-in file server has to give: the content of a folder or of an archive, as it is when the server starts.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "Engine/Archive/Profile.h"

struct FileContent {
    // The settings' section "Files":
    //     content  a folder as QmPack takes it, or an archive
    //     lacks    files that it goes without, by their base ids
    //     list     the file id under which the dependency list is announced; else the server makes one
    //     client   that of the game's program; else that of this build
    // The section "Needs" tells the files that a file depends on: 13290 = 13291, 13292. Models and maps tell theirs
    // themselves. A file 4097 in the content is the dependency list instead, whatever it says.
    explicit FileContent(HProfile settings);

    std::string Read(uint32_t baseId) const;  // empty: there is none

    struct File {
        uint32_t baseId;
        std::function<std::string()> read;
    };
    std::map<uint32_t, File> files;  // by file id
    uint32_t listId;
    uint32_t clientId;
};
