// Reads arbitrary bytes as a file server's messages, and unpacks the file in them.
#include "Base/compress/CmpIo.h"
#include "Net/File/FcStream.h"

namespace {

constexpr uint32_t kLargestUnpacked = 1 << 20;  // more would only take time

void Read(FcDownload& download, const FcMessage& message) {
    if (message.type == 5) download.Start(message.body);
    if (message.type != 6 || !download.fileId || !download.Add(message.body) || !download.IsComplete()) return;
    Array<uint8_t> file;
    file.SetCount(std::min(download.size, kLargestUnpacked));
    CmpDecompress(file, download.data);
    download = FcDownload();
}

}  // namespace

// The first byte tells how much arrives at a time.
extern "C" int LLVMFuzzerTestOneInput(const uint8_t* input, size_t size) {
    if (size == 0) return 0;
    size_t piece = size_t(input[0]) * input[0] + 1;
    FcStream stream;
    FcDownload download;
    FcMessage message;
    for (size_t begin = 1, end = 1; end < size;) {
        end = std::min(end + piece, size);
        ByteCursor rest = {input + begin, end - begin};
        for (;;) {
            FcStream::Event event = stream.Next(rest, message);
            if (event == FcStream::Event::kBroken) return 0;
            if (event == FcStream::Event::kNeedsMore) break;
            if (event == FcStream::Event::kMessage) Read(download, message);
        }
        begin = end - rest.size();
    }
    return 0;
}
