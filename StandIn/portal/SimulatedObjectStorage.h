#pragma once

#include "StandIn/AgencyMessages.h"

#include <QHash>
#include <QJsonArray>
#include <QJsonObject>
#include <QTemporaryDir>

#include <map>

namespace Velmora {

class SimulatedAgency;

/// The portal's object storage, which receives files in parts. Also simulates our backend's proxy, through which the
/// program can send files to the storage if it doesn't reach it directly. Files can be large, so they are stored on
/// disk.
class SimulatedObjectStorage : public SimulatedService {
public:
    static constexpr qint64 PartSize = 5 * 1024 * 1024;

    /// Sends the ETags of parts as weak ones: W/"abc" instead of "abc". The program must remove the W/, because
    /// JoinParts only accepts "abc".
    std::atomic<bool> hasWeakETags = false;

    explicit SimulatedObjectStorage(SimulatedAgency& server) : server_(server) {}

    AgencyAnswer Answer(const AgencyRequest& request) override;

    /// Returns the `upload_url` and the `headers` with which a client can upload one part of a file. They are only
    /// valid for bytes with this SHA-256 digest.
    QJsonObject AuthorizeUploadOfFilePart(const QString& key, int part, const QString& sha256);

    /// Joins the uploaded parts to a file. Throws an HttpError unless `etags` lists all of them in their order.
    void JoinParts(const QString& key, const QJsonArray& etags);

    void Remove(const QString& key);

    /// Returns the path of a file. Nothing exists there until the upload is complete.
    QString GetPath(const QString& key);

    /// Returns a signed address that downloads the file under this name.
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

    AgencyAnswer HandleUploadThroughProxy(const AgencyRequest& request);
    AgencyAnswer StorePart(const AgencyRequest& request, const QString& key, const QString& number);
    AgencyAnswer Download(const AgencyRequest& request, const QString& key);
    QString Signature(const QStringList& values);
    QString Folder();

    SimulatedAgency& server_;
    /// Contains the uploaded files if SimulatedAgency::Folder is empty. Created when it is first needed.
    std::optional<QTemporaryDir> temporaryFolder_;
    QString secret_;
    QHash<QString, Upload> uploads_;
};

} // namespace Velmora
