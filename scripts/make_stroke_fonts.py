#!/usr/bin/env python3
"""Write the stroke fonts below Halvorn/resources/fonts/Stroke. Run it after a change to the shapes here.

Capitals are 60 units high, small letters 40, descenders reach -18. A glyph is a list of strokes, a stroke a
list of points; x starts at 0 and the widest point gives the width.
"""
import math
import os
import unicodedata

CELL, HEIGHT = 50, 60


def line(*coordinates):
    return list(zip(coordinates[0::2], coordinates[1::2]))


def arc(x, y, rx, ry, start, end):
    """From one angle to the other, in degrees; either way round."""
    steps = max(2, round(abs(end - start) / 22.5))
    angles = [math.radians(start + (end - start) * i / steps) for i in range(steps + 1)]
    return [(x + rx * math.cos(a), y + ry * math.sin(a)) for a in angles]


def shift(strokes, dx, dy=0, scale=1):
    return [[(x * scale + dx, y * scale + dy) for x, y in stroke] for stroke in strokes]


def bowl(width, low, high):
    """A closed round shape with straight sides where it is higher than wide."""
    r = width / 2
    ry = min(r, (high - low) / 2)
    points = arc(r, high - ry, r, ry, 0, 180) + arc(r, low + ry, r, ry, 180, 360)
    return points + points[:1]


def dot(x, y):
    return line(x, y, x + 3, y, x + 3, y + 3, x, y + 3, x, y)


def open_bowl(width, low, high, angle):
    """Like a C."""
    r = width / 2
    return arc(r, high - r, r, r, angle, 180) + arc(r, low + r, r, r, 180, 360 - angle)


