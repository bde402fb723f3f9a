#include "PortalPeer.h"
#include "StandIn/portal/ObjectStorage.h"
#include "StandIn/portal/Thumbnails.h"
#include "base/Clock.h"

#include <QImage>
#include <QNetworkCookie>
#include <QNetworkCookieJar>

namespace Velmora {
namespace {

using StandInPortal = PortalPeer;

TEST_F(StandInPortal, JoinsOnlyThePartsThatCameAndHandsTheFileBack) {
    const QByteArray first(ObjectStorage::PartSize, 'a'), last = "the end";
    CreateContribution();
    const QJsonObject second = SendPart(2, last);
    EXPECT_EQ(Complete({QJsonObject{{"part_number", 1}, {"etag", "guessed"}}, second}).status, 400);
    const QJsonObject one = SendPart(1, first);
    EXPECT_EQ(Complete({second, one}).status, 400);
    EXPECT_EQ(Complete({one}).status, 400);
    EXPECT_EQ(Call("GET", Path())["file_uploaded"], false);

    EXPECT_EQ(Complete({one, second}).status, 200);
    EXPECT_EQ(Complete({one, second}).status, 200) << "for one who missed the answer";
    EXPECT_TRUE(ThePortal()->File(id_) == first + last);
    const QString address = Call("GET", Path())["storage_url"].toString();
    EXPECT_TRUE(Send("GET", address).body == first + last);
    EXPECT_EQ(Send("GET", address + '0').status, 403);
    EXPECT_EQ(Authorize(1, last).status, 409);

    CreateContribution();
    EXPECT_EQ(Complete({SendPart(1, "short"), SendPart(2, last)}).status, 400);
}

TEST_F(StandInPortal, TakesAPartOnlyAsItWasAuthorized) {
    CreateContribution();
    const Reply target = Authorize(1, "right");
    const QString address = target["upload_url"].toString();
    const QJsonObject headers = target["headers"].toObject();
    EXPECT_EQ(Send("PUT", address, "wrong", headers).status, 400);
    EXPECT_EQ(Send("PUT", QString(address).replace("parts/1", "parts/2"), "right", headers).status, 403);
    for (const QString& name : headers.keys()) {
        QJsonObject fewer = headers;
        fewer.remove(name);
        EXPECT_EQ(Send("PUT", address, "right", fewer).status, 403) << name.toStdString();
    }
    EXPECT_EQ(Call("DELETE", Path()).status, 200);
    EXPECT_EQ(Send("PUT", address, "right", headers).status, 404);
    EXPECT_EQ(Authorize(1, "right").status, 404);
}

TEST_F(StandInPortal, RefusesMetadataThatIsWrong) {
    CreateContribution();
    const QJsonObject cases = {
        {"headline", 5},
        {"camera_shot_date", "2020-03-05"},
        {"content_warnings", QJsonArray{"drug_use"}},
        {"keywords", QJsonArray{QJsonObject{{"term", "sea"}, {"valid", true}}}},
        {"city", "only for the other site"},
        {"colour", "unheard of"},
    };
    for (const QString& name : cases.keys()) {
        const Reply reply = Describe({{name, cases[name]}});
        EXPECT_EQ(reply.status, 422);
        EXPECT_EQ(reply["errors"].toObject().keys(), QStringList{name});
    }
    EXPECT_EQ(Describe({{"content_warnings", QJsonArray{"drugs"}}})["camera_shot_date"], "03/05/2020 00:00:00");
}

TEST_F(StandInPortal, KeepsWhatAWriteDoesNotNameAndClearsWhatComesEmpty) {
    CreateContribution();
    const auto write = [&](const QString& name, const QJsonValue& value) {
        return Call("PUT", Path(), {{"contribution", QJsonObject{{"id", id_}, {name, value}}}});
    };
    Describe({{"content_warnings", QJsonArray{"drugs"}}, {"caption", "Dusk"}});
    const QJsonValue none = QJsonValue::Null;
    for (const auto& [name, empty] : {std::pair<const char*, QJsonValue>{"content_warnings", QJsonArray()},
                                      {"country_of_shoot", none},
                                      {"camera_shot_date", ""},
                                      {"caption", ""}}) {
        EXPECT_FALSE(write("headline", "Dawn")[name].isUndefined()) << name;
        const Reply cleared = write(name, empty);
        EXPECT_EQ(cleared.status, 200) << cleared.body.toStdString();
        EXPECT_TRUE(cleared[name].isUndefined()) << name;
    }

    const auto update = [&](const QJsonObject& fields) { return Call("PUT", "batches/" + batch_, fields); };
    update({{"brief_id", "12"}, {"note", "Hi"}});
    const Reply cleared = update({{"brief_id", none}});
    EXPECT_TRUE(cleared["brief_id"].isUndefined());
    EXPECT_EQ(cleared["note"], "Hi");
    EXPECT_EQ(update({{"submission_name", ""}}).status, 422);
}

TEST_F(StandInPortal, TellsBesideASuccessWhatItDidNotTake) {
    ThePortal()->habits.refusedText = "cheap";
    CreateContribution();
    Describe();
    const Reply reply = Describe({{"headline", "A cheap lamp"}, {"caption", "Dusk"}});
    EXPECT_EQ(reply.status, 200);
    EXPECT_EQ(reply["errors"].toObject().keys(), QStringList{"headline"});
    EXPECT_EQ(reply["headline"], "灯台 at dusk");
    EXPECT_EQ(reply["caption"], "Dusk");
    EXPECT_TRUE(Call("GET", "batches/" + batch_ + "/contributions").List().at(0)["errors"].isObject());
    EXPECT_TRUE(Describe()["errors"].isUndefined());
}

TEST_F(StandInPortal, HasOwnIDsForSomeKeywords) {
    ThePortal()->habits.renumberedText = "sea";
    CreateContribution();
    const QJsonArray sent{QJsonObject{{"term", "sea"}, {"term_id", "7"}, {"valid", true}},
                          QJsonObject{{"term", "seaside"}, {"valid", false}},
                          QJsonObject{{"term", "harbor"}, {"term_id", "9"}, {"valid", true}}};
    const QJsonArray kept = Describe({{"keywords", sent}})["keywords"].toArray();
    const QJsonValue found =
        Call("GET", "keywords/lookup?submission_type=lumbre_photo&keywords=sea,seaside")["keywords"];
    EXPECT_NE(kept[0]["term_id"], "7");
    EXPECT_EQ(kept[0]["term_id"], found["sea"][0]["term_id"]);
    EXPECT_EQ(kept[1]["term_id"], found["seaside"][0]["term_id"]);
    EXPECT_EQ(kept[1]["valid"], true);
    EXPECT_EQ(kept[2], sent[2]);
}

TEST_F(StandInPortal, TakesItsTimeWithAFileAndMayFindItUnreadable) {
    ManualClock clock;
    Start();
    const auto told = [&] {
        const Reply now = Call("GET", Path());
        return QStringLiteral("%1 %2 %3")
            .arg(now["status"].toString())
            .arg(now["file_uploaded"].toBool())
            .arg(now["extracted_metadata_present"].toBool());
    };
    ThePortal()->habits = {.confirmsAfter = 5, .readsAfter = 10, .unreadableFiles = 1};
    for (const QString& end : {"invalid 1 1", "open 1 1"}) {
        CreateContribution();
        Complete({SendPart(1, "picture")});
        EXPECT_EQ(told(), "open 0 0");
        clock.Advance(5'000);
        EXPECT_EQ(told(), "open 1 0");
        clock.Advance(10'000);
        EXPECT_EQ(told(), end);
    }
    agency_.reset();
}

TEST_F(StandInPortal, DescribesAVideoByItselfBeforeOrDuringTheWriteOfItsTexts) {
    ThePortal()->habits = {.takesTextsOfVideos = true, .describesVideos = true, .dropsFirstKeywords = true};
    const auto told = [](const Reply& reply) {
        return QStringLiteral("%1, %2, %3")
            .arg(reply["headline"].toString(), reply["keywords"][0]["term"].toString())
            .arg(reply["extracted_metadata_present"].toBool());
    };
    for (const bool reads : {false, true}) {
        ThePortal()->habits.readsDuringWrites = reads;
        CreateContribution("lumbre_video");
        Complete({SendPart(1, "film")});
        EXPECT_EQ(told(Call("GET", Path())), reads ? ", , 0" : "a b.jpg, camera, 1");
        const Reply first = Describe();
        EXPECT_EQ(told(first), reads ? "a b.jpg, camera, 1" : "灯台 at dusk, camera, 1");
        EXPECT_TRUE(first["errors"].isUndefined());
        EXPECT_EQ(told(Describe()), "灯台 at dusk, sea, 1");
    }
}

TEST_F(StandInPortal, MakesTheCallerTryAgain) {
    ThePortal()->habits = {.lateContributions = 2, .busyCreations = 1, .batchSizes = {{"lumbre_photo", 1}}};
    CreateContribution();
    EXPECT_EQ(id_, "");
    const auto create = [&] {
        return Call("POST", "contributions",
                    {{"submission_batch_id", batch_},
                     {"upload_bucket", "ireland"},
                     {"file_name", "a.jpg"},
                     {"mime_type", "image/jpeg"}});
    };
    id_ = create()["contribution_id"].toString();
    for (const int status : {404, 404, 200})
        EXPECT_EQ(Authorize(1, "picture").status, status);
    EXPECT_EQ(create()["message"], "The batch is full.");
    const QString account = ThePortal()->Account(AgencySite::Lumbre).id;
    EXPECT_EQ(Call("GET", "accounts/" + account + "/field_restrictions/lumbre_photo")["max_batch_size"], 1);
}

TEST_F(StandInPortal, MayHaveOtherIDsForTheUploadsOfReleases) {
    ThePortal()->habits.releaseUploadIDs = true;
    CreateContribution();
    const Reply created = Call("POST", "releases",
                               {{"submission_batch_id", batch_},
                                {"release_type", "property"},
                                {"file_name", "quay.jpg"},
                                {"mime_type", "image/jpeg"}});
    const QString id = created["id"].toString(), upload = created["release_id"].toString();
    const auto complete = [&](const QString& name) {
        const QString query = "?part_number=1&sha256=" + QString(Sha256Hex("quay"));
        const Reply target = Call("GET", "releases/" + name + "/authorize" + query);
        if (target.status != 200)
            return target.status;
        const Reply stored = Send("PUT", target["upload_url"].toString(), "quay", target["headers"].toObject());
        const QJsonArray etags{QJsonObject{{"part_number", 1}, {"etag", QString(stored.etag)}}};
        return Call("PUT", "releases/" + name + "/complete", {{"id", name}, {"etags", etags}}).status;
    };
    EXPECT_EQ(complete(id), 404);
    EXPECT_EQ(complete(upload), 200);
    for (const QString& name : {id, upload}) {
        EXPECT_EQ(Call("POST", "contributions/" + id_ + "/releases/" + name).status, 200);
        EXPECT_EQ(ThePortal()->Contribution(id_).releaseIDs, QStringList(id));
        EXPECT_EQ(Call("DELETE", "contributions/" + id_ + "/releases/" + name).status, 200);
    }
    EXPECT_EQ(Call("DELETE", "batches/" + batch_ + "/releases/" + upload).status, 200);
}

TEST_F(StandInPortal, ListsReviewsThatAreUnderWayAndGoesOnWithThem) {
    ThePortal()->habits = {.lateMasterIDs = true,
                           .stateNames = {{"awaiting_review", "queued"}},
                           .listsOpenReviews = true,
                           .continuesReviews = true};
    UploadAndSubmit();
    const auto reviews = [&] { return Call("GET", "batches/" + batch_ + "/reviews").List(); };
    EXPECT_EQ(Call("GET", Path())["status"], "queued");
    const QJsonValue begun = reviews()[0];
    EXPECT_EQ(begun["status"], "awaiting_review");
    ThePortal()->Review(id_, Verdict::Revise);
    const QJsonValue first = reviews().at(0);
    EXPECT_EQ(first["id"], begun["id"]);
    EXPECT_EQ(first["review_revision_reasons"].toArray().size(), 1);
    EXPECT_EQ(Submit().status, 200);
    EXPECT_TRUE(reviews().at(0)["review_revision_reasons"].toArray().isEmpty());
    EXPECT_TRUE(Call("GET", Path())["master_id"].isNull());
    ThePortal()->Review(id_, Verdict::Accept);
    EXPECT_EQ(reviews().size(), 1);
    EXPECT_EQ(reviews().at(0)["id"], begun["id"]);
    EXPECT_TRUE(Call("GET", Path())["master_id"].isString());
}

TEST_F(StandInPortal, TellsTimesAsItsClocksShowThem) {
    ManualClock clock;
    Start({}, AgencySite::Quarrin);
    ThePortal()->habits.utcOffset = 120;
    batch_ = Call("POST", "batches", {{"submission_name", "Film"}, {"submission_type", "video"}})["id"].toString();
    clock.Advance(1000);
    id_ = Call("POST", "contributions",
               {{"submission_batch_id", batch_},
                {"upload_bucket", "ireland"},
                {"file_name", "a.mov"},
                {"mime_type", "video/quicktime"}})["contribution_id"]
              .toString();
    const Reply told = Call("PUT", Path(), {{"contribution", QJsonObject{{"id", id_}, {"recorded_date", "2020-6-3"}}}});
    EXPECT_EQ(told["recorded_date"], "2020-06-03T00:00:00.000+02:00");
    const QString created = told["created_at"].toString();
    EXPECT_TRUE(created.endsWith("+02:00")) << created.toStdString();
    EXPECT_EQ(QDateTime::fromString(created, Qt::ISODateWithMs), AgencyNow());
    agency_.reset();
}

TEST_F(StandInPortal, TakesASubmissionOnlyWhenReadyAndOnlyOnce) {
    ThePortal()->habits.extractionLooks = 1;
    CreateContribution();
    Describe();
    EXPECT_EQ(Submit().status, 422);
    Complete({SendPart(1, "picture")});
    EXPECT_EQ(Submit().status, 422);
    EXPECT_EQ(Call("GET", Path())["extracted_metadata_present"], false);
    EXPECT_EQ(Describe({{"country_of_shoot", ""}})["submittable"], false);
    EXPECT_EQ(Submit()["errors"].toObject().keys(), QStringList{"country_of_shoot"});
    EXPECT_EQ(Describe()["submittable"], true);

    EXPECT_EQ(Submit().status, 200);
    for (const Reply& again : {Submit(), Describe(), Call("DELETE", Path())})
        EXPECT_TRUE(again.status == 422 && again["message"].toString().contains("already_submitted"));
    EXPECT_EQ(ThePortal()->Contribution(id_).timesSubmitted, 1);
}

TEST_F(StandInPortal, LetsWhatCameBackBeReplacedAndResubmitted) {
    UploadAndSubmit();
    ThePortal()->Review(id_, Verdict::Revise);
    EXPECT_EQ(Call("GET", "batches/" + batch_)["revisable_contributions_count"], 1);
    const QJsonValue review = Call("GET", "batches/" + batch_ + "/reviews").List().at(0);
    EXPECT_EQ(review["status"], "to_revise");
    EXPECT_EQ(review["review_revision_reasons"][0]["contribution_review_id"], review["id"].toString().toInt());

    EXPECT_EQ(Call("PUT", "contributions/" + id_ + "/replace?upload_bucket=oregon").status, 200);
    EXPECT_EQ(Submit().status, 422);
    Complete({SendPart(1, Thumbnails::Painted(1, 1200))});
    EXPECT_EQ(Submit().status, 200);
    ThePortal()->ReviewAll();
    const Reply published = Call("GET", Path());
    EXPECT_EQ(published["status"], "published");
    EXPECT_EQ(published["image_width"], 1200);
    EXPECT_EQ(QImage::fromData(Send("GET", published["thumbnail_url"].toString()).body).size(), QSize(800, 533));
}

TEST_F(StandInPortal, ShowsAnAccountOnlyItsOwnAndOnlyWhileItsTokenLasts) {
    ManualClock clock;
    Start();
    CreateContribution();
    grant_ = agency_->The<SignInRelay>()->Admit(AgencySite::Quarrin);
    EXPECT_EQ(Call("GET", Path()).status, 404);
    EXPECT_EQ(Authorize(1, "x").status, 404);
    EXPECT_EQ(Call("GET", "batches?page_size=20&page=1")["items"], QJsonArray());
    EXPECT_EQ(Call("POST", "batches", {{"submission_name", "A"}, {"submission_type", "lumbre_photo"}}).status, 403);

    const QString key = std::exchange(grant_.key, SignInRelay::KeyOf(AgencySite::Lumbre));
    EXPECT_EQ(Call("GET", "accounts/me").status, 401);
    grant_.key = key;
    EXPECT_EQ(Call("GET", "accounts/me").status, 200);
    clock.Advance(3'601'000);
    EXPECT_EQ(Call("GET", "accounts/me").status, 401);
    agency_.reset();
}

TEST_F(StandInPortal, KeepsAllAcrossARestartAndReviewsByItself) {
    ManualClock clock;
    Start(Folder("agency"));
    UploadAndSubmit("first");
    ThePortal()->Review(id_, Verdict::Reject);
    const QString rejected = id_, reviews = "batches/" + batch_ + "/reviews";
    const QByteArray reviewsBefore = Call("GET", reviews).body;
    UploadAndSubmit("second");

    Start(Folder("agency"));
    ThePortal()->habits.reviewAfter = 20;
    EXPECT_EQ(Call("GET", reviews).body, reviewsBefore);
    EXPECT_EQ(ThePortal()->File(rejected), "first");
    EXPECT_EQ(Call("GET", Path())["headline"], "灯台 at dusk");
    EXPECT_EQ(Call("GET", Path())["status"], "awaiting_review");
    clock.Advance(20'000);
    EXPECT_EQ(Call("GET", Path())["status"], "published");
    CreateContribution();
    EXPECT_EQ(ThePortal()->Batches().size(), 3u) << "no ID is given twice";
    agency_.reset();
}

TEST_F(StandInPortal, PagesALargePastWithTheLatestFirst) {
    ThePortal()->Seed(AgencySite::Lumbre, 200, 100);
    QStringList ids, times;
    for (int page = 1; page <= 11; ++page)
        for (const QJsonValue batch :
             Call("GET", "batches?page_size=20&page=" + QString::number(page))["items"].toArray()) {
            ids << batch["id"].toString();
            times << batch["updated_at"].toString();
        }
    EXPECT_EQ(QSet(ids.begin(), ids.end()).size(), 200);
    EXPECT_TRUE(std::ranges::is_sorted(times, std::greater()));
    QMap<QString, int> states;
    for (const QJsonValue contribution : Call("GET", "batches/" + ids[0] + "/contributions").List())
        ++states[contribution["status"].toString()];
    EXPECT_EQ(states, (QMap<QString, int>{{"published", 80}, {"rejected", 10}, {"revisable", 10}}));
    const Reply oneMore = Call("POST", "contributions",
                               {{"submission_batch_id", ids[0]},
                                {"upload_bucket", "ireland"},
                                {"file_name", "a.jpg"},
                                {"mime_type", "image/jpeg"}});
    EXPECT_EQ(oneMore["message"], "The batch is full.");
}

TEST_F(StandInPortal, OpensItsWebSiteOnlyThroughAFormThatItGaveOut) {
    ThePortal()->Seed(AgencySite::Lumbre, 1, 3, Verdict::Accept);
    const auto site = [&](const QString& path) { return agency_->Address("portal/ui/" + path); };
    const auto post = [&](const QString& first, const QString& second) {
        const QString form =
            "authenticity_token=" + first + "&session=" + second + "&return_to=%2F&username=&password=";
        Send("POST", site("sessions"), form.toLatin1(), {{"Content-Type", "application/x-www-form-urlencoded"}});
    };
    network_.setRedirectPolicy(QNetworkRequest::ManualRedirectPolicy);
    network_.cookieJar()->setCookiesFromUrl({QNetworkCookie("locale", "en")}, QUrl(site("")));
    post("made", "up");
    EXPECT_EQ(Send("GET", site("user")).status, 302);

    const QString page = Send("GET", site("sign_in")).body;
    const auto hidden = [&](const QString& name) {
        return page.section("name=\"" + name + "\" value=\"", 1).section('"', 0, 0);
    };
    post(hidden("authenticity_token"), hidden("session"));
    const Reply activity = Send("GET", site("activity?offset=2&count=100"));
    EXPECT_EQ(activity["total"], 3);
    EXPECT_EQ(activity["assets"].toArray().size(), 1);
}

} // namespace
} // namespace Velmora
