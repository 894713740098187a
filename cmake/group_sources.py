#!/usr/bin/env python3
"""Prints which sources of a target may be compiled as one, a line "GROUP SOURCE" each.

  group_sources.py SOURCE ...

Sources share a group when no name that one keeps to itself (in a namespace without a name, as a static function or an
alias) stands in another. One that fits nowhere isn't named, and compiles alone.
"""
import re
import sys

MOST = 16
TOKEN = re.compile(r'//[^\n]*|/\*.*?\*/|R"(\w*)\(.*?\)\1"|"(?:\\.|[^"\\\n])*"|\'(?:\\.|[^\'\\\n])*\'', re.S)
DIRECTIVE = re.compile(r"^[ \t]*#(?:\\\n|[^\n])*", re.M)
WORD = re.compile(r"[A-Za-z_]\w*")
TYPE = re.compile(r"(?:^|[\s>])(?:enum\s+class|enum\s+struct|struct|class|union|enum)\s+(?:alignas\s*\([^)]*\)\s*)?(\w+)\s*(?:final\s*)?(?:[:{;]|$)")


def declared(statement):
    """The names that one declaration at the top of a private scope may bring in."""
    statement = statement.strip()
    body = re.sub(r"^template\s*<", "<", statement)
    while True:  # arguments of templates hold parentheses and commas of their own
        less = re.sub(r"<[^<>]*>", " ", body)
        if less == body:
            break
        body = less
    names = set(TYPE.findall(body))
    if re.match(r"\s*enum\b(?!\s+(class|struct))", body):
        names |= set(WORD.findall(body.partition("{")[2]))
    if not names or "(" in body or "=" in body:
        head = re.split(r"[(={;\[]", body, maxsplit=1)[0]
        names |= set(WORD.findall(head)[-1:])
        # "int a = 1, b = 2;"
        if "(" not in body:
            names |= set(re.findall(r",\s*[*&]?\s*(\w+)\s*(?=[=,;{\[]|$)", body))
    return names


def private_names(text):
    """Names that a source declares for itself only."""
    names = set()
    scopes = []  # of each open brace: "private" or "named" namespaces, or "other"
    start = 0
    for match in re.finditer(r"[{};]", text):
        at, sign = match.start(), match.group()
        head = text[start:at]
        inside = scopes[-1] if scopes else "named"
        if sign == "{":
            if inside != "other":
                stripped = head.strip()
                if re.fullmatch(r"(inline\s+)?namespace", stripped):
                    scopes.append("private")
                    start = at + 1
                    continue
                if re.fullmatch(r"(inline\s+)?namespace\s+[\w:]+", stripped) or stripped == 'extern ""':
                    scopes.append("private" if inside == "private" else "named")
                    start = at + 1
                    continue
            scopes.append("other")
        elif sign == "}":
            if not scopes:
                return None
            if scopes.pop() != "other":
                start = at + 1
            elif not scopes or scopes[-1] != "other":
                # The end of a function; a variable or a type goes on to its semicolon.
                if re.match(r"\s*;", text[at + 1:at + 20]) is None:
                    names |= found(text[start:at], scopes)
                    start = at + 1
        elif inside != "other":
            names |= found(head, scopes)
            start = at + 1
    return names


def found(statement, scopes):
    stripped = statement.strip()
    private = bool(scopes) and scopes[-1] == "private"
    alias = re.match(r"(using|namespace|typedef)\b", stripped)
    if alias:
        return set(WORD.findall(stripped.partition("=")[0])[-1:]) if "=" in stripped else set(WORD.findall(stripped)[-1:])
    if private or re.match(r"(static|const|constexpr|constinit|struct|class|enum|union|template)\b", stripped):
        if not private and re.match(r"(template\s*(<.*?>)?\s*)?(struct|class)\s+\w+$", stripped):
            return set()  # announced, not defined
        return declared(stripped) if private or "::" not in re.split(r"[({=]", stripped)[0] else set()
    return set()


def main():
    groups = []
    for source in sys.argv[1:]:
        with open(source, encoding="utf-8") as file:
            text = file.read()
        code = TOKEN.sub(lambda m: '""' if m.group()[0] != "/" else " ", text)
        if re.search(r"^[ \t]*#[ \t]*define", code, re.M):  # it would change the headers of those that follow
            continue
        opened = set(re.findall(r"^using namespace ([\w:]+)", code, re.M))
        code = DIRECTIVE.sub("", code)
        names = private_names(code)
        if names is None:
            continue
        words = set(WORD.findall(code))
        for number, (count, taken, used, open_namespaces) in enumerate(groups):
            if count < MOST and opened == open_namespaces and names.isdisjoint(used) and taken.isdisjoint(words):
                taken |= names
                used |= words
                groups[number][0] += 1
                break
        else:
            number = len(groups)
            groups.append([1, names, words, opened])
        print(number, source)


main()
