#pragma once

#include "platform/screen/pen.h"
#include "platform/windows/handles.h"

#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

// Thrown when the program waits for input that the test never posted.
struct NothingToWaitFor : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// A screen without a display, for tests: while it lives, the program sees this desktop, its input is what
// the test posts, and its clock moves only when the test says so.
class MemoryScreen
{
public:
    explicit MemoryScreen(int32_t width = 1024, int32_t height = 768);
    ~MemoryScreen();
    MemoryScreen(const MemoryScreen&) = delete;
    MemoryScreen& operator=(const MemoryScreen&) = delete;

    // Input comes one step at a time, whenever the program looks for it, so that loops that follow the mouse see
    // it move. Keys are VK_ codes. When the program waits for a timer or for a while, the clock moves on by itself.
    void MoveMouse(int32_t x, int32_t y);
    void PressButton(int key); // VK_LBUTTON, VK_RBUTTON, VK_MBUTTON
    void ReleaseButton(int key);
    void Click(int32_t x, int32_t y);
    void Drag(POINT from, POINT to, int steps = 4);
    void Wheel(int delta); // 120 a step, positive away from the user
    void PressKey(int key, const std::wstring& text = {});
    void ReleaseKey(int key);
    void TypeKey(int key, const std::wstring& text = {});
    void TypeText(const std::wstring& text);
    void Pen(const PenSample& sample);            // also moves the pointer and presses its button
    void Touch(int finger, int32_t x, int32_t y); // puts a finger down, or moves it
    void LiftFinger(int finger);
    void DropFiles(int32_t x, int32_t y, std::vector<std::wstring> paths);
    void CloseButton();
    void Order(const std::wstring& name); // of another program
    void Resize(int32_t width, int32_t height);
    void Activate(bool active); // the desktop gains or loses the focus of the system around it

    // Called whenever the program waits and nothing is left of what was posted: posts more, or answers false.
    void WhenWaiting(std::function<bool()> post_more);

    void Advance(uint32_t milliseconds);
    void SetPace(int milliseconds); // the clock moves on by that much with every step of input

    // A busy program: so many steps of input have come when it looks up again.
    void LetWait(int steps = INT32_MAX);

    // Handles input, paint and due timers until nothing is left to do. `step` replaces one turn of the
    // plain message loop and returns whether it did anything.
    void RunUntilIdle(const std::function<bool()>& step = {});

    uint32_t Pixel(int32_t x, int32_t y); // 0x00RRGGBB as displayed
    bool SavePng(const std::string& path);

    const class NativeCursor* Cursor() const; // as shown; null: hidden
    bool ExpectsText() const;                 // by the keyboard; else keys are commands

private:
    void Post(struct ScreenInput input);
    void PostSample(bool down);
    void PostFinger(int finger, bool down, bool moves);

    std::unique_ptr<class MemoryBackEnd> m_back_end;
    std::map<int, POINT> m_fingers; // that are down
    POINT m_pointer{};              // where the posted input has led it
    bool m_pen_down = false;
};
