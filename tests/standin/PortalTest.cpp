/*
 * Checks the simulated portal through its HTTP interface and looks into its state where an answer
 * isn't enough. Most tests take a contribution along the same path: create it, send the parts of
 * its file, complete the file, write the metadata, submit, and let GetPortal() play the reviewer.
 * The requests share batchID_, contributionID_ and signIn_, which therefore decide whose work a
 * request concerns. Options belong to the running server, so tests set them after Start and before
 * the step that they change. Tests with a ManualClock create it before they start the server.
 */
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
class StandInPortal : public StandInTest {
protected:
    QJsonArray GetReviews() { return CallPortal("GET", "batches/" + batchID_ + "/reviews").ToArray(); }

    Reply GetContribution() { return CallPortal("GET", GetContributionPath()); }

    /// Tries to create another contribution in the batch.
    Reply AddContributionToBatch() {
        // Needs the batch from an earlier step. It leaves contributionID_ alone, so a caller who
        // wants to go on with the new contribution must store its ID.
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
};

TEST_F(StandInPortal, AFileIsCompleteOnlyWithAllItsUploadedPartsInOrder) {
    // The first part has the full size, because a shorter one would be refused for that reason and
    // hide the errors that this test is about.
    const QByteArray firstPart(SimulatedObjectStorage::PartSize, 'a'), lastPart = "the end";
    CreateContribution();
    // The last part is uploaded first. The order of the uploads is free; only the order in the
    // list for the completion counts.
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

TEST_F(StandInPortal, OnlyTheLastPartOfAFileMayBeShort) {
    CreateContribution();
    // The list makes part 2 the last one, so part 1 with its five bytes is too short.
    EXPECT_EQ(CompleteFile({SendPart(1, "short"), SendPart(2, "the end")}).status, 400);
}

TEST_F(StandInPortal, AnUploadedFileCanBeDownloadedOnlyFromItsSignedAddress) {
    CreateContribution();
    CompleteFile({SendPart(1, "picture")});
    const QString address = GetContribution()["storage_url"].toString();
    EXPECT_EQ(Send("GET", address).body, "picture");
    // One more character at the end of the address is enough to make the signature wrong.
    const QString withWrongSignature = address + '0';
    EXPECT_EQ(Send("GET", withWrongSignature).status, 403);
}

TEST_F(StandInPortal, APartIsAcceptedOnlyAsItWasAuthorized) {
    // Before each part, the program announces its number and its hash. The portal returns the address and the headers
    // for the upload.
    CreateContribution();
    const Reply target = AuthorizeUploadOfFilePart(1, "right");
    const QString address = target["upload_url"].toString();
    const QJsonObject headers = target["headers"].toObject();
    // The two statuses tell the errors apart: 400 means that the content doesn't fit the announced
    // hash, 403 that the request itself differs from the authorized one.
    EXPECT_EQ(Send("PUT", address, "wrong", headers).status, 400) << "accepted other content";
    // This relies on "parts/1" being in the address. If the address had another form, the
    // replacement would change nothing and the request would be the authorized one.
    EXPECT_EQ(Send("PUT", QString(address).replace("parts/1", "parts/2"), "right", headers).status, 403)
        << "accepted another part number";
    // Removes one header at a time and keeps the others, so each of them is shown to be required.
    for (const QString& name : headers.keys()) {
        QJsonObject withoutHeader = headers;
        withoutHeader.remove(name);
        EXPECT_EQ(Send("PUT", address, "right", withoutHeader).status, 403)
            << "accepted without the header " << name.toStdString();
    }
}

TEST_F(StandInPortal, ADeletedContributionAcceptsNoParts) {
    CreateContribution();
    // The address is obtained before the deletion, so its signature is still right. The status 404
    // shows that the portal checks at the upload whether the contribution exists.
    const Reply target = AuthorizeUploadOfFilePart(1, "picture");
    EXPECT_EQ(CallPortal("DELETE", GetContributionPath()).status, 200);
    EXPECT_EQ(Send("PUT", target["upload_url"].toString(), "picture", target["headers"].toObject()).status, 404);
    EXPECT_EQ(AuthorizeUploadOfFilePart(1, "picture").status, 404);
}

TEST_F(StandInPortal, AnInvalidFieldIsRejectedByName) {
    CreateContribution();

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

    // Each case adds one wrong value to metadata that is otherwise valid. So the errors must name
    // this field and no other.
    for (const auto& [label, field, value] : cases) {
        const Reply reply = WriteMetadata({{field, value}});
        EXPECT_EQ(reply.status, 422) << label;
        EXPECT_EQ(reply["errors"].toObject().keys(), QStringList{field}) << label;
    }
    // The same field with a known warning is accepted. The date in the answer has two digits for
    // month and day, and a time.
    const Reply accepted = WriteMetadata({{"content_warnings", QJsonArray{"drugs"}}});
    EXPECT_EQ(accepted["camera_shot_date"], "03/05/2020 00:00:00") << "the portal refuses valid fields, too";
}

TEST_F(StandInPortal, AWriteKeepsTheFieldsThatItDoesNotContainAndClearsEmptyOnes) {
    CreateContribution();
    // Gives a value to the fields that the loop clears later. Without one, the check that a field
    // is gone would prove nothing.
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
        // Writes only the title and expects the other field to be in the answer still. Then the
        // field is written with its empty value, which is a list, null or a text depending on the
        // field, and must be absent from the answer.
        EXPECT_FALSE(WriteField("headline", "Dawn")[qPrintable(field)].isUndefined())
            << "the field was lost when another one was written";
        const Reply cleared = WriteField(field, emptyValue);
        EXPECT_EQ(cleared.status, 200) << cleared.body.toStdString();
        EXPECT_TRUE(cleared[qPrintable(field)].isUndefined()) << "the field was not cleared";
    }
}

TEST_F(StandInPortal, AWriteOfABatchCanClearItsBriefButNotItsName) {
    CreateContribution();
    const auto update = [&](const QJsonObject& fields) { return CallPortal("PUT", "batches/" + batchID_, fields); };
    // Sets two fields, so that the next write, which contains only the brief, can show that the
    // note stays.
    update({{"brief_id", "12"}, {"note", "Hi"}});
    const Reply cleared = update({{"brief_id", QJsonValue::Null}});
    EXPECT_TRUE(cleared["brief_id"].isUndefined());
    EXPECT_EQ(cleared["note"], "Hi") << "the write has changed a field that it doesn't contain";
    EXPECT_EQ(update({{"submission_name", ""}}).status, 422);
}

TEST_F(StandInPortal, ASuccessfulWriteListsTheFieldsThatWereNotAccepted) {
    GetPortal()->options.refusedText = "cheap";
    CreateContribution();
    // Stores an acceptable title first. The portal needs it as the old value that it keeps when it
    // refuses the next one.
    WriteMetadata();
    const Reply reply = WriteMetadata({{"headline", "A cheap lamp"}, {"caption", "Dusk"}});
    // A refused text is not an invalid field: the request succeeds with 200, the other fields are
    // stored, and the errors name the refused one. An invalid field gives 422 instead.
    EXPECT_EQ(reply.status, 200);
    EXPECT_EQ(reply["errors"].toObject().keys(), QStringList{"headline"});
    EXPECT_EQ(reply["headline"], "灯台 at dusk") << "the portal must keep the old title";
    EXPECT_EQ(reply["caption"], "Dusk") << "the portal must accept the other field";
    const QJsonValue inList = CallPortal("GET", "batches/" + batchID_ + "/contributions").ToArray().at(0);
    EXPECT_TRUE(inList["errors"].isObject()) << "the list of contributions lacks the error";
    EXPECT_TRUE(WriteMetadata()["errors"].isUndefined()) << "the error stays after a valid write";
}

TEST_F(StandInPortal, ThePortalCanHaveItsOwnIDsForKeywords) {
    // With this option, it replaces the IDs of all keywords that contain "sea".
    GetPortal()->options.renumberedKeywordText = "sea";
    CreateContribution();
    // Three keywords for three cases: "sea" has an ID that must be replaced, "seaside" has none
    // and isn't valid yet, and "harbor" doesn't contain the text and must stay as it is.
    const QJsonObject sea{{"term", "sea"}, {"term_id", "7"}, {"valid", true}},
        withoutID{{"term", "seaside"}, {"valid", false}}, harbor{{"term", "harbor"}, {"term_id", "9"}, {"valid", true}};
    const QJsonArray stored = WriteMetadata({{"keywords", QJsonArray{sea, withoutID, harbor}}})["keywords"].toArray();
    EXPECT_NE(stored[0]["term_id"], "7") << "the portal kept the ID of the vocabulary";
    EXPECT_EQ(stored[1]["valid"], true) << "the portal must recognize this keyword by its text";
    EXPECT_EQ(stored[2], harbor) << "a keyword without \"sea\" changed";
    // The program may get an ID from a lookup or from a write. Both must give the same one, or the
    // same keyword would seem to be two.
    const QJsonValue found =
        CallPortal("GET", "keywords/lookup?submission_type=lumbre_photo&keywords=sea,seaside")["keywords"];
    EXPECT_EQ(stored[0]["term_id"], found["sea"][0]["term_id"]) << "a lookup returns another ID than the write";
    EXPECT_EQ(stored[1]["term_id"], found["seaside"][0]["term_id"]) << "a lookup returns another ID than the write";
}

TEST_F(StandInPortal, AFileIsConfirmedLateAndMayTurnOutToBeUnreadable) {
    ManualClock clock;
    Start();
    // Puts the status and the two flags into one text, so that a single comparison covers all
    // three.
    const auto getState = [&] {
        const Reply contribution = GetContribution();
        return contribution["status"].toString() + (contribution["file_uploaded"].toBool() ? ", uploaded" : "")
               + (contribution["extracted_metadata_present"].toBool() ? ", read" : "");
    };
    // The first file is unreadable, the second one isn't.
    GetPortal()->options = {.confirmDelaySeconds = 5, .readDelaySeconds = 10, .unreadableFileCount = 1};
    // Each file passes three points in time. Right after the completion it is only "open", after 5
    // seconds it is uploaded, and after 15 seconds it is also read. The option makes just one file
    // unreadable, so the first round ends with "invalid" and the second with "open".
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

TEST_F(StandInPortal, TextsThatThePortalReadsInAVideoReplaceThoseOfTheFirstWrite) {
    // The portal reads the title and the keywords in the file. Depending on the options, it does this before the first
    // write or during it. In both cases, the program must write its own texts twice.
    GetPortal()->options = {
        .overwritesVideoTexts = true, .fillsEmptyVideoTexts = true, .dropsKeywordsOfFirstWrite = true};
    const auto getTexts = [](const Reply& reply) {
        return QStringLiteral("title \"%1\", keyword \"%2\"%3")
            .arg(reply["headline"].toString(), reply["keywords"][0]["term"].toString(),
                 reply["extracted_metadata_present"].toBool() ? ", read" : "");
    };
    const QString noTexts = R"(title "", keyword "")", textsOfFile = R"(title "a b.jpg", keyword "camera", read)",
                  titleOfProgram = R"(title "灯台 at dusk", keyword "camera", read)",
                  textsOfProgram = R"(title "灯台 at dusk", keyword "sea", read)";

    // If the portal reads early, the file's texts are there before the first write, which then
    // replaces the title but loses the keyword. If it reads during the write, there are no texts
    // before, and the first write ends with those of the file. The second write leads to the
    // program's texts in both cases.
    const struct {
        bool readsDuringWrites;
        QString beforeFirstWrite, afterFirstWrite;
    } cases[] = {
        {.readsDuringWrites = false, .beforeFirstWrite = textsOfFile, .afterFirstWrite = titleOfProgram},
        {.readsDuringWrites = true, .beforeFirstWrite = noTexts, .afterFirstWrite = textsOfFile},
    };

    for (const auto& [readsDuringWrites, beforeFirstWrite, afterFirstWrite] : cases) {
        SCOPED_TRACE(readsDuringWrites ? "reads during the first write" : "reads before the first write");
        GetPortal()->options.readsDuringWrites = readsDuringWrites;
        CreateContribution("lumbre_video");
        CompleteFile({SendPart(1, "film")});
        EXPECT_EQ(getTexts(GetContribution()), beforeFirstWrite);
        const Reply firstWrite = WriteMetadata();
        EXPECT_EQ(getTexts(firstWrite), afterFirstWrite);
        EXPECT_TRUE(firstWrite["errors"].isUndefined()) << "the portal reports the texts that it has ignored";
        EXPECT_EQ(getTexts(WriteMetadata()), textsOfProgram);
    }
}

TEST_F(StandInPortal, ABusyPortalAcceptsAContributionAndItsPartsAfterSomeAttempts) {
    GetPortal()->options = {.partRequestsNotFound = 2, .busyCreationCount = 1};
    CreateContribution();
    // The batch exists although the contribution was refused. That is why the next attempt can use
    // the same batch.
    EXPECT_EQ(contributionID_, "") << "the first attempt succeeded";
    contributionID_ = AddContributionToBatch()["contribution_id"].toString();
    // The first two requests for a part aren't found, as the option says, and the third one
    // succeeds.
    for (const int status : {404, 404, 200})
        EXPECT_EQ(AuthorizeUploadOfFilePart(1, "picture").status, status);
}

TEST_F(StandInPortal, TheNumberOfContributionsInABatchCanBeLimited) {
    GetPortal()->options.maxBatchSizes = {{"lumbre_photo", 1}};
    CreateContribution();
    // CreateContribution has already used the only place in the batch.
    EXPECT_EQ(AddContributionToBatch()["message"], "The batch is full.");
    // The program asks for the limit together with the rules for fields.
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
    // The answer contains both IDs. The file must be uploaded with "release_id", while the portal
    // stores "id" in its links.
    const QString id = created["id"].toString(), uploadID = created["release_id"].toString();
    // Uploads the file with this ID. Returns the status of the last request.
    const auto uploadFile = [&](const QString& usedID) {
        const QString query = "?part_number=1&sha256=" + QString(Sha256Hex("quay"));
        const Reply target = CallPortal("GET", "releases/" + usedID + "/authorize" + query);
        // With the wrong ID, the authorization already fails, and there is no address for an
        // upload. The caller then gets that status.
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
        const QString link = "contributions/" + contributionID_ + "/releases/" + usedID;
        EXPECT_EQ(CallPortal("POST", link).status, 200);
        // The link is stored under the release's own ID, no matter which of the two the request
        // used.
        EXPECT_EQ(GetPortal()->Contribution(contributionID_).releaseIDs, QStringList(id));
        EXPECT_EQ(CallPortal("DELETE", link).status, 200);
    }
    EXPECT_EQ(CallPortal("DELETE", "batches/" + batchID_ + "/releases/" + uploadID).status, 200);
}

TEST_F(StandInPortal, AnOpenReviewIsListedAndContinuesAfterAResubmission) {
    // With these options, a submission appears at once as an open review, and a resubmission continues that review.
    GetPortal()->options = {.listsOpenReviews = true, .reopensReviews = true};
    UploadAndSubmit();
    // No verdict has been given yet. The ID of this review is kept to check that both verdicts end
    // up in it.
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

TEST_F(StandInPortal, AContributionCanGetItsMasterIDOnlyWhenItIsPublished) {
    GetPortal()->options.assignsMasterIDOnPublication = true;
    UploadAndSubmit();
    // The member must be present with the value null. If it were missing, the value would be
    // undefined, and isNull would return false.
    EXPECT_TRUE(GetContribution()["master_id"].isNull());
    GetPortal()->Review(contributionID_, Verdict::Accept);
    EXPECT_TRUE(GetContribution()["master_id"].isString());
}

TEST_F(StandInPortal, ThePortalCanHaveOtherNamesForStates) {
    // The key is the usual name of the state, and the value is what the portal sends instead.
    GetPortal()->options.stateNames = {{"awaiting_review", "queued"}};
    UploadAndSubmit();
    EXPECT_EQ(GetContribution()["status"], "queued");
}

TEST_F(StandInPortal, ThePortalSendsTimesInItsTimeZone) {
    ManualClock clock;
    Start({}, AgencySite::Quarrin);
    GetPortal()->options.utcOffsetMinutes = 120;
    // Creates the batch and the contribution with separate requests, because the clock must move
    // between them.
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
    // The request contains only a day. The offset of 120 minutes must appear as "+02:00" and must
    // not shift the day to another date.
    const Reply contribution = WriteField("recorded_date", "2020-6-3");
    EXPECT_EQ(contribution["recorded_date"], "2020-06-03T00:00:00.000+02:00") << "a day must begin at midnight there";
    const QString created = contribution["created_at"].toString();
    EXPECT_TRUE(created.endsWith("+02:00")) << created.toStdString();
    // QDateTime compares moments, not their notation, so a time with an offset can equal one in
    // UTC. The manual clock hasn't moved since the creation, so they must be exactly equal.
    EXPECT_EQ(QDateTime::fromString(created, Qt::ISODateWithMs), GetCurrentUtcTime())
        << "not the same time in another zone";
    // The stand-in uses the clock, so destroy it first.
    agency_.reset();
}

TEST_F(StandInPortal, AContributionCanBeSubmittedOnlyIfItIsComplete) {
    // The portal has read the file when the program asks for the second time.
    GetPortal()->options.pollsUntilExtracted = 1;
    CreateContribution();
    WriteMetadata();
    EXPECT_EQ(Submit().status, 422) << "submitted without a file";
    CompleteFile({SendPart(1, "picture")});
    EXPECT_EQ(Submit().status, 422) << "submitted before the portal has read the file";
    // This is the first time that the program asks, so the file counts as not read yet. From then
    // on, it is.
    EXPECT_EQ(GetContribution()["extracted_metadata_present"], false);
    EXPECT_EQ(WriteMetadata({{"country_of_shoot", ""}})["submittable"], false);
    // Only the country is missing in the errors. So the file, which prevented the earlier
    // submissions, no longer does.
    EXPECT_EQ(Submit()["errors"].toObject().keys(), QStringList{"country_of_shoot"});
    EXPECT_EQ(WriteMetadata()["submittable"], true);
    EXPECT_EQ(Submit().status, 200);
}

TEST_F(StandInPortal, ASubmittedContributionCannotBeSubmittedAgainChangedOrDeleted) {
    UploadAndSubmit();
    // The three requests are sent from left to right before the loop checks the first reply. None
    // of them may have an effect, or the next one would meet another state.
    for (const Reply& reply : {Submit(), WriteMetadata(), CallPortal("DELETE", GetContributionPath())}) {
        EXPECT_EQ(reply.status, 422);
        EXPECT_TRUE(reply["message"].toString().contains("already_submitted")) << reply.body.toStdString();
    }
    EXPECT_EQ(GetPortal()->Contribution(contributionID_).timesSubmitted, 1);
}

TEST_F(StandInPortal, APhotoThatMustBeRevisedAppearsInItsBatchAndInAReview) {
    UploadAndSubmit();
    GetPortal()->Review(contributionID_, Verdict::Revise);
    EXPECT_EQ(CallPortal("GET", "batches/" + batchID_)["revisable_contributions_count"], 1);
    const QJsonValue review = GetReviews().at(0);
    EXPECT_EQ(review["status"], "to_revise");
    // The portal sends the review's ID as a text in the review but as a number in its reasons,
    // hence the conversion.
    EXPECT_EQ(review["review_revision_reasons"][0]["contribution_review_id"], review["id"].toString().toInt());
}

TEST_F(StandInPortal, APhotoThatMustBeRevisedCanGetANewFileAndBeResubmitted) {
    UploadAndSubmit();
    GetPortal()->Review(contributionID_, Verdict::Revise);
    EXPECT_EQ(CallPortal("PUT", "contributions/" + contributionID_ + "/replace?upload_bucket=oregon").status, 200);
    // Asking for a replacement makes the contribution incomplete again until the new file has been
    // completed.
    EXPECT_EQ(Submit().status, 422) << "submitted without the new file";
    constexpr int Width = 1200;
    CompleteFile({SendPart(1, Thumbnails::GetPlaceholder(1, Width))});
    EXPECT_EQ(Submit().status, 200);
    GetPortal()->ReviewAll();
    const Reply published = GetContribution();
    EXPECT_EQ(published["status"], "published");
    // The width comes from the new file, which shows that the portal has read the picture and not
    // kept earlier values.
    EXPECT_EQ(published["image_width"], Width);
    const QByteArray thumbnail = Send("GET", published["thumbnail_url"].toString()).body;
    // The thumbnail is 800 pixels wide. Its height is two thirds of that, 533.3, without the
    // fraction.
    EXPECT_EQ(QImage::fromData(thumbnail).size(), QSize(800, 533));
}

TEST_F(StandInPortal, AnAccountSeesOnlyItsOwnWork) {
    CreateContribution();
    // Now somebody signs in at the other site.
    signIn_ = agency_->GetService<SimulatedSignInRelay>()->SignInWithoutWebPage(AgencySite::Quarrin);
    // contributionID_ still names the first account's contribution. For the other account, it
    // doesn't exist, so the status is 404. Creating a batch of a type that belongs to the other
    // site is forbidden instead, with 403.
    EXPECT_EQ(GetContribution().status, 404);
    EXPECT_EQ(AuthorizeUploadOfFilePart(1, "x").status, 404);
    EXPECT_EQ(CallPortal("GET", "batches?page_size=20&page=1")["items"], QJsonArray());
    const Reply batchForOtherSite =
        CallPortal("POST", "batches", {{"submission_name", "A"}, {"submission_type", "lumbre_photo"}});
    EXPECT_EQ(batchForOtherSite.status, 403);
}

TEST_F(StandInPortal, ATokenIsValidOnlyWithTheAPIKeyOfItsSiteAndForALimitedTime) {
    ManualClock clock;
    Start({}, AgencySite::Quarrin);
    // Puts the wrong key into the sign-in and keeps the right one. The request with the right key
    // succeeds afterwards, so the key was the only reason for the refusal.
    const QString rightKey = std::exchange(signIn_.apiKey, SimulatedSignInRelay::GetApiKeyForSite(AgencySite::Lumbre));
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 401) << "accepted the API key of the other site";
    signIn_.apiKey = rightKey;
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 200);
    const int tokenLifetimeSeconds = agency_->GetService<SimulatedSignInRelay>()->tokenLifetimeSeconds;
    // The lifetime is in seconds and the clock takes milliseconds. One second more makes sure that
    // the token has expired.
    clock.Advance(1000 * (tokenLifetimeSeconds + 1));
    EXPECT_EQ(CallPortal("GET", "accounts/me").status, 401) << "accepted an expired token";
    // The stand-in uses the clock, so destroy it first.
    agency_.reset();
}

TEST_F(StandInPortal, SubmissionsAndReviewsSurviveARestart) {
    Start(GetTempPath("agency"));
    UploadAndSubmit("first");
    GetPortal()->Review(contributionID_, Verdict::Reject);
    // The next upload replaces both IDs, so the ones of the rejected contribution are saved here.
    const QString rejected = contributionID_, addressOfReviews = "batches/" + batchID_ + "/reviews";
    const QByteArray reviewsBefore = CallPortal("GET", addressOfReviews).body;
    UploadAndSubmit("second");

    // Starts a new server with the folder of the old one. The test's own IDs stay, so
    // GetContribution now asks for the second contribution, which was submitted but not reviewed.
    Start(GetTempPath("agency"));
    EXPECT_EQ(CallPortal("GET", addressOfReviews).body, reviewsBefore);
    EXPECT_EQ(GetPortal()->GetUploadedFile(rejected), "first");
    EXPECT_EQ(GetContribution()["headline"], "灯台 at dusk");
    EXPECT_EQ(GetContribution()["status"], "awaiting_review");
    CreateContribution();
    // Two batches come from before the restart and one is new. Batches are stored by ID, so a
    // repeated ID would replace an old batch and leave two.
    EXPECT_EQ(GetPortal()->Batches().size(), 3u) << "the new batch has got the ID of an old one";
}

TEST_F(StandInPortal, SubmissionsCanBeReviewedAutomaticallyAfterSomeTime) {
    ManualClock clock;
    Start();
    GetPortal()->options.autoReviewDelaySeconds = 20;
    UploadAndSubmit();
    EXPECT_EQ(GetContribution()["status"], "awaiting_review");
    // Nobody calls Review here. Once 20 seconds have passed, the next request must find the
    // contribution published.
    clock.Advance(20'000);
    EXPECT_EQ(GetContribution()["status"], "published");
    // The stand-in uses the clock, so destroy it first.
    agency_.reset();
}

TEST_F(StandInPortal, BatchesAreListedInPagesWithTheLatestFirst) {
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
    // 200 batches make ten pages of 20, and the loop also asks for page 11. If that page weren't
    // empty, there would be more than 200 IDs.
    EXPECT_EQ(ids.size(), BatchCount);
    EXPECT_EQ(QSet(ids.begin(), ids.end()).size(), BatchCount) << "a batch is on two pages";
    // The times are compared as texts, which works because they all have the same form with the
    // largest unit first. Equal times are allowed.
    EXPECT_TRUE(std::ranges::is_sorted(times, std::greater())) << "the latest change must come first";
}

TEST_F(StandInPortal, ASampleBatchIsFullAndEightOfTenContributionsArePublished) {
    constexpr int MaxBatchSize = 100;
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, /*batches*/ 1, MaxBatchSize);
    // The sample batch wasn't created through a request, so its ID must be set here for the
    // requests that follow.
    batchID_ = GetPortal()->Batches().begin()->first;
    QMap<QString, int> countsByState;
    for (const QJsonValue contribution : CallPortal("GET", "batches/" + batchID_ + "/contributions").ToArray())
        ++countsByState[contribution["status"].toString()];
    // The numbers add up to the 100 contributions of the batch: 80 published, 10 rejected and 10
    // to be revised.
    EXPECT_EQ(countsByState, (QMap<QString, int>{{"published", 80}, {"rejected", 10}, {"revisable", 10}}));
    EXPECT_EQ(AddContributionToBatch()["message"], "The batch is full.");
}

TEST_F(StandInPortal, TheWebSiteAcceptsOnlyItsOwnSignInForm) {
    // The portal also has a web site. Its sign-in form contains two hidden values, which the browser must send back.
    const auto getAddress = [&](const QString& path) { return agency_->Address("portal/ui/" + path); };
    // The user name and the password are empty in each attempt, so only the two hidden values
    // decide. The answer is ignored, because isSignedIn asks the site afterwards.
    const auto signIn = [&](const QString& token, const QString& session) {
        const QString form =
            "authenticity_token=" + token + "&session=" + session + "&return_to=%2F&username=&password=";
        Send("POST", getAddress("sessions"), form.toLatin1(), {{"Content-Type", "application/x-www-form-urlencoded"}});
    };
    const auto isSignedIn = [&] {
        constexpr int RedirectToSignIn = 302;
        return Send("GET", getAddress("user")).status != RedirectToSignIn;
    };
    // Otherwise, the client would follow the redirect and return the status of the sign-in page,
    // and isSignedIn could not see the 302.
    network_.setRedirectPolicy(QNetworkRequest::ManualRedirectPolicy);
    network_.cookieJar()->setCookiesFromUrl({QNetworkCookie("locale", "en")}, QUrl(getAddress("")));
    signIn("invented", "invented");
    EXPECT_FALSE(isSignedIn()) << "signed in with values that aren't from the form";

    const QString page = Send("GET", getAddress("sign_in")).body;
    const auto getHiddenValue = [&](const QString& name) {
        // Takes the text after the field's name up to the next quotation mark: name="session"
        // value="abc" gives abc. The name and the value must follow each other in just this way.
        return page.section("name=\"" + name + "\" value=\"", 1).section('"', 0, 0);
    };
    signIn(getHiddenValue("authenticity_token"), getHiddenValue("session"));
    EXPECT_TRUE(isSignedIn());

    // The page with the latest activity can skip the first assets.
    GetPortal()->AddSampleBatches(AgencySite::Lumbre, /*batches*/ 1, /*contributionsPerBatch*/ 3, Verdict::Accept);
    const Reply activity = Send("GET", getAddress("activity?offset=2&count=100"));
    // The total counts all three assets, also the skipped ones. After an offset of 2, only the
    // third is left in the list.
    EXPECT_EQ(activity["total"], 3);
    EXPECT_EQ(activity["assets"].toArray().size(), 1);
}

} // namespace
} // namespace Velmora
