// Opens the screens of the game's frame, and the dialogs on top of them. A new screen replaces the old one. UiGame.cpp
// decides when to open a screen.
#pragma once

#include "Download/DnApi.h"
#include "Ui/Kit/UiError.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiWindow.h"
#include "Ui/UiScreens.h"

enum class UiPregamePage : uint32_t;

class UiGameScreens : public UiWindow {
protected:
    enum Child : int32_t {
        kLoading = 0,
        kNewAccount = 1,
        kAccount = 2,
        kCreation = 3,
        kPregame = 5,
        kView = 6,

        // Dialogs.
        kSkillTextsQuestion = 7,
        kWaitForCreation = 8,
        kReconnect = 9,
        kReconnectAfterLogin = 10,
        kServerMessage = 11,
        kTravelQuestion = 12,
        kWaitForTravel = 13,
        kAccountMessage = 14,
        kWayOut = 15,  // asks whether to go to the characters or to the login
        kTravelError = 16,
        kLostMessage = 17,

        // A picture of the map where the connection was lost. The next screen replaces it.
        kLostMap = 18,
    };
    // What the player is about to do. Opening a new screen resets it.
    struct Intent {
        bool creates = false;     // is creating a character, or connecting to a game server for it
        bool isForArena = false;  // whether the new character is for the arenas
        bool leaves = false;      // is leaving the map
        bool logsOut = false;     // is leaving the map for the login, not for the character selection
    };

    UiState GetState() const;

    // These replace the current screen.
    void ShowLogin();
    void ReturnToCharacters();
    void ShowLoading(const MsConnecting& connecting);
    void LogOut();
    // These open on top of the current screen.
    void ShowNewAccount() const;
    void ShowOverScene(Child child, FrameProc proc) const;
    void ShowCreation();

    void SetDownloadModeSoon(DnMode mode);  // takes effect once the new screen has requested its files

    HFrame Open(Child child, uint32_t style, FrameProc proc, UserWord param = 0) const;
    void ShowLostMapPicture() const;
    void OfferReconnect(Child child, UiReconnectOffer offer) const;
    void ShowMessage(Child child, TextId text) const;
    void ShowError(Child child, const UiError& error) const;
    void DisableAndOpenWaitDialog(Child child) const;  // the screens get no input until EnableScreens
    void EnableScreens(bool isEnabled) const;

    Intent m_intent;

private:
    void OnTick(const FrUpdate& time) override;
    void ClearForNewScreen(DnMode mode);
    void OpenPregame(UiPregamePage page);

    DnMode m_downloadMode = DnMode::kPreGame;
    uint32_t m_ticks = 0;
};
