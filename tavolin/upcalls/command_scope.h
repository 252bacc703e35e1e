#pragma once

// Commands that stand between a tool and the document: the current tool may refuse them, finish its work or wait.
// Scopes nest; the tool goes on when the outermost ends.
class CommandScope
{
public:
    static constexpr int generic_command = 856;

    static bool Enter(int command); // false: refused, and nothing to leave
    static void EnterUnseen();      // for a document that the painter never sees: the tool has nothing to do with it
    static void Leave();

    // Something else comes between: a command, another document, another tool. A drag that goes on is given up, a
    // stroke stays as far as it got, and the painter's own tool comes back from below a temporary one.
    static void LetGo();

    // Before a control reads or changes layers: the tool finishes what it shows of them, which may put new layers in
    // their places. False: the painter goes on with it.
    static bool Settle();
};

// Such a scope for as long as this lives; false: the tool has refused.
class AgreedCommand
{
public:
    explicit AgreedCommand(int command = CommandScope::generic_command) : m_agreed(CommandScope::Enter(command)) {}
    ~AgreedCommand()
    {
        if (m_agreed)
            CommandScope::Leave();
    }
    AgreedCommand(const AgreedCommand&) = delete;
    explicit operator bool() const { return m_agreed; }

private:
    const bool m_agreed;
};
