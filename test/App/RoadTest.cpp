// A visit to the sample world with real keys and a real mouse, and a second player who is there too.
#include "Client/CharData.h"
#include "test/App/Player.h"

namespace {

// Places in the window of 800 x 600 pixels.
constexpr char kGroundAhead[] = "470 330";
constexpr char kCharactersButton[] = "400 333";  // in the question whether to log out
constexpr char kDeleteButton[] = "520 570";      // below the characters
constexpr char kConfirmButton[] = "513 338";     // in the question whether to delete a character
constexpr char kControlsTab[] = "444 81";        // in the options
constexpr char kGeneralTab[] = "228 81";
constexpr char kNewKeyBox[] = "534 368";  // on the page "Controls"
constexpr char kAssignButton[] = "534 458";
constexpr char kHelpingHand[] = "110 391";  // in the window of skills
constexpr char kFreeSlot[] = "316 480";

std::string ClickOn(const std::string& place) { return " mousemove " + place + " click 1 "; }
std::string Drag(const std::string& from, const std::string& to) {
    return "mousemove " + from + " mousedown 1 sleep 0.3 mousemove_relative 12 8 sleep 0.3 mousemove " + to +
           " sleep 0.5 mouseup 1";
}

int NorthIn(const std::string& line) { return std::stoi(line.substr(line.rfind(',') + 1)); }

TEST_F(Road, LeadsIntoTheWorldAndOutAgain) {
    QmServers& servers = StartServers("Map 55.start=-300,-500,0");  // north of the quay, and clear of the pier
    Player ada(servers, "player", "Ada Lovelock");
    ada.Enter();
    ada.Do("keydown a sleep 0.3 keyup a", "sends 68");
    ada.Do("keydown w sleep 0.5 keyup w", "sends 65");
    ada.Do(ClickOn(kGroundAhead), "sends 66");
    {
        Player bram(servers, "second", "Bram Holt");
        bram.Enter();
        ada.Say("Ahoy");
        std::string chat = bram.ReadChat();
        std::erase(chat, '\0');
        EXPECT_NE(chat.find("Ahoy"), std::string::npos) << chat;
        bram.GoHome();
    }

    ada.Travel(2);
    ada.Travel(55);

    ada.Do("keydown e", "sends 65");  // towards the quay, which stops her
    ada.Use("sleep 5 keyup e");
    const int north = NorthIn(ada.Do("sleep 2 key F12 sleep 1 key Return", "has left"));
    EXPECT_LT(north, -700);
    EXPECT_GT(north, -1200) << "that is in the sea";
    ada.Enter();
    ada.GoHome();
    EXPECT_NEAR(NorthIn(servers.WaitFor("Ada Lovelock has left")), north, 100);
}

TEST_F(Road, LeadsToAFightAndItsLoot) {
    QmServers& servers = StartServers();
    Player ada(servers, "player", "Ada Lovelock");
    ada.Enter();
    ada.Do("keydown q", "sends 65");  // the gate is to her left
    servers.WaitFor("Ada Lovelock is on the way to map 2");
    ada.Use("keyup q");
    ada.Arrive(2);

    ada.Do("key c sleep 0.3 key space sleep 3", "has felled");
    ada.Do("key semicolon sleep 0.3 key space sleep 2", "has picked up");
    ada.GoHome();
}

TEST_F(Road, OpensAgainAfterTheServersWereLostDuringLoadingAndInPlay) {
    Player ada(StartServers(), "player", "Ada Lovelock");
    ada.SetOut();
    for (int time = 0; time < 2; ++time) {
        StartServers();
        ada.ComeBack();
    }
    ada.GoHome();
}

TEST_F(Road, LeadsBackFromAMapThatTheFileServerLacks) {
    Player ada(StartServers("Map 55.file=399999"), "player", "Ada Lovelock");
    ada.SetOut();
    ada.Do("sleep 0", "lacks the map");
    ada.Do("key Return", "is on the way");
    ada.GoHome({"failed to load", "Creating default map"});
}

TEST_F(Road, CanBeLeftDuringLoading) {
    Player ada(StartServers(), "player", "Ada Lovelock");
    ada.SetOut();
    ada.GoHome();
}

uint32_t LooksIn(const std::string& line) { return uint32_t(std::stoul(line.substr(line.rfind("0x")), nullptr, 16)); }

// At first, the player only presses Return, which leads through all pages to the last one. There she enters a name that
// is taken. So she returns to the first page, and chooses something on each page with an arrow key.
TEST_F(Road, BeginsWithCharacterCreation) {
    QmServers& servers = StartServers();
    Player nell(servers, "new", "Ada Lovelocke");
    nell.LogIn();
    const uint32_t offered = LooksIn(Until(servers, "the name Ada Lovelock is taken", [&] {
        nell.Use("key ctrl+a type Ada");
        nell.Use("key space type Lovelock");
        nell.Use("key Return");
    }));
    nell.Use("sleep 3 key Return sleep 1 key Escape Escape Escape Escape Escape sleep 1");
    nell.Use("key Left Return Right Return Right Return Right Return Return sleep 1");
    const uint32_t chosen = LooksIn(Until(servers, "Ada Lovelocke is made", [&] {
        nell.Use("key ctrl+a type Ada");
        nell.Use("key space type Lovelocke");
        nell.Use("key Return sleep 4");  // waits, because another try would type into the world
    }));
    EXPECT_EQ(CharDataUnpackField(kAppearanceCampaign, chosen), 1u);
    EXPECT_EQ(CharDataUnpackField(kAppearanceProfession, chosen), 2u);
    EXPECT_NE(CharDataUnpackField(kAppearanceBodyType, chosen), CharDataUnpackField(kAppearanceBodyType, offered));
    nell.Arrive(1);
    nell.Do("keydown w sleep 0.5 keyup w", "sends 65");

    const std::string toCharacters = "key F12 sleep 1" + ClickOn(kCharactersButton);
    nell.Do(toCharacters, "has left");
    nell.Do("key Return", "is on the way");  // enters the world with the new character, who is among the others now
    nell.Arrive(1);
    EXPECT_EQ(LastSeen("Ada Lovelocke").appearance, chosen);

    nell.Do(toCharacters, "has left");
    // Confirms with a click, and types the space with Shift: if the question isn't open yet, Enter or Space alone would
    // start the game with this character.
    Until(servers, "Ada Lovelocke is deleted", [&] {
        nell.Use("sleep 2" + ClickOn(kDeleteButton) + "sleep 2 key ctrl+a type Ada");
        nell.Use("key shift+space type Lovelocke");
        nell.Use(ClickOn(kConfirmButton) + "sleep 2");
    });
    nell.GoHome();
}

TEST_F(Road, HasTheKeysAndSkillsThatThePlayerChose) {
    QmServers& servers = StartServers();
    Player ada(servers, "player", "Ada Lovelock");
    ada.Enter();
    ada.Do("keydown w sleep 0.5 keyup w", "sends 65");
    // In the options, "w" becomes the key of the selected action, so it no longer makes her walk.
    ada.Use("key F11 sleep 1" + ClickOn(kControlsTab) + "sleep 1" + ClickOn(kNewKeyBox) + "sleep 0.5 key w sleep 1");
    ada.Use(ClickOn(kAssignButton) + "sleep 0.5" + ClickOn(kGeneralTab) + "sleep 0.5 key F11 sleep 1");
    for (int login = 0; login < 2; ++login) {
        if (login) {
            ada.Do("key F12 sleep 1 key Return", "has left");
            ada.Enter();
        }
        ada.Do("keydown Up sleep 0.5 keyup Up", "sends 65");
        ada.Say("Up");  // what the server has logged before this line is about the other keys
        const size_t before = servers.log.size();
        ada.Use("keydown w sleep 0.5 keyup w");
        ada.Say("Done");
        EXPECT_EQ(servers.log.find("sends 65", before), std::string::npos) << "login " << login;
    }
    // Opens the window of skills, and drags one from there to a free slot of her bar. The key is pressed for each try,
    // because it can get lost on a busy machine.
    ada.Do("key k sleep 2 " + Drag(kHelpingHand, kFreeSlot), "sends 95");
    ada.GoHome();
}

TEST_F(Road, OpensAgainAfterTheServersWereLostOnAnyPageOfCharacterCreation) {
    constexpr int kPages = 6;
    StartServers();
    Player nell(*m_servers, "new", "");
    for (int page = 0; page < kPages; ++page) {
        nell.LogIn();  // past the messages about the lost connection
        Until(*m_servers, "sends 99", [&] { nell.Use("key Return"); });
        for (int passed = 0; passed < page; ++passed) nell.Use("key Return sleep 0.3");
        StartServers();
    }
    nell.LogIn();
    nell.GoHome();
}

// The replay has neither a command line nor keys, because the recording contains them. Its screenshot has to show the
// town, too.
TEST_F(Road, IsReplayedFromAnAutomaticLoginIntoTheWorld) {
    QmServers& servers = StartServers();
    const fs::path recording = fs::temp_directory_path() / ("recording." + std::to_string(getpid()));
    setenv("QM_RECORD", recording.c_str(), 1);
    Player jory(servers, "player", "Jory Fenn", {"-password", "quellmark", "-character", "Jory Fenn"});
    unsetenv("QM_RECORD");
    servers.WaitFor("player@example.com has logged in");
    jory.Do("key Return", "is on the way");
    jory.Arrive(55);
    jory.Use("sleep 5 key Print sleep 3");
    jory.GoHome();

    setenv("QM_PLAYBACK", recording.c_str(), 1);
    EXPECT_EQ(Computer::Wait(jory.Launch()), 0);
    unsetenv("QM_PLAYBACK");
    fs::remove(recording);
    const std::vector<uintmax_t> pictures = jory.PictureSizes();
    ASSERT_EQ(pictures.size(), 2u);
    EXPECT_NEAR(double(pictures[1]) / double(pictures[0]), 1, 0.2);
}

}  // namespace