GLYPHS = {
    ' ': [],
    '!': [line(0, 60, 0, 18), dot(-1.5, 0)],
    '"': [line(0, 60, 0, 46), line(10, 60, 10, 46)],
    '#': [line(10, 4, 16, 56), line(24, 4, 30, 56), line(2, 21, 38, 21), line(2, 39, 38, 39)],
    '$': [arc(18, 43, 17, 13, 25, 270) + arc(18, 16, 18, 14, 90, -160), line(18, 66, 18, -6)],
    '%': [shift([bowl(16, 0, 22)], 0, 38)[0], shift([bowl(16, 0, 22)], 28)[0], line(38, 60, 6, 0)],
    '&': [line(42, 0, 12, 40) + arc(19, 48, 10, 12, 200, -20) + line(26, 38, 8, 27) + arc(14, 15, 14, 15, 120, 280)
          + line(26, 4, 40, 26)],
    "'": [line(0, 60, 0, 46)],
    '(': [arc(24, 25, 24, 43, 125, 235)],
    ')': [arc(-14, 25, 24, 43, 55, -55)],
    '*': [line(12, 58, 12, 30), line(0, 51, 24, 37), line(0, 37, 24, 51)],
    '+': [line(16, 8, 16, 44), line(0, 26, 32, 26)],
    ',': [line(4, 4, 1, 4, 1, 1, 4, 1, 4, 4, 0, -9)],
    '-': [line(0, 24, 24, 24)],
    '.': [dot(0, 0)],
    '/': [line(0, -6, 26, 62)],
    '0': [bowl(36, 0, 60)],
    '1': [line(0, 48, 14, 60, 14, 0), line(2, 0, 26, 0)],
    '2': [arc(18, 43, 17, 17, 165, -20) + line(31, 32, 0, 0, 36, 0)],
    '3': [arc(17, 45, 16, 15, 155, -90) + arc(17, 15, 18, 15, 90, -155), line(12, 30, 17, 30)],
    '4': [line(28, 0, 28, 60, 0, 18, 38, 18)],
    '5': [line(32, 60, 5, 60, 2, 32) + arc(17, 19, 18, 19, 125, -145)],
    '6': [line(30, 60) + arc(40, 18, 40, 46, 115, 180) + arc(18, 18, 18, 18, 180, -180)],
    '7': [line(0, 60, 36, 60, 12, 0)],
    '8': [bowl(32, 31, 60), shift([bowl(36, 0, 31)], -2)[0]],
    '9': [arc(18, 42, 18, 18, 0, 360) + arc(-4, 42, 40, 46, 0, -65)],
    ':': [dot(0, 0), dot(0, 32)],
    ';': [line(4, 4, 1, 4, 1, 1, 4, 1, 4, 4, 0, -9), dot(1, 32)],
    '<': [line(32, 46, 0, 26, 32, 6)],
    '=': [line(0, 34, 32, 34), line(0, 18, 32, 18)],
    '>': [line(0, 46, 32, 26, 0, 6)],
    '?': [arc(16, 44, 16, 16, 170, -30) + line(16, 28, 16, 17), dot(14.5, 0)],
    '@': [arc(24, 22, 9, 11, 0, 360), line(34, 34, 33, 16) + arc(39, 16, 6, 6, 180, 330)
          + arc(24, 22, 24, 28, 0, 300)],
    'A': [line(0, 0, 20, 60, 40, 0), line(7, 20, 33, 20)],
    'B': [line(0, 32, 20, 32) + arc(20, 46, 14, 14, -90, 90) + line(0, 60, 0, 0, 21, 0) + arc(21, 16, 16, 16, -90, 90)],
    'C': [open_bowl(40, 0, 60, 30)],
    'D': [line(0, 0, 0, 60, 17, 60) + arc(17, 37, 23, 23, 90, 0) + arc(17, 23, 23, 23, 0, -90) + line(0, 0)],
    'E': [line(34, 60, 0, 60, 0, 0, 34, 0), line(0, 32, 26, 32)],
    'F': [line(34, 60, 0, 60, 0, 0), line(0, 32, 26, 32)],
    'G': [arc(20, 40, 20, 20, 30, 180) + arc(20, 20, 20, 20, 180, 360) + line(40, 27, 24, 27)],
    'H': [line(0, 0, 0, 60), line(38, 0, 38, 60), line(0, 31, 38, 31)],
    'I': [line(0, 0, 0, 60)],
    'J': [line(26, 60, 26, 14) + arc(13, 14, 13, 14, 0, -180)],
    'K': [line(0, 0, 0, 60), line(36, 60, 0, 22), line(11, 34, 38, 0)],
    'L': [line(0, 60, 0, 0, 32, 0)],
    'M': [line(0, 0, 0, 60, 22, 14, 44, 60, 44, 0)],
    'N': [line(0, 0, 0, 60, 38, 0, 38, 60)],
    'O': [bowl(42, 0, 60)],
    'P': [line(0, 0, 0, 60, 20, 60) + arc(20, 44, 16, 16, 90, -90) + line(0, 28)],
    'Q': [bowl(42, 0, 60), line(26, 14, 44, -6)],
    'R': [line(0, 0, 0, 60, 20, 60) + arc(20, 44, 16, 16, 90, -90) + line(0, 28), line(18, 28, 38, 0)],
    'S': [arc(19, 45, 18, 15, 25, 270) + arc(19, 15, 19, 15, 90, -155)],
    'T': [line(0, 60, 40, 60), line(20, 60, 20, 0)],
    'U': [line(0, 60, 0, 19) + arc(19, 19, 19, 19, 180, 360) + line(38, 60)],
    'V': [line(0, 60, 20, 0, 40, 60)],
    'W': [line(0, 60, 12, 0, 24, 46, 36, 0, 48, 60)],
    'X': [line(0, 60, 38, 0), line(0, 0, 38, 60)],
    'Y': [line(0, 60, 20, 28, 40, 60), line(20, 28, 20, 0)],
    'Z': [line(0, 60, 38, 60, 0, 0, 38, 0)],
    '[': [line(12, 68, 0, 68, 0, -14, 12, -14)],
    '\\': [line(0, 62, 26, -6)],
    ']': [line(0, 68, 12, 68, 12, -14, 0, -14)],
    '^': [line(0, 42, 13, 60, 26, 42)],
    '_': [line(0, -10, 36, -10)],
    '`': [line(0, 60, 8, 48)],
    'a': [bowl(28, 0, 40), line(28, 40, 28, 0)],
    'b': [line(0, 60, 0, 0), bowl(28, 0, 40)],
    'c': [open_bowl(28, 0, 40, 35)],
    'd': [bowl(28, 0, 40), line(28, 60, 28, 0)],
    'e': [line(0, 21, 29, 21) + arc(14.5, 25.5, 14.5, 14.5, 0, 180) + arc(14.5, 14.5, 14.5, 14.5, 180, 325)],
    'f': [arc(19, 49, 11, 11, 60, 180) + line(8, 0), line(0, 38, 20, 38)],
    'g': [bowl(28, 0, 40), line(28, 40, 28, -5) + arc(14.5, -5, 13.5, 13, 0, -155)],
    'h': [line(0, 60, 0, 0), line(0, 22) + arc(13, 27, 13, 13, 170, 0) + line(26, 0)],
    'i': [line(0, 40, 0, 0), dot(-1.5, 55)],
    'j': [line(10, 40, 10, -7) + arc(0, -7, 10, 11, 0, -100), dot(8.5, 55)],
    'k': [line(0, 60, 0, 0), line(25, 40, 0, 15), line(9, 24, 27, 0)],
    'l': [line(0, 60, 0, 8) + arc(7, 7, 7, 7, 180, 280)],
    'm': [line(0, 40, 0, 0), line(0, 24) + arc(10, 30, 10, 10, 170, 0) + line(20, 0),
          line(20, 26) + arc(30, 30, 10, 10, 170, 0) + line(40, 0)],
    'n': [line(0, 40, 0, 0), line(0, 22) + arc(13, 27, 13, 13, 170, 0) + line(26, 0)],
    'o': [bowl(30, 0, 40)],
    'p': [line(0, 40, 0, -18), bowl(28, 0, 40)],
    'q': [bowl(28, 0, 40), line(28, 40, 28, -18)],
    'r': [line(0, 40, 0, 0), line(0, 22) + arc(14, 26, 14, 14, 170, 60)],
    's': [arc(13, 30, 12.5, 10, 25, 270) + arc(13, 10, 13, 10, 90, -155)],
    't': [line(8, 54, 8, 10) + arc(17, 10, 9, 10, 180, 290), line(0, 38, 20, 38)],
    'u': [line(0, 40, 0, 13) + arc(13, 13, 13, 13, 180, 350) + line(26, 18), line(26, 40, 26, 0)],
    'v': [line(0, 40, 14, 0, 28, 40)],
    'w': [line(0, 40, 10, 0, 20, 32, 30, 0, 40, 40)],
    'x': [line(0, 40, 27, 0), line(0, 0, 27, 40)],
    'y': [line(0, 40, 14, 0), line(28, 40, 14, 0, 8, -14) + arc(2, -11, 6, 7, -30, -90)],
    'z': [line(0, 40, 27, 40, 0, 0, 27, 0)],
    '{': [arc(16, 58, 8, 10, 90, 180) + line(8, 38) + arc(0, 38, 8, 11, 0, -90) + arc(0, 16, 8, 11, 90, 0)
          + line(8, -4) + arc(16, -4, 8, 10, 180, 270)],
    '|': [line(0, 68, 0, -14)],
    '}': [arc(0, 58, 8, 10, 90, 0) + line(8, 38) + arc(16, 38, 8, 11, 180, 270) + arc(16, 16, 8, 11, 90, 180)
          + line(8, -4) + arc(0, -4, 8, 10, 0, -90)],
    '~': [arc(8, 24, 8, 7, 180, 0) + arc(24, 24, 8, 7, 180, 360)],
    # What drawings need.
    '\u00a1': [line(0, 22, 0, -18), dot(-1.5, 37)],
    '\u00a3': [arc(22, 46, 11, 14, 20, 180) + line(11, 12, 0, 0, 34, 0), line(2, 28, 25, 28)],
    '\u00a7': [arc(12, 50, 11, 10, 25, 250) + line(24, 26) + arc(14, 18, 11, 9, 40, -70),
               arc(12, 1, 11, 10, 205, 430) + line(1, 26) + arc(11, 33, 11, 9, 220, 110)],
    '\u00b0': [shift([bowl(15, 0, 15)], 0, 45)[0]],
    '\u00b1': [line(16, 14, 16, 46), line(0, 30, 32, 30), line(0, 4, 32, 4)],
    '\u00b2': [shift([arc(18, 43, 17, 17, 165, -20) + line(31, 32, 0, 0, 36, 0)], 0, 32, 0.5)[0]],
    '\u00b3': [shift([arc(17, 45, 16, 15, 155, -90) + arc(17, 15, 18, 15, 90, -155)], 0, 32, 0.5)[0]],
    '\u00b5': [line(0, 40, 0, -18), line(0, 13) + arc(13, 13, 13, 13, 180, 350) + line(26, 18), line(26, 40, 26, 0)],
    '\u00b7': [dot(0, 24)],
    '\u00bf': [shift([[(32 - x, 42 - y) for x, y in arc(16, 44, 16, 16, 170, -30) + line(16, 28, 16, 17)]], 0)[0],
               dot(14.5, 37)],
    '\u00c6': [line(52, 60, 22, 60, 0, 0), line(52, 0, 26, 0, 26, 60), line(7, 20, 26, 20), line(26, 32, 46, 32)],
    '\u00d7': [line(0, 40, 27, 13), line(0, 13, 27, 40)],
    '\u00d8': [bowl(42, 0, 60), line(-2, -4, 44, 64)],
    '\u00df': [line(0, 0, 0, 46) + arc(13, 46, 13, 14, 180, -60) + line(14, 32) + arc(14, 16, 15, 16, 80, -110)],
    '\u00e6': [arc(12, 28, 12, 12, 150, 0) + line(24, 11) + arc(12, 11, 12, 11, 0, -270) + line(24, 22),
               line(24, 21, 50, 21) + arc(37, 26, 13, 14, 0, 180) + line(24, 14) + arc(37, 14, 13, 14, 180, 320)],
    '\u00f7': [line(0, 26, 32, 26), dot(14.5, 39), dot(14.5, 10)],
    '\u00f8': [bowl(30, 0, 40), line(-2, -4, 32, 44)],
    '\u20ac': [shift([open_bowl(40, 0, 60, 35)], 4)[0], line(0, 36, 32, 36), line(0, 24, 30, 24)],
    '\u2300': [arc(21, 21, 18, 18, 0, 360), line(0, 0, 42, 42)],
    '\u2220': [line(38, 34, 0, 0, 40, 0)],
}

