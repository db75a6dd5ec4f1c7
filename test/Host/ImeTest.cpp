// Input methods whose daemon answers late, or not at all.
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <filesystem>

#include "Host/HostIme.h"
#include "Host/HostWindow.h"
#include "test/Host/Await.h"
#include "test/Host/Screen.h"

namespace {

// Answers the first requests, each with a text, and then hangs until Wake. Meanwhile it reads nothing, and its
// connections stay open.
class HangingDaemon {
public:
    explicit HangingDaemon(int answers) : m_answers(answers) {
        char folder[] = "/tmp/ime-XXXXXX";
        m_path = std::string(mkdtemp(folder)) + "/bus";
        sockaddr_un address = {.sun_family = AF_UNIX, .sun_path = {}};
        m_path.copy(address.sun_path, sizeof address.sun_path - 1);
        if (bind(m_socket, reinterpret_cast<sockaddr*>(&address), sizeof address) || listen(m_socket, 0)) std::abort();
        setenv("IBUS_ADDRESS", ("unix:path=" + m_path).c_str(), 1);
        m_thread = std::thread([this] { Serve(accept(m_socket, nullptr, nullptr)); });
    }
    ~HangingDaemon() {
        m_isOver = true;
        Wake();
        shutdown(m_socket, SHUT_RDWR);
        m_thread.join();
        for (int end : {m_socket, m_connection}) close(end);
        unsetenv("IBUS_ADDRESS");
        std::filesystem::remove_all(std::filesystem::path(m_path).parent_path());
    }

    void Wake() {
        isHanging = false;
        isHanging.notify_one();
    }

    // Offers one candidate. `selected` is the index of the selected one.
    void Offer(uint32_t selected) const {
        constexpr char kPath = 'o', kText = 's', kSignature = 'g';  // D-Bus's types
        enum Field : char { kObject = 1, kInterface = 2, kMember = 3, kBodyTypes = 8 };
        std::string fields;
        auto add = [&](Field field, char type, const std::string& value) {
            fields.resize((fields.size() + 7) / 8 * 8);
            fields += {field, 1, type, 0, char(value.size())};
            if (type != kSignature) fields.append(3, 0);  // only signatures have a length of a single byte
            fields += value + '\0';
        };
        add(kObject, kPath, "/ime");
        add(kInterface, kText, "a.b");
        add(kMember, kText, "UpdateLookupTable");
        add(kBodyTypes, kSignature, "(yyuuyyya(yys))b");
        const struct {
            char head[4] = {'l', 4, 1, 1};
            uint32_t bodySize = sizeof(Table), serial = 1, fieldsSize;
        } head = {.fieldsSize = uint32_t(fields.size())};
        const Table table = {.selected = selected};
        fields.resize((fields.size() + 7) / 8 * 8);
        std::string message(reinterpret_cast<const char*>(&head), sizeof head);
        message += fields;
        message.append(reinterpret_cast<const char*>(&table), sizeof table);
        Write(message.data(), message.size());
    }

    std::atomic<bool> isHanging = false;
    std::atomic<int> answered = 0;
    std::atomic<uint32_t> symbol = 0;  // what the latest key types

private:
    struct Table {
        char head[4] = {};
        uint32_t pageSize = 5, selected;
        char otherSettings[4] = {};
        uint32_t size = 10, gap = 0;  // the candidates, without the gap behind the last
        char candidate[4] = {};
        uint32_t length = 1;
        char text[4] = "x";
        uint32_t isShown = 1;
    };

    std::string ReadLine() const {
        std::string line;
        for (char c; !line.ends_with("\r\n") && read(m_connection, &c, 1) == 1;) line += c;
        return line;
    }
    void Write(const void* data, size_t size) const {
        if (write(m_connection, data, size) != ssize_t(size)) std::abort();
    }

