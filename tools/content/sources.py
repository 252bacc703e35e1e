"""XML sources that remember their lines, and the mistakes found in them."""
import contextlib
import os
import struct
import sys
import zlib
from xml.parsers import expat


class Mistake(Exception):
    def __init__(self, node, message):
        super().__init__(message)
        self.place = f"{node.file}:{node.line}"


class Mistakes:
    def __init__(self):
        self.lines = []

    def add(self, node, message):
        self.lines.append(f"{node.file}:{node.line}: {message}")

    @contextlib.contextmanager
    def collected(self, place):
        """What goes wrong inside belongs to the place, unless it names its own."""
        try:
            yield
        except Mistake as mistake:
            self.lines.append(f"{mistake.place}: {mistake}")
        except (struct.error, zlib.error, ValueError, IndexError, OSError) as error:
            self.add(place, f"this cannot be built: {error}")

    def report(self):
        for line in self.lines:
            print(line, file=sys.stderr)
        return bool(self.lines)


class Place:
    def __init__(self, file, line=1):
        self.file, self.line = os.path.relpath(file), line


class Node(Place):
    """An element. Attributes are taken out as they are read, so that what is left over is a mistake."""

    def __init__(self, file, line, tag, attributes):
        super().__init__(file, line)
        self.tag, self.attributes, self.unread = tag, attributes, set(attributes)
        self.children, self.text = [], ""

    def text_of(self, name, default=None):
        self.unread.discard(name)
        value = self.attributes.get(name, default)
        if value is None:
            raise Mistake(self, f'<{self.tag}> lacks the attribute "{name}"')
        return value

    def number(self, name, default=None, low=-32768, high=32767):
        text = str(self.text_of(name, default))
        try:
            value = int(text, 0)
        except ValueError:
            raise Mistake(self, f'{name}="{text}" is not a number') from None
        if not low <= value <= high:
            raise Mistake(self, f'{name}="{text}" is not between {low} and {high}')
        return value

    def numbers(self, name, count, default=None):
        text = self.text_of(name, default)
        try:
            values = [int(part) for part in text.split()]
        except ValueError:
            values = []
        if len(values) != count or any(not -32768 <= value <= 32767 for value in values):
            raise Mistake(self, f'{name}="{text}" should be {count} numbers between -32768 and 32767')
        return values

    def flag(self, name, default=False):
        value = self.text_of(name, "yes" if default else "no")
        if value not in ("yes", "no"):
            raise Mistake(self, f'{name}="{value}" should be "yes" or "no"')
        return value == "yes"

    def finish(self):
        if self.unread:
            raise Mistake(self, f'<{self.tag}> knows no attribute "{sorted(self.unread)[0]}"')


def read_xml(path, mistakes):
    """The outermost element, or None when the file is broken."""
    stack = [Node(path, 1, "", {})]

    def start(tag, attributes):
        node = Node(path, parser_line(), tag, attributes)
        stack[-1].children.append(node)
        stack.append(node)

    def text(data):
        stack[-1].text += data

    parser = expat.ParserCreate("UTF-8")
    parser_line = lambda: parser.CurrentLineNumber
    parser.buffer_text = True
    parser.StartElementHandler = start
    parser.EndElementHandler = lambda tag: stack.pop()
    parser.CharacterDataHandler = text
    try:
        parser.Parse(path.read_bytes(), True)
    except expat.ExpatError as error:
        mistakes.add(Place(path, error.lineno), expat.ErrorString(error.code))
        return None
    return stack[0].children[0]
