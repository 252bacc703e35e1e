// The product's data for the messaging service: who it is, and how its modes behave.

#include "ostro/downloads/resource_library.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <string_view>

namespace
{

constexpr wchar_t module_name[] = L"ATHeskNLR.dll";
constexpr std::string_view licence = "Tavolin"; // at most nine characters; part of the names of folders
constexpr size_t header_size = 44, kinds_of_modes = 4, first_kind = 14, record_header_size = 18;

// For each mode, whether it starts without a word of the service (1).
constexpr struct {
    uint16_t mode;
    uint32_t flags;
} modes[] = {{0, 0}, {1, 0}, {2, 0}, {3, 1}};

void add_number(std::vector<uint8_t>& block, uint32_t number, int bytes)
{
    for (int i = 0; i < bytes; ++i)
        block.push_back(uint8_t(number >> 8 * i));
}

std::vector<uint8_t> product_data()
{
    constexpr uint8_t all_features = 0xFF;
    constexpr uint16_t mode_records = 2;
    std::vector<uint8_t> block(header_size);
    std::ranges::copy(licence, block.begin());
    std::fill_n(block.begin() + first_kind, 2 * kinds_of_modes, all_features);
    std::vector<uint8_t> records;
    for (const auto& [mode, flags] : modes) {
        add_number(records, mode, 2);
        add_number(records, flags, 4);
    }
    add_number(block, uint32_t(records.size()), 4);
    add_number(block, mode_records, 2);
    block.resize(header_size + record_header_size);
    block.insert(block.end(), records.begin(), records.end());
    return block;
}

} // namespace

int main(int, char** arguments)
{
    const std::filesystem::path folder = std::filesystem::path(arguments[1]) / "files" / module_name;
    std::filesystem::create_directories(folder);
    std::vector<uint8_t> block = product_data();
    if (!MVXHESK::encipher_module_data(block, L"athesknlr.dll"))
        return 1;
    std::ofstream file(folder / "M104", std::ios::binary);
    file.write(reinterpret_cast<const char*>(block.data()), std::streamsize(block.size()));
    return file.flush() ? 0 : 1;
}
