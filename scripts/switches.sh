#!/usr/bin/env bash
# Print each environment variable that the library reads, where it does so, and the comment there.   switches.sh [WORD]
set -euo pipefail
cd "$(dirname "$0")/.."
exec python3 - "$@" <<'PYTHON'
import pathlib
import re
import signal
import sys

signal.signal(signal.SIGPIPE, signal.SIG_DFL)
word = sys.argv[1].lower() if len(sys.argv) > 1 else ""
folders = ("Halvorn", "Driver", "Platform", "Plugins")
sources = {
    str(path): path.read_text()
    for folder in folders
    for path in pathlib.Path(folder).rglob("*")
    if path.suffix in (".h", ".cpp")
}

# Small functions hand on a name that they get: their callers have it.
readers = r"\b(?:QORGetEnv|QORGetEnvValue|getenv)\("
handing = re.compile(rf"(\w+)\((?:[^()]*, )?const char\* (?:const )?(\w+)[^()]*\)[^;{{}}()]*{{[^{{}}]{{0,80}}?{readers}\2\b")


def comment_at(lines, number):
    """What stands beside a line, or above it; else the line itself."""
    if beside := re.search(r"  // (.*)", lines[number]):
        return beside[1]
    for first in range(number - 1, -1, -1):
        if lines[first].strip() in ("", "}", "};"):
            break
        # One comment may stand above a list of switches.
        if first < number - 3 and not re.search(r'\("\w+"\)|^ *//', lines[first]):
            break
        if lines[first].strip().startswith("//"):
            last = first
            while lines[first - 1].strip().startswith("//"):
                first -= 1
            return " ".join(line.strip(" /") for line in lines[first : last + 1])
    # What takes the text is named by the function or the variable around.
    is_taken = re.match(r" *const char\*", lines[number]) and lines[number - 1].endswith("{")
    around = lines[number - 1].strip() + " " if is_taken else ""
    return around + lines[number].strip()


switches = {}
for source, text in sources.items():
    names = {match[1] for match in handing.finditer(text)}
    call = re.compile(readers + r'"(\w+)"' + "".join(rf'|\b{name}[({{][^()";]*"(\w+)"' for name in names))
    lines = text.split("\n")
    for match in call.finditer(text):
        number = text.count("\n", 0, match.start())
        switches.setdefault(next(filter(None, match.groups())), {})[f"{source}:{number + 1}"] = comment_at(lines, number)

for name, places in sorted(switches.items(), key=lambda item: item[0].lower()):
    for place, comment in places.items():
        if word in f"{name} {place} {comment}".lower():
            print(f"{name}  {place}\n    {comment}")
PYTHON