# Letters that look like others.
LIKE = dict(zip('ΑΒΕΖΗΙΚΜΝΟΡΤΥΧο' 'АВЕКМНОРСТХЅІЈаеорсухѕіј', 'ABEZHIKMNOPTYXo' 'ABEKMHOPCTXSIJaeopcyxsij'))

GREEK_CAPITALS = 'ΑΕΗΙΟΥΩ'
GREEK = {
    'Γ': [line(0, 0, 0, 60, 32, 60)],
    'Δ': [line(0, 0, 21, 60, 42, 0, 0, 0)],
    'Θ': [bowl(42, 0, 60), line(11, 30, 31, 30)],
    'Λ': [line(0, 0, 20, 60, 40, 0)],
    'Ξ': [line(0, 60, 34, 60), line(5, 31, 29, 31), line(0, 0, 34, 0)],
    'Π': [line(0, 0, 0, 60, 38, 60, 38, 0)],
    'Σ': [line(36, 60, 0, 60, 20, 31, 0, 0, 36, 0)],
    'Φ': [arc(22, 31, 22, 17, 0, 360), line(22, 60, 22, 0)],
    'Ψ': [line(0, 60, 0, 42) + arc(20, 38, 20, 20, 180, 360) + line(40, 60), line(20, 60, 20, 0)],
    'Ω': [line(0, 0, 13, 0) + arc(20, 36, 20, 24, 245, -65) + line(27, 0, 40, 0)],
    'α': [arc(13, 20, 13, 20, 35, 325) + line(30, 40), line(24, 9) + arc(31, 6, 6, 6, 180, 300)],
    'β': [line(0, -18, 0, 46) + arc(12, 46, 12, 14, 180, -80) + line(11, 32) + arc(13, 16, 14, 16, 80, -150)],
    'γ': [line(0, 40, 14, 4, 28, 40), line(14, 4, 14, -18)],
    'δ': [line(25, 56) + arc(14, 50, 10, 10, 60, 200) + line(22, 32) + arc(14, 18, 14, 18, 50, -310)],
    'ε': [arc(13, 30, 11, 10, 40, 260) + line(17, 21), arc(13, 11, 13, 11, 100, 320)],
    'ζ': [line(2, 60, 24, 60) + arc(24, 20, 24, 22, 110, 230) + line(20, 0) + arc(17, -7, 7, 7, 70, -90)],
    'η': [line(0, 40, 0, 0), line(0, 22) + arc(13, 27, 13, 13, 170, 0) + line(26, -18)],
    'θ': [bowl(28, 0, 60), line(0, 30, 28, 30)],
    'ι': [line(0, 40, 0, 8) + arc(7, 7, 7, 7, 180, 280)],
    'κ': [line(0, 40, 0, 0), line(25, 40, 0, 15), line(9, 24, 27, 0)],
    'λ': [line(0, 60, 6, 60, 28, 0), line(15, 34, 0, 0)],
    'μ': [line(0, 40, 0, -18), line(0, 13) + arc(13, 13, 13, 13, 180, 350) + line(26, 18), line(26, 40, 26, 0)],
    'ν': [line(0, 40, 14, 0) + arc(2, 34, 26, 30, -50, 12)],
    'ξ': [line(4, 60, 22, 60), arc(17, 49, 13, 11, 90, 270) + line(21, 38),
          arc(18, 20, 18, 18, 90, 250) + line(20, 0) + arc(17, -7, 7, 7, 70, -90)],
    'π': [line(0, 40, 34, 40), line(9, 40, 7, 0), line(25, 40, 25, 8) + arc(31, 7, 6, 7, 180, 280)],
    'ρ': [line(0, -18, 0, 20) + arc(14, 20, 14, 20, 180, -150)],
    'σ': [line(34, 40, 15, 40) + arc(15, 20, 15, 20, 90, 410)],
    'ς': [arc(16, 22, 16, 18, 40, 240) + line(18, 0) + arc(15, -7, 7, 7, 60, -90)],
    'τ': [line(0, 40, 28, 40), line(14, 40, 14, 8) + arc(21, 7, 7, 7, 180, 280)],
    'υ': [line(0, 40, 0, 13) + arc(13, 13, 13, 13, 180, 360) + arc(10, 24, 16, 16, 0, 80)],
    'φ': [line(9, 39) + arc(17, 20, 17, 20, 125, 360) + arc(25, 26, 9, 14, 0, 180) + line(16, -18)],
    'χ': [line(0, 40, 27, -18), line(27, 40, 0, -18)],
    'ψ': [line(0, 40, 0, 18) + arc(16, 16, 16, 16, 180, 360) + line(32, 40), line(16, 48, 16, -18)],
    'ω': [arc(19, 20, 19, 20, 120, 180) + arc(9.5, 14, 9.5, 14, 180, 360) + arc(28.5, 14, 9.5, 14, 180, 360)
          + arc(19, 20, 19, 20, 0, 60), line(19, 14, 19, 26)],
}

