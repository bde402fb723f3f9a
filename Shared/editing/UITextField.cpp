#include "editing/UITextField.h"

#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"

#include <QStringBuilder>

namespace Velmora {

namespace {

/// Returns how many characters an edit has removed from a text. The edit must have changed only one part of it.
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
    // Value() ignores spaces at the end. If only these differ, keep the text, since the user may have just typed a
    // space between two words.
    if (value.isEmpty() || Value() != value)
        text_.SetSilentText(value);
    lastText_ = text_.Text();
}

void UITextField::Changed() {
    const QString text = text_.Text();
    // If the user has deleted several characters at once, this may be a mistake. Store the previous text first, so that
    // an undo restores it.
    if (CountRemovedCharacters(lastText_, text) > 1) {
        if (HasPendingEdit() && !WouldUnqueueAssets())
            CommitValue();
        // Make the deletion an edit of its own, so that the user can undo it separately. Exception: the user has
        // replaced the different texts of several assets by one text, and now deletes this text. Then SaveChange
        // reverts the previous edit instead, so that each asset gets its old text back.
        if (!text.trimmed().isEmpty() || !AssetsDiffer())
            Dbs::UndoHandler().StartNewEntryWithNextEdit();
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
    // Show the beginning of the text when another asset is selected. But don't scroll if the text is the same, because
    // the user may still be typing: a move to another batch can replace the selected asset by a copy.
    if (reason == ThrottleReason::OtherItems && Value() != before)
        combo_.ScrollTextToStart();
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
