#include "StandIn/portal/SimulatedObjectStorage.h"
#include "StandIn/portal/Thumbnails.h"
#include "StandInTest.h"
#include "base/Clock.h"

#include <QImage>
#include <QNetworkCookie>
#include <QNetworkCookieJar>

namespace Velmora {
namespace {

/// Tests the stand-in's portal. A photo, illustration or video on the portal is called a contribution. It has the file,
/// which is uploaded in parts, and metadata such as its title.
class SimulatedPortalTest : public StandInTest {
protected:
    QJsonArray GetReviews() { return CallPortal("GET", "batches/" + batchID_ + "/reviews").ToArray(); }

    Reply GetContribution() { return CallPortal("GET", GetContributionPath()); }

    /// Tries to create another contribution in the same batch.
    Reply AddContributionToBatch() {
        return CallPortal("POST", "contributions",
                          {{"submission_batch_id", batchID_},
                           {"upload_bucket", "ireland"},
                           {"file_name", "a.jpg"},
                           {"mime_type", "image/jpeg"}});
    }

    /// Writes only this field of the contribution.
    Reply WriteField(const QString& name, const QJsonValue& value) {
        return CallPortal("PUT", GetContributionPath(),
                          {{"contribution", QJsonObject{{"id", contributionID_}, {name, value}}}});
    }

    /// Creates a property release in the batch, without its file.
    Reply CreateRelease() {
        return CallPortal("POST", "releases",
                          {{"submission_batch_id", batchID_},
                           {"release_type", "property"},
                           {"file_name", "quay.jpg"},
                           {"mime_type", "image/jpeg"}});
    }

    /// Uploads a file for a release, with this ID in all requests. Returns the status of the last request.
    int UploadReleaseFile(const QString& id) {
        const QString query = "?part_number=1&sha256=" + QString(Sha256Hex("quay"));
        const Reply target = CallPortal("GET", "releases/" + id + "/authorize" + query);
        if (target.status != 200)
            return target.status;
        const Reply stored = Send("PUT", target["upload_url"].toString(), "quay", target["headers"].toObject());
        const QJsonArray etags{QJsonObject{{"part_number", 1}, {"etag", QString(stored.etag)}}};
        return CallPortal("PUT", "releases/" + id + "/complete", {{"id", id}, {"etags", etags}}).status;
    }
};

/// Tests the web site of the stand-in's portal. The program uses it like a browser.
class SimulatedPortalWebSiteTest : public StandInTest {
protected:
    SimulatedPortalWebSiteTest() {
        network_.setRedirectPolicy(QNetworkRequest::ManualRedirectPolicy);
        network_.cookieJar()->setCookiesFromUrl({QNetworkCookie("locale", "en")}, QUrl(GetPageAddress("")));
    }

    QString GetPageAddress(const QString& path) { return agency_->Address("portal/ui/" + path); }

    /// Sends a sign-in form with these values, which the browser finds in hidden fields of the sign-in page.
    void SendSignInForm(const QString& token, const QString& session) {
        const QString form =
            "authenticity_token=" + token + "&session=" + session + "&return_to=%2F&username=&password=";
        Send("POST", GetPageAddress("sessions"), form.toLatin1(),
             {{"Content-Type", "application/x-www-form-urlencoded"}});
    }

    /// Opens the sign-in page, and sends its form.
    void SignIn() {
        const QString page = Send("GET", GetPageAddress("sign_in")).body;
        const auto getHiddenValue = [&](const QString& name) {
            return page.section("name=\"" + name + "\" value=\"", 1).section('"', 0, 0);
        };
        SendSignInForm(getHiddenValue("authenticity_token"), getHiddenValue("session"));
    }

