#include "appkit/Announcement.h"

#include <QAccessible>
#include <QApplication>
#include <QTimer>

namespace Velmora {

namespace {

/// Screen readers read whatever appears in this role. Qt has announcements of its own only from version 6.8 on.
class Announcement final : public QAccessibleInterface {
public:
    explicit Announcement(const QString& text) : text_(text) {}

    bool isValid() const override { return true; }

    QObject* object() const override { return nullptr; }

    QAccessibleInterface* parent() const override {
        return QAccessible::queryAccessibleInterface(QApplication::activeWindow());
    }

    QAccessibleInterface* child(int) const override { return nullptr; }

    QAccessibleInterface* childAt(int, int) const override { return nullptr; }

    int childCount() const override { return 0; }

    int indexOfChild(const QAccessibleInterface*) const override { return -1; }

    QString text(QAccessible::Text kind) const override { return kind == QAccessible::Name ? text_ : QString(); }

    void setText(QAccessible::Text, const QString&) override {}

    QRect rect() const override { return {}; }

    QAccessible::Role role() const override { return QAccessible::Notification; }

    QAccessible::State state() const override { return {}; }

private:
    const QString text_;
};

void AnnounceNow(const QString& text) {
    // Screen readers remember the text of an object, so each announcement is a new one. They ask for it a little later,
    // when the next announcement may have been made.
    constexpr auto TimeToRead = std::chrono::seconds(10);
    auto* announcement = new Announcement(text);
    QTimer::singleShot(TimeToRead, [id = QAccessible::registerAccessibleInterface(announcement)] {
        QAccessible::deleteAccessibleInterface(id);
    });
    QAccessibleEvent showEvent(announcement, QAccessible::ObjectShow);
    QAccessible::updateAccessibility(&showEvent);
}

} // namespace

void AnnounceToScreenReader(const QString& text) {
    if (!QAccessible::isActive() || text.isEmpty())
        return;
    // At the end of a sync, for example, the focused button changes its name to “Start Sync”. Screen readers say that
    // at once and stop what they were saying, so the announcement comes after it.
    QTimer::singleShot(0, qApp, [text] { AnnounceNow(text); });
}

} // namespace Velmora
