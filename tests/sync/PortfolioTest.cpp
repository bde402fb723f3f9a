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

/// Codes of collections with assets of Lumbre. Quarrin sells the assets of the second collection, but not of the first.
constexpr char LumbreOnlyCollection[] = "LB1", PremiumCollection[] = "TPS";

class PortfolioTest : public ServiceStepTest {
protected:
    /// The assets that the image API returns.
    struct Offer {
        /// The keys are master IDs. In this test, the IDs of videos begin with "v".
        QMap<QString, QJsonObject> assets;
        /// Assets that the search by artist name leaves out.
        QStringList missingInArtistSearch;
        /// Assets that the search by master ID leaves out too.
        QStringList missingInSearchIndex;
    };

    static QJsonObject MakeHit(const QString& id) {
        return {{"id", id},
                {"title", "Title " + id},
                {"artist", "Ann Example"},
                {"collection_code", "MUI"},
                {"graphical_style", "photo"},
                {"asset_family", "creative"},
                {"city", "Oslo"},
                {"object_name", "/etc/" + id + ".jpg"},
                {"date_submitted", "2020-03-01T10:00:00Z"},
                {"keywords", QJsonArray{QJsonObject{{"keyword_id", "5"}, {"text", "Sea"}}}}};
    }

    void Publish(const QStringList& ids) {
        for (const QString& id : ids)
            offer_.assets[id] = MakeHit(id);
        Serve();
    }

    void Serve() { agency_.SetAnswer("images/", std::bind_front(MakeAnswer, offer_)); }

    static AgencyAnswer MakeAnswer(const Offer& offer, const AgencyRequest& request) {
        const bool videos = request.path.contains("videos");
        const QString kind = videos ? "videos" : "images";
        QStringList ids = request.query.queryItemValue("ids").split(',');
        if (!ids.filter("bad").isEmpty())
            return AgencyAnswer::Json("{}", 400);
        QJsonObject answer;
        if (request.path.contains("artists/")) {
            ids = offer.assets.keys();
            ids.removeIf([&](const QString& id) {
                return id.startsWith('v') != videos || offer.missingInArtistSearch.contains(id);
            });
            answer["result_count"] = ids.size();
            ids = ids.mid((request.query.queryItemValue("page").toInt() - 1) * 100, 100);
        }
        QJsonArray found, notFound;
        for (const QString& id : ids) {
            if (offer.assets.contains(id)
                && !(request.path.contains("search/") && offer.missingInSearchIndex.contains(id)))
                found << offer.assets[id];
            else
                notFound << id;
        }
        answer[kind] = found;
        answer[kind + "_not_found"] = notFound;
        return MakeJsonAnswer(answer);
    }

    /// Adds a published asset to the catalogue. Without `portalID`, it looks like an asset that an earlier import
    /// added.
    static std::shared_ptr<Asset> AddAsset(const QString& masterID, const QString& portalID = {}) {
        const auto asset = std::make_shared<Asset>();
        asset->SetType(masterID.startsWith('v') ? AssetType::Video : AssetType::Photo);
        asset->SetStatus(AssetStatus::Active);
        asset->SetMasterID(masterID);
        asset->SetKRTID(portalID);
        asset->SetTitle("Mine");
        return Dbs::Assets().AddOrUpdate(asset, false);
    }

    /// Adds a published asset that was uploaded through the portal.
    static std::shared_ptr<Asset> AddContribution(const QString& masterID) {
        return AddAsset(masterID, "c" + masterID);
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

    bool Import(bool rewriteAll = false) {
        return WaitForSkippingPauses(Macros::GetPortfolio().ImportAsync(MakeSyncRun(), rewriteAll));
    }

    Offer offer_;
};

} // namespace

