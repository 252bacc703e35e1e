#include "tavolin/io/formats/file_bytes.h"

#include <algorithm>
#include <istream>

FileBytes::FileBytes(std::istream& stream) : m_stream(stream)
{
    stream.seekg(0, std::ios::end);
    m_size = uint64_t(std::max<std::streamoff>(stream.tellg(), 0));
}

void FileBytes::Seek(uint64_t place)
{
    m_end_of_piece = std::min(place, m_size);
    m_piece.clear();
    m_next = 0;
}

void FileBytes::Skip(uint64_t count)
{
    const uint64_t read = m_piece.size() - m_next;
    if (count <= read)
        m_next += size_t(count);
    else
        Seek(m_end_of_piece + std::min(count - read, m_size));
}

bool FileBytes::Read(std::span<uint8_t> bytes)
{
    while (!bytes.empty() && (m_next < m_piece.size() || Refill())) {
        const size_t count = std::min(bytes.size(), m_piece.size() - m_next);
        std::copy_n(m_piece.data() + m_next, count, bytes.data());
        m_next += count;
        bytes = bytes.subspan(count);
    }
    std::ranges::fill(bytes, uint8_t(0));
    return bytes.empty();
}

bool FileBytes::Refill()
{
    constexpr uint64_t most = 65536;
    m_piece.resize(size_t(std::min(most, m_size - m_end_of_piece)));
    m_stream.clear();
    m_stream.seekg(std::streamoff(m_end_of_piece));
    m_stream.read(reinterpret_cast<char*>(m_piece.data()), std::streamsize(m_piece.size()));
    m_piece.resize(size_t(m_stream.gcount()));
    m_end_of_piece += m_piece.size();
    m_next = 0;
    return !m_piece.empty();
}
