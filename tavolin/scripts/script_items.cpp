#include "tavolin/scripts/script_items.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/text.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/scripts/script_values.h"

#include <algorithm>
#include <bit>
#include <cmath>

namespace
{

constexpr uint16_t stroke_start = 1, stroke_end = 3, opened_mark = 0x8000;
constexpr size_t header_size = 8;

// Lists the records one after the other; those inside of an opened stroke stand deeper.
class Scan
{
public:
    explicit Scan(const ScriptBytes& bytes) : m_script(read_script_bytes(bytes)), m_size(ScriptPosition(bytes.size()))
    {
    }

    std::vector<ScriptValueDescriptor> Run()
    {
        ScriptRecordHeader header;
        ScriptPosition start = 0;
        while (session_get_header(*m_script, header) == ScriptRead::Done && List(header, start))
            start = session_tell(*m_script);
        return std::move(m_items);
    }

private:
    bool List(const ScriptRecordHeader& header, ScriptPosition start)
    {
        const bool opened = header.word2 & opened_mark;
        const bool starts_stroke = header.opcode == stroke_start;
        if (starts_stroke && !opened && !SkipStroke())
            return false;
        const ScriptPosition end = starts_stroke ? session_tell(*m_script) : start + header.length;
        if (end > m_size)
            return false;
        m_items.push_back({.name = script_record_name(header),
                           .position = start,
                           .size = int32_t(end - start),
                           .kind = ScriptValueKind::Command,
                           .depth = m_depth,
                           .opened = opened});
        if (header.opcode == stroke_end)
            m_depth = 0;
        if (!starts_stroke)
            return opened ? ListValues(header) : session_skip_record(*m_script, header);
        m_depth = opened ? 1 : 0;
        return true;
    }

    bool ListValues(const ScriptRecordHeader& header)
    {
        const auto value_depth = int16_t(m_items.back().depth + 1);
        return describe_script_record(*m_script, header, [&](ScriptValueDescriptor value) {
            value.depth = value_depth;
            m_items.push_back(std::move(value));
        });
    }

    bool SkipStroke()
    {
        ScriptRecordHeader header;
        while (session_get_header(*m_script, header) == ScriptRead::Done && session_skip_record(*m_script, header))
            if (header.opcode == stroke_end)
                return true;
        return false;
    }

    const std::unique_ptr<ScriptSession> m_script;
    const ScriptPosition m_size;
    std::vector<ScriptValueDescriptor> m_items;
    int16_t m_depth = 0;
};

ScriptValueType stored_type(ScriptValueKind kind)
{
    switch (kind) {
    case ScriptValueKind::Flag:
    case ScriptValueKind::Short:
        return ScriptValueType::Shorts;
    case ScriptValueKind::Double:
        return ScriptValueType::Double;
    default:
        return ScriptValueType::Longs;
    }
}

// What 1 is in the script.
double unit_of(ScriptValueKind kind)
{
    return kind == ScriptValueKind::Fixed ? 65536.0 : kind == ScriptValueKind::Fraction ? double(1 << 30) : 1.0;
}

template <class Value>
Value decode(const ScriptBytes& script, const ScriptValueDescriptor& value)
{
    Value stored = {};
    decode_script_value(std::span(script).subspan(size_t(value.position), size_t(value.size)), &stored, sizeof stored,
                        stored_type(value.kind));
    return stored;
}

template <class Value>
void encode(ScriptBytes& script, const ScriptValueDescriptor& value, Value number)
{
    encode_script_value(&number, sizeof number, stored_type(value.kind),
                        std::span(script).subspan(size_t(value.position), size_t(value.size)));
}

// Where the record around a value begins.
std::optional<size_t> record_around(const ScriptBytes& script, ScriptPosition value)
{
    const std::unique_ptr<ScriptSession> reader = read_script_bytes(script);
    ScriptRecordHeader header;
    for (ScriptPosition start = 0; session_get_header(*reader, header) == ScriptRead::Done; start += header.length) {
        if (value < start + header.length)
            return size_t(start);
        session_skip_record(*reader, header);
    }
    return {};
}

std::wstring number_text(double number)
{
    wchar_t text[64];
    std::swprintf(text, std::size(text), L"%.5f", number);
    std::wstring trimmed = text;
    trimmed.erase(trimmed.find_last_not_of(L'0') + 1);
    if (trimmed.ends_with(L'.'))
        trimmed.pop_back();
    return trimmed;
}

} // namespace

std::unique_ptr<ScriptSession> read_script_bytes(ScriptBytes bytes)
{
    return std::make_unique<ScriptSession>(ScriptStorageKind::Memory,
                                           std::make_unique<MemoryScriptStorage>(std::move(bytes)));
}

