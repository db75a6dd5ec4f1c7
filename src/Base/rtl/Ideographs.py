#!/usr/bin/env python3
"""Writes Ideographs.inc: which scripts use each ideograph, according to the character sets of their countries."""
from collections import Counter
from pathlib import Path

FIRST, LAST = 0x4E00, 0x9FA5


def code(character, charset):
    """The character's two-byte code there, 0 if it has none."""
    encoded = character.encode(charset, "ignore")
    return int.from_bytes(encoded, "big") if len(encoded) == 2 else 0


def flags(character):
    """The character's CjkFlags (CharClass.h)."""
    japanese = code(character, "cp932")
    is_common_in_japan = 0x889F <= japanese <= 0x9872  # level 1 of the Japanese standard
    # Only the frequent characters of Big5 count. Names may also contain U+4E07 in place of its traditional form,
    # U+842C.
    is_traditional = 0xA440 <= code(character, "cp950") <= 0xC67E or character == "\u4e07"
    return (
        (0x40 if code(character, "gb2312") else 0x80)
        | (0x10 if is_traditional else 0)
        | (0x04 if is_common_in_japan else 0x08 if japanese else 0)
        | (0x01 if code(character, "cp949") else 0)
    )


table = [flags(chr(unit)) for unit in range(FIRST, LAST + 1)]
kinds = [kind for kind, _ in Counter(table).most_common()]
letters = "".join(chr(ord("a") + kinds.index(kind)) for kind in table)
rows = [f'    "{letters[i:i + 112]}"' for i in range(0, len(letters), 112)]
Path(__file__).with_suffix(".inc").write_text(
    "// Written by Ideographs.py: a letter for each ideograph, the index of its flags.\n"
    f"constexpr uint8_t kIdeographKinds[] = {{{', '.join(map(hex, kinds))}}};\n"
    "constexpr char kIdeographs[] =\n" + "\n".join(rows) + ";\n"
)
