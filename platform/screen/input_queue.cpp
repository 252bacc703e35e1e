#include "platform/screen/back_end.h"
#include "platform/screen/memory_back_end.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <thread>
#include <utility>

// What the screen has brought and nobody has taken yet: input for windows, and pen samples beside it.

namespace
{
constexpr size_t most_samples = 200'000; // minutes of a pen that nobody reads

ScreenBackEnd* current_back_end = nullptr;

POINT pointer{};
uint8_t keys[256]{};

void follow_state(const ScreenInput& input)
{
    using Kind = ScreenInput::Kind;
    pointer = input.place;
    if (input.kind == Kind::ButtonDown || input.kind == Kind::KeyDown)
        keys[input.key & 0xFF] = 0x81;
    else if (input.kind == Kind::ButtonUp || input.kind == Kind::KeyUp)
        keys[input.key & 0xFF] &= 1;
    else if (input.kind == Kind::Activate && !input.amount) // whatever was held is let go elsewhere
        std::fill(std::begin(keys), std::end(keys), uint8_t(0));
}

struct PenQueue {
    std::deque<PenSample> waiting;
    PenSample latest;
};

PenQueue& pen_queue()
{
    static PenQueue queue;
    return queue;
}

Fingers fingers;

// Steps of a gesture that nobody has seen yet give way to the newest, but not those before another one began: it starts
// from what they have led to.
void drop_older_step(std::deque<ScreenInput>& waiting, const ScreenInput& step)
{
    for (auto older = waiting.rbegin();
         older != waiting.rend() && older->kind == ScreenInput::Kind::Gesture && !older->begins; ++older)
        if (older->key == step.key) {
            waiting.erase(std::next(older).base());
            return;
        }
}
} // namespace

ScreenBackEnd& screen_back_end()
{
    static MemoryBackEnd unseen(1024, 768);
    return current_back_end ? *current_back_end : unseen;
}

void use_screen_back_end(ScreenBackEnd* back_end)
{
    current_back_end = back_end;
    fingers = {};
    const SIZE size = screen_back_end().Size();
    redraw_screen({0, 0, size.cx, size.cy});
}

void give_screen_up()
{
    current_back_end = nullptr;
}

bool screen_is_chosen()
{
    return current_back_end != nullptr;
}

std::deque<ScreenInput>& waiting_screen_input()
{
    static std::deque<ScreenInput> waiting;
    return waiting;
}

void ScreenBackEnd::Pause(int milliseconds)
{
    std::this_thread::sleep_for(std::chrono::milliseconds(milliseconds));
}

void fetch_screen_input()
{
    screen_back_end().FetchInput();
    fingers.LetPressCount();
    present_screen_now_and_then();
}

void glance_at_screen_input()
{
    screen_back_end().Glance();
    fingers.LetPressCount();
    present_screen_now_and_then();
}

POINT screen_pointer()
{
    return pointer;
}

uint8_t* screen_keys()
{
    return keys;
}

void post_screen_input(ScreenInput input)
{
    follow_state(input);
    // A window learns only the newest place of the pointer; the way there is in the pen samples.
    auto& waiting = waiting_screen_input();
    if (input.kind == ScreenInput::Kind::MouseMove && !waiting.empty() &&
        waiting.back().kind == ScreenInput::Kind::MouseMove)
        waiting.pop_back();
    else if (input.kind == ScreenInput::Kind::Gesture && !input.begins)
        drop_older_step(waiting, input);
    waiting.push_back(std::move(input));
}

void post_finger(const FingerChange& change)
{
    fingers.Take(change);
}

void wait_for_screen_input(int milliseconds)
{
    if (const std::optional<int> press = fingers.PressCountsIn(); press && (milliseconds < 0 || *press < milliseconds))
        milliseconds = *press;
    screen_back_end().Wait(milliseconds);
}

void post_pen_sample(const PenSample& sample)
{
    if (sample.near)
        fingers.MakeWayForPen(sample.time);
    PenQueue& queue = pen_queue();
    if (queue.waiting.size() == most_samples)
        queue.waiting.pop_front();
    queue.waiting.push_back(sample);
    queue.latest = sample;
}

bool next_pen_sample(PenSample* sample)
{
    fetch_screen_input();
    return next_fetched_pen_sample(sample);
}

bool next_fetched_pen_sample(PenSample* sample)
{
    auto& waiting = pen_queue().waiting;
    if (waiting.empty())
        return false;
    *sample = waiting.front();
    waiting.pop_front();
    return true;
}

PenSample latest_pen_sample()
{
    glance_at_screen_input();
    return latest_fetched_pen_sample();
}

PenSample latest_fetched_pen_sample()
{
    return pen_queue().latest;
}

void flush_pen_samples()
{
    glance_at_screen_input();
    pen_queue().waiting.clear();
}