ScriptBytes all_bytes_of(ScriptSession& script)
{
    ScriptBytes bytes;
    ScriptRecordHeader header;
    for (ScriptPosition start = session_tell(script); session_get_header(script, header) == ScriptRead::Done;
         start = session_tell(script)) {
        const size_t at = bytes.size();
        bytes.resize(at + size_t(header.length));
        const std::span<uint8_t> record = std::span(bytes).subspan(at);
        encode_script_value(&header, sizeof header, ScriptValueType::Header, record.first(header_size));
        const bool whole =
            script.older_layout
                ? session_get_bytes(script, record.data() + header_size, header.PayloadSize(), ScriptValueType::Bytes)
                : session_seek(script, start) &&
                      session_get_bytes(script, record.data(), header.length, ScriptValueType::Bytes);
        if (!whole) {
            bytes.resize(at);
            break;
        }
    }
    return bytes;
}

std::vector<ScriptValueDescriptor> script_scan_values(const ScriptBytes& script)
{
    return Scan(script).Run();
}

uint16_t toggle_opened(ScriptBytes& script, ScriptPosition record)
{
    const size_t word = size_t(record) + 2;
    script[word] ^= uint8_t(opened_mark >> 8);
    return uint16_t(script[word] << 8 | script[word + 1]);
}

double script_number(const ScriptBytes& script, const ScriptValueDescriptor& value)
{
    if (value.kind == ScriptValueKind::Float)
        return double(std::bit_cast<float>(decode<int32_t>(script, value)));
    switch (stored_type(value.kind)) {
    case ScriptValueType::Shorts:
        return decode<int16_t>(script, value);
    case ScriptValueType::Double:
        return decode<double>(script, value);
    default:
        return decode<int32_t>(script, value) / unit_of(value.kind);
    }
}

void set_script_number(ScriptBytes& script, const ScriptValueDescriptor& value, double number)
{
    if (value.kind == ScriptValueKind::Float)
        return encode(script, value, std::bit_cast<int32_t>(float(number)));
    const double stored = std::floor(number * unit_of(value.kind) + 0.5);
    switch (stored_type(value.kind)) {
    case ScriptValueType::Shorts:
        return encode(script, value, int16_t(std::clamp<double>(stored, INT16_MIN, INT16_MAX)));
    case ScriptValueType::Double:
        return encode(script, value, number);
    default:
        return encode(script, value, int32_t(std::clamp<double>(stored, INT32_MIN, INT32_MAX)));
    }
}

std::string script_name_value(const ScriptBytes& script, const ScriptValueDescriptor& value)
{
    const size_t start = size_t(value.position), length = script[start];
    const auto first = script.begin() + ptrdiff_t(start) + 1;
    const std::string stored(first, first + ptrdiff_t(std::min(length, size_t(value.size) - 1)));
    return wide_to_utf8(bytes_to_wide(stored)); // older programs wrote one byte a letter
}

void set_script_name_value(ScriptBytes& script, const ScriptValueDescriptor& value, const std::string& name)
{
    const std::optional<size_t> record = record_around(script, value.position);
    if (!record)
        return;
    ScriptBytes stored(size_t(pstring_size(name)));
    stored[0] = uint8_t(std::min<size_t>(name.size(), 255));
    std::copy_n(name.begin(), stored[0], stored.begin() + 1);

    ScriptRecordHeader header;
    const std::span<uint8_t> header_bytes = std::span(script).subspan(*record, header_size);
    decode_script_value(header_bytes, &header, sizeof header, ScriptValueType::Header);
    header.length += int32_t(stored.size()) - value.size;
    encode_script_value(&header, sizeof header, ScriptValueType::Header, header_bytes);

    const auto place = script.begin() + ptrdiff_t(value.position);
    const auto behind = script.erase(place, place + value.size);
    script.insert(behind, stored.begin(), stored.end());
}

std::wstring script_value_text(const ScriptBytes& script, const ScriptValueDescriptor& value)
{
    switch (value.kind) {
    case ScriptValueKind::Command:
    case ScriptValueKind::Block:
        return {};
    case ScriptValueKind::Flag:
        return StringTable::Instance().Lookup(L"Scripts Palette", script_number(script, value) != 0 ? L"On" : L"Off");
    case ScriptValueKind::Text:
        return L"\x201C" + utf8_to_w(script_name_value(script, value)) + L"\x201D";
    case ScriptValueKind::Colour: {
        const auto colour = uint32_t(script_number(script, value));
        wchar_t text[48];
        std::swprintf(text, std::size(text), L"%u, %u, %u", colour >> 16 & 0xFF, colour >> 8 & 0xFF, colour & 0xFF);
        return text;
    }
    default:
        return number_text(script_number(script, value));
    }
}
