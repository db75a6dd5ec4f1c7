// Loads the sample world's constant tables from their sources, and keeps them while this object exists.
#pragma once

#include <fstream>
#include <sstream>
#include <stdexcept>

#include "Const/Const.h"
#include "test/SampleFolder.h"

class SampleTables {
public:
    SampleTables() {
        for (const auto& file : std::filesystem::directory_iterator(SampleFolder() / "content/tables")) {
            if (file.path().extension() != ".tsv") continue;  // such as an editor's backup
            std::ostringstream text;
            text << std::ifstream(file.path()).rdbuf();
            if (!ConstLoadTable(ConstFile(std::stoul(file.path().filename())), text.str()))
                throw std::runtime_error("a bad line in " + file.path().string());
        }
    }
    SampleTables(const SampleTables&) = delete;
    ~SampleTables() {
        for (uint32_t id = uint32_t(ConstFile::kFirst); id < uint32_t(ConstFile::kEnd); ++id)
            ConstLoadTable(ConstFile(id), "");
    }
};
