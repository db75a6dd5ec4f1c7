#include "Engine/Archive/Profile.h"

#include <string>
#include <vector>

#include "Base/rtl/CharClass.h"
#include "Base/rtl/Hash.h"
#include "Base/rtl/Log.h"
#include "Base/rtl/Str.h"
#include "Engine/Archive/File.h"

namespace {

constexpr char16_t kByteOrderMark = 0xFEFF;

template <class T>
struct Named {
    explicit Named(const char16_t* name) : text(name) {}

    const std::u16string text;
    const char16_t* const name = text.c_str();  // the key in the Hash
    HashNode<T> node;
};

// Elements by name, in the order in which they were added.
template <class T>
class Names {
public:
    ~Names() {
        while (T* element = m_elements.First()) delete element;
    }
    T* Find(const char16_t* name) const { return m_elements.Find(name); }
    T& FindOrAdd(const char16_t* name) {
        T* element = Find(name);
        if (!element) {
            element = new T(name);
            m_elements.Insert(element);
        }
        return *element;
    }
    T* First() const { return m_elements.First(); }
    T* Next(T* element) const { return m_elements.Next(element); }
    auto begin() const { return m_elements.begin(); }
    auto end() const { return m_elements.end(); }

private:
    Hash<T, &T::node, &T::name> m_elements;
};

struct Key : Named<Key> {
    using Named::Named;
    void Set(uint32_t index, std::u16string_view value) {
        if (index >= values.size()) values.resize(index + 1);
        values[index] = value;
    }
    std::vector<std::u16string> values;
};

struct Section : Named<Section> {
    using Named::Named;
    Names<Key> keys;
};

bool IsLineEnd(char16_t c) { return c == u'\r' || c == u'\n'; }

std::u16string Trimmed(std::u16string text) {
    while (!text.empty() && CharIsWhitespace(text.back())) text.pop_back();
    return text;
}

// Reads a text into the sections, one character at a time.
class Reader {
public:
    explicit Reader(Names<Section>& sections) : m_sections(sections) {}

    void Read(std::u16string_view text) {
        for (char16_t c : text) {
            (this->*m_state)(c);
            m_isAfterBlank = CharIsWhitespace(c);
        }
        // The text may end in the middle of a key or value. Blanks at its end aren't trimmed then.
        if (m_state == &Reader::InKey) BeginKey(m_item);
        if (m_state == &Reader::InValue && !m_item.empty()) m_key->Set(m_index, m_item);
    }

private:
    using State = void (Reader::*)(char16_t c);

    void Go(State state) {
        m_state = state;
        m_item.clear();
    }
    void BeginKey(const std::u16string& name) {
        if (!m_section) m_section = &m_sections.FindOrAdd(u"");
        m_key = &m_section->keys.FindOrAdd(name.c_str());
        m_index = 0;
    }
    // A key or value ends at the end of its line, or where a comment starts.
    bool IsEnd(char16_t c) const { return IsLineEnd(c) || IsCommentStart(c); }
    bool IsCommentStart(char16_t c) const { return c == u';' && m_isAfterBlank; }
    void End(char16_t c) { Go(IsLineEnd(c) ? &Reader::Between : &Reader::InComment); }

    void Between(char16_t c) {
        if (CharIsWhitespace(c)) return;
        if (IsCommentStart(c)) return Go(&Reader::InComment);
        if (c == u'[') return Go(&Reader::InSection);
        Go(&Reader::InKey);
        InKey(c);
    }
    void InComment(char16_t c) {
        if (IsLineEnd(c)) Go(&Reader::Between);
    }
    void InSection(char16_t c) {
        if (c != u']' && !IsLineEnd(c)) {
            m_item += c;
            return;
        }
        m_section = &m_sections.FindOrAdd(m_item.c_str());
        Go(&Reader::Between);
    }
    void InKey(char16_t c) {
        if (c != u'=' && !IsEnd(c)) {
            m_item += c;
            return;
        }
        BeginKey(Trimmed(m_item));
        if (c == u'=')
            Go(&Reader::InValue);
        else
            End(c);
    }
    void InValue(char16_t c) {
        if (c == u'"') {
            m_isQuoted = !m_isQuoted;
        } else if (!m_isQuoted && c == u',') {
            m_key->Set(m_index++, Trimmed(m_item));
            m_item.clear();
        } else if (!m_isQuoted && IsEnd(c)) {
            std::u16string value = Trimmed(m_item);
            if (!value.empty()) m_key->Set(m_index, value);
            End(c);
        } else {
            const bool isLeadingBlank = m_item.empty() && CharIsWhitespace(c);
            if (!isLeadingBlank && c != u'\r') m_item += c;  // in quotes, a line end becomes \n
        }
    }

