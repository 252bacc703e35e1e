"""Files that are copied beside the program, merged on the way or drawn from SVG."""
import hashlib
import pathlib
import struct
import subprocess
import zlib
from xml.parsers import expat

from sources import Mistake, Place, read_xml


class Pictures:
    """Pictures and other files that sources name, found in the folder of the source or among the generated ones."""

    def __init__(self, cache, subsystems):
        self.cache, self.subsystems = cache, subsystems

    def find(self, node, name):
        folder = pathlib.Path(node.file).parent.name
        for subsystem in self.subsystems:
            if subsystem.name == folder and (subsystem / name).is_file():
                return subsystem / name
        raise Mistake(node, f'there is no file "{name}" in {folder}/')

    def png(self, node, name):
        path = self.find(node, name)
        return self.draw(path, node) if path.suffix == ".svg" else path.read_bytes()

    def draw(self, svg, place):
        source = svg.read_bytes()
        drawn = self.cache / (hashlib.sha256(source).hexdigest()[:32] + ".png")
        if not drawn.exists():
            self.cache.mkdir(parents=True, exist_ok=True)
            result = subprocess.run(["rsvg-convert", "--output", drawn, svg], capture_output=True, text=True)
            if result.returncode != 0:
                drawn.unlink(missing_ok=True)
                raise Mistake(place, f"{svg.name} cannot be drawn: {result.stderr.strip()}")
        return drawn.read_bytes()

    def pixels(self, node, name):
        """Width, height and rows of bytes B G R T, T = 0 where the picture is opaque."""
        return read_png(self.png(node, name), node, name)


def read_png(png, node, name):
    header, packed, at = None, b"", 8
    while at < len(png):
        size, kind = struct.unpack_from(">I4s", png, at)
        body = png[at + 8:at + 8 + size]
        header = struct.unpack(">IIBBBBB", body) if kind == b"IHDR" else header
        packed += body if kind == b"IDAT" else b""
        at += 12 + size
    if header is None or header[2] != 8 or header[3] not in (2, 6) or header[6]:
        raise Mistake(node, f"{name} should be a PNG of 8 bits a channel in colour, not interlaced")
    width, height, channels = header[0], header[1], 4 if header[3] == 6 else 3
    data, stride, above, rows = zlib.decompress(packed), width * channels, bytes(width * channels), []
    for start in range(0, height * (stride + 1), stride + 1):
        above = unfilter(data[start], bytearray(data[start + 1:start + 1 + stride]), above, channels)
        rows.append(b"".join(bytes((above[x + 2], above[x + 1], above[x], 255 - above[x + 3] if channels == 4 else 0))
                             for x in range(0, stride, channels)))
    return width, height, rows


def unfilter(kind, row, above, step):
    for x in range(len(row)):
        left, up, corner = (row[x - step], above[x], above[x - step]) if x >= step else (0, above[x], 0)
        if kind == 1:
            row[x] = (row[x] + left) & 255
        elif kind == 2:
            row[x] = (row[x] + up) & 255
        elif kind == 3:
            row[x] = (row[x] + (left + up) // 2) & 255
        elif kind == 4:
            guess = left + up - corner
            row[x] = (row[x] + min((left, up, corner), key=lambda value: abs(guess - value))) & 255
    return row


def ascii_xml(path, mistakes):
    """The file with every other character as a reference, since some readers expect another encoding than UTF-8,
    and where the outermost element's content begins and ends."""
    try:
        text = path.read_text("utf-8").encode("ascii", "xmlcharrefreplace")
    except UnicodeDecodeError as error:
        mistakes.add(Place(path, path.read_bytes()[:error.start].count(b"\n") + 1), "this is not UTF-8")
        return None
    depth, inside = 0, [None, None]

    def start(tag, attributes):
        nonlocal depth
        depth += 1
        if depth == 1:
            inside[0] = parser.CurrentByteIndex, tag

    def end(tag):
        nonlocal depth
        depth -= 1
        if depth == 0:
            inside[1] = parser.CurrentByteIndex

    parser = expat.ParserCreate("UTF-8")
    parser.StartElementHandler, parser.EndElementHandler = start, end
    try:
        parser.Parse(text, True)
    except expat.ExpatError as error:
        mistakes.add(Place(path, error.lineno), expat.ErrorString(error.code))
        return None
    return text, inside


def check_strings(paths, mistakes):
    """Two texts under one key would hide each other."""
    known = {}
    for path in paths:
        category = ""
        root = read_xml(path, mistakes)
        for node in root.children if root else []:
            category = node.attributes.get("key", category) if node.tag == "category" else category
            for string in [node] + node.children:
                if string.tag != "string":
                    continue
                key = category, string.attributes.get("key"), string.attributes.get("os", "")
                if key in known:
                    other = known[key]
                    mistakes.add(string, f'"{key[1]}" of "{category}" stands in {other.file}:{other.line} too')
                known[key] = string


def merge_xml(paths, mistakes):
    """One file from several: the content of all their outermost elements, which must have the same name."""
    check_strings(paths, mistakes)
    parsed = [(path, found) for path in paths if (found := ascii_xml(path, mistakes))]
    if len(paths) == 1 or len(parsed) < len(paths):
        return parsed[0][1][0] if parsed else b""
    root = parsed[0][1][1][0][1]
    content = b""
    for path, (text, ((start, tag), end)) in parsed:
        if tag != root:
            mistakes.add(Place(path), f"the outermost element is <{tag}>, but <{root}> in {parsed[0][0]}")
        content += text[text.index(b">", start) + 1:end].strip() + b"\n"
    return b"<%s>\n%s</%s>\n" % (root.encode(), content, root.encode())


def collect(subsystems, mistakes, pictures):
    """What stands in the folders files/, by its path beside the program."""
    sources, outputs = {}, {}
    for subsystem in subsystems:
        for path in sorted((subsystem / "files").rglob("*")):
            if path.is_file():
                target = path.relative_to(subsystem / "files")
                target = target.with_suffix(".png") if path.suffix == ".svg" else target
                sources.setdefault(str(target), []).append(path)
    for target, paths in sources.items():
        if paths[0].suffix == ".xml":
            outputs[target] = merge_xml(paths, mistakes)
        elif len(paths) > 1:
            mistakes.add(Place(paths[1]), f"{paths[0]} gives the same file")
        elif paths[0].suffix == ".svg":
            with mistakes.collected(Place(paths[0])):
                outputs[target] = pictures.draw(paths[0], Place(paths[0]))
        else:
            outputs[target] = paths[0].read_bytes()
    return outputs


def replace_outputs(outputs, folder, list_path):
    """Writes what has changed and removes what an earlier run wrote and nobody asks for any more."""
    written = list_path.read_text().splitlines() if list_path.exists() else []
    for name in set(written) - set(outputs):
        (folder / name).unlink(missing_ok=True)
    for name, content in outputs.items():
        path = folder / name
        if not path.is_file() or path.read_bytes() != content:
            path.parent.mkdir(parents=True, exist_ok=True)
            path.write_bytes(content)
    list_path.parent.mkdir(parents=True, exist_ok=True)
    list_path.write_text("\n".join(sorted(outputs)) + "\n")
