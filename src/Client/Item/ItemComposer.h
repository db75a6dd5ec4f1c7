// Composes the texts of an item. ItemName.cpp writes the name and the lines that all items have, and ItemLines.cpp the
// lines of the modifiers.
#pragma once

#include "Client/Item/ItemName.h"
#include "Const/ConstItem.h"

// A coded string that owns its memory.
class Coded {
public:
    Coded() = default;
    explicit Coded(CodedString text) { TextAppendCoded(m_words, text); }
    // Numbers fill the text's placeholders for numbers, in order. Coded strings fill those for texts.
    template <class... Values>
    explicit Coded(TextId id, const Values&... values) {
        [[maybe_unused]] uint32_t numberKind = kNum1, textKind = kCoded1;
        [[maybe_unused]] auto param = [&]<class Value>(const Value& value) {
            if constexpr (std::is_same_v<Value, Coded>)
                return TextParam(textKind++, value.Text());
            else
                return TextParam(numberKind++, value);
        };
        TextEncodeIdTo(m_words, id, {param(values)...});
    }

    bool IsEmpty() const { return m_words.IsEmpty(); }
    CodedString Text() const { return IsEmpty() ? u"" : m_words.Data(); }
    void Append(const Coded& other) { TextAppendCoded(m_words, other.Text()); }
    void AppendAfter(TextId separator, const Coded& other) {
        if (!IsEmpty()) TextAppendIdTo(m_words, separator);
        Append(other);
    }

private:
    Array<char16_t> m_words;
};

// The text that gives a line its colour.
enum class LineStyle : TextId {
    kDull = 2366,
    kBasic = 2363,
    kBonus = 0,  // the colour of the item's rarity
    kExtra = 71727,
};

// A description has these parts, in this order.
enum LineSection { kLinesMain, kLinesBonus, kLinesNotes, kLineSections };

struct ItemComposer {
    void AppendToLine(LineSection lineSection, LineStyle lineStyle, const Coded& text);
    void AddToEndBrackets(const Coded& text);  // the brackets follow the line, even if its text comes later
    void EndLine();
    // Unique items keep their names, except for those for PvP.
    bool TakesNameParts() const { return !(item.itemFlags & kItemUnique) || item.itemFlags & kItemPvp; }

    const ItemFacts& item;
    const uint32_t flags;  // ItTextFlags
    const uint32_t level;
    bool isValid = true;

    uint32_t requiredAttribute = kAttributeNone, requiredRank = 0;

    Coded prefix, suffix;
    TextId wholeName = kTextNone;  // replaces the name of an upgrade
    bool hasBonus = false;
    bool suffixIsDye = false;

    Coded line, textInBrackets;
    LineSection section = kLinesNotes;
    LineStyle style = LineStyle::kBasic;
    bool bracketsHoldRequirement = false;
    Coded sections[kLineSections];
};

void ItemModifiersWrite(ItemComposer& composer);  // their lines, and what they add to the name

constexpr TextId kTextInscription = 56261;
