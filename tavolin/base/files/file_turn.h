#pragma once

// Programs on several displays may have one file open. What all of them count on, such as a list of free pages, is
// changed by one after the other; whoever has the turn reads it anew first. Turns of one holder may be nested.
class FileTurn
{
public:
    FileTurn(int file, int& depth);
    ~FileTurn();
    FileTurn(const FileTurn&) = delete;
    FileTurn& operator=(const FileTurn&) = delete;

    bool IsFirst() const { return m_depth == 1; }

private:
    const int m_file;
    int& m_depth;
};
