#include "sample/pack/Composites.h"

#include <array>
#include <map>
#include <vector>

#include "sample/pack/Blob.h"
#include "sample/pack/Lines.h"

namespace {

constexpr uint32_t kRaces = 3, kProfessions = 11, kLists = 20;
constexpr uint32_t kHighestId = 0xFFFF - kProfessions;  // armour also takes the next ids, one for each profession
// The slots for files in a record. Slot 0 has a man's model. His textures follow, each with its mask in the next slot.
// A woman's slots are kWoman higher.
constexpr uint32_t kClothes = 1, kSkin = 3, kWoman = 5;
constexpr uint32_t kUnwornModel = 10;  // the slot for the model of an item that nobody wears

class Compiler : LineReader {
public:
    std::string Compile(const std::string& source) {
        ParseLines(source);
        Blob file;
        file.bytes += char(kRaces);
        auto addShort = [&](size_t value) { file.bytes += {char(value), char(value >> 8)}; };
        for (const Lists& lists : m_lists)
            for (const std::vector<uint32_t>& list : lists) {
                addShort(list.size());
                for (uint32_t id : list) addShort(id);
            }
        for (const Record& record : m_records) {
            uint32_t word = record.word;
            for (const auto& [slot, id] : record.files) word |= 1 << slot;  // the lowest bits say which files follow
            file.Add(word);
            for (const auto& [slot, id] : record.files) file.Add(id);
        }
        return file.bytes;
    }

private:
    using Lists = std::array<std::vector<uint32_t>, kLists>;
    struct Record {
        uint32_t word = 0;  // the class and the profession of an item
        std::map<uint32_t, uint32_t> files;
    };

    void ParseLine(const std::string& word, const std::string&) override {
        if (word == "record" || word == "armour") return ReadRecord(word == "armour");
        if (word == "order") return ReadOrder();
        if (m_first == 0) Refuse("a record comes first");
        if (word == "man" || word == "woman") return ReadFiles(word == "woman" ? kWoman : 0);
        if (word == "plain") return Set(kUnwornModel, Read<uint32_t>());
        if (word != "list") Refuse("no such line: " + word);
        const auto number = Read<uint32_t>();
        for (Lists& lists : m_lists) lists.at(number).push_back(m_first);  // lists only have single records, no armour
    }
    void ReadOrder() {
        const auto race = Read<uint32_t>(), profession = Read<uint32_t>(), number = Read<uint32_t>();
        for (uint32_t& id : m_lists.at(race * kProfessions + profession).at(number)) id = Read<uint32_t>();
    }
    void ReadRecord(bool isArmour) {
        const auto id = Read<uint32_t>();
        const uint32_t first = isArmour ? id + 1 : id;  // the record for profession 0 stays empty
        if (first < m_records.size() || id > kHighestId) Refuse("records are numbered in ascending order, from 1");
        m_first = first;
        m_records.resize(m_first);
        if (!isArmour) {
            m_records.emplace_back();
            return;
        }
        constexpr uint32_t kProfessionShift = 18, kClassShift = 22;
        const auto itemClass = Read<uint32_t>();
        for (uint32_t profession = 1; profession < kProfessions; ++profession)
            m_records.push_back({itemClass << kClassShift | profession << kProfessionShift, {}});
    }
    void ReadFiles(uint32_t firstSlot) {
        Set(firstSlot, Read<uint32_t>());
        uint32_t slot = 0, file = 0;
        for (std::string word; m_words >> word;) {
            if (word == "skin" || word == "clothes") {
                slot = firstSlot + (word == "skin" ? kSkin : kClothes);
                file = Read<uint32_t>();
                Set(slot, file);
            } else if (word == "dyed" && file)
                Set(slot + 1, file + 2);
            else
                Refuse("no such word here: " + word);
        }
    }
    void Set(uint32_t slot, uint32_t file) {
        if (file == 0) return;
        for (size_t id = m_first; id < m_records.size(); ++id) m_records[id].files[slot] = file;
    }

    std::array<Lists, kRaces * kProfessions> m_lists;
    std::vector<Record> m_records = std::vector<Record>(1);  // by number; record 0 stays empty
    uint32_t m_first = 0;  // the first of the records that the next lines fill; 0: none yet
};

}  // namespace

std::string CompositesCompile(const std::string& source) { return Compiler().Compile(source); }
