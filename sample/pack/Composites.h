// Compiles a composite file, which says what characters are put together from. A line with "record" or "armour" begins
// records, and the lines after it fill them.
//
//     record 2                          # its number; missing numbers are empty records
//     list 11                           # adds the record to this list, for every race and profession
//     man 1350010 skin 1351000 dyed     # a model, or 0; then its textures for "skin" and "clothes". "dyed": there is
//     woman 1350011 clothes 1351004     # a mask for dyes, whose number is two higher than the texture's
//
//     armour 100 15                     # ten records for armour of class 15: number 101 for profession 1, and so on
//     plain 1062010                     # the model of such an item when nobody wears it
//
//     order 2 1 13  21 20 22 23         # the order of the records in list 13, for race 2 and profession 1
#pragma once

#include <string>

std::string CompositesCompile(const std::string& source);
