#include "agency/Sales.h"
#include "catalogue/Assets.h"
#include "catalogue/Terms.h"
#include "previews/PageText.h"
#include "previews/SyncPreview.h"
#include "runtime/AppEvent.h"
#include "runtime/Phrase.h"
#include "submission/Batches.h"
#include "sync/Macro_GetPortfolio.h"
#include "sync/ServiceStepTest.h"

#include <gmock/gmock.h>

namespace Velmora {

namespace {

using testing::EndsWith, testing::HasSubstr, testing::IsEmpty;

/// Codes of collections with assets of Lumbre. Quarrin sells the assets of the second collection, but not of the first.
constexpr char LumbreOnlyCollection[] = "LB1", PremiumCollection[] = "TPS";

/// The code of Lumbre's collection "Brisel".
constexpr char BriselCollection[] = "MUI";

/// Also updates assets that have not changed.
constexpr bool RewriteAll = true;

/// Imports the portfolio, which means all published assets of the user, from the agency's image API. The account
/// belongs to the site Quarrin, unless the test calls UseLumbreAccount.
class PortfolioTest : public ServiceStepTest {
protected:
    /// The published assets that the image API knows.
    struct PublishedAssets {
        /// The keys are master IDs, the agency's IDs. In these tests, the IDs of videos begin with "v".
        QMap<QString, QJsonObject> byID;
        /// Assets that the search by artist name leaves out.
        QStringList missingInArtistSearch;
        /// Assets that the search by master ID leaves out too.
        QStringList missingInSearchIndex;
    };

    /// Returns an asset as the image API describes it.
    static QJsonObject MakePublishedAsset(const QString& id) {
        return {{"id", id},
                {"title", "Title " + id},
                {"artist", "Ann Example"},
                {"collection_code", BriselCollection},
                {"graphical_style", "photo"},
                {"asset_family", "creative"},
                {"city", "Oslo"},
                {"object_name", "/etc/" + id + ".jpg"},
                {"date_submitted", "2020-03-01T10:00:00Z"},
                {"keywords", QJsonArray{QJsonObject{{"keyword_id", "5"}, {"text", "Sea"}}}}};
    }

    static PublishedAssets MakePublishedAssets(const QStringList& ids) {
        PublishedAssets published;
        for (const QString& id : ids)
            published.byID[id] = MakePublishedAsset(id);
        return published;
    }

    /// Publishes assets of the artist "Ann Example" on the agency's sites. `members` replaces some of their values.
    void Publish(const QStringList& ids, const QJsonObject& members = {}) {
        for (const QString& id : ids) {
            QJsonObject& asset = published_.byID[id] = MakePublishedAsset(id);
            for (auto member = members.begin(); member != members.end(); ++member)
                asset[member.key()] = member.value();
        }
        LetAPIAnswer();
    }

    /// Makes the image API answer correctly, also after a bad answer.
    void LetAPIAnswer() { agency_.SetAnswer("images/", std::bind_front(MakeAnswer, published_)); }

    static AgencyAnswer MakeAnswer(const PublishedAssets& published, const AgencyRequest& request) {
        const bool videos = request.path.contains("videos");
        const QString kind = videos ? "videos" : "images";
        QStringList ids = request.query.queryItemValue("ids").split(',');
        if (!ids.filter("bad").isEmpty())
            return AgencyAnswer::Json("{}", 400);
        QJsonObject answer;
        if (request.path.contains("artists/")) {
            ids = published.byID.keys();
            ids.removeIf([&](const QString& id) {
                return id.startsWith('v') != videos || published.missingInArtistSearch.contains(id);
            });
            answer["result_count"] = ids.size();
            ids = ids.mid((request.query.queryItemValue("page").toInt() - 1) * 100, 100);
        }
        QJsonArray found, notFound;
        for (const QString& id : ids) {
            if (published.byID.contains(id)
                && !(request.path.contains("search/") && published.missingInSearchIndex.contains(id)))
                found << published.byID[id];
            else
                notFound << id;
        }
        answer[kind] = found;
        answer[kind + "_not_found"] = notFound;
        return MakeJsonAnswer(answer);
    }

    /// Changes the account into one of a photographer who works exclusively for the site Lumbre.
    static void UseLumbreAccount() {
        SetDomain(Literals::LumbreDomain);
        Dbs::Admin().Change([](AdminFields& f) {
            f.LumbreUserName = "ann";
            f.Roles.ReadFromKRT({"lumbre_exclusive_photo"});
        });
    }

