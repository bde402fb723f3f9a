/*
 * Chooses the icon and tooltip beside a field from a handful of flags and the error text. The
 * setters change this state and end in UpdateImage, which derives everything anew, including
 * whether Tab reaches the icon and what screen readers say about the field. A click, a language
 * change and the end of the flash lead there, too.
 */
#include "controls/FieldStatusVM.h"

#include "appkit/ControlText.h"
#include "appkit/NSImage.h"
#include "runtime/Env.h"
#include "runtime/Phrase.h"
#include "runtime/Phrases.h"

namespace Velmora {

namespace {

constexpr int FlashMs = 500;

} // namespace

FieldStatusVM::FieldStatusVM(NSVLImageView& view, QWidget& field, const QLabel* explanation)
    : ControlAdapter(view), field_(field), explanation_(explanation), flashTimer_([this] { UpdateImage(); }) {
    UpdateImage();
    onLanguage_ = Phrases::Current().LanguageChanged.connect([this] { UpdateImage(); });
    onClicked_ = view.Activated.connect([this] {
        // Start the timer before the update, because UpdateImage shows FieldDone only while the
        // timer is active.
        flashTimer_.Start(FlashMs);
        UpdateImage();
        DoEvent(Clicked);
    });
}

void FieldStatusVM::SetError(const QString& error) {
    SetAndUpdate(error_, error);
    // SetAndUpdate does nothing if the error is unchanged, but the explanation label may have a
    // new text by now.
    UpdateDescriptionForScreenReader();
}

void FieldStatusVM::UpdateImage() {
    // The first match wins. For example, an obliged field with revealError_ set and no error shows
    // FieldCorrect, not FieldObliged.
    const auto image = [this]() -> QIcon {
        if (flashTimer_.IsActive())
            return NSImage::Named(QStringLiteral("FieldDone"), NSImage::Color::Accent);
        if (!enabled_)
            return {};
        if (copy_)
            return NSImage::Named(QStringLiteral("FieldCopy"), NSImage::Color::Secondary);
        if (revealError_)
            return error_.isEmpty() ? NSImage::Named(QStringLiteral("FieldCorrect"), NSImage::Color::Success)
                                    : NSImage::Named(QStringLiteral("FieldError"), NSImage::Color::Error);
        return obliged_ ? NSImage::Named(QStringLiteral("FieldObliged"), NSImage::Color::Secondary) : QIcon();
    };
    Control().setIcon(image());
    // Unlike the icon, the tooltip ignores revealError_, so it gives an error that the icon
    // doesn't show yet.
    Control().setToolTip(!enabled_          ? QString()
                         : copy_            ? Env::rsc(Phrase::CopyMetadataToClipboard)
                         : error_.isEmpty() ? Env::rsc(Phrase::NoErrors)
                                            : EscapeToolTip(error_));
    UseToolTipAsAccessibleName(Control());
    const bool isTabStop = enabled_ && copy_;
    // Tab reaches the icon only while it is a copy button. If it no longer is one, but still has the keyboard focus,
    // move the focus to the field.
    if (!isTabStop && Control().hasFocus())
        field_.setFocus(Qt::OtherFocusReason);
    Control().setFocusPolicy(isTabStop ? Qt::TabFocus : Qt::NoFocus);
    // Puts the icon directly after its field in the tab order.
    if (isTabStop)
        QWidget::setTabOrder(&field_, &Control());
    UpdateDescriptionForScreenReader();
}

void FieldStatusVM::UpdateDescriptionForScreenReader() {
    QStringList parts;
    if (explanation_)
        parts << explanation_->text();
    if (enabled_ && !copy_ && revealError_)
        parts << error_;
    // Without this, an empty explanation and the error "Too long" would be joined to ". Too long".
    parts.removeAll(QString());
    // Qt reports a new description to screen readers even if it is the same as before.
    if (const QString description = parts.join(QStringLiteral(". ")); description != field_.accessibleDescription())
        field_.setAccessibleDescription(description);
}

} // namespace Velmora
