// Writes coded strings. Those that are passed in may come from outside; a broken one is replaced by string 0, which is
// empty.

#include "Base/rtl/Log.h"
#include "Engine/Text/TextContext.h"
#include "Engine/Text/TextScan.h"

namespace {

using Words = Array<char16_t>;

constexpr char16_t kEmpty[] = {kTextDigit, kTextEnd};  // string 0

CodedString Checked(CodedString text) {
    EdCheck(text);
    if (TextIsWhole(text)) return text;
    TextLogWords("Text parser data string:", text);
    return kEmpty;
}

void AddNumber(Words& to, uint32_t value) {
    if (value < kTextRadix) {
        to.Add(char16_t(value + kTextDigit));
        return;
    }
    uint32_t scale = kTextRadix;
    while (value / scale >= kTextRadix) scale *= kTextRadix;
    for (; scale > 1; scale /= kTextRadix) to.Add(char16_t((value / scale % kTextRadix + kTextDigit) | kTextMore));
    to.Add(char16_t(value % kTextRadix + kTextDigit));
}

void AddWords(Words& to, CodedString text) { to.Append(text, uint32_t(StrLenW(text))); }

void AddParams(Words& to, TextParams params) {
    for (const TextParam& param : params) {
        EdCheck(param.kind > 0 && param.kind < kTextKinds);
        to.Add(char16_t(param.kind + kTextDigit));
        if (TextParamIsPlainText(param.kind)) {
            EdCheck(param.text);
            for (const char16_t* c = param.text; *c; ++c) {
                if (*c == u'[' || *c == u'\\' || *c == u']') to.Add(u'\\');
                to.Add(*c < kTextFirstChar ? u' ' : *c);
            }
            to.Add(kTextClose);
        } else if (TextParamIsCoded(param.kind)) {
            AddWords(to, Checked(param.text));
            to.Add(kTextClose);
        } else {
            EdCheck(!param.text);
            AddNumber(to, param.number);
        }
    }
    to.Add(kTextEnd);
}

// Removes the end mark of a coded string or replaces it by a separator, so that `next` and further words can follow.
void RemoveEndMarkFor(Words& to, char16_t next) {
    if (to.IsEmpty()) return;
    EdCheck(to.Last() == kTextEnd);
    if (TextIsCodedDigit(next))
        to.Last() = kTextAnother;
    else
        to.RemoveLast();
}

void AddReference(Words& to, TextId id, TextParams params) {
    if (TextIsSecure(id)) {
        LogPrintfW(kLogProblem, u"Text: Encoding encrypted string (%u). Check this string's security field.", id);
        id = 0;
    }
    RemoveEndMarkFor(to, kTextDigit);  // the id comes next, which begins with a digit
    AddNumber(to, id);
    AddParams(to, params);
}

Words& CopyToBuffer(CodedString text) {
    Words& to = TextTakeBuffer();
    AddWords(to, Checked(text));
    to.Add(kTextEnd);
    return to;
}

}  // namespace

void TextEncodeIdTo(Words& to, TextId id, TextParams params) {
    to.Clear();
    AddReference(to, id, params);
}

void TextAppendIdTo(Words& to, TextId id, TextParams params) { AddReference(to, id, params); }

void TextAppendCoded(Words& to, CodedString text) {
    text = Checked(text);
    if (*text == kTextAnother) ++text;  // RemoveEndMarkFor adds a separator if one is needed
    if (*text == kTextEnd) text = kEmpty;
    RemoveEndMarkFor(to, *text);
    AddWords(to, text);
    to.Add(kTextEnd);
}

CodedString TextEncodeId(TextId id) { return TextEncodeFormat(id, {}); }

CodedString TextEncodeFormat(TextId id, TextParams params) {
    Words& to = TextTakeBuffer();
    AddReference(to, id, params);
    return to.Data();
}

CodedString TextEncodeCodedFormat(CodedString head, TextParams params) {
    CodedStringScanner scanner(Checked(head));
    Words& to = TextTakeBuffer();
    if (scanner.piece == CodedStringScanner::kReference)
        to.Append(scanner.CodedPiece());
    else
        to.Add(kTextDigit);  // string 0
    AddParams(to, params);
    return to.Data();
}

CodedString TextAppendId(CodedString text, TextId id) { return TextAppendFormat(text, id, {}); }

CodedString TextAppendFormat(CodedString text, TextId id, TextParams params) {
    Words& to = CopyToBuffer(text);
    AddReference(to, id, params);
    return to.Data();
}

CodedString TextConcat(CodedString text, CodedString other) {
    Words& to = CopyToBuffer(text);
    TextAppendCoded(to, other);
    return to.Data();
}

CodedString TextBufferCopy(CodedString text) { return CopyToBuffer(text).Data(); }

CodedString TextReplaceParams(CodedString text, uint32_t firstKind, uint32_t lastKind, TextResolver resolve) {
    EdCheck(lastKind - firstKind < 3);  // they become kCoded1 to kCoded3
    Words& to = TextTakeBuffer();
    CodedStringScanner scanner(Checked(text));
    for (; scanner.piece != CodedStringScanner::kEnd; scanner.Next()) {
        if (scanner.piece != CodedStringScanner::kNumber || scanner.kind < firstKind || scanner.kind > lastKind) {
            to.Append(scanner.CodedPiece());
            continue;
        }
        CodedString value = resolve(uint32_t(scanner.number));
        const uint32_t newFirstKind = value ? kCoded1 : kStr1;  // without a value, an empty plain text fills the slot
        const uint32_t newKind = newFirstKind + scanner.kind - firstKind;
        to.Add(char16_t(kTextDigit + newKind));
        if (value) AddWords(to, Checked(value));
        to.Add(kTextClose);
    }
    to.Add(kTextEnd);
    return to.Data();
}
