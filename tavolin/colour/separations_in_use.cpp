#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/memory.h"
#include "platform/toolbox/resources.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/colour/separation_tables.h"

#include <algorithm>

namespace
{

constexpr OSType parameters_type = 0x51574550; // 'QWEP'
constexpr OSType lattice_type = 0x51574D58;    // 'QWMX'
constexpr int16_t message_no_lattice = 157;
constexpr int16_t message_no_parameters = 158;

std::unique_ptr<SeparationTables>& tables()
{
    static std::unique_ptr<SeparationTables> in_use;
    return in_use;
}

// A record of the current file as it stands there; empty when it is missing.
std::vector<uint8_t> read_record(OSType type, const std::string& name)
{
    std::vector<uint8_t> pascal = {uint8_t(std::min<size_t>(name.size(), 255))};
    pascal.insert(pascal.end(), name.begin(), name.begin() + pascal[0]);
    const Handle record = Get1NamedResource(type, pascal.data());
    if (!record || !*record)
        return {};
    const auto* bytes = reinterpret_cast<const uint8_t*>(*record);
    std::vector<uint8_t> copy(bytes, bytes + GetHandleSize(record));
    ReleaseResource(record);
    swap_resource_bytes(ByteOrderChange::ToFile, type, int32_t(copy.size()), copy.data());
    return copy;
}

// The name of the lattice that belongs to a set of parameters.
std::string lattice_name(const std::vector<uint8_t>& parameters)
{
    constexpr ptrdiff_t place = 350, size = 128;
    if (parameters.size() < size_t(place + size))
        return {};
    const auto start = parameters.begin() + place;
    return {start, std::find(start, start + size, 0)};
}

} // namespace

bool load_separation_tables(const std::string& name)
{
    DauberyContents& content = GetContentsManager().Record(ContentName::SeparationTables);
    if (content.Open() != 0) {
        show_alert_message(message_no_parameters);
        return false;
    }
    const int16_t before = CurResFile();
    UseResFile(content.GetRefNum());
    const std::vector<uint8_t> parameters = read_record(parameters_type, name);
    const std::vector<uint8_t> lattice = read_record(lattice_type, lattice_name(parameters));
    UseResFile(before);
    content.Close();

    auto made = SeparationTables::Build(parameters, lattice);
    if (!made) {
        show_alert_message(parameters.empty() ? message_no_parameters : message_no_lattice);
        return false;
    }
    tables() = std::move(made);
    return true;
}

bool separation_tables_loaded()
{
    return tables() != nullptr;
}

void free_separation_tables()
{
    tables().reset();
}

SeparationTablesInUse::SeparationTablesInUse()
{
    constexpr int16_t name_of_set = 190;
    TNxStringUTF8 name;
    get_ind_string_utf8(name, 1, name_of_set);
    m_loaded_here = !separation_tables_loaded() && load_separation_tables(name.GetUTF8());
}

SeparationTablesInUse::~SeparationTablesInUse()
{
    if (m_loaded_here)
        free_separation_tables();
}

namespace
{

// Neighbours often have the same colour.
template <class Convert>
auto remember_last(Convert convert)
{
    return [convert, last = uint32_t(0), result = convert(0)](uint32_t pixel) mutable {
        if (pixel != last) {
            result = convert(pixel);
            last = pixel;
        }
        return result;
    };
}

uint32_t within_ink_limit(uint32_t inks)
{
    constexpr uint32_t most = 3 * 255;
    const uint32_t black = inks & 0xFF, others = (inks >> 24) + (inks >> 16 & 0xFF) + (inks >> 8 & 0xFF);
    if (others + black <= most)
        return inks;
    uint32_t limited = black;
    for (const int shift : {24, 16, 8})
        limited |= (inks >> shift & 0xFF) * (most - black) / others << shift;
    return limited;
}

int shift_of_plate(int plate)
{
    return 24 - 8 * std::clamp(plate, 0, 3);
}

} // namespace

void rgb_to_cmyk_run(std::span<const uint32_t> from, uint32_t* to)
{
    if (const SeparationTables* in_use = tables().get())
        std::ranges::transform(from, to, remember_last([in_use](uint32_t pixel) { return in_use->ToInks(pixel); }));
}

void rgb_to_separation_plate(std::span<const uint32_t> from, uint8_t* to, int plate)
{
    const int shift = shift_of_plate(plate);
    if (const SeparationTables* in_use = tables().get())
        std::ranges::transform(from, to, remember_last([in_use, shift](uint32_t pixel) {
                                   return uint8_t(in_use->ToInks(pixel) >> shift);
                               }));
}

void cmyk_to_rgb_run(std::span<const uint32_t> from, uint32_t* to)
{
    if (const SeparationTables* in_use = tables().get())
        std::ranges::transform(from, to, remember_last([in_use](uint32_t pixel) { return in_use->ToColour(pixel); }));
}

void rgb_to_printed_inks(std::span<const uint32_t> from, uint32_t* to)
{
    rgb_to_cmyk_run(from, to);
    std::transform(to, to + from.size(), to, within_ink_limit);
}

void rgb_to_printed_plate(std::span<const uint32_t> from, uint8_t* to, int plate)
{
    std::vector<uint32_t> inks(from.size());
    rgb_to_printed_inks(from, inks.data());
    std::ranges::transform(inks, to, [shift = shift_of_plate(plate)](uint32_t ink) { return uint8_t(ink >> shift); });
}