CYRILLIC = {
    'Б': [line(32, 60, 0, 60, 0, 0, 20, 0) + arc(20, 17, 16, 17, -90, 90) + line(0, 34)],
    'Г': GREEK['Γ'],
    'Д': [line(0, -12, 0, 0, 42, 0, 42, -12), line(5, 0) + arc(-18, 60, 30, 52, -40, 0) + line(36, 60, 36, 0)],
    'Ж': [line(27, 60, 27, 0), line(2, 60, 27, 30, 52, 60), line(0, 0, 27, 30, 54, 0)],
    'З': [arc(17, 45, 16, 15, 155, -90) + arc(17, 15, 18, 15, 90, -155), line(12, 30, 17, 30)],
    'И': [line(0, 60, 0, 0, 38, 60, 38, 0)],
    'Л': [arc(0, 8, 10, 8, -90, 0) + line(12, 60, 38, 60, 38, 0)],
    'П': GREEK['Π'],
    'У': [line(0, 60, 19, 22), line(38, 60, 15, 10) + arc(6, 9, 9, 9, -10, -110)],
    'Ф': GREEK['Φ'],
    'Ц': [line(0, 60, 0, 0, 41, 0, 41, -12), line(35, 60, 35, 0)],
    'Ч': [line(0, 60, 0, 42) + arc(16, 42, 16, 16, 180, 270) + line(35, 30), line(35, 60, 35, 0)],
    'Ш': [line(0, 60, 0, 0, 50, 0, 50, 60), line(25, 60, 25, 0)],
    'Щ': [line(0, 60, 0, 0, 56, 0, 56, -12), line(25, 60, 25, 0), line(50, 60, 50, 0)],
    'Ъ': [line(0, 60, 11, 60, 11, 0, 29, 0) + arc(29, 17, 16, 17, -90, 90) + line(11, 34)],
    'Ы': [line(0, 60, 0, 0, 16, 0) + arc(16, 17, 15, 17, -90, 90) + line(0, 34), line(43, 60, 43, 0)],
    'Ь': [line(0, 60, 0, 0, 18, 0) + arc(18, 17, 16, 17, -90, 90) + line(0, 34)],
    'Э': [arc(20, 40, 20, 20, 150, 0) + arc(20, 20, 20, 20, 0, -150), line(14, 31, 40, 31)],
    'Ю': [line(0, 60, 0, 0), line(0, 31, 14, 31), shift([bowl(38, 0, 60)], 14)[0]],
    'Я': [line(38, 0, 38, 60, 18, 60) + arc(18, 44, 16, 16, 90, 270) + line(38, 28), line(20, 28, 0, 0)],
    'Є': [arc(20, 40, 20, 20, 30, 180) + arc(20, 20, 20, 20, 180, 330), line(0, 31, 26, 31)],
    'Ґ': [line(0, 0, 0, 60, 32, 60, 32, 70)],
    'Ђ': [line(0, 60, 36, 60), line(14, 60, 14, 0), line(14, 30) + arc(27, 21, 15, 15, 120, 0)
          + arc(27, 15, 15, 15, 0, -90)],
    'Љ': [arc(0, 8, 8, 8, -90, 0) + line(9, 60, 28, 60, 28, 0, 40, 0) + arc(40, 17, 15, 17, -90, 90) + line(28, 34)],
    'Њ': [line(0, 60, 0, 0), line(0, 34, 42, 34) + arc(42, 17, 15, 17, 90, -90) + line(28, 0, 28, 60)],
    'Ћ': [line(0, 60, 36, 60), line(14, 60, 14, 0), line(14, 30) + arc(27, 21, 15, 15, 120, 0) + line(42, 0)],
    'Џ': [line(0, 60, 0, 0, 36, 0, 36, 60), line(18, 0, 18, -12)],
    'б': [line(27, 62, 10, 56) + arc(22, 24, 22, 34, 130, 180) + line(0, 17) + arc(15, 18, 15, 18, 180, 540)],
    'ф': [arc(20, 20, 20, 20, 0, 360), line(20, 56, 20, -18)],
    'ђ': [line(0, 60, 0, 0), line(-8, 50, 14, 50), line(0, 22) + arc(13, 27, 13, 13, 170, 0) + line(26, -7)
          + arc(17, -7, 9, 11, 0, -90)],
    'ћ': [line(0, 60, 0, 0), line(-8, 50, 14, 50), line(0, 22) + arc(13, 27, 13, 13, 170, 0) + line(26, 0)],
}

