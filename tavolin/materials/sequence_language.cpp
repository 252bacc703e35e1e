#include "tavolin/materials/sequence_language.h"
#include "bristlon/shared/fixed_math.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <span>
#include <string_view>

enum class SequenceLanguage::Operator {
    Block,
    Template,
    Repeat,
    Palindrome,
    Upto,
    Downto,
    Concat,
    Downup,
    Updown,
    Interleave,
    Permute,
    Extend,
    Pick,
    Reverse,
    Rotate
};

namespace
{

constexpr int first_place = 1, last_place = 8; // where counting goes round
constexpr uint8_t counted = 0x80;              // marks a byte that is a number and no digit

std::string cut(std::string value)
{
    value.resize(std::min(value.size(), SequenceLanguage::longest));
    return value;
}

// A whole text that is a number within limits.
std::optional<int> number_in(std::string_view text, int least, int most)
{
    const bool negative = !text.empty() && text.front() == '-';
    text.remove_prefix(negative);
    if (text.empty() || text.size() > 5 || !std::ranges::all_of(text, [](char c) { return c >= '0' && c <= '9'; }))
        return {};
    int number = 0;
    for (const char digit : text)
        number = number * 10 + (digit - '0');
    number = negative ? -number : number;
    return number >= least && number <= most ? std::optional(number) : std::nullopt;
}

std::string cycled(const std::string& symbols, size_t length)
{
    std::string result;
    for (size_t i = 0; i < length; ++i)
        result += symbols[i % symbols.size()];
    return result;
}

bool is_word_character(char character)
{
    return std::isalnum(uint8_t(character)) != 0;
}

} // namespace

// --- What the operators do

SequenceLanguage::SequenceLanguage(std::string alphabet) : m_alphabet(std::move(alphabet))
{
    for (size_t i = 0; i < m_alphabet.size() && i < 256; ++i) {
        m_index[uint8_t(m_alphabet[i])] = uint8_t(i);
        if (std::isupper(uint8_t(m_alphabet[i])))
            m_index[std::tolower(uint8_t(m_alphabet[i]))] = uint8_t(i);
    }
}

void SequenceLanguage::Walk(std::string& out, char start, char end, int direction, int primes) const
{
    int index = IndexOf(start);
    while (out.size() < longest) {
        if (direction > 0)
            index = index == last_place ? first_place : index + 1;
        else
            index = index == first_place ? last_place : index - 1;
        if (index < 0 || size_t(index) >= m_alphabet.size())
            return;
        if (index == IndexOf(end) && primes-- == 0) {
            out += end;
            return;
        }
        out += m_alphabet[size_t(index)];
    }
}

std::string SequenceLanguage::Block(const std::string& symbols, const std::string& counts) const
{
    std::string result;
    for (size_t i = 0; i < std::max(symbols.size(), counts.size()) && result.size() < longest; ++i) {
        const auto count = uint8_t(counts[i % counts.size()]);
        const int times = count & counted ? count & ~counted : count == '0' ? 10 : count - '0';
        result.append(size_t(times), symbols[i % symbols.size()]);
    }
    return result;
}

std::string SequenceLanguage::Template(const std::string& shifts, const std::string& symbols) const
{
    std::string result;
    for (const char shift : shifts) {
        for (const char symbol : symbols) {
            int index = IndexOf(symbol) + IndexOf(shift) - first_place;
            index = index > last_place ? index - last_place : index;
            if (index >= 0 && size_t(index) < m_alphabet.size() && result.size() < longest)
                result += m_alphabet[size_t(index)];
        }
    }
    return result;
}

std::string SequenceLanguage::Permute(const std::string& symbols, const std::string& order) const
{
    std::string result;
    const size_t length = symbols.size();
    for (size_t i = 0; i < length; ++i) {
        const size_t place = i % order.size();
        result += symbols[(i - place + IndexOf(order[place]) + length - first_place) % length];
    }
    return result;
}

std::string SequenceLanguage::Pick(const std::string& places, const std::string& symbols) const
{
    std::string result;
    for (const char place : places)
        result += symbols[size_t(std::max(IndexOf(place) - first_place, 0)) % symbols.size()];
    return result;
}

std::string SequenceLanguage::Zigzag(const std::string& left, const std::string& right, int first_direction,
                                     int primes) const
{
    std::string result(1, left.front());
    const size_t steps = std::max(left.size(), right.size());
    for (size_t i = 0; i < steps; ++i) {
        const char turn = right[i % right.size()];
        Walk(result, left[i % left.size()], turn, first_direction, primes);
        if (i + 1 < steps)
            Walk(result, turn, left[(i + 1) % left.size()], -first_direction, primes);
    }
    return result;
}

