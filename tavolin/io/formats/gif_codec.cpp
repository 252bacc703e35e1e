#include "tavolin/io/formats/gif_codec.h"

#include "tavolin/base/files/gif_options.h"

#include <algorithm>
#include <ostream>
#include <utility>

namespace
{

constexpr uint8_t extension = 0x21, control = 0xF9, picture = 0x2C, trailer = 0x3B;
constexpr int none = -1;
constexpr int widest_code = 12;
constexpr size_t most_in_block = 255;

struct InterlacePass {
    int first, step;
};
constexpr InterlacePass passes[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};

} // namespace

std::vector<int> gif_row_order(int height, bool interlaced)
{
    std::vector<int> order;
    order.reserve(size_t(height));
    if (!interlaced)
        for (int row = 0; row < height; row++)
            order.push_back(row);
    else
        for (const InterlacePass& pass : passes)
            for (int row = pass.first; row < height; row += pass.step)
                order.push_back(row);
    return order;
}

// --- Reading

GifReader::State GifReader::Open()
{
    std::array<uint8_t, 13> header;
    if (!m_file.Read(header) || header[0] != 'G' || header[1] != 'I' || header[2] != 'F')
        return State::no_gif;
    if (header[3] != '8' || (header[4] != '7' && header[4] != '9') || header[5] != 'a')
        return State::unknown_version;
    ReadPalette(header[10]);
    return FindPicture() ? State::sound : State::no_gif;
}

int GifReader::SkipExtensions()
{
    int block = m_file.Next();
    for (; block == extension; block = m_file.Next()) {
        if (m_file.Next() == control)
            ReadControl();
        SkipBlocks();
    }
    return block;
}

bool GifReader::HasFurtherPicture()
{
    m_file.Skip(uint64_t(std::exchange(m_left_in_block, 0)));
    if (!std::exchange(m_data_ended, true))
        SkipBlocks();
    return SkipExtensions() == picture;
}

bool GifReader::FindPicture()
{
    const int block = SkipExtensions();
    std::array<uint8_t, 9> descriptor;
    if (block != picture || !m_file.Read(descriptor))
        return false;
    m_width = int(little_endian<2>(&descriptor[4]));
    m_height = int(little_endian<2>(&descriptor[6]));
    m_interlaced = descriptor[8] & 0x40;
    ReadPalette(descriptor[8]);
    m_symbol_bits = m_file.Next();
    if (m_symbol_bits < 1 || m_symbol_bits > 8)
        return false;
    ResetTable();
    return true;
}

void GifReader::ReadPalette(int packed)
{
    if (!(packed & 0x80))
        return;
    std::array<uint8_t, 3 * 256> colours;
    const size_t count = size_t(2) << (packed & 7);
    m_file.Read(std::span(colours).first(3 * count));
    for (size_t i = 0; i < count; i++)
        m_palette[i] = uint32_t(colours[3 * i] << 16 | colours[3 * i + 1] << 8 | colours[3 * i + 2]);
}

void GifReader::SkipBlocks()
{
    for (int size = m_file.Next(); size > 0; size = m_file.Next())
        m_file.Skip(uint64_t(size));
}

void GifReader::ReadControl()
{
    std::array<uint8_t, 4> fields; // flags, delay, index
    const int size = m_file.Next();
    if (size >= int(fields.size()) && m_file.Read(fields)) {
        if (fields[0] & 1)
            m_transparent_index = fields[3];
        m_file.Skip(uint64_t(size) - fields.size());
    }
}

int GifReader::NextDataByte()
{
    if (m_left_in_block == 0 && !m_data_ended)
        m_left_in_block = std::max(m_file.Next(), 0);
    m_data_ended = m_left_in_block == 0;
    if (m_data_ended)
        return FileBytes::at_end;
    m_left_in_block--;
    return m_file.Next();
}

int GifReader::NextCode()
{
    while (m_bit_count < m_code_bits) {
        const int byte = NextDataByte();
        if (byte == FileBytes::at_end)
            return none;
        m_bits |= uint32_t(byte) << m_bit_count;
        m_bit_count += 8;
    }
    const int code = int(m_bits & ((1u << m_code_bits) - 1));
    m_bits >>= m_code_bits;
    m_bit_count -= m_code_bits;
    return code;
}

void GifReader::ResetTable()
{
    for (int i = 0; i < 1 << m_symbol_bits; i++)
        m_table[size_t(i)] = {0, uint8_t(i), uint8_t(i)};
    m_code_bits = m_symbol_bits + 1;
    m_next_code = (1 << m_symbol_bits) + 2;
    m_previous = none;
}

// The string of the next code that has one.
GifReader::Row GifReader::Decode()
{
    const int clear = 1 << m_symbol_bits, end = clear + 1;
    int code = NextCode();
    while (code == clear) {
        ResetTable();
        code = NextCode();
    }
    if (code == none || code == end)
        return Row::missing;
    const bool is_new = code == m_next_code && m_previous != none;
    if (!is_new && (code >= m_next_code || (m_previous == none && code > clear)))
        return Row::damaged;

    if (m_previous != none && m_next_code < most_codes) {
        const uint8_t last = m_table[size_t(is_new ? m_previous : code)].first;
        m_table[size_t(m_next_code++)] = {uint16_t(m_previous), last, m_table[size_t(m_previous)].first};
        if (m_next_code == 1 << m_code_bits && m_code_bits < widest_code)
            m_code_bits++;
    }
    m_previous = code;
    for (; code >= clear; code = m_table[size_t(code)].start)
        m_string.push_back(m_table[size_t(code)].last);
    m_string.push_back(uint8_t(code));
    return Row::read;
}