LATIN = {
    'Ð': GLYPHS['D'] + [line(-8, 31, 16, 31)],
    'Đ': GLYPHS['D'] + [line(-8, 31, 16, 31)],
    'Ħ': GLYPHS['H'] + [line(-7, 46, 45, 46)],
    'Ł': GLYPHS['L'] + [line(-8, 22, 16, 38)],
    'Œ': [line(56, 60, 20, 60) + arc(20, 40, 20, 20, 90, 180) + arc(20, 20, 20, 20, 180, 270) + line(56, 0),
          line(28, 60, 28, 0), line(28, 32, 50, 32)],
    'Þ': [line(0, 60, 0, 0), line(0, 48, 20, 48) + arc(20, 31, 16, 17, 90, -90) + line(0, 14)],
    'ð': [arc(15, 18, 15, 18, 40, 400) + arc(-4, 24, 34, 34, 0, 70), line(6, 46, 25, 58)],
    'đ': GLYPHS['d'] + [line(14, 51, 35, 51)],
    'ħ': GLYPHS['h'] + [line(-8, 50, 14, 50)],
    'ı': GLYPHS['i'][:1],
    'ł': GLYPHS['l'] + [line(-7, 24, 10, 36)],
    'œ': [bowl(26, 0, 40), line(26, 21, 52, 21) + arc(39, 26, 13, 14, 0, 180) + line(26, 14)
          + arc(39, 14, 13, 14, 180, 320)],
    'þ': [line(0, 60, 0, -18), bowl(28, 0, 40)],
    # An accent that stands beside the letter.
    'Ľ': GLYPHS['L'] + [line(20, 60, 17, 46)],
    'ď': GLYPHS['d'] + [line(38, 60, 35, 46)],
    'ľ': GLYPHS['l'] + [line(11, 60, 8, 46)],
    'ť': GLYPHS['t'] + [line(21, 62, 18, 50)],
}

