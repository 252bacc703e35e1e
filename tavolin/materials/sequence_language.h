#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// A small language for sequences of symbols, such as the order in which a loom's threads run through its shafts:
//
//     1-8 -> 400     from 1 up to 8, again and again, 400 symbols
//     1234|          there and back: 1 2 3 4 3 2
//     [A 4 B 4]      four of A, four of B
//
// An alphabet numbers the symbols. Counting goes round within the places 1 to 8 of it, behind the first one.
class SequenceLanguage
{
public:
    static constexpr size_t longest = 1020;

    explicit SequenceLanguage(std::string alphabet);

    std::optional<std::string> Evaluate(const std::string& text) const; // nothing when it makes no sense
    uint8_t IndexOf(char symbol) const { return m_index[uint8_t(symbol)]; }

private:
    friend class SequenceParser;
    enum class Operator;

    std::optional<std::string> Apply(Operator operation, int primes, const std::string& left,
                                     const std::string& right) const;
    std::string Block(const std::string& symbols, const std::string& counts) const;
    std::string Template(const std::string& shifts, const std::string& symbols) const;
    std::string Permute(const std::string& symbols, const std::string& order) const;
    std::string Pick(const std::string& places, const std::string& symbols) const;
    std::string Zigzag(const std::string& left, const std::string& right, int first_direction, int primes) const;

    // From a symbol to the next one, which is the last; the start is left out. Every prime passes it once more.
    void Walk(std::string& out, char start, char end, int direction, int primes) const;

    const std::string m_alphabet;
    uint8_t m_index[256] = {};
};