GifReader::Row GifReader::ReadRow(std::span<uint8_t> indices)
{
    for (uint8_t& index : indices) {
        if (m_string.empty())
            if (const Row result = Decode(); result != Row::read)
                return result;
        index = m_string.back();
        m_string.pop_back();
    }
    return Row::read;
}

// --- Writing

void GifWriter::Put(const std::string& bytes)
{
    m_stream.write(bytes.data(), std::streamsize(bytes.size()));
}

void GifWriter::Begin(std::span<const uint32_t> palette)
{
    const bool newer = m_form.transparent || m_form.interlaced || m_form.animated;
    std::string bytes = newer ? "GIF89a" : "GIF87a";
    append_little_endian(bytes, uint32_t(m_form.width), 2);
    append_little_endian(bytes, uint32_t(m_form.height), 2);
    bytes += char(0xF8 | (m_form.bits - 1)); // a sorted palette of 8 bits a channel
    bytes += '\0';                           // background
    bytes += char(0x31);                     // square pixels
    for (size_t i = 0; i < size_t(1) << m_form.bits; i++)
        for (const int shift : {16, 8, 0})
            bytes += char(i < palette.size() ? palette[i] >> shift : 0);
    Put(bytes);
}

void GifWriter::Loop(int count)
{
    std::string bytes = {char(extension), char(0xFF), 11};
    bytes += "NETSCAPE2.0\x03\x01";
    append_little_endian(bytes, uint32_t(count), 2);
    Put(bytes + '\0');
}

void GifWriter::BeginPicture(const GifTiming& timing)
{
    std::string bytes;
    if (m_form.transparent || m_form.animated) {
        bytes = {char(extension), char(control), 4, char((timing.disposal & 7) << 2 | m_form.transparent)};
        append_little_endian(bytes, uint32_t(timing.delay), 2);
        append_little_endian(bytes, m_form.transparent ? (1u << m_form.bits) - 1 : 0, 1);
        bytes += '\0';
    }
    bytes += char(picture);
    append_little_endian(bytes, 0, 4); // its place
    append_little_endian(bytes, uint32_t(m_form.width), 2);
    append_little_endian(bytes, uint32_t(m_form.height), 2);
    bytes += char(m_form.interlaced ? 0x40 : 0);
    m_symbol_bits = std::max(m_form.bits, 2);
    bytes += char(m_symbol_bits);
    Put(bytes);

    StartTable();
    Emit(1 << m_symbol_bits);
}

void GifWriter::WritePicture(std::span<const uint8_t> indices, const GifTiming& timing)
{
    BeginPicture(timing);
    const auto width = size_t(m_form.width);
    for (const int v : gif_row_order(m_form.height, m_form.interlaced))
        for (const uint8_t index : indices.subspan(size_t(v) * width, width))
            Add(index);
    EndPicture();
}

void GifWriter::EndPicture()
{
    if (m_current != none)
        Emit(m_current);
    WidenForReader();
    Emit((1 << m_symbol_bits) + 1);
    for (int i = 0; i < 5; i++)
        Emit(0);
    m_bits = 0;
    m_bit_count = 0;
    if (!m_data.empty())
        PutBlock(m_data.size());
    Put(std::string(1, '\0'));
}

void GifWriter::Finish()
{
    Put(std::string(1, char(trailer)));
}

void GifWriter::PutBlock(size_t size)
{
    Put(char(size) + m_data.substr(0, size));
    m_data.erase(0, size);
}

void GifWriter::Emit(int code)
{
    m_bits |= uint64_t(code) << m_bit_count;
    for (m_bit_count += m_code_bits; m_bit_count >= 8; m_bit_count -= 8) {
        m_data += char(m_bits);
        m_bits >>= 8;
    }
    if (m_data.size() >= most_in_block)
        PutBlock(most_in_block);
}

void GifWriter::StartTable()
{
    constexpr int store = 512000;
    m_slots.assign(1 << 14, 0);
    m_lengths.assign(size_t(code_limit), 1);
    m_code_bits = m_symbol_bits + 1;
    m_next_code = (1 << m_symbol_bits) + 2;
    m_current = none;
    m_free_store = store - (1 << m_symbol_bits);
}

void GifWriter::RestartTable()
{
    WidenForReader();
    Emit(1 << m_symbol_bits);
    StartTable();
}

// A reader enters each string one code later, and may have wider codes by then.
void GifWriter::WidenForReader()
{
    if (m_next_code == 1 << m_code_bits)
        m_code_bits++;
}

// Where the string is or belongs; 0 when it is not there.
uint32_t& GifWriter::Slot(int start, uint8_t index)
{
    const uint32_t key = uint32_t(start) << 8 | index;
    size_t place = key * 2654435761u >> 18;
    while (m_slots[place] != 0 && m_slots[place] >> 12 != key)
        place = (place + 1) % m_slots.size();
    return m_slots[place];
}

void GifWriter::Add(uint8_t index)
{
    constexpr int scarce_store = 2000, longest_string = 10000;
    if (m_current != none && (m_next_code == code_limit || m_free_store < scarce_store)) {
        Emit(m_current);
        RestartTable();
    }
    if (m_current == none) {
        m_current = index;
        return;
    }
    uint32_t& slot = Slot(m_current, index);
    if (slot != 0) {
        m_current = int(slot & 0xFFF);
        return;
    }
    Emit(m_current);
    const int length = m_lengths[size_t(m_current)] + 1;
    if (m_free_store <= length || length > longest_string)
        RestartTable();
    else {
        m_free_store -= (length * m_symbol_bits + 7) / 8;
        slot = (uint32_t(m_current) << 8 | index) << 12 | uint32_t(m_next_code);
        m_lengths[size_t(m_next_code)] = length;
        if (m_next_code == 1 << m_code_bits)
            m_code_bits++;
        m_next_code++;
    }
    m_current = index;
}
