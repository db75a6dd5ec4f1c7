#include "Host/HostText.h"

#include "Base/rtl/Str.h"

// StrToAnsi and OsStrAnsiToWide convert to and from UTF-8, despite their names. They also write a terminator, for which
// every string has room behind its last character.
std::string TextToHost(std::u16string_view text) {
    std::string result(3 * text.size(), 0);  // a UTF-16 unit becomes at most 3 bytes
    result.resize(StrToAnsi(result.data(), std::u16string(text).c_str(), result.size() + 1));
    return result;
}

std::u16string TextFromHost(std::string_view text) {
    std::u16string result(text.size(), 0);  // a byte becomes at most one UTF-16 unit
    result.resize(OsStrAnsiToWide(result.data(), std::string(text).c_str(), result.size() + 1));
    return result;
}
