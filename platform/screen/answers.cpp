#include "platform/screen/answers.h"

#include <deque>
#include <map>

namespace
{
std::map<Question, std::deque<Answer>>& queued_answers()
{
    static std::map<Question, std::deque<Answer>> answers;
    return answers;
}

std::vector<std::wstring>& asked()
{
    static std::vector<std::wstring> texts;
    return texts;
}
} // namespace

void queue_answer(Question question, Answer answer)
{
    queued_answers()[question].push_back(std::move(answer));
}

std::optional<Answer> take_queued_answer(Question question, const std::wstring& text)
{
    auto& waiting = queued_answers()[question];
    if (waiting.empty())
        return std::nullopt;
    Answer answer = std::move(waiting.front());
    waiting.pop_front();
    asked().push_back(text);
    return answer;
}

bool has_queued_answer(Question question)
{
    return !queued_answers()[question].empty();
}

const std::vector<std::wstring>& asked_questions()
{
    return asked();
}

void clear_queued_answers()
{
    queued_answers().clear();
    asked().clear();
}
