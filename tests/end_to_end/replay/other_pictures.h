#pragma once

#include <string>
#include <utility>
#include <vector>

class RandomSteps;
class Chance;
struct canvas;

// Pictures and files beside the picture that counts. Whoever plays the recording does not have them.
class OtherPictures
{
public:
    OtherPictures(Chance& chance, RandomSteps& steps) : m_chance(chance), m_steps(steps) {}

    void Open(const std::string& file); // two pictures, and a file to place
    void Step();                        // chooses, makes, closes, places
    void ComeBack();

private:
    void Close();
    void Place();

    Chance& m_chance;
    RandomSteps& m_steps;
    canvas* m_main = nullptr;
    std::string m_file;
};

// Whether playing leaves other pictures alone.
class UntouchedPictures
{
public:
    void Keep(); // all but the current one
    void Tell() const;

private:
    std::vector<std::pair<canvas*, std::string>> m_kept;
};
