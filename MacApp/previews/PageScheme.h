#pragma once

#include <QHash>
#include <QUrl>
#include <QWebEngineUrlSchemeHandler>

namespace Velmora {

/// Handles the program's own URL scheme, velmora://app/. Pages are loaded through it, and so are their data, the
/// theme's style sheet, cached pictures and resource files. A page can't read any other file.
class PageScheme final : public QWebEngineUrlSchemeHandler {
public:
    static constexpr char Name[] = "velmora";

    /// Registers the scheme. Call this function before the web engine starts.
    static void Register();

    /// Makes a page or a text available to the web engine, and returns its address. This replaces earlier content with
    /// the same name, but the address is always a new one.
    QUrl Serve(const QString& name, QByteArray content, QByteArray mimeType);
    void StopServing(const QString& prefix);

    void requestStarted(QWebEngineUrlRequestJob* job) override;

private:
    struct ServedContent {
        QString path;
        QByteArray content;
        QByteArray mimeType;
    };

    QHash<QString, ServedContent> served_;
    qint64 lastNumber_ = 0;
};

} // namespace Velmora
