#include "Const/ConstTable.h"

#include <charconv>
#include <cmath>
#include <string>

#include "Base/rtl/Log.h"
#include "Engine/Archive/File.h"

namespace {

// Global tables enter themselves here before main(). With `constinit`, the array is ready by then.
constinit ConstTableBase* s_tables[uint32_t(ConstFile::kEnd) - uint32_t(ConstFile::kFirst)];

ConstTableBase*& TableOf(ConstFile file) { return s_tables[uint32_t(file) - uint32_t(ConstFile::kFirst)]; }

// Returns null if nothing in this program uses the table: then it isn't linked in.
ConstTableBase* FindTable(ConstFile file) {
    EdCheck(file >= ConstFile::kFirst && file < ConstFile::kEnd);
    return TableOf(file);
}

// Removes the text before the separator, and the separator itself. Returns the removed text.
std::string_view TakeUntil(std::string_view& text, char separator) {
    const std::string_view piece = text.substr(0, text.find(separator));
    text.remove_prefix(std::min(piece.size() + 1, text.size()));
    return piece;
}

std::string Quoted(std::string_view text) { return "'" + std::string(text) + "'"; }

template <class T, class... Base>
bool Parse(std::string_view word, T& value, Base... base) {
    auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), value, base...);
    return error == std::errc() && end == word.data() + word.size();
}

}  // namespace

std::string_view ConstCellReader::NextWord() {
    m_rest.remove_prefix(std::min(m_rest.find_first_not_of(' '), m_rest.size()));
    return TakeUntil(m_rest, ' ');
}

bool ConstCellReader::ReadInteger(int64_t lowest, int64_t highest, int64_t& value) {
    const std::string_view word = NextWord();
    const bool isNumber = word.starts_with("0x") ? Parse(word.substr(2), value, 16) : Parse(word, value, 10);
    return isNumber && value >= lowest && value <= highest && value < m_limit;
}

bool ConstCellReader::ReadOne(float& value) { return Parse(NextWord(), value) && std::isfinite(value); }

ConstTableBase::ConstTableBase(ConstFile file, uint32_t count) : m_count(count) { TableOf(file) = this; }

void ConstTableBase::ResetAllRows() {
    m_given.clear();
    SetDefaults();
}

std::string ConstTableBase::ReadHeading(std::string_view line, std::vector<size_t>& columns) const {
    TakeUntil(line, '\t');  // skips the first heading: that column is the row's index
    while (!line.empty()) {
        const std::string_view name = TakeUntil(line, '\t');
        columns.push_back(FindColumn(name));
        if (columns.back() == kNoColumn) return "there is no column " + Quoted(name);
    }
    return {};
}

std::string ConstTableBase::ReadRow(std::string_view line, const std::vector<size_t>& columns) {
    uint32_t index;
    const std::string_view number = TakeUntil(line, '\t');
    ConstCellReader first(number);
    if (!first.Read(index) || !first.IsAtEnd()) return Quoted(number) + " is no number of a row";
    const std::string row = "row " + std::to_string(index);
    if (index >= m_count) return row + " is too high: the last one is " + std::to_string(m_count - 1);
    if (!m_given.insert(index).second) return row + " stands there twice";
    for (size_t column : columns) {
        const std::string_view cell = TakeUntil(line, '\t');
        if (!cell.empty() && cell != "-" && !ReadCell(index, column, cell)) return Quoted(cell) + " can't stand there";
    }
    return line.empty() ? "" : "it has more cells than columns";
}

std::string ConstTableBase::Load(std::string_view text) {
    ResetAllRows();
    std::vector<size_t> columns;
    bool hasHeading = false;
    for (uint32_t number = 1; !text.empty(); ++number) {
        const std::string_view fullLine = TakeUntil(text, '\n');
        std::string_view line = fullLine.substr(0, fullLine.find('#'));
        line = line.substr(0, line.find_last_not_of(" \t\r") + 1);  // npos + 1 is 0
        if (line.empty()) continue;
        const std::string fault = hasHeading ? ReadRow(line, columns) : ReadHeading(line, columns);
        hasHeading = true;
        if (fault.empty()) continue;
        ResetAllRows();
        return "line " + std::to_string(number) + ": " + fault;
    }
    return {};
}

bool ConstLoadTable(ConstFile file, std::string_view text) {
    ConstTableBase* table = FindTable(file);
    if (!table) return true;
    const std::string mistake = table->Load(text);
    if (mistake.empty()) return true;
    LogPrintf(kLogProblem, "Table %u is left out: %s", file, mistake.c_str());
    return false;
}

std::string ConstFindMistake(ConstFile file, std::string_view text) {
    const ConstTableBase* table = FindTable(file);
    return table ? table->FindMistake(text) : "";
}

void ConstLoad() {
    for (uint32_t id = uint32_t(ConstFile::kFirst); id < uint32_t(ConstFile::kEnd); ++id) {
        const std::vector<uint8_t> file = FileLoad(FileIdToName(id));
        ConstLoadTable(ConstFile(id), {reinterpret_cast<const char*>(file.data()), file.size()});
    }
}
