#pragma once

#include <cstdint>

class TNxiostream;

// Files in which four-character codes stand as words, indented by their depth.
namespace NxToken
{

// A blank ends the token; a zero byte is written as an apostrophe.
void PutToken(TNxiostream& stream, uint32_t code);

// One blank a level, when the stream's indentation is enabled.
void IndentToken(TNxiostream& stream);

[[noreturn]] void FailReadFile();

} // namespace NxToken
