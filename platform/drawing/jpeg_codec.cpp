#include "platform/drawing/jpeg_codec.h"

#include "platform/drawing/guarded_call.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <istream>
#include <ostream>

#include <jpeglib.h>

#include <jerror.h>

namespace
{

constexpr size_t block_size = 65536;
constexpr int camera_marker = JPEG_APP0 + 1;
constexpr int profile_marker = JPEG_APP0 + 2;
constexpr char profile_name[12] = "ICC_PROFILE"; // with its end
constexpr size_t profile_header = 14;            // the name, the marker's number and how many there are
constexpr size_t largest_profile_part = 0xFD00;
constexpr int most_scans = 500;

struct JumpErrors {
    jpeg_error_mgr manager;
    std::jmp_buf back;

    jpeg_error_mgr* SetUp()
    {
        jpeg_std_error(&manager);
        manager.error_exit = [](j_common_ptr info) { std::longjmp(reinterpret_cast<JumpErrors*>(info->err)->back, 1); };
        manager.output_message = [](j_common_ptr) {};
        return &manager;
    }
};

struct StreamSource {
    jpeg_source_mgr manager;
    std::istream* stream;
    bool at_start;
    bool is_cut_off = false;
    std::array<JOCTET, block_size> block;

    static StreamSource& Of(j_decompress_ptr info) { return *reinterpret_cast<StreamSource*>(info->src); }

    jpeg_source_mgr* SetUp(std::istream& from)
    {
        stream = &from;
        at_start = true;
        manager = {};
        manager.init_source = [](j_decompress_ptr) {};
        manager.fill_input_buffer = [](j_decompress_ptr info) {
            Of(info).Fill(info);
            return TRUE;
        };
        manager.skip_input_data = [](j_decompress_ptr info, long count) { Of(info).Skip(info, count); };
        manager.resync_to_restart = jpeg_resync_to_restart;
        manager.term_source = [](j_decompress_ptr) {};
        return &manager;
    }

    void Fill(j_decompress_ptr info)
    {
        stream->read(reinterpret_cast<char*>(block.data()), block.size());
        size_t count = size_t(stream->gcount());
        if (count == 0) {
            if (at_start)
                ERREXIT(info, JERR_INPUT_EMPTY);
            WARNMS(info, JWRN_JPEG_EOF);
            // Whole files may lack their end mark alone.
            is_cut_off = is_cut_off || info->output_scanline + 4 * DCTSIZE < info->output_height;
            block[0] = 0xFF;
            block[1] = JPEG_EOI;
            count = 2;
        }
        at_start = false;
        manager.next_input_byte = block.data();
        manager.bytes_in_buffer = count;
    }

    void Skip(j_decompress_ptr info, long count)
    {
        while (count > long(manager.bytes_in_buffer)) {
            count -= long(manager.bytes_in_buffer);
            Fill(info);
        }
        if (count > 0) {
            manager.next_input_byte += count;
            manager.bytes_in_buffer -= size_t(count);
        }
    }
};

struct StreamDestination {
    jpeg_destination_mgr manager;
    std::ostream* stream;
    std::array<JOCTET, block_size> block;

    static StreamDestination& Of(j_compress_ptr info) { return *reinterpret_cast<StreamDestination*>(info->dest); }

    jpeg_destination_mgr* SetUp(std::ostream& to)
    {
        stream = &to;
        manager = {};
        manager.init_destination = [](j_compress_ptr info) { Of(info).Empty(); };
        manager.empty_output_buffer = [](j_compress_ptr info) {
            Of(info).Write(info, block_size);
            return TRUE;
        };
        manager.term_destination = [](j_compress_ptr info) {
            StreamDestination& self = Of(info);
            self.Write(info, block_size - self.manager.free_in_buffer);
            self.stream->flush();
            if (!*self.stream)
                ERREXIT(info, JERR_FILE_WRITE);
        };
        return &manager;
    }

    void Empty()
    {
        manager.next_output_byte = block.data();
        manager.free_in_buffer = block.size();
    }