    void Serve(int connection) {
        m_connection = connection;
        for (std::string line; !line.starts_with("BEGIN") && !(line = ReadLine()).empty();) {
            const std::string answer = line.find("AUTH") != line.npos  ? "OK 0123456789abcdef0123456789abcdef\r\n"
                                       : line.starts_with("NEGOTIATE") ? "ERROR\r\n"
                                                                       : "";
            Write(answer.data(), answer.size());
        }
        struct {
            uint8_t order, type, flags, version;
            uint32_t bodySize, serial, fieldsSize;
        } head;
        while (recv(connection, &head, sizeof head, MSG_WAITALL) == sizeof head) {
            std::string rest((head.fieldsSize + 7) / 8 * 8 + head.bodySize, 0);
            recv(connection, rest.data(), rest.size(), MSG_WAITALL);
            constexpr uint8_t kNoReply = 1;
            if (head.flags & kNoReply) continue;
            if (rest.find("ProcessKeyEvent") != rest.npos)
                symbol = *reinterpret_cast<const uint32_t*>(rest.data() + rest.size() - head.bodySize);
            if (answered == m_answers) {
                isHanging = true;
                if (!m_isOver) isHanging.wait(true);
                if (m_isOver) return;
            }
            const struct {
                uint8_t head[4] = {'l', 2, kNoReply, 1};
                uint32_t bodySize = 9, serial = 1, fieldsSize = 15;
                uint8_t replyTo[4] = {5, 1, 'u', 0};
                uint32_t question;
                uint8_t signature[8] = {8, 1, 'g', 0, 1, 's', 0, 0};
                uint32_t length = 4;
                char text[5] = "/ime";
            } answer = {.question = head.serial};
            ++answered;
            Write(&answer, offsetof(std::decay_t<decltype(answer)>, text) + sizeof answer.text);
        }
    }

    const int m_answers;
    std::atomic<bool> m_isOver = false;
    std::string m_path;
    const int m_socket = socket(AF_UNIX, SOCK_STREAM, 0);
    int m_connection = -1;
    std::thread m_thread;
};

// The input method is ready after three answers: one to the greeting, one with the program's input context, and one
// with the method's name.
constexpr int kAnswersUntilReady = 3;

HostWindow* OpenWindow() {
    HostWindow* window = HostWindowCreate("Test", {0, 0, 300, 200}, 0);
    Await(HostInputKind::kFocusGained);
    return window;
}

TEST(InputMethod, ThatHangsCostsNoLetterAndHardlyAnyTime) {
    Screen screen;
    const std::string line(60, 'a');
    for (int answers : {0, 2, kAnswersUntilReady}) {
        const HangingDaemon daemon(answers);
        HostWindow* window = OpenWindow();
        screen.Use("type --delay 1 " + line);
        const auto start = std::chrono::steady_clock::now();
        std::string typed;
        while (typed.size() < line.size()) typed += char(Await(HostInputKind::kCharacter).value);
        EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5)) << answers;
        EXPECT_EQ(typed, line);
        EXPECT_TRUE(daemon.isHanging);
        HostWindowClose(window);
    }
}

TEST(InputMethod, ThatAnswersLateStillGetsLaterKeys) {
    Screen screen;
    for (bool isNamedInTime : {true, false}) {
        const int inTime = isNamedInTime ? kAnswersUntilReady : kAnswersUntilReady - 1;
        HangingDaemon daemon(inTime);
        HostWindow* window = OpenWindow();
        screen.Use("key a");
        EXPECT_EQ(Await(HostInputKind::kCharacter).value, 'a');
        Await(HostInputKind::kKeyUp);
        while (!daemon.isHanging) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        daemon.Wake();
        while (daemon.answered == inTime) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        const int answered = daemon.answered;
        screen.Use("key b");
        Await(HostInputKind::kKeyUp);
        EXPECT_EQ(daemon.answered, answered + (isNamedInTime ? 2 : 3));  // the program asks for the method's name again
        HostWindowClose(window);
    }
}

TEST(InputMethod, ReceivesTheDigitOfTheChosenCandidate) {
    Screen screen;
    HangingDaemon daemon(INT_MAX);
    HostWindow* window = OpenWindow();
    for (const char* layout : {"us", "fr"})           // in French, digits need Shift
        for (uint32_t selected : {0u, UINT32_MAX}) {  // UINT32_MAX isn't a candidate
            screen.SetLayout(layout);
            daemon.symbol = 0;
            daemon.Offer(selected);
            Await(HostInputKind::kCandidates);
            HostImeChoose(0);
            EXPECT_EQ(daemon.symbol, uint32_t('1')) << layout;
        }
    HostWindowClose(window);
}

}  // namespace
