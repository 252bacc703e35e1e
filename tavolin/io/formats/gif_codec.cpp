#include "tavolin/io/formats/gif_codec.h"

#include <algorithm>
#include <ostream>

namespace
{

constexpr uint8_t extension = 0x21, control = 0xF9, picture = 0x2C, trailer = 0x3B;
constexpr int none = -1;
constexpr int widest_code = 12;
constexpr size_t most_in_block = 255;

struct interlace_pass {
    int first, step;
};
constexpr interlace_pass passes[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};

} // namespace

std::vector<int> gif_row_order(int height, bool interlaced)
{
    std::vector<int> order;
    order.reserve(size_t(height));
    if (!interlaced)
        for (int row = 0; row < height; row++)
            order.push_back(row);
    else
        for (const interlace_pass& pass : passes)
            for (int row = pass.first; row < height; row += pass.step)
                order.push_back(row);
    return order;
}

// --- Reading

gif_reader::state gif_reader::Open()
{
    std::array<uint8_t, 13> header;
    if (!file_.Read(header) || header[0] != 'G' || header[1] != 'I' || header[2] != 'F')
        return state::no_gif;
    if (header[3] != '8' || (header[4] != '7' && header[4] != '9') || header[5] != 'a')
        return state::unknown_version;
    ReadPalette(header[10]);
    return FindPicture() ? state::sound : state::no_gif;
}

bool gif_reader::FindPicture()
{
    int block = file_.Next();
    for (; block == extension; block = file_.Next()) {
        if (file_.Next() == control)
            ReadControl();
        SkipBlocks();
    }
    std::array<uint8_t, 9> descriptor;
    if (block != picture || !file_.Read(descriptor))
        return false;
    width_ = int(little_endian<2>(&descriptor[4]));
    height_ = int(little_endian<2>(&descriptor[6]));
    interlaced_ = descriptor[8] & 0x40;
    ReadPalette(descriptor[8]);
    symbol_bits_ = file_.Next();
    if (symbol_bits_ < 1 || symbol_bits_ > 8)
        return false;
    ResetTable();
    return true;
}

void gif_reader::ReadPalette(int packed)
{
    if (!(packed & 0x80))
        return;
    std::array<uint8_t, 3 * 256> colours;
    const size_t count = size_t(2) << (packed & 7);
    file_.Read(std::span(colours).first(3 * count));
    for (size_t i = 0; i < count; i++)
        palette_[i] = uint32_t(colours[3 * i] << 16 | colours[3 * i + 1] << 8 | colours[3 * i + 2]);
}

void gif_reader::SkipBlocks()
{
    for (int size = file_.Next(); size > 0; size = file_.Next())
        file_.Skip(uint64_t(size));
}

void gif_reader::ReadControl()
{
    std::array<uint8_t, 4> fields; // flags, delay, index
    const int size = file_.Next();
    if (size >= int(fields.size()) && file_.Read(fields)) {
        if (fields[0] & 1)
            transparent_index_ = fields[3];
        file_.Skip(uint64_t(size) - fields.size());
    }
}

int gif_reader::NextDataByte()
{
    if (left_in_block_ == 0)
        left_in_block_ = std::max(file_.Next(), 0);
    if (left_in_block_ == 0)
        return file_bytes::at_end;
    left_in_block_--;
    return file_.Next();
}

int gif_reader::NextCode()
{
    while (bit_count_ < code_bits_) {
        const int byte = NextDataByte();
        if (byte == file_bytes::at_end)
            return none;
        bits_ |= uint32_t(byte) << bit_count_;
        bit_count_ += 8;
    }
    const int code = int(bits_ & ((1u << code_bits_) - 1));
    bits_ >>= code_bits_;
    bit_count_ -= code_bits_;
    return code;
}

void gif_reader::ResetTable()
{
    for (int i = 0; i < 1 << symbol_bits_; i++)
        table_[size_t(i)] = {0, uint8_t(i), uint8_t(i)};
    code_bits_ = symbol_bits_ + 1;
    next_code_ = (1 << symbol_bits_) + 2;
    previous_ = none;
}

// The string of the next code that has one.
gif_reader::row gif_reader::Decode()
{
    const int clear = 1 << symbol_bits_, end = clear + 1;
    int code = NextCode();
    while (code == clear) {
        ResetTable();
        code = NextCode();
    }
    if (code == none || code == end)
        return row::missing;
    const bool is_new = code == next_code_ && previous_ != none;
    if (!is_new && (code >= next_code_ || (previous_ == none && code > clear)))
        return row::damaged;

    if (previous_ != none && next_code_ < most_codes) {
        const uint8_t last = table_[size_t(is_new ? previous_ : code)].first;
        table_[size_t(next_code_++)] = {uint16_t(previous_), last, table_[size_t(previous_)].first};
        if (next_code_ == 1 << code_bits_ && code_bits_ < widest_code)
            code_bits_++;
    }
    previous_ = code;
    for (; code >= clear; code = table_[size_t(code)].start)
        string_.push_back(table_[size_t(code)].last);
    string_.push_back(uint8_t(code));
    return row::read;
}

gif_reader::row gif_reader::ReadRow(std::span<uint8_t> indices)
{
    for (uint8_t& index : indices) {
        if (string_.empty())
            if (const row result = Decode(); result != row::read)
                return result;
        index = string_.back();
        string_.pop_back();
    }
    return row::read;
}

// --- Writing

