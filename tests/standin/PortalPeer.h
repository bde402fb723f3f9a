#pragma once

#include "StandIn/AgencyServer.h"
#include "StandIn/SignInRelay.h"
#include "StandIn/Wire.h"
#include "StandIn/portal/Portal.h"
#include "support/Await.h"
#include "support/TestWorld.h"

#include <QJsonDocument>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QNetworkReply>

namespace Velmora {

/// Speaks to the stand-in by hand, so that it can make the mistakes that the program's clients must not.
class PortalPeer : public TestWorld {
protected:
    struct Reply {
        /// 0 when the exchange broke off.
        int status;
        QByteArray body, etag;

        // Parses the body anew on each use. A missing member, or a body that isn't a JSON object,
        // gives an undefined value instead of a failure.
        QJsonValue operator[](const char* name) const { return QJsonDocument::fromJson(body).object().value(name); }

        QJsonArray List() const { return QJsonDocument::fromJson(body).array(); }
    };

    PortalPeer() {
        network_.setProxy(QNetworkProxy::NoProxy);
        Start();
    }

    // The old server is destroyed before the new one opens the folder, so a test can restart with
    // the same data. The grant belongs to the new server, and batch_ and id_ keep their values.
    void Start(const QString& folder = {}, AgencySite site = AgencySite::Lumbre) {
        agency_.reset();
        agency_.emplace(0, folder);
        grant_ = agency_->The<SignInRelay>()->Admit(site);
    }

    auto ThePortal() { return agency_->The<Portal>(); }

    Reply Send(const QByteArray& method, const QString& address, const QByteArray& body = {},
               const QJsonObject& headers = {}) {
        QNetworkRequest request{QUrl(address)};
        for (const QString& name : headers.keys())
            request.setRawHeader(name.toLatin1(), headers[name].toString().toLatin1());
        const std::unique_ptr<QNetworkReply> reply(network_.sendCustomRequest(request, method, body));
        EXPECT_TRUE(RunUntil([&] { return reply->isFinished(); }));
        // The status line may have arrived before the connection closed, so the status is set to 0
        // explicitly. Otherwise, a reply that was cut off could look like a success.
        const bool brokeOff = reply->error() == QNetworkReply::RemoteHostClosedError;
        return {brokeOff ? 0 : reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(), reply->readAll(),
                reply->rawHeader("ETag")};
    }

    Reply Call(const QByteArray& method, const QString& path, const QJsonObject& body = {}) {
        // An empty object means a request without a body, so "{}" can't be sent this way. Use Send
        // for that.
        return Send(method, agency_->Address("portal/api/" + path),
                    body.isEmpty() ? QByteArray() : QJsonDocument(body).toJson(),
                    {{"Authorization", "Bearer " + grant_.token},
                     {"Api-Key", grant_.key},
                     {"Accept-Language", language_},
                     {"Content-Type", "application/json"}});
    }

    /// In a batch of its own.
    void CreateContribution(const QString& type = "lumbre_photo") {
        // The number of existing batches makes the names differ: "Coast 0", then "Coast 1".
        const QString name = QStringLiteral("Coast %1").arg(ThePortal()->Batches().size());
        // If a request is refused, the ID becomes an empty text and nothing fails here. A test
        // that expects a refusal can check for that.
        batch_ = Call("POST", "batches", {{"submission_name", name}, {"submission_type", type}})["id"].toString();
        id_ = Call("POST", "contributions",
                   {{"submission_batch_id", batch_},
                    {"upload_bucket", "ireland"},
                    {"file_name", "a b.jpg"},
                    {"mime_type", type.endsWith("video") ? "video/quicktime" : "image/jpeg"}})["contribution_id"]
                  .toString();
    }

    Reply Authorize(int part, const QByteArray& bytes) {
        return Call("GET", QStringLiteral("contributions/%1/authorize?part_number=%2&sha256=%3&raster_file=false")
                               .arg(id_, QString::number(part), QString(Sha256Hex(bytes))));
    }

    /// Returns its entry for the completion.
    QJsonObject SendPart(int part, const QByteArray& bytes) {
        // The upload must carry exactly the headers that came with the address. The ETag of the
        // stored part then goes into the list for Complete.
        const Reply target = Authorize(part, bytes);
        const Reply stored = Send("PUT", target["upload_url"].toString(), bytes, target["headers"].toObject());
        EXPECT_EQ(stored.status, 200) << stored.body.toStdString();
        return {{"part_number", part}, {"etag", QString(stored.etag)}};
    }

    Reply Complete(const QJsonArray& etags) {
        return Call("PUT", "contributions/" + id_ + "/complete",
                    {{"id", id_}, {"etags", etags}, {"raster_file", false}});
    }

    QString Path() const { return "batches/" + batch_ + "/contributions/" + id_; }

    /// All that a submission needs, with these changes. Null leaves a member out.
    Reply Describe(const QJsonObject& changes = {}) {
        QJsonObject fields{{"id", id_},
                           {"headline", "灯台 at dusk"},
                           {"country_of_shoot", "Norway"},
                           {"camera_shot_date", "3/5/2020"},
                           {"keywords", QJsonArray{QJsonObject{{"term_id", "7"}, {"term", "sea"}, {"valid", true}}}}};
        // Inserting an undefined value into a QJsonObject removes the member. So null as a change
        // can't send a null to the portal; it drops the default.
        for (const QString& name : changes.keys())
            fields.insert(name, changes[name].isNull() ? QJsonValue::Undefined : changes[name]);
        return Call("PUT", Path(), {{"contribution", fields}});
    }

    Reply Submit() { return Call("PUT", Path() + "/submit"); }

    // A failed ASSERT ends only this method, not the test that called it.
    void UploadAndSubmit(const QByteArray& file = "picture") {
        CreateContribution();
        ASSERT_EQ(Complete({SendPart(1, file)}).status, 200);
        ASSERT_EQ(Describe().status, 200);
        ASSERT_EQ(Submit().status, 200);
    }

    QNetworkAccessManager network_;
    std::optional<AgencyServer> agency_;
    SignInRelay::Grant grant_;
    QString language_ = "en";
    QString batch_, id_;
};

} // namespace Velmora