    Names<Section>& m_sections;
    Section* m_section = nullptr;
    Key* m_key = nullptr;
    uint32_t m_index = 0;  // the current value's position in the key's list
    State m_state = &Reader::Between;
    std::u16string m_item;  // the part of a name or value that has been read
    bool m_isQuoted = false;
    bool m_isAfterBlank = true;
};

// Appends a value, in quotes if it would be misread without them. Quotes in the value itself are dropped, because the
// format can't represent them.
void AppendValue(std::u16string& text, std::u16string value) {
    std::erase(value, u'"');
    bool needsQuotes = value.find_first_of(u",\r\n") != value.npos;
    // Only a semicolon after a blank would begin a comment.
    for (size_t i = 1; i < value.size(); ++i) needsQuotes |= value[i] == u';' && CharIsWhitespace(value[i - 1]);
    if (needsQuotes) text += u'"';
    text += value;
    if (needsQuotes) text += u'"';
}

constexpr uint32_t kProfileHandleKey = HandleKey("prof");
constexpr uint32_t kSectionEnumHandleKey = HandleKey("psec");
constexpr uint32_t kKeyEnumHandleKey = HandleKey("pkey");

struct Profile final : HandleObject {
    ~Profile() override {
        for (HFile file : pending) HandleClose(file);
    }
    Names<Section> sections;
    std::vector<HFile> pending;  // added, but not read yet
};

Profile& Get(HProfile handle) {
    auto* profile = HandleGet<Profile>(handle, kProfileHandleKey);
    EdCheck(profile);
    return *profile;
}

// Reads the files that were added, and returns the profile.
Profile& GetLoaded(HProfile handle) {
    Profile& profile = Get(handle);
    for (HFile file : std::exchange(profile.pending, {})) {
        uint32_t length;
        const char16_t* text = FileGetText(file, length);
        if (length && text[0] == kByteOrderMark)
            Reader(profile.sections).Read({text + 1, length - 1});
        else
            LogPrintfW(kLogProblem, u"Profile: Invalid unicode file");
        FileReleaseData(file, text);
        HandleClose(file);
    }
    return profile;
}

// Returns null if the value is missing or empty.
const char16_t* FindValue(HProfile profile, const char16_t* section, const char16_t* key, uint32_t index) {
    EdCheck(section && key);
    Section* foundSection = GetLoaded(profile).sections.Find(section);
    Key* found = foundSection ? foundSection->keys.Find(key) : nullptr;
    if (!found || index >= found->values.size() || found->values[index].empty()) return nullptr;
    return found->values[index].c_str();
}

template <class T, class Convert>
T GetNumber(HProfile profile, const char16_t* section, const char16_t* key, T fallback, uint32_t index,
            const char* type, Convert convert) {
    const char16_t* value = FindValue(profile, section, key, index);
    if (!value) return fallback;
    const char16_t* end;
    auto number = T(convert(value, &end));
    if (end == value) {
        LogPrintf(kLogProblem, "The profile string [%s]:%s:'%s' is not a valid %s.", section, key, value, type);
        return fallback;
    }
    while (CharIsWhitespace(*end)) ++end;
    if (*end)
        LogPrintf(kLogNotice, "The profile string [%s]:%s:'%s' contains trailing non-whitespace characters.", section,
                  key, value);
    return number;
}

// An enumeration of names, which keeps the profile alive.
template <class T>
struct Enum final : HandleObject {
    Enum(HProfile profile, const Names<T>* names)
        : profile(HandleDuplicate(profile)), names(names), next(names ? names->First() : nullptr) {}
    ~Enum() override { HandleClose(profile); }

