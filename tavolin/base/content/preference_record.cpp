#include "tavolin/base/content/preference_record.h"

#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/files.h"
#include "riplib/rip.h"
#include "tavolin/base/binding/string_preference.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/resource_records.h"

#include <algorithm>
#include <cstring>

namespace
{

constexpr OSType record_type = 'PTRP';
constexpr int16_t record_id = 2;
constexpr uint8_t record_version = 9;
constexpr size_t name_room = 64;
constexpr char paging_folder_name[] = "specific_temp_file_volume";

// The record holds what a library is called; where it lies is the contents manager's to know.
struct ContentNameField {
    size_t place;
    ContentName content;
};
constexpr ContentNameField content_names[] = {{4, ContentName::PaperLibrary},
                                              {388, ContentName::DefaultBrushLibrary},
                                              {452, ContentName::SelectionsLibrary},
                                              {516, ContentName::ImagePortfolio},
                                              {580, ContentName::ColourSet}};

constexpr size_t fields_that_are_one[] = {653, 654, 660, 696, 697, 705, 708, 711};
constexpr size_t words_that_are_one[] = {648, 650, 690, 709};

void apply_memory_preferences()
{
    constexpr int16_t program_texts = 3;
    constexpr int16_t paging_file_name = 17;
    IRIP& pictures = RIP_instance();
    pictures.SetSystemPreferences(paging_folder().c_str(), true);
    pictures.SetPhysicalMemoryUsage(memory_percent());
    std::wstring name;
    if (get_ind_string_w(name, program_texts, paging_file_name))
        pictures.SetTempFileName(name.c_str());
}

} // namespace

std::wstring paging_folder()
{
    return DataBinding::string_preference(paging_folder_name).Get();
}

void set_paging_folder(const std::wstring& folder)
{
    DataBinding::string_preference(paging_folder_name).Set(folder);
    RIP_instance().SetSystemPreferences(folder.c_str(), true); // for the next file
}

PreferenceRecord::PreferenceRecord()
{
    Set<uint8_t>(0, record_version);
    Set<uint8_t>(preference_field::general_flags, 9);
    Set<uint16_t>(68, 4);
    for (const ContentNameField& field : content_names) {
        const std::string name = w_to_utf8(ContentsManager::GetContentName(field.content));
        std::memcpy(&m_bytes[field.place], name.data(), std::min(name.size(), name_room - 1));
    }
    int16_t volume = 0;
    int32_t folder = 0;
    HGetVol(&m_bytes[132], &volume, &folder);
    Set<uint32_t>(644, 81920);
    for (const size_t place : words_that_are_one)
        Set<uint16_t>(place, 1);
    for (const size_t place : fields_that_are_one)
        Set<uint8_t>(place, 1);
    Set<float>(656, 1);
    Set<bool>(preference_field::brush_ghost, !feature_enabled("DisableBrushGhost"));
    Set<uint8_t>(preference_field::clone_options, 7);
    Set<uint32_t>(preference_field::window_background, 0x2A2A2A);
    Set<uint32_t>(682, 0xFFFFFF);
    Set<uint32_t>(preference_field::memory_percent, 80);
    Set<uint16_t>(698, 5);
    Set<float>(700, 0.5f);
}

bool PreferenceRecord::Read(std::span<const uint8_t> stored)
{
    if (stored.size() != size || stored[0] < record_version) {
        *this = PreferenceRecord();
        return false;
    }
    std::ranges::copy(stored, m_bytes.begin());
    Set<uint8_t>(654, 1);
    if (!Get<uint16_t>(650))
        Set<uint16_t>(650, 1);
    return true;
}

PreferenceRecord& preference_record()
{
    static PreferenceRecord record;
    return record;
}

bool load_memory_preferences()
{
    const auto stored = read_resource_bytes(main_resource_file(), record_type, record_id);
    if (!preference_record().Read(stored ? std::span<const uint8_t>(*stored) : std::span<const uint8_t>()))
        save_preference_record();
    constexpr uint16_t since_this_start = 0x20;
    PreferenceRecord& record = preference_record();
    record.Set<uint16_t>(68, record.Get<uint16_t>(68) | since_this_start);
    apply_memory_preferences();
    return true;
}

int memory_percent()
{
    constexpr uint32_t least = 5, most = 100;
    return int(std::clamp(preference_record().Get<uint32_t>(preference_field::memory_percent), least, most));
}

void set_memory_percent(int percent)
{
    preference_record().Set(preference_field::memory_percent, uint32_t(percent));
    RIP_instance().SetPhysicalMemoryUsage(memory_percent());
}

void save_preference_record()
{
    write_preference_record(record_type, preference_record().Bytes());
}

void write_preference_record(OSType type, std::span<const uint8_t> record)
{
    int16_t id = record_id;
    if (main_resource_file() != -1)
        write_resource_bytes(renewed_res_file(main_resource_file()), record, type, id, {}, true);
}
