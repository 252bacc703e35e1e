#include "tavolin/io/psd/stacking.h"

#include "tavolin/io/psd/methods.h"

#include <algorithm>

namespace
{

constexpr uint32_t normal = 'norm', through_group = 'pass';

bool is_solid(const PsdLayer& record)
{
    return record.opacity == 255 && record.fill_opacity == 255;
}

class Stacker
{
public:
    explicit Stacker(std::span<const PsdLayer> records) : m_records(records)
    {
        m_found.places.resize(records.size());
        for (size_t i = 0; i < records.size(); i++)
            if (records[i].section == PsdSection::none)
                AddLayer(i);
            else if (records[i].section == PsdSection::group_start)
                m_open.push_back({i, {}, false});
            else if (m_open.size() > 1)
                EndGroup(i);
    }

    PsdStacking Take() { return std::move(m_found); }

private:
    struct Group {
        size_t start = 0;
        std::optional<size_t> base; // for layers that are clipped
        bool is_base_group = false;
    };

    void AddLayer(size_t number)
    {
        const PsdLayer& record = m_records[number];
        const bool is_known = record.method == 0 || record.blending || method_of_psd_key(record.method);
        m_found.looks_different |= !is_known;
        Group& group = m_open.back();
        if (!record.clipped) {
            group.base = number;
            group.is_base_group = false;
            return;
        }
        m_found.places[number].base = group.base;
        m_found.looks_different |= group.is_base_group;
        if (group.base) {
            const PsdLayer& base = m_records[*group.base];
            m_found.looks_different |= !base.IsBackground() && (base.method != normal || !is_solid(base));
        }
    }

    // Its record tells how the group looks as a whole.
    void EndGroup(size_t number)
    {
        const PsdLayer& record = m_records[number];
        const size_t start = m_open.back().start;
        m_open.pop_back();
        m_open.back().base.reset();
        m_open.back().is_base_group = true;

        const auto members = m_records.subspan(start, number - start);
        const bool is_plain = record.method == through_group ||
                              (record.method == normal && std::ranges::all_of(members, [](const PsdLayer& member) {
                                   return member.section != PsdSection::none || member.method == normal;
                               }));
        m_found.looks_different |= record.clipped || !is_solid(record) || !is_plain;
        if (record.mask && !record.mask->disabled)
            for (size_t i = start; i < number; i++)
                m_found.places[i].masked_groups.push_back(number);
    }

    const std::span<const PsdLayer> m_records;
    std::vector<Group> m_open = {{}}; // the picture itself first
    PsdStacking m_found;
};

} // namespace

PsdStacking stacking_of(std::span<const PsdLayer> records)
{
    return Stacker(records).Take();
}