SIGNS = {
    '\u00a0': [],
    '\u00ab': [line(12, 34, 0, 22, 12, 10), line(25, 34, 13, 22, 25, 10)],
    '\u00b4': [line(0, 48, 8, 60)],
    '\u00bb': [line(0, 34, 12, 22, 0, 10), line(13, 34, 25, 22, 13, 10)],
    '\u2010': GLYPHS['-'],
    '\u2011': GLYPHS['-'],
    '\u2012': [line(0, 24, 32, 24)],
    '\u2013': [line(0, 24, 32, 24)],
    '\u2014': [line(0, 24, 50, 24)],
    '\u2015': [line(0, 24, 50, 24)],
    '\u2018': [line(4, 60, 0, 48)],
    '\u2019': [line(4, 60, 0, 48)],
    '\u201a': [line(4, 4, 0, -8)],
    '\u201c': [line(0, 60, 4, 48), line(10, 60, 14, 48)],
    '\u201d': [line(4, 60, 0, 48), line(14, 60, 10, 48)],
    '\u201e': [line(4, 4, 0, -8), line(14, 4, 10, -8)],
    '\u2026': [dot(0, 0), dot(16, 0), dot(32, 0)],
    '\u2032': GLYPHS["'"],
    '\u2033': [line(0, 60, 0, 46), line(14, 60, 14, 46)],
    '\u2116': GLYPHS['N'] + [shift([bowl(17, 0, 22)], 45, 20)[0], line(45, 8, 62, 8)],
    '\u2126': GREEK['Ω'],
    '\u2190': [line(44, 22, 0, 22), line(10, 32, 0, 22, 10, 12)],
    '\u2191': [line(10, 0, 10, 54), line(0, 44, 10, 54, 20, 44)],
    '\u2192': [line(0, 22, 44, 22), line(34, 32, 44, 22, 34, 12)],
    '\u2193': [line(10, 54, 10, 0), line(0, 10, 10, 0, 20, 10)],
    '\u2194': [line(0, 22, 50, 22), line(10, 32, 0, 22, 10, 12), line(40, 32, 50, 22, 40, 12)],
    '\u2197': [line(0, 0, 42, 42), line(18, 42, 42, 42, 42, 18)],
    '\u21a7': [line(0, 54, 24, 54), line(12, 54, 12, 0), line(2, 10, 12, 0, 22, 10)],
    '\u2206': GREEK['Δ'],
    '\u2211': GREEK['Σ'],
    '\u2212': [line(0, 26, 32, 26)],
    '\u2213': [line(16, 4, 16, 36), line(0, 20, 32, 20), line(0, 46, 32, 46)],
    '\u221a': [line(0, 28, 12, 0, 24, 62, 44, 62)],
    '\u221e': [arc(13, 24, 13, 13, 0, 360), arc(39, 24, 13, 13, 180, 540)],
    '\u221f': [line(0, 44, 0, 0, 44, 0)],
    '\u2225': [line(0, 0, 20, 60), line(16, 0, 36, 60)],
    '\u2248': [*shift(GLYPHS['~'], 0, 13), *shift(GLYPHS['~'], 0, -13)],
    '\u2260': [line(0, 34, 32, 34), line(0, 18, 32, 18), line(6, 6, 26, 46)],
    '\u2261': [line(0, 42, 32, 42), line(0, 26, 32, 26), line(0, 10, 32, 10)],
    '\u2264': [line(32, 50, 0, 32, 32, 14), line(0, 6, 32, 6)],
    '\u2265': [line(0, 50, 32, 32, 0, 14), line(0, 6, 32, 6)],
    '\u22a5': [line(0, 0, 40, 0), line(20, 0, 20, 48)],
    '\u2312': [arc(26, 14, 26, 26, 0, 180)],
    '\u2313': [arc(26, 14, 26, 26, 0, 180) + line(52, 14)],
    '\u2316': [arc(30, 30, 20, 20, 0, 360), line(0, 30, 60, 30), line(30, 0, 30, 60)],
    '\u2334': [line(0, 40, 0, 0, 44, 0, 44, 40)],
    '\u2335': [line(0, 34, 22, 0, 44, 34)],
    '\u23e5': [line(0, 0, 38, 0, 54, 32, 16, 32, 0, 0)],
    '\u25a1': [line(0, 0, 44, 0, 44, 44, 0, 44, 0, 0)],
    '\u25b1': [line(0, 0, 38, 0, 54, 32, 16, 32, 0, 0)],
    '\u25b3': [line(0, 0, 24, 44, 48, 0, 0, 0)],
    '\u25bd': [line(0, 44, 24, 0, 48, 44, 0, 44)],
    '\u25c7': [line(0, 22, 22, 44, 44, 22, 22, 0, 0, 22)],
    '\u25cb': [arc(22, 22, 22, 22, 0, 360)],
    '\u25ce': [arc(30, 30, 30, 30, 0, 360), arc(30, 30, 11, 11, 0, 360)],
    '\u27c2': [line(0, 0, 40, 0), line(20, 0, 20, 48)],
}

