#pragma once

#include <optional>
#include <string>
#include <vector>

// Answers that a test has queued for questions to the user. Whoever opens an alert, a pop-up menu or a
// dialog asks here first and, when there is an answer, gives it without waiting for input.

enum class Question {
    Alert,     // number of the button
    PopUpMenu, // menu item, 0 for none
    File,      // path; empty for Cancel
    Colour,    // 0x00RRGGBB, -1 for Cancel
};

struct Answer {
    int number = 0;
    std::wstring text;
};

void queue_answer(Question question, Answer answer);

// `text` is what the person would read; tests find it among the asked questions.
std::optional<Answer> take_queued_answer(Question question, const std::wstring& text = {});
const std::vector<std::wstring>& asked_questions();
bool has_queued_answer(Question question);
void clear_queued_answers();
