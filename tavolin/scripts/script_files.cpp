#include "tavolin/scripts/script_files.h"

#include "platform/toolbox/paths.h"
#include "tavolin/base/texts/string_lists.h"
#include "tavolin/base/toolbox/alerts.h"
#include "tavolin/base/toolbox/progress.h"
#include "tavolin/scripts/recording_headers.h"
#include "tavolin/scripts/script_text.h"

#include "nxcore/strings/wide_string.h"

#include <filesystem>
#include <fstream>

namespace
{

constexpr int16_t error_texts = 10, messages = 1; // string lists
constexpr int16_t exporting = 241, importing = 242, cannot_write = message_not_saved, cannot_print = 644;

std::string message_text(int16_t item)
{
    return indexed_text(messages, item);
}

// Lines end with a carriage return, a line feed or both; the last one may go without.
class LineReader
{
public:
    explicit LineReader(const std::wstring& path) : m_file(to_path(path), std::ios::binary)
    {
        std::error_code error;
        m_size = std::max<double>(1, double(std::filesystem::file_size(to_path(path), error)));
    }

    bool IsOpen() const { return m_file.is_open(); }
    int Number() const { return m_number; }
    float Fraction() { return m_file.eof() ? 1 : float(double(m_file.tellg()) / m_size); }

    bool Next(std::string& line)
    {
        line.clear();
        std::streambuf& bytes = *m_file.rdbuf();
        int byte = bytes.sbumpc();
        if (byte == EOF)
            return false;
        for (; byte != EOF && byte != '\r' && byte != '\n'; byte = bytes.sbumpc())
            line.push_back(char(byte));
        if (byte == '\r' && bytes.sgetc() == '\n')
            bytes.sbumpc();
        ++m_number;
        return true;
    }

private:
    std::ifstream m_file;
    double m_size = 1;
    int m_number = 0;
};

// The message has places for the keyword that was expected and for the word in its place.
void report_script_text_error(const ScriptTextCursor& text, ScriptTextError error, int line)
{
    constexpr int16_t line_message = 129;
    if (error == ScriptTextError::None)
        return;
    std::wstring what, message;
    get_ind_string_w(what, error_texts, int16_t(error));
    get_ind_string_w(message, messages, line_message);
    const auto fill_in = [&](std::wstring_view place, const std::wstring& words) {
        if (const size_t at = message.find(place); at != std::wstring::npos)
            message.replace(at, place.size(), words);
    };
    fill_in(L"{what}", what);
    fill_in(L"{line}", std::to_wstring(line));
    fill_in(L"{expected}", utf8_to_w(text.ErrorExpected()));
    fill_in(L"{found}", utf8_to_w(text.ErrorFound()));
    stop_alert_text(w_to_utf8(message).c_str());
}

bool import_line(ScriptSession& session, const std::string& line, LineReader& lines)
{
    const int number = lines.Number();
    ScriptTextCursor text(line, [&lines](std::string& next) { return lines.Next(next); });
    std::string word;
    if (text.AtEnd())
        return true;
    ScriptTextError error = ScriptTextError::NoWord;
    if (text.ScanKeyword(word)) {
        const ScriptKeyword* const keyword = find_script_keyword(word);
        const auto parse = [&] {
            return keyword->proc(
                {.mode = ScriptMode::ParseText, .session = &session, .text = &text, .first_mark = keyword->mark});
        };
        if (keyword && parse() && text.Error() == ScriptTextError::None)
            return true;
        error = keyword ? text.Error() : ScriptTextError::UnknownKeyword;
    }
    report_script_text_error(text, error, number);
    return false;
}

struct TextSink {
    explicit TextSink(ScriptTextSink sink) { set_script_text_sink(std::move(sink)); }
    ~TextSink() { set_script_text_sink(nullptr); }
    TextSink(const TextSink&) = delete;
};

bool print_all(ScriptSession& script, int32_t size)
{
    const ProgressScope progress(message_text(exporting));
    ScriptRecordHeader header;
    for (int64_t done = 0;; done += header.length) {
        const ScriptRead read = session_get_header(script, header);
        if (read != ScriptRead::Done)
            return read == ScriptRead::End;
        progress_update(size > 0 ? std::min(1.0f, float(double(done) / size)) : 1, false);
        if (is_unknown_switch(header) ? !session_skip_record(script, header) : !print_script_record(script, header))
            return false;
    }
}

} // namespace

bool script_import_text(ScriptSession& session, const std::wstring& path)
{
    LineReader lines(path);
    if (!lines.IsOpen())
        return false;
    const ProgressScope progress(message_text(importing));
    std::string line;
    while (lines.Next(line)) {
        if (progress_update(lines.Fraction(), true) || !import_line(session, line, lines))
            return false;
    }
    return !session.write_failed;
}

bool script_export_text(ScriptSession& script, int32_t size, const std::wstring& path)
{
    const std::filesystem::path target = to_path(path), beside = target.native() + ".new";
    std::error_code error;
    {
        std::ofstream file(beside, std::ios::binary);
        const TextSink sink([&file](std::string_view text) {
            for (const char character : text)
                character == '\n' ? file << "\r\n" : file << character;
        });
        const bool printed = print_all(script, size);
        if (printed && file.flush()) {
            file.close();
            std::filesystem::rename(beside, target, error);
            if (!error)
                return true;
        }
        show_alert_message(printed ? cannot_write : cannot_print);
    }
    std::filesystem::remove(beside, error);
    return false;
}
