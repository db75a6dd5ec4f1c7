#include "Ui/Characters/UiPregame.h"

#include "Engine/Archive/File.h"
#include "Engine/Graphics/GrModel.h"
#include "Engine/Sound/Sound.h"
#include "Net/File/FcApi.h"
#include "Ui/Characters/UiChModelList.h"
#include "Ui/Characters/UiChSelect.h"
#include "Ui/Characters/UiPregameScene.h"
#include "Ui/Controls/DnStat.h"
#include "Ui/Kit/UiWindow.h"

namespace {

enum Child : int32_t { kLogin, kCharacters, kPlayMode, kStatus };
constexpr float kFadeSeconds = 0.25f;
constexpr uint32_t kWelcomeSound = 96693, kMusic = 134812;

class Pregame : public UiWindow {
public:
    static void ChooseBaseAndStyle(FrBaseQuery& query) { *query.style |= kFrView; }

private:
    void OnCreate(UserWord page) override {
        FrameSetCached(Frame(), false);  // keeps the scene visible when the interface is hidden
        FrameSetMouseFlags(Frame(), kFrTakesMiddle | kFrTakesRight | kFrTakesWheel, 0);
        FrameSubscribe(Frame(), kFrPreDraw);
        m_scene.emplace();
        m_models.Place(m_scene->Stage());
        if (UiPregamePage(page) == UiPregamePage::kLogin)
            OpenPage(kLogin, UiLoginFrameProc, 0);
        else
            ShowCharacters();
        FrameSetSortKey(FrameCreate(Frame(), 0, kStatus, DnStatProc, 0, u"DnStat"), 1);
        FrameSetForm(Frame(), u"UiPregame");

        constexpr uint32_t kSoundFadeMs = 500;
        SndStopAll(kSoundFadeMs);
        FcRequestFiles({&kMusic, 1}, kFcNormal | kFcPostWhenDone);
        SndPlay(FileIdToName(kWelcomeSound), kSndChannelWorld | kSndNoHandle);
        FrameSetTimer(Frame(), 0, 0);
        // If the player gives up a journey, also ends the attempt to connect.
        Listen(kUiConnectCancelled, UiEndConnection);
        Listen(kUiLeaveGame, [this](const UiLeaveGame& leave) {
            if (leave.isWanted) LogOut();
        });
    }

    // Clears the scene at once. Otherwise its lights would still shine on the next screen, and a character that was
    // being created would still count as the player's.
    void OnDestroy() override {
        FrameDestroyChildren(Frame());
        m_models.Clear();
        m_chosen = m_new = nullptr;
        m_scene.reset();
    }

    // Starts the music when its file has arrived.
    void OnTimer(const FrTimer& timer) override {
        if (FileExists(kMusic))
            SndPlay(FileIdToName(kMusic), kSndChannelMusic | kSndNoHandle);
        else
            FrameSetTimer(Frame(), timer.id, 1);
    }

    // Showing the login, the character selection, and the other pages.

    // Returns the page, or 0 if it isn't open or is fading out.
    HFrame Live(Child child) const { return Get(child) && !FrameIsDestroying(Get(child)) ? Get(child) : 0; }
    HFrame Page() const {
        for (Child child : {kPlayMode, kCharacters, kLogin})
            if (const HFrame page = Live(child)) return page;
        return 0;
    }
    UiState GetState() const {
        if (Live(kPlayMode)) return UiState::kPlayMode;
        if (Live(kCharacters)) return UiState::kCharacters;
        return Live(kLogin) ? UiState::kLogin : UiState::kBetween;
    }

    void OnEnable(bool isEnabled) override {
        if (Page()) FrameEnable(Page(), isEnabled);
    }

    // Only the login takes the focus, because the player types there. On other pages the arrow keys choose a card,
    // which only works while no frame has the focus.
    void OpenPage(Child child, FrameProc proc, float fadeSeconds) const {
        DestroyChild(child);  // removes an earlier page that is still fading out
        const HFrame page = FrameCreate(Frame(), kFrFillsParent, child, proc);
        uint32_t flags = kFrFadeFromStart;
        if (child == kLogin) flags |= kFrFadeTakesFocus;
        FrameFade(page, flags, 0, 1, fadeSeconds);
    }
    // Shows or hides the current page.
    void ShowCurrentPage(bool isShown) const {
        const HFrame page = Page();
        if (!page) return;
        FrameShow(page, isShown);
        if (isShown && page == Get(kLogin)) FrameSetFocus(page);
    }
    void SetVisible(Child child, bool isShown) const {
        if (!Get(child)) return;
        FrameShow(Get(child), isShown);
        FrameEnable(Get(child), isShown);
    }

