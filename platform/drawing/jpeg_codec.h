#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <span>
#include <vector>

// JPEG files, row by row, as pixels 0x00RRGGBB. Damaged data never ends more than the reading.

class jpeg_reader
{
public:
    explicit jpeg_reader(std::istream& stream);
    ~jpeg_reader();
    jpeg_reader(const jpeg_reader&) = delete;

    enum class state { sound, damaged, unknown_colours };
    enum class inks { refused, mixed }; // pictures for print; mixed without a profile they only look about right
    state Open(inks wanted = inks::refused);

    int width() const;
    int height() const;
    bool is_grey() const;
    float resolution() const; // pixels per inch; 0: the file has none
    std::vector<uint8_t> profile() const;
    int orientation() const; // 1 to 8, for upright_rows

    bool ReadRow(uint32_t* pixels); // false: no more, or damaged
    bool is_cut_off() const;        // the file ended before the rows that were read

private:
    struct codec;
    std::unique_ptr<codec> codec_;
};

struct jpeg_settings {
    float quality = 0.65f; // 0 to 1, as the next
    float smoothing = 0;
    bool progressive = false;
};

class jpeg_writer
{
public:
    explicit jpeg_writer(std::ostream& stream);
    ~jpeg_writer();
    jpeg_writer(const jpeg_writer&) = delete;

    bool Begin(int width, int height, const jpeg_settings& settings, float resolution,
               std::span<const uint8_t> profile);
    bool WriteRow(const uint32_t* pixels);
    bool Finish(); // false: the file is not complete

private:
    struct codec;
    std::unique_ptr<codec> codec_;
};