TEST_F(PortfolioTest, OneKnownAssetLeadsToAllPublishedAssetsOfTheArtist) {
    // The API returns 100 photos a page.
    constexpr int PhotoCount = 250, PageCount = 3, AssetCount = PhotoCount + 1;
    AddContribution("1000");
    Publish(MakeIDs(1000, PhotoCount) << "v1");
    offer_.assets["9"] = MakeHit("9");
    offer_.assets["9"]["collection_code"] = LumbreOnlyCollection;
    Serve();
    const auto knownTerm = std::make_shared<Term>(5, "Sea");
    knownTerm->Change([](TermFields& f) { f.LocalText = "Meer"; });
    Dbs::Terms().AddOrUpdate(knownTerm);
    EXPECT_TRUE(Macro_GetPortfolio::ImportNeeded());

    const qint64 start = clock_.MonotonicMs();
    ASSERT_TRUE(Import());
    EXPECT_GE(clock_.MonotonicMs() - start, 200 * agency_.CountRequests("images/"))
        << "there were more than five requests a second";
    EXPECT_EQ(Dbs::Assets().Count(), AssetCount);
    EXPECT_FALSE(FindAsset("9")) << "work of another artist with the same name was imported";
    EXPECT_EQ(CountEvents(AppEvent::SecondBrandCollectionCount), 1);
    EXPECT_EQ(agency_.CountRequests("images/artists/images"), PageCount);
    EXPECT_FALSE(Macro_GetPortfolio::ImportNeeded());
    EXPECT_EQ(Dbs::Admin().Data().PortfolioCountQuarrin1, 1);

    const auto addedAsset = FindAsset("1249");
    EXPECT_EQ(addedAsset->Title() + ' ' + addedAsset->City() + ' ' + addedAsset->FileOrigPath(),
              "Title 1249 Oslo 1249.jpg");
    EXPECT_TRUE(addedAsset->Batch()->IsPortfolio() && addedAsset->PublishedValid() && addedAsset->PublishedQUARRIN());
    EXPECT_EQ(addedAsset->TermRefs().IDs, std::vector{5});
    EXPECT_EQ(Dbs::Terms()[5]->Data().LocalText, "Meer") << "the import changed a known term";
    EXPECT_EQ(FindAsset("v1")->Batch()->Type(), BatchType::Video);
    EXPECT_EQ(FindAsset("1000")->Title() + ' ' + FindAsset("1000")->ArtistName(), "Mine Ann Example");
    EXPECT_EQ(Macros::GetPortfolio().LastImportMap()->Count(), AssetCount);
    EXPECT_FALSE(Macros::GetPortfolio().LastImportMap()->Images().back().QUARRIN)
        << "the answers of the image API stay in memory";

    const auto before = CopyAssets();
    TakeHistory();
    ASSERT_TRUE(Import());
    EXPECT_TRUE(CopyAssets() == before);
    EXPECT_EQ(TakeHistory().filter("portfolio asset "), QStringList());
    ASSERT_TRUE(Import(true));
    EXPECT_EQ(TakeHistory().filter("Updated portfolio asset ").size(), AssetCount);
}

TEST_F(PortfolioTest, WithoutPublishedAssetsTheImportStartsFromTheSales) {
    Publish({"1", "v2"});
    ASSERT_TRUE(Import());
    EXPECT_EQ(agency_.CountRequests("images/"), 0);

    const auto sale = std::make_shared<Sale>();
    sale->Change([](SaleFields& f) {
        f.AssetMasterID = "v2";
        f.AssetType = AssetType::Video;
    });
    WaitFor(Dbs::Sales().Add({sale->SharedData()}));
    ASSERT_TRUE(Import());
    EXPECT_TRUE(FindAsset("1") && FindAsset("v2"));
}

TEST_F(PortfolioTest, APhotoThatHasOnlyALumbreIDIsNotAddedAgain) {
    SetDomain(Literals::LumbreDomain);
    Dbs::Admin().Change([](AdminFields& f) { f.LumbreUserName = "ann"; });
    const auto photo = AddAsset(""), video = AddAsset("");
    photo->SetLumbreID(77);
    video->SetLumbreID(88);
    video->SetType(AssetType::Video);
    Publish({"1", "2"});
    offer_.assets["1"]["alternative_ids"] = QJsonObject{{"LumbrePhoto", "77"}};
    offer_.assets["2"]["alternative_ids"] = QJsonObject{{"LumbrePhoto", "88"}};
    Serve();
    ASSERT_TRUE(Import());
    EXPECT_EQ(FindAsset("1"), photo);
    EXPECT_NE(FindAsset("2"), video) << "a photo was taken for the video with the same Lumbre ID";
    EXPECT_EQ(Dbs::Assets().Count(), 3);
}

TEST_F(PortfolioTest, UnsentEditsAndThePathOfTheFileAreKept) {
    const auto edited = AddAsset("1");
    edited->SetStockDirty(true);
    AddAsset("2")->SetFileOrigPath("/home/ann/2.jpg");
    Publish({"1", "2"});
    ASSERT_TRUE(Import(true));
    EXPECT_EQ(edited->Title(), "Mine") << "the import replaced an unsent edit";
    EXPECT_TRUE(edited->StockDirty() && edited->PublishedQUARRIN());
    EXPECT_EQ(FindAsset("2")->Title() + ' ' + FindAsset("2")->FileOrigPath(), "Title 2 /home/ann/2.jpg")
        << "the title is not that of the image API, or the path was replaced";
}

