#include "platform/screen/memory_screen.h"

#include "platform/screen/answers.h"
#include "platform/screen/memory_back_end.h"
#include "platform/windows/input.h"
#include "platform/windows/messages.h"
#include "platform/windows/native_window.h"
#include "platform/windows/window.h"

#include <cairo.h>

using Kind = ScreenInput::Kind;

namespace
{
bool turn_message_loop()
{
    MSG message;
    if (!PeekMessage(&message, nullptr, 0, 0, PM_REMOVE))
        return false;
    TranslateMessage(&message);
    DispatchMessage(&message);
    return true;
}

// Also where the pointer is, and keys that are still down: what comes next has not seen them.
void forget_input()
{
    post_screen_input({});
    post_pen_sample({});
    waiting_screen_input().clear();
    flush_pen_samples();
    std::fill_n(screen_keys(), 256, uint8_t(0));
    forget_held_keys();
}
} // namespace

MemoryScreen::MemoryScreen(int32_t width, int32_t height) : m_back_end(std::make_unique<MemoryBackEnd>(width, height))
{
    m_back_end->holds_clock = true;
    hold_clock(m_back_end->time);
    forget_input();
    use_screen_back_end(m_back_end.get());
}

MemoryScreen::~MemoryScreen()
{
    while (const HWND window = GetWindow(nullptr, GW_CHILD)) // left by a test that ended early
        DestroyWindow(window);
    clear_queued_answers();
    m_back_end->script.clear();
    forget_input();
    use_screen_back_end(nullptr);
    hold_clock(-1);
}

void MemoryScreen::Post(ScreenInput input)
{
    input.time = uint32_t(m_back_end->time);
    input.place = m_pointer;
    m_back_end->script.push_back({std::move(input), {}});
}

// Each step of the mouse is one of a pen that always presses fully.
void MemoryScreen::PostSample(bool down)
{
    PenSample sample;
    sample.time = uint32_t(m_back_end->time);
    sample.x = m_pointer.x;
    sample.y = m_pointer.y;
    sample.down = m_pen_down = down;
    sample.buttons = down;
    m_back_end->script.back().sample = sample;
}

void MemoryScreen::MoveMouse(int32_t x, int32_t y)
{
    m_pointer = {x, y};
    Post({});
    PostSample(m_pen_down);
}

void MemoryScreen::PressButton(int key)
{
    Post({.kind = Kind::ButtonDown, .key = key});
    PostSample(true);
}

void MemoryScreen::ReleaseButton(int key)
{
    Post({.kind = Kind::ButtonUp, .key = key});
    PostSample(false);
}

void MemoryScreen::Click(int32_t x, int32_t y)
{
    MoveMouse(x, y);
    PressButton(VK_LBUTTON);
    ReleaseButton(VK_LBUTTON);
}

void MemoryScreen::Drag(POINT from, POINT to, int steps)
{
    MoveMouse(from.x, from.y);
    PressButton(VK_LBUTTON);
    for (int i = 1; i <= steps; ++i)
        MoveMouse(from.x + (to.x - from.x) * i / steps, from.y + (to.y - from.y) * i / steps);
    ReleaseButton(VK_LBUTTON);
}

void MemoryScreen::Wheel(int delta)
{
    Post({.kind = Kind::Wheel, .amount = delta});
}

void MemoryScreen::PressKey(int key, const std::wstring& text)
{
    Post({.kind = Kind::KeyDown, .key = key, .text = text});
}

void MemoryScreen::ReleaseKey(int key)
{
    Post({.kind = Kind::KeyUp, .key = key});
}

void MemoryScreen::TypeKey(int key, const std::wstring& text)
{
    PressKey(key, text);
    ReleaseKey(key);
}

void MemoryScreen::TypeText(const std::wstring& text)
{
    for (const wchar_t character : text) {
        const bool letter = character >= L'a' && character <= L'z';
        const bool digit = character >= L'0' && character <= L'9';
        TypeKey(letter ? character - L'a' + 'A' : digit ? int(character) : int(VK_PROCESSKEY), {character});
    }
}

