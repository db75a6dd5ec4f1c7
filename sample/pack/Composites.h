// Compiles a composite file, which says what characters are put together from. The lines after a record fill it.
//
//     record 2                          # its number; missing numbers are empty records
//     list 11                           # adds the record to this list, for every race and profession
//     man 1350010 skin 1351000 dyed     # a model, or 0; then its textures for "skin" and "clothes". "dyed": there is
//     woman 1350011 clothes 1351004     # a mask for dyes, whose number is two higher than the texture's
//
//     armour 100 15                     # a record of this class for each profession p, with the number 100 + p
//     plain 1062010                     # its model when nobody wears it
//
//     order 2 1 13  21 20 22 23         # the order of the records in list 13, for race 2 and profession 1
#pragma once

#include <string>

std::string CompositesCompile(const std::string& source);
