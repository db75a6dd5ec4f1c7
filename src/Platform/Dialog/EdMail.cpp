#include "Platform/Dialog/EdMail.h"

#include <memory>
#include <string_view>
#include <vector>

#include "Base/rtl/Product.h"
#include "Base/rtl/Str.h"
#include "Host/HostSocket.h"

namespace {

constexpr uint32_t kMailPort = 25;
constexpr uint32_t kDefaultBuffer = 0;  // lets the system choose the size
constexpr size_t kMaxLine = 0x10000;    // bytes; far more than any mail server sends

enum class Reply { kGood, kRefused, kClosed };

// A connection to a mail server.
class Session {
public:
    ~Session() {
        if (m_socket >= 0) HostSocketClose(m_socket);
    }

    bool Connect(const std::string& host, uint32_t port) {
        for (uint32_t address : HostLookUp(host)) {
            const uint16_t networkPort = uint16_t(port >> 8 | port << 8);  // in network byte order
            HostEndpoint peer{address, networkPort};
            m_socket = HostSocketBeginConnect(peer, kDefaultBuffer, kDefaultBuffer);
            if (m_socket < 0) continue;
            Wait(kForWriting);
            if (HostSocketOutcome(m_socket, peer)) return true;
            HostSocketClose(m_socket);
            m_socket = -1;
        }
        return false;
    }

    bool Send(std::string_view text) {
        while (!text.empty()) {
            int64_t sent = HostSocketSend(m_socket, text.data(), text.size());
            if (sent == kHostSocketBusy)
                Wait(kForWriting);
            else if (sent <= 0)
                return false;
            else
                text.remove_prefix(size_t(sent));
        }
        return true;
    }

    // Waits for a reply that begins with `code`. It may have several lines; only the last has a space after the code.
    Reply Await(std::string_view code) {
        for (std::string line; ReadLine(line);) {
            if (line[0] == '4' || line[0] == '5') return Reply::kRefused;  // all codes for errors begin like this
            if (line.starts_with(code) && line.size() > 3 && line[3] == ' ') return Reply::kGood;
        }
        return Reply::kClosed;
    }

private:
    static constexpr bool kForReading = false, kForWriting = true;
    void Wait(bool forWriting) {
        std::vector<HostWatch> watches{{.descriptor = m_socket, .forWriting = forWriting, .isReady = false}};
        HostWatchWait(watches);
    }

    bool ReadLine(std::string& line) {
        size_t end;
        while ((end = m_received.find('\n')) == m_received.npos) {
            char buffer[1024];
            int64_t size = HostSocketReceive(m_socket, buffer, sizeof buffer);
            if (size == kHostSocketBusy)
                Wait(kForReading);
            else if (size <= 0 || m_received.size() > kMaxLine)
                return false;
            else
                m_received.append(buffer, size_t(size));
        }
        line = m_received.substr(0, end + 1);
        m_received.erase(0, end + 1);
        return true;
    }

    int m_socket = -1;
    std::string m_received;
};

std::vector<std::string> RecipientsOf(const EdMail& mail) {
    std::vector<std::string> recipients(1);  // the first one, which is still empty
    for (char c : mail.recipients) {
        if (c == ';')
            recipients.emplace_back();
        else if (c != ' ')
            recipients.back() += c;
    }
    return recipients;
}

// Converts a text to the lines of a mail. If a line begins with a dot, a second dot is added. Otherwise, a line with a
// single dot would end the mail, and the server would read the rest as commands.
std::string ToLines(std::string_view text) {
    std::string lines;
    for (char c : text) {
        if (c == '\r') continue;
        if (c == '.' && (lines.empty() || lines.back() == '\n')) lines += '.';
        if (c == '\n') lines += '\r';
        lines += c;
    }
    return lines;
}

std::string MessageOf(const EdMail& mail) {
    std::string file = mail.file.substr(mail.file.find_last_of("/\\") + 1);
    char subject[512];
    StrPrintfA(subject, sizeof subject, "Error:%s Qm.exe (%s:%u)%s", mail.kind.c_str(), file.c_str(), mail.line,
               mail.notes.empty() ? "" : " (notes)");
    const std::string sender = kCrashReportSender;
    const std::string& replyAddress = mail.replyAddress.empty() ? sender : mail.replyAddress;
    const std::string notes = mail.notes.empty() ? "" : "User notes:\n" + mail.notes + "\n";
    // "To:" has the whole list with its semicolons. The reply address has no header, but follows the report.
    return ToLines("From: " + sender + " <" + sender + ">\nTo: " + mail.recipients + "\nSubject: " + subject +
                   "\nContent-Type: text/plain; charset=\"utf-8\"\n\n" + mail.report + "\n*--> Email from <--*\n" +
                   replyAddress + "\n\n" + notes) +
           "\r\n.\r\n";
}

bool SendMail(const EdMail& mail) {
    size_t colon = mail.server.find(':');
    uint32_t port = colon == mail.server.npos ? kMailPort : StrToUIntA(mail.server.c_str() + colon + 1);
    Session session;
    if (!session.Connect(mail.server.substr(0, colon), port)) return false;
    if (port != kMailPort && !session.Send("\b")) return false;  // tells the game's servers that a mail follows

    std::vector<std::string> commands;
    commands.push_back(std::string("helo ") + kServerDomain);
    commands.push_back(std::string("mail from:<") + kCrashReportSender + ">");
    for (const std::string& recipient : RecipientsOf(mail)) commands.push_back("rcpt to:<" + recipient + ">");
    commands.push_back("data");
    // The server greets first, and then answers each command.
    for (const std::string& command : commands)
        if (session.Await("2") != Reply::kGood || !session.Send(command + "\r\n")) return false;
    if (session.Await("354") != Reply::kGood || !session.Send(MessageOf(mail))) return false;
    Reply reply = session.Await("2");
    if (reply == Reply::kGood) session.Send("quit\r\n");
    return reply != Reply::kRefused;  // kClosed is fine: some servers close the connection when they have the message
}

uint32_t EdMailThread(void* argument) {
    std::unique_ptr<EdMail> mail(static_cast<EdMail*>(argument));
    return SendMail(*mail) ? 0 : 1;
}

}  // namespace

HostThread* EdMailStart(const EdMail& mail) { return HostThreadStart(EdMailThread, new EdMail(mail), "EdMail"); }
