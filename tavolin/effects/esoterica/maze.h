#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <vector>

// Mazes with one way between any two places. The same seed and size always give the same one.

struct MazeOptions {
    int32_t seed = 1;
    std::array<uint8_t, 8> allowed = all_allowed; // squares for walls: eight rows, the highest bit leftmost; repeated

    static constexpr std::array<uint8_t, 8> all_allowed = {0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF};
};
extern const std::array<std::array<uint8_t, 8>, 3> maze_patterns;

enum class MazeSquare : uint8_t { Passage, Wall, Solution };

class Maze
{
public:
    // Posts of walls stand at every other square, at least two each way. `go_on` learns how far it is, from 0 to 1;
    // false stops.
    Maze(int posts_across, int posts_down) : m_across(posts_across), m_down(posts_down) {}
    bool Build(const MazeOptions& options, const std::function<bool(float done)>& go_on);
    void Solve(); // marks the way from the entrance to the exit

    int Columns() const { return 2 * m_across - 1; }
    int Rows() const { return 2 * m_down - 1; }
    MazeSquare At(int row, int column) const { return m_squares[Place(row, column)]; }

private:
    struct Wall {
        int first_post, second_post;
        int row, column; // of its square
    };
    size_t Place(int row, int column) const { return size_t(row) * size_t(Columns()) + size_t(column); }
    int HorizontalWalls() const { return m_down * (m_across - 1); }
    int Walls() const { return HorizontalWalls() + m_across * (m_down - 1); }
    Wall WallAt(int number) const;
    void BuildBorder(const std::function<void(int wall)>& build) const;

    const int m_across, m_down;
    std::vector<MazeSquare> m_squares;
};
