#pragma once

// While it lives, loops that this thread shares out take only processors that nobody else uses. Where other programs
// are at work, a short loop would mostly wait for whichever of its threads has to stand back.
class SpareProcessors
{
public:
    SpareProcessors();
    ~SpareProcessors();
    SpareProcessors(const SpareProcessors&) = delete;
    SpareProcessors& operator=(const SpareProcessors&) = delete;

private:
    const int m_threads_before;
};
