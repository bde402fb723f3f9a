#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/Thumbnails.h"
#include "StandInTest.h"
#include "base/Clock.h"

#include <QImage>
#include <QNetworkCookie>
#include <QNetworkCookieJar>

namespace Velmora {
namespace {

using StandInPortal = StandInTest;

TEST_F(StandInPortal, AFileIsCompleteOnlyWithAllItsUploadedParts) {
    const QByteArray firstPart(ObjectStorage::PartSize, 'a'), lastPart = "the end";
    CreateContribution();
    const QJsonObject last = SendPart(2, lastPart);
    EXPECT_EQ(CompleteFile({QJsonObject{{"part_number", 1}, {"etag", "guessed"}}, last}).status, 400)
        << "accepted a part that was never uploaded";
    const QJsonObject first = SendPart(1, firstPart);
    EXPECT_EQ(CompleteFile({last, first}).status, 400) << "accepted the parts in the wrong order";
    EXPECT_EQ(CompleteFile({first}).status, 400) << "accepted a list without the last part";
    EXPECT_EQ(CallPortal("GET", GetContributionPath())["file_uploaded"], false);

    EXPECT_EQ(CompleteFile({first, last}).status, 200);
    EXPECT_EQ(CompleteFile({first, last}).status, 200) << "the program can't repeat the request after a lost answer";
    EXPECT_TRUE(GetPortal()->File(contributionID_) == firstPart + lastPart);
    const QString address = CallPortal("GET", GetContributionPath())["storage_url"].toString();
    EXPECT_TRUE(Send("GET", address).body == firstPart + lastPart) << "the download differs from the upload";
    EXPECT_EQ(Send("GET", address + '0').status, 403) << "accepted an address with a wrong signature";
    EXPECT_EQ(AuthorizePart(1, lastPart).status, 409) << "accepted a part after the file was complete";

    CreateContribution();
    EXPECT_EQ(CompleteFile({SendPart(1, "short"), SendPart(2, lastPart)}).status, 400)
        << "accepted a first part that is shorter than PartSize";
}

TEST_F(StandInPortal, APartIsAcceptedOnlyAsItWasAuthorized) {
    CreateContribution();
    const Reply target = AuthorizePart(1, "right");
    const QString address = target["upload_url"].toString();
    const QJsonObject headers = target["headers"].toObject();
    EXPECT_EQ(Send("PUT", address, "wrong", headers).status, 400) << "accepted other content";
    EXPECT_EQ(Send("PUT", QString(address).replace("parts/1", "parts/2"), "right", headers).status, 403)
        << "accepted another part number";
    for (const QString& name : headers.keys()) {
        QJsonObject otherHeaders = headers;
        otherHeaders.remove(name);
        EXPECT_EQ(Send("PUT", address, "right", otherHeaders).status, 403) << "accepted without " << name.toStdString();
    }
    EXPECT_EQ(CallPortal("DELETE", GetContributionPath()).status, 200);
    EXPECT_EQ(Send("PUT", address, "right", headers).status, 404) << "accepted for a deleted contribution";
    EXPECT_EQ(AuthorizePart(1, "right").status, 404);
}

TEST_F(StandInPortal, AnInvalidFieldIsRejectedByName) {
    CreateContribution();
    const QJsonObject invalidFields = {
        {"headline", 5},
        {"camera_shot_date", "2020-03-05"},
        {"content_warnings", QJsonArray{"drug_use"}},
        {"keywords", QJsonArray{QJsonObject{{"term", "sea"}, {"valid", true}}}},
        {"city", "only for the other site"},
        {"colour", "unheard of"},
    };
    for (const QString& name : invalidFields.keys()) {
        const Reply reply = WriteMetadata({{name, invalidFields[name]}});
        EXPECT_EQ(reply.status, 422);
        EXPECT_EQ(reply["errors"].toObject().keys(), QStringList{name});
    }
    EXPECT_EQ(WriteMetadata({{"content_warnings", QJsonArray{"drugs"}}})["camera_shot_date"], "03/05/2020 00:00:00");
}

TEST_F(StandInPortal, AWriteKeepsMissingFieldsAndClearsEmptyOnes) {
    CreateContribution();
    const auto write = [&](const QString& name, const QJsonValue& value) {
        return CallPortal("PUT", GetContributionPath(),
                          {{"contribution", QJsonObject{{"id", contributionID_}, {name, value}}}});
    };
    WriteMetadata({{"content_warnings", QJsonArray{"drugs"}}, {"caption", "Dusk"}});
    const QJsonValue null = QJsonValue::Null;
    for (const auto& [name, empty] : {std::pair<const char*, QJsonValue>{"content_warnings", QJsonArray()},
                                      {"country_of_shoot", null},
                                      {"camera_shot_date", ""},
                                      {"caption", ""}}) {
        EXPECT_FALSE(write("headline", "Dawn")[name].isUndefined()) << name << " was lost by a write without it";
        const Reply cleared = write(name, empty);
        EXPECT_EQ(cleared.status, 200) << cleared.body.toStdString();
        EXPECT_TRUE(cleared[name].isUndefined()) << name << " was not cleared";
    }

    const auto update = [&](const QJsonObject& fields) { return CallPortal("PUT", "batches/" + batchID_, fields); };
    update({{"brief_id", "12"}, {"note", "Hi"}});
    const Reply cleared = update({{"brief_id", null}});
    EXPECT_TRUE(cleared["brief_id"].isUndefined());
    EXPECT_EQ(cleared["note"], "Hi");
    EXPECT_EQ(update({{"submission_name", ""}}).status, 422);
}

TEST_F(StandInPortal, ASuccessfulWriteListsTheFieldsThatWereNotAccepted) {
    GetPortal()->options.refusedText = "cheap";
    CreateContribution();
    WriteMetadata();
    const Reply reply = WriteMetadata({{"headline", "A cheap lamp"}, {"caption", "Dusk"}});
    EXPECT_EQ(reply.status, 200);
    EXPECT_EQ(reply["errors"].toObject().keys(), QStringList{"headline"});
    EXPECT_EQ(reply["headline"], "灯台 at dusk") << "the portal must keep the old title";
    EXPECT_EQ(reply["caption"], "Dusk") << "the portal must accept the other field";
    EXPECT_TRUE(CallPortal("GET", "batches/" + batchID_ + "/contributions").ToArray().at(0)["errors"].isObject());
    EXPECT_TRUE(WriteMetadata()["errors"].isUndefined()) << "the error stays after a valid write";
}

TEST_F(StandInPortal, ThePortalCanHaveItsOwnIDsForKeywords) {
    GetPortal()->options.renumberedKeywordText = "sea";
    CreateContribution();
    const QJsonArray sent{QJsonObject{{"term", "sea"}, {"term_id", "7"}, {"valid", true}},
                          QJsonObject{{"term", "seaside"}, {"valid", false}},
                          QJsonObject{{"term", "harbor"}, {"term_id", "9"}, {"valid", true}}};
    const QJsonArray kept = WriteMetadata({{"keywords", sent}})["keywords"].toArray();
    const QJsonValue found =
        CallPortal("GET", "keywords/lookup?submission_type=lumbre_photo&keywords=sea,seaside")["keywords"];
    EXPECT_NE(kept[0]["term_id"], "7") << "the portal kept the ID of the vocabulary";
    EXPECT_EQ(kept[0]["term_id"], found["sea"][0]["term_id"]) << "a lookup returns another ID than the write";
    EXPECT_EQ(kept[1]["term_id"], found["seaside"][0]["term_id"]) << "a lookup returns another ID than the write";
    EXPECT_EQ(kept[1]["valid"], true) << "the portal must recognize this keyword by its text";
    EXPECT_EQ(kept[2], sent[2]) << "a keyword without \"sea\" changed";
}

TEST_F(StandInPortal, AFileIsConfirmedLateAndMayTurnOutToBeUnreadable) {
    ManualClock clock;
    Start();
    const auto getState = [&] {
        const Reply contribution = CallPortal("GET", GetContributionPath());
        return contribution["status"].toString() + (contribution["file_uploaded"].toBool() ? ", uploaded" : "")
               + (contribution["extracted_metadata_present"].toBool() ? ", read" : "");
    };
    GetPortal()->options = {.confirmDelaySeconds = 5, .readDelaySeconds = 10, .unreadableFileCount = 1};
    for (const QString& finalState : {"invalid, uploaded, read", "open, uploaded, read"}) {
        CreateContribution();
        CompleteFile({SendPart(1, "picture")});
        EXPECT_EQ(getState(), "open");
        clock.Advance(5'000);
        EXPECT_EQ(getState(), "open, uploaded");
        clock.Advance(10'000);
        EXPECT_EQ(getState(), finalState);
    }
    // The stand-in uses the clock, so destroy it first.
    agency_.reset();
}

TEST_F(StandInPortal, ThePortalDescribesAVideoBeforeOrDuringTheFirstWrite) {
    GetPortal()->options = {
        .overwritesVideoTexts = true, .fillsEmptyVideoTexts = true, .dropsKeywordsOfFirstWrite = true};
    const auto getTexts = [](const Reply& reply) {
        return QStringLiteral("title \"%1\", keyword \"%2\"%3")
            .arg(reply["headline"].toString(), reply["keywords"][0]["term"].toString(),
                 reply["extracted_metadata_present"].toBool() ? ", read" : "");
    };
    const QString textsOfPortal = R"(title "a b.jpg", keyword "camera", read)";
    for (const bool readsDuringWrite : {false, true}) {
        GetPortal()->options.readsDuringWrites = readsDuringWrite;
        CreateContribution("lumbre_video");
        CompleteFile({SendPart(1, "film")});
        EXPECT_EQ(getTexts(CallPortal("GET", GetContributionPath())),
                  readsDuringWrite ? R"(title "", keyword "")" : textsOfPortal);
        const Reply firstWrite = WriteMetadata();
        EXPECT_EQ(getTexts(firstWrite),
                  readsDuringWrite ? textsOfPortal : R"(title "灯台 at dusk", keyword "camera", read)");
        EXPECT_TRUE(firstWrite["errors"].isUndefined());
        EXPECT_EQ(getTexts(WriteMetadata()), R"(title "灯台 at dusk", keyword "sea", read)");
    }
}

TEST_F(StandInPortal, ABusyPortalAcceptsAContributionAndItsPartsAfterSomeAttempts) {
    GetPortal()->options = {.partRequestsNotFound = 2, .busyCreationCount = 1, .maxBatchSizes = {{"lumbre_photo", 1}}};
    CreateContribution();
    EXPECT_EQ(contributionID_, "") << "the first attempt succeeded";
    const auto create = [&] {
        return CallPortal("POST", "contributions",
                          {{"submission_batch_id", batchID_},
                           {"upload_bucket", "ireland"},
                           {"file_name", "a.jpg"},
                           {"mime_type", "image/jpeg"}});
    };
    contributionID_ = create()["contribution_id"].toString();
    for (const int status : {404, 404, 200})
        EXPECT_EQ(AuthorizePart(1, "picture").status, status);
    // maxBatchSizes allows one contribution in each batch.
    EXPECT_EQ(create()["message"], "The batch is full.");
    const QString account = GetPortal()->Account(AgencySite::Lumbre).id;
    EXPECT_EQ(CallPortal("GET", "accounts/" + account + "/field_restrictions/lumbre_photo")["max_batch_size"], 1);
}

TEST_F(StandInPortal, TheUploadOfAReleaseCanHaveAnIDOfItsOwn) {
    GetPortal()->options.usesReleaseUploadIDs = true;
    CreateContribution();
    const Reply created = CallPortal("POST", "releases",
                                     {{"submission_batch_id", batchID_},
                                      {"release_type", "property"},
                                      {"file_name", "quay.jpg"},
                                      {"mime_type", "image/jpeg"}});
    const QString id = created["id"].toString(), uploadID = created["release_id"].toString();
    const auto uploadFile = [&](const QString& usedID) {
        const QString query = "?part_number=1&sha256=" + QString(Sha256Hex("quay"));
        const Reply target = CallPortal("GET", "releases/" + usedID + "/authorize" + query);
        if (target.status != 200)
            return target.status;
        const Reply stored = Send("PUT", target["upload_url"].toString(), "quay", target["headers"].toObject());
        const QJsonArray etags{QJsonObject{{"part_number", 1}, {"etag", QString(stored.etag)}}};
        return CallPortal("PUT", "releases/" + usedID + "/complete", {{"id", usedID}, {"etags", etags}}).status;
    };
    EXPECT_EQ(uploadFile(id), 404) << "the file was uploaded with the ID of the release";
    EXPECT_EQ(uploadFile(uploadID), 200);
    // All other requests accept both IDs.
    for (const QString& usedID : {id, uploadID}) {
        EXPECT_EQ(CallPortal("POST", "contributions/" + contributionID_ + "/releases/" + usedID).status, 200);
        EXPECT_EQ(GetPortal()->Contribution(contributionID_).releaseIDs, QStringList(id));
        EXPECT_EQ(CallPortal("DELETE", "contributions/" + contributionID_ + "/releases/" + usedID).status, 200);
    }
    EXPECT_EQ(CallPortal("DELETE", "batches/" + batchID_ + "/releases/" + uploadID).status, 200);
}

TEST_F(StandInPortal, AnOpenReviewIsListedAndContinuesAfterAResubmission) {
    GetPortal()->options = {.assignsMasterIDOnPublication = true,
                            .stateNames = {{"awaiting_review", "queued"}},
                            .listsOpenReviews = true,
                            .reopensReviews = true};
    UploadAndSubmit();
    const auto reviews = [&] { return CallPortal("GET", "batches/" + batchID_ + "/reviews").ToArray(); };
    EXPECT_EQ(CallPortal("GET", GetContributionPath())["status"], "queued") << "stateNames has no effect";
    const QJsonValue open = reviews()[0];
    EXPECT_EQ(open["status"], "awaiting_review");
    GetPortal()->Review(contributionID_, Verdict::Revise);
    const QJsonValue finished = reviews().at(0);
    EXPECT_EQ(finished["id"], open["id"]) << "the result is in another review";
    EXPECT_EQ(finished["review_revision_reasons"].toArray().size(), 1);
    EXPECT_EQ(Submit().status, 200);
    EXPECT_TRUE(reviews().at(0)["review_revision_reasons"].toArray().isEmpty())
        << "the old reasons stay after the resubmission";
    EXPECT_TRUE(CallPortal("GET", GetContributionPath())["master_id"].isNull()) << "has a master ID before publication";
    GetPortal()->Review(contributionID_, Verdict::Accept);
    EXPECT_EQ(reviews().size(), 1) << "the resubmission has led to a second review";
    EXPECT_EQ(reviews().at(0)["id"], open["id"]);
    EXPECT_TRUE(CallPortal("GET", GetContributionPath())["master_id"].isString());
}

TEST_F(StandInPortal, ThePortalSendsTimesInItsTimeZone) {
    ManualClock clock;
    Start({}, AgencySite::Quarrin);
    GetPortal()->options.utcOffsetMinutes = 120;
    batchID_ =
        CallPortal("POST", "batches", {{"submission_name", "Film"}, {"submission_type", "video"}})["id"].toString();
    clock.Advance(1000);
    contributionID_ = CallPortal("POST", "contributions",
                                 {{"submission_batch_id", batchID_},
                                  {"upload_bucket", "ireland"},
                                  {"file_name", "a.mov"},
                                  {"mime_type", "video/quicktime"}})["contribution_id"]
                          .toString();
    const Reply contribution =
        CallPortal("PUT", GetContributionPath(),
                   {{"contribution", QJsonObject{{"id", contributionID_}, {"recorded_date", "2020-6-3"}}}});
    EXPECT_EQ(contribution["recorded_date"], "2020-06-03T00:00:00.000+02:00") << "a day must begin at midnight there";
    const QString created = contribution["created_at"].toString();
    EXPECT_TRUE(created.endsWith("+02:00")) << created.toStdString();
    EXPECT_EQ(QDateTime::fromString(created, Qt::ISODateWithMs), AgencyNow());
    // The stand-in uses the clock, so destroy it first.
    agency_.reset();
}

TEST_F(StandInPortal, AContributionCanBeSubmittedOnlyOnceAndOnlyIfComplete) {
    GetPortal()->options.pollsUntilExtracted = 1;
    CreateContribution();
    WriteMetadata();
    EXPECT_EQ(Submit().status, 422) << "submitted without a file";
    CompleteFile({SendPart(1, "picture")});
    EXPECT_EQ(Submit().status, 422) << "submitted before the portal has read the file";
    EXPECT_EQ(CallPortal("GET", GetContributionPath())["extracted_metadata_present"], false);
    EXPECT_EQ(WriteMetadata({{"country_of_shoot", ""}})["submittable"], false);
    EXPECT_EQ(Submit()["errors"].toObject().keys(), QStringList{"country_of_shoot"});
    EXPECT_EQ(WriteMetadata()["submittable"], true);

    EXPECT_EQ(Submit().status, 200);
    for (const Reply& reply : {Submit(), WriteMetadata(), CallPortal("DELETE", GetContributionPath())})
        EXPECT_TRUE(reply.status == 422 && reply["message"].toString().contains("already_submitted"))
            << "a submitted contribution was submitted, changed or deleted";
    EXPECT_EQ(GetPortal()->Contribution(contributionID_).timesSubmitted, 1);
}

TEST_F(StandInPortal, AReturnedPhotoCanBeReplacedAndResubmitted) {
    UploadAndSubmit();
    GetPortal()->Review(contributionID_, Verdict::Revise);
    EXPECT_EQ(CallPortal("GET", "batches/" + batchID_)["revisable_contributions_count"], 1);
    const QJsonValue review = CallPortal("GET", "batches/" + batchID_ + "/reviews").ToArray().at(0);
    EXPECT_EQ(review["status"], "to_revise");
    EXPECT_EQ(review["review_revision_reasons"][0]["contribution_review_id"], review["id"].toString().toInt());

    EXPECT_EQ(CallPortal("PUT", "contributions/" + contributionID_ + "/replace?upload_bucket=oregon").status, 200);
    EXPECT_EQ(Submit().status, 422) << "submitted without the new file";
    CompleteFile({SendPart(1, Thumbnails::GetPlaceholder(1, 1200))});
    EXPECT_EQ(Submit().status, 200);
    GetPortal()->ReviewAll();
    const Reply published = CallPortal("GET", GetContributionPath());
    EXPECT_EQ(published["status"], "published");
    EXPECT_EQ(published["image_width"], 1200);
    EXPECT_EQ(QImage::fromData(Send("GET", published["thumbnail_url"].toString()).body).size(), QSize(800, 533));
}

TEST_F(StandInPortal, AnAccountSeesOnlyItsOwnWorkAndOnlyWithAValidToken) {
    ManualClock clock;
    Start();
    CreateContribution();
    signIn_ = agency_->GetService<SignInRelay>()->SignInDirectly(AgencySite::Quarrin);
    EXPECT_EQ(CallPortal("GET", GetContributionPath()).status, 404);
    EXPECT_EQ(AuthorizePart(1, "x").status, 404);
    EXPECT_EQ(CallPortal("GET", "batches?page_size=20&page=1")["items"], QJsonArray());
    EXPECT_EQ(CallPortal("POST", "batches", {{"submission_name", "A"}, {"submission_type", "lumbre_photo"}}).status,
              403);

    const QString key = std::exchange(signIn_.apiKey, SignInRelay::GetApiKeyForSite(AgencySite::Lumbre));
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 401) << "accepted the API key of the other site";
    signIn_.apiKey = key;
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 200);
    const int tokenLifetimeSeconds = agency_->GetService<SignInRelay>()->tokenLifetimeSeconds;
    clock.Advance(1000 * (tokenLifetimeSeconds + 1));
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 401) << "accepted an expired token";
    // The stand-in uses the clock, so destroy it first.
    agency_.reset();
}

TEST_F(StandInPortal, SubmissionsSurviveARestartAndAreReviewedAutomatically) {
    ManualClock clock;
    Start(GetTempPath("agency"));
    UploadAndSubmit("first");
    GetPortal()->Review(contributionID_, Verdict::Reject);
    const QString rejected = contributionID_, reviews = "batches/" + batchID_ + "/reviews";
    const QByteArray reviewsBefore = CallPortal("GET", reviews).body;
    UploadAndSubmit("second");

    Start(GetTempPath("agency"));
    GetPortal()->options.autoReviewDelaySeconds = 20;
    EXPECT_EQ(CallPortal("GET", reviews).body, reviewsBefore);
    EXPECT_EQ(GetPortal()->File(rejected), "first");
    EXPECT_EQ(CallPortal("GET", GetContributionPath())["headline"], "灯台 at dusk");
    EXPECT_EQ(CallPortal("GET", GetContributionPath())["status"], "awaiting_review");
    clock.Advance(20'000);
    EXPECT_EQ(CallPortal("GET", GetContributionPath())["status"], "published");
    CreateContribution();
    EXPECT_EQ(GetPortal()->Batches().size(), 3u) << "the new batch has got the ID of an old one";
    // The stand-in uses the clock, so destroy it first.
    agency_.reset();
}

TEST_F(StandInPortal, BatchesAreListedInPagesWithTheLatestFirst) {
    constexpr int BatchCount = 200, MaxBatchSize = 100, PageCount = 10;
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, BatchCount, MaxBatchSize);
    QStringList ids, times;
    // The page after the last one must be empty.
    for (int page = 1; page <= PageCount + 1; ++page)
        for (const QJsonValue batch :
             CallPortal("GET", "batches?page_size=20&page=" + QString::number(page))["items"].toArray()) {
            ids << batch["id"].toString();
            times << batch["updated_at"].toString();
        }
    EXPECT_EQ(ids.size(), BatchCount);
    EXPECT_EQ(QSet(ids.begin(), ids.end()).size(), BatchCount) << "a batch is on two pages";
    EXPECT_TRUE(std::ranges::is_sorted(times, std::greater())) << "the latest change must come first";
    // The reviewers of the sample batches accept eight of ten contributions.
    QMap<QString, int> states;
    for (const QJsonValue contribution : CallPortal("GET", "batches/" + ids[0] + "/contributions").ToArray())
        ++states[contribution["status"].toString()];
    EXPECT_EQ(states, (QMap<QString, int>{{"published", 80}, {"rejected", 10}, {"revisable", 10}}));
    const Reply oneMore = CallPortal("POST", "contributions",
                                     {{"submission_batch_id", ids[0]},
                                      {"upload_bucket", "ireland"},
                                      {"file_name", "a.jpg"},
                                      {"mime_type", "image/jpeg"}});
    EXPECT_EQ(oneMore["message"], "The batch is full.");
}

TEST_F(StandInPortal, TheWebSiteAcceptsOnlyItsOwnSignInForm) {
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, 1, 3, Verdict::Accept);
    const auto site = [&](const QString& path) { return agency_->Address("portal/ui/" + path); };
    const auto signIn = [&](const QString& token, const QString& session) {
        const QString form =
            "authenticity_token=" + token + "&session=" + session + "&return_to=%2F&username=&password=";
        Send("POST", site("sessions"), form.toLatin1(), {{"Content-Type", "application/x-www-form-urlencoded"}});
    };
    network_.setRedirectPolicy(QNetworkRequest::ManualRedirectPolicy);
    network_.cookieJar()->setCookiesFromUrl({QNetworkCookie("locale", "en")}, QUrl(site("")));
    signIn("invented", "invented");
    EXPECT_EQ(Send("GET", site("user")).status, 302) << "signed in with values that aren't from the form";

    const QString page = Send("GET", site("sign_in")).body;
    const auto getHiddenValue = [&](const QString& name) {
        return page.section("name=\"" + name + "\" value=\"", 1).section('"', 0, 0);
    };
    signIn(getHiddenValue("authenticity_token"), getHiddenValue("session"));
    const Reply activity = Send("GET", site("activity?offset=2&count=100"));
    EXPECT_EQ(activity["total"], 3);
    EXPECT_EQ(activity["assets"].toArray().size(), 1) << "the offset of 2 must skip two of three assets";
}

} // namespace
} // namespace Velmora
