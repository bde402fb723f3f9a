/*
 * Passes a view-model's text, tooltip, icon and highlight on to a push button, and raises Clicked
 * when the button is activated. The setters for text and tooltip both refresh the accessible name,
 * because it depends on the two together.
 */
#include "controls/ButtonVM.h"

#include "appkit/ControlText.h"
#include "appkit/NSImage.h"

#include <QFile>

namespace Velmora {

ButtonVM::ButtonVM(NSButton& button) : ControlAdapter(button) {
    onActivated_ = button.Activated.connect([this] { DoEvent(Clicked); });
}

void ButtonVM::SetText(const QString& text) {
    Control().setText(EscapeAmpersands(text));
    UseToolTipAsAccessibleName(Control());
}

void ButtonVM::SetToolTip(const QString& text) {
    Control().setToolTip(EscapeToolTip(text));
    UseToolTipAsAccessibleName(Control());
}

void ButtonVM::SetBackgroundColor(const QString& color) {
    Control().setProperty("active", color == ColorName::Active);
    Control().update();
}

void ButtonVM::SetName(const QString& iconName) {
    const bool isAccent = Control().property("accent").toBool();
    Control().setIcon(NSImage::Named(iconName, isAccent ? NSImage::Color::OnAccent : NSImage::Color::Text));
}

void ButtonVM::SetPath(const QString& path) {
    // A path without a file gives the BrokenImg icon, so a missing picture stays visible.
    Control().setIcon(QFile::exists(path) ? QIcon(path) : NSImage::Named(QStringLiteral("BrokenImg")));
}

} // namespace Velmora
