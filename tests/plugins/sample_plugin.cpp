// A plug-in as others would write it: a brush that paints stripes, a layer of one colour, and a filter.

#include "tavolin/plugins/plugin_api.h"

#include <algorithm>
#include <cstring>
#include <vector>

namespace
{

template <class Suite>
const Suite& suite(const SuiteTable& suites, const char* name)
{
    return *static_cast<const Suite*>(suites.find(name, 1));
}

void paint_stripes(const StoreRowRec& run, const BrushStateRec& state)
{
    constexpr int stripe = 4;
    for (int i = 0; i < run.count; ++i)
        if ((run.x + i) / stripe % 2 == 0 && (!run.mask || run.mask[i]))
            run.dest[i] = state.current_color & 0xFFFFFF;
}

int fill(PluginLayerRecord& record, uint32_t colour, const SuiteTable& suites)
{
    const int width = record.area.right - record.area.left;
    const std::vector<uint32_t> row(size_t(width), colour);
    for (int v = record.area.top; v < record.area.bottom; ++v)
        suite<AIPictureSuite>(suites, "AI Picture Suite")
            .put_row(record.layer, 0, record.area.left, int16_t(v), int16_t(width), row.data());
    record.set_data(record.owner, &colour, sizeof colour);
    return 0;
}

// The layer that it was made from, mirrored.
int mirror(PluginLayerRecord& record, const SuiteTable& suites)
{
    const auto& pictures = suite<AIPictureSuite>(suites, "AI Picture Suite");
    const int width = record.area.right - record.area.left;
    std::vector<uint32_t> row(static_cast<size_t>(width));
    for (int v = record.area.top; v < record.area.bottom; ++v) {
        pictures.get_row(record.source, 0, record.area.left, int16_t(v), int16_t(width), row.data());
        std::reverse(row.begin(), row.end());
        pictures.put_row(record.layer, 0, record.area.left, int16_t(v), int16_t(width), row.data());
    }
    return 0;
}

// A wider layer, in another colour.
int grow(PluginLayerRecord& record, const SuiteTable& suites)
{
    constexpr int more = 10;
    const int answer = suite<AILayerSuite>(suites, "AI Layer Suite").resize(record.layer, 0, more, 0, more);
    return answer ? answer : fill(record, 0x3232C8, suites);
}

int invert(const PluginFilterRecord& record)
{
    const int width = record.area.right - record.area.left;
    std::vector<uint32_t> row(static_cast<size_t>(width));
    for (int v = record.area.top; v < record.area.bottom; ++v) {
        record.read(record.surface, v, record.area.left, width, row.data());
        for (uint32_t& pixel : row)
            pixel ^= 0xFFFFFF;
        record.write(record.surface, v, record.area.left, width, row.data());
    }
    return 0;
}

} // namespace

extern "C" int plugin_main(const char* message, void* record, const SuiteTable* suites);

extern "C" int plugin_main(const char* message, void* record, const SuiteTable* suites)
{
    const auto is = [=](const char* name) { return std::strcmp(message, name) == 0; };
    if (is("AI Startup Plug-in")) {
        *static_cast<PluginDescription*>(record) = {
            "Sample", "Sample Stripes", kSuppliesMethod | kMakesLayers | kHasOptions | kFilters | kChangesLayer};
        return 0;
    }
    if (is("AI Lock Plug-in"))
        return suite<AIBrushSuite>(*suites, "AI Brush Suite").set_store_kind(paint_stripes, StoreKind::Plain);
    if (is("Plugin Floater New")) {
        auto& made = *static_cast<PluginLayerRecord*>(record);
        return made.source ? mirror(made, *suites) : fill(made, 0xC83232, *suites);
    }
    if (is("Plugin Floater Options"))
        return grow(*static_cast<PluginLayerRecord*>(record), *suites);
    if (is("Plugin Floater Resize"))
        return fill(*static_cast<PluginLayerRecord*>(record), 0x32C832, *suites);
    if (is("Invoke Filter Plugin"))
        return invert(*static_cast<const PluginFilterRecord*>(record));
    return plugin_knows_not;
}
