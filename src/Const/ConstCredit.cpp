#include "Const/ConstCredit.h"

#include "Const/ConstChar.h"
#include "Const/ConstTable.h"

namespace {

constexpr uint32_t kCredits = 209;
ConstTable<ConstCredit> s_credits(ConstFile::kCredits, kCredits,
                                  {{"campaign", &ConstCredit::campaign, kConstChapters},
                                   {"texts", &ConstCredit::texts}});

}  // namespace

const ConstCredit* ConstCreditNext(uint32_t campaign, uint32_t& cursor) {
    while (cursor < kCredits) {
        const uint32_t row = cursor++;
        if (s_credits.IsInFile(row) && s_credits[row].campaign == campaign) return &s_credits[row];
    }
    return nullptr;
}
