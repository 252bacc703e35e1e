#include "tavolin/effects/vintrel/vintrel_program.h"

#include <algorithm>
#include <string>

namespace
{

enum Message : int16_t {
    kTooManyValues = 4,
    kAssignmentLacksValue = 5,
    kOperatorLacksValue = 6,
    kCompoundLacksValue = 7,
    kTooLong = 8,
    kTooManyOperators = 9,
    kWrongCount = 10,
    kNothingToClose = 11,
    kNotOneValue = 12,
    kNoSecondPicture = 13,
    kUnassigned = 14,
    kHintAfterClose = 21,
    kHintAfterAdd = 22,
    kHintAfterMultiply = 23,
    kHintAfterDivide = 24,
    kHintAfterAssign = 25,
    kHintFirstOpen = 30,
    kHintFirstComma = 32,
    kNotClosed = 33,
    kChangesNothing = 34,
};

struct Function {
    VintrelType type;
    VintrelOperator operation;
    int16_t count;
    bool gives_value = true;
};
constexpr Function functions[] = {{VintrelType::Min, VintrelOperator::Min, 2},
                                  {VintrelType::Max, VintrelOperator::Max, 2},
                                  {VintrelType::Power, VintrelOperator::Power, 2},
                                  {VintrelType::Logarithm, VintrelOperator::Logarithm, 1},
                                  {VintrelType::Exponential, VintrelOperator::Exponential, 1},
                                  {VintrelType::Sine, VintrelOperator::Sine, 1},
                                  {VintrelType::Cosine, VintrelOperator::Cosine, 1},
                                  {VintrelType::Mix, VintrelOperator::Mix, 3},
                                  {VintrelType::Swap, VintrelOperator::Swap, 2, false},
                                  {VintrelType::SquareRoot, VintrelOperator::SquareRoot, 1},
                                  {VintrelType::Wave, VintrelOperator::Wave, 1},
                                  {VintrelType::CosineWave, VintrelOperator::CosineWave, 1},
                                  {VintrelType::Step, VintrelOperator::Step, 2},
                                  {VintrelType::ArcTangent, VintrelOperator::ArcTangent, 2},
                                  {VintrelType::Clamp, VintrelOperator::Clamp, 1},
                                  {VintrelType::Angle, VintrelOperator::Angle, 2},
                                  {VintrelType::Resample, VintrelOperator::Resample, 2},
                                  {VintrelType::Absolute, VintrelOperator::Absolute, 1},
                                  {VintrelType::Fraction, VintrelOperator::Fraction, 1}};

struct SpecialValue {
    VintrelType type;
    VintrelCode code;
};
constexpr SpecialValue special_values[] = {{VintrelType::Across, VintrelCode::Across},
                                           {VintrelType::Down, VintrelCode::Down},
                                           {VintrelType::RandomPixels, VintrelCode::RandomPixels},
                                           {VintrelType::RandomColumns, VintrelCode::RandomColumns},
                                           {VintrelType::RandomRows, VintrelCode::RandomRows},
                                           {VintrelType::Grain, VintrelCode::Grain},
                                           {VintrelType::Distance, VintrelCode::Distance},
                                           {VintrelType::Direction, VintrelCode::Direction}};

constexpr VintrelOperator arithmetic_operators[] = {
    VintrelOperator::Assign,           VintrelOperator::Add,           VintrelOperator::Subtract,
    VintrelOperator::Multiply,         VintrelOperator::Divide,        VintrelOperator::AssignSum,
    VintrelOperator::AssignDifference, VintrelOperator::AssignProduct, VintrelOperator::AssignQuotient};

constexpr VintrelCode channel_codes[] = {VintrelCode::Red,       VintrelCode::Green,   VintrelCode::Blue,
                                         VintrelCode::Clearness, VintrelCode::Cyan,    VintrelCode::Magenta,
                                         VintrelCode::Yellow,    VintrelCode::Hue,     VintrelCode::Saturation,
                                         VintrelCode::Lightness, VintrelCode::CyanInk, VintrelCode::MagentaInk,
                                         VintrelCode::YellowInk, VintrelCode::BlackInk};

bool is_compound(VintrelOperator operation)
{
    return operation >= VintrelOperator::AssignSum && operation <= VintrelOperator::AssignQuotient;
}

int precedence(VintrelOperator operation)
{
    if (operation == VintrelOperator::Assign || is_compound(operation))
        return 0;
    return operation == VintrelOperator::Add || operation == VintrelOperator::Subtract ? 1 : 2;
}

// Values wait on a level until their operator is done: the statement, parentheses within it, calls and their arguments.
class Compiler
{
public:
    VintrelCompilation Compile(std::span<const VintrelToken> tokens)
    {
        PushLevel(LevelKind::Statement);
        for (m_token = 0; m_token < tokens.size() && tokens[m_token].type != VintrelType::End && !m_gave_up; ++m_token)
            Take(tokens[m_token]);
        m_token = std::min(m_token, tokens.size() - 1);
        if (!m_gave_up)
            CloseLevel();
        if (!m_gave_up && !m_levels.empty())
            Report(kNotClosed);
        m_result.can_run = !m_gave_up && !m_lacks_value;
        return std::move(m_result);
    }

private:
    enum class LevelKind { Statement, Argument, Parenthesis, Call };
    struct Level {
        LevelKind kind;
        const Function* function = nullptr;
        std::vector<VintrelOperator> operators = {};
        std::vector<VintrelOperand> operands = {};
    };
    static constexpr size_t most_waiting = 10, most_levels = 32, most_instructions = 64;
    static constexpr int most_rows = 256;

