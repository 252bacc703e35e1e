#include <algorithm>
#include <cstdio>

#include "riplib/picture_database.h"

namespace
{

std::string hexadecimal(uint32_t value)
{
    char digits[9];
    std::snprintf(digits, sizeof digits, "%x", value);
    return digits;
}

} // namespace

std::string ITile::GetDataAsText(int columns, int rows, bool checksum_only) const
{
    constexpr int words_per_line = 30;
    if (!m_control)
        return "No Tile Control!";
    if (m_control->IsConstant())
        return "Const tile, const value = " + hexadecimal(m_control->GetConstValue()) + "\n";
    std::string text;
    uint32_t checksum = 0;
    for (int row = 0; row < rows; row++) {
        for (int column = 0; column < columns; column++) {
            const uint32_t word = GetRow(row)[column];
            checksum += uint32_t(row * tile_size + column) ^ word;
            if (!checksum_only)
                text += hexadecimal(word) + ((column + 1) % words_per_line == 0 ? " \n" : " ");
        }
        if (!checksum_only)
            text += "\n";
    }
    return checksum_only ? hexadecimal(checksum) + "\n" : text;
}

std::string IPictureDatabase::GetDataAsText(int width, int height, bool checksum_only)
{
    std::string text;
    for (int row = 0; row < m_rows && row * tile_size <= height; row++) {
        for (int column = 0; column < m_columns && column * tile_size <= width; column++) {
            text += "Tile: " + std::to_string(column) + "," + std::to_string(row) + "\n";
            const LockedTile tile(*this, column, row, false);
            text += tile ? tile->GetDataAsText(std::min(width - column * tile_size, tile_size),
                                               std::min(height - row * tile_size, tile_size), checksum_only)
                         : "Null Tile!";
        }
    }
    return text;
}
