#include "Platform/OsClipboard.h"

#include "Host/HostText.h"
#include "Host/HostWindow.h"

uint32_t OsClipboardGetText(uint32_t capacity, Array<char16_t>& out) {
    EdCheck(capacity && out.IsEmpty());
    std::u16string text = TextFromHost(HostClipboardGetText());
    out.Append(text.data(), std::min(uint32_t(text.size()), capacity - 1));
    out.Add(u'\0');
    return out.Count();
}

bool OsClipboardSetText(const char16_t* text) { return HostClipboardSetText(TextToHost(text).c_str()); }