    void Report(int16_t text) { m_result.messages.push_back({text, m_token}); }
    void GiveUp(int16_t text)
    {
        if (!m_gave_up)
            Report(text);
        m_gave_up = true;
    }

    void Take(const VintrelToken& token)
    {
        switch (token.type) {
        case VintrelType::Semicolon:
            CloseLevel();
            return PushLevel(LevelKind::Statement);
        case VintrelType::Comma:
            CloseLevel();
            if (m_levels.empty())
                return GiveUp(kNothingToClose);
            return PushLevel(LevelKind::Argument);
        case VintrelType::Open:
            return PushLevel(LevelKind::Parenthesis);
        case VintrelType::Close:
            CloseLevel();
            if (!m_levels.empty() && m_levels.back().kind == LevelKind::Call)
                CloseLevel();
            if (m_levels.empty())
                GiveUp(kNothingToClose);
            return;
        case VintrelType::Variable:
            return PushOperand(VariableNamed(token.name));
        case VintrelType::Number:
            return PushOperand({VintrelCode::Constant, 0, 0, token.value});
        default:
            return TakeByTable(token.type);
        }
    }

    void TakeByTable(VintrelType type)
    {
        if (type >= VintrelType::Assign && type <= VintrelType::AssignQuotient)
            return PushOperator(arithmetic_operators[size_t(type) - size_t(VintrelType::Assign)]);
        if (type >= VintrelType::FirstChannel && type < VintrelType::SecondChannel)
            return PushOperand(
                {channel_codes[size_t(type) - size_t(VintrelType::FirstChannel)], 0, VintrelOperand::of_first, 0});
        if (type >= VintrelType::SecondChannel && type < VintrelType::MainColour)
            return PushOperand(
                {channel_codes[size_t(type) - size_t(VintrelType::SecondChannel)], 0, VintrelOperand::of_second, 0});
        if (type >= VintrelType::MainColour && type < VintrelType::Across)
            return PushOperand({VintrelCode(int(type) - int(VintrelType::MainColour) + int(VintrelCode::MainColour))});
        if (const auto* const value = std::ranges::find(special_values, type, &SpecialValue::type);
            value != std::end(special_values))
            return PushOperand({value->code});
        if (const auto* const function = std::ranges::find(functions, type, &Function::type);
            function != std::end(functions))
            PushLevel(LevelKind::Call, function);
    }

