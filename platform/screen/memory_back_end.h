#pragma once

#include "platform/screen/back_end.h"

#include <condition_variable>
#include <functional>
#include <mutex>
#include <optional>

// A frame and a clipboard in memory.
class MemoryBackEnd : public ScreenBackEnd
{
public:
    // Input that is still to come. Each look for input brings one step, so that a program that follows the mouse
    // sees it move.
    struct Step {
        std::optional<ScreenInput> input;
        std::optional<PenSample> sample;
        std::optional<FingerChange> finger{};
    };

    MemoryBackEnd(int32_t width, int32_t height);

    void FetchInput() override;
    void Glance() override;
    void Wait(int milliseconds) override;
    void Pause(int milliseconds) override;
    void WakeUp() override;
    SIZE Size() override;
    Surface Frame() override;
    void Present(std::span<const RECT>) override {}
    std::vector<MonitorInfo> Monitors() override;
    void SetCursor(const NativeCursor* shape) override { cursor = shape; }
    void ExpectText(bool expected) override { expects_text = expected; }
    void SetSize(int32_t width, int32_t height) override;
    ClipboardContents ReadClipboard(bool, bool want_picture) override
    {
        m_clipboard_is_wanted = want_picture && m_clipboard.png_follows;
        return m_clipboard;
    }
    void OfferClipboard(ClipboardContents contents) override;
    uint32_t ClipboardChanges() override { return m_clipboard_changes; }
    bool ClipboardIsWanted() override { return m_clipboard_is_wanted; }

    std::deque<Step> script;
    int64_t time = 1000; // of the clock that a test holds
    bool holds_clock = false;
    int pace = 0;                    // milliseconds between the steps
    std::function<bool()> post_more; // when all steps are taken and the program waits
    const NativeCursor* cursor = nullptr;
    bool expects_text = false;

private:
    int32_t m_width, m_height;
    std::vector<uint32_t> m_pixels;
    int m_glances = 0;
    int64_t m_waited = 0; // since the last input
    ClipboardContents m_clipboard;
    uint32_t m_clipboard_changes = 0;
    bool m_clipboard_is_wanted = false;
    std::mutex m_mutex;
    std::condition_variable m_woken;
    bool m_wake = false;
};
