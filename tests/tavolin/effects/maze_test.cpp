#include "tavolin/effects/esoterica/maze.h"

#include <gtest/gtest.h>

namespace
{

Maze built(int across, int down, const MazeOptions& options)
{
    Maze maze(across, down);
    EXPECT_TRUE(maze.Build(options, [](float) { return true; }));
    return maze;
}

std::string drawing_of(const Maze& maze)
{
    std::string text;
    for (int row = 0; row < maze.Rows(); ++row) {
        for (int column = 0; column < maze.Columns(); ++column)
            text += " #."[int(maze.At(row, column))];
        text += '\n';
    }
    return text;
}

int count(const std::string& text, char square)
{
    return int(std::ranges::count(text, square));
}

} // namespace

TEST(Maze, HasAnEntranceAndAnExit)
{
    Maze maze = built(2, 2, {});
    EXPECT_EQ(drawing_of(maze), "# #\n# #\n# #\n");
    maze.Solve();
    EXPECT_EQ(drawing_of(maze), "#.#\n#.#\n#.#\n");
}

TEST(Maze, ConnectsAllPlacesByOneWay)
{
    std::vector<MazeOptions> cases = {{}, {.seed = 77}, {.seed = 0}, {.seed = -5}, {.seed = 2147483647}};
    for (const auto& pattern : maze_patterns)
        cases.push_back({.seed = 3, .allowed = pattern});
    for (const MazeOptions& options : cases) {
        Maze maze = built(21, 14, options);
        const std::string empty = drawing_of(maze);
        // The walls are two trees, to both sides of the way through.
        EXPECT_EQ(count(empty, '#'), 21 * 14 + 21 * 14 - 2) << empty;
        EXPECT_EQ(empty, drawing_of(built(21, 14, options)));
        maze.Solve();
        const std::string solved = drawing_of(maze);
        EXPECT_EQ(solved[1], '.');
        EXPECT_EQ(solved[solved.size() - 3], '.');
        EXPECT_EQ(count(solved, '#'), count(empty, '#'));
    }
}
