#pragma once

#include <climits>
#include <cstdint>
#include <iosfwd>
#include <memory>
#include <span>
#include <vector>

// JPEG files, row by row, as pixels 0x00RRGGBB. Damaged data never ends more than the reading.

class JpegReader
{
public:
    explicit JpegReader(std::istream& stream);
    ~JpegReader();
    JpegReader(const JpegReader&) = delete;

    enum class State { sound, damaged, unknown_colours };
    enum class Inks { refused, mixed }; // pictures for print; mixed without a profile they only look about right
    // For a look at the file, a half to an eighth of the picture is made much faster, as long as its longer side has
    // `least_side` pixels.
    State Open(Inks wanted = Inks::refused, int least_side = INT_MAX);

    int width() const;
    int height() const;
    bool is_grey() const;
    float resolution() const; // pixels per inch; 0: the file has none
    std::vector<uint8_t> profile() const;
    int orientation() const; // 1 to 8, for upright_rows

    bool ReadRow(uint32_t* pixels); // false: no more, or damaged
    bool is_cut_off() const;        // the file ended before the rows that were read

private:
    struct Codec;
    std::unique_ptr<Codec> m_codec;
};

struct JpegSettings {
    float quality = 0.65f; // 0 to 1, as the next
    float smoothing = 0;
    bool progressive = false;
};

class JpegWriter
{
public:
    explicit JpegWriter(std::ostream& stream);
    ~JpegWriter();
    JpegWriter(const JpegWriter&) = delete;

    bool Begin(int width, int height, const JpegSettings& settings, float resolution, std::span<const uint8_t> profile);
    bool WriteRow(const uint32_t* pixels);
    bool Finish(); // false: the file is not complete

private:
    struct Codec;
    std::unique_ptr<Codec> m_codec;
};
