"""One function for each element that may stand in <resources>: it turns the element into records.

Templates that only the platform reads are little-endian; records of the program's own types have
their high byte first, as in its libraries.
"""
import re
import struct

from resource_file import Record, pascal
from sources import Mistake

PROGRAM_FILE = "EN/Tavolin.rsr"


def short_text(node, text, limit=255):
    if len(text.encode()) > limit:
        raise Mistake(node, f"the text has more than {limit} bytes")
    return pascal(text)


def plain_text(node):
    """The element's text with its line breaks and indentation folded; "\\n" stands for a new line."""
    return re.sub(r"\s+", " ", node.text).strip().replace("\\n", "\r")


def rectangle(node, at="0 0", size=None):
    left, top = node.numbers("at", 2, at)
    width, height = node.numbers("size", 2, size)
    return struct.pack("<4h", top, left, top + height, left + width)


# Dialogs

ITEM_KINDS = {"user": 0, "button": 4, "checkbox": 5, "radio": 6, "control": 7, "text": 8, "edit": 16, "icon": 32,
              "picture": 64}
PASSIVE = 0x80
PASSIVE_ITEMS = ("text", "icon", "picture")
NUMBERED_ITEMS = ("control", "icon", "picture")


def item_data(item):
    if item.tag in NUMBERED_ITEMS:
        return struct.pack("<h", item.number("id"))
    return plain_text(item).encode()


