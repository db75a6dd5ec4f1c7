#include "Engine/Model/Format/MdlPath.h"

#include "Engine/Archive/File.h"
#include "Platform/Path.h"

std::u16string MdlPathFrom(const std::u16string& modelFile, const std::u16string& name) {
    if (FileNameGetId(name.c_str()) || FileNameGetId(modelFile.c_str())) return name;
    char16_t path[kPathSize], folder[kPathSize];
    PathGetDir(folder, modelFile.c_str(), std::size(folder));
    const bool isJoined = *folder && OsPathFullFrom(path, name.c_str(), std::size(path), folder);
    return isJoined ? path : name;
}