void gif_writer::Put(const std::string& bytes)
{
    stream_.write(bytes.data(), std::streamsize(bytes.size()));
}

void gif_writer::Begin(std::span<const uint32_t> palette)
{
    const bool newer = form_.transparent || form_.interlaced || form_.animated;
    std::string bytes = newer ? "GIF89a" : "GIF87a";
    append_little_endian(bytes, uint32_t(form_.width), 2);
    append_little_endian(bytes, uint32_t(form_.height), 2);
    bytes += char(0xF8 | (form_.bits - 1)); // a sorted palette of 8 bits a channel
    bytes += '\0';                          // background
    bytes += char(0x31);                    // square pixels
    for (size_t i = 0; i < size_t(1) << form_.bits; i++)
        for (const int shift : {16, 8, 0})
            bytes += char(i < palette.size() ? palette[i] >> shift : 0);
    Put(bytes);
}

void gif_writer::Loop(int count)
{
    std::string bytes = {char(extension), char(0xFF), 11};
    bytes += "NETSCAPE2.0\x03\x01";
    append_little_endian(bytes, uint32_t(count), 2);
    Put(bytes + '\0');
}

void gif_writer::BeginPicture(const gif_timing& timing)
{
    std::string bytes;
    if (form_.transparent || form_.animated) {
        bytes = {char(extension), char(control), 4, char((timing.disposal & 7) << 2 | form_.transparent)};
        append_little_endian(bytes, uint32_t(timing.delay), 2);
        append_little_endian(bytes, form_.transparent ? (1u << form_.bits) - 1 : 0, 1);
        bytes += '\0';
    }
    bytes += char(picture);
    append_little_endian(bytes, 0, 4); // its place
    append_little_endian(bytes, uint32_t(form_.width), 2);
    append_little_endian(bytes, uint32_t(form_.height), 2);
    bytes += char(form_.interlaced ? 0x40 : 0);
    symbol_bits_ = std::max(form_.bits, 2);
    bytes += char(symbol_bits_);
    Put(bytes);

    StartTable();
    Emit(1 << symbol_bits_);
}

void gif_writer::WritePicture(std::span<const uint8_t> indices, const gif_timing& timing)
{
    BeginPicture(timing);
    const auto width = size_t(form_.width);
    for (const int v : gif_row_order(form_.height, form_.interlaced))
        for (const uint8_t index : indices.subspan(size_t(v) * width, width))
            Add(index);
    EndPicture();
}

void gif_writer::EndPicture()
{
    if (current_ != none)
        Emit(current_);
    WidenForReader();
    Emit((1 << symbol_bits_) + 1);
    for (int i = 0; i < 5; i++)
        Emit(0);
    bits_ = 0;
    bit_count_ = 0;
    if (!data_.empty())
        PutBlock(data_.size());
    Put(std::string(1, '\0'));
}

void gif_writer::Finish()
{
    Put(std::string(1, char(trailer)));
}

void gif_writer::PutBlock(size_t size)
{
    Put(char(size) + data_.substr(0, size));
    data_.erase(0, size);
}

void gif_writer::Emit(int code)
{
    bits_ |= uint64_t(code) << bit_count_;
    for (bit_count_ += code_bits_; bit_count_ >= 8; bit_count_ -= 8) {
        data_ += char(bits_);
        bits_ >>= 8;
    }
    if (data_.size() >= most_in_block)
        PutBlock(most_in_block);
}

void gif_writer::StartTable()
{
    constexpr int store = 512000;
    slots_.assign(1 << 14, 0);
    lengths_.assign(size_t(code_limit), 1);
    code_bits_ = symbol_bits_ + 1;
    next_code_ = (1 << symbol_bits_) + 2;
    current_ = none;
    free_store_ = store - (1 << symbol_bits_);
}

void gif_writer::RestartTable()
{
    WidenForReader();
    Emit(1 << symbol_bits_);
    StartTable();
}

// A reader enters each string one code later, and may have wider codes by then.
void gif_writer::WidenForReader()
{
    if (next_code_ == 1 << code_bits_)
        code_bits_++;
}

// Where the string is or belongs; 0 when it is not there.
uint32_t& gif_writer::Slot(int start, uint8_t index)
{
    const uint32_t key = uint32_t(start) << 8 | index;
    size_t place = key * 2654435761u >> 18;
    while (slots_[place] != 0 && slots_[place] >> 12 != key)
        place = (place + 1) % slots_.size();
    return slots_[place];
}

void gif_writer::Add(uint8_t index)
{
    constexpr int scarce_store = 2000, longest_string = 10000;
    if (current_ != none && (next_code_ == code_limit || free_store_ < scarce_store)) {
        Emit(current_);
        RestartTable();
    }
    if (current_ == none) {
        current_ = index;
        return;
    }
    uint32_t& slot = Slot(current_, index);
    if (slot != 0) {
        current_ = int(slot & 0xFFF);
        return;
    }
    Emit(current_);
    const int length = lengths_[size_t(current_)] + 1;
    if (free_store_ <= length || length > longest_string)
        RestartTable();
    else {
        free_store_ -= (length * symbol_bits_ + 7) / 8;
        slot = (uint32_t(current_) << 8 | index) << 12 | uint32_t(next_code_);
        lengths_[size_t(next_code_)] = length;
        if (next_code_ == 1 << code_bits_)
            code_bits_++;
        next_code_++;
    }
    current_ = index;
}
