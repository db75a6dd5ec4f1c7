#include "Ui/Game/Common/GmDrag.h"

#include "Client/Item/ItCli.h"
#include "Engine/Archive/File.h"
#include "Ui/Game/Common/GmArt.h"

uint32_t GmDragGetItem(const FrameDragMsg& drag) {
    const uint32_t kind = drag.value;
    // The kinds for which `payload` is a GmDraggedItem, which consists of the item.
    const bool isItem = kind == kGmDragMixedDye || (kind >= kGmDragItem && kind <= kGmDragCartItem) ||
                        (kind >= kGmDragUpgrade && kind <= kGmDragQuestItem);
    const uint32_t item = isItem ? *static_cast<const uint32_t*>(drag.payload) : 0;
    return ItCliItemExists(item) ? item : 0;
}

void GmDragShowAnswer(HFrame source, const FrameDragMsg& drag) {
    constexpr uint32_t kFileAccepts = 9075, kFileArrow = 8957;
    FrameSetCursorImage(source, FileIdToName(*drag.result ? kFileAccepts : kFileArrow), {});
    if (!*drag.result) FrameAddCursorImage(source, FileIdToName(kArtCursorRefuses));
}