    /// The image API returns the data of the site whose API key a request has. Sets the answers to the requests with
    /// each key.
    void SetAnswersOfSites(const QString& path, const SimulatedAgency::Handler& lumbre,
                           const SimulatedAgency::Handler& quarrin) {
        const QByteArray quarrinKey = Deployment::Current().keys.Quarrin.ApiKey.toUtf8();
        agency_.SetAnswer(path, [=](const AgencyRequest& request) {
            return request.headers.Get("Api-Key") == quarrinKey ? quarrin(request) : lumbre(request);
        });
    }

    /// Sets the assets that each site sells.
    void SetPublishedAssetsOfSites(const PublishedAssets& lumbre, const PublishedAssets& quarrin) {
        SetAnswersOfSites("images/", std::bind_front(MakeAnswer, lumbre), std::bind_front(MakeAnswer, quarrin));
    }

    /// Adds a published asset to the catalogue. Without `portalID`, it looks like an asset that an earlier import
    /// added.
    static std::shared_ptr<Asset> AddImportedAsset(const QString& masterID, const QString& portalID = {}) {
        const auto asset = std::make_shared<Asset>();
        asset->SetType(masterID.startsWith('v') ? AssetType::Video : AssetType::Photo);
        asset->SetStatus(AssetStatus::Active);
        asset->SetMasterID(masterID);
        asset->SetKRTID(portalID);
        asset->SetTitle("Mine");
        return Dbs::Assets().AddOrUpdate(asset, false);
    }

    /// Adds a published asset that was uploaded through the portal.
    static std::shared_ptr<Asset> AddUploadedAsset(const QString& masterID) {
        return AddImportedAsset(masterID, "c" + masterID);
    }

    static std::shared_ptr<Asset> FindAsset(const QString& masterID) { return Dbs::Assets().GetForMasterID(masterID); }

    static std::vector<AssetFields> CopyAssets() {
        std::vector<AssetFields> all;
        for (const auto& asset : Dbs::Assets())
            all.push_back(asset->Data());
        return all;
    }

    static QStringList MakeIDs(int from, int count, const QString& prefix = {}) {
        QStringList ids;
        for (int i = 0; i < count; ++i)
            ids << prefix + QString::number(from + i);
        return ids;
    }

    bool Import(bool includeUnchanged = false) {
        return WaitForSkippingPauses(Macros::GetPortfolio().ImportAsync(MakeSyncRun(), includeUnchanged));
    }

    /// The numbers of photos and videos that the sites sell, as the last import has stored them.
    static int GetLumbrePhotoCount() { return Dbs::Admin().Data().PortfolioCountLumbre0; }

    static int GetQuarrinPhotoCount() { return Dbs::Admin().Data().PortfolioCountQuarrin0; }

    static int GetQuarrinVideoCount() { return Dbs::Admin().Data().PortfolioCountQuarrin1; }

    /// The IDs of the assets that each site sells.
    struct AssetsOnSale {
        QStringList onLumbre, onQuarrin;
    };

    /// Imports while the sites sell these assets. Returns the text of the page about the portfolio, with "|" between
    /// its cells.
    std::string ImportAndReadPage(const AssetsOnSale& assets) {
        SetPublishedAssetsOfSites(MakePublishedAssets(assets.onLumbre), MakePublishedAssets(assets.onQuarrin));
        EXPECT_TRUE(Import());
        const std::string text = GetPageText(WaitFor(SyncPreview::AppendHTML(PreviewMode::SyncPortfolio)));
        EXPECT_EQ(CountEvents(AppEvent::SyncPreviewFailed), 0) << "the page could not be built";
        return text;
    }

