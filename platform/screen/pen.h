#pragma once

#include <cstdint>

// What a sample really measured; the other values are neutral (pressure 1, the rest 0).
enum PenValue : uint32_t {
    PEN_PRESSURE = 1,
    PEN_TILT = 2,
    PEN_TWIST = 4,
    PEN_WHEEL = 8,
};

enum class PenDevice : uint8_t { Mouse, Pen, Touch };

struct PenSample {
    uint32_t time = 0;    // milliseconds, by the screen's clock
    double x = 0, y = 0;  // screen pixels with fractions
    float pressure = 1;   // 0..1
    float tilt_x = 0;     // degrees from upright, positive to the right
    float tilt_y = 0;     // degrees from upright, positive towards the user
    float twist = 0;      // 0..1, one turn of the barrel
    float wheel = 0;      // 0..1, the finger wheel of an airbrush
    uint32_t buttons = 0; // bit 0 the tip or the left button, then the others
    uint32_t values = 0;  // PenValue bits
    uint32_t pen = 0;     // which one: the same number whenever it comes back; 0: unknown
    PenDevice device = PenDevice::Mouse;
    bool down = false; // the tip, or the left or right mouse button
    bool eraser = false;
    bool near = false; // within reach of the tablet
};

// Hands out the samples in the order of their times, each once: none is merged or dropped while the
// program paints. Fetches waiting input first. False when there is none.
bool next_pen_sample(PenSample* sample);
bool next_fetched_pen_sample(PenSample* sample); // leaves input that waits alone

// The state after the newest sample, whether it has been handed out or not.
PenSample latest_pen_sample();

// Forgets the samples that wait.
void flush_pen_samples();
