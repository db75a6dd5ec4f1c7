#!/usr/bin/env python3
"""Writes BuiltinGlyphs.inc, the letters for text before a font file is loaded.

They are drawn from Inter (Debian: fonts-inter, python3-freetype), whose authors let anyone use and change it under the
SIL Open Font License 1.1; that license holds for the written file too.
"""
from bisect import bisect_right
from itertools import groupby
from pathlib import Path
from textwrap import fill

from freetype import FT_LOAD_FORCE_AUTOHINT, FT_LOAD_TARGET_LCD_V, FT_RENDER_MODE_NORMAL, Face

FONT = "/usr/share/fonts/opentype/inter/Inter-Medium.otf"
EM = 20.4  # pixels
NARROWING = 0.88
HINTING = FT_LOAD_FORCE_AUTOHINT | FT_LOAD_TARGET_LCD_V  # sharp stems; height_map sets the heights

# Rows of the line.
TOP, BASELINE, BOTTOM = 1, 17, 21
CAPITAL, SMALL, DESCENT = 15, 11, -4  # heights of letters above the baseline

# The format's levels of coverage. Nearly clear or full pixels become clear or full: this gives
# crisp edges and few runs.
LEVELS = 0, 102, 121, 141, 151, 165, 175, 189, 198, 206, 214, 222, 231, 239, 247, 255
CLEAR, FULL = 66, 213


def outline(face, letter):
    face.load_char(letter, HINTING)
    return face.glyph.outline._FT_Outline


def extent(face, letter):
    shape = outline(face, letter)
    heights = [shape.points[i].y for i in range(shape.n_points)]
    return min(heights), max(heights)


def height_map(face):
    """Pairs of a height in the font and the whole row to which it is moved."""
    pairs = {0: 0}
    for letter, rows in {"o": (0, SMALL), "x": (0, SMALL), "O": (0, CAPITAL), "H": (0, CAPITAL), "l": (0, CAPITAL),
                         "p": (DESCENT, SMALL), "(": (DESCENT, CAPITAL)}.items():
        pairs.update(zip(extent(face, letter), (row * 64 for row in rows)))
    return sorted(pairs.items())


def stretch(height, pairs):
    """Moves a height like the pairs around it. Beyond the first or last pair, it moves as far as that one."""
    higher = bisect_right(pairs, height, key=lambda pair: pair[0])
    after = min(max(higher, 1), len(pairs) - 1)
    (a, to_a), (b, to_b) = pairs[after - 1], pairs[after]
    if not a <= height <= b:
        return height + (to_a - a if height < a else to_b - b)
    return round(to_a + (height - a) * (to_b - to_a) / (b - a))


def draw(face, letter, pairs):
    """The rows of the letter's picture as numbers of levels, and the row of the line where it starts."""
    shape = outline(face, letter)
    for i in range(shape.n_points):
        shape.points[i].y = stretch(shape.points[i].y, pairs)
    face.glyph.render(FT_RENDER_MODE_NORMAL)
    bitmap = face.glyph.bitmap
    rows = [[level(bitmap.buffer[y * bitmap.pitch + x]) for x in range(bitmap.width)] for y in range(bitmap.rows)]
    top = BASELINE - face.glyph.bitmap_top
    rows = rows[max(TOP - top, 0):BOTTOM - top]  # only the rows inside the line
    top = max(top, TOP)

    while not any(rows[0]):
        rows, top = rows[1:], top + 1
    while not any(rows[-1]):
        rows.pop()
    inked = [x for x, column in enumerate(zip(*rows)) if any(column)]
    rows = [row[inked[0]:inked[-1] + 1] for row in rows]
    if letter.isalpha():  # fitted to its neighbours by its ink
        return rows, top
    before = max(face.glyph.bitmap_left + inked[0], 0)
    after = max(round(face.glyph.advance.x / 64) - before - len(rows[0]), 0)
    return [[0] * before + row + [0] * after for row in rows], top


def level(coverage):
    if coverage < CLEAR:
        return 0
    return 15 if coverage > FULL else min(range(16), key=lambda i: abs(LEVELS[i] - coverage))


def small_number(n):
    return [n] if n < 8 else [8 | n & 7, n >> 3]


def run_length(n):
    return [15] * ((n - 1) // 15) + [(n - 1) % 15]


def encode(rows, top):
    runs = [(value, len(list(run))) for value, run in groupby(value for row in rows for value in row)]
    nibbles = small_number(top) + small_number(len(rows[0]) - 1) + small_number(len(rows) - 1)
    if all(value in (0, 15) for value, _ in runs):
        nibbles.append(runs[0][0])  # after the first run, clear and full alternate
        for _, length in runs:
            nibbles += run_length(length)
    else:
        nibbles.append(1)  # each run begins with its level
        for value, length in runs:
            nibbles += [value, *run_length(length)] if value in (0, 15) else [value] * length
    nibbles += [0] * (len(nibbles) % 2)
    return bytes(low | high << 4 for low, high in zip(nibbles[::2], nibbles[1::2]))


def main():
    face = Face(FONT)
    face.set_char_size(round(EM * NARROWING * 64), round(EM * 64))
    pairs = height_map(face)
    text = "// Written by BuiltinGlyphs.py. Drawn from Inter, (c) The Inter Project Authors, SIL Open Font License 1.1.\n"
    for letter in map(chr, range(33, 127)):
        text += f"// '{letter}'\n"
        text += fill(" ".join(f"{byte}," for byte in encode(*draw(face, letter, pairs))), 120) + "\n"
    Path(__file__).with_suffix(".inc").write_text(text)


if __name__ == "__main__":
    main()
