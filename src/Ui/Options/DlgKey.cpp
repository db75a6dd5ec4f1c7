// The options page for the key bindings.
#include "Engine/Controls/CtlEdit.h"
#include "Engine/Controls/CtlFrameList.h"
#include "Engine/Controls/CtlList.h"
#include "Engine/Controls/CtlTextSelectable.h"
#include "Engine/Controls/CtlView.h"
#include "Settings/Pref.h"
#include "Ui/Kit/UiPicture.h"
#include "Ui/Kit/UiStack.h"
#include "Ui/Options/UiOptionsPage.h"

namespace {

// A notification from the field in which the player presses a key. Data: the key; kKeyUnknown: the field is empty
// again.
constexpr uint32_t kCaptured = 12;

// Registers keys that the dialog or the game would otherwise take: Escape, which the dialog gets first, and the
// function keys, which go to frames that registered them, wherever the focus is.
void ClaimKeys(HFrame field, bool isOn) {
    constexpr uint32_t kFunctionKeys = 12;
    const auto change = isOn ? FrameKeyRegister : FrameKeyUnregister;
    change(field, kKeyEscape, kFrKeyFirst);
    for (uint32_t i = 0; i < kFunctionKeys; ++i) change(field, kKeyF1 + i, kFrKeyAnyModifiers);
}

UserWord CaptureProc(const FrameMsg& msg, void* data, void* result) {
    switch (msg.code) {
        case kFrQueryBase: CtlSetBase(data, UiCtlEditFieldProc); break;
        case kFrCharacter: return 0;  // the field shows the key's name, not the typed character
        case kFrFocusChanged: ClaimKeys(msg.frame, data); break;
        case kFrTextReady: CtlEditSetText(msg.frame, FrameData<FrTextReady>(data).text); return 0;
        case kFrKeyDown: {
            const uint32_t key = FrameData<FrameKeyMsg>(data).code;
            const bool isFilled = CtlEditGetTextLength(msg.frame);
            // Once the field shows a key, these keys do again what they do in other fields.
            if (isFilled && (key == kKeyEscape || key == kKeyEnter || key == kKeyTab)) break;
            if (isFilled && key == kKeyBackspace) {
                CtlEditSetText(msg.frame, u"");
                CtlNotify(msg.frame, kCaptured, kKeyUnknown);
            } else if (key < kKeyUnknown) {
                FrameRequestText(msg.frame, ConstKeyGetName(key));
                CtlNotify(msg.frame, kCaptured, key);
            }
            return 0;
        }
    }
    return FrameDefaultProc(msg, data, result);
}

class Keys : public UiOptionsPage {
    enum Child {
        kHeader,
        kActionsLabel,
        kActions,
        kDescription,
        kKeysLabel,
        kKeys,
        kCaptureLabel,
        kBoundTo,
        kCapture,
        kBind,
        kUnbind,
        kDefaults,
        kUndo
    };

    void OnCreate(UserWord) override {
        constexpr TextId kTextHeader = 38703, kTextAction = 167, kTextKeys = 169, kTextCapture = 168;
        constexpr TextId kTextBind = 20, kTextUnbind = 21, kTextReset = 41930, kTextUndo = 41982;
        AddHeader(kHeader, kTextHeader);
        CtlTextSetColor(AddLabel(kActionsLabel, kTextAction), kUiLabelText);
        const CtlViewChild list = {0, CtlFrameListSelectProc};
        const HFrame actions =
            FrameCreate(Frame(), kFrArrangedByParent | kCtlViewHasBarRight, kActions, UiViewProc, UserWord(&list));
        AddNote(kDescription, kTextNone);
        CtlTextSetColor(AddLabel(kKeysLabel, kTextKeys), kUiLabelText);
        const HFrame keys = FrameCreate(Frame(), kFrArrangedByParent, kKeys, UiCtlListProc);
        for (HFrame box : {actions, keys}) FrameHandlerPush(box, UiCtlImageBorderProc, kUiBorderIsPlain);
        CtlTextSetColor(AddLabel(kCaptureLabel, kTextCapture), kUiLabelText);
        AddNote(kBoundTo, kTextNone);
        FrameCreate(Frame(), kFrArrangedByParent, kCapture, CaptureProc);
        AddButton(kBind, kTextBind, nullptr, kCtlBtnTakesEnter);
        AddButton(kUnbind, kTextUnbind);
        AddButton(kDefaults, kTextReset);
        AddButton(kUndo, kTextUndo);

        for (uint32_t action = kConstFirstCommand; action < kConstKeyCodes; ++action)
            CtlFrameListAddItem(actions, {kCtlSelectableIsOneLine, int32_t(action), UiCtlImeRowProc,
                                          UserWord(ConstKeyGetName(action))});
        CtlFrameListSetCompare(actions, CtlTextSelectableCompare);
        CtlFrameListSelect(actions, kConstFirstCommand);
        ShowAction();
        m_isComplete = true;
    }

    void ShowAction() const {
        const CommandsByKey& bindings = PrefGetKeyBindings();
        CtlTextSetText(Get(kDescription), ConstKeyGetShortName(m_action));
        CtlListClear(Get(kKeys));
        for (uint32_t key = 0; key < kKeyCount; ++key) {
            if (bindings[key] != m_action) continue;
            const CtlListCellInfo cells[] = {{.text = ConstKeyGetName(key), .data = key}};
            CtlListAddRow(Get(kKeys), {cells});
        }
        FrameEnable(Get(kUnbind), false);
        ShowBinding();
    }