def dialog_items(node, number):
    items, combos = b"", b""
    for position, item in enumerate(node.children, 1):
        if item.tag not in ITEM_KINDS:
            raise Mistake(item, f"a dialog has no <{item.tag}>")
        data = item_data(item)
        kind = ITEM_KINDS[item.tag] | (0 if item.flag("enabled", item.tag not in PASSIVE_ITEMS) else PASSIVE)
        items += rectangle(item) + struct.pack("<BBh", kind, 0, len(data)) + data + b"\0" * (len(data) % 2)
        if item.flag("combo"):
            combos += struct.pack("<4B", position, 0, 0, 1)
        item.finish()
    yield Record("DITL", number, "", struct.pack("<h", len(node.children)) + items)
    if combos:
        yield Record("QmwD", number, "", struct.pack("<hh", 0, len(combos) // 4) + combos)


def alert(node, _):
    number = node.number("id")
    yield Record("ALRT", number, "", rectangle(node) + struct.pack("<h", number))
    yield from dialog_items(node, number)


def dialog(node, _):
    number = node.number("id")
    frame = struct.pack("<4h", node.number("definition", 1), node.flag("visible"), node.flag("close"), number)
    yield Record("DLOG", number, "", rectangle(node, at="100 100") + frame + short_text(node, node.text_of("title", "")))
    yield from dialog_items(node, number)


def control(node, _):
    value = struct.pack("<5hi", node.number("value", 0), node.flag("visible", True), node.number("max", 1),
                        node.number("min", 0), node.number("definition", 0), 0)
    yield Record("CNTL", node.number("id"), "", rectangle(node) + value + short_text(node, node.text_of("title", "")))


# Menus

def menu_item(item):
    if item.tag == "line":
        return struct.pack("<BBBBh", 0, 0, 1, 0, 0) + pascal("-")
    if item.tag != "item":
        raise Mistake(item, f"a menu has no <{item.tag}>")
    key, mark = (item.text_of(name, "").encode("mac_roman", "replace") for name in ("key", "mark"))
    if len(key) > 1 or len(mark) > 1:
        raise Mistake(item, "a key or mark is one character")
    head = struct.pack("<BBBBh", key[0] if key else 0, mark[0] if mark else 0, not item.flag("enabled", True), 0,
                       item.number("submenu", 0))
    return head + short_text(item, plain_text(item))


def menu(node, _):
    items = b""
    for item in node.children:
        items += menu_item(item)
        item.finish()
    title = short_text(node, node.text_of("title", ""))
    yield Record("MENU", node.number("id"), "", struct.pack("<h", len(node.children)) + title + items)


# Pictures

def cursor(node, pictures):
    """Either 16 rows of 16 characters, "#" black, "o" white, "." see-through, or a picture in colour."""
    left, top = node.numbers("hot", 2, "0 0")
    if "image" in node.attributes:
        png = pictures.png(node, node.text_of("image"))
        yield Record("crsr", node.number("id"), "", struct.pack("<hh", top, left) + png)
        return
    rows = node.text.split()
    if len(rows) != 16 or any(re.fullmatch("[#o.]{16}", row) is None for row in rows):
        raise Mistake(node, 'a cursor has 16 rows of 16 characters "#", "o" or "."')
    image, mask = (b"".join(int("".join("01"[pixel in kind] for pixel in row), 2).to_bytes(2, "big") for row in rows)
                   for kind in ("#", "#o"))
    yield Record("CURS", node.number("id"), "", image + mask + struct.pack("<hh", top, left))


def picture(node, pictures):
    width, height, rows = pictures.pixels(node, node.text_of("image"))
    bitmap = struct.pack("<IiiHHIIiiII", 40, width, height, 1, 32, 0, 4 * width * height, 2835, 2835, 0, 0)
    frame = struct.pack(">H4h", (50 + 4 * width * height) & 0xFFFF, 0, 0, height, width)
    yield Record("PICT", node.number("id"), node.text_of("name", ""), frame + bitmap + b"".join(reversed(rows)))


def patterns(node, _):
    rows = [bytes(data(pattern)) for pattern in node.children]
    for pattern, row in zip(node.children, rows):
        if len(row) != 8:
            raise Mistake(pattern, "a pattern has 8 rows of two hexadecimal digits")
    yield Record("PAT#", node.number("id"), "", struct.pack("<h", len(rows)) + b"".join(rows))


# Texts and data

def string_list(node, _):
    texts = b"".join(short_text(text, plain_text(text)) for text in node.children)
    yield Record("STR#", node.number("id"), node.text_of("name", ""), struct.pack(">h", len(node.children)) + texts)


FIELDS = {"i8": "b", "u8": "B", "i16": "h", "u16": "H", "i32": "i", "u32": "I", "f32": "f", "f64": "d"}


def data(node):
    """Hexadecimal digits, and fields named by their kind of number."""
    digits = "".join(node.text.split())
    try:
        content = bytes.fromhex(digits)
    except ValueError:
        raise Mistake(node, "the bytes are not pairs of hexadecimal digits") from None
    if content and node.children:
        raise Mistake(node, "bytes and fields do not mix: put the bytes into <bytes>")
    for field in node.children:
        if field.tag == "bytes":
            content += data(field)
        elif field.tag == "text":
            room = field.number("room", 0, 0, 65535)
            text = field.text.encode("mac_roman", "replace")
            text = bytes([len(text)]) + text if field.flag("pascal") else text
            if room and len(text) > room:
                raise Mistake(field, f"the text needs more than {room} bytes")
            content += text.ljust(room, b"\0")
        elif field.tag in FIELDS:
            convert = float if field.tag[0] == "f" else lambda text: int(text, 0)
            try:
                content += b"".join(struct.pack(">" + FIELDS[field.tag], convert(text)) for text in field.text.split())
            except (ValueError, struct.error):
                raise Mistake(field, f"not every number is {field.tag}") from None
        else:
            raise Mistake(field, f"data has no <{field.tag}>")
        field.finish()
    return content


def raw(node, pictures):
    kind = node.text_of("type")
    if len(kind) != 4:
        raise Mistake(node, f'type="{kind}" should be four characters')
    name = node.text_of("file", "")
    content = pictures.find(node, name).read_bytes() if name else data(node)
    yield Record(kind, node.number("id"), node.text_of("name", ""), content)


BUILDERS = {"alert": alert, "control": control, "cursor": cursor, "data": raw, "dialog": dialog, "menu": menu,
            "patterns": patterns, "picture": picture, "string-list": string_list}


def build(node, pictures):
    if node.tag not in BUILDERS:
        raise Mistake(node, f"<{node.tag}> is no resource; known are " + ", ".join(BUILDERS))
    records = list(BUILDERS[node.tag](node, pictures))
    node.finish()
    return records
