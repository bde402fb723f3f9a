#include "catalogue/Country.h"

#include "catalogue/Refs.h"

namespace Velmora {

Country::Place Country::ParseCountryAndState(const QString& text) {
    const auto& countries = Refs::Countries();
    const auto& states = Refs::USStates();
    if (const auto* country = countries.GetForNameCaseInsensitive(text))
        return {country, nullptr};
    const auto* state = states.GetForNameCaseInsensitive(text);
    if (!state)
        state = states.GetForIsoCode(text);
    if (state)
        return {Refs::UnitedStates(), state};
    const auto* alias = Refs::Aliases().GetForNameCaseInsensitive(text);
    return {alias ? countries.GetForIsoCode(alias->IsoCode) : nullptr, nullptr};
}

Countries::Countries(std::vector<Country> rows) : list_(std::move(rows)) {
    // An empty text names nothing, even where many rows have it.
    const auto enter = [](Index& index, const QString& key, const Country& row) {
        if (!key.isEmpty())
            index.insert(key, &row);
    };
    sorted_.reserve(list_.size());
    for (Country& row : list_) {
        row.Index = qint32(sorted_.size());
        sorted_.push_back(&row);
        enter(byIsoCode_, row.IsoCode, row);
        enter(byKRTCode_, row.KRTCode, row);
        enter(byQuarrinCode_, row.QuarrinCode, row);
        enter(byName_, row.Name, row);
        enter(byFoldedName_, row.Name.toLower(), row);
    }
    std::ranges::stable_sort(
        sorted_, [](const Country* a, const Country* b) { return a->Name.compare(b->Name, Qt::CaseInsensitive) < 0; });
}

const Country* Countries::operator[](qint32 index) const {
    return index >= 0 && index < Count() ? &list_[size_t(index)] : nullptr;
}

const Country* Countries::GetForQuarrinCode(const QString& code) const {
    const auto* row = byQuarrinCode_.value(code);
    return row ? row : GetForKRTCode(code);
}

void Countries::WriteRefToCountry(BinaryWriter& to, const Country* country) {
    to.WriteString(country ? country->IsoCode : QString());
}

} // namespace Velmora
