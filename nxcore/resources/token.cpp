#include "nxcore/resources/token.h"

#include "nxcore/memory/exception.h"
#include "nxcore/memory/result.h"
#include "nxcore/resources/stream.h"

void NxToken::PutToken(TNxiostream& stream, uint32_t code)
{
    for (int shift = 24; shift >= 0; shift -= 8) {
        const char character = char(code >> shift);
        if (character == ' ')
            return;
        stream << (character ? character : '\'');
    }
}

void NxToken::IndentToken(TNxiostream& stream)
{
    for (int32_t level = 0; stream.tokenIndent.enabled && level < stream.tokenIndent.depth; level++)
        stream << ' ';
}

void NxToken::FailReadFile()
{
    throw TNxException(kNxIoFailure);
}
