"""Writes stand-ins for the functions that a library calls and nobody defines.

usage: stand_ins.py --answers FILE --output BASE LIBRARY
writes BASE.s (assembly) and BASE.txt (the readable list)
"""
import argparse
import os
import pathlib
import re
import subprocess


def symbols(library, *flags):
    lines = subprocess.run(["nm", "-D", *flags, library], capture_output=True, text=True, check=True).stdout
    return {line.split()[-1].split("@")[0] for line in lines.splitlines() if line.strip()}


def defined(library, kept):
    """What a library defines; the system's libraries are read once and kept."""
    copy = kept / pathlib.Path(library).name
    if not library.startswith(("/usr/", "/lib")):
        return symbols(library, "--defined-only")
    if not copy.exists():
        kept.mkdir(parents=True, exist_ok=True)
        write_whole(copy, "\n".join(symbols(library, "--defined-only")))
    return set(copy.read_text().split("\n"))


def write_whole(path, text):
    partial = path.with_name(f"{path.name}.{os.getpid()}")
    partial.write_text(text)
    partial.replace(path)


def dependencies(library):
    lines = subprocess.run(["ldd", library], capture_output=True, text=True, check=True).stdout
    return re.findall(r"=> (/\S+)|^\s+(/\S+) \(", lines, re.M)


def missing(library, kept):
    undefined = {line.split()[-1].split("@")[0]
                 for line in subprocess.run(["nm", "-D", "--undefined-only", library], capture_output=True,
                                            text=True, check=True).stdout.splitlines() if " U " in line}
    for pair in dependencies(library):
        path = pair[0] or pair[1]
        if "_unbuilt" not in path:
            undefined -= defined(path, kept)
    return sorted(undefined)


def demangled(names):
    text = subprocess.run(["c++filt"], input="\n".join(names), capture_output=True, text=True, check=True).stdout
    return dict(zip(names, text.splitlines()))


def read_answers(path):
    rows = (line.split(None, 1) for line in path.read_text().splitlines() if line and not line.startswith("#"))
    return {name: int(value) for value, name in rows}


def function(symbol, label, body):
    return f"\t.globl {symbol}\n\t.type {symbol}, @function\n{symbol}:\n{body}\n"


def data(symbol, words):
    return (f"\t.section .data.rel,\"aw\"\n\t.balign 16\n\t.globl {symbol}\n\t.type {symbol}, @object\n"
            f"\t.size {symbol}, {8 * len(words)}\n{symbol}:\n" + "".join(f"\t.quad {w}\n" for w in words) + "\t.text\n")


def stand_in(symbol, name, number, answers):
    text = f".Lname{number}"
    named = f"\t.section .rodata\n{text}: .string \"{name}\"\n\t.text\n"
    raising = f"\tleaq {text}(%rip), %rdi\n\tjmp throw_not_built@PLT"
    if name in answers:
        return function(symbol, number, f"\tmovl ${answers[name]}, %eax\n\tret")
    if re.search(r"D[012]Ev$", symbol):                       # a destructor must not throw
        return function(symbol, number, "\tret")
    if symbol.startswith("_ZTV"):
        slot = f".Lslot{number}"
        return named + f"{slot}:\n{raising}\n" + data(symbol, ["0", "0"] + [slot] * 200)
    if symbol.startswith("_ZTI"):
        return named + data(symbol, ["_ZTVN10__cxxabiv117__class_type_infoE+16", text])
    if symbol.startswith("_Z") and "(" in name:
        return named + function(symbol, number, raising)
    return data(symbol, ["0"] * 512)                          # a variable


def write_if_changed(path, text):
    if not path.exists() or path.read_text() != text:
        path.write_text(text)


def main():
    parser = argparse.ArgumentParser()
    parser.add_argument("--answers", type=pathlib.Path, required=True)
    parser.add_argument("--output", required=True)
    parser.add_argument("library")
    options = parser.parse_args()
    names = demangled(missing(options.library, pathlib.Path(options.output).parent / "system"))
    answers = read_answers(options.answers)
    pathlib.Path(options.output).parent.mkdir(parents=True, exist_ok=True)
    assembly = "\t.text\n" + "".join(stand_in(s, n, i, answers) for i, (s, n) in enumerate(names.items()))
    write_if_changed(pathlib.Path(options.output + ".s"), assembly + "\t.section .note.GNU-stack,\"\",@progbits\n")
    write_if_changed(pathlib.Path(options.output + ".txt"), "".join(f"{n}\n" for n in sorted(names.values())))


main()
