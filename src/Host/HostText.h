// Texts on their way to and from Host, which speaks UTF-8.
#pragma once

#include <string>
#include <string_view>

std::string TextToHost(std::u16string_view text);
std::u16string TextFromHost(std::string_view text);
