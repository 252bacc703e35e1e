#include "tavolin/cloning/painting_styles.h"

#include "bristlon/shared/fixed_math.h"
#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/paths.h"
#include "tavolin/base/binding/xml_document.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/texts/string_table.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <cstdio>
#include <filesystem>
#include <numbers>

namespace
{

constexpr double degree = std::numbers::pi / 180;

Fixed finite_fixed(double value)
{
    constexpr double greatest = 32767;
    return std::isfinite(value) ? to_fixed(std::clamp(value, -greatest, greatest)) : 0;
}

// With a point, whatever the painter's language has.
double number_in(const pugi::xml_node& node, const char* name)
{
    const std::string_view text = node.attribute(name).value();
    double value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

// --- Files

struct NumberAttribute {
    const char* name;
    Fixed AutoPaintingSettings::*value;
};
struct SwitchAttribute {
    const char* name;
    bool AutoPaintingSettings::*value;
};
constexpr NumberAttribute random_numbers[] = {{"randomness", &AutoPaintingSettings::randomness},
                                              {"pressure", &AutoPaintingSettings::pressure},
                                              {"length", &AutoPaintingSettings::length},
                                              {"brush-size", &AutoPaintingSettings::brush_size},
                                              {"number-of-strokes", &AutoPaintingSettings::number_of_strokes}};
constexpr SwitchAttribute random_switches[] = {{"random-pressure", &AutoPaintingSettings::random_pressure},
                                               {"random-length", &AutoPaintingSettings::random_length},
                                               {"random-rotation", &AutoPaintingSettings::random_rotation}};

struct PassAttribute {
    const char* name;
    Fixed SmartStrokePass::*value;
};
constexpr PassAttribute pass_numbers[] = {{"clone-source-smoothing", &SmartStrokePass::source_smoothing},
                                          {"avg-stroke-length", &SmartStrokePass::average_length},
                                          {"min-stroke-length", &SmartStrokePass::least_length},
                                          {"max-stroke-length", &SmartStrokePass::greatest_length},
                                          {"rand-stroke-length", &SmartStrokePass::random_length},
                                          {"stroke-sampling", &SmartStrokePass::sampling},
                                          {"gradient-threshold", &SmartStrokePass::gradient_threshold},
                                          {"details-threshold", &SmartStrokePass::details_threshold},
                                          {"loops", &SmartStrokePass::loops},
                                          {"brush-size", &SmartStrokePass::brush_size}};

void read_pass_colour(std::string text, SmartStrokePass& pass)
{
    std::ranges::transform(text, text.begin(), [](char letter) { return char(std::tolower(uint8_t(letter))); });
    uint32_t colour = 0;
    if (text == "clone-on" || text == "clone-off") {
        pass.colour_source = 1;
        pass.colour = text == "clone-on";
    } else if (std::from_chars(text.data(), text.data() + text.size(), colour, 16).ec == std::errc()) {
        pass.colour_source = 0;
        pass.colour = int32_t(colour & 0xFFFFFF);
    }
}

std::vector<SmartStrokePass> read_passes(const pugi::xml_node& root)
{
    constexpr size_t most_passes = 20;
    std::vector<SmartStrokePass> passes;
    for (const pugi::xml_node& node : root.children("smart-stroke-style-parameters")) {
        if (passes.size() == most_passes)
            break;
        SmartStrokePass& pass = passes.emplace_back();
        for (const PassAttribute& attribute : pass_numbers)
            pass.*attribute.value = finite_fixed(number_in(node, attribute.name));
        pass.brush_category = node.attribute("brush-category").value();
        pass.brush_variant = node.attribute("brush-variant").value();
        read_pass_colour(node.attribute("color").value(), pass);
    }
    return passes;
}

// The XML files of a shipped folder, by their names; damaged ones are left out.
template <class Take>
void for_each_file(ContentName folder, size_t most, const Take& take)
{
    const std::wstring path = find_shipped_file(ContentsManager::GetContentName(folder));
    std::vector<std::filesystem::path> files;
    std::error_code error;
    if (!path.empty())
        for (const auto& entry : std::filesystem::directory_iterator(to_path(path), error))
            if (entry.path().extension() == ".xml")
                files.push_back(entry.path());
    std::ranges::sort(files);
    for (const auto& file : files) {
        pugi::xml_document document;
        if (most > 0 && DataBinding::read_xml_document(file.string(), document)) {
            take(document.document_element(), file.stem().string());
            --most;
        }
    }
}

const std::vector<std::vector<SmartStrokePass>>& smart_stroke_styles()
{
    static const auto styles = [] {
        constexpr size_t most = 20;
        std::vector<std::vector<SmartStrokePass>> read;
        for_each_file(ContentName::SmartStrokes, most,
                      [&](const pugi::xml_node& root, const std::string&) { read.push_back(read_passes(root)); });
        return read;
    }();
    return styles;
}

struct PreparationAttribute {
    const char* name;
    uint16_t PicturePreparation::*value;
};
constexpr char smart_blur[] = "smart-blur";
constexpr PreparationAttribute preparations[] = {{"edge-effect", &PicturePreparation::edge_effect},
                                                 {"color-scheme", &PicturePreparation::colour_scheme},
                                                 {"paper", &PicturePreparation::paper}};

AutoPaintingSettings read_settings(const pugi::xml_node& node)
{
    AutoPaintingSettings settings;
    settings.preparation.smart_blur = finite_fixed(number_in(node, smart_blur));
    for (const PreparationAttribute& attribute : preparations)
        settings.preparation.*attribute.value =
            uint16_t(std::clamp(node.attribute(attribute.name).as_int(), 0, UINT16_MAX));
    settings.brush_category = node.attribute("brush-category").value();
    settings.brush_variant = node.attribute("brush-variant").value();
    if (const int mode = node.attribute("custom-stroke-mode").as_int(); mode >= 1 && mode <= 3)
        settings.mode = AutoStrokeMode(mode);
    if (const pugi::xml_node smart = node.child("smart-strokes-settings")) {
        settings.smart_style = int16_t(std::clamp(smart.attribute("smart-stroke-style").as_int(), 0, 1000));
        settings.smart_detail = finite_fixed(number_in(smart, "smart-stroke-detail"));
    }
    const size_t style = size_t(settings.smart_style);
    if (style >= 1 && style <= smart_stroke_styles().size())
        settings.passes = smart_stroke_styles()[style - 1];
    if (const pugi::xml_node random = node.child("random-strokes-settings")) {
        settings.shape = int16_t(std::clamp(random.attribute("shape").as_int(), 0, 1000));
        for (const NumberAttribute& attribute : random_numbers)
            settings.*attribute.value = finite_fixed(number_in(random, attribute.name));
        for (const SwitchAttribute& attribute : random_switches)
            settings.*attribute.value = random.attribute(attribute.name).value() == std::string_view("True");
        settings.rotation = finite_fixed(number_in(random, "rotation") * degree);
    }
    return settings;
}

std::string path_of_usual_settings()
{
    const std::wstring folder = GetContentsManager().GetFolderPath(FolderKind::User);
    return folder.empty()
               ? std::string()
               : to_path(folder + ContentsManager::GetContentName(ContentName::CustomPaintingStyle)).string();
}

void add_number(pugi::xml_node& node, const char* name, double value)
{
    char text[32];
    std::snprintf(text, sizeof text, "%.5f", value);
    node.append_attribute(name).set_value(text);
}

void write_settings(const AutoPaintingSettings& settings, pugi::xml_document& document)
{
    pugi::xml_node root = document.append_child("auto-painting-style-definition");
    root.append_child("auto-painting-style-name").append_attribute("style-name").set_value("Custom Style");
    pugi::xml_node node = root.append_child("auto-painting-style-parameters");
    add_number(node, smart_blur, settings.preparation.smart_blur / 65536.0);
    for (const PreparationAttribute& attribute : preparations)
        node.append_attribute(attribute.name).set_value(settings.preparation.*attribute.value);
    node.append_attribute("brush-category").set_value(settings.brush_category.c_str());
    node.append_attribute("brush-variant").set_value(settings.brush_variant.c_str());
    node.append_attribute("custom-stroke-mode").set_value(int(settings.mode));
    pugi::xml_node smart = node.append_child("smart-strokes-settings");
    smart.append_attribute("smart-stroke-style").set_value(settings.smart_style);
    add_number(smart, "smart-stroke-detail", settings.smart_detail / 65536.0);
    pugi::xml_node random = node.append_child("random-strokes-settings");
    random.append_attribute("shape").set_value(settings.shape);
    for (const NumberAttribute& attribute : random_numbers)
        add_number(random, attribute.name, settings.*attribute.value / 65536.0);
    for (const SwitchAttribute& attribute : random_switches)
        random.append_attribute(attribute.name).set_value(settings.*attribute.value ? "True" : "False");
    add_number(random, "rotation", settings.rotation / 65536.0 / degree);
}

AutoPaintingSettings read_usual_settings()
{
    pugi::xml_document document;
    const std::string path = path_of_usual_settings();
    if (!path.empty() && std::filesystem::exists(path) && DataBinding::read_xml_document(path, document))
        if (const pugi::xml_node node = document.document_element().child("auto-painting-style-parameters"))
            return read_settings(node);
    return painting_styles().front().settings;
}

} // namespace

const std::vector<PaintingStyle>& painting_styles()
{
    static const auto styles = [] {
        constexpr size_t most = 30;
        std::vector<PaintingStyle> read;
        for_each_file(ContentName::PaintingStyles, most, [&](const pugi::xml_node& root, const std::string& file) {
            read.push_back({root.child("auto-painting-style-name").attribute("style-name").value(), file,
                            read_settings(root.child("auto-painting-style-parameters"))});
        });
        if (read.empty())
            read.push_back({w_to_utf8(StringTable::Instance().Lookup(L"AutoPainting", L"Plain Style")), {}, {}});
        return read;
    }();
    return styles;
}

bool is_same_style(const AutoPaintingSettings& a, const AutoPaintingSettings& b)
{
    AutoPaintingSettings other = b;
    other.stroke_name = a.stroke_name;
    other.speed = a.speed;
    return a == other;
}

AutoPaintingSettings& usual_painting_settings()
{
    static AutoPaintingSettings settings = read_usual_settings();
    return settings;
}

void reload_usual_painting_settings()
{
    usual_painting_settings() = read_usual_settings();
}

void save_usual_painting_settings()
{
    const std::string path = path_of_usual_settings();
    if (path.empty())
        return;
    if (is_same_style(usual_painting_settings(), painting_styles().front().settings)) {
        std::error_code missing;
        std::filesystem::remove(path, missing);
        return;
    }
    pugi::xml_document document;
    write_settings(usual_painting_settings(), document);
    DataBinding::write_xml_document(path, document);
}