    void ShowCharacters() {
        if (const HFrame login = Get(kLogin)) {
            FrameEnable(login, false);
            FrameFadeOutAndDestroy(login, kFadeSeconds);
        }
        FrameBroadcast(kUiCharactersShown);
        m_camera.SetMode(UiCameraMode::kFree);
        OpenPage(kCharacters, UiChSelectProc, kFadeSeconds);
    }

    void OpenPlayMode(uint32_t card) {
        m_newCard = card;
        SetVisible(kCharacters, false);
        OpenPage(kPlayMode, UiPlayModeProc, kFadeSeconds);
        m_camera.SetMode(UiCameraMode::kScenery);
    }
    void BackToCharacters() {
        DestroyChild(kPlayMode);
        SetVisible(kCharacters, true);
        m_camera.SetMode(UiCameraMode::kFree);
    }

    void LogOut() {
        for (Child child : {kPlayMode, kCharacters}) DestroyChild(child);
        m_models.Clear();
        m_chosen = m_new = nullptr;
        UiSavePrefsAndLogOut();
        OpenPage(kLogin, UiLoginFrameProc, kFadeSeconds);
        m_camera.SetMode(UiCameraMode::kScenery);
        FrameBroadcast(kUiLoginShown);
    }

    void OnChildNotify(const FrNotify& notify) override {
        auto tell = [&](UiPregameNotify code) { FrameNotifyParent(Frame(), code, notify.data); };
        if (notify.childId == kLogin && notify.code == kUiLoginFrameLoggedIn) tell(kUiPregameLoggedIn);
        if (notify.childId == kLogin && notify.code == kUiLoginFrameCreateAccount) tell(kUiPregameCreateAccount);
        if (notify.childId == kPlayMode && notify.code == kUiPlayModeBack) BackToCharacters();
        if (notify.childId == kPlayMode && notify.code == kUiPlayModeChosen) tell(kUiPregameCreate);
        if (notify.childId != kCharacters) return;
        const auto* name = static_cast<const char16_t*>(notify.data);  // for kUiChSelectDeleted and kUiChSelectChanged
        switch (notify.code) {
            case kUiChSelectEditAccount: return tell(kUiPregameEditAccount);
            case kUiChSelectPlay: return tell(kUiPregamePlay);
            case kUiChSelectLogOut: return LogOut();
            case kUiChSelectCreate: return OpenPlayMode(uint32_t(FrameValue(notify.data)));
            case kUiChSelectCleared: return m_models.Clear();
            case kUiChSelectDeleted: return m_models.Remove(name);
            case kUiChSelectAdded: {
                const auto& card = FrameData<UiChCard>(notify.data);
                return m_models.Add(*card.character, card.model);
            }
            case kUiChSelectRenamed: {
                const auto& rename = FrameData<GcRenameResult>(notify.data);
                return m_models.Rename(rename.oldName.text, rename.newName.text);
            }
            case kUiChSelectChanged: m_chosen = m_models.Find(name); return;
        }
    }

    bool OnMessage(uint32_t code, void* data, void* result) override {
        switch (code) {
            case UiPregameGetState: UiPregameGetState.Answer(result) = GetState(); break;
            case UiPregameLogIn: UiLoginFrameLogIn(Get(kLogin), UiPregameLogIn.Read(data)); break;
            case UiPregameShowCharacters: ShowCharacters(); break;
            case UiPregameSetCamera: m_camera.SetMode(UiPregameSetCamera.Read(data)); break;
            case UiPregameSetPageShown: ShowCurrentPage(UiPregameSetPageShown.Read(data)); break;
            case UiPregameBeginCreation: BeginCreation(); break;
            case UiPregameEndCreation: EndCreation(); break;
            default: return m_new && OnCreationMessage(code, data, result);
        }
        return true;
    }

    // Creating a character.

    void BeginCreation() {
        SetVisible(kPlayMode, false);
        m_new = std::make_shared<UiChModel>();
        m_new->SetPlacement(m_scene->Stage().position, m_scene->Stage().direction);
        m_showsNew = false;
    }
    void EndCreation() {
        m_new = nullptr;
        m_camera.SetMode(UiCameraMode::kScenery);
        SetVisible(kPlayMode, true);
    }

