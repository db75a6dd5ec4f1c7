// What QmPack does to a data archive. What goes wrong throws.
#pragma once

#include <filesystem>
#include <ostream>

void PackFolder(const std::filesystem::path& folder, const std::filesystem::path& archive);
void PackList(const std::filesystem::path& archive, std::ostream& out);  // a line a file: number, stream, size
// `number` is that of a file, "4097", or of one of its streams, "4097:2".
void PackExtract(const std::filesystem::path& archive, const std::string& number, const std::filesystem::path& to);
bool PackCheck(const std::filesystem::path& archive, std::ostream& out);  // false: something is damaged
