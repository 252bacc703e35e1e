"""Resource files: records by type and number, all numbers of the file itself with the high byte first."""
import struct
from collections import namedtuple

from sources import Mistake

Record = namedtuple("Record", "type id name data")

HEADER_SIZE = 256
MAP_HEADER_SIZE = 28
LARGEST_DATA_OFFSET = 0xFFFFFF


class ResourceFile:
    def __init__(self):
        self.types = {}  # type -> {id: (record, node)}

    def add(self, record, node):
        known = self.types.setdefault(record.type, {})
        if record.id in known:
            other = known[record.id][1]
            raise Mistake(node, f"'{record.type}' {record.id} stands in {other.file}:{other.line} too")
        known[record.id] = record, node

    def pack(self):
        data, references, names, types = b"", b"", b"", b""
        references_at = 2 + 8 * len(self.types)
        for kind, known in self.types.items():
            types += struct.pack(">4sHH", kind.encode("mac_roman"), len(known) - 1, references_at + len(references))
            for record, node in known.values():
                if len(data) > LARGEST_DATA_OFFSET:
                    raise Mistake(node, "the resource file has no room for more than 16 MB")
                name_at = 0xFFFF
                if record.name:
                    name_at = len(names)
                    names += pascal(record.name)
                references += struct.pack(">hHII", record.id, name_at, len(data), 0)
                data += struct.pack(">I", len(record.data)) + record.data
        type_list = struct.pack(">h", len(self.types) - 1) + types + references
        map_size = MAP_HEADER_SIZE + len(type_list) + len(names)
        layout = struct.pack(">IIII", HEADER_SIZE, HEADER_SIZE + len(data), len(data), map_size)
        offsets = struct.pack(">8xHH", MAP_HEADER_SIZE, MAP_HEADER_SIZE + len(type_list))
        return layout.ljust(HEADER_SIZE, b"\0") + data + layout + offsets + type_list + names


def pascal(text):
    data = text.encode()
    return bytes([len(data)]) + data
