// Any bytes as the two sides of a model file: they are read whole or refused.
#include "Engine/Model/Format/MdlRead.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    ModelFileAnim anim;
    ModelFileGeometry geometry;
    anim.soundNames = anim.modelNames = geometry.textureNames = geometry.materialNames = {u"a", u"b"};
    MdlReadNames({data, size});
    MdlReadAnim({data, size}, 1, anim);
    MdlReadGeometry({data, size}, geometry);
    return 0;
}
