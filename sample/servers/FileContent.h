// What the stand-in file server serves: the files that a folder or an archive has when the server starts. A file's base
// id is its number there. Clients fetch the file by its file id, which changes with the contents.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "Engine/Archive/Profile.h"

struct FileContent {
    // The settings' section "Files":
    //     content  a folder as QmPack takes it, or an archive
    //     lacks    base ids of files to leave out
    //     list     the file id of the dependency list; by default, the server makes one
    //     program  the game's program, which clients fetch if it is newer; by default, the content's file 4102
    //     client   the file id that is announced for the program; by default, that of this build
    // The section "Needs" lists the files that a file depends on: 13290 = 13291, 13292. The files that models and maps
    // name needn't be listed. A file 4097 in the content replaces the dependency list, whatever it contains.
    explicit FileContent(HProfile settings);

    std::string Read(uint32_t baseId) const;  // returns an empty string if there is no such file

    struct File {
        uint32_t baseId;
        std::function<std::string()> read;
    };
    std::map<uint32_t, File> files;  // by file id
    uint32_t listId;
    uint32_t clientId;
};
