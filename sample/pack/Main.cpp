// QmPack makes a data archive from a folder of content files (Content.h explains their names), and lists, extracts or
// checks the files in archives.

#include <iostream>

#include "sample/pack/Pack.h"

int main(int count, char** words) {
    std::string command = count > 1 ? words[1] : "";
    try {
        if (command == "pack" && count == 4) {
            PackFolder(words[2], words[3]);
        } else if (command == "list" && count == 3) {
            PackList(words[2], std::cout);
        } else if (command == "extract" && count == 5) {
            PackExtract(words[2], words[3], words[4]);
        } else if (command == "check" && count == 3) {
            return PackCheck(words[2], std::cout) ? 0 : 1;
        } else {
            std::cerr << "QmPack pack FOLDER ARCHIVE\n"
                         "    makes an archive of the files in FOLDER: 4097.txt, models/13290-harbour-stream2.mdl\n"
                         "QmPack list ARCHIVE\n"
                         "    shows the number, the stream and the size of each file\n"
                         "QmPack extract ARCHIVE ID[:STREAM] FILE\n"
                         "QmPack check ARCHIVE\n"
                         "    reads all files, and reports the damaged ones\n";
            return 2;
        }
    } catch (const std::exception& error) {
        std::cerr << "QmPack: " << error.what() << '\n';
        return 1;
    }
}
