// A carousel: framed pictures on an arc, of which the player chooses one with the mouse or the arrow keys. The cards
// fly in when the carousel is first drawn.
#pragma once

#include "Engine/Controls/CtlApi.h"
#include "Engine/Text/Text.h"
#include "Ui/Characters/UiCardDeck.h"

FrameProcedure UiCardSelectProc;  // creation parameter: a CardSelectCreate*

enum CardSelectNotify : uint32_t {
    kCardHovered = 6,  // data: CardHover*
    kCardChosen = 7,   // data: CardChoice*
    kCardRefused = 8,  // data: the index of a disabled card that was clicked
};
struct CardHover {
    int32_t index;
    bool isOver;
};
struct CardChoice {
    int32_t index;
    bool isDoubleClick;
    bool isHighlighted = !isDoubleClick;  // the parent may change this
};

struct CardSelectCard {
    HGrMaterial picture;
    GrRect texture = {0, 0, 1, 1};
    bool isEnabled = true;
};
struct CardSelectMaterial {
    int32_t index;
    HGrMaterial picture;
};
struct CardSelectText {
    int32_t index;
    CodedString text;
    bool isVertical = false;
};
constexpr CtlMessage<void(CardSelectCard)> CardSelectAddCard{64};
constexpr CtlMessage<void()> CardSelectClear{65};
constexpr CtlMessage<void(int32_t)> CardSelectDisableCard{66};
constexpr CtlMessage<void(int32_t)> CardSelectEnableCard{67};
constexpr CtlMessage<int32_t()> CardSelectGetSelection{68};  // -1: none
constexpr CtlMessage<bool(int32_t)> CardSelectIsCardVisible{69};
constexpr CtlMessage<void()> CardSelectRestartIntro{70};
constexpr CtlMessage<void(int32_t)> CardSelectSetSelection{71};  // doesn't notify the parent
constexpr CtlMessage<void(CardSelectMaterial)> CardSelectSetCardMaterial{72};
constexpr CtlMessage<void(CardSelectText)> CardSelectSetCardText{73};

// Creates a carousel that fills its parent, behind the other children, and has large captions.
HFrame UiCardSelectCreate(HFrame parent, int32_t id, const CardSelectCreate& shape);
void UiCardSelectAddPicture(HFrame cards, int32_t nextIndex, uint32_t file, TextId caption);
