// The stand-in file server. For tests it can also break the rules on purpose.
#pragma once

#include <vector>

#include "sample/servers/Common/Frame.h"
#include "sample/servers/FileContent.h"

enum class FileFault {
    kNone,
    kSizes,     // a file that is larger packed than unpacked
    kChecksum,  // a wrong one
    kEndless,   // more bytes than were announced
    kCut,       // the connection ends before the file does
    kUnknown,   // a message of a type that doesn't exist
    kUnasked,   // a file that nobody asked for
    kTorn,      // one without its last bytes, though with the right checksum for it
    kChanged,   // one with some wrong bytes, in the same way
};

class FileServer {
public:
    // Besides what FileContent takes, the settings' section "Files" may have:
    //     fault      what to do wrong: sizes, checksum, endless, cut, unknown, unasked, torn or changed
    //     faultFile  only with these files, by their base ids
    //     faults     only so many times
    explicit FileServer(HProfile settings);

    std::unique_ptr<Session> Open(Connection& connection);
    FileFault TakeFault(uint32_t baseId);  // what to do wrong with the file that is about to be sent

    const FileContent content;

private:
    FileFault m_fault;
    std::vector<uint32_t> m_faultFiles;
    uint32_t m_faults;
};
