#include "tavolin/base/binding/global_sources.h"

#include "platform/drawing/theme.h"
#include "tavolin/base/binding/data_formatters.h"
#include "tavolin/base/binding/source_registry.h"

class NativePicture;

using namespace DataBinding;

namespace
{

// They end with the program, after everybody who could still ask.
template <class T>
DataSource<T>& add(const char* name, const T& value)
{
    return *new DataSource<T>(name, value);
}

// Keeps its value from one session to the next.
template <class T>
DataSource<T>& add_persistent(const char* name, const T& value)
{
    return *new DataSource<T>(name, value, true);
}

void add_brush_sources()
{
    add<NativePicture*>("current-variant-picture", nullptr);
    add<std::wstring>("current-variant-name", {});
    add<bool>("current-grain-brush", false);
    add<bool>("current-nozzle-brush", false);
    add<bool>("current-pattern-brush", false);
    add_persistent<TNxStringUTF8>("current-brush-preview", {});
    add_persistent<TNxStringUTF8>("current-brush-opacity-preview", {});
    add_persistent<TNxStringUTF8>("current-brush-size-preview", {});
    add<bool>("brush-opacity-enabled", true);
    add<int32_t>("brush-substitution-opacity", 0); // 16.16
    add<int32_t>("brush-substitution-radius", 0);
    add<bool>("autopainting-enabled", false);
    add<bool>("autopainting-playing", false);
    add<bool>("autopainting-done", false);
    add<int16_t>("current-autopainting-style", 1);
    add<TNxStringUTF8>("current-autopainting-preset", {});
}

void add_colour_sources()
{
    add<uint32_t>("current-color-rgb", 0xFF0000);
    add<uint32_t>("current-color", 0x55FF8000);
    add_persistent<uint32_t>("current-paper-color", 0xFFFFFF);
    add_persistent<bool>("color-disc-visible", false);
    add_persistent<TNxStringUTF8>("current-texture-preview", {});
    add<bool>("mixer-needs-update", false);
    add<int16_t>("current-mixer-tool", 0);
}

void add_tool_sources()
{
    add<int32_t>("painting-focus-count", 0);
    add_persistent<bool>("any-brush-tool-active", true);
    add_persistent<bool>("any-brush-tool-using-grain-active", true);
    add_persistent<bool>("dropper-tool-active", true);
    add_persistent<bool>("cloner-tool-active", true);
    add<bool>("eraser-mode-source", false);
    add<bool>("rubber-stamp-mode-source", false);
}

void add_document_sources()
{
    add<int32_t>("layer-opacity", 65535);
    add<bool>("layer-selected", false);
    add<std::wstring>("current-merge-mode", L"alg_opacity");
    add<bool>("enable-undo", false);
    add<bool>("enable-redo", false);
    add<bool>("enable-cut", false);
    add<bool>("enable-copy", false);
    add<bool>("enable-paste", false);
    add<bool>("current-fill-color", false);
    add<bool>("current-fill-gradient", false);
    add_persistent<int16_t>("Dialog-FileSave-DefaultFormat-Override", 0);
    // In pixels: the first picture is as large on screens with fine ones as on others.
    add_persistent<float>("Dialog-FileNew-Width", float(theme::scaled(800)));
    add_persistent<float>("Dialog-FileNew-Height", float(theme::scaled(600)));
    add_persistent<float>("Dialog-FileNew-Resolution", 96); // pixels per inch
    add_persistent<int16_t>("Dialog-FileNew-DimUnit", 0);   // pixels, inches, centimetres
}

void add_panel_sources()
{
    add_persistent<int16_t>("PropertyBar-Restoration-Edge", 0);
    add<int32_t>("docked-palettes-width", 219);
    add<int16_t>("tab-mode-source", 0);
    add<bool>("palette-mode-visible", true);
    add<std::wstring>("palettes-open-close-button-tooltip", {});
    add<TNxStringUTF8>("show-hide-panels-text", L"HidePanels");
    add<TNxStringUTF8>("show-hide-panels-tooltip", L"HidePanels");
    add<int16_t>("category", 0);
    add<bool>("drawer-state", false);
    add<bool>("drawer-open-button-visible", false);
    add<bool>("drawer-close-button-visible", false);
    add<bool>("drawer-active-button-visible", true);
    add<std::wstring>("drawer-open-close-button-tooltip", {});
    add<bool>("ds-toggle-test", false);
}

template <class Formatter>
void add_formatter(const char* name)
{
    static Formatter formatter;
    add<Framework::IDataFormatter*>(name, &formatter);
}

void add_formatter_sources()
{
    using namespace Framework;
    add_formatter<OrientationDataFormatter>("Dialog-FileNew-Format-Orientation");
    add_formatter<ResolutionDataFormatter>("Dialog-FileNew-Format-Resolution");
    add_formatter<FloatDataFormatter>("Default Float Formatter Source");
    add_formatter<PathDataFormatter>("Default Path Formatter Source");
    add_formatter<StringDataFormatter>("Default String Formatter Source");
    add_formatter<ExpDataFormatter>("Default Exp Formatter Source");
    add_formatter<PercentDataFormatter>("Default Percent Formatter Source");
    add_formatter<DegreeDataFormatter>("Default Degree Formatter Source");
    add_formatter<PresetDataFormatter>("Default Preset Formatter Source");
}

void add_preference_sources()
{
    add_persistent<int16_t>("Dialog-Prefs-Cursor", 0);
    add_persistent<bool>("Dialog-Prefs-ShowScrolls", true);
    add_persistent<int16_t>("Dialog-Prefs-BrushSizeIncrement", 5);
    add_persistent<int16_t>("tracing-paper-opacity", 50);
}

// The stored toggle says that the panels are hidden.
void add_panel_toggle()
{
    struct Opposite : IDataListener {
        Opposite(DataSource<bool>& toggle, DataSource<bool>& panels) : toggle(toggle), panels(panels)
        {
            toggle.AddListener(this, true);
        }
        void OnDataChanged(IDataSource*) override { panels.SetValue(!toggle.GetValue()); }

        DataSource<bool>& toggle;
        DataSource<bool>& panels;
    };
    auto& panels = add<bool>("show-hide-panels", true);
    static auto* const opposite = new Opposite(add_persistent<bool>("show-hide-panels-toggle", false), panels);
    (void)opposite;
}

} // namespace

void create_global_sources()
{
    add_brush_sources();
    add_colour_sources();
    add_tool_sources();
    add_document_sources();
    add_panel_sources();
    add_preference_sources();
    add_formatter_sources();
    add_panel_toggle();
}
