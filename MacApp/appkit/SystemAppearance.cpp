/*
 * Finds out whether the desktop prefers a dark theme: it asks the settings portal over D-Bus and,
 * if no usable reply comes in time, judges by the window colour of the palette. The first answer
 * is kept until the program ends.
 */
#include "appkit/Theme.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QGuiApplication>
#include <QPalette>

namespace Velmora {

namespace {

/// A desktop that is slow to answer doesn't hold up the first window.
constexpr int PatienceMs = 200;

constexpr uint PrefersDark = 1;

bool AskSystem() {
    if (const auto bus = QDBusConnection::sessionBus(); bus.isConnected()) {
        auto ask = QDBusMessage::createMethodCall("org.freedesktop.portal.Desktop", "/org/freedesktop/portal/desktop",
                                                  "org.freedesktop.portal.Settings", "Read");
        ask << "org.freedesktop.appearance"
            << "color-scheme";
        const auto answer = bus.call(ask, QDBus::Block, PatienceMs);
        if (answer.type() == QDBusMessage::ReplyMessage && !answer.arguments().isEmpty()) {
            // The service wraps the value twice.
            auto value = answer.arguments().constFirst();
            while (value.canConvert<QDBusVariant>())
                value = value.value<QDBusVariant>().variant();
            return value.toUInt() == PrefersDark;
        }
    }
    // Lightness runs from 0 to 255. This is meant to read the desktop's palette, so the first call
    // has to come before Theme sets its own.
    return QGuiApplication::palette().color(QPalette::Window).lightness() < 128;
}

} // namespace

bool Theme::SystemIsDark() {
    static const bool isDark = AskSystem();
    return isDark;
}

} // namespace Velmora