TEST_F(PortfolioTest, ABadAnswerToAnyRequestChangesNoAsset) {
    AddContribution("1");
    AddContribution("v1");
    Publish({"1", "2", "v1"});
    ASSERT_TRUE(Import());
    const auto before = CopyAssets();
    const auto importedOn = Dbs::Admin().Data().PortfolioImportedOn;
    for (const QString path : {"images/images", "images/videos", "images/artists/images", "images/artists/videos"})
        for (const AgencyAnswer& badAnswer : BadAnswers()) {
            Serve();
            agency_.SetAnswer(path, badAnswer);
            TakeHistory();
            EXPECT_FALSE(Import());
            EXPECT_TRUE(CopyAssets() == before && HasErrorInTakenHistory())
                << qPrintable(path) << ' ' << badAnswer.body.data();
            EXPECT_EQ(Dbs::Admin().GetMainQuarrinArtistName(), "Ann Example");
            EXPECT_FALSE(Macros::GetPortfolio().LastImportMap() || Macros::GetPortfolio().Running());
        }
    EXPECT_EQ(Dbs::Admin().Data().PortfolioImportedOn, importedOn);
}

TEST_F(PortfolioTest, APageIsImportedDespiteNineRefusedIDsButNotDespiteTen) {
    // The API refuses each request with one of these IDs.
    for (const QString& id : MakeIDs(1, 9, "bad") + QStringList{"1"})
        AddContribution(id);
    Publish({"1"});
    ASSERT_TRUE(Import());
    EXPECT_EQ(CountEvents(AppEvent::PortfolioAssetSkipped), 9);
    EXPECT_TRUE(FindAsset("1")->PublishedValid() && !FindAsset("bad1")->PublishedValid());
    AddContribution("bad10");
    EXPECT_FALSE(Import());
}

TEST_F(PortfolioTest, TheHistoryListsAssetsThatCustomersCannotFind) {
    for (const QString& id : MakeIDs(100, 60) + QStringList{"3", "20", "v1"})
        AddContribution(id);
    FindAsset("v1")->SetType(AssetType::EditorialVideo);
    offer_.missingInArtistSearch = MakeIDs(100, 60) << "v1";
    offer_.missingInSearchIndex = {"159"};
    Publish(offer_.missingInArtistSearch);
    ASSERT_TRUE(Import());
    EXPECT_EQ(agency_.CountRequests("images/search/images"), 2) << "a search takes 50 IDs";
    EXPECT_EQ(agency_.CountRequests("images/search/videos/editorial"), 1);
    const QStringList history = TakeHistory();
    EXPECT_TRUE(history.contains("2 assets are not on the website: | 20,3")) << qPrintable(history.join('\n'));
    EXPECT_TRUE(history.contains("1 asset is missing from the search index: | 159"));
    EXPECT_TRUE(FindAsset("3")->PublishedValid() && !FindAsset("3")->PublishedQUARRIN());

    SetJsonAnswer("images/search/", "{}");
    EXPECT_TRUE(Import());
    EXPECT_TRUE(HasErrorInTakenHistory());
    EXPECT_EQ(Macros::GetPortfolio().LastFindings().MissingInSearchIndexIDs, QStringList());
}

