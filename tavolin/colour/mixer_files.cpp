#include "tavolin/colour/mixer_files.h"

#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/features.h"
#include "tavolin/base/files/file_dialogs.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/colour/mixer_colours.h"
#include "tavolin/colour/mixer_pad.h"

#include <algorithm>
#include <cstdio>
#include <fstream>
#include <optional>
#include <sstream>

namespace
{

constexpr OSType colours_type = 'MSWT', pad_type = 'SCRT';
enum NameItem : int16_t { kColoursName = 69, kPadName = 71 };                      // of list 3
enum TitleItem : int16_t { kSaveColours = 198, kLoadColours, kSavePad, kOpenPad }; // of list 400

struct Persistence {
    bool loaded = false;
    bool loading = false;
    bool changed = false;
};
Persistence& persistence()
{
    static Persistence state;
    return state;
}

std::wstring saved_file(NameItem name)
{
    return GetContentsManager().GetFolderPath(FolderKind::User) + indexed_text_w(3, name);
}

std::optional<std::string> read_text(const std::wstring& path)
{
    std::ifstream file(to_path(path), std::ios::binary);
    if (!file)
        return {};
    std::ostringstream text;
    text << file.rdbuf();
    return text.str();
}

bool write_text(FileReplacement& file, const std::string& text)
{
    file.Write({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    return file.Good();
}

template <class... Values>
std::string formatted(const char* format, Values... values)
{
    char text[200];
    return {text, size_t(std::snprintf(text, sizeof text, format, values...))};
}

bool has(const std::string& line, const char* words)
{
    return line.find(words) != std::string::npos;
}

// Lines end with CR, LF or both; what follows the last line that was taken can be read as it is.
class Lines
{
public:
    explicit Lines(const std::string& text) : m_text(text) {}

    bool Next(std::string& line)
    {
        if (m_at >= m_text.size())
            return false;
        const size_t end = std::min(m_text.find_first_of("\r\n", m_at), m_text.size());
        line = m_text.substr(m_at, end - m_at);
        m_at = std::min(end + (m_text.compare(end, 2, "\r\n") == 0 ? 2 : 1), m_text.size());
        return true;
    }
    std::string_view Rest() const { return std::string_view(m_text).substr(m_at); }

private:
    const std::string& m_text;
    size_t m_at = 0;
};

// --- The pad's pixels: alpha, red, green, blue

std::vector<uint8_t> stored_row(std::span<const uint32_t> pixels)
{
    std::vector<uint8_t> bytes;
    bytes.reserve(pixels.size() * 4);
    for (const uint32_t pixel : pixels)
        for (const int shift : {24, 16, 8, 0})
            bytes.push_back(uint8_t(pixel >> shift));
    return bytes;
}

uint32_t stored_pixel(std::string_view bytes, size_t index)
{
    uint32_t pixel = 0;
    for (size_t i = 0; i < 4; ++i)
        pixel = pixel << 8 | uint8_t(bytes[index * 4 + i]);
    return pixel;
}

// A smaller picture stands in the corner. What is missing stays empty.
void read_pixels(std::string_view bytes, long width, long height)
{
    CColorMixerPad& pad = CColorMixerPad::Instance();
    if (width <= 0 || height <= 0 || width > mixer_side || height > mixer_side || !pad.Create())
        return;
    pad.Clear();
    const size_t count = std::min(bytes.size() / 4, size_t(width) * size_t(height));
    for (size_t i = 0; i < count; ++i)
        pad.Pixels()[i / size_t(width) * mixer_side + i % size_t(width)] = stored_pixel(bytes, i);
}

struct PadHeader {
    MixerView view;
    long width = 0, height = 0;

    PadHeader() { view.background = 0x00FFFFF0; }

    bool Read(const std::string& line)
    {
        int red = 0, green = 0, blue = 0;
        if (has(line, "File Version"))
            return true;
        if (has(line, "Scale")) {
            std::sscanf(line.c_str(), "Scale: %f,  PanX: %f, PanY: %f", &view.scale, &view.pan_x, &view.pan_y);
            return true;
        }
        if (has(line, "Background")) {
            std::sscanf(line.c_str(), "Mixer Background -  R: %d, G: %d, B, %d", &red, &green, &blue);
            view.background = 0xFF000000 | (red & 0xFF) << 16 | (green & 0xFF) << 8 | (blue & 0xFF);
            return true;
        }
        if (has(line, "Mixer Width")) {
            std::sscanf(line.c_str(), "Mixer Width: %ld,  Mixer Height: %ld", &width, &height);
            return true;
        }
        return false;
    }
};

// --- Dialogs

std::optional<std::wstring> ask_for_file(bool save, OSType type, TitleItem title, NameItem name, const char* location)
{
    FileChoice choice;
    choice.types = {type};
    choice.title = indexed_text_w(400, title);
    if (save)
        choice.name = indexed_text_w(3, name);
    const FileDialogLocation& place = dialog_location(location);
    if (!(save ? choose_file_to_save(choice, place) : choose_file_to_open(choice, place)))
        return {};
    return choice.folder + choice.name;
}

constexpr char cannot_read[] = "Mixer File Not Read", cannot_write[] = "Mixer File Not Written";

} // namespace

bool WriteMixerColorsFile(const std::wstring& path)
{
    FileReplacement file(wide_to_utf8(path));
    write_text(file, formatted("Swatches: %d\n", mixer_colour_count));
    for (const uint32_t rgb : mixer_colours())
        write_text(file,
                   formatted("R: %d, G: %d, B: %d\n", int(rgb >> 16 & 0xFF), int(rgb >> 8 & 0xFF), int(rgb & 0xFF)));
    return file.Finish();
}

bool ReadMixerColorsFile(const std::wstring& path)
{
    const std::optional<std::string> text = read_text(path);
    if (!text)
        return false;
    Lines lines(*text);
    std::string line;
    int next = 0;
    while (next < mixer_colour_count && lines.Next(line)) {
        int red = 0, green = 0, blue = 0;
        if (std::sscanf(line.c_str(), "R: %d, G: %d, B: %d", &red, &green, &blue) == 3)
            mixer_color_store(next++, uint32_t(red & 0xFF) << 16 | uint32_t(green & 0xFF) << 8 | uint32_t(blue & 0xFF));
    }
    if (persistence().loaded)
        note_mixer_change();
    return next > 0;
}

bool WriteMixerPadFile(const std::wstring& path)
{
    CColorMixerPad& pad = CColorMixerPad::Instance();
    if (!pad.Create())
        return false;
    const MixerView& view = pad.View();
    const uint32_t background = view.background;
    FileReplacement file(wide_to_utf8(path));
    write_text(file, "Mixer File Version: 1\n");
    write_text(file, formatted("Scale: %f,  PanX: %f, PanY: %f\n", double(view.scale), double(view.pan_x),
                               double(view.pan_y)));
    write_text(file, formatted("Mixer Background -  R: %d, G: %d, B, %d\n", int(background >> 16 & 0xFF),
                               int(background >> 8 & 0xFF), int(background & 0xFF)));
    write_text(file, formatted("Mixer Width: %d,  Mixer Height: %d\n", mixer_side, mixer_side));
    write_text(file, "Mixer Image Binary data (AARRGGBB):\n");
    for (size_t row = 0; row < mixer_side; ++row)
        file.Write(stored_row(pad.Pixels().subspan(row * mixer_side, mixer_side)));
    return file.Finish();
}

bool ReadMixerPadFile(const std::wstring& path)
{
    const std::optional<std::string> text = read_text(path);
    if (!text)
        return false;
    Lines lines(*text);
    PadHeader header;
    bool recognised = false;
    for (std::string line; lines.Next(line);) {
        if (has(line, "Mixer Image Binary data")) {
            read_pixels(lines.Rest(), header.width, header.height);
            recognised = true;
            break;
        }
        recognised |= header.Read(line);
    }
    if (!recognised)
        return false;
    CColorMixerPad::Instance().SetView(header.view);
    if (persistence().loaded)
        note_mixer_change();
    return true;
}

void mixer_load_saved()
{
    if (std::exchange(persistence().loaded, true)) // reading draws the pad, which asks again
        return;
    persistence().loading = true;
    ReadMixerColorsFile(saved_file(kColoursName));
    if (!ReadMixerPadFile(saved_file(kPadName)))
        ReadMixerPadFile(find_shipped_file(indexed_text_w(3, kPadName)));
    persistence().loading = false;
    persistence().changed = false; // what was read needs no saving
}

bool mixer_is_loading()
{
    return persistence().loading;
}

void note_mixer_change()
{
    persistence().changed = true;
}

void mixer_save_on_quit()
{
    if (!feature_enabled("ColorMixerPersistData") || !std::exchange(persistence().changed, false))
        return;
    WriteMixerColorsFile(saved_file(kColoursName));
    WriteMixerPadFile(saved_file(kPadName));
}

void mixer_reset_for_workspace()
{
    persistence() = {};
    if (!CColorMixerPad::Instance().IsCreated())
        return;
    mixer_colors_reset();
    CColorMixerPad::Instance().Clear();
}

void load_mixer_colors()
{
    const auto path = ask_for_file(false, colours_type, kLoadColours, kColoursName, "ColorMixerColors");
    if (path && !ReadMixerColorsFile(*path))
        message_box_by_key(cannot_read);
}

void save_mixer_colors_as()
{
    const auto path = ask_for_file(true, colours_type, kSaveColours, kColoursName, "ColorMixerColors");
    if (path && !WriteMixerColorsFile(*path))
        message_box_by_key(cannot_write);
}

void open_mixer_pad()
{
    const auto path = ask_for_file(false, pad_type, kOpenPad, kPadName, "ColorMixerPad");
    if (path && !ReadMixerPadFile(*path))
        message_box_by_key(cannot_read);
}

void save_mixer_pad_as()
{
    const auto path = ask_for_file(true, pad_type, kSavePad, kPadName, "ColorMixerPad");
    if (path && !WriteMixerPadFile(*path))
        message_box_by_key(cannot_write);
}
