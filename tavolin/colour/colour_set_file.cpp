#include "tavolin/colour/colour_set_file.h"

#include "bristlon/shared/fixed_math.h"
#include "nxcore/strings/characters.h"
#include "nxcore/strings/wide_string.h"
#include "platform/toolbox/paths.h"
#include "platform/toolbox/replace_file.h"
#include "tavolin/base/content/contents_manager.h"
#include "tavolin/base/content/damaged_contents.h"
#include "tavolin/base/texts/message_boxes.h"
#include "tavolin/base/texts/string_substitution.h"
#include "tavolin/base/texts/string_table.h"
#include "tavolin/base/toolbox/code_page.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace
{

struct HeaderField {
    const char* word;
    int ColorSet::*field;
};
constexpr HeaderField header_fields[] = {
    {"ROWS", &ColorSet::rows},
    {"COLS", &ColorSet::cols},
    {"WIDTH", &ColorSet::square_width},
    {"HEIGHT", &ColorSet::square_height},
    {"TEXTHEIGHT", &ColorSet::text_height},
    {"SPACING", &ColorSet::spacing},
};
constexpr char modified_word[] = "MODIFIED";

// Reads a line from left to right; blanks may stand between all of its parts.
class LineReader
{
public:
    explicit LineReader(std::string_view line) : m_rest(line) { SkipBlanks(); }

    std::string Word() const
    {
        const auto end = std::ranges::find_if_not(m_rest, [](unsigned char c) { return std::isalnum(c); });
        std::string word(m_rest.begin(), end);
        std::ranges::transform(word, word.begin(), [](unsigned char c) { return char(std::toupper(c)); });
        return word;
    }
    void SkipWord(const std::string& word) { Skip(word.size()); }

    template <class Number>
    bool Take(Number& number)
    {
        const auto [end, error] = std::from_chars(m_rest.data(), m_rest.data() + m_rest.size(), number);
        if (error != std::errc())
            return false;
        Skip(size_t(end - m_rest.data()));
        return true;
    }

    // "R: 12", say; in small letters too.
    template <class Number>
    bool Take(std::string_view label, Number& number)
    {
        if (!Begins(label))
            return false;
        Skip(label.size());
        return TakeSign(':') && Take(number);
    }
    bool TakeSign(char sign)
    {
        if (!m_rest.starts_with(sign))
            return false;
        Skip(1);
        return true;
    }
    template <class Number>
    bool TakeThree(const char* const (&labels)[3], Number (&numbers)[3])
    {
        return Take(labels[0], numbers[0]) && TakeSign(',') && Take(labels[1], numbers[1]) && TakeSign(',') &&
               Take(labels[2], numbers[2]);
    }

    // The label of a number, not the beginning of a name.
    bool HasLabel(std::string_view label) const
    {
        return Begins(label) && m_rest.size() > label.size() &&
               (m_rest[label.size()] == ' ' || m_rest[label.size()] == ':');
    }
    std::string_view Rest() const { return m_rest; }

private:
    bool Begins(std::string_view label) const
    {
        return m_rest.size() >= label.size() &&
               std::ranges::equal(label, m_rest.substr(0, label.size()), {}, {},
                                  [](char c) { return char(std::toupper(static_cast<unsigned char>(c))); });
    }
    void Skip(size_t count)
    {
        m_rest.remove_prefix(count);
        SkipBlanks();
    }
    void SkipBlanks() { m_rest.remove_prefix(std::min(m_rest.find_first_not_of(" \t"), m_rest.size())); }

    std::string_view m_rest;
};

uint32_t rgb_of(const int (&channels)[3])
{
    const auto byte = [](int value) { return uint32_t(std::clamp(value, 0, 255)); };
    return byte(channels[0]) << 16 | byte(channels[1]) << 8 | byte(channels[2]);
}

Fixed to_share(double value)
{
    return to_fixed(std::clamp(value, 0.0, 1.0));
}

std::optional<ColourSquare> parse_square(LineReader line)
{
    int channels[3], second[3];
    double shares[3] = {};
    if (!line.TakeThree({"R", "G", "B"}, channels))
        return {};
    ColourSquare square;
    square.rgb = square.second_rgb = rgb_of(channels);
    if (line.HasLabel("AR")) {
        if (!line.TakeThree({"AR", "AG", "AB"}, second))
            return {};
        square.second_rgb = rgb_of(second);
    }
    if (line.HasLabel("HV") && !line.TakeThree({"HV", "SV", "VV"}, shares))
        return {};
    square.hue = to_share(shares[0]);
    square.saturation = to_share(shares[1]);
    square.value = to_share(shares[2]);
    constexpr size_t longest_name = 255;
    CStringSubstitution::Instance().SubstituteString(std::string(line.Rest()), square.name);
    square.name = cut_to_bytes(square.name, longest_name);
    return square;
}

bool parse_line(std::string_view text, ColorSet& set)
{
    LineReader line(text);
    const std::string word = line.Word();
    const auto header = std::ranges::find(header_fields, word, &HeaderField::word);
    if (header != std::end(header_fields) || word == modified_word) {
        line.SkipWord(word);
        int16_t number = 0;
        if (!line.Take(number))
            return false;
        if (word == modified_word)
            set.modified = number != 0;
        else
            set.*header->field = number;
        return true;
    }
    std::optional<ColourSquare> square = parse_square(line);
    if (!square || set.squares.size() >= ColorSet::most_squares)
        return false;
    square->order = int(set.squares.size());
    set.squares.push_back(std::move(*square));
    return true;
}

// Files may tell sizes that nothing can be divided by.
void mend_layout(ColorSet& set)
{
    constexpr int usual_height = 8, widest = 256;
    set.rows = std::max(set.rows, 1);
    set.cols = std::max(set.cols, 1);
    set.square_width = std::clamp(set.square_width, 0, widest);
    set.square_height = set.square_height > 0 ? std::min(set.square_height, widest) : usual_height;
}

// The present one as it was last read or written. Other programs may have changed the file since.
std::string& known_text()
{
    static std::string text;
    return text;
}

std::wstring current_file()
{
    DauberyContents& content = GetContentsManager().Record(ContentName::ColourSet);
    return content.GetPath().empty() && content.Open() ? std::wstring() : content.GetPath();
}

} // namespace

