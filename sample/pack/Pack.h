// The commands of QmPack, which work on data archives. They throw if something goes wrong.
#pragma once

#include <filesystem>
#include <ostream>

void PackFolder(const std::filesystem::path& folder, const std::filesystem::path& archive);
// Prints a line for each file: number, stream and size.
void PackList(const std::filesystem::path& archive, std::ostream& out);
// `number` names a file, such as "4097", or one of its streams, such as "4097:2".
void PackExtract(const std::filesystem::path& archive, const std::string& number, const std::filesystem::path& to);
bool PackCheck(const std::filesystem::path& archive, std::ostream& out);  // returns false if something is damaged
