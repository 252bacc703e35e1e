"""Builds the program's resource files and folders from the readable sources in content/.

usage: compile.py --output FOLDER --cache FOLDER SOURCE...

Every SOURCE holds one folder for each subsystem; content/README.md says what may stand in them.
A mistake is reported with its file and line, and nothing is written.
"""
import argparse
import pathlib
import sys

import files
import records
from resource_file import ResourceFile
from sources import Mistakes, Place, read_xml


def compile_resources(subsystem, mistakes, pictures, resource_files):
    for path in sorted(subsystem.glob("*.xml")):
        root = read_xml(path, mistakes)
        if root is None:
            continue
        if root.tag != "resources":
            mistakes.add(root, f'the outermost element is <{root.tag}>, not <resources>')
            continue
        with mistakes.collected(root):
            name = root.text_of("file", records.PROGRAM_FILE)
            target = resource_files.setdefault(name, ResourceFile())
            for node in root.children:
                with mistakes.collected(node):
                    for record in records.build(node, pictures):
                        target.add(record, node)


def main():
    parser = argparse.ArgumentParser()
    parser.add_argument("--output", type=pathlib.Path, required=True)
    parser.add_argument("--cache", type=pathlib.Path, required=True)
    parser.add_argument("sources", type=pathlib.Path, nargs="+")
    options = parser.parse_args()

    mistakes = Mistakes()
    subsystems = [folder for source in options.sources if source.is_dir()
                  for folder in sorted(source.iterdir()) if folder.is_dir()]
    pictures = files.Pictures(options.cache, subsystems)
    resource_files = {}
    for subsystem in subsystems:
        compile_resources(subsystem, mistakes, pictures, resource_files)
    outputs = files.collect(subsystems, mistakes, pictures)
    for name, resource_file in resource_files.items():
        with mistakes.collected(Place(name)):
            outputs[name] = resource_file.pack()
    if mistakes.report():
        return 1
    files.replace_outputs(outputs, options.output, options.cache / "written.txt")
    return 0


if __name__ == "__main__":
    sys.exit(main())
