#include "appkit/Announcement.h"

#include <QAccessible>
#include <QApplication>
#include <QTimer>

namespace Velmora {

namespace {

/// An invisible accessible object with the role Notification. Screen readers read its text when it appears. Qt has a
/// function for announcements only since version 6.8.
class Announcement final : public QAccessibleInterface {
public:
    explicit Announcement(const QString& text) : text_(text) {}

    bool isValid() const override { return true; }

    QObject* object() const override { return nullptr; }

    /// Returns the application, not the active window. Otherwise Orca would also read the name and the description of
    /// this window. The description of an alert is its whole message.
    QAccessibleInterface* parent() const override { return QAccessible::queryAccessibleInterface(qApp); }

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
    // Screen readers remember the text of an object, so create a new object for each announcement. They ask for the
    // text later, after all earlier changes of the window. After a first sync, this takes them many seconds.
    constexpr auto TimeToRead = std::chrono::seconds(60);
    auto* announcement = new Announcement(text);
    QTimer::singleShot(TimeToRead, [id = QAccessible::registerAccessibleInterface(announcement)] {
        QAccessible::deleteAccessibleInterface(id);
    });
    QAccessibleEvent showEvent(announcement, QAccessible::ObjectShow);
    QAccessible::updateAccessibility(&showEvent);
}

/// Announces the text after a short delay. If `context` is deleted during this delay, drops the text.
void AnnounceLater(const QString& text, const QObject& context) {
    if (!QAccessible::isActive() || text.isEmpty())
        return;
    // Make the announcement after all current changes of the window. At the end of a sync, for example, the focused
    // button gets the name “Start Sync”. Screen readers say this name at once and break off what they were saying.
    // Also, Orca ignores announcements while it still has to handle more than 50 changes.
    constexpr auto TimeToHandleChanges = std::chrono::milliseconds(250);
    QTimer::singleShot(TimeToHandleChanges, &context, [text, dialogBefore = QApplication::activeModalWidget()] {
        // If an alert has opened during the delay, drop the text. For example, an upload may fail at once. After the
        // alert about this failure, it would be confusing to hear that the upload has started.
        const auto* dialog = QApplication::activeModalWidget();
        if (!dialog || dialog == dialogBefore)
            AnnounceNow(text);
    });
}

} // namespace

void AnnounceToScreenReader(const QString& text) {
    AnnounceLater(text, *qApp);
}

void AnnounceLatestToScreenReader(const QString& text) {
    static std::unique_ptr<QObject> context;
    // This deletes the context of the previous text, which is dropped if it wasn't announced yet.
    context = std::make_unique<QObject>();
    AnnounceLater(text, *context);
}

} // namespace Velmora
