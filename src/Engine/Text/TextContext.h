// The text store's state, one for each thread's context.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "Base/rtl/Hash.h"
#include "Engine/Archive/File.h"
#include "Engine/Text/Text.h"

// A string file. It is read when a string of it is wanted, and forgotten a minute after the last use.
struct TextFile {
    ~TextFile() { HandleCloseSafe(handle); }
    bool IsLoaded() const { return !ends.empty(); }
    std::span<const uint8_t> Record(TextId id) const;

    uint32_t language = 0;
    TextId firstText = 0;
    uint32_t fileId = 0;
    std::vector<uint8_t> records;
    std::vector<uint32_t> ends;  // of each record; empty until all are there
    HFile handle = nullptr;
    bool isAskedFor = false;  // from the file server
    uint32_t waitedMs = 0;
    uint64_t lastUse = 0;
    uint32_t requests = 0;  // that wait for this file, or for another one as well
    Link<TextFile> link;    // among those to be loaded, or those that are
};

struct TextRequestKey {
    TextDecodeCallback callback;
    UserWord user;
    bool operator==(const TextRequestKey&) const = default;
};
struct TextRequest {
    TextRequestKey key;
    uint32_t language;
    uint32_t gender;
    std::u16string coded;
    std::vector<TextFile*> files;
    HashNode<TextRequest> node;  // until it is answered or cancelled
    Link<TextRequest> link;      // among those that can be answered, or those to be used again
};

struct TextContext {
    std::deque<Array<char16_t>> buffers;
    uint32_t usedBuffers = 0;

    std::span<const uint32_t> secureIds;
    TextFileRequestCallback askForFile = nullptr;
    std::deque<TextFile> files[kLanguageCount];
    List<TextFile, &TextFile::link> missingFiles;
    List<TextFile, &TextFile::link> loadedFiles;  // the latest used one is the last
    uint64_t now = 0;                             // ms

    std::deque<TextRequest> requestMemory;
    List<TextRequest, &TextRequest::link> idleRequests;
    List<TextRequest, &TextRequest::link> readyRequests;
    Hash<TextRequest, &TextRequest::node, &TextRequest::key> requests;

    uint32_t language = 0;
    uint32_t gender = 0;
};
TextContext& TextGetContext();

Array<char16_t>& TextTakeBuffer();
bool TextIsSecure(TextId id);

TextFile* TextFindFile(TextContext& context, uint32_t language, TextId id);  // null: no such string
void TextUseFile(TextContext& context, TextFile& file);                      // loads it when it isn't there
void TextAnswerLoaded(TextContext& context);  // the requests that have all their files now
