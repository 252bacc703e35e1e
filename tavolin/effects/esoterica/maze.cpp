#include "tavolin/effects/esoterica/maze.h"

#include <algorithm>
#include <bit>
#include <numeric>

const std::array<std::array<uint8_t, 8>, 3> maze_patterns = {{{0xFA, 0x8A, 0xBB, 0xA2, 0xBE, 0x88, 0xFF, 0x02},
                                                              {0xEB, 0x82, 0xEE, 0xA8, 0xBB, 0x88, 0xAA, 0x2A},
                                                              {0xEE, 0xAA, 0xEE, 0xAA, 0xEE, 0xAA, 0xEE, 0xAA}}};

namespace
{

class RandomNumbers
{
public:
    explicit RandomNumbers(int32_t seed) : m_state(((seed % modulus) + modulus) % modulus)
    {
        if (m_state == 0) // it would stay so
            m_state = 1;
    }

    uint32_t Next() // 31 bits
    {
        m_state = m_state * 16807 % modulus;
        return uint32_t(m_state - 1);
    }

private:
    static constexpr int64_t modulus = 2147483647;
    int64_t m_state;
};

// Which posts are connected.
class Connections
{
public:
    explicit Connections(int count) : m_parents(size_t(count)), m_groups(count)
    {
        std::iota(m_parents.begin(), m_parents.end(), 0);
    }

    int Groups() const { return m_groups; }

    bool Connect(int a, int b) // false: they are connected already
    {
        a = GroupOf(a);
        b = GroupOf(b);
        if (a == b)
            return false;
        m_parents[size_t(std::max(a, b))] = std::min(a, b);
        --m_groups;
        return true;
    }

private:
    int GroupOf(int post)
    {
        while (m_parents[size_t(post)] != post)
            post = m_parents[size_t(post)] = m_parents[size_t(m_parents[size_t(post)])];
        return post;
    }

    std::vector<int> m_parents;
    int m_groups;
};

} // namespace

Maze::Wall Maze::WallAt(int number) const
{
    if (number < HorizontalWalls()) {
        const int row = number / (m_across - 1), column = number % (m_across - 1);
        const int post = row * m_across + column;
        return {post, post + 1, 2 * row, 2 * column + 1};
    }
    number -= HorizontalWalls();
    const int row = number % (m_down - 1), column = number / (m_down - 1);
    const int post = row * m_across + column;
    return {post, post + m_across, 2 * row + 1, 2 * column};
}

// All around but for the entrance.
void Maze::BuildBorder(const std::function<void(int wall)>& build) const
{
    for (int column = 1; column < m_across - 1; ++column)
        build(column);
    for (int column = 0; column < m_across - 1; ++column)
        build((m_down - 1) * (m_across - 1) + column);
    for (int row = 0; row < m_down - 1; ++row) {
        build(HorizontalWalls() + row);
        build(HorizontalWalls() + (m_across - 1) * (m_down - 1) + row);
    }
}

bool Maze::Build(const MazeOptions& options, const std::function<bool(float done)>& go_on)
{
    m_squares.assign(size_t(Rows()) * size_t(Columns()), MazeSquare::Passage);
    for (int row = 0; row < Rows(); row += 2)
        for (int column = 0; column < Columns(); column += 2)
            m_squares[Place(row, column)] = MazeSquare::Wall;

    const int posts = m_across * m_down;
    Connections connections(posts);
    std::vector<bool> tried(size_t(Walls()), false);
    int left = Walls();
    const auto build = [&](int number, bool allowed) {
        tried[size_t(number)] = true;
        --left;
        const Wall wall = WallAt(number);
        if (allowed && connections.Connect(wall.first_post, wall.second_post))
            m_squares[Place(wall.row, wall.column)] = MazeSquare::Wall;
    };
    BuildBorder([&](int number) { build(number, true); });

    RandomNumbers random(options.seed);
    const int unused_bits = 31 - std::bit_width(unsigned(Walls()));
    for (uint32_t draws = 0; connections.Groups() > 1 && left > 0; ++draws) {
        constexpr uint32_t patience = 0x10000;
        if (draws % patience == 0 && !go_on(float(posts - connections.Groups()) / float(posts)))
            return false;
        const int number = int(random.Next() >> unused_bits);
        if (number >= Walls() || tried[size_t(number)])
            continue;
        const Wall wall = WallAt(number);
        build(number, options.allowed[size_t(wall.row & 7)] >> (7 - (wall.column & 7)) & 1);
    }
    m_squares[Place(Rows() - 1, Columns() - 2)] = MazeSquare::Passage; // the exit
    return true;
}

// Backwards from the exit, so that the way can be followed from the entrance.
void Maze::Solve()
{
    struct Step {
        int down, right;
    };
    constexpr Step steps[] = {{-1, 0}, {0, 1}, {1, 0}, {0, -1}};
    constexpr uint8_t unseen = 0xFF;
    const size_t entrance = Place(1, 1);
    std::vector<uint8_t> onwards(m_squares.size(), unseen); // the step that leads towards the exit
    std::vector<size_t> open = {Place(Rows() - 2, Columns() - 2)};
    onwards[open.front()] = 0;
    const auto distance = [this](const Step& step) { return ptrdiff_t(step.down) * Columns() + step.right; };
    while (!open.empty() && onwards[entrance] == unseen) {
        const size_t place = open.back();
        open.pop_back();
        for (uint8_t i = 0; i < std::size(steps); ++i) {
            const size_t between = size_t(ptrdiff_t(place) - distance(steps[i]));
            const size_t next = size_t(ptrdiff_t(place) - 2 * distance(steps[i]));
            // Only the entrance and the exit lead out, in the first and the last row.
            const bool leads_out = between < size_t(Columns()) || between >= Place(Rows() - 1, 0);
            if (leads_out || m_squares[between] != MazeSquare::Passage || onwards[next] != unseen)
                continue;
            onwards[next] = i;
            open.push_back(next);
        }
    }
    if (onwards[entrance] == unseen)
        return;
    m_squares[Place(0, 1)] = m_squares[Place(Rows() - 1, Columns() - 2)] = MazeSquare::Solution;
    size_t place = entrance;
    for (const size_t exit = Place(Rows() - 2, Columns() - 2); place != exit;) {
        const ptrdiff_t step = distance(steps[onwards[place]]);
        m_squares[place] = m_squares[size_t(ptrdiff_t(place) + step)] = MazeSquare::Solution;
        place = size_t(ptrdiff_t(place) + 2 * step);
    }
    m_squares[place] = MazeSquare::Solution;
}
