// The list of string files. Loads them when they are needed, and drops them again.

#include "Base/rtl/ByteCursor.h"
#include "Base/rtl/Log.h"
#include "Engine/Text/TextContext.h"
#include "Engine/Text/TextRecord.h"

namespace {

constexpr uint64_t kKeptMs = 60000;

// Looks for a missing file at once, then about every 32 ms, and after a quarter of a second every 128 ms.
bool IsTimeToLook(uint32_t waitedBefore, uint32_t waitedNow) {
    uint32_t step = waitedBefore <= 256 ? 32 : 128;
    return waitedBefore == 0 || waitedNow / step != waitedBefore / step;
}

bool ReadRecords(TextFile& file, ByteCursor data) {
    file.records.assign(data.begin(), data.end());
    for (uint32_t i = 0; i < kTextsPerFile; ++i) {
        ByteCursor rest = data;
        TextRecordHeader header;
        if (!ByteCursorTake(rest, header) || header.size < sizeof header || header.size > data.size() ||
            header.bits == 0 || header.bits > 16) {
            LogPrintf(kLogProblem, "Invalid text string file data at language %u string %u", file.language,
                      file.firstText + i);
            file.records.clear();
            file.ends.clear();
            return false;
        }
        data = data.subspan(header.size);
        file.ends.push_back(uint32_t(file.records.size() - data.size()));
    }
    return true;
}

void TryToLoad(TextContext& context, TextFile& file, uint32_t elapsedMs) {
    uint32_t before = file.waitedMs;
    file.waitedMs += elapsedMs;
    if (!IsTimeToLook(before, file.waitedMs)) return;
    if (!file.isAskedFor) {
        file.isAskedFor = true;
        if (context.askForFile) context.askForFile(file.fileId);
    }
    if (!file.handle) file.handle = FileOpenId(file.fileId, kFileRead);
    if (!file.handle || !FileIsReady(file.handle)) return;

    uint32_t size;
    const void* data = FileGetData(file.handle, size);
    bool isWhole = ReadRecords(file, {static_cast<const uint8_t*>(data), size});
    FileReleaseData(file.handle, data);
    HandleClose(std::exchange(file.handle, nullptr));
    file.waitedMs = 0;
    file.lastUse = context.now;
    if (isWhole)
        context.loadedFiles.InsertLast(&file);
    else
        file.link.Unlink();  // a damaged file is loaded again when one of its strings is needed
}

void ForgetUnusedFiles(TextContext& context) {
    for (TextFile* file : context.loadedFiles) {
        if (context.now - file->lastUse <= kKeptMs) return;  // the remaining files were used even later
        if (file->waitingTexts) continue;
        file->link.Unlink();
        file->records = {};
        file->ends = {};
    }
}

}  // namespace

std::span<const uint8_t> TextFile::Record(TextId id) const {
    uint32_t index = id - firstText;
    uint32_t start = index ? ends[index - 1] : 0;
    return {&records[start], ends[index] - start};
}

void TextCacheSetCallback(TextFileRequestCallback callback) { TextGetContext().askForFile = callback; }

void TextCacheSetFiles(uint32_t language, uint32_t firstFileId, uint32_t fileCount) {
    EdCheck(language < kLanguageCount);
    std::deque<TextFile>& files = TextGetContext().files[language];
    EdCheck(files.empty());
    for (uint32_t i = 0; i < fileCount; ++i) {
        TextFile& file = files.emplace_back();
        file.language = language;
        file.firstText = i * kTextsPerFile;
        file.fileId = firstFileId + i;
    }
}

TextFile* TextFindFile(TextContext& context, uint32_t language, TextId id) {
    std::deque<TextFile>& files = context.files[language];
    return id / kTextsPerFile < files.size() ? &files[id / kTextsPerFile] : nullptr;
}

void TextKeepOrLoadFile(TextContext& context, TextFile& file) {
    if (file.IsLoaded()) {
        file.lastUse = context.now;
        context.loadedFiles.InsertLast(&file);
    } else if (!file.link.IsLinked()) {
        context.loadingFiles.InsertLast(&file);
        TryToLoad(context, file, 0);
    }
}

void TextCacheUpdate(uint32_t elapsedMs) {
    TextContext& context = TextGetContext();
    context.now += elapsedMs;
    ForgetUnusedFiles(context);
    for (TextFile* file : context.loadingFiles) TryToLoad(context, *file, elapsedMs);
    TextAnswerLoaded(context);
}
