#include "tavolin/cloning/auto_painting_settings.h"

#include "tavolin/base/toolbox/code_page.h"
#include "tavolin/base/toolbox/record_fields.h"

#include <algorithm>
#include <cstring>

namespace
{

// Places in the record. Passes stand as one array for each field.
constexpr size_t passes_at = 0x20C;
constexpr size_t most_passes = 20;
constexpr size_t text_room = 256;
constexpr size_t stroke_name_room = 101;

struct PassField {
    size_t place;
    Fixed SmartStrokePass::*field;
};
constexpr PassField pass_fields[] = {{4, &SmartStrokePass::source_smoothing},
                                     {84, &SmartStrokePass::average_length},
                                     {164, &SmartStrokePass::least_length},
                                     {244, &SmartStrokePass::greatest_length},
                                     {324, &SmartStrokePass::random_length},
                                     {404, &SmartStrokePass::sampling},
                                     {484, &SmartStrokePass::gradient_threshold},
                                     {564, &SmartStrokePass::details_threshold},
                                     {644, &SmartStrokePass::loops},
                                     {10964, &SmartStrokePass::brush_size}};
constexpr size_t pass_categories_at = 724, pass_variants_at = 5844, pass_colours_at = 11044;

struct SettingField {
    size_t place;
    Fixed AutoPaintingSettings::*field;
    bool high_byte_first;
};
constexpr SettingField setting_fields[] = {
    {0x208, &AutoPaintingSettings::smart_detail, false}, {0x2E38, &AutoPaintingSettings::randomness, true},
    {0x2E40, &AutoPaintingSettings::pressure, true},     {0x2E48, &AutoPaintingSettings::length, true},
    {0x2E50, &AutoPaintingSettings::rotation, true},     {0x2E54, &AutoPaintingSettings::brush_size, true},
    {0x2E58, &AutoPaintingSettings::speed, true},        {0x2E5C, &AutoPaintingSettings::number_of_strokes, false}};

struct SwitchField {
    size_t place;
    bool AutoPaintingSettings::*field;
};
constexpr SwitchField switch_fields[] = {{0x2E3C, &AutoPaintingSettings::random_pressure},
                                         {0x2E44, &AutoPaintingSettings::random_length},
                                         {0x2E4C, &AutoPaintingSettings::random_rotation}};

constexpr size_t source_copy_at = 0x200, smart_at = 0x201, smart_settings_at = 0x202, custom_at = 0x2DD0;
constexpr size_t smart_style_at = 0x204, stroke_name_at = 0x2DD1, shape_at = 0x2E36;

void put_text(std::span<uint8_t> record, size_t place, const std::string& text)
{
    const std::string bytes = utf8_to_code_page(text);
    std::memcpy(&record[place], bytes.data(), std::min(bytes.size(), text_room - 1));
}

// The text ends with its room at the latest.
std::string get_text(std::span<const uint8_t> record, size_t place)
{
    const auto text = record.subspan(place, text_room);
    return code_page_to_utf8(
        {reinterpret_cast<const char*>(text.data()), size_t(std::ranges::find(text, 0) - text.begin())});
}

void write_pass(std::span<uint8_t> passes, size_t number, const SmartStrokePass& pass)
{
    for (const PassField& field : pass_fields)
        put_native(passes, field.place + 4 * number, pass.*field.field);
    put_text(passes, pass_categories_at + text_room * number, pass.brush_category);
    put_text(passes, pass_variants_at + text_room * number, pass.brush_variant);
    put_native(passes, pass_colours_at + 8 * number, pass.colour_source);
    put_native(passes, pass_colours_at + 8 * number + 4, pass.colour);
}

SmartStrokePass read_pass(std::span<const uint8_t> passes, size_t number)
{
    SmartStrokePass pass;
    for (const PassField& field : pass_fields)
        pass.*field.field = get_native<Fixed>(passes, field.place + 4 * number);
    pass.brush_category = get_text(passes, pass_categories_at + text_room * number);
    pass.brush_variant = get_text(passes, pass_variants_at + text_room * number);
    pass.colour_source = get_native<int32_t>(passes, pass_colours_at + 8 * number);
    pass.colour = get_native<int32_t>(passes, pass_colours_at + 8 * number + 4);
    return pass;
}

Fixed turned(Fixed value, bool turn)
{
    return turn ? Fixed(__builtin_bswap32(uint32_t(value))) : value;
}

} // namespace

