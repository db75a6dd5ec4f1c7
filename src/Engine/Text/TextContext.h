// The state of the text system. Each thread's context has its own.
#pragma once

#include <deque>
#include <memory>
#include <string>
#include <vector>

#include "Base/rtl/Hash.h"
#include "Engine/Archive/File.h"
#include "Engine/Text/Text.h"

// A string file. It is loaded when one of its strings is needed, and dropped a minute after the last use.
struct TextFile {
    ~TextFile() { HandleCloseSafe(handle); }
    bool IsLoaded() const { return !ends.empty(); }
    std::span<const uint8_t> Record(TextId id) const;

    uint32_t language = 0;
    TextId firstText = 0;
    uint32_t fileId = 0;
    std::vector<uint8_t> records;
    std::vector<uint32_t> ends;  // where each record ends; empty until the file is loaded
    HFile handle = nullptr;
    bool isAskedFor = false;  // requested from the file server
    uint32_t waitedMs = 0;    // how long the file has been missing
    uint64_t lastUse = 0;
    uint32_t waitingTexts = 0;  // how many texts can't be decoded without this file
    Link<TextFile> link;        // in TextContext::loadingFiles or loadedFiles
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
    HashNode<TextRequest> node;  // in TextContext::requests, until the request is answered or cancelled
    Link<TextRequest> link;      // in TextContext::readyRequests or idleRequests
};

struct TextContext {
    // For the results of TextEncodeId and similar functions, until TextBufferRelease.
    std::deque<Array<char16_t>> buffers;
    uint32_t usedBuffers = 0;

    std::span<const uint32_t> secureBits;  // a bit for each string
    TextFileRequestCallback askForFile = nullptr;
    std::deque<TextFile> files[kLanguageCount];
    List<TextFile, &TextFile::link> loadingFiles;  // needed, but not loaded yet
    List<TextFile, &TextFile::link> loadedFiles;   // least recently used first
    uint64_t now = 0;                              // in ms

    std::deque<TextRequest> requestMemory;
    List<TextRequest, &TextRequest::link> idleRequests;  // answered or cancelled; kept for new requests
    List<TextRequest, &TextRequest::link> readyRequests;
    Hash<TextRequest, &TextRequest::node, &TextRequest::key> requests;

    uint32_t language = 0;
    uint32_t gender = 0;
};
TextContext& TextGetContext();

Array<char16_t>& TextTakeBuffer();
bool TextIsSecure(TextId id);

TextFile* TextFindFile(TextContext& context, uint32_t language, TextId id);  // null: no such string
void TextKeepOrLoadFile(TextContext& context, TextFile& file);               // a loaded file stays for another minute
void TextAnswerLoaded(TextContext& context);  // answers the requests whose files are all loaded
