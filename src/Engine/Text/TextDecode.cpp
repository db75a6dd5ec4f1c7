// TextDecode and its requests, which wait until their string files are loaded.

#include <algorithm>

#include "Base/rtl/Log.h"
#include "Engine/Text/TextContext.h"
#include "Engine/Text/TextExpand.h"
#include "Engine/Text/TextFixup.h"
#include "Engine/Text/TextRecord.h"

namespace {

bool AreFilesLoaded(const TextRequest& request) { return std::ranges::all_of(request.files, &TextFile::IsLoaded); }

// Lists the files that the request needs. Returns false if it names a string that no file has.
bool FindFiles(TextContext& context, TextRequest& request) {
    CodedStringScanner scanner(request.coded.c_str());
    for (; scanner.piece != CodedStringScanner::kEnd; scanner.Next()) {
        if (scanner.piece != CodedStringScanner::kReference) continue;
        TextFile* file = TextFindFile(context, request.language, TextId(scanner.number));
        if (!file) {
            LogPrintf(kLogProblem, "no text %u in language %u", TextId(scanner.number), request.language);
            return false;
        }
        if (std::ranges::find(request.files, file) == request.files.end()) request.files.push_back(file);
    }
    return true;
}

std::u16string Compose(TextContext& context, const TextRequest& request) {
    auto find = [&](TextId id, uint64_t key) {
        return TextRecordDecode(TextFindFile(context, request.language, id)->Record(id), key);
    };
    std::u16string expanded, text;
    if (!TextExpandIfValid(request.coded.c_str(), find, expanded)) return {};
    TextFixupApply(text, expanded, request.language, request.gender);
    if (std::ranges::any_of(text, [](char16_t c) { return c < u' ' && c != u'\n'; })) {
        TextLogWords("Invalid string:", text);
        return {};
    }
    return text;
}

void Retire(TextContext& context, TextRequest& request) {
    request.node.Unlink();
    request.link.Unlink();
    for (TextFile* file : request.files) --file->waitingTexts;
    request.files.clear();
    context.idleRequests.InsertLast(&request);
}

// Retires the request before it calls back, because the callback may decode and cancel texts.
void Answer(TextContext& context, TextRequest& request) {
    std::u16string text = Compose(context, request);
    TextRequestKey key = request.key;
    Retire(context, request);
    key.callback(key.user, text.c_str());
}

}  // namespace

void TextDecode(CodedString text, TextDecodeCallback callback, UserWord user) {
    EdCheck(text && callback);
    if (*text == kTextAnother) ++text;  // a separator, if the text was appended to an empty one
    if (!TextIsCodedString(text)) {
        TextLogWords("Text parser data string:", text);
        return callback(user, u"");
    }

    TextContext& context = TextGetContext();
    TextRequest* request = context.idleRequests.First();
    if (!request) request = &context.requestMemory.emplace_back();
    request->link.Unlink();
    request->key = {callback, user};
    request->language = context.language;
    request->gender = context.gender;
    request->coded = text;
    context.requests.Insert(request);
    bool isKnown = FindFiles(context, *request);
    for (TextFile* file : request->files) ++file->waitingTexts;  // until Retire
    if (!isKnown) {
        Retire(context, *request);
        return callback(user, u"");
    }
    for (TextFile* file : request->files) TextKeepOrLoadFile(context, *file);
    if (AreFilesLoaded(*request)) Answer(context, *request);
}

void TextDecodeCancel(TextDecodeCallback callback, UserWord user) {
    TextContext& context = TextGetContext();
    while (TextRequest* request = context.requests.Find(TextRequestKey{callback, user})) Retire(context, *request);
}

void TextAnswerLoaded(TextContext& context) {
    // First lists all of them, because the callbacks may add and remove requests.
    for (TextRequest* request : context.requests)
        if (AreFilesLoaded(*request)) context.readyRequests.InsertLast(request);
    while (TextRequest* request = context.readyRequests.First()) Answer(context, *request);
}