    void Write(j_compress_ptr info, size_t count)
    {
        stream->write(reinterpret_cast<const char*>(block.data()), std::streamsize(count));
        if (!*stream)
            ERREXIT(info, JERR_FILE_WRITE);
        Empty();
    }
};

int64_t size_of(std::istream& stream)
{
    const auto start = stream.tellg();
    stream.seekg(0, std::ios::end);
    const int64_t size = stream.tellg();
    stream.seekg(start);
    return size;
}

// Every block of 8 by 8 pixels takes some bits, so a small file that promises a huge picture is lying. Files that were
// cut off may hold less than they should.
bool can_hold(int64_t bytes, int64_t pixels)
{
    constexpr int64_t always_allowed = 1024 * 1024;
    constexpr int cut_off = 16;
    return pixels <= always_allowed || bytes * 8 * cut_off >= pixels / 64;
}

// What a camera notes stands in a small directory: a count, and entries of 12 bytes with a tag, a type and a value.
int noted_orientation(std::span<const uint8_t> notes)
{
    constexpr int as_stored = 1;
    constexpr uint32_t orientation_tag = 274;
    constexpr uint8_t start[] = {'E', 'x', 'i', 'f', 0, 0};
    if (notes.size() < sizeof start + 8 || !std::ranges::equal(notes.first(sizeof start), start))
        return as_stored;
    notes = notes.subspan(sizeof start);
    const auto number = [notes, low_first = notes[0] == 'I'](size_t at, size_t bytes) {
        uint32_t value = 0;
        for (size_t i = 0; i < bytes; ++i)
            value = value << 8 | notes[at + (low_first ? bytes - 1 - i : i)];
        return value;
    };
    const size_t directory = number(4, 4);
    if (directory + 2 > notes.size())
        return as_stored;
    const size_t count = number(directory, 2);
    for (size_t i = 0; i < count && directory + 2 + 12 * (i + 1) <= notes.size(); ++i) {
        const size_t entry = directory + 2 + 12 * i;
        const uint32_t value = number(entry + 8, 2);
        if (number(entry, 2) == orientation_tag)
            return value >= 1 && value <= 8 ? int(value) : as_stored;
    }
    return as_stored;
}

bool has_inks(const jpeg_decompress_struct& info)
{
    return info.jpeg_color_space == JCS_CMYK || info.jpeg_color_space == JCS_YCCK;
}

// Four bytes, each with what an ink leaves of the light.
uint32_t mixed_inks(uint32_t pixel)
{
    const auto inks = std::bit_cast<std::array<uint8_t, 4>>(pixel);
    const auto mixed = [&](size_t ink) { return uint32_t(inks[ink] * inks[3] / 255); };
    return mixed(0) << 16 | mixed(1) << 8 | mixed(2);
}

} // namespace

// --- Reading

struct JpegReader::Codec {
    jpeg_decompress_struct info = {};
    JumpErrors errors;
    StreamSource source;
    jpeg_progress_mgr progress = {};
    int64_t file_size = 0;
};

JpegReader::JpegReader(std::istream& stream) : m_codec(std::make_unique<Codec>())
{
    m_codec->file_size = size_of(stream);
    m_codec->source.SetUp(stream);
}

JpegReader::~JpegReader()
{
    if (m_codec->info.mem)
        jpeg_destroy_decompress(&m_codec->info);
}

JpegReader::State JpegReader::Open(Inks wanted, int least_side)
{
    jpeg_decompress_struct& info = m_codec->info;
    info.err = m_codec->errors.SetUp();
    const bool has_header = run_guarded(m_codec->errors.back, [&] {
        jpeg_create_decompress(&info);
        info.src = &m_codec->source.manager;
        m_codec->progress.progress_monitor = [](j_common_ptr common) {
            if (common->is_decompressor && reinterpret_cast<j_decompress_ptr>(common)->input_scan_number > most_scans)
                ERREXIT(common, JERR_BAD_PROGRESSION);
        };
        info.progress = &m_codec->progress;
        jpeg_save_markers(&info, camera_marker, 0xFFFF);
        jpeg_save_markers(&info, profile_marker, 0xFFFF);
        jpeg_read_header(&info, TRUE);
    });
    if (!has_header)
        return State::damaged;
    const bool is_mixed = has_inks(info) && wanted == Inks::mixed;
    if (info.jpeg_color_space != JCS_GRAYSCALE && info.jpeg_color_space != JCS_RGB &&
        info.jpeg_color_space != JCS_YCbCr && !is_mixed)
        return State::unknown_colours;
    if (!can_hold(m_codec->file_size, int64_t(info.image_width) * info.image_height))
        return State::damaged;
    info.out_color_space = is_mixed ? JCS_CMYK : JCS_EXT_BGRX; // pixels as the program has them
    const unsigned longest = std::max(info.image_width, info.image_height);
    while (info.scale_denom < 8 && longest / (2 * info.scale_denom) >= unsigned(least_side))
        info.scale_denom *= 2;
    const bool started = run_guarded(m_codec->errors.back, [&] { jpeg_start_decompress(&info); });
    return started ? State::sound : State::damaged;
}

int JpegReader::width() const
{
    return int(m_codec->info.output_width);
}

int JpegReader::height() const
{
    return int(m_codec->info.output_height);
}

bool JpegReader::is_grey() const
{
    return m_codec->info.jpeg_color_space == JCS_GRAYSCALE;
}

