#include "tavolin/io/psd/contents.h"

#include "platform/toolbox/text.h"
#include "platform/toolbox/utf16.h"
#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/base/toolbox/record_fields.h"
#include "tavolin/io/psd/channel_data.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace
{

constexpr int most_channels = 56;
constexpr size_t most_channel_looks = 32;

constexpr uint32_t block_signature = '8BIM';
constexpr uint32_t long_block_signature = '8B64';

std::wstring from_code_page(std::span<const uint8_t> text)
{
    return utf8_to_wide(code_page_to_utf8({reinterpret_cast<const char*>(text.data()), text.size()}));
}

// A count of characters and as many in UTF-16. Some writers count a final zero.
std::wstring take_unicode(std::span<const uint8_t>& rest)
{
    BigEndianReader reader(rest);
    const size_t length = reader.Get<uint32_t>() & 0xFFFF, present = (std::max<size_t>(rest.size(), 4) - 4) / 2;
    std::u16string text;
    for (size_t i = 0; i < std::min(length, present); i++)
        text.push_back(reader.Get<char16_t>());
    rest = rest.subspan(std::min(rest.size(), 4 + 2 * length));
    return utf16_to_wide(text.substr(0, text.find(u'\0')));
}

// --- The resources of the picture as a whole

std::vector<std::wstring> read_names(std::span<const uint8_t> block)
{
    std::vector<std::wstring> names;
    while (!block.empty()) {
        const size_t length = std::min<size_t>(block[0], block.size() - 1);
        names.push_back(from_code_page(block.subspan(1, length)));
        block = block.subspan(1 + length);
    }
    return names;
}

std::vector<std::wstring> read_unicode_names(std::span<const uint8_t> block)
{
    std::vector<std::wstring> names;
    while (block.size() >= 4)
        names.push_back(take_unicode(block));
    return names;
}

// A name in Unicode counts before one in the old characters.
void merge_names(std::vector<std::wstring>& names, const std::vector<std::wstring>& unicode)
{
    names.resize(std::max(names.size(), unicode.size()));
    for (size_t i = 0; i < unicode.size(); i++)
        if (!unicode[i].empty())
            names[i] = unicode[i];
}

std::vector<PsdChannelLook> read_channel_looks(std::span<const uint8_t> block)
{
    constexpr size_t record_size = 14;
    std::vector<PsdChannelLook> looks;
    BigEndianReader reader(block);
    for (size_t i = 0; i < std::min(block.size() / record_size, most_channel_looks); i++) {
        PsdChannelLook look;
        reader.Get<uint16_t>(); // the space of the colour
        const uint32_t red = reader.Get<uint16_t>(), green = reader.Get<uint16_t>(), blue = reader.Get<uint16_t>();
        reader.Get<uint16_t>();
        look.colour = 0xFF000000 | red / 257 << 16 | green / 257 << 8 | blue / 257;
        look.opacity = uint16_t(std::clamp(reader.Get<int16_t>() * 65536 / 100, 0, 65535));
        look.shows_selected = reader.Get<uint8_t>() == 0;
        reader.Get<uint8_t>();
        looks.push_back(look);
    }
    return looks;
}

void read_resolution(std::span<const uint8_t> block, PsdContents& contents)
{
    constexpr uint16_t per_centimetre = 2; // how it is shown; it is stored per inch in any case
    BigEndianReader reader(block);
    contents.resolution = float(reader.Get<uint32_t>() / 65536.0);
    contents.in_centimetres = reader.Get<uint16_t>() == per_centimetre;
}

void read_guides(std::span<const uint8_t> block, PsdContents& contents)
{
    constexpr size_t header_size = 16, guide_size = 5;
    constexpr int parts_of_pixel = 32;
    if (block.size() < header_size)
        return;
    BigEndianReader reader(block);
    reader.Get<uint32_t>(); // version
    contents.grid_across = reader.Get<int32_t>() / parts_of_pixel;
    contents.grid_down = reader.Get<int32_t>() / parts_of_pixel;
    const size_t count = std::min<size_t>(reader.Get<uint32_t>(), (block.size() - header_size) / guide_size);
    for (size_t i = 0; i < count; i++) {
        const auto position = reader.Get<int32_t>();
        contents.guides.push_back({position, reader.Get<uint8_t>() == 0});
    }
}

struct ResourceBlock {
    uint16_t id = 0;
    std::wstring name;
    int64_t size = 0;
};

class ResourceSection
{
public:
    ResourceSection(PsdInput& file, PsdContents& contents) : m_file(file), m_contents(contents) {}

    void Read()
    {
        constexpr uint16_t thumbnail = 1036; // nothing that counts stands behind it
        const auto length = m_file.Get<uint32_t>();
        m_end = m_file.position() + length;
        if (m_end > m_file.size())
            throw PsdProblem();
        ResourceBlock block;
        while (block.id != thumbnail && ReadHead(block)) {
            const int64_t next = m_file.position() + block.size + (block.size & 1);
            Take(block);
            m_file.Seek(std::min(next, m_end));
        }
        merge_names(m_contents.channel_names, m_unicode_names);
        m_file.Seek(m_end);
    }

private:
    // False: no sound block follows.
    bool ReadHead(ResourceBlock& block)
    {
        constexpr int64_t shortest = 12;
        if (m_end - m_file.position() < shortest)
            return false;
        m_is_known = m_file.Get<uint32_t>() == block_signature;
        block.id = m_file.Get<uint16_t>();
        const auto length = m_file.Get<uint8_t>();
        if (m_end - m_file.position() < (length | 1) + 4)
            return false;
        block.name = from_code_page(m_file.ReadBlock(length));
        m_file.Skip(length & 1 ? 0 : 1);
        block.size = m_file.Get<int32_t>();
        return block.size >= 0 && block.size <= m_end - m_file.position();
    }

    void Take(const ResourceBlock& block)
    {
        constexpr uint16_t first_path = 2000, last_path = 2998;
        if (!m_is_known)
            return;
        if (block.id >= first_path && block.id <= last_path) {
            m_contents.paths.push_back({block.name, m_file.ReadBlock(block.size)});
            return;
        }
        switch (block.id) {
        case 1005:
            read_resolution(m_file.ReadBlock(block.size), m_contents);
            break;
        case 1006:
            m_contents.channel_names = read_names(m_file.ReadBlock(block.size));
            break;
        case 1007:
            m_contents.channel_looks = read_channel_looks(m_file.ReadBlock(block.size));
            break;
        case 1032:
            read_guides(m_file.ReadBlock(block.size), m_contents);
            break;
        case 1039:
            m_contents.profile = m_file.ReadBlock(block.size);
            break;
        case 1045:
            m_unicode_names = read_unicode_names(m_file.ReadBlock(block.size));
            break;
        case psd_selection_mark_id:
            m_contents.selection_mark = m_file.ReadBlock(block.size);
            break;
        default:
            break;
        }
    }

    PsdInput& m_file;
    PsdContents& m_contents;
    int64_t m_end = 0;
    bool m_is_known = false;
    std::vector<std::wstring> m_unicode_names;
};

// --- Layers

PsdArea read_area(PsdInput& file)
{
    PsdArea area;
    for (int32_t* side : {&area.top, &area.left, &area.bottom, &area.right})
        *side = file.Get<int32_t>();
    return area;
}

// Blocks of effects, outlines that mask a layer, fills and adjustments.
bool changes_look(uint32_t key)
{
    constexpr uint32_t keys[] = {'lfx2', 'lmfx', 'vmsk', 'vsms', 'SoCo', 'GdFl', 'PtFl', 'brit',
                                 'levl', 'curv', 'expA', 'vibA', 'hue ', 'hue2', 'blnc', 'blwh',
                                 'phfl', 'mixr', 'clrL', 'nvrt', 'post', 'thrs', 'grdm', 'selc'};
    return std::ranges::count(keys, key) > 0;
}

// Blocks of layers that also have their pixels, but cannot be changed as before once those are all that is left.
bool makes_pixels(uint32_t key)
{
    constexpr uint32_t keys[] = {'TySh', 'tySh', 'lrFX', 'PlLd', 'SoLd'};
    return std::ranges::count(keys, key) > 0;
}

class LayerRecord
{
public:
    LayerRecord(PsdInput& file, PsdContents& contents) : m_file(file), m_contents(contents) {}

    PsdLayer Read()
    {
        constexpr uint8_t hidden = 2, group_record = 0x18;
        m_layer.area = read_area(m_file);
        const auto count = m_file.Get<uint16_t>();
        for (int i = 0; i < count; i++) {
            const auto id = m_file.Get<int16_t>();
            m_layer.channels.push_back({id, 0, m_file.Get<uint32_t>()});
        }
        if (m_file.Get<uint32_t>() != block_signature)
            throw PsdProblem();
        m_layer.method = m_file.Get<uint32_t>();
        m_layer.opacity = m_file.Get<uint8_t>();
        m_layer.clipped = m_file.Get<uint8_t>() != 0;
        const auto flags = m_file.Get<uint8_t>();
        m_file.Skip(1);
        m_layer.hidden = flags & hidden;
        const auto length = m_file.Get<uint32_t>();
        m_end = m_file.position() + length;
        if (length > 0)
            ReadFurtherParts();
        if ((flags & group_record) != group_record)
            m_layer.section = PsdSection::none;
        return m_layer;
    }

private:
    int64_t Rest() const { return m_end - m_file.position(); }

    // Where a part of that length ends. The parts fill the record exactly.
    int64_t EndOf(int64_t length) const
    {
        if (length > Rest())
            throw PsdProblem(PsdProblem::lengths_differ);
        return m_file.position() + length;
    }

    uint32_t ReadLength()
    {
        EndOf(4);
        return m_file.Get<uint32_t>();
    }

    void ReadFurtherParts()
    {
        ReadMask();
        if (Rest() > 0)
            m_file.Seek(EndOf(ReadLength())); // ranges for blending
        if (Rest() > 0)
            ReadName();
        for (bool first = true; Rest() > 0; first = false)
            ReadBlock(first);
    }

    void ReadMask()
    {
        constexpr int64_t shortest = 18;
        const auto length = ReadLength();
        const int64_t end = EndOf(length);
        if (length == 0)
            return;
        if (length < shortest)
            throw PsdProblem(PsdProblem::lengths_differ);
        PsdMask mask;
        mask.area = read_area(m_file);
        mask.outside = m_file.Get<uint8_t>();
        const auto flags = m_file.Get<uint8_t>();
        mask.moves_alone = flags & 1;
        mask.disabled = flags & 2;
        m_layer.mask = mask;
        m_file.Seek(end);
    }

    void ReadName()
    {
        const auto length = m_file.Get<uint8_t>();
        const int64_t end = EndOf(length | 3); // with the length itself a multiple of four
        m_layer.name = from_code_page(m_file.ReadBlock(length));
        m_file.Seek(end);
    }

    void ReadSection(int64_t end)
    {
        constexpr int64_t method_size = 8;
        const auto type = m_file.Get<uint32_t>();
        m_layer.section = type <= 3 ? PsdSection(type) : PsdSection::none;
        if (end - m_file.position() >= method_size && m_file.Get<uint32_t>() == block_signature)
            m_layer.method = m_file.Get<uint32_t>(); // of a group; the record has another one for older programs
    }

    void ReadBlock(bool first)
    {
        constexpr int64_t head_size = 12;
        EndOf(head_size);
        const auto signature = m_file.Get<uint32_t>();
        if (signature != block_signature && signature != long_block_signature)
            throw PsdProblem();
        const auto key = m_file.Get<uint32_t>();
        const int64_t end = EndOf(m_file.Get<uint32_t>());
        m_contents.has_unknown_layers |= changes_look(key);
        m_contents.has_more_than_pixels |= makes_pixels(key);
        if (key == 'luni') {
            const std::vector<uint8_t> block = m_file.ReadBlock(end - m_file.position());
            std::span<const uint8_t> text = block;
            m_layer.name = take_unicode(text);
        } else if (key == 'iOpa' && end - m_file.position() >= 1) {
            m_layer.fill_opacity = m_file.Get<uint8_t>();
        } else if (first) {
            m_contents.has_unknown_layers |= key != 'lrFX' && key != 'tySh';
        } else if (key == 'lsct' && end - m_file.position() >= 4) {
            ReadSection(end);
        } else if (key == psd_blending_key && end - m_file.position() >= 4) {
            const auto method = m_file.Get<int16_t>();
            m_layer.blending = {method, m_file.Get<uint16_t>()};
        } else if (key == psd_extent_key && end - m_file.position() >= 16) {
            m_layer.extent = read_area(m_file);
        }
        m_file.Seek(end);
    }

    PsdInput& m_file;
    PsdContents& m_contents;
    PsdLayer m_layer;
    int64_t m_end = 0;
};

// Behind the layers and the mask of all stand further blocks.
void find_kept_blocks(PsdInput& file, PsdContents& contents, int64_t layers_end)
{
    constexpr int64_t head_size = 12;
    const auto has = [&](int64_t size) { return contents.image - file.position() >= size; };
    if (layers_end > contents.image - 4 || contents.image > file.size())
        return;
    file.Seek(layers_end);
    int64_t size = file.Get<uint32_t>();
    while (has(size + head_size)) {
        file.Skip(size);
        if (file.Get<uint32_t>() != block_signature)
            return;
        const auto key = file.Get<uint32_t>();
        size = file.Get<uint32_t>();
        if (has(size) && (key == psd_relief_key || key == psd_own_layers_key))
            (key == psd_relief_key ? contents.relief : contents.own_layers) = PsdBlock{file.position(), size};
        size = (size + 3) / 4 * 4;
    }
}

// They stand behind the records, one after the other.
int64_t place_channels(std::span<PsdLayer> layers, int64_t place)
{
    for (PsdLayer& layer : layers)
        for (PsdChannel& channel : layer.channels) {
            channel.position = place;
            place += channel.size;
        }
    return place;
}

// First of the pixels, then of the records in front of them.
uint32_t checksum_of(PsdInput& file, int64_t records, int64_t pixels, int64_t end)
{
    constexpr int64_t at_once = 0x10000;
    const int64_t before = file.position();
    uint32_t checksum = 0;
    std::vector<uint8_t> bytes;
    for (const auto& [first, last] : {std::pair(pixels, end), std::pair(records, pixels)}) {
        file.Seek(first);
        while (file.position() < last) {
            bytes.resize(size_t(std::min(at_once, last - file.position())));
            file.Read(bytes);
            add_to_checksum(checksum, bytes);
        }
    }
    file.Seek(before);
    return checksum;
}

void read_layers(PsdInput& file, PsdContents& contents)
{
    const auto length = file.Get<uint32_t>();
    if (length == 0)
        return;
    contents.layer_records = file.position();
    const auto count = file.Get<int16_t>();
    for (int i = 0; i < std::abs(int(count)); i++)
        contents.layers.push_back(LayerRecord(file, contents).Read());
    contents.layer_pixels = file.position();
    contents.layers_end = place_channels(contents.layers, contents.layer_pixels);
    find_kept_blocks(file, contents, contents.layer_records + length);
    contents.has_transparency_channel = count < 0;
    contents.is_see_through = count < 0 || (count > 0 && !contents.layers.front().IsBackground());
}

} // namespace

