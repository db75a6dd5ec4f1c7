#include "Const/ConstGuild.h"

#include "Const/ConstTable.h"

namespace {

ConstTable<ConstSingleFile> s_patterns(ConstFile::kCapePatterns, ConstGuildGetCapePatternCount(),
                                       {{"file", &ConstSingleFile::file}});
ConstTable<ConstSingleFile> s_emblems(ConstFile::kEmblems, ConstGuildGetCapeEmblemCount(),
                                      {{"file", &ConstSingleFile::file}});

uint32_t FileOrFirst(const ConstTable<ConstSingleFile>& files, uint32_t row) {
    if (!files.IsInFile(row)) row = 0;
    return files[row].file;
}

}  // namespace

uint32_t ConstGuildGetCost(uint32_t service) {
    return ConstCheckedAt<uint32_t[kConstGuildServices]>(
        {1000, 10000, 100000, 50000, 100000, 100000, 25000, 50000, 100000, 10000, 25000, 10000, 10000, 10000, 10000},
        service);
}

ConstCapeShape ConstGuildGetCapeShape(uint32_t shape) {
    constexpr ConstCapeShape kShapes[ConstGuildGetCapeShapeCount()] = {
        {90043, 170907}, {90045, 170909}, {90047, 170911}, {90049, 170913}, {90051, 170915},
        {90053, 170917}, {91634, 170919}, {91636, 170921}, {91638, 170923},
    };
    if (shape >= std::size(kShapes)) shape = 0;
    return kShapes[shape];
}

uint32_t ConstGuildGetCapePattern(uint32_t pattern) { return FileOrFirst(s_patterns, pattern); }
uint32_t ConstGuildGetCapeEmblem(uint32_t emblem) { return FileOrFirst(s_emblems, emblem); }

std::optional<uint32_t> ConstGuildGetCapeValue(uint32_t index) {
    constexpr uint32_t kDyes[] = {9, 2, 3, 4, 5, 6, 7, 8};
    if (index >= std::size(kDyes)) return {};
    return kDyes[index];
}
