#pragma once

#include "platform/toolbox/types.h"
#include "tavolin/base/toolbox/record_fields.h"

#include <array>
#include <cstdint>
#include <span>

// Settings of the whole program that are kept in one record of the workspace's settings file. Values that the
// interface binds to are kept by name instead (binding/preference_file.h).

// Places of the fields; how wide each is stands behind it.
namespace preference_field
{
constexpr size_t general_flags = 1;       // uint8_t; see PreferenceFlag
constexpr size_t close_popups = 653;      // bool: a pop-up closes when the mouse leaves it
constexpr size_t layer_option = 655;      // bool
constexpr size_t brush_ghost = 661;       // bool
constexpr size_t clone_options = 676;     // uint8_t
constexpr size_t window_background = 678; // uint32_t, 0xRRGGBB
constexpr size_t memory_percent = 686;    // uint32_t: how much of the memory pictures may use
constexpr size_t welcome_at_start = 696;  // bool, like the next
constexpr size_t first_welcome = 697;
constexpr size_t artists_page = 698; // uint16_t, from 1, like the next
constexpr size_t offline_tip = 706;
} // namespace preference_field

enum PreferenceFlag : uint8_t { kNoIdleWriting = 2, kAveragedViews = 8, kSmallPalettes = 0x20, kRgbSliders = 0x40 };

class PreferenceRecord
{
public:
    static constexpr size_t size = 712;

    PreferenceRecord(); // the defaults

    template <class Value>
    Value Get(size_t field) const
    {
        return get_native<Value>(m_bytes, field);
    }
    template <class Value>
    void Set(size_t field, Value value)
    {
        put_native(m_bytes, field, value);
    }

    // A record of another size, or of an older program, gives the defaults; false then.
    bool Read(std::span<const uint8_t> stored);
    std::span<const uint8_t> Bytes() const { return m_bytes; }

private:
    std::array<uint8_t, size> m_bytes = {};
};
PreferenceRecord& preference_record();

// Start-up step: reads the record, or makes a new one, and gives pictures their share of the memory.
bool load_memory_preferences();

int memory_percent();
void set_memory_percent(int percent); // at once; kept with the record

// Where pictures go that memory does not hold; empty: the system's folder for such files.
std::wstring paging_folder();
void set_paging_folder(const std::wstring& folder);

void save_preference_record();
void write_preference_record(OSType type, std::span<const uint8_t> record); // as record 2 of that type