ColourSetText parse_color_set(const std::string& bytes)
{
    const std::string text = code_page_or_utf8(bytes);
    ColourSetText result;
    int number = 0;
    for (size_t at = 0; at < text.size();) {
        const size_t end = std::min(text.find_first_of("\r\n", at), text.size());
        ++number;
        if (end > at && !parse_line(std::string_view(text).substr(at, end - at), result.set)) {
            result.wrong_line = number;
            break;
        }
        at = std::min(text.find_first_not_of("\r\n", end), text.size());
    }
    mend_layout(result.set);
    return result;
}

std::string format_color_set(const ColorSet& set)
{
    std::ostringstream text;
    for (const char* const word : {"ROWS", "COLS", "WIDTH", "HEIGHT", "TEXTHEIGHT"})
        text << word << ' ' << set.*std::ranges::find(header_fields, std::string_view(word), &HeaderField::word)->field
             << '\n';
    text << modified_word << ' ' << set.modified << "\nSPACING " << set.spacing << '\n';
    for (const ColourSquare& square : set.squares) {
        char line[100];
        std::snprintf(line, sizeof line, "R: %03d, G:%03d, B:%03d HV:%1.2f, SV:%1.2f, VV:%1.2f ",
                      int(square.rgb >> 16 & 0xFF), int(square.rgb >> 8 & 0xFF), int(square.rgb & 0xFF),
                      double(square.hue) / 65536, double(square.saturation) / 65536, double(square.value) / 65536);
        text << line << square.name << '\n';
    }
    return to_code_page_or_utf8(text.str());
}

std::optional<ColourSetText> read_color_set_file(const std::wstring& path)
{
    std::ifstream file(to_path(path), std::ios::binary);
    std::ostringstream text;
    if (!file || !(text << file.rdbuf()))
        return {};
    return parse_color_set(text.str());
}

bool write_color_set_file(const ColorSet& set, const std::wstring& path)
{
    const std::string text = format_color_set(set);
    FileReplacement file(wide_to_utf8(path));
    file.Write({reinterpret_cast<const uint8_t*>(text.data()), text.size()});
    return file.Finish();
}

// A full disk leaves files without a byte. What is shipped takes their place; a set without colours has its sizes.
static std::wstring current_file_with_content()
{
    const std::wstring path = current_file();
    std::error_code error;
    if (std::filesystem::file_size(to_path(path), error) != 0 || !set_damaged_aside(path))
        return path;
    GetContentsManager().Record(ContentName::ColourSet).Close();
    return current_file();
}

void open_current_color_set()
{
    const std::wstring path = current_file_with_content();
    known_text().clear();
    std::optional<ColourSetText> read = read_color_set_file(path);
    if (!read)
        return;
    if (read->wrong_line != 0) { // what stands behind it would be gone with the next change
        keep_damaged_content(to_path(path));
        write_color_set_file(read->set, path);
    }
    use_color_set(std::move(read->set));
    known_text() = format_color_set(color_set());
}

void tell_wrong_line(const ColourSetText& read)
{
    message_box_text(StringTable::Instance().Lookup(L"Message Boxes", L"Color Set Line Wrong"),
                     TNxStringUTF8(std::to_string(read.wrong_line)));
}

static bool write_current_color_set()
{
    if (!write_color_set_file(color_set(), current_file()))
        return false;
    known_text() = format_color_set(color_set());
    return true;
}

bool save_current_color_set()
{
    return !color_set().modified || format_color_set(color_set()) == known_text() || write_current_color_set();
}

bool keep_unchanged_color_set()
{
    color_set().modified = false;
    return write_current_color_set();
}
