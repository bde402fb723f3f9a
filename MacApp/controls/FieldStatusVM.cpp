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

FieldStatusVM::FieldStatusVM(NSVLImageView& view, QWidget& field)
    : ControlAdapter(view), field_(field), flash_([this] { UpdateImage(); }) {
    UpdateImage();
    onLanguage_ = Phrases::Current().LanguageChanged.connect([this] { UpdateImage(); });
    onClicked_ = view.Activated.connect([this] {
        flash_.Start(FlashMs);
        UpdateImage();
        DoEvent(Clicked);
    });
}

void FieldStatusVM::UpdateImage() {
    const auto image = [this]() -> QIcon {
        if (flash_.IsActive())
            return NSImage::Named(QStringLiteral("FieldDone"), NSImage::Ink::Accent);
        if (!enabled_)
            return {};
        if (copy_)
            return NSImage::Named(QStringLiteral("FieldCopy"), NSImage::Ink::Secondary);
        if (revealError_)
            return error_.isEmpty() ? NSImage::Named(QStringLiteral("FieldCorrect"), NSImage::Ink::Success)
                                    : NSImage::Named(QStringLiteral("FieldError"), NSImage::Ink::Error);
        return obliged_ ? NSImage::Named(QStringLiteral("FieldObliged"), NSImage::Ink::Secondary) : QIcon();
    };
    Control().setIcon(image());
    Control().setToolTip(!enabled_          ? QString()
                         : copy_            ? Env::rsc(Phrase::CopyToClipboard)
                         : error_.isEmpty() ? Env::rsc(Phrase::NoErrors)
                                            : ToolTipText(error_));
    NameByToolTip(Control());
    const bool isStop = enabled_ && copy_;
    // The field is no longer locked.
    if (!isStop && Control().hasFocus())
        field_.setFocus(Qt::OtherFocusReason);
    Control().setFocusPolicy(isStop ? Qt::TabFocus : Qt::NoFocus);
    if (isStop)
        QWidget::setTabOrder(&field_, &Control());
    field_.setAccessibleDescription(enabled_ && !copy_ && revealError_ ? error_ : QString());
}

} // namespace Velmora