    bool IsSignedIn() {
        constexpr int RedirectToSignIn = 302;
        return Send("GET", GetPageAddress("user")).status != RedirectToSignIn;
    }
};

TEST_F(SimulatedPortalTest, AFileIsCompleteOnlyWithAllItsUploadedPartsInOrder) {
    const QByteArray firstPart(SimulatedObjectStorage::PartSize, 'a'), lastPart = "the end";
    CreateBatchWithContribution();
    const QJsonObject last = SendPart(2, lastPart);
    EXPECT_EQ(CompleteFile({QJsonObject{{"part_number", 1}, {"etag", "guessed"}}, last}).status, 400)
        << "accepted a part that was never uploaded";
    const QJsonObject first = SendPart(1, firstPart);
    EXPECT_EQ(CompleteFile({last, first}).status, 400) << "accepted the parts in the wrong order";
    EXPECT_EQ(CompleteFile({first}).status, 400) << "accepted a list without the last part";
    EXPECT_EQ(GetContribution()["file_uploaded"], false);

    EXPECT_EQ(CompleteFile({first, last}).status, 200);
    EXPECT_EQ(CompleteFile({first, last}).status, 200) << "the program can't repeat the request after a lost answer";
    EXPECT_TRUE(GetPortal()->GetUploadedFile(contributionID_) == firstPart + lastPart);
    EXPECT_EQ(AuthorizeUploadOfFilePart(1, lastPart).status, 409) << "accepted a part after the file was complete";
}

TEST_F(SimulatedPortalTest, OnlyTheLastPartOfAFileMayBeShort) {
    CreateBatchWithContribution();
    EXPECT_EQ(CompleteFile({SendPart(1, "short"), SendPart(2, "the end")}).status, 400);
}

TEST_F(SimulatedPortalTest, AnUploadedFileCanBeDownloadedOnlyFromItsSignedAddress) {
    CreateBatchWithContribution();
    CompleteFile({SendPart(1, "picture")});
    const QString address = GetContribution()["storage_url"].toString();
    EXPECT_EQ(Send("GET", address).body, "picture");
    const QString withWrongSignature = address + '0';
    EXPECT_EQ(Send("GET", withWrongSignature).status, 403);
}

TEST_F(SimulatedPortalTest, APartIsAcceptedOnlyAsItWasAuthorized) {
    // Before each part, the program announces its number and its hash. The portal returns the address and the headers
    // for the upload.
    CreateBatchWithContribution();
    const Reply target = AuthorizeUploadOfFilePart(1, "right");
    const QString address = target["upload_url"].toString();
    const QJsonObject headers = target["headers"].toObject();
    EXPECT_EQ(Send("PUT", address, "wrong", headers).status, 400) << "accepted other content";
    EXPECT_EQ(Send("PUT", QString(address).replace("parts/1", "parts/2"), "right", headers).status, 403)
        << "accepted another part number";
    for (const QString& name : headers.keys()) {
        QJsonObject withoutHeader = headers;
        withoutHeader.remove(name);
        EXPECT_EQ(Send("PUT", address, "right", withoutHeader).status, 403)
            << "accepted without the header " << name.toStdString();
    }
}

TEST_F(SimulatedPortalTest, ADeletedContributionAcceptsNoParts) {
    CreateBatchWithContribution();
    const Reply target = AuthorizeUploadOfFilePart(1, "picture");
    EXPECT_EQ(CallPortal("DELETE", GetContributionPath()).status, 200);
    EXPECT_EQ(Send("PUT", target["upload_url"].toString(), "picture", target["headers"].toObject()).status, 404);
    EXPECT_EQ(AuthorizeUploadOfFilePart(1, "picture").status, 404);
}

TEST_F(SimulatedPortalTest, AnInvalidFieldIsRejectedByName) {
    CreateBatchWithContribution();

    const struct {
        const char* label;
        QString field;
        QJsonValue value;
    } cases[] = {
        {.label = "not a text", .field = "headline", .value = 5},
        {.label = "another form of date", .field = "camera_shot_date", .value = "2020-03-05"},
        {.label = "an unknown warning", .field = "content_warnings", .value = QJsonArray{"drug_use"}},
        {.label = "a keyword without an ID",
         .field = "keywords",
         .value = QJsonArray{QJsonObject{{"term", "sea"}, {"valid", true}}}},
        {.label = "a field that only the other site has", .field = "city", .value = "Oslo"},
        {.label = "an unknown field", .field = "colour", .value = "red"},
    };

    for (const auto& [label, field, value] : cases) {
        const Reply reply = WriteMetadata({{field, value}});
        EXPECT_EQ(reply.status, 422) << label;
        EXPECT_EQ(reply["errors"].toObject().keys(), QStringList{field}) << label;
    }

    // WriteMetadata sends valid values in all other fields, such as the date.
    const Reply accepted = WriteMetadata({{"content_warnings", QJsonArray{"drugs"}}});
    EXPECT_EQ(accepted.status, 200) << "the portal refuses valid fields, too";
    EXPECT_EQ(accepted["camera_shot_date"], "03/05/2020 00:00:00");
}

TEST_F(SimulatedPortalTest, AWriteKeepsTheFieldsThatItDoesNotContainAndClearsEmptyOnes) {
    CreateBatchWithContribution();
    WriteMetadata({{"content_warnings", QJsonArray{"drugs"}}, {"caption", "Dusk"}});

    const struct {
        QString field;
        QJsonValue emptyValue;
    } cases[] = {
        {.field = "content_warnings", .emptyValue = QJsonArray()},
        {.field = "country_of_shoot", .emptyValue = QJsonValue::Null},
        {.field = "camera_shot_date", .emptyValue = ""},
        {.field = "caption", .emptyValue = ""},
    };

    for (const auto& [field, emptyValue] : cases) {
        SCOPED_TRACE(field.toStdString());
        EXPECT_FALSE(WriteField("headline", "Dawn")[qPrintable(field)].isUndefined())
            << "the field was lost when another one was written";
        const Reply cleared = WriteField(field, emptyValue);
        EXPECT_EQ(cleared.status, 200) << cleared.body.toStdString();
        EXPECT_TRUE(cleared[qPrintable(field)].isUndefined()) << "the field was not cleared";
    }
}

TEST_F(SimulatedPortalTest, AWriteOfABatchCanClearItsBriefButNotItsName) {
    CreateBatchWithContribution();
    const auto update = [&](const QJsonObject& fields) { return CallPortal("PUT", "batches/" + batchID_, fields); };
    update({{"brief_id", "12"}, {"note", "Hi"}});
    const Reply cleared = update({{"brief_id", QJsonValue::Null}});
    EXPECT_TRUE(cleared["brief_id"].isUndefined());
    EXPECT_EQ(cleared["note"], "Hi") << "the write has changed a field that it doesn't contain";
    EXPECT_EQ(update({{"submission_name", ""}}).status, 422);
}

TEST_F(SimulatedPortalTest, ASuccessfulWriteListsTheFieldsThatWereNotAccepted) {
    GetPortal()->options.refusedText = "cheap";
    CreateBatchWithContribution();
    WriteMetadata();
    const Reply reply = WriteMetadata({{"headline", "A cheap lamp"}, {"caption", "Dusk"}});
    EXPECT_EQ(reply.status, 200);
    EXPECT_EQ(reply["errors"].toObject().keys(), QStringList{"headline"});
    EXPECT_EQ(reply["headline"], "灯台 at dusk") << "the portal must keep the old title";
    EXPECT_EQ(reply["caption"], "Dusk") << "the portal must accept the other field";
    const QJsonValue inList = CallPortal("GET", "batches/" + batchID_ + "/contributions").ToArray().at(0);
    EXPECT_TRUE(inList["errors"].isObject()) << "the list of contributions lacks the error";
    EXPECT_TRUE(WriteMetadata()["errors"].isUndefined()) << "the error stays after a valid write";
}

TEST_F(SimulatedPortalTest, KeywordsCanGetOtherIDsThanInTheVocabulary) {
    // The real portal stores some keywords with other IDs than the agency's vocabulary. With this option, the simulated
    // portal does that for all keywords that contain "sea". It must find them even if the program sends no ID, and a
    // later lookup must return the same new IDs.
    GetPortal()->options.renumberedKeywordText = "sea";
    CreateBatchWithContribution();
    const QJsonObject sea{{"term", "sea"}, {"term_id", "7"}, {"valid", true}},
        seasideWithoutID{{"term", "seaside"}, {"valid", false}},
        harbor{{"term", "harbor"}, {"term_id", "9"}, {"valid", true}};
    const QJsonArray stored =
        WriteMetadata({{"keywords", QJsonArray{sea, seasideWithoutID, harbor}}})["keywords"].toArray();
    const QJsonValue storedSea = stored[0], storedSeaside = stored[1], storedHarbor = stored[2];
    EXPECT_NE(storedSea["term_id"], "7") << "the portal kept the ID of the vocabulary";
    EXPECT_EQ(storedSeaside["valid"], true) << "the portal must recognize this keyword by its text";
    EXPECT_EQ(storedHarbor, harbor) << "a keyword without \"sea\" changed";

    const QJsonValue found =
        CallPortal("GET", "keywords/lookup?submission_type=lumbre_photo&keywords=sea,seaside")["keywords"];
    EXPECT_EQ(storedSea["term_id"], found["sea"][0]["term_id"]) << "a lookup returns another ID than the write";
    EXPECT_EQ(storedSeaside["term_id"], found["seaside"][0]["term_id"]) << "a lookup returns another ID than the write";
}

TEST_F(SimulatedPortalTest, AFileIsConfirmedLateAndMayTurnOutToBeUnreadable) {
    ManualClock clock;
    Start();
    const auto getState = [&] {
        const Reply contribution = GetContribution();
        return contribution["status"].toString() + (contribution["file_uploaded"].toBool() ? ", uploaded" : "")
               + (contribution["extracted_metadata_present"].toBool() ? ", read" : "");
    };
    // The first file is unreadable, the second one isn't.
    GetPortal()->options = {.confirmDelaySeconds = 5, .readDelaySeconds = 10, .unreadableFileCount = 1};
    for (const QString& finalState : {"invalid, uploaded, read", "open, uploaded, read"}) {
        CreateBatchWithContribution();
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

TEST_F(SimulatedPortalTest, TheTextsOfANewVideoMustBeWrittenTwice) {
    // The real portal can lose texts of a new video in two ways, and these options make the simulated portal do the
    // same. When it reads the video, it replaces the title and the keywords by its own. And it ignores the keywords of
    // the first write. So only after the second write does it have all texts of the program.
    GetPortal()->options = {
        .overwritesVideoTexts = true, .fillsEmptyVideoTexts = true, .dropsKeywordsOfFirstWrite = true};
    const QString portalsTitle = "a b.jpg", portalsKeyword = "camera";
    // WriteMetadata writes these texts, as the program does.
    const QString programsTitle = "灯台 at dusk", programsKeyword = "sea";

    struct Texts {
        QString title, keyword;
    };

    const struct {
        const char* label;
        bool readsDuringWrites;
        Texts beforeFirstWrite, afterFirstWrite;
    } cases[] = {
        {.label = "the portal reads the video before the first write",
         .readsDuringWrites = false,
         .beforeFirstWrite = {portalsTitle, portalsKeyword},
         .afterFirstWrite = {programsTitle, portalsKeyword}},
        {.label = "the portal reads the video during the first write",
         .readsDuringWrites = true,
         .beforeFirstWrite = {"", ""},
         .afterFirstWrite = {portalsTitle, portalsKeyword}},
    };

    const auto expectTexts = [](const Reply& contribution, const Texts& expected, const char* time) {
        EXPECT_EQ(contribution["headline"].toString(), expected.title) << time;
        EXPECT_EQ(contribution["keywords"][0]["term"].toString(), expected.keyword) << time;
    };
    const auto hasReadVideo = [](const Reply& reply) { return reply["extracted_metadata_present"].toBool(); };

    for (const auto& [label, readsDuringWrites, beforeFirstWrite, afterFirstWrite] : cases) {
        SCOPED_TRACE(label);
        GetPortal()->options.readsDuringWrites = readsDuringWrites;
        CreateBatchWithContribution("lumbre_video");
        CompleteFile({SendPart(1, "film")});
        const Reply newVideo = GetContribution();
        EXPECT_EQ(hasReadVideo(newVideo), !readsDuringWrites);
        expectTexts(newVideo, beforeFirstWrite, "before the first write");

        const Reply firstWrite = WriteMetadata();
        EXPECT_TRUE(hasReadVideo(firstWrite));
        expectTexts(firstWrite, afterFirstWrite, "after the first write");
        EXPECT_TRUE(firstWrite["errors"].isUndefined()) << "the portal reports the texts that it has ignored";

        const Reply secondWrite = WriteMetadata();
        EXPECT_TRUE(hasReadVideo(secondWrite));
        expectTexts(secondWrite, {programsTitle, programsKeyword}, "after the second write");
    }
}

TEST_F(SimulatedPortalTest, ABusyPortalAcceptsAContributionAndItsPartsAfterSomeAttempts) {
    // The real portal is sometimes too busy to create a contribution. And it may not find a new contribution at first,
    // so it refuses to receive the parts of its file. These options simulate both.
    GetPortal()->options = {.partRequestsNotFound = 2, .busyCreationCount = 1};
    CreateBatchWithContribution();
    EXPECT_EQ(contributionID_, "") << "the portal has created the contribution at the first attempt";
    contributionID_ = AddContributionToBatch()["contribution_id"].toString();
    constexpr int NotFound = 404, Success = 200;
    for (const int status : {NotFound, NotFound, Success})
        EXPECT_EQ(AuthorizeUploadOfFilePart(1, "picture").status, status);
}

TEST_F(SimulatedPortalTest, TheNumberOfContributionsInABatchCanBeLimited) {
    GetPortal()->options.maxBatchSizes = {{"lumbre_photo", 1}};
    CreateBatchWithContribution();
    EXPECT_EQ(AddContributionToBatch()["message"], "The batch is full.");
    // The program asks for the limit together with the rules for fields.
    const QString account = GetPortal()->Account(AgencySite::Lumbre).id;
    EXPECT_EQ(CallPortal("GET", "accounts/" + account + "/field_restrictions/lumbre_photo")["max_batch_size"], 1);
}

TEST_F(SimulatedPortalTest, TheUploadOfAReleaseCanHaveAnIDOfItsOwn) {
    // The real portal may return two IDs for a new release. In spite of its name, `release_id` is only for the upload
    // of the file, and `id` is the release's own one. A program that confuses them can't upload the file. With this
    // option, tests of the program notice that.
    GetPortal()->options.usesReleaseUploadIDs = true;
    CreateBatchWithContribution();
    const Reply created = CreateRelease();
    const QString id = created["id"].toString(), uploadID = created["release_id"].toString();
    constexpr int NotFound = 404, Success = 200;
    EXPECT_EQ(UploadReleaseFile(id), NotFound) << "the file was uploaded with the ID of the release";
    EXPECT_EQ(UploadReleaseFile(uploadID), Success);

    // All other requests accept both IDs: those that link the release to a contribution, unlink it and delete it.
    for (const QString& usedID : {id, uploadID}) {
        const QString link = "contributions/" + contributionID_ + "/releases/" + usedID;
        EXPECT_EQ(CallPortal("POST", link).status, 200);
        EXPECT_EQ(GetPortal()->Contribution(contributionID_).releaseIDs, QStringList(id));
        EXPECT_EQ(CallPortal("DELETE", link).status, 200);
    }
    EXPECT_EQ(CallPortal("DELETE", "batches/" + batchID_ + "/releases/" + uploadID).status, 200);
}

TEST_F(SimulatedPortalTest, AnOpenReviewIsListedAndContinuesAfterAResubmission) {
    // With these options, a submission appears at once as an open review, and a resubmission continues that review.
    GetPortal()->options = {.listsOpenReviews = true, .reopensReviews = true};
    UploadAndSubmit();
    const QJsonValue open = GetReviews()[0];
    EXPECT_EQ(open["status"], "awaiting_review");

    GetPortal()->Review(contributionID_, Verdict::Revise);
    const QJsonValue finished = GetReviews().at(0);
    EXPECT_EQ(finished["id"], open["id"]) << "the result is in another review";
    EXPECT_EQ(finished["review_revision_reasons"].toArray().size(), 1);

    EXPECT_EQ(Submit().status, 200);
    EXPECT_TRUE(GetReviews().at(0)["review_revision_reasons"].toArray().isEmpty())
        << "the old reasons stay after the resubmission";
    GetPortal()->Review(contributionID_, Verdict::Accept);
    EXPECT_EQ(GetReviews().size(), 1) << "the resubmission has led to a second review";
    EXPECT_EQ(GetReviews().at(0)["id"], open["id"]);
}

TEST_F(SimulatedPortalTest, AContributionCanGetItsMasterIDOnlyWhenItIsPublished) {
    // Usually, it gets this ID as soon as the portal has read its file. The option simulates a portal that waits
    // longer.
    GetPortal()->options.assignsMasterIDOnPublication = true;
    UploadAndSubmit();
    EXPECT_TRUE(GetContribution()["master_id"].isNull());
    GetPortal()->Review(contributionID_, Verdict::Accept);
    EXPECT_TRUE(GetContribution()["master_id"].isString());
}

TEST_F(SimulatedPortalTest, ThePortalCanHaveOtherNamesForStates) {
    // The real portal may call the state of a submitted photo "queued" or "awaiting_review". The simulated portal uses
    // the second name. With this option, tests of the program can check that it accepts the first one, too.
    GetPortal()->options.stateNames = {{"awaiting_review", "queued"}};
    UploadAndSubmit();
    EXPECT_EQ(GetContribution()["status"], "queued");
}

TEST_F(SimulatedPortalTest, ThePortalSendsTimesInItsTimeZone) {
    ManualClock clock;
    Start({}, AgencySite::Quarrin);
    GetPortal()->options.utcOffsetMinutes = 120;
    batchID_ =
        CallPortal("POST", "batches", {{"submission_name", "Film"}, {"submission_type", "video"}})["id"].toString();
    // Create the contribution a second later than its batch, to distinguish their times.
    clock.Advance(1000);
    contributionID_ = CallPortal("POST", "contributions",
                                 {{"submission_batch_id", batchID_},
                                  {"upload_bucket", "ireland"},
                                  {"file_name", "a.mov"},
                                  {"mime_type", "video/quicktime"}})["contribution_id"]
                          .toString();
    const Reply contribution = WriteField("recorded_date", "2020-6-3");
    EXPECT_EQ(contribution["recorded_date"], "2020-06-03T00:00:00.000+02:00") << "a day must begin at midnight there";
    const QString created = contribution["created_at"].toString();
    EXPECT_TRUE(created.endsWith("+02:00")) << created.toStdString();
    EXPECT_EQ(QDateTime::fromString(created, Qt::ISODateWithMs), GetCurrentUtcTime())
        << "not the same time in another zone";
    // The stand-in uses the clock, so destroy it first.
    agency_.reset();
}

TEST_F(SimulatedPortalTest, AContributionCanBeSubmittedOnlyIfItIsComplete) {
    // A contribution is the portal's record of a photo. The portal needs some time to read its file. With this option,
    // it has read the file after the first call of GetContribution.
    GetPortal()->options.pollsUntilExtracted = 1;
    CreateBatchWithContribution();
    WriteMetadata();
    EXPECT_EQ(Submit().status, 422) << "submitted without a file";
    CompleteFile({SendPart(1, "picture")});
    EXPECT_EQ(Submit().status, 422) << "submitted before the portal has read the file";
    EXPECT_EQ(GetContribution()["extracted_metadata_present"], false);
    EXPECT_EQ(WriteMetadata({{"country_of_shoot", ""}})["submittable"], false);
    EXPECT_EQ(Submit()["errors"].toObject().keys(), QStringList{"country_of_shoot"}) << "submitted without a country";
    EXPECT_EQ(WriteMetadata()["submittable"], true);
    EXPECT_EQ(Submit().status, 200);
}

TEST_F(SimulatedPortalTest, ASubmittedContributionCannotBeSubmittedAgainChangedOrDeleted) {
    UploadAndSubmit();
    for (const Reply& reply : {Submit(), WriteMetadata(), CallPortal("DELETE", GetContributionPath())}) {
        EXPECT_EQ(reply.status, 422);
        EXPECT_TRUE(reply["message"].toString().contains("already_submitted")) << reply.body.toStdString();
    }
    EXPECT_EQ(GetPortal()->Contribution(contributionID_).timesSubmitted, 1);
}

TEST_F(SimulatedPortalTest, APhotoThatMustBeRevisedAppearsInItsBatchAndInAReview) {
    UploadAndSubmit();
    GetPortal()->Review(contributionID_, Verdict::Revise);
    EXPECT_EQ(CallPortal("GET", "batches/" + batchID_)["revisable_contributions_count"], 1);
    const QJsonValue review = GetReviews().at(0);
    EXPECT_EQ(review["status"], "to_revise");
    EXPECT_EQ(review["review_revision_reasons"][0]["contribution_review_id"], review["id"].toString().toInt());
}

TEST_F(SimulatedPortalTest, APhotoThatMustBeRevisedCanGetANewFileAndBeResubmitted) {
    // The reviewers send a photo back to the user, who has to revise it.
    UploadAndSubmit();
    GetPortal()->Review(contributionID_, Verdict::Revise);

    // Announce a new file, and upload it in a single part.
    EXPECT_EQ(CallPortal("PUT", "contributions/" + contributionID_ + "/replace?upload_bucket=oregon").status, 200);
    EXPECT_EQ(Submit().status, 422) << "submitted without the new file";
    constexpr int Width = 1200, PictureNumber = 1, OnlyPart = 1;
    CompleteFile({SendPart(OnlyPart, Thumbnails::GetPlaceholder(PictureNumber, Width))});
    EXPECT_EQ(Submit().status, 200);
    GetPortal()->ReviewAll();
    const Reply published = GetContribution();
    EXPECT_EQ(published["status"], "published");
    EXPECT_EQ(published["image_width"], Width) << "the portal still has the old file";
    const QByteArray thumbnail = Send("GET", published["thumbnail_url"].toString()).body;
    constexpr int ThumbnailWidth = 800, ThumbnailHeight = ThumbnailWidth * 2 / 3;
    EXPECT_EQ(QImage::fromData(thumbnail).size(), QSize(ThumbnailWidth, ThumbnailHeight));
}

TEST_F(SimulatedPortalTest, AnAccountSeesOnlyItsOwnWork) {
    CreateBatchWithContribution();
    // Now somebody signs in at the other site.
    signIn_ = agency_->GetService<SimulatedSignInRelay>()->SignInWithoutWebPage(AgencySite::Quarrin);
    EXPECT_EQ(GetContribution().status, 404);
    EXPECT_EQ(AuthorizeUploadOfFilePart(1, "x").status, 404);
    EXPECT_EQ(CallPortal("GET", "batches?page_size=20&page=1")["items"], QJsonArray());
    const Reply batchForOtherSite =
        CallPortal("POST", "batches", {{"submission_name", "A"}, {"submission_type", "lumbre_photo"}});
    EXPECT_EQ(batchForOtherSite.status, 403);
}

TEST_F(SimulatedPortalTest, ATokenIsValidOnlyWithTheAPIKeyOfItsSiteAndForALimitedTime) {
    ManualClock clock;
    Start({}, AgencySite::Quarrin);
    const QString rightKey = std::exchange(signIn_.apiKey, SimulatedSignInRelay::GetApiKeyForSite(AgencySite::Lumbre));
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 401) << "accepted the API key of the other site";
    signIn_.apiKey = rightKey;
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 200);
    const int tokenLifetimeSeconds = agency_->GetService<SimulatedSignInRelay>()->tokenLifetimeSeconds;
    clock.Advance(1000 * (tokenLifetimeSeconds + 1));
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 401) << "accepted an expired token";
    // The stand-in uses the clock, so destroy it first.
    agency_.reset();
}

TEST_F(SimulatedPortalTest, SubmissionsAndReviewsSurviveARestart) {
    // The simulated portal stores its data in this folder. Submit two photos, each in a batch of its own. The first one
    // is reviewed before the restart, the second one isn't.
    const QString folder = GetTempPath("agency");
    Start(folder);
    UploadAndSubmit("first");
    GetPortal()->Review(contributionID_, Verdict::Reject);
    const QString reviewedID = contributionID_, addressOfReviews = "batches/" + batchID_ + "/reviews";
    const QByteArray reviewsBefore = CallPortal("GET", addressOfReviews).body;
    UploadAndSubmit("second");
    const QString titleOfEachPhoto = "灯台 at dusk";

    Start(folder);
    EXPECT_EQ(CallPortal("GET", addressOfReviews).body, reviewsBefore);
    EXPECT_EQ(GetPortal()->GetUploadedFile(reviewedID), "first");
    const Reply second = GetContribution();
    EXPECT_EQ(second["headline"], titleOfEachPhoto);
    EXPECT_EQ(second["status"], "awaiting_review");
    CreateBatchWithContribution();
    constexpr size_t TwoOldBatchesAndANewOne = 3;
    EXPECT_EQ(GetPortal()->Batches().size(), TwoOldBatchesAndANewOne) << "the new batch has got the ID of an old one";
}

TEST_F(SimulatedPortalTest, SubmissionsCanBeReviewedAutomaticallyAfterSomeTime) {
    ManualClock clock;
    Start();
    GetPortal()->options.autoReviewDelaySeconds = 20;
    UploadAndSubmit();
    EXPECT_EQ(GetContribution()["status"], "awaiting_review");
    clock.Advance(20'000);
    EXPECT_EQ(GetContribution()["status"], "published");
    // The stand-in uses the clock, so destroy it first.
    agency_.reset();
}

TEST_F(SimulatedPortalTest, BatchesAreListedInPagesWithTheLatestFirst) {
    constexpr int BatchCount = 200, PageSize = 20, PageCount = BatchCount / PageSize;
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, BatchCount, /*contributionsPerBatch*/ 1);
    QStringList ids, times;
    // The page after the last one must be empty.
    for (int page = 1; page <= PageCount + 1; ++page) {
        const QString address = QStringLiteral("batches?page_size=%1&page=%2").arg(PageSize).arg(page);
        for (const QJsonValue batch : CallPortal("GET", address)["items"].toArray()) {
            ids << batch["id"].toString();
            times << batch["updated_at"].toString();
        }
    }
    EXPECT_EQ(ids.size(), BatchCount);
    EXPECT_EQ(QSet(ids.begin(), ids.end()).size(), BatchCount) << "a batch is on two pages";
    EXPECT_TRUE(std::ranges::is_sorted(times, std::greater())) << "the latest change must come first";
}

TEST_F(SimulatedPortalTest, ASampleBatchIsFullAndEightOfTenContributionsArePublished) {
    constexpr int MaxBatchSize = 100;
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, /*batches*/ 1, MaxBatchSize);
    batchID_ = GetPortal()->Batches().begin()->first;
    QMap<QString, int> countsByState;
    for (const QJsonValue contribution : CallPortal("GET", "batches/" + batchID_ + "/contributions").ToArray())
        ++countsByState[contribution["status"].toString()];
    EXPECT_EQ(countsByState, (QMap<QString, int>{{"published", 80}, {"rejected", 10}, {"revisable", 10}}));
    EXPECT_EQ(AddContributionToBatch()["message"], "The batch is full.");
}

TEST_F(SimulatedPortalWebSiteTest, ASignInNeedsTheHiddenValuesOfTheSignInPage) {
    const QString inventedToken = "invented", inventedSession = "invented";
    SendSignInForm(inventedToken, inventedSession);
    EXPECT_FALSE(IsSignedIn()) << "signed in with values that aren't from the page";
    SignIn();
    EXPECT_TRUE(IsSignedIn());
}

TEST_F(SimulatedPortalWebSiteTest, ThePageWithTheRecentActivityCanSkipTheFirstAssets) {
    SignIn();
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, /*batches*/ 1, /*contributionsPerBatch*/ 3, Verdict::Accept);
    const Reply activity = Send("GET", GetPageAddress("activity?offset=2&count=100"));
    EXPECT_EQ(activity["total"], 3);
    EXPECT_EQ(activity["assets"].toArray().size(), 1);
}

} // namespace
} // namespace Velmora
