// The stand-in file server. For tests, it can also break the rules of its protocol.
#pragma once

#include <vector>

#include "sample/servers/Common/Frame.h"
#include "sample/servers/FileContent.h"

// The faults that the server can show, so that tests see how clients deal with them.
enum class FileFault {
    kNone,
    kSizes,     // announces that the file gets smaller when it is unpacked
    kChecksum,  // announces a wrong checksum
    kEndless,   // sends more bytes than it has announced
    kCut,       // closes the connection before the end of the file
    kUnknown,   // sends a message of a type that doesn't exist
    kUnasked,   // sends a file that the client hasn't asked for
    kTorn,      // leaves out the last bytes; the checksum fits what is sent
    kChanged,   // changes some bytes; the checksum fits what is sent
};

class FileServer {
public:
    // Besides the settings of FileContent, the section "Files" may have:
    //     fault      what to do wrong: sizes, checksum, endless, cut, unknown, unasked, torn or changed
    //     faultFile  the base ids of the files to do it with; by default, all
    //     faults     how many times to do it; by default, always
    explicit FileServer(HProfile settings);

    std::unique_ptr<Session> Open(Connection& connection);
    // Returns what to do wrong with the file that is sent next, and counts it towards the setting `faults`.
    FileFault TakeFault(uint32_t baseId);

    const FileContent content;

private:
    FileFault m_fault;
    std::vector<uint32_t> m_faultFiles;
    uint32_t m_faults;  // how many are still to come
};