void MemoryScreen::Pen(const PenSample& sample)
{
    const bool was_down = std::exchange(m_pen_down, sample.down);
    m_pointer = {int32_t(std::floor(sample.x)), int32_t(std::floor(sample.y))};
    Post({});
    m_back_end->script.back().sample = sample;
    if (sample.down != was_down)
        Post({.kind = sample.down ? Kind::ButtonDown : Kind::ButtonUp, .key = VK_LBUTTON});
}

void MemoryScreen::PostFinger(int finger, bool down, bool moves)
{
    using Phase = FingerChange::Phase;
    const POINT place = m_fingers.at(finger);
    PenSample sample;
    sample.time = uint32_t(m_back_end->time);
    sample.x = place.x;
    sample.y = place.y;
    sample.device = PenDevice::Touch;
    sample.down = down;
    sample.buttons = down;
    m_back_end->script.push_back({{},
                                  {},
                                  FingerChange{!down   ? Phase::Up
                                               : moves ? Phase::Move
                                                       : Phase::Down,
                                               finger, sample}});
}

void MemoryScreen::Touch(int finger, int32_t x, int32_t y)
{
    const bool moves = m_fingers.contains(finger);
    m_fingers[finger] = {x, y};
    PostFinger(finger, true, moves);
}

void MemoryScreen::LiftFinger(int finger)
{
    PostFinger(finger, false, false);
    m_fingers.erase(finger);
}

void MemoryScreen::DropFiles(int32_t x, int32_t y, std::vector<std::wstring> paths)
{
    m_pointer = {x, y};
    Post({.kind = Kind::Drop, .paths = std::move(paths)});
}

void MemoryScreen::Order(const std::wstring& name)
{
    Post({.kind = Kind::Order, .text = name});
}

void MemoryScreen::CloseButton()
{
    Post({.kind = Kind::Close});
}

void MemoryScreen::Resize(int32_t width, int32_t height)
{
    m_back_end->SetSize(width, height);
    Post({.kind = Kind::Resize});
}

void MemoryScreen::Activate(bool active)
{
    Post({.kind = Kind::Activate, .amount = active});
}

const NativeCursor* MemoryScreen::Cursor() const
{
    return m_back_end->cursor;
}

bool MemoryScreen::ExpectsText() const
{
    return m_back_end->expects_text;
}

void MemoryScreen::Advance(uint32_t milliseconds)
{
    hold_clock(m_back_end->time += milliseconds);
}

void MemoryScreen::WhenWaiting(std::function<bool()> post_more)
{
    m_back_end->post_more = std::move(post_more);
}

void MemoryScreen::SetPace(int milliseconds)
{
    m_back_end->pace = milliseconds;
}

void MemoryScreen::LetWait(int steps)
{
    for (; steps > 0 && !m_back_end->script.empty(); --steps)
        fetch_screen_input();
}

void MemoryScreen::RunUntilIdle(const std::function<bool()>& step)
{
    size_t left;
    do { // some input means nothing to anybody
        left = m_back_end->script.size();
        while (step ? step() : turn_message_loop()) {
        }
    } while (m_back_end->script.size() < left && !m_back_end->script.empty());
}

uint32_t MemoryScreen::Pixel(int32_t x, int32_t y)
{
    return screen_frame().row(y)[x] & 0xFFFFFF;
}

bool MemoryScreen::SavePng(const std::string& path)
{
    const Surface frame = screen_frame();
    cairo_surface_t* picture =
        cairo_image_surface_create_for_data(reinterpret_cast<uint8_t*>(frame.pixels), CAIRO_FORMAT_RGB24, frame.width,
                                            frame.height, frame.stride * int32_t(sizeof(uint32_t)));
    const bool saved = cairo_surface_write_to_png(picture, path.c_str()) == CAIRO_STATUS_SUCCESS;
    cairo_surface_destroy(picture);
    return saved;
}