    // Shows which command the pressed key has, and enables the buttons that would change something.
    void ShowBinding() const {
        constexpr TextId kTextBoundTo = 164, kTextUnbound = 165;
        const CommandsByKey& bindings = PrefGetKeyBindings();
        CodedString boundTo = TextEncodeId(kTextEmpty);
        if (m_captured != kKeyUnknown) {
            const uint32_t action = bindings[m_captured];
            const bool isBound = action >= kConstFirstCommand && action < kConstKeyCodes;
            const CodedString name = isBound ? ConstKeyGetName(action) : TextEncodeId(kTextUnbound);
            boundTo = TextEncodeFormat(kTextBoundTo, {{kCoded1, name}});
        }
        CtlTextSetText(Get(kBoundTo), boundTo);
        FrameEnable(Get(kBind), m_captured != kKeyUnknown && bindings[m_captured] != m_action);
        FrameEnable(Get(kDefaults), bindings != ConstKeyGetTable());
        FrameEnable(Get(kUndo), bindings != m_atFirst);
    }

    void Press(int32_t button) {
        CommandsByKey bindings = PrefGetKeyBindings();
        if (button == kBind) {
            bindings[m_captured] = m_action;
            m_captured = kKeyUnknown;
            CtlEditSetText(Get(kCapture), u"");
        } else if (button == kUnbind) {
            const auto key = uint32_t(CtlListGetCell(Get(kKeys), {}).data);  // of the selected row
            bindings[key] = key;  // a key without a command stands for itself
        } else {
            bindings = button == kDefaults ? ConstKeyGetTable() : m_atFirst;
        }
        PrefSetKeyBindings(bindings);
    }

    void OnChildNotify(const FrNotify& notify) override {
        if (!m_isComplete) return;
        auto is = [&](Child child, uint32_t code) { return notify.childId == child && notify.code == code; };
        if (is(kActions, kCtlListItemNotified)) {
            const auto& item = FrameData<FrNotify>(notify.data);
            const bool isPreview = item.data;  // a preview of another language keeps the order
            if (item.code != kCtlSelectableArrived || isPreview) return;
            CtlFrameListSortItem(Get(kActions), item.childId);
            BringIntoSight(0.1f);  // once, after the last name has arrived
        }
        if (is(kActions, kCtlViewContentResized)) BringIntoSight(0);
        if (is(kActions, kCtlListSelected)) {
            m_action = uint32_t(FrameValue(notify.data));
            ShowAction();
        }
        if (is(kKeys, kCtlListRowSelected)) {
            const auto row = int32_t(FrameValue(notify.data));  // -1: none
            FrameEnable(Get(kUnbind), row >= 0);
        }
        if (is(kCapture, kCtlEditEscape)) FrameSetFocus(0);  // the next press closes the options
        if (is(kCapture, kCaptured)) {
            m_captured = uint32_t(FrameValue(notify.data));
            ShowBinding();
        }
        const bool isButton = notify.childId >= kBind;  // the buttons are the last children
        if (isButton && notify.code == kCtlBtnActivated) {
            Press(notify.childId);
            ShowAction();
        }
    }

    // Scrolls to the selected action after `delay` seconds, when the list has been laid out.
    void BringIntoSight(float delay) const {
        FrameKillAllTimers(Frame());
        FrameSetTimer(Frame(), 0, delay);
    }
    void OnTimer(const FrTimer&) override {
        const FramePlace item = FrameGetPlacement(CtlFrameListGetItem(Get(kActions), int32_t(m_action)));
        const Vec2 low = item.position, high = low + item.size;
        CtlViewEnsureVisible(Get(kActions), {low.x, low.y, high.x, high.y});
    }

    void OnArrange(const FrArrange& arrange) override {
        const float line = LineHeight(), gap = line / 2;
        UiStack left = StackInside(arrange);
        left.Place(Get(kHeader), kUiFullRow);
        left.Gap(kMarginsTop, gap);
        float width = 162;  // at least
        for (Child id : {kKeysLabel, kCaptureLabel, kBind, kUnbind, kDefaults, kUndo})
            width = std::max(width, FrameMeasure(Get(id), {}).x);
        UiStack right = left;
        right.rect.x0 = std::max(left.rect.x1 - width, left.rect.x0);
        left.Gap(kMarginsRight, width + line);

        left.Place(Get(kActionsLabel), kUiFullRow);
        left.Gap(kMarginsTop, gap / 2);
        left.Place(Get(kDescription), kUiLastRow, {kMarginsFixedHeight, 0, 4.5f * line});
        left.Gap(kMarginsBottom, gap);
        left.Place(Get(kActions), kMarginsFill);

        right.Place(Get(kKeysLabel), kUiFullRow);
        right.Gap(kMarginsTop, gap / 2);
        // From the bottom up, in three groups. The list of keys gets the rest.
        for (Child id : {kUndo, kDefaults, kBind, kBoundTo, kCapture, kCaptureLabel, kUnbind}) {
            const uint32_t limits = id == kBoundTo ? kMarginsFixedHeight : 0u;  // 0: the preferred height
            right.Place(Get(id), kUiLastRow, {limits, 0, 3.5f * line});
            right.Gap(kMarginsBottom, id == kDefaults || id == kCaptureLabel ? 1.5f * line : gap / 2);
        }
        right.Place(Get(kKeys), kMarginsFill);
    }

    const CommandsByKey m_atFirst = PrefGetKeyBindings();
    uint32_t m_action = kConstFirstCommand, m_captured = kKeyUnknown;
    bool m_isComplete = false;  // false: the children are being created, and their notifications don't count
};

}  // namespace

UserWord DlgKeyProc(const FrameMsg& msg, void* data, void* result) { return UiWindowProc<Keys>(msg, data, result); }