const PsdChannel* PsdLayer::Find(int16_t id) const
{
    const auto found = std::ranges::find(channels, id, &PsdChannel::id);
    return found == channels.end() ? nullptr : &*found;
}

bool PsdLayer::IsBackground() const
{
    return section == PsdSection::none && !Find(psd_channel_id::transparency);
}

int PsdContents::ColourChannels() const
{
    return colours == PsdColours::rgb ? 3 : colours == PsdColours::cmyk ? 4 : 1;
}

bool PsdContents::HasKnownColours() const
{
    constexpr PsdColours known[] = {PsdColours::grey, PsdColours::rgb, PsdColours::cmyk, PsdColours::multichannel};
    return std::ranges::count(known, colours) > 0;
}

PsdContents read_psd_contents(PsdInput& file)
{
    constexpr uint16_t usual_version = 1;
    PsdContents contents;
    if (file.Get<uint32_t>() != '8BPS' || file.Get<uint16_t>() != usual_version)
        throw PsdProblem();
    file.Skip(6);
    contents.channels = file.Get<uint16_t>();
    contents.height = file.Get<uint32_t>();
    contents.width = file.Get<uint32_t>();
    contents.depth = file.Get<uint16_t>();
    contents.colours = PsdColours(file.Get<uint16_t>());
    const bool has_channels = contents.channels >= contents.ColourChannels() && contents.channels <= most_channels;
    if (!has_channels || std::max(contents.height, contents.width) > longest_psd_side)
        throw PsdProblem();
    file.Skip(file.Get<uint32_t>()); // tables of modes that are not read

    ResourceSection(file, contents).Read();

    const auto length = file.Get<uint32_t>();
    contents.image = file.position() + length;
    if (length > 0)
        read_layers(file, contents);
    file.Seek(contents.image);
    return contents;
}

