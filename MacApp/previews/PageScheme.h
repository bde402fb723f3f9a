#pragma once

#include <QHash>
#include <QUrl>
#include <QWebEngineUrlSchemeHandler>

namespace Velmora {

/// The program's own URL scheme, velmora://app/, through which pages get all that they are made of: themselves, their
/// data, the theme, cached pictures, and the resources that are there for pages. No other file can be reached by it.
class PageScheme final : public QWebEngineUrlSchemeHandler {
public:
    static constexpr char Name[] = "velmora";

    /// Before the engine starts.
    static void Register();

    /// Keeps a page or a text for the engine to fetch, in place of the one before under that name. Each gets an
    /// address of its own.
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