    PublishedAssets published_;
};

} // namespace

TEST_F(PortfolioTest, OneKnownAssetLeadsToAllPublishedAssetsOfItsArtist) {
    // The import looks up the known asset, which tells it the artist's name, and then searches for this name. The image
    // API returns 100 photos a page.
    constexpr int PhotoCount = 250, PageCount = 3, VideoCount = 1;
    AddUploadedAsset("1000");
    Publish(MakeIDs(1000, PhotoCount));
    Publish({"v1"});
    EXPECT_TRUE(Macro_GetPortfolio::ImportNeeded());

    ASSERT_TRUE(Import());
    EXPECT_EQ(Dbs::Assets().Count(), PhotoCount + VideoCount);
    EXPECT_EQ(agency_.CountRequests("images/artists/images"), PageCount);
    EXPECT_EQ(FindAsset("v1")->Batch()->Type(), BatchType::Video);
    EXPECT_EQ(GetQuarrinVideoCount(), VideoCount) << "the number of videos was not stored";
    EXPECT_FALSE(Macro_GetPortfolio::ImportNeeded());
}

TEST_F(PortfolioTest, AnImportSendsAtMostFiveRequestsASecond) {
    constexpr int MinMsPerRequest = 200;
    AddUploadedAsset("1000");
    Publish(MakeIDs(1000, 250));
    const qint64 start = clock_.MonotonicMs();
    ASSERT_TRUE(Import());
    EXPECT_GE(clock_.MonotonicMs() - start, MinMsPerRequest * agency_.CountRequests("images/"));
}

TEST_F(PortfolioTest, WorkOfALumbreArtistWithTheSameNameIsNotImported) {
    // The import learns the user's name from an uploaded asset, and then searches for assets of this artist. The
    // account belongs to the site Quarrin. So if only the site Lumbre sells an asset, somebody else has the same name.
    const QString own = "1", workOfNamesake = "2";
    AddUploadedAsset(own);
    Publish({own});
    Publish({workOfNamesake}, {{"collection_code", LumbreOnlyCollection}});
    ASSERT_TRUE(Import());
    EXPECT_FALSE(FindAsset(workOfNamesake));
    EXPECT_EQ(CountEvents(AppEvent::SecondBrandCollectionCount), 1)
        << "the import doesn't report how many assets it has skipped";
}

TEST_F(PortfolioTest, AnImportedAssetGetsItsMetadataFromTheImageAPI) {
    // The import looks up an uploaded asset to learn the artist's name, and then finds all published assets of this
    // artist.
    AddUploadedAsset("1");
    Publish({"1", "2"});
    ASSERT_TRUE(Import());
    const auto added = FindAsset("2");
    EXPECT_EQ(added->Title(), "Title 2");
    EXPECT_EQ(added->City(), "Oslo");
    EXPECT_EQ(added->FileOrigPath(), "2.jpg") << "a folder of another computer is stored";
    EXPECT_TRUE(added->PublishedValid() && added->PublishedQUARRIN());
    EXPECT_TRUE(added->Batch()->IsPortfolio());
}

TEST_F(PortfolioTest, AnUploadedAssetKeepsItsTitleAndGetsTheNameOfItsArtist) {
    // The portal has better metadata of uploaded assets than the image API.
    const auto uploaded = AddUploadedAsset("1");
    uploaded->SetTitle("Title from the portal");
    Publish({"1"}, {{"title", "Title from the image API"}, {"artist", "Ann Example"}});
    ASSERT_TRUE(Import());
    EXPECT_EQ(uploaded->Title(), "Title from the portal");
    EXPECT_EQ(uploaded->ArtistName(), "Ann Example");
}

TEST_F(PortfolioTest, AnImportedAssetUsesAKnownTermWithoutChangingIt) {
    // The import looks up an uploaded asset to learn the artist's name, and then finds all published assets of this
    // artist.
    const auto knownTerm = std::make_shared<Term>(5, "Sea");
    knownTerm->Change([](TermFields& f) { f.LocalText = "Meer"; });
    Dbs::Terms().AddOrUpdate(knownTerm);
    AddUploadedAsset("1");
    Publish({"1", "2"}, {{"keywords", QJsonArray{QJsonObject{{"keyword_id", "5"}, {"text", "Sea"}}}}});
    ASSERT_TRUE(Import());
    EXPECT_EQ(FindAsset("2")->TermRefs().IDs, std::vector{5});
    EXPECT_EQ(Dbs::Terms()[5]->Data().LocalText, "Meer") << "the import removed the translation of the term";
}

TEST_F(PortfolioTest, ASecondImportUpdatesNothingUnlessItRewritesAllAssets) {
    // The import looks up an uploaded asset to learn the artist's name, and then finds all published assets of this
    // artist.
    constexpr int AssetCount = 3;
    AddUploadedAsset("1");
    Publish({"1", "2", "v1"});
    ASSERT_TRUE(Import());
    const auto before = CopyAssets();
    Dbs::History().Clear();

    ASSERT_TRUE(Import());
    EXPECT_TRUE(CopyAssets() == before);
    EXPECT_THAT(GetNewHistory().filter("portfolio asset "), IsEmpty());

    ASSERT_TRUE(Import(RewriteAll));
    EXPECT_EQ(GetNewHistory().filter("Updated portfolio asset ").size(), AssetCount);
}

TEST_F(PortfolioTest, AfterAnImportTheProgramKeepsTheIDsButNotTheAnswersOfTheImageAPI) {
    // The page about the portfolio needs the IDs. The answers would take too much memory. During the import, the member
    // QUARRIN contains what the API has returned for an image.
    AddUploadedAsset("1");
    Publish({"1", "2"});
    ASSERT_TRUE(Import());
    const auto importedIDs = Macros::GetPortfolio().LastImportMap();
    EXPECT_EQ(importedIDs->Count(), 2);
    for (const auto& image : importedIDs->Images())
        EXPECT_FALSE(image.QUARRIN) << "an answer is still in memory";
}

TEST_F(PortfolioTest, WithoutPublishedAssetsTheImportStartsFromTheSales) {
    Publish({"1", "v2"});
    ASSERT_TRUE(Import());
    EXPECT_EQ(agency_.CountRequests("images/"), 0)
        << "the import searched although it knows neither an asset nor a name";

    // The sold video tells the import the artist's name, and this name leads to the other asset.
    const auto sale = std::make_shared<Sale>();
    sale->Change([](SaleFields& f) {
        f.AssetMasterID = "v2";
        f.AssetType = AssetType::Video;
    });
    WaitFor(Dbs::Sales().Add({sale->SharedData()}));
    ASSERT_TRUE(Import());
    EXPECT_TRUE(FindAsset("v2"));
    EXPECT_TRUE(FindAsset("1"));
}

TEST_F(PortfolioTest, APhotoThatHasOnlyALumbreIDIsNotAddedAgain) {
    UseLumbreAccount();
    // Photos from version 2 of the program may have no master ID.
    const auto photo = AddImportedAsset("");
    photo->SetLumbreID(77);
    Publish({"1"}, {{"alternative_ids", QJsonObject{{"LumbrePhoto", "77"}}}});
    ASSERT_TRUE(Import());
    EXPECT_EQ(FindAsset("1"), photo);
    EXPECT_EQ(Dbs::Assets().Count(), 1);
}

TEST_F(PortfolioTest, APhotoIsNotMistakenForAVideoWithTheSameLumbreID) {
    UseLumbreAccount();
    // Lumbre numbers photos and videos separately.
    const auto video = AddImportedAsset("");
    video->SetType(AssetType::Video);
    video->SetLumbreID(88);
    Publish({"1"}, {{"alternative_ids", QJsonObject{{"LumbrePhoto", "88"}}}});
    ASSERT_TRUE(Import());
    EXPECT_TRUE(FindAsset("1"));
    EXPECT_NE(FindAsset("1"), video);
    EXPECT_EQ(Dbs::Assets().Count(), 2);
}

TEST_F(PortfolioTest, AnImportKeepsUnsentEditsOfAnAsset) {
    const auto edited = AddImportedAsset("1");
    edited->SetTitle("Edited title");
    // This flag says that the asset has edits that the agency doesn't know yet.
    edited->SetStockDirty(true);
    Publish({"1"});
    ASSERT_TRUE(Import(RewriteAll));
    EXPECT_EQ(edited->Title(), "Edited title");
    EXPECT_TRUE(edited->StockDirty());
    EXPECT_TRUE(edited->PublishedQUARRIN()) << "the import skipped the edited asset";
}

TEST_F(PortfolioTest, AnImportUpdatesTheTitleOfAnAssetButKeepsThePathOfItsFile) {
    const auto asset = AddImportedAsset("1");
    asset->SetFileOrigPath("/home/ann/1.jpg");
    Publish({"1"}, {{"title", "New title"}, {"object_name", "other.jpg"}});
    ASSERT_TRUE(Import(RewriteAll));
    EXPECT_EQ(asset->Title(), "New title");
    EXPECT_EQ(asset->FileOrigPath(), "/home/ann/1.jpg");
}

TEST_F(PortfolioTest, ABadAnswerToAnyRequestChangesNoAsset) {
    AddUploadedAsset("1");
    AddUploadedAsset("v1");
    Publish({"1", "2", "v1"});
    ASSERT_TRUE(Import());
    const auto before = CopyAssets();
    const auto importedOn = Dbs::Admin().Data().PortfolioImportedOn;
    for (const QString path : {"images/images", "images/videos", "images/artists/images", "images/artists/videos"})
        for (const auto& [label, badAnswer] : MakeBadAnswers()) {
            SCOPED_TRACE(path.toStdString() + ": " + label);
            LetAPIAnswer();
            agency_.SetAnswer(path, badAnswer);
            Dbs::History().Clear();
            EXPECT_FALSE(Import());
            EXPECT_TRUE(CopyAssets() == before);
            EXPECT_TRUE(HasNewErrorInHistory());
            EXPECT_EQ(Dbs::Admin().GetMainQuarrinArtistName(), "Ann Example") << "the artist's name was lost";
            EXPECT_FALSE(Macros::GetPortfolio().LastImportMap()) << "the failed import has a result";
            EXPECT_FALSE(Macros::GetPortfolio().Running());
        }
    EXPECT_EQ(Dbs::Admin().Data().PortfolioImportedOn, importedOn) << "a failed import counts as successful";
}

TEST_F(PortfolioTest, AnImportSkipsUpToNineAssetsWhoseIDsTheImageAPIRefuses) {
    // The API refuses each request with an ID that begins with "bad". After a refusal, the import requests the assets
    // one by one. After ten refusals it gives up, since the IDs are hardly the reason then.
    for (const QString& id : MakeIDs(1, 9, "bad") + QStringList{"1"})
        AddUploadedAsset(id);
    Publish({"1"});
    ASSERT_TRUE(Import());
    EXPECT_EQ(CountEvents(AppEvent::PortfolioAssetSkipped), 9);
    EXPECT_TRUE(FindAsset("1")->PublishedValid());
    EXPECT_FALSE(FindAsset("bad1")->PublishedValid()) << "the program claims to know whether this asset is published";

    AddUploadedAsset("bad10");
    EXPECT_FALSE(Import());
}

TEST_F(PortfolioTest, TheHistoryListsAssetsThatAreNoLongerOnSale) {
    // The agency has accepted three assets, but sells only the first one now.
    for (const char* id : {"1", "3", "20"})
        AddUploadedAsset(id);
    Publish({"1"});
    ASSERT_TRUE(Import());
    const QStringList history = GetNewHistory();
    // The IDs are sorted as texts, not as numbers.
    const QString idsOfTheOthers = "20,3";
    EXPECT_TRUE(history.contains("2 assets are not on the website: | " + idsOfTheOthers))
        << qPrintable(history.join('\n'));
    EXPECT_TRUE(FindAsset("3")->PublishedValid()) << "the program doesn't know whether the asset is on sale";
    EXPECT_FALSE(FindAsset("3")->PublishedQUARRIN()) << "the asset is still marked as on sale";
}

TEST_F(PortfolioTest, TheHistoryListsAssetsThatAreMissingFromTheSearchIndex) {
    // The agency sells all these assets, but the search by artist name leaves them out. So the import looks each of
    // them up in the search index. Only the last photo is missing there, too.
    constexpr int FirstID = 100, PhotoCount = 60;
    const QStringList photos = MakeIDs(FirstID, PhotoCount);
    const QString editorialVideo = "v1", missingPhoto = photos.back();
    published_.missingInArtistSearch = photos + QStringList{editorialVideo};
    published_.missingInSearchIndex = {missingPhoto};
    for (const QString& id : published_.missingInArtistSearch)
        AddUploadedAsset(id);
    FindAsset(editorialVideo)->SetType(AssetType::EditorialVideo);
    Publish(published_.missingInArtistSearch);
    ASSERT_TRUE(Import());
    const QStringList history = GetNewHistory();
    EXPECT_TRUE(history.contains("1 asset is missing from the search index: | " + missingPhoto))
        << qPrintable(history.join('\n'));

    // A request can contain up to 50 IDs. Editorial videos have a search of their own.
    constexpr int RequestsForPhotos = 2, RequestsForEditorialVideos = 1;
    EXPECT_EQ(agency_.CountRequests("images/search/images"), RequestsForPhotos);
    EXPECT_EQ(agency_.CountRequests("images/search/videos/editorial"), RequestsForEditorialVideos);
}

TEST_F(PortfolioTest, AFailedRequestToTheSearchIndexReportsNoAssetAsMissing) {
    // The import first searches for the artist's name. If this search leaves out an asset, as here, the import also
    // looks it up in the search index. It needs that only to list in the history which assets customers can't find.
    published_.missingInArtistSearch = {"1"};
    AddUploadedAsset("1");
    Publish({"1"});
    const QByteArray answerWithoutAssets = "{}";
    SetJsonAnswer("images/search/", answerWithoutAssets);
    EXPECT_TRUE(Import()) << "the import failed, although this request only serves the history";
    EXPECT_TRUE(HasNewErrorInHistory());
    EXPECT_THAT(Macros::GetPortfolio().LastFindings().MissingInSearchIndexIDs, IsEmpty());
}

TEST_F(PortfolioTest, TheImportForALumbreAccountSearchesForItsUserNameAndCountsThePhotos) {
    // The agency's other site, Quarrin, also sells one of the two photos.
    UseLumbreAccount();
    const PublishedAssets onLumbre = MakePublishedAssets({"1", "2"}), onQuarrin = MakePublishedAssets({"1"});
    SetPublishedAssetsOfSites(onLumbre, onQuarrin);
    ASSERT_TRUE(Import());
    EXPECT_EQ(GetLastRequest("images/artists/").query.queryItemValue("artist_name"),
              Dbs::Admin().Data().LumbreUserName);
    EXPECT_EQ(GetLumbrePhotoCount(), 2);
}

TEST_F(PortfolioTest, ALumbreAccountGetsTheTypesAndCollectionsOfItsAssetsFromLumbre) {
    // Quarrin also sells this account's work. For the same asset, it names another type and another collection.
    UseLumbreAccount();
    PublishedAssets atLumbre = MakePublishedAssets({"1"}), atQuarrin = atLumbre;
    atLumbre.byID["1"]["graphical_style"] = "illustration";
    atQuarrin.byID["1"]["graphical_style"] = "photo";
    atLumbre.byID["1"]["collection_code"] = BriselCollection;
    atQuarrin.byID["1"]["collection_code"] = PremiumCollection;
    SetPublishedAssetsOfSites(atLumbre, atQuarrin);
    ASSERT_TRUE(Import());
    EXPECT_EQ(FindAsset("1")->Type(), AssetType::Illustration);
    EXPECT_EQ(FindAsset("1")->RawLumbreCollection(), AssetLumbreCollection::Brisel);
}

TEST_F(PortfolioTest, TheCollectionShowsWhetherQuarrinAlsoSellsAnAssetOfLumbre) {
    // The image API returns all assets of Lumbre for Quarrin's key, too, even those that Quarrin doesn't sell.
    UseLumbreAccount();
    PublishedAssets atLumbre = MakePublishedAssets({"1", "2"}), atQuarrin = atLumbre;
    atQuarrin.byID["1"]["collection_code"] = PremiumCollection;
    atQuarrin.byID["2"]["collection_code"] = LumbreOnlyCollection;
    SetPublishedAssetsOfSites(atLumbre, atQuarrin);
    ASSERT_TRUE(Import());
    EXPECT_TRUE(FindAsset("1")->PublishedLUMBRE());
    EXPECT_TRUE(FindAsset("1")->PublishedQUARRIN());
    EXPECT_TRUE(FindAsset("2")->PublishedLUMBRE());
    EXPECT_FALSE(FindAsset("2")->PublishedQUARRIN());
}

TEST_F(PortfolioTest, TheNumbersOfAssetsOnQuarrinAreReadFromItsWebSite) {
    // Quarrin also sells the work of this Lumbre account. Its web site says how many photos there are, but has no
    // number of videos at the moment.
    UseLumbreAccount();
    AddUploadedAsset("1");
    Publish({"1"});
    agency_.SetAnswer("quarrin/portfolio/photos", AgencyAnswer::Html(R"(<div data-result-count="1,234">)"));
    agency_.SetAnswer("quarrin/portfolio/videos", AgencyAnswer::Html("<p>Back soon"));
    ASSERT_TRUE(Import());
    constexpr int Unknown = -1;
    EXPECT_EQ(GetQuarrinPhotoCount(), 1234);
    EXPECT_EQ(GetQuarrinVideoCount(), Unknown);
}

TEST_F(PortfolioTest, AFailedRequestDoesNotEndTheImportBeforeTheParallelRequestHasFinished) {
    // For a Lumbre account, the import sends each request twice at the same time, with the API keys of both sites. Both
    // answers go into the same object, which is deleted after the import. If the import ended after the first failure,
    // the other answer could crash the program.
    UseLumbreAccount();
    AddUploadedAsset("1");
    const auto answerNever = [](const AgencyRequest&) { return AgencyAnswer::Stall(); };
    const auto answerNonsense = [](const AgencyRequest&) { return AgencyAnswer::Nonsense(); };
    SetAnswersOfSites("images/images", answerNever, answerNonsense);
    auto import = Macros::GetPortfolio().ImportAsync(MakeSyncRun(), !RewriteAll);
    ASSERT_TRUE(RunUntil([&] { return CountEvents(AppEvent::AnswerUnreadable) > 0; }));
    ProcessDueEvents();
    EXPECT_FALSE(import.isReady()) << "the import doesn't wait for the other request";

    // The other request never gets an answer. So cancel the import to end it.
    stop_.request_stop();
    EXPECT_THROW(WaitFor(std::move(import)), TaskCancelled);
    EXPECT_EQ(GetNewHistory().back(), "Importing the portfolio | Canceled");
}

TEST_F(PortfolioTest, ThePortfolioPageHasNoEarlierNumbersAfterTheFirstImport) {
    // The page compares the last two imports, so the column "Before" is still empty. "Assets found" counts all accepted
    // assets of the catalogue, even those that no site sells at the moment, here the third one.
    UseLumbreAccount();
    for (const char* id : {"1", "2", "3"})
        AddUploadedAsset(id);
    const std::string page = ImportAndReadPage({.onLumbre = {"1", "2"}, .onQuarrin = {"1"}});
    EXPECT_THAT(page, HasSubstr("|Before|Now|+/-|"
                                "Assets found|–|3|"
                                "Published on Lumbre|–|2|"
                                "Published on Quarrin|–|1|"));
    // Before this import, the program didn't know which of the three assets are on sale. So the page lists them all.
    constexpr int AssetCount = 3;
    EXPECT_THAT(page, HasSubstr(Env::rsc(Phrase::PublishingStatusNowKnown, AssetCount).toStdString()));
}

TEST_F(PortfolioTest, ThePortfolioPageComparesTheLastTwoImports) {
    UseLumbreAccount();
    AddUploadedAsset("1")->SetTitle("Only on Lumbre now");
    AddUploadedAsset("2")->SetTitle("<b>Withdrawn</b>");
    AddUploadedAsset("3")->SetTitle("Newly published");
    ImportAndReadPage({.onLumbre = {"1", "2"}, .onQuarrin = {"1"}});
    // The catalogue lacks the fourth asset, so the second import adds it. The page lists this asset as newly found, and
    // not also as newly published. "Assets found" counts all accepted assets of the catalogue, even those that no site
    // sells at the moment: three before, and four now. "No longer published" lists what has changed since the first
    // import, and "Not published" what is missing now.
    const std::string page = ImportAndReadPage({.onLumbre = {"1", "3", "4"}, .onQuarrin = {"3"}});
    EXPECT_THAT(page, EndsWith("|Assets found|3|4|+1"
                               "|Published on Lumbre|2|3|+1"
                               "|Published on Quarrin|1|1|0"
                               "|More Information"
                               "|Newly found: 1|4|Title 4"
                               "|Newly published on Lumbre: 1|3|Newly published"
                               "|Newly published on Quarrin: 1|3|Newly published"
                               "|No longer published on Lumbre: 1|2|&lt;b&gt;Withdrawn&lt;/b&gt;"
                               "|No longer published on Quarrin: 1|1|Only on Lumbre now"
                               "|Not published on Lumbre: 1|2|&lt;b&gt;Withdrawn&lt;/b&gt;"
                               "|Published on Quarrin: 1|3|Newly published"
                               "|These figures cover only the assets in your catalog.|"));
}

TEST_F(PortfolioTest, ThePortfolioPageListsOnlyTheFirst250NewAssets) {
    // The assets have the IDs 1000 to 1259. So 1249 is the ID of the 250th.
    constexpr int FirstID = 1000, Count = 260;
    UseLumbreAccount();
    const std::string page = ImportAndReadPage({.onLumbre = MakeIDs(FirstID, Count), .onQuarrin = {}});
    EXPECT_THAT(page, HasSubstr("|Newly found: 260|"));
    EXPECT_THAT(page, HasSubstr("|Title 1249|(only the first 250"));
}

} // namespace Velmora