std::vector<SmartStrokePass> default_smart_strokes()
{
    struct Step {
        Fixed average_length, details, loops;
    };
    constexpr Fixed one = 0x10000;
    constexpr Step steps[] = {{2 * one, one, one},         {3 * one, one, one},        {4 * one, 0xC000, one},
                              {5 * one, 0xA666, 2 * one},  {5 * one, 0x999A, 4 * one}, {5 * one, 0x8CCD, 7 * one},
                              {5 * one, 0x8666, 11 * one}, {5 * one, one, 16 * one}};
    std::vector<SmartStrokePass> passes;
    for (const Step& step : steps) {
        SmartStrokePass& pass = passes.emplace_back();
        pass.source_smoothing = 4 * one;
        pass.average_length = step.average_length;
        pass.least_length = 2 * one;
        pass.greatest_length = 8 * one;
        pass.random_length = pass.sampling = one / 4;
        pass.gradient_threshold = 15 * one;
        pass.details_threshold = step.details;
        pass.loops = step.loops;
    }
    return passes;
}

std::vector<uint8_t> write_auto_painting_record(const AutoPaintingSettings& settings)
{
    std::vector<uint8_t> bytes(auto_painting_record_size);
    const std::span<uint8_t> record = bytes;
    put_text(record, 0, settings.brush_category);
    put_text(record, text_room, settings.brush_variant);
    record[source_copy_at] = settings.mode == AutoStrokeMode::SourceCopy;
    record[smart_at] = settings.mode == AutoStrokeMode::Smart;
    record[smart_settings_at] = settings.smart_settings;
    record[custom_at] = settings.mode == AutoStrokeMode::Custom;
    put_native(record, smart_style_at, settings.smart_style);
    put_native(record, shape_at, settings.shape);
    const std::string name = utf8_to_code_page(settings.stroke_name).substr(0, stroke_name_room - 1);
    record[stroke_name_at] = uint8_t(name.size());
    std::ranges::copy(name, &record[stroke_name_at + 1]);
    for (const SettingField& field : setting_fields)
        put_native(record, field.place, turned(settings.*field.field, field.high_byte_first));
    for (const SwitchField& field : switch_fields)
        record[field.place] = settings.*field.field;
    const size_t passes = std::min(settings.passes.size(), most_passes);
    put_native(record, passes_at, int16_t(passes));
    for (size_t i = 0; i < passes; ++i)
        write_pass(record.subspan(passes_at), i, settings.passes[i]);
    return bytes;
}

bool read_auto_painting_record(std::span<const uint8_t> record, AutoPaintingSettings& settings)
{
    if (record.size() != auto_painting_record_size)
        return false;
    settings.brush_category = get_text(record, 0);
    settings.brush_variant = get_text(record, text_room);
    settings.mode = record[custom_at]        ? AutoStrokeMode::Custom
                    : record[source_copy_at] ? AutoStrokeMode::SourceCopy
                                             : AutoStrokeMode::Smart;
    settings.smart_settings = record[smart_settings_at] != 0;
    settings.smart_style = std::max<int16_t>(get_native<int16_t>(record, smart_style_at), 1);
    settings.shape = get_native<int16_t>(record, shape_at);
    const size_t length = std::min<size_t>(record[stroke_name_at], stroke_name_room - 1);
    settings.stroke_name = code_page_to_utf8({reinterpret_cast<const char*>(&record[stroke_name_at + 1]), length});
    for (const SettingField& field : setting_fields)
        settings.*field.field = turned(get_native<Fixed>(record, field.place), field.high_byte_first);
    for (const SwitchField& field : switch_fields)
        settings.*field.field = record[field.place] != 0;
    const auto passes = std::clamp<int>(get_native<int16_t>(record, passes_at), 0, most_passes);
    settings.passes.clear();
    for (size_t i = 0; i < size_t(passes); ++i)
        settings.passes.push_back(read_pass(record.subspan(passes_at), i));
    return true;
}