TEST_F(PortfolioTest, ALumbreAccountUsesTheAPIKeysOfBothSites) {
    SetDomain(Literals::LumbreDomain);
    Dbs::Admin().Change([](AdminFields& f) {
        f.LumbreUserName = "ann";
        f.Roles.ReadFromKRT({"lumbre_exclusive_photo"});
    });
    AddContribution("1");
    Publish({"1", "2"});
    Offer atAgency = offer_;
    atAgency.assets["1"]["collection_code"] = PremiumCollection;
    atAgency.assets["2"]["collection_code"] = LumbreOnlyCollection;
    offer_.assets["1"]["graphical_style"] = "illustration";
    const QByteArray agencyKey = Deployment::Current().keys.Quarrin.ApiKey.toUtf8();
    agency_.SetAnswer("images/", [=, atBrand = offer_](const AgencyRequest& request) {
        return MakeAnswer(request.headers.Get("Api-Key") == agencyKey ? atAgency : atBrand, request);
    });
    agency_.SetAnswer("quarrin/portfolio/photos", AgencyAnswer::Html(R"(<div data-result-count="1,234">)"));
    agency_.SetAnswer("quarrin/portfolio/videos", AgencyAnswer::Html("<p>Back soon"));

    ASSERT_TRUE(Import());
    EXPECT_EQ(GetLastRequest("images/artists/").query.queryItemValue("artist_name"), "ann");
    EXPECT_EQ(FindAsset("1")->Type(), AssetType::Illustration);
    EXPECT_TRUE(FindAsset("1")->PublishedLUMBRE() && FindAsset("1")->PublishedQUARRIN());
    EXPECT_TRUE(FindAsset("2")->PublishedLUMBRE() && !FindAsset("2")->PublishedQUARRIN());
    EXPECT_EQ(FindAsset("2")->RawLumbreCollection(), AssetLumbreCollection::Brisel);
    const AdminFields& account = Dbs::Admin().Data();
    EXPECT_EQ(std::tuple(account.PortfolioCountLumbre0, account.PortfolioCountQuarrin0, account.PortfolioCountQuarrin1),
              std::tuple(2, 1234, -1));

    // The request with one key fails while the other request is still waiting for its answer.
    agency_.SetAnswer("images/images", [=](const AgencyRequest& request) {
        return request.headers.Get("Api-Key") == agencyKey ? AgencyAnswer::Nonsense() : AgencyAnswer::Stall();
    });
    auto import = Macros::GetPortfolio().ImportAsync(MakeSyncRun(), false);
    ASSERT_TRUE(RunUntil([&] { return CountEvents(AppEvent::AnswerUnreadable) > 0; }));
    ProcessDueEvents();
    EXPECT_FALSE(import.isReady()) << "the import did not wait for its second request";
    stop_.request_stop();
    EXPECT_THROW(WaitFor(std::move(import)), TaskCancelled);
    EXPECT_EQ(TakeHistory().back(), "Importing the portfolio | Canceled");
}

TEST_F(PortfolioTest, ThePortfolioPageShowsWhatTheImportHasChanged) {
    SetDomain(Literals::LumbreDomain);
    Dbs::Admin().Change([](AdminFields& f) {
        f.LumbreUserName = "ann";
        f.Roles.ReadFromKRT({"lumbre_exclusive_photo"});
    });
    const auto import = [&](const QStringList& atLumbre, const QStringList& atQuarrin) {
        Offer brand, agency;
        for (const QString& id : atLumbre)
            brand.assets[id] = MakeHit(id);
        for (const QString& id : atQuarrin)
            agency.assets[id] = MakeHit(id);
        const QByteArray agencyKey = Deployment::Current().keys.Quarrin.ApiKey.toUtf8();
        agency_.SetAnswer("images/", [=](const AgencyRequest& request) {
            return MakeAnswer(request.headers.Get("Api-Key") == agencyKey ? agency : brand, request);
        });
        EXPECT_TRUE(Import());
        return GetPageText(WaitFor(SyncPreview::AppendHTML(PreviewMode::SyncPortfolio)));
    };
    using testing::EndsWith, testing::HasSubstr;
    for (const char* id : {"1", "2", "3"})
        AddContribution(id)->SetTitle(id[0] == '2' ? "<b>" : "Mine");

    const std::string first = import({"1", "2"}, {"1"});
    EXPECT_THAT(first, HasSubstr("|Before|Now|+/-|Assets found|–|3|Published on Lumbre|–|2|Published on Quarrin|–|1|"));
    EXPECT_THAT(first, HasSubstr(Env::rsc(Phrase::PublishingStatusNowKnown, 3).toStdString()));

    EXPECT_THAT(import({"1", "3", "4"}, {"3"}),
                EndsWith("|Assets found|3|4|+1|Published on Lumbre|2|3|+1|Published on Quarrin|1|1|0|More Information"
                         "|Newly found: 1|4|Title 4"
                         "|Newly published on Lumbre: 1|3|Mine|Newly published on Quarrin: 1|3|Mine"
                         "|No longer published on Lumbre: 1|2|&lt;b&gt;|No longer published on Quarrin: 1|1|Mine"
                         "|Not published on Lumbre: 1|2|&lt;b&gt;|Published on Quarrin: 1|3|Mine"
                         "|These figures cover only the assets in your catalog.|"));

    const std::string many = import(MakeIDs(1000, 260), {});
    EXPECT_THAT(many, testing::AllOf(HasSubstr("|Newly found: 260|"), HasSubstr("|Title 1249|(only the first 250")));
    EXPECT_EQ(CountEvents(AppEvent::SyncPreviewFailed), 0);
}

} // namespace Velmora
