#include "tests/end_to_end/files/questions.h"

#include "nxcore/strings/wide_string.h"
#include "platform/screen/answers.h"
#include "platform/toolbox/paths.h"

Questions::Questions(const std::filesystem::path& path, int type_in_dialog, int answer) : m_wanted(!path.empty())
{
    constexpr int most = 20;
    clear_queued_answers();
    if (m_wanted)
        queue_answer(Question::File, {type_in_dialog, to_wide(path)});
    for (int i = 0; i < most; ++i) {
        queue_answer(Question::Alert, {answer, {}});
        queue_answer(Question::File, {});
    }
}

Questions::~Questions()
{
    clear_queued_answers();
}

std::vector<std::string> Questions::Asked() const
{
    std::vector<std::string> texts;
    for (const std::wstring& text : asked_questions())
        texts.push_back(std::string(TNxStringUTF8(text).GetUTF8()).substr(0, 60));
    if (m_wanted && !texts.empty())
        texts.erase(texts.begin());
    return texts;
}
