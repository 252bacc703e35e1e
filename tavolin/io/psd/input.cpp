#include "tavolin/io/psd/input.h"

#include <utility>

PsdInput::PsdInput(std::istream& stream) : m_stream(stream), m_start(stream.tellg())
{
    stream.seekg(0, std::ios::end);
    m_size = int64_t(stream.tellg()) - m_start;
    stream.seekg(m_start);
    if (!stream || m_start < 0)
        throw PsdProblem();
}

void PsdInput::Seek(int64_t position)
{
    if (position < 0 || position > m_size)
        throw PsdProblem();
    if (position == m_position)
        return;
    m_stream.clear();
    m_stream.seekg(m_start + position);
    m_position = position;
}

void PsdInput::Read(std::span<uint8_t> bytes)
{
    if (int64_t(bytes.size()) > m_size - m_position ||
        !m_stream.read(reinterpret_cast<char*>(bytes.data()), std::streamsize(bytes.size())))
        throw PsdProblem();
    m_position += int64_t(bytes.size());
}

std::vector<uint8_t> PsdInput::ReadBlock(int64_t count)
{
    if (count < 0 || count > m_size - m_position)
        throw PsdProblem();
    std::vector<uint8_t> bytes(size_t(count), 0);
    Read(bytes);
    return bytes;
}

std::istream& PsdInput::StreamHere()
{
    m_stream.seekg(m_start + std::exchange(m_position, -1));
    return m_stream;
}
