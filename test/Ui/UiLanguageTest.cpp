#include <filesystem>
#include <fstream>

#include "Engine/Text/Text.h"
#include "Platform/Install/InInstall.h"
#include "Ui/Kit/UiEvents.h"
#include "Ui/Kit/UiLanguage.h"
#include "test/Engine/Controls/ControlTest.h"
#include "test/Settings/Preferences.h"

namespace {

using enum UiLanguageKind;

class UiLanguage : public ControlTest {
protected:
    UiLanguage() {
        std::filesystem::create_directories(m_folder / "quellmark");
        std::ofstream(m_folder / "quellmark/registry") << "[Software/Tovrenic/Quellmark]\nPath=\"/Qm.exe\"\n";
        setenv("XDG_CONFIG_HOME", m_folder.c_str(), 1);
        setenv("LC_ALL", "de_DE.UTF-8", 1);
        LoadPreferences();
        m_screen.Listen(kUiQueryState, [](UiState& state) { state = s_state; });
    }
    ~UiLanguage() override { std::filesystem::remove_all(m_folder); }

    static inline UiState s_state = UiState::kLogin;

private:
    NoticeListener m_screen;

    const std::filesystem::path m_folder =
        std::filesystem::temp_directory_path() / ("language." + std::to_string(getpid()));
};

TEST_F(UiLanguage, CanBeChosenWhereItIsSpoken) {
    constexpr int32_t kAllowed = -1;
    const struct {
        UiState state;
        uint32_t territory;
        uint32_t language;
        UiLanguageKind kind;
        int32_t refusal;
    } cases[] = {
        {UiState::kLogin, 0, 7, kText, kAllowed},
        {UiState::kLogin, 0, 17, kText, kAllowed},
        {UiState::kLogin, 0, 12, kText, kUiLanguageMissing},
        {UiState::kLogin, 0, 8, kAudio, kUiLanguageMissing},
        {UiState::kLogin, 5, 0, kText, kUiLanguageUnexplained},
        {UiState::kLogin, 5, 7, kText, kAllowed},
        {UiState::kNothing, 6, 0, kAudio, kAllowed},
        {UiState::kCharacters, 5, 7, kText, kUiLanguageOnlyForChina},
        {UiState::kCharacters, 5, 6, kText, kAllowed},
        {UiState::kStore, 0, 6, kText, kUiLanguageNotInStore},
    };
    for (const auto& c : cases) {
        s_state = c.state;
        InInstallSetTerritory(c.territory);
        UiLanguageRefusal reason{};
        const bool isAllowed = UiLanguageCheckAvailable(c.language, c.kind, &reason);
        EXPECT_EQ(isAllowed ? kAllowed : int32_t(reason), c.refusal) << c.language << " in " << uint32_t(c.state);
    }
}

TEST_F(UiLanguage, IsTheSameForTextAndSpeechFromTheStart) {
    s_state = UiState::kLogin;
    InInstallSetTerritory(5);
    PrefSetValue(kPrefLanguage, 0);  // English, which isn't offered in this territory
    PrefSetFlag(kPrefLanguageAudioMatchText, true);
    UiLanguageStart();
    EXPECT_EQ(UiLanguageGet(kText), 7u);
    EXPECT_EQ(UiLanguageGet(kAudio), 7u);
}

TEST_F(UiLanguage, CanBePreviewed) {
    s_state = UiState::kLogin;
    InInstallSetTerritory(0);
    UiLanguageSet(0, kText);
    EXPECT_TRUE(UiLanguagePreviewEnglish());  // English is on already, so the preview shows the system's language
    EXPECT_EQ(TextGetLanguage(), 3u);
    EXPECT_EQ(UiLanguageGetEffective(kText), 3u);
    EXPECT_EQ(PrefGetValue(kPrefLanguage), 0u);
    UiLanguageEndPreviews();
    EXPECT_EQ(TextGetLanguage(), 0u);
    EXPECT_FALSE(UiLanguagePreview(0, 0, kText));
}

}  // namespace
