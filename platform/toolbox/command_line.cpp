#include "platform/toolbox/events.h"
#include "platform/toolbox/session.h"

#include <cwctype>

namespace
{

// Words divided by blanks; quotes keep a word with blanks together.
std::vector<std::wstring> words_of(const std::wstring& line)
{
    std::vector<std::wstring> words;
    bool quoted = false;
    bool open = false;
    for (const wchar_t character : line) {
        if (character == L'"') {
            quoted = !quoted;
        } else if (std::iswspace(wint_t(character)) && !quoted) {
            open = false;
            continue;
        }
        if (!open)
            words.emplace_back();
        open = true;
        if (character != L'"')
            words.back() += character;
    }
    std::erase(words, std::wstring());
    return words;
}

} // namespace

void GetAppParms(int16_t* kind, int16_t* count, std::vector<std::wstring>* files)
{
    const SessionInit& session = current_session();
    *files = words_of(session.command_line);
    for (std::wstring& file : *files)
        if (file.front() != L'/' && !session.start_folder.empty())
            file = session.start_folder + L"/" + file;
    *kind = 0;
    *count = int16_t(files->size());
}