std::optional<std::string> SequenceLanguage::Apply(Operator operation, int primes, const std::string& left,
                                                   const std::string& right) const
{
    constexpr int up = 1, down = -1, longest_extension = 1023;
    const auto length = int(left.size());
    switch (operation) {
    case Operator::Block:
        if (!std::ranges::all_of(right, [](char count) { return (count & counted) || std::isdigit(uint8_t(count)); }))
            return {};
        return Block(left, right);
    case Operator::Template:
        return Template(left, right);
    case Operator::Repeat: {
        const std::optional<int> times = number_in(right, 1, int(longest) - 1);
        return times ? std::optional(cycled(left, std::min(size_t(length * *times), longest))) : std::nullopt;
    }
    case Operator::Extend: {
        const std::optional<int> symbols = number_in(right, 1, longest_extension);
        return symbols ? std::optional(cycled(left, size_t(*symbols))) : std::nullopt;
    }
    case Operator::Palindrome:
        return length < 3 ? left : left + std::string(left.rbegin() + 1, left.rend() - 1);
    case Operator::Upto:
    case Operator::Downto: {
        std::string result = left;
        Walk(result, left.back(), right.front(), operation == Operator::Upto ? up : down, primes);
        return result + right.substr(1);
    }
    case Operator::Concat:
        return left + right;
    case Operator::Downup:
        return Zigzag(left, right, down, primes);
    case Operator::Updown:
        return Zigzag(left, right, up, primes);
    case Operator::Interleave: {
        std::string result;
        for (size_t i = 0; i < std::max(left.size(), right.size()); ++i)
            result += {left[i % left.size()], right[i % right.size()]};
        return result;
    }
    case Operator::Permute:
        return Permute(left, right);
    case Operator::Pick:
        return Pick(left, right);
    case Operator::Reverse:
        return std::string(left.rbegin(), left.rend());
    case Operator::Rotate: {
        const std::optional<int> steps = number_in(right, -32767, 32767);
        if (!steps)
            return {};
        std::string result = left;
        std::ranges::rotate(result, result.end() - wrapped(*steps, length));
        return result;
    }
    }
    return {};
}

// --- Reading a text

// Works a text off from left to right; stronger operators wait for their right side on a stack.
class SequenceParser
{
public:
    using Operator = SequenceLanguage::Operator;

    SequenceParser(const SequenceLanguage& language, std::string_view text) : m_language(language), m_text(text) {}

    std::optional<std::string> Run()
    {
        m_frames.emplace_back();
        while (SkipBlanks(), m_at < m_text.size())
            if (!ReadToken())
                return {};
        if (m_frames.size() != 1 || !Reduce(0) || m_frames.back().values.size() != 1)
            return {};
        return m_frames.back().values.front();
    }

private:
    struct Waiting {
        Operator operation;
        int primes;
    };
    struct Frame {
        std::vector<std::string> values;
        std::vector<Waiting> operators;
    };
    struct Keyword {
        std::string_view word;
        Operator operation;
    };

    static bool StandsBehind(Operator operation)
    {
        return operation == Operator::Palindrome || operation == Operator::Reverse;
    }
    static int Strength(Operator operation)
    {
        switch (operation) {
        case Operator::Palindrome:
            return 4;
        case Operator::Downup:
        case Operator::Updown:
            return 12;
        case Operator::Upto:
        case Operator::Downto:
        case Operator::Concat:
            return 16;
        default:
            return 8;
        }
    }

    char Look(size_t ahead = 0) const { return m_at + ahead < m_text.size() ? m_text[m_at + ahead] : '\0'; }
    void SkipBlanks()
    {
        while (Look() == ' ')
            ++m_at;
    }
    int SkipPrimes()
    {
        int primes = 0;
        for (; Look() == '\''; ++m_at)
            ++primes;
        return primes;
    }

    // Everything that waits and is at least as strong.
    bool Reduce(int strength)
    {
        Frame& frame = m_frames.back();
        while (!frame.operators.empty()) {
            const auto [operation, primes] = frame.operators.back();
            if (!StandsBehind(operation) && Strength(operation) < strength)
                break;
            frame.operators.pop_back();
            std::string right;
            if (!StandsBehind(operation) && !Take(right))
                return false;
            std::string left;
            if (!Take(left))
                return false;
            const std::optional<std::string> value = m_language.Apply(operation, primes, left, right);
            if (!value || value->empty())
                return false;
            frame.values.push_back(cut(*value));
        }
        return true;
    }

    bool Take(std::string& value)
    {
        std::vector<std::string>& values = m_frames.back().values;
        if (values.empty())
            return false;
        value = std::move(values.back());
        values.pop_back();
        return true;
    }

    bool Add(Operator operation, int primes = 0)
    {
        if (!Reduce(Strength(operation)) || m_frames.back().values.empty())
            return false;
        m_frames.back().operators.push_back({operation, primes});
        return true;
    }

    bool Open()
    {
        constexpr size_t deepest = 250;
        m_frames.emplace_back();
        return m_frames.size() <= deepest;
    }

    bool Close()
    {
        if (m_frames.size() < 2 || !Reduce(0) || m_frames.back().values.size() != 1)
            return false;
        std::string value = std::move(m_frames.back().values.front());
        m_frames.pop_back();
        m_frames.back().values.push_back(std::move(value));
        return true;
    }

