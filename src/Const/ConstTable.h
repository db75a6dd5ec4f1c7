// A table whose rows are loaded from a content file (Const.h). Its definition names the columns. The row's type has the
// defaults.
//
//     ConstTable<Glow> s_glows(ConstFile::kGlows, 11, {{"color", &Glow::color}, {"team", &Glow::team, kTeams}});
//
// If the row's type has a member `id`, the table sets it to the row's index.
#pragma once

#include <algorithm>
#include <array>
#include <functional>
#include <limits>
#include <set>
#include <string>
#include <vector>

#include "Base/rtl/EdAssert.h"
#include "Const/Const.h"

// Returns an element of a table that is part of the program. An index past the end is fatal.
template <class Table>
constexpr const auto& ConstCheckedAt(const Table& table, uint32_t index) {
    EdCheck(index < std::size(table));
    return table[index];
}

// Reads the numbers of one cell. To read a record from a cell, declare `bool ConstRead(ConstCellReader&, Record&)`.
class ConstCellReader {
public:
    static constexpr int64_t kNoLimit = std::numeric_limits<int64_t>::max();

    explicit ConstCellReader(std::string_view text, int64_t limit = kNoLimit) : m_rest(text), m_limit(limit) {}

    bool IsAtEnd() const { return m_rest.find_first_not_of(' ') == m_rest.npos; }
    template <class... Values>
    bool Read(Values&... values) {
        return (ReadOne(values) && ...);
    }

private:
    std::string_view NextWord();
    bool ReadInteger(int64_t lowest, int64_t highest, int64_t& value);
    bool ReadOne(float& value);

    template <class T>
    bool ReadOne(T& value) {
        if constexpr (std::is_enum_v<T>) {
            std::underlying_type_t<T> number;
            if (!ReadOne(number)) return false;
            value = T(number);
            return true;
        } else if constexpr (std::is_integral_v<T>) {
            int64_t number;
            if (!ReadInteger(std::numeric_limits<T>::min(), std::numeric_limits<T>::max(), number)) return false;
            value = T(number);
            return true;
        } else {
            return ConstRead(*this, value);
        }
    }
    template <class T, size_t N>
    bool ReadOne(std::array<T, N>& values) {  // missing numbers keep their defaults
        for (T& value : values)
            if (!IsAtEnd() && !ReadOne(value)) return false;
        return true;
    }
    template <class T>
    bool ReadOne(std::vector<T>& values) {
        while (!IsAtEnd())
            if (!ReadOne(values.emplace_back())) return false;
        return true;
    }

    std::string_view m_rest;
    int64_t m_limit;  // whole numbers must be below this
};

class ConstTableBase {
public:
    // Returns what is wrong with the text, and which line it is in. All rows have their defaults then. Empty: nothing.
    std::string Load(std::string_view text);
    virtual std::string FindMistake(std::string_view text) const = 0;        // like Load, but doesn't change the table
    bool IsInFile(uint32_t index) const { return m_given.contains(index); }  // whether the file has this row

protected:
    ConstTableBase(ConstFile file, uint32_t count);
    ~ConstTableBase() = default;

    static constexpr size_t kNoColumn = size_t(-1);
    virtual void SetDefaults() = 0;
    virtual size_t FindColumn(std::string_view name) const = 0;
    virtual bool ReadCell(uint32_t index, size_t column, std::string_view text) = 0;

    const uint32_t m_count;
    std::set<uint32_t> m_given;  // the indexes of the rows that the file has

private:
    void ResetAllRows();  // gives all rows their defaults again
    // Both return what is wrong with the line, or an empty string.
    std::string ReadHeading(std::string_view line, std::vector<size_t>& columns) const;
    std::string ReadRow(std::string_view line, const std::vector<size_t>& columns);
};

template <class Row>
class ConstTable final : public ConstTableBase {
public:
    struct Column {
        // The column's numbers must be below `limit`. If they are indexes into another table, pass that table's size.
        template <class T, class Owner>
        Column(std::string_view itsName, T Owner::*field, int64_t limit = ConstCellReader::kNoLimit)
            : name(itsName), read([=](Row& row, std::string_view text) {
                  ConstCellReader cell(text, limit);
                  return cell.Read(row.*field) && cell.IsAtEnd();
              }) {}

        std::string_view name;
        std::function<bool(Row&, std::string_view)> read;
    };

    ConstTable(ConstFile file, uint32_t count, std::initializer_list<Column> columns)
        : ConstTableBase(file, count), m_columns(columns) {
        SetDefaults();
    }

    // Loads the text into a copy. Only the constructor above registers the table for its file; copying doesn't.
    std::string FindMistake(std::string_view text) const override { return ConstTable(*this).Load(text); }

    const Row& operator[](uint32_t index) const { return ConstCheckedAt(m_rows, index); }

    // Visits the rows that the file has, by ascending index.
    void ForEachInFile(auto visit) const {
        for (uint32_t index : m_given) visit(m_rows[index]);
    }
    template <class Test>
    const Row* Find(Test test) const {
        for (uint32_t index : m_given)
            if (test(m_rows[index])) return &m_rows[index];
        return nullptr;
    }

private:
    void SetDefaults() override {
        m_rows.assign(m_count, Row());
        if constexpr (requires(Row row) { row.id; })
            for (uint32_t i = 0; i < m_rows.size(); ++i) m_rows[i].id = i;
    }
    size_t FindColumn(std::string_view name) const override {
        auto found = std::ranges::find(m_columns, name, &Column::name);
        return found == m_columns.end() ? kNoColumn : size_t(found - m_columns.begin());
    }
    bool ReadCell(uint32_t index, size_t column, std::string_view text) override {
        return m_columns[column].read(m_rows[index], text);
    }

    std::vector<Column> m_columns;
    std::vector<Row> m_rows;
};

// A row that consists of a file's number.
struct ConstSingleFile {
    uint32_t file = 0;
};