    bool OnCreationMessage(uint32_t code, void* data, void* result) {
        switch (code) {
            case UiPregameGetNewHeight: UiPregameGetNewHeight.Answer(result) = m_new->GetHeights().own; break;
            case UiPregameGetNewCard: UiPregameGetNewCard.Answer(result) = m_newCard; break;
            case UiPregameShowNew: m_showsNew = UiPregameShowNew.Read(data); break;
            case UiPregameSetNewItem: {
                const auto [item, slot] = UiPregameSetNewItem.Read(data);
                m_new->SetItemSlot(item, slot);
                break;
            }
            case UiPregameSetNewLooks:
                m_new->SetAppearance(UiPregameSetNewLooks.Read(data));
                m_new->MakeDefault();  // not before, because the first appearance makes the body
                break;
            case UiPregameGetNewExtent:
                if (const UiChModel::Heights heights = m_new->GetHeights(); heights.own)
                    UiPregameGetNewExtent.Answer(result) = {m_camera.RestingClipY(heights.smallestPossible),
                                                            m_camera.RestingClipY(heights.tallestPossible)};
                break;
            default: return false;
        }
        return true;
    }

    // Showing the scene, and turning its camera.

    const UiChModel* VisibleCharacter() const {
        if (m_new) return m_showsNew ? m_new.get() : nullptr;
        return Live(kCharacters) && FrameIsVisible(Live(kCharacters)) ? m_chosen.get() : nullptr;
    }

    void OnMouseDown(const FrameMouseMsg& mouse) override {
        // While one of the other buttons is held, OnMouseLook turns or zooms the camera.
        if (mouse.button != kEvtLeftButton) EvtOsCaptureMouse(uint32_t(mouse.button));
    }
    void OnMouseLook(const FrameMouseMsg& mouse) override {
        constexpr float kDistancePerDrag = 750;
        if (mouse.heldButtons & kEvtRightHeld)
            m_camera.TurnByDrag({mouse.x, mouse.y});
        else if (mouse.heldButtons & kEvtMiddleHeld)
            m_camera.ZoomOut(mouse.y * -kDistancePerDrag);
    }
    void OnMouseWheel(const FrameMouseMsg& mouse) override {
        constexpr float kNotch = 120, kDistancePerNotch = 13.75f;
        m_camera.ZoomOut(float(mouse.WheelTurn()) * (-kDistancePerNotch / kNotch));
    }

    void OnArrange(const FrArrange& arrange) override {
        if (arrange.height <= 0) return;
        m_aspect = arrange.width / arrange.height;
        m_camera.SetAspect(m_aspect);
    }

    void OnPreDraw(float seconds) override {
        const bool hasStageMoved = m_scene->Update(seconds);
        if (hasStageMoved) {
            m_models.Place(m_scene->Stage());
            if (m_new) m_new->SetPlacement(m_scene->Stage().position, m_scene->Stage().direction);
        }
        CpsUpdate();
        ModelAdvanceTime(seconds);
        m_models.Update(seconds, m_scene->FigureLights());
        if (m_new) {
            m_new->Update(seconds);
            GrModelSetLightZone(m_new->DrawnModels(), m_scene->FigureLights());
        }
        // The camera adjusts to a new character even before the character is shown.
        if (const UiChModel* character = m_new ? m_new.get() : VisibleCharacter())
            if (const UiChModel::Heights heights = character->GetHeights(); heights.own) m_camera.SetHeights(heights);
        m_camera.Advance(seconds);
    }

    void OnRender(const FrRender& draw) override {
        m_scene->Draw(m_camera.GetView(), m_aspect, VisibleCharacter(), draw.seconds);
    }

    std::optional<UiPregameScene> m_scene;
    UiPregameCamera m_camera;
    float m_aspect = 1;
    UiChModelList m_models;
    UiChModelRef m_chosen;  // the chosen character in m_models
    UiChModelRef m_new;     // the character that is being created; null: none
    bool m_showsNew = false;
    uint32_t m_newCard = 0;
};

}  // namespace

UserWord UiPregameProc(const FrameMsg& msg, void* data, void* result) {
    return UiWindowProc<Pregame>(msg, data, result);
}
