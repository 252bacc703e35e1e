#include "platform/screen/fingers.h"

#include "platform/drawing/theme.h"
#include "platform/screen/back_end.h"
#include "platform/screen/clock.h"
#include "platform/windows/input.h"

#include <algorithm>
#include <cmath>
#include <numbers>

using Kind = ScreenInput::Kind;

namespace
{
constexpr double turn_of_circle = 2 * std::numbers::pi;
constexpr int patience = 100;            // milliseconds in which a second finger may follow
constexpr int patience_with_pens = 1000; // and in which a pen may, to which the hand belongs

// How far fingers go before it means something; pixels at the usual scale.
constexpr int least_way = 12, least_pan = 6, least_zoom = 14;
constexpr double least_turn = 0.07; // radians

ScreenInput input_at(const PenSample& sample, Kind kind)
{
    ScreenInput input;
    input.kind = kind;
    input.time = sample.time;
    input.place = {int32_t(std::floor(sample.x)), int32_t(std::floor(sample.y))};
    if (kind != Kind::MouseMove)
        input.key = VK_LBUTTON;
    return input;
}

void move_mouse(const PenSample& sample)
{
    post_pen_sample(sample);
    post_screen_input(input_at(sample, Kind::MouseMove));
}

double way(const PenSample& from, const PenSample& to)
{
    return std::hypot(to.x - from.x, to.y - from.y);
}

// By the shorter way round.
double turned(double from, double to)
{
    return std::remainder(to - from, turn_of_circle);
}
} // namespace

bool (*place_takes_fingers)(POINT place) = nullptr;

bool Fingers::TakeAlone(const FingerChange& change)
{
    ScreenInput input = input_at(change.sample, Kind::Touch);
    auto known = std::ranges::find(m_alone, change.finger, &Finger::number);
    if (known == m_alone.end()) {
        const bool begins = change.phase == FingerChange::Phase::Down && m_fingers.empty();
        if (!begins || !place_takes_fingers || !place_takes_fingers(input.place))
            return false;
        known = m_alone.insert(m_alone.end(), {change.finger, {}});
    }
    known->place = change.sample;
    input.key = change.finger;
    input.amount = int(change.phase);
    if (change.phase == FingerChange::Phase::Up)
        m_alone.erase(known);
    post_screen_input(std::move(input));
    return true;
}

void Fingers::Take(const FingerChange& change)
{
    if (TakeAlone(change))
        return;
    using Phase = FingerChange::Phase;
    const PenSample& sample = change.sample;
    auto finger = std::ranges::find(m_fingers, change.finger, &Finger::number);
    if (change.phase == Phase::Down && finger == m_fingers.end())
        finger = m_fingers.insert(m_fingers.end(), {change.finger, {}});
    if (finger == m_fingers.end())
        return;
    finger->place = sample;
    const bool first = finger == m_fingers.begin();
    const bool leads = first || (m_meaning == Meaning::Gesture && finger == m_fingers.begin() + 1);

    if (change.phase == Phase::Down) {
        if (m_meaning == Meaning::Nothing && screen_keys()[VK_LBUTTON] & 0x80) {
            m_meaning = Meaning::Over; // one hand paints at a time: the mouse's
        } else if (m_meaning == Meaning::Nothing) {
            m_meaning = Meaning::Undecided;
            m_held = {sample};
        } else if (m_meaning == Meaning::Undecided)
            BeginGesture();
        return;
    }
    if (m_meaning == Meaning::Undecided && first) {
        m_held.push_back(sample);
        if (change.phase == Phase::Up || way(m_held.front(), sample) > theme::scaled(least_way))
            ActAsMouse();
    } else if (m_meaning == Meaning::Mouse && first)
        move_mouse(sample);
    else if (m_meaning == Meaning::Gesture && leads && change.phase == Phase::Move)
        FollowGesture();

    if (change.phase != Phase::Up)
        return;
    if (m_meaning == Meaning::Mouse && first)
        post_screen_input(input_at(sample, Kind::ButtonUp));
    if (leads)
        m_meaning = Meaning::Over; // the fingers that stay have no part in anything new
    m_fingers.erase(finger);
    if (m_fingers.empty())
        m_meaning = Meaning::Nothing;
}

void Fingers::MakeWayForPen(uint32_t time)
{
    m_has_pens = true;
    if (m_meaning == Meaning::Undecided) { // its press never counts
        m_meaning = Meaning::Over;
        m_held.clear();
    }
    std::vector<Finger> palm = m_alone;
    palm.insert(palm.end(), m_fingers.begin(), m_fingers.end());
    for (auto& [number, place] : palm) {
        place.time = time;
        place.buttons = 0;
        place.down = false;
        Take({FingerChange::Phase::Up, number, place});
    }
}

std::optional<int> Fingers::PressCountsIn() const
{
    if (m_meaning != Meaning::Undecided)
        return {};
    const auto waited = int32_t(uint32_t(clock_milliseconds()) - m_held.front().time);
    const int wait = m_has_pens ? patience_with_pens : patience;
    return std::clamp(wait - waited, 0, wait);
}

void Fingers::LetPressCount()
{
    if (PressCountsIn() == 0)
        ActAsMouse();
}

void Fingers::ActAsMouse()
{
    m_meaning = Meaning::Mouse;
    for (size_t i = 0; i < m_held.size(); ++i) {
        move_mouse(m_held[i]);
        if (i == 0)
            post_screen_input(input_at(m_held[i], Kind::ButtonDown));
    }
    m_held.clear();
}

Fingers::Pair Fingers::MeasurePair() const
{
    const PenSample &a = m_fingers[0].place, &b = m_fingers[1].place;
    return {(a.x + b.x) / 2, (a.y + b.y) / 2, std::hypot(b.x - a.x, b.y - a.y), std::atan2(a.y - b.y, b.x - a.x)};
}

void Fingers::BeginGesture()
{
    m_meaning = Meaning::Gesture;
    m_held.clear();
    m_zoom = m_pan = m_turn = {false, MeasurePair()};
}

void Fingers::FollowGesture()
{
    const Pair now = MeasurePair();
    const auto follow = [&now](Motion& motion, GestureKind kind, double by, double least, auto value) {
        const bool begins = !motion.running && std::abs(by) >= least;
        if (begins)
            motion = {true, now};
        if (!motion.running)
            return;
        ScreenInput input;
        input.kind = Kind::Gesture;
        input.time = uint32_t(clock_milliseconds());
        input.place = {int32_t(std::lround(now.x)), int32_t(std::lround(now.y))};
        input.key = int(kind);
        input.begins = begins;
        input.amount = int(std::lround(value()));
        post_screen_input(std::move(input));
    };
    follow(m_pan, GestureKind::Pan, std::hypot(now.x - m_pan.start.x, now.y - m_pan.start.y), theme::scaled(least_pan),
           [] { return 0.0; });
    follow(m_turn, GestureKind::Turn, turned(m_turn.start.angle, now.angle), least_turn,
           [&] { return turned(m_turn.start.angle, now.angle) * 0x10000; });
    // The first one tells how far apart they came down: what they hold follows them all the way. Last, since a turn
    // moves it.
    follow(m_zoom, GestureKind::Zoom, now.distance - m_zoom.start.distance, theme::scaled(least_zoom),
           [distance = m_zoom.running ? now.distance : m_zoom.start.distance] { return distance; });
}