    uint8_t NextRow()
    {
        if (m_next_row >= most_rows)
            GiveUp(kTooLong);
        return uint8_t(m_next_row++);
    }

    VintrelOperand VariableNamed(const std::string& name)
    {
        auto found = std::ranges::find(m_variables, name, &Variable::name);
        if (found == m_variables.end())
            found = m_variables.insert(found, {name, NextRow()});
        return {VintrelCode::Variable, found->row};
    }

    VintrelOperand NewTemporary() { return {VintrelCode::Variable, NextRow()}; }

    // Whatever an instruction fetches has a row of its own.
    VintrelOperand Fetched(VintrelOperand operand)
    {
        if (operand.code != VintrelCode::Variable)
            operand.row = NextRow();
        return operand;
    }

    void PushLevel(LevelKind kind, const Function* function = nullptr)
    {
        if (m_levels.size() >= most_levels)
            return GiveUp(kTooLong);
        m_levels.push_back({kind, function});
    }

    void PushOperand(const VintrelOperand& operand)
    {
        if (m_levels.empty())
            return GiveUp(kNothingToClose);
        if (m_levels.back().operands.size() >= most_waiting)
            return Report(kTooManyValues);
        m_levels.back().operands.push_back(operand);
    }

    void PushOperator(VintrelOperator operation)
    {
        if (m_levels.empty())
            return GiveUp(kNothingToClose);
        std::vector<VintrelOperator>& waiting = m_levels.back().operators;
        while (!waiting.empty() && precedence(waiting.back()) >= precedence(operation))
            Reduce();
        if (waiting.size() >= most_waiting)
            return Report(kTooManyOperators);
        waiting.push_back(operation);
    }

    void Write(VintrelOperator operation, std::span<const VintrelOperand> operands, const VintrelOperand& destination)
    {
        if (m_result.program.size() >= most_instructions)
            return GiveUp(kTooLong);
        VintrelInstruction& written = m_result.program.emplace_back();
        written.operation = operation;
        written.count = int16_t(operands.size());
        written.destination = destination;
        std::ranges::copy(operands, written.operands.begin());
    }

    // Does the newest operator that waits on the current level.
    void Reduce()
    {
        Level& level = m_levels.back();
        const VintrelOperator operation = level.operators.back();
        level.operators.pop_back();
        if (level.operands.size() < 2)
            return Report(operation == VintrelOperator::Assign ? kAssignmentLacksValue
                          : is_compound(operation)             ? kCompoundLacksValue
                                                               : kOperatorLacksValue);
        const VintrelOperand newest = level.operands.back(), below = level.operands[level.operands.size() - 2];
        level.operands.pop_back();
        if (operation == VintrelOperator::Assign) {
            const VintrelOperand value = Fetched(newest);
            return Write(operation, {&value, 1}, below);
        }
        const VintrelOperand first = Fetched(below), second = Fetched(newest);
        const VintrelOperand result = NewTemporary();
        if (!is_compound(operation)) {
            Write(operation, std::array{first, second}, result);
            level.operands.back() = result;
            return;
        }
        constexpr int to_arithmetic = int(VintrelOperator::AssignSum) - int(VintrelOperator::Add);
        Write(VintrelOperator(int(operation) - to_arithmetic), std::array{first, second}, result);
        Write(VintrelOperator::Assign, {&result, 1}, below);
    }

    void CloseLevel()
    {
        if (m_levels.empty())
            return GiveUp(kNothingToClose);
        while (!m_levels.back().operators.empty())
            Reduce();
        const Level closed = std::move(m_levels.back());
        m_levels.pop_back();
        if (closed.kind == LevelKind::Call)
            return Call(*closed.function, closed.operands);
        if (m_levels.empty())
            return;
        if (closed.operands.size() != 1)
            Report(kNotOneValue);
        if (!closed.operands.empty())
            PushOperand(closed.operands.front());
    }

