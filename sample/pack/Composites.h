// Turns the text of a composite file into what the game reads. A record is followed by the lines that fill it.
//
//     record 2                          # its number; those that are left out stay empty
//     list 11                           # it is in this list, for every race and profession
//     man 1350010 skin 1351000 dyed     # a model, or 0; then its textures for "skin" and "clothes", each of which
//     woman 1350011 clothes 1351004     # may be "dyed" by its mask, which is the file after the next
//
//     armour 100 15                     # a record of this class for each profession p, under the number 100 + p
//     plain 1062010                     # the model of it when nobody wears it
//
//     order 2 1 13  21 20 22 23         # list 13 of race 2 and profession 1 has its records in this order
#pragma once

#include <string>

std::string CompositesCompile(const std::string& source);
