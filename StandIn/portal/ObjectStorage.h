#pragma once

#include "StandIn/AgencyMessages.h"

#include <QHash>
#include <QJsonArray>
#include <QJsonObject>
#include <QTemporaryDir>

#include <map>

namespace Velmora {

class AgencyServer;

/// The object storage that takes files in parts, and the upload proxy of the product's backend that leads to it. The
/// files lie on the disk, so they may be large.
class ObjectStorage : public AgencyService {
public:
    static constexpr qint64 PartSize = 5 * 1024 * 1024;

    /// It marks them as weak, which they need not be told back as.
    std::atomic<bool> hasWeakETags = false;

    explicit ObjectStorage(AgencyServer& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

    /// The `upload_url` and the `headers` under which it takes these very bytes as a part of a file.
    QJsonObject AuthorizePart(const QString& key, int part, const QString& sha256);

    /// Makes the file of its parts. Refuses a list that is not just what has come, in its order.
    void JoinParts(const QString& key, const QJsonArray& etags);

    void Remove(const QString& key);

    /// Where a file lies, once it is whole.
    QString GetPath(const QString& key);

    /// The signed address that downloads it under this name.
    QString GetDownloadAddress(const QString& key, const QString& fileName);

private:
    struct Part {
        QString etag;
        qint64 size;
    };

    struct Upload {
        std::map<int, Part> parts = {};
        bool isComplete = false;
    };

    AgencyAnswer HandleProxyRequest(const AgencyRequest& request);
    AgencyAnswer StorePart(const AgencyRequest& request, const QString& key, const QString& number);
    AgencyAnswer Download(const AgencyRequest& request, const QString& key);
    QString Signature(const QStringList& values);
    QString Folder();

    AgencyServer& server_;
    /// Made when the first file comes.
    std::optional<QTemporaryDir> temporaryFolder_;
    QString secret_;
    QHash<QString, Upload> uploads_;
};

} // namespace Velmora