ACCENTS = {
    '\u0300': [line(0, 12, 9, 0)],
    '\u0301': [line(0, 0, 9, 12)],
    '\u0302': [line(0, 0, 9, 11, 18, 0)],
    '\u0303': [arc(5, 4, 5, 4, 180, 0) + arc(15, 4, 5, 4, 180, 360)],
    '\u0304': [line(0, 5, 18, 5)],
    '\u0306': [arc(9, 10, 9, 9, 180, 360)],
    '\u0307': [dot(0, 9)],
    '\u0308': [dot(0, 9), dot(19, 9)],
    '\u030a': [arc(6, 6, 6, 6, 0, 360)],
    '\u030b': [line(0, 0, 7, 12), line(11, 0, 18, 12)],
    '\u030c': [line(0, 11, 9, 0, 18, 11)],
}
# These hang below the base line; a letter is given by the place of its foot.
BELOW = {
    '\u0326': [line(2, -6, -2, -17)],
    '\u0327': [line(0, 0, -2, -6, 4, -8, 4, -13, -3, -15)],
    '\u0328': [arc(8, -8, 8, 8, 90, 300)],
}
FEET = {'A': 34, 'C': 20, 'E': 26, 'G': 20, 'I': -4, 'K': 19, 'L': 16, 'N': 19, 'R': 19, 'S': 19, 'T': 20, 'U': 18,
        'a': 24, 'c': 14, 'e': 18, 'i': -4, 'k': 13, 'l': 4, 'n': 13, 'r': 0, 's': 13, 't': 15, 'u': 22}


def extent(strokes):
    points = [point for stroke in strokes for point in stroke]
    return (min(x for x, _ in points), max(x for x, _ in points), max(y for _, y in points))


def add_letters():
    for letters in GREEK, CYRILLIC, LATIN, SIGNS:
        GLYPHS.update(letters)
    for letter, other in LIKE.items():
        GLYPHS[letter] = GLYPHS[other]
    for capital in 'ВГДЖЗИКЛМНПТЦЧШЩЪЫЬЭЮЯЄҐЉЊЏ':
        small = [[(x * 0.75, y * 2 / 3) for x, y in stroke] for stroke in GLYPHS[capital]]
        GLYPHS.setdefault(capital.lower(), small)


def add_small():
    """Digits above and below the line, and fractions."""
    digits = {**GLYPHS, '4': [line(32, 0, 32, 60, 0, 20, 32, 20)],
              '5': [line(32, 60, 0, 60, 0, 34, 24, 34, 34, 26, 34, 8, 26, 0, 0, 0)]}
    for sign in '⁰¹⁴⁵⁶⁷⁸⁹⁺⁻₀₁₂₃₄₅₆₇₈₉':
        GLYPHS[sign] = shift(digits[unicodedata.normalize('NFKC', sign)], 0, -8 if sign >= '₀' else 32, 0.5)
    for sign in '¼½¾⅓⅔⅛⅜⅝⅞':
        above, below = (digits[digit] for digit in unicodedata.normalize('NFKC', sign).split('\u2044'))
        width = extent(above)[1] / 2
        GLYPHS[sign] = [*shift(above, 0, 30, 0.5), line(width - 4, 0, width + 14, 60),
                        *shift(below, width + 12, 0, 0.5)]


