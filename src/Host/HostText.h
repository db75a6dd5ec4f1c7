// Converts between the program's UTF-16 and the UTF-8 that this folder uses.
#pragma once

#include <string>
#include <string_view>

std::string TextToHost(std::u16string_view text);
std::u16string TextFromHost(std::string_view text);