    const char16_t* Next() {
        if (!next) return nullptr;
        const T* found = next;
        next = names->Next(next);
        return found->name;
    }

    HProfile profile;
    const Names<T>* names;
    T* next;
};

}  // namespace

HProfile ProfileCreate() { return HandleCreate<HProfile>(new Profile, "HProfile", kProfileHandleKey); }

bool ProfileAddFile(HProfile profile, const char16_t* fileName) {
    HFile file = FileOpen(fileName, kFileRead | kFileReadOnly);
    if (file) Get(profile).pending.push_back(file);
    return file != nullptr;
}

bool ProfileSaveFile(HProfile profile, const char16_t* fileName) {
    std::u16string text = {kByteOrderMark};
    for (const Section* section : GetLoaded(profile).sections) {
        text += u"[" + section->text + u"]\r\n";
        for (const Key* key : section->keys) {
            text += key->text + u"=";
            for (const std::u16string& value : key->values) {
                if (&value != &key->values.front()) text += u',';
                AppendValue(text, value);
            }
            text += u"\r\n";
        }
        text += u"\r\n";
    }
    return FileSave(fileName, text.data(), uint32_t(text.size() * sizeof(char16_t)));
}

const char16_t* ProfileGetString(HProfile profile, const char16_t* section, const char16_t* key,
                                 const char16_t* fallback, uint32_t index) {
    const char16_t* value = FindValue(profile, section, key, index);
    return value ? value : fallback;
}
int32_t ProfileGetInt(HProfile profile, const char16_t* section, const char16_t* key, int32_t fallback,
                      uint32_t index) {
    return GetNumber(profile, section, key, fallback, index, "integer", StrToIntW);
}
uint32_t ProfileGetUInt(HProfile profile, const char16_t* section, const char16_t* key, uint32_t fallback,
                        uint32_t index) {
    // GetNumber passes only two arguments, but StrToUIntW has a third parameter.
    auto convert = [](const char16_t* text, const char16_t** end) { return StrToUIntW(text, end); };
    return GetNumber(profile, section, key, fallback, index, "unsigned integer", convert);
}
float ProfileGetFloat(HProfile profile, const char16_t* section, const char16_t* key, float fallback, uint32_t index) {
    return GetNumber(profile, section, key, fallback, index, "float", StrToFloatW);
}

void ProfileSetString(HProfile profile, const char16_t* section, const char16_t* key, const char16_t* value,
                      uint32_t index) {
    EdCheck(section && key && value);
    GetLoaded(profile).sections.FindOrAdd(section).keys.FindOrAdd(key).Set(index, value);
}
void ProfileSetUInt(HProfile profile, const char16_t* section, const char16_t* key, uint32_t value, uint32_t index) {
    char16_t text[16];
    StrPrintfW(text, std::size(text), u"%u", value);
    ProfileSetString(profile, section, key, text, index);
}

HProfSectionEnum ProfileSectionEnumCreate(HProfile profile) {
    auto* sections = new Enum<Section>(profile, &GetLoaded(profile).sections);
    return HandleCreate<HProfSectionEnum>(sections, "HProfSectionEnum", kSectionEnumHandleKey);
}
const char16_t* ProfileSectionEnumNext(HProfSectionEnum sections) {
    return HandleGet<Enum<Section>>(sections, kSectionEnumHandleKey)->Next();
}

HProfKeyEnum ProfileKeyEnumCreate(HProfile profile, const char16_t* section) {
    EdCheck(section);
    const Section* found = GetLoaded(profile).sections.Find(section);
    auto* keys = new Enum<Key>(profile, found ? &found->keys : nullptr);
    return HandleCreate<HProfKeyEnum>(keys, "HProfKeyEnum", kKeyEnumHandleKey);
}
const char16_t* ProfileKeyEnumNext(HProfKeyEnum keys) { return HandleGet<Enum<Key>>(keys, kKeyEnumHandleKey)->Next(); }
