/*
 * Connects drop-down lists to asset fields, one for controlled values and one for countries. Both
 * lists reserve item 0 for "no choice", so a selected index is one higher than the position among
 * the real entries. OnLoad() connects the selection event and fills the list, and each selection
 * then goes through Changed() to be stored after the usual delay.
 */
#include "editing/UIChoiceField.h"

#include "catalogue/Refs.h"
#include "runtime/AppEvent.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "vocabulary/ControlledValues.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// Fills the list with the values. If it is already filled, only translates the first item, since the values don't
/// depend on the language.
template <typename Values, typename TextOf>
void FillChoiceIfEmpty(IChoiceVM& choice, const Values& values, TextOf textOf) {
    const QString chooseText = Env::rsc(Phrase::Choose) % Literals::Ellipsis;
    // The list survives reloading, so adding the values again would duplicate them.
    if (choice.ItemCount() > 0)
        return choice.SetText(0, chooseText);
    choice.AddItem(chooseText);
    for (const auto& value : values)
        choice.AddItem(textOf(value));
}

} // namespace

UIChoiceField::UIChoiceField(FieldDef field, const FieldControls& controls)
    : UIValueField(field, controls), choice_(dynamic_cast<IChoiceVM&>(controls.control)) {}

void UIChoiceField::OnLoad() {
    UIValueField::OnLoad();
    onChanged_ = choice_.SelectionChanged.connect([this] { Changed(); });
    // Skip the first value, because the prompt takes its place. So the item at index 3 is the
    // value at index 3, and the index can be stored as it is.
    FillChoiceIfEmpty(choice_, ControlledValues::GetValues(GetFieldDef()).mid(1),
                      [](const QString& text) { return text; });
}

void UIChoiceField::OnUnload() {
    UIValueField::OnUnload();
    onChanged_.disconnect();
}

UICountryField::UICountryField(FieldDef field, const FieldControls& controls)
    : UIValueField(field, controls), choice_(dynamic_cast<IChoiceVM&>(controls.control)) {}

void UICountryField::OnLoad() {
    UIValueField::OnLoad();
    onChanged_ = choice_.SelectionChanged.connect([this] { Changed(); });
    FillChoiceIfEmpty(choice_, Refs::Countries().SortedCountries(),
                      [](const Country* country) { return country->Name; });
}

void UICountryField::OnUnload() {
    UIValueField::OnUnload();
    onChanged_.disconnect();
}

// Relies on the sorted countries having the same order as when the list was filled.
const Country* UICountryField::Value() const {
    const int index = choice_.SelectedIndex();
    const auto& countries = Refs::Countries().SortedCountries();
    // With 200 countries, index 200 is the last valid one and leads to position 199. Index 201 is
    // reported and treated as no choice.
    if (index > std::ssize(countries)) {
        VL::ReportAppEvent(AppEvent::CountryIndexOutsideList, nullptr,
                           QStringLiteral("Country %1 of %2").arg(index).arg(countries.size()));
        return nullptr;
    }
    // Both the prompt at 0 and a negative index mean that no country is chosen.
    return index > 0 ? countries[size_t(index) - 1] : nullptr;
}

void UICountryField::Show(const Country* const& value) {
    const auto& countries = Refs::Countries().SortedCountries();
    const auto found = std::ranges::find(countries, value);
    // A country at position 4 is item 5. A value that isn't in the list, such as null for no
    // country, selects the prompt.
    choice_.SetSilentSelectedIndex(found == countries.end() ? 0 : int(found - countries.begin()) + 1);
}

std::unique_ptr<UndoEntry> UICountryField::MakeEdit(const AssetList& assets, const Country* const& value) const {
    return std::make_unique<UndoAssetShootCountry>(assets, value);
}

QString UICountryField::TextForClipboard() const {
    const Country* country = Value();
    return country ? country->Name : QString();
}

} // namespace Velmora
