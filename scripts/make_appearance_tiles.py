#!/usr/bin/env python3
"""Writes the tiles of the metal appearances into Halvorn/resources/appearances. They repeat without seams."""

import math
import pathlib
import random
import struct
import zlib

SIZE = 64
CAST, MACHINED, BRUSHED, HAMMERED = (16, 16), (2, 32), (1, 64), (6, 6)  # cells of the noise, across and up

# name: colour, roughness, grain, height of its relief (0: no normal map)
METALS = {
    "CastAluminum": ((0.86, 0.87, 0.88), 0.55, CAST, 0.8),
    "MachinedAluminum": ((0.92, 0.92, 0.93), 0.3, MACHINED, 0.25),
    "CastSteel": ((0.58, 0.58, 0.6), 0.6, CAST, 0),
    "BrushedSteel": ((0.74, 0.75, 0.77), 0.38, BRUSHED, 0.15),
    "MachinedStainlessSteel": ((0.8, 0.79, 0.77), 0.24, MACHINED, 0.15),
    "Copper": ((0.96, 0.66, 0.54), 0.3, HAMMERED, 0.7),
    "Brass": ((0.93, 0.82, 0.48), 0.28, HAMMERED, 0),
}


def make_noise(name, cells):
    """A function of a pixel, from -0.5 to 0.5."""
    source = random.Random(name)
    corners = [[source.random() - 0.5 for _ in range(cells[0])] for _ in range(cells[1])]

    def weights(pixel, count):
        cell, rest = divmod(pixel * count / SIZE, 1)
        share = rest * rest * (3 - 2 * rest)
        return (int(cell) % count, 1 - share), ((int(cell) + 1) % count, share)

    return lambda x, y: sum(corners[j][i] * u * v for i, u in weights(x, cells[0]) for j, v in weights(y, cells[1]))


def write(path, pixel):
    def chunk(kind, data):
        return struct.pack(">I", len(data)) + kind + data + struct.pack(">I", zlib.crc32(kind + data))

    rows = b"".join(
        b"\0" + bytes(round(255 * min(max(value, 0), 1)) for x in range(SIZE) for value in pixel(x, y))
        for y in reversed(range(SIZE)))
    header = struct.pack(">IIBBBBB", SIZE, SIZE, 8, 2 if len(pixel(0, 0)) == 3 else 0, 0, 0, 0)
    path.write_bytes(b"\x89PNG\r\n\x1a\n" + chunk(b"IHDR", header) + chunk(b"IDAT", zlib.compress(rows, 9)) +
                     chunk(b"IEND", b""))


def main():
    folder = pathlib.Path(__file__).resolve().parent.parent / "Halvorn/resources/appearances"
    folder.mkdir(exist_ok=True)
    for name, (color, roughness, grain, relief) in METALS.items():
        noise = make_noise(name, grain)

        def normal(x, y):
            vector = (relief * (noise(x - 1, y) - noise(x + 1, y)), relief * (noise(x, y - 1) - noise(x, y + 1)), 2)
            return [0.5 + 0.5 * part / math.hypot(*vector) for part in vector]

        tiles = {
            "Albedo": lambda x, y: [part * (1 + 0.08 * noise(x, y)) for part in color],
            "Roughness": lambda x, y: [roughness - 0.12 * noise(x, y)],
        }
        if relief:
            tiles["Normal"] = normal
        if grain == BRUSHED:
            tiles["Anisotropy"] = lambda x, y: [0.6 + 0.3 * noise(x, y)]
        for kind, pixel in tiles.items():
            write(folder / f"Appearance_{name}_{kind}.png", pixel)


if __name__ == "__main__":
    main()
