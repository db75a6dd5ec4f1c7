// The table of scores. The values arrive first, column by column. The next message says to which rows and columns the
// values belong.
#include <utility>

#include "Client/Char/ChCliContext.h"

namespace {

using namespace MsgTable;

constexpr uint32_t kMostRows = 0xFFFF;
constexpr uint32_t kCellValues = 3;
constexpr size_t kMostValues = 1 << 20;
constexpr bool kNewTable = true;  // for Fill

// Moves the received values into the given rows and columns. If they don't fit there, drops them and returns false.
bool Fill(uint32_t firstRow, uint32_t rows, uint32_t columnBits, bool isNewTable) {
    ChCliMapState& map = ChCliMap();
    const std::vector<uint32_t> values = std::exchange(map.arrivingScores, {});
    const uint64_t endRow = uint64_t(firstRow) + rows;
    if (endRow > kMostRows || values.size() != kCellValues * rows * uint32_t(std::popcount(columnBits))) return false;
    if (!isNewTable && firstRow != map.scoreRows) return false;

    auto value = values.begin();
    for (uint32_t number = 0; number < map.scoreColumns.size(); ++number) {
        auto& column = map.scoreColumns[number];
        if (isNewTable) column.clear();
        if (!(columnBits >> number & 1)) continue;  // this column stays shorter than the others
        column.resize(endRow);
        for (uint32_t row = firstRow; row < endRow; ++row)
            for (int32_t& cell : column[row]) cell = int32_t(*value++);
    }
    map.scoreRows = uint32_t(endRow);
    return true;
}

void OnScoreValues(std::span<const uint32_t> values) {
    std::vector<uint32_t>& all = ChCliMap().arrivingScores;
    if (GameMsgRequire(HasRoom(all, kMostValues))) all.insert(all.end(), values.begin(), values.end());
}

void ScoreTableSetAll(uint32_t rows, uint32_t columnBits) {
    if (GameMsgRequire(Fill(0, rows, columnBits, kNewTable))) FrameBroadcast(kChCliScoresSet);
}

void ScoreTableAddRow(uint32_t row, uint32_t columnBits) {
    if (GameMsgRequire(Fill(row, 1, columnBits, !kNewTable))) FrameBroadcast(kChCliScoreRowAdded, row + 1);
}

constexpr MsgRecvDef kReceives[] = {
    R<192, OnScoreValues, U32s<64>>,
    R<194, ScoreTableSetAll, U32, U32>,
    R<195, ScoreTableAddRow, U32, U32>,
};

}  // namespace

void ChCliScoresRegister() { GameMsgJoin({}, kReceives); }

std::optional<uint32_t> ChCliScoreColumnEnumNext(uint32_t& cursor) {
    const auto& columns = ChCliMap().scoreColumns;
    while (cursor < columns.size())
        if (const uint32_t column = cursor++; !columns[column].empty()) return column;
    return {};
}

std::vector<int32_t> ChCliScoreColumnGet(uint32_t column, uint32_t value) {
    EdCheck(column < ChCliMap().scoreColumns.size() && value < kCellValues);
    std::vector<int32_t> values;
    for (const auto& cell : ChCliMap().scoreColumns[column]) values.push_back(cell[value]);
    return values;
}