def add_accented():
    for code in [*range(0xC0, 0x180), *range(0x218, 0x21C), *range(0x386, 0x3CF), *range(0x400, 0x460)]:
        letter = chr(code)
        parts = unicodedata.normalize('NFD', letter)
        if letter in GLYPHS or len(parts) < 2 or parts[0] not in GLYPHS:
            continue
        strokes = GLYPHS[parts[0]]
        if parts[0] in 'ijіј':
            strokes = strokes[:1]
        left, right, top = extent(strokes)
        for mark in parts[1:]:
            if mark in BELOW and parts[0] in FEET:
                strokes = strokes + shift(BELOW[mark], FEET[parts[0]])
            elif mark in ACCENTS and parts[0] in GREEK_CAPITALS and mark == '\u0301':
                strokes = strokes + shift(ACCENTS[mark], left - 14, 48)
            elif mark in ACCENTS:
                accent = ACCENTS[mark]
                accent_left, accent_right, accent_top = extent(accent)
                strokes = strokes + shift(accent, (left + right - accent_left - accent_right) / 2, top + 6)
                top += 2 + accent_top
            else:
                break
        else:
            GLYPHS[letter] = strokes
    # Below a descender there is no place.
    GLYPHS['ģ'] = GLYPHS['g'] + [line(16, 58, 12, 46)]


def line_types():
    """Patterns along the base line; each spans its whole width, so that copies join."""
    def crossed(strokes, width):
        return [line(0, 0, width, 0)] + shift(strokes, width / 2)
    patterns = {
        '_': [line(0, 0, 60, 0)],
        ' ': [],
        '|': crossed([line(0, -12, 0, 12)], 60),
        '/': crossed([line(-8, -12, 8, 12)], 60),
        'x': crossed([line(-9, -9, 9, 9), line(-9, 9, 9, -9)], 80),
        '+': crossed([line(0, -10, 0, 10)], 30),
        '=': [line(0, 6, 60, 6), line(0, -6, 60, -6)],
        '>': crossed([line(-8, 10, 8, 0, -8, -10)], 80),
        '<': crossed([line(8, 10, -8, 0, 8, -10)], 80),
        'o': [line(0, 0, 31, 0), arc(40, 0, 9, 9, 180, 540), line(49, 0, 80, 0)],
        'z': [line(0, 0, 10, 15, 30, -15, 40, 0)],
        '~': [arc(15, 0, 15, 12, 180, 0) + arc(45, 0, 15, 12, 180, 360)],
        'n': [line(0, 0, 15, 0, 15, 15, 45, 15, 45, 0, 60, 0)],
        '\u00d4': crossed([line(-12, -10, -4, 10), line(4, -10, 12, 10)], 80),
        '\u00d5': [line(0, 0, 30, 0), line(30, -9, 48, -9, 48, 9, 30, 9, 30, -9), line(48, 0, 78, 0)],
    }
    for letter in 'ABCDEFGHIJKLMNOPQRSTUVWXYZ':
        left, right, _ = extent(GLYPHS[letter])
        width = (right - left) * 0.5
        end = 30 + 6 + width + 6
        patterns[letter] = ([line(0, 0, 30, 0)] + shift(GLYPHS[letter], 36 - left * 0.5, -15, 0.5)
                            + [line(end, 0, end + 30, 0)])
    return patterns


def moves(delta):
    """A move in steps that the format can hold."""
    dx, dy = delta
    steps = max(1, math.ceil(max(abs(dx), abs(dy)) / 63))
    done = (0, 0)
    for i in range(1, steps + 1):
        to = (round(dx * i / steps), round(dy * i / steps))
        yield to[0] - done[0], to[1] - done[1]
        done = to


def write(name, title, cell, glyphs):
    path = os.path.join(os.path.dirname(__file__), '..', 'Halvorn', 'resources', 'fonts', 'Stroke', name)
    with open(path, 'w', encoding='ascii') as file:
        file.write('/ %s Written by scripts/make_stroke_fonts.py.\n' % title)
        file.write('/ Width and height of a cell, then for each character its code and the steps of the pen.\n')
        file.write('/ The first step and the one behind "128 0" are made with the pen up.\n')
        file.write('%d %d\n' % (cell, HEIGHT))
        for character in sorted(glyphs):
            strokes = glyphs[character]
            pairs = []
            pen = (-(cell // 2), 0)
            offset = 0
            if strokes:
                left, right, _ = extent(strokes)
                offset = -(left + right) / 2
            for stroke in strokes:
                points = [(round(x + offset), round(y)) for x, y in stroke]
                points = [p for i, p in enumerate(points) if i == 0 or p != points[i - 1]]
                if pairs:
                    pairs.append((128, 0))
                first = True
                for point in points:
                    steps = list(moves((point[0] - pen[0], point[1] - pen[1])))
                    if first:
                        # The pen goes down after one step: longer ways are made of several.
                        for step in steps[:-1]:
                            pairs += [step, (128, 0)]
                        steps = steps[-1:]
                        first = False
                    pairs += steps
                    pen = point
            file.write('$ %04X \n' % ord(character))
            for i in range(0, len(pairs), 12):
                file.write(' '.join('%d %d' % pair for pair in pairs[i:i + 12]) + ' \n')
            file.write(';\n')


if __name__ == '__main__':
    add_letters()
    add_small()
    add_accented()
    write('SSS2.font', 'Single-stroke letters.', CELL, GLYPHS)
    write('LINE.font', 'Patterns of 2D line types.', 2 * HEIGHT, line_types())
