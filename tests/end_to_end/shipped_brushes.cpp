// Paints with every shipped brush: its strokes leave something, go away with Undo, and come out of a recording to the
// same pixels, whatever brush the painter holds then.
//
// usage: shipped_brushes [speed]     the second tells how long 200 points of a pen take at three times the usual size
#include "bristlon/store/methods.h"
#include "platform/toolbox/resources.h"
#include "riplib/picture_database.h"
#include "riplib/rip.h"
#include "tavolin/app/startup/painters_contents.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/toolbox/alert_silence.h"
#include "tavolin/base/toolbox/resource_byte_order.h"
#include "tavolin/brushes/brush_selection.h"
#include "tavolin/brushes/brush_values.h"
#include "tavolin/colour/current_colours.h"
#include "tavolin/document/canvas.h"
#include "tavolin/document/compositing/row_compositing.h"
#include "tavolin/document/documents.h"
#include "tavolin/engine/clone_points.h"
#include "tavolin/painting/brush_engine_host.h"
#include "tavolin/painting/paint_target.h"
#include "tavolin/painting/sample_painting.h"
#include "tavolin/painting/stroke.h"
#include "tavolin/scripts/painters_scripts.h"
#include "tavolin/scripts/recordings.h"
#include "tavolin/scripts/script_commands.h"
#include "tavolin/scripts/script_playback.h"
#include "tavolin/scripts/script_storage.h"
#include "tavolin/undo/undo_commands.h"
#include "tavolin/undo/undo_steps.h"

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <random>

namespace
{

constexpr uint32_t paper = 0xFDFDFB, red = 0x802010;

// A picture with a band of old paint, and one that is still wet.
class Sheet
{
public:
    Sheet(int width, int height) : m_document(new_document(height, width, L"", paper, false))
    {
        m_document->paper_color = paper;
        set_current_document(m_document);
        const std::vector<uint32_t> band(size_t(width), 0x2F5F95);
        for (int v = height / 3; v < height / 2; ++v)
            m_document->pixels->pb_put(v, 0, width, band.data());
        select_brush_variant("Digital Watercolors", "Wet in Wet");
        set_main_and_additional_colors(0x80A040, paper);
        Paint(sample_stroke(20, height / 2, width - 40, height / 3, 30));
        set_main_and_additional_colors(red, paper);
        m_steps = m_document->history.undo.size();
    }
    ~Sheet()
    {
        set_current_document(nullptr);
        release_cruiser(m_document);
    }
    Sheet(const Sheet&) = delete;

    static void Paint(const std::vector<BrushSavePnt>& points)
    {
        const AlertSilence silence;
        if (!check_stroke_preconditions(StrokeCaller::Pen))
            return;
        set_pen_type();
        stroke_begin_at(points.front());
        for (size_t i = 1; i < points.size(); ++i)
            stroke_continue_to(points[i]);
        stroke_finish();
    }

    void Undo() const
    {
        while (m_document->history.undo.size() > m_steps)
            undo_last(false);
    }

    std::vector<uint32_t> Look() const
    {
        std::vector<uint32_t> pixels(size_t(m_document->width) * size_t(m_document->height));
        for (int v = 0; v < m_document->height; ++v)
            composite_row(m_document, v, 0, m_document->width, &pixels[size_t(v) * size_t(m_document->width)]);
        for (uint32_t& pixel : pixels)
            pixel &= 0xFFFFFF;
        return pixels;
    }

private:
    canvas* const m_document;
    size_t m_steps = 0;
};

BrushSavePnt touch(int h, int v)
{
    return {.x = h * 65536, .y = v * 65536, .pressure = 0x10000, .wheel = 0x10000};
}

// The first thing that is wrong; null: nothing.
const char* find_fault(const std::string& category, const std::string& brush)
{
    const Sheet sheet(500, 350);
    for (const auto& [from, name] : {std::pair(category, brush), {"Acrylics", "Opaque Round"}, {category, brush}})
        if (!select_brush_variant(from, name)) // once more after another one, which may leave its traces
            return "cannot be chosen";
    const std::vector<uint32_t> before = sheet.Look(); // wet paint takes its fringe from the last wash
    const std::unique_ptr<ScriptSession> recording = record_script_start(true);
    Sheet::Paint(sample_stroke(40, 60, 400, 200, 70));
    Sheet::Paint(sample_stroke(100, 250, 300, -150, 25));
    Sheet::Paint({touch(300, 300), touch(400, 310)}); // a flick
    Sheet::Paint({touch(60, 300)});
    session_finish(*recording);
    const std::vector<uint32_t> painted = sheet.Look();
    if (painted == before)
        return "leaves nothing";
    sheet.Undo();
    if (sheet.Look() != before)
        return "does not go away with Undo";
    select_brush_variant("Pencils", "2B Pencil");
    set_brush_radius(30);
    set_main_and_additional_colors(0x00FF00, 0x123456);
    if (!play_script_now(open_script(recording->storage->Stored()), PlaybackMode::Script) || sheet.Look() != painted)
        return "paints something else when its recording is played";
    return nullptr;
}

double milliseconds_of_a_pen(const std::string& category, const std::string& brush)
{
    const Sheet sheet(1400, 900);
    select_brush_variant(category, brush);
    set_brush_radius(3 * brush_radius());
    commit_brush_radius();
    const std::vector<BrushSavePnt> points = sample_stroke(200, 200, 1000, 500, 200);
    const auto start = std::chrono::steady_clock::now();
    Sheet::Paint(points);
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count();
}

bool start_program(const std::filesystem::path& home)
{
    setenv("XDG_DATA_HOME", home.c_str(), 1);
    setenv("XDG_CONFIG_HOME", home.c_str(), 1);
    std::filesystem::create_directories(home);
    set_resource_conversion({resource_type_table, resource_swap_callback});
    InitResources(find_shipped_file(L"EN/Tavolin.rsr"));
    RIP_instance().init();
    init_brush_engine();
    session_init();
    return brush_engine_start() && open_content_libraries() && workspace_palettes() && build_library_files();
}

} // namespace

int main(int count, char**)
{
    const std::filesystem::path home =
        std::filesystem::temp_directory_path() / ("shipped_brushes_" + std::to_string(std::random_device()()));
    if (!start_program(home)) {
        std::fprintf(stderr, "the program's contents are missing\n");
        return 1;
    }
    clone_points().clone_source = new_document(350, 500, L"", 0xC08040, false);
    bool sound = true;
    for (const BrushListItem& category : current_brush_categories())
        for (const BrushListItem& brush : brush_variants_of(category.name)) {
            const std::string name = category.name + ", " + brush.name;
            if (count > 1) {
                std::printf("%7.1f ms  %s\n", milliseconds_of_a_pen(category.name, brush.name), name.c_str());
            } else if (const char* const fault = find_fault(category.name, brush.name)) {
                std::fprintf(stderr, "%s %s\n", name.c_str(), fault);
                sound = false;
            }
        }
    std::filesystem::remove_all(home);
    return sound ? 0 : 1;
}
