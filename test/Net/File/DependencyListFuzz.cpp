// Loads arbitrary bytes as a dependency list. Either it is refused, or everything in it can be fetched.
#include "Base/rtl/EdAssert.h"
#include "Net/File/FcDep.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    Array<FcVersion> all, files;
    FcDepError error = FcDepLoad({data, size});
    EdCheck(FcDepParsePairs({data, size}, all) == error);
    FcDepAllPairs(files);
    EdCheck(error == FcDepError::kNone || files.IsEmpty());
    uint32_t count = files.Count();
    FcDepExpand(files, false);
    EdCheck(files.Count() == count);
    return 0;
}
