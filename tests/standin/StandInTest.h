#pragma once

#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/SimulatedSignInRelay.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "support/TestWorld.h"
#include "support/WaitFor.h"

#include <QJsonDocument>
#include <QNetworkAccessManager>
#include <QNetworkProxy>
#include <QNetworkReply>

namespace Velmora {

/// Sends requests to the stand-in without the program's clients. So a test can also send invalid requests, which these
/// clients never do.
class StandInTest : public TestWorld {
protected:
    struct Reply {
        /// The HTTP status, or 0 if the connection was lost.
        int status;
        QByteArray body, etag;

        QJsonValue operator[](const char* name) const { return QJsonDocument::fromJson(body).object().value(name); }

        QJsonArray ToArray() const { return QJsonDocument::fromJson(body).array(); }
    };

    StandInTest() {
        network_.setProxy(QNetworkProxy::NoProxy);
        Start();
    }

    /// Starts a new stand-in and signs in at this site.
    void Start(const QString& folder = {}, AgencySite site = AgencySite::Lumbre) {
        agency_.reset();
        agency_.emplace(0, folder);
        signIn_ = agency_->GetService<SimulatedSignInRelay>()->SignInWithoutWebPage(site);
    }

    auto GetPortal() { return agency_->GetService<SimulatedPortal>(); }

    Reply Send(const QByteArray& method, const QString& address, const QByteArray& body = {},
               const QJsonObject& headers = {}) {
        QNetworkRequest request{QUrl(address)};
        for (const QString& name : headers.keys())
            request.setRawHeader(name.toLatin1(), headers[name].toString().toLatin1());
        const std::unique_ptr<QNetworkReply> reply(network_.sendCustomRequest(request, method, body));
        EXPECT_TRUE(RunUntil([&] { return reply->isFinished(); }));
        const bool isConnectionLost = reply->error() == QNetworkReply::RemoteHostClosedError;
        return {isConnectionLost ? 0 : reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(),
                reply->readAll(), reply->rawHeader("ETag")};
    }

    Reply CallPortal(const QByteArray& method, const QString& path, const QJsonObject& body = {}) {
        return Send(method, agency_->Address("portal/api/" + path),
                    body.isEmpty() ? QByteArray() : QJsonDocument(body).toJson(),
                    {{"Authorization", "Bearer " + signIn_.token},
                     {"Api-Key", signIn_.apiKey},
                     {"Accept-Language", language_},
                     {"Content-Type", "application/json"}});
    }

    /// Creates a batch with an empty contribution, and sets `batchID_` and `contributionID_`.
    void CreateBatchWithContribution(const QString& type = "lumbre_photo") {
        const QString name = QStringLiteral("Coast %1").arg(GetPortal()->Batches().size());
        batchID_ =
            CallPortal("POST", "batches", {{"submission_name", name}, {"submission_type", type}})["id"].toString();
        contributionID_ =
            CallPortal("POST", "contributions",
                       {{"submission_batch_id", batchID_},
                        {"upload_bucket", "ireland"},
                        {"file_name", "a b.jpg"},
                        {"mime_type", type.endsWith("video") ? "video/quicktime" : "image/jpeg"}})["contribution_id"]
                .toString();
    }

    /// Requests the address and headers with which this part of the contribution's file can be uploaded.
    Reply AuthorizeUploadOfFilePart(int part, const QByteArray& bytes) {
        return CallPortal("GET", QStringLiteral("contributions/%1/authorize?part_number=%2&sha256=%3&raster_file=false")
                                     .arg(contributionID_, QString::number(part), QString(Sha256Hex(bytes))));
    }

    /// Uploads a part of the contribution's file. Returns the entry that CompleteFile needs.
    QJsonObject SendPart(int part, const QByteArray& bytes) {
        const Reply target = AuthorizeUploadOfFilePart(part, bytes);
        const Reply answer = Send("PUT", target["upload_url"].toString(), bytes, target["headers"].toObject());
        EXPECT_EQ(answer.status, 200) << answer.body.toStdString();
        return {{"part_number", part}, {"etag", QString(answer.etag)}};
    }

    /// Tells the portal that all parts of the file have been uploaded.
    Reply CompleteFile(const QJsonArray& etags) {
        return CallPortal("PUT", "contributions/" + contributionID_ + "/complete",
                          {{"id", contributionID_}, {"etags", etags}, {"raster_file", false}});
    }

    QString GetContributionPath() const { return "batches/" + batchID_ + "/contributions/" + contributionID_; }

    /// Writes all fields that a submission needs, with these changes. A field that changes to null isn't sent.
    Reply WriteMetadata(const QJsonObject& changes = {}) {
        QJsonObject fields{{"id", contributionID_},
                           {"headline", "灯台 at dusk"},
                           {"country_of_shoot", "Norway"},
                           {"camera_shot_date", "3/5/2020"},
                           {"keywords", QJsonArray{QJsonObject{{"term_id", "7"}, {"term", "sea"}, {"valid", true}}}}};
        for (const QString& name : changes.keys())
            fields.insert(name, changes[name].isNull() ? QJsonValue::Undefined : changes[name]);
        return CallPortal("PUT", GetContributionPath(), {{"contribution", fields}});
    }

    Reply Submit() { return CallPortal("PUT", GetContributionPath() + "/submit"); }

    void UploadAndSubmit(const QByteArray& file = "picture") {
        CreateBatchWithContribution();
        ASSERT_EQ(CompleteFile({SendPart(1, file)}).status, 200);
        ASSERT_EQ(WriteMetadata().status, 200);
        ASSERT_EQ(Submit().status, 200);
    }

    QNetworkAccessManager network_;
    std::optional<SimulatedAgency> agency_;
    SimulatedSignInRelay::SignInResult signIn_;
    QString language_ = "en";
    QString batchID_, contributionID_;
};

} // namespace Velmora