uint32_t checksum_of_layers(PsdInput& file, PsdContents& contents)
{
    if (!contents.layers_checksum)
        contents.layers_checksum =
            checksum_of(file, contents.layer_records, contents.layer_pixels, contents.layers_end);
    return *contents.layers_checksum;
}

void take_own_psd_layers(PsdInput& file, PsdContents& contents)
try {
    const PsdBlock& block = contents.own_layers;
    if (block.size == 0 || contents.colours != PsdColours::rgb)
        return;
    file.Seek(block.position);
    if (file.Get<uint32_t>() != checksum_of_layers(file, contents))
        return;
    struct Place {
        uint16_t number, count;
    };
    std::vector<Place> places(file.Get<uint16_t>());
    size_t count_of_all = 0;
    for (auto& [number, count] : places) {
        number = file.Get<uint16_t>();
        count = file.Get<uint16_t>();
        count_of_all += count;
        if (number >= contents.layers.size() || contents.layers[number].section != PsdSection::none)
            return;
    }
    const int64_t records = file.position();
    std::vector<PsdLayer> layers;
    for (int count = file.Get<int16_t>(); count > 0; count--)
        layers.push_back(LayerRecord(file, contents).Read());
    const int64_t pixels = file.position(), end = place_channels(layers, pixels);
    file.Seek(end);
    if (file.Get<uint32_t>() != checksum_of(file, records, pixels, end) || layers.size() != count_of_all)
        return;
    auto next = std::make_move_iterator(layers.begin());
    for (const auto& [number, count] : places) {
        if (count == 1)
            contents.layers[number] = *next;
        else
            contents.parts[number].assign(next, next + count);
        next += count;
    }
} catch (const PsdProblem&) { // then there are those that others see
}
