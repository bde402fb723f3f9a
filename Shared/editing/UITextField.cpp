#include "editing/UITextField.h"

#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// How much of a text is gone. What was changed stands in one place.
qsizetype CountRemovedCharacters(QStringView before, QStringView now) {
    const auto start = std::ranges::mismatch(before, now);
    const QStringView rest(start.in1, before.end());
    const QStringView restNow(start.in2, now.end());
    const auto end = std::mismatch(rest.rbegin(), rest.rend(), restNow.rbegin(), restNow.rend());
    return rest.rend() - end.first;
}

} // namespace

UITextField::UITextField(FieldDef field, const FieldControls& controls)
    : UIValueField(field, controls), text_(dynamic_cast<ITextBoxVM&>(controls.control)) {}

void UITextField::OnLoad() {
    UIValueField::OnLoad();
    onChanged_ = text_.Changed.connect([this] { OnTextEdited(); });
}

void UITextField::OnUnload() {
    UIValueField::OnUnload();
    onChanged_.disconnect();
}

void UITextField::Show(const QString& value) {
    // Whoever is typing may have come to the space between two words.
    if (value.isEmpty() || Value() != value)
        text_.SetSilentText(value);
    lastText_ = text_.Text();
}

void UITextField::Changed() {
    const QString text = text_.Text();
    // Nobody has typed that away letter by letter. It may have been a slip, which Undo is to take back alone.
    if (CountRemovedCharacters(lastText_, text) > 1) {
        if (HasPendingEdit() && !WouldUnqueueAssets())
            CommitValue();
        // But whoever deletes what stood in place of several texts has those back.
        if (!text.trimmed().isEmpty() || !AssetsDiffer())
            Dbs::UndoHandler().CloseOpenEdit();
    }
    lastText_ = text;
    UIValueField::Changed();
}

QString UITextField::TextForClipboard() const {
    if (const QString value = Value(); !value.isEmpty())
        return value;
    QStringList texts;
    for (const auto& [text, count] : DigestField().Values())
        texts << text;
    return texts.join('\n');
}

void UITextField::SetInfoText() {
    if (Controls().info)
        Controls().info->SetText(text_.Text().isEmpty() ? QString() : Env::rsc(Phrase::CharacterCount, Value().size()));
}

UIComboField::UIComboField(FieldDef field, const FieldControls& controls)
    : UITextField(field, controls), combo_(dynamic_cast<IComboBoxVM&>(controls.control)) {}

void UIComboField::OnLoad() {
    UITextField::OnLoad();
    onPicked_ = combo_.SelectionChanged.connect([this] {
        Changed();
        LostFocus();
    });
    onEntered_ = combo_.Entered.connect([this] { LostFocus(); });
}

void UIComboField::OnUnload() {
    UITextField::OnUnload();
    onPicked_.disconnect();
    onEntered_.disconnect();
}

void UIComboField::Init(ThrottleReason reason) {
    const QString before = Value();
    UITextField::Init(reason);
    // The keyboard may stay in the field while the user goes from asset to asset. But where the same text stays,
    // somebody may be typing it: a move puts a copy in the place of an asset.
    if (reason == ThrottleReason::OtherItems && Value() != before)
        combo_.ScrollToStart();
}

void UIComboField::Show(const QString& value) {
    combo_.Clear();
    for (const auto& [text, count] : DigestField().Values())
        if (!text.isEmpty())
            combo_.AddItem(text);
    UITextField::Show(value);
}

void UIEventIDField::SetInfoText() {
    const bool isEditorial = Digest().AnyFieldIs([](const Asset& asset) { return asset.IsEditorial(); });
    SetLabelText(Env::rsc(isEditorial ? Phrase::EventID : Phrase::BriefID) % Literals::OpeningBracket
                 % Env::rsc(Phrase::Optional) % Literals::ClosingBracket);
}

} // namespace Velmora