    bool ReadToken()
    {
        const char character = Look();
        if (is_word_character(character) || character == '{')
            return ReadWord();
        ++m_at;
        switch (character) {
        case '(':
            return Open();
        case ')':
            return Close();
        case '#':
            return Add(Operator::Rotate);
        case '*':
            return Add(Operator::Repeat);
        case ',':
            return Add(Operator::Concat);
        case ':':
            return Add(Operator::Template);
        case '|':
            return Add(Operator::Palindrome);
        case '~':
            return Add(Operator::Interleave);
        case '`':
            return Add(Operator::Reverse);
        case '-':
            return ReadDash();
        case '<':
        case '>':
            return ReadArrow(character);
        case '[':
            return ReadBlock();
        default:
            return false;
        }
    }

    // Up or down, as the characters beside it lie; in front of ">" it extends.
    bool ReadDash()
    {
        if (Look() == '>') {
            ++m_at;
            return Add(Operator::Extend);
        }
        const char before = m_at >= 2 ? m_text[m_at - 2] : '\0';
        const int primes = SkipPrimes();
        const char after = Look();
        return after != before && Add(after > before ? Operator::Upto : Operator::Downto, primes);
    }

    bool ReadArrow(char first)
    {
        const bool both = Look() == (first == '<' ? '>' : '<');
        m_at += both;
        const int primes = SkipPrimes();
        if (both)
            return Add(first == '<' ? Operator::Updown : Operator::Downup, primes);
        return Add(first == '<' ? Operator::Upto : Operator::Downto, primes);
    }

    bool ReadWord()
    {
        std::string word;
        for (; is_word_character(Look()) || Look() == '{'; ++m_at) {
            if (Look() != '{') {
                word += char(std::tolower(uint8_t(Look())));
                continue;
            }
            int number = 0;
            while (std::isdigit(uint8_t(Look(1))) && number <= 0xFFFF)
                number = number * 10 + (m_text[++m_at] - '0');
            word += char((number & 0x7F) | counted);
            m_at += Look(1) == '}';
        }
        constexpr Keyword keywords[] = {{"block", Operator::Block},
                                        {"template", Operator::Template},
                                        {"temp", Operator::Template},
                                        {"repeat", Operator::Repeat},
                                        {"rep", Operator::Repeat},
                                        {"palindrome", Operator::Palindrome},
                                        {"pal", Operator::Palindrome},
                                        {"upto", Operator::Upto},
                                        {"downto", Operator::Downto},
                                        {"concat", Operator::Concat},
                                        {"downup", Operator::Downup},
                                        {"updown", Operator::Updown},
                                        {"interleave", Operator::Interleave},
                                        {"int", Operator::Interleave},
                                        {"permute", Operator::Permute},
                                        {"perm", Operator::Permute},
                                        {"extend", Operator::Extend},
                                        {"ext", Operator::Extend},
                                        {"pbox", Operator::Pick},
                                        {"reverse", Operator::Reverse},
                                        {"rev", Operator::Reverse},
                                        {"rotate", Operator::Rotate},
                                        {"rot", Operator::Rotate}};
        const auto* const keyword = std::ranges::find(keywords, word, &Keyword::word);
        if (keyword != std::end(keywords))
            return Add(keyword->operation, SkipPrimes());
        m_frames.back().values.push_back(cut(word));
        return true;
    }

    // Symbols and how often each stands: "[AB 4 C 2]"; with "|]" both go there and back. "[]" alone is the operator.
    bool ReadBlock()
    {
        if (Look() == ']') {
            ++m_at;
            return Add(Operator::Block);
        }
        constexpr int most = 127;
        std::string symbols, counts;
        const auto skip = [this] {
            while (Look() == ' ' || Look() == ',')
                ++m_at;
        };
        for (skip(); is_word_character(Look()); skip()) {
            const size_t before = symbols.size();
            for (; is_word_character(Look()); ++m_at)
                symbols += char(std::tolower(uint8_t(Look())));
            skip();
            int number = 0;
            const size_t digits = m_at;
            for (; std::isdigit(uint8_t(Look())) && number <= most; ++m_at)
                number = number * 10 + (Look() - '0');
            if (m_at == digits || number > most)
                return false;
            counts.append(symbols.size() - before, char(number | counted));
        }
        const bool both_ways = Look() == '|';
        m_at += both_ways;
        if (Look() != ']' || symbols.empty())
            return false;
        ++m_at;
        const auto part = [&](const std::string& value) {
            return both_ways ? *m_language.Apply(Operator::Palindrome, 0, value, {}) : value;
        };
        m_frames.back().values.push_back(cut(m_language.Block(part(symbols), part(counts))));
        return !m_frames.back().values.back().empty();
    }

    const SequenceLanguage& m_language;
    const std::string_view m_text;
    size_t m_at = 0;
    std::vector<Frame> m_frames;
};

std::optional<std::string> SequenceLanguage::Evaluate(const std::string& text) const
{
    return SequenceParser(*this, text).Run();
}
