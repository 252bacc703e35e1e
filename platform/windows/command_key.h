#pragma once

#include "platform/toolbox/types.h"
#include "platform/windows/handles.h"

// What a key means to commands, where that is not what it types: shortcuts are Latin letters and signs, and a
// keyboard may type others. Messages of native windows and toolbox events carry it in bits that nothing else needs.
struct CommandKey {
    char character = 0; // 0: the one that is typed
    char digit = 0;     // that stands on the key; 0: none, or the key types a third sign now
};

constexpr uint64_t packed_key(CommandKey key)
{
    return uint64_t(uint8_t(key.character)) | uint64_t(uint8_t(key.digit)) << 8;
}

constexpr CommandKey unpacked_key(uint64_t bits)
{
    return {char(bits & 0xFF), char(bits >> 8 & 0xFF)};
}

constexpr int command_key_in_lparam = 8, command_key_in_event = 48; // first bits

constexpr CommandKey command_key_of(LPARAM of_key_message)
{
    return unpacked_key(uint64_t(of_key_message) >> command_key_in_lparam);
}

constexpr CommandKey command_key_of(const EventRecord& event)
{
    return unpacked_key(uint64_t(event.message) >> command_key_in_event);
}
