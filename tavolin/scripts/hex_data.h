#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

class ScriptTextCursor;

// Bytes in the text of scripts: lines of digits behind the word "hex_data".

// As many lines as `size` bytes take. What is too much is an error.
bool script_read_hex_data(ScriptTextCursor& text, size_t size, std::vector<uint8_t>& bytes);

void script_print_hex_data(std::span<const uint8_t> bytes, size_t bytes_a_line = 64);