float JpegReader::resolution() const
{
    const jpeg_decompress_struct& info = m_codec->info;
    constexpr float inch = 2.54f; // centimetres
    return info.density_unit == 1 ? info.X_density : info.density_unit == 2 ? info.X_density * inch : 0;
}

std::vector<uint8_t> JpegReader::profile() const
{
    std::vector<uint8_t> profile;
    for (jpeg_saved_marker_ptr marker = m_codec->info.marker_list; marker; marker = marker->next)
        if (marker->marker == profile_marker && marker->data_length > profile_header &&
            std::memcmp(marker->data, profile_name, sizeof profile_name) == 0)
            profile.insert(profile.end(), marker->data + profile_header, marker->data + marker->data_length);
    return profile;
}

int JpegReader::orientation() const
{
    for (jpeg_saved_marker_ptr marker = m_codec->info.marker_list; marker; marker = marker->next)
        if (marker->marker == camera_marker)
            if (const int noted = noted_orientation({marker->data, marker->data_length}); noted != 1)
                return noted;
    return 1;
}

bool JpegReader::ReadRow(uint32_t* pixels)
{
    jpeg_decompress_struct& info = m_codec->info;
    if (info.output_scanline >= info.output_height)
        return false;
    auto* row = reinterpret_cast<JSAMPROW>(pixels);
    if (!run_guarded(m_codec->errors.back, [&] { jpeg_read_scanlines(&info, &row, 1); }))
        return false;
    std::transform(pixels, pixels + info.output_width, pixels, [has_inks = has_inks(info)](uint32_t pixel) {
        return has_inks ? mixed_inks(pixel) : pixel & 0xFFFFFF;
    });
    return true;
}

bool JpegReader::is_cut_off() const
{
    return m_codec->source.is_cut_off;
}

// --- Writing

struct JpegWriter::Codec {
    jpeg_compress_struct info = {};
    JumpErrors errors;
    StreamDestination destination;
};

namespace
{

void write_profile(j_compress_ptr info, std::span<const uint8_t> profile)
{
    const size_t count = (profile.size() + largest_profile_part - 1) / largest_profile_part;
    if (count > 255)
        return; // more than the markers can number
    for (size_t number = 1; !profile.empty(); number++) {
        const auto part = profile.first(std::min(profile.size(), largest_profile_part));
        jpeg_write_m_header(info, profile_marker, unsigned(part.size() + profile_header));
        for (const char character : profile_name)
            jpeg_write_m_byte(info, character);
        jpeg_write_m_byte(info, int(number));
        jpeg_write_m_byte(info, int(count));
        for (const uint8_t byte : part)
            jpeg_write_m_byte(info, byte);
        profile = profile.subspan(part.size());
    }
}

} // namespace

JpegWriter::JpegWriter(std::ostream& stream) : m_codec(std::make_unique<Codec>())
{
    m_codec->destination.SetUp(stream);
}

JpegWriter::~JpegWriter()
{
    if (m_codec->info.mem)
        jpeg_destroy_compress(&m_codec->info);
}

bool JpegWriter::Begin(int width, int height, const JpegSettings& settings, float resolution,
                       std::span<const uint8_t> profile)
{
    jpeg_compress_struct& info = m_codec->info;
    info.err = m_codec->errors.SetUp();
    return run_guarded(m_codec->errors.back, [&] {
        jpeg_create_compress(&info);
        info.dest = &m_codec->destination.manager;
        info.image_width = JDIMENSION(width);
        info.image_height = JDIMENSION(height);
        info.input_components = 4;
        info.in_color_space = JCS_EXT_BGRX;
        jpeg_set_defaults(&info);
        jpeg_set_quality(&info, int(double(settings.quality) * 100), TRUE);
        info.smoothing_factor = int(double(settings.smoothing) * 100);
        info.dct_method = JDCT_FLOAT;
        info.density_unit = 1;
        info.X_density = info.Y_density = UINT16(std::lround(std::clamp(resolution, 1.0f, 65535.0f)));
        info.write_JFIF_header = TRUE;
        if (settings.progressive)
            jpeg_simple_progression(&info);
        jpeg_start_compress(&info, TRUE);
        write_profile(&info, profile);
    });
}

bool JpegWriter::WriteRow(const uint32_t* pixels)
{
    jpeg_compress_struct& info = m_codec->info;
    if (info.next_scanline >= info.image_height)
        return false;
    auto* row = reinterpret_cast<JSAMPROW>(const_cast<uint32_t*>(pixels));
    return run_guarded(m_codec->errors.back, [&] { jpeg_write_scanlines(&info, &row, 1); });
}

bool JpegWriter::Finish()
{
    return run_guarded(m_codec->errors.back, [&] { jpeg_finish_compress(&m_codec->info); }) &&
           m_codec->errors.manager.num_warnings == 0;
}