    void Call(const Function& function, std::span<const VintrelOperand> arguments)
    {
        const auto count = size_t(function.count);
        if (arguments.size() != count)
            Report(kWrongCount);
        std::array<VintrelOperand, 4> used;
        const std::span<const VintrelOperand> last = arguments.last(std::min(count, arguments.size()));
        std::ranges::transform(last, used.begin(), [this](const VintrelOperand& operand) { return Fetched(operand); });
        const VintrelOperand result = function.gives_value ? NewTemporary() : VintrelOperand();
        Write(function.operation, {used.data(), count}, result);
        if (last.size() < count)
            m_lacks_value = true;
        if (function.gives_value)
            PushOperand(result);
    }

    struct Variable {
        std::string name;
        uint8_t row;
    };

    VintrelCompilation m_result;
    std::vector<Level> m_levels;
    std::vector<Variable> m_variables;
    int m_next_row = 0;
    size_t m_token = 0;
    bool m_gave_up = false, m_lacks_value = false;
};

// The hint for what stands before a parenthesis or a comma; 0: none.
int16_t hint_behind(VintrelType type)
{
    switch (type) {
    case VintrelType::Close:
        return kHintAfterClose;
    case VintrelType::Add:
        return kHintAfterAdd;
    case VintrelType::Multiply:
        return kHintAfterMultiply;
    case VintrelType::Divide:
        return kHintAfterDivide;
    case VintrelType::Assign:
    case VintrelType::AssignSum:
    case VintrelType::AssignDifference:
    case VintrelType::AssignProduct:
    case VintrelType::AssignQuotient: {
        const int assignment = type == VintrelType::Assign ? 0 : int(type) - int(VintrelType::AssignSum) + 1;
        return int16_t(kHintAfterAssign + assignment);
    }
    default:
        return 0;
    }
}

} // namespace

VintrelCompilation vintrel_compile(std::span<const VintrelToken> tokens)
{
    return tokens.empty() ? VintrelCompilation() : Compiler().Compile(tokens);
}

std::optional<VintrelMessage> vintrel_hint(std::span<const VintrelToken> tokens)
{
    for (size_t i = 0; i < tokens.size() && tokens[i].type != VintrelType::End; ++i) {
        const bool is_comma = tokens[i].type == VintrelType::Comma;
        if (!is_comma && tokens[i].type != VintrelType::Open)
            continue;
        if (i == 0)
            return VintrelMessage{is_comma ? kHintFirstComma : kHintFirstOpen, i, is_comma};
        if (const int16_t text = hint_behind(tokens[i - 1].type))
            return VintrelMessage{text, i, true};
    }
    return {};
}

VintrelUse vintrel_use(const VintrelProgram& program)
{
    VintrelUse use;
    const auto count = [&](const VintrelOperand& operand, bool is_written) {
        const bool is_first = operand.flags & VintrelOperand::of_first,
                   is_second = operand.flags & VintrelOperand::of_second;
        use.reads_first |= is_first;
        use.reads_second |= is_second;
        use.writes_first |= is_first && is_written;
        use.writes_second |= is_second && is_written;
        use.rows = std::max(use.rows, operand.row + 1);
    };
    for (const VintrelInstruction& instruction : program) {
        for (const VintrelOperand& operand : instruction.Operands()) {
            count(operand, instruction.operation == VintrelOperator::Swap);
            use.reads_inks |= operand.code >= VintrelCode::CyanInk && operand.code <= VintrelCode::BlackInk;
        }
        count(instruction.destination, instruction.operation == VintrelOperator::Assign);
    }
    return use;
}

int16_t vintrel_obstacle(const VintrelProgram& program, bool has_second)
{
    const VintrelUse use = vintrel_use(program);
    if (use.reads_second && !has_second)
        return kNoSecondPicture;
    std::array<bool, 256> assigned = {};
    for (const VintrelInstruction& instruction : program) {
        for (const VintrelOperand& operand : instruction.Operands())
            if (operand.code == VintrelCode::Variable && !assigned[operand.row])
                return kUnassigned;
        if (instruction.destination.code == VintrelCode::Variable)
            assigned[instruction.destination.row] = true;
    }
    return use.writes_first || use.writes_second ? 0 : kChangesNothing;
}
