#!/usr/bin/env python3
"""Prints which sources of a target may be compiled as one, a line "GROUP SOURCE" each.

  group_sources.py SOURCE ...

Sources share a group when no name that one keeps to itself stands in another. One that isn't named compiles alone.
"""
import re
import sys

MOST = 16
TEXTS = re.compile(r'//[^\n]*|/\*.*?\*/|R"(\w*)\(.*?\)\1"|"(?:\\.|[^"\\\n])*"|\'(?:\\.|[^\'\\\n])*\'', re.S)
DIRECTIVES = re.compile(r"^[ \t]*#(?:\\\n|[^\n])*", re.M)
ARGUMENTS = re.compile(r"<[^<>;{}]*>")  # of templates
WORD = re.compile(r"[A-Za-z_]\w*")
# What begins so is private also outside of a namespace without a name.
PRIVATE = re.compile(r"\s*(static|const|constexpr|constinit|using|namespace|struct|class|enum|template)\b")


def private_names(code):
    while ARGUMENTS.search(code):
        code = ARGUMENTS.sub(" ", code)
    names = set()
    scopes = []  # of each open brace: "named" or "unnamed" for a namespace, or None
    for text, sign in re.findall(r"([^{};]*)([{};])", code):
        namespace = sign == "{" and re.search(r"\b(namespace|extern)\b[\s\w:]*$", text)
        is_announced = sign == ";" and re.fullmatch(r"\s*(class|struct)\s+\w+\s*", text)
        is_private = PRIVATE.match(text) or "unnamed" in scopes
        if all(scopes) and is_private and not namespace and not is_announced:
            # The last word before what makes it a function, a variable or a type; members have their class before it.
            head = re.split(r"[(=\[]|(?<!:):(?!:)|\bfinal\b", text)[0]
            names.update(re.findall(r"(?<!:)\b([A-Za-z_]\w*)\s*$", head))
        if sign == "{":
            scopes.append(namespace and ("unnamed" if namespace.group().strip() == "namespace" else "named"))
        elif sign == "}":
            scopes.pop()
    return names - {"operator"}


def main():
    groups = []
    for source in sys.argv[1:]:
        with open(source, encoding="utf-8") as file:
            code = TEXTS.sub(" ", file.read())
        # What these open or change would hold for the headers of those that follow, too.
        if re.search(r"^[ \t]*#[ \t]*define|\benum\s+\w*\s*\{", code, re.M):
            continue
        opened = set(re.findall(r"^using namespace ([\w:]+)", code, re.M))
        code = DIRECTIVES.sub("", code)
        names, words = private_names(code), set(WORD.findall(code))
        for number, group in enumerate(groups):
            if (group["count"] < MOST and opened == group["opened"] and names.isdisjoint(group["words"])
                    and words.isdisjoint(group["names"])):
                break
        else:
            number, group = len(groups), {"count": 0, "opened": opened, "names": set(), "words": set()}
            groups.append(group)
        group["count"] += 1
        group["names"] |= names
        group["words"] |= words
        print(number, source)


main()
