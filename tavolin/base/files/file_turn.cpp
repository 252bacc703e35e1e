#include "tavolin/base/files/file_turn.h"

#include <cerrno>
#include <fcntl.h>

namespace
{

void lock_file(int file, short kind)
{
    struct flock lock = {};
    lock.l_type = kind;
    while (fcntl(file, F_OFD_SETLKW, &lock) != 0 && errno == EINTR) {
    }
}

} // namespace

FileTurn::FileTurn(int file, int& depth) : m_file(file), m_depth(depth)
{
    if (++m_depth == 1)
        lock_file(m_file, F_WRLCK);
}

FileTurn::~FileTurn()
{
    if (--m_depth == 0)
        lock_file(m_file, F_UNLCK);
}
