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

class PortfolioTest : public ServiceStepTest {
protected:
    /// What the agency has, by master ID. IDs that begin with "v" are videos.
    struct Offer {
        QMap<QString, QJsonObject> assets;
        /// The artist search doesn't give these; of them, the search by ID doesn't give the second kind.
        QStringList unlisted, unindexed;
    };

    static QJsonObject Hit(const QString& id) {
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
            offer_.assets[id] = Hit(id);
        Serve();
    }

    void Serve() { agency_.SetAnswer("images/", std::bind_front(AnswerAbout, offer_)); }

    static AgencyAnswer AnswerAbout(const Offer& offer, const AgencyRequest& request) {
        const bool videos = request.path.contains("videos");
        const QString kind = videos ? "videos" : "images";
        QStringList ids = request.query.queryItemValue("ids").split(',');
        if (!ids.filter("bad").isEmpty())
            return AgencyAnswer::Json("{}", 400);
        QJsonObject answer;
        if (request.path.contains("artists/")) {
            ids = offer.assets.keys();
            ids.removeIf(
                [&](const QString& id) { return id.startsWith('v') != videos || offer.unlisted.contains(id); });
            answer["result_count"] = ids.size();
            ids = ids.mid((request.query.queryItemValue("page").toInt() - 1) * 100, 100);
        }
        QJsonArray found, notFound;
        for (const QString& id : ids) {
            if (offer.assets.contains(id) && !(request.path.contains("search/") && offer.unindexed.contains(id)))
                found << offer.assets[id];
            else
                notFound << id;
        }
        answer[kind] = found;
        answer[kind + "_not_found"] = notFound;
        return MakeJsonAnswer(answer);
    }

    static std::shared_ptr<Asset> Contribution(const QString& masterID, const QString& portalID = "c") {
        const auto asset = std::make_shared<Asset>();
        asset->SetType(masterID.startsWith('v') ? AssetType::Video : AssetType::Photo);
        asset->SetStatus(AssetStatus::Active);
        asset->SetMasterID(masterID);
        asset->SetKRTID(portalID.isEmpty() ? portalID : portalID + masterID);
        asset->SetTitle("Mine");
        return Dbs::Assets().AddOrUpdate(asset, false);
    }

    static std::shared_ptr<Asset> Stored(const QString& masterID) { return Dbs::Assets().GetForMasterID(masterID); }

    static std::vector<AssetFields> Catalogue() {
        std::vector<AssetFields> all;
        for (const auto& asset : Dbs::Assets())
            all.push_back(asset->Data());
        return all;
    }

    static QStringList Numbers(int from, int count, const QString& prefix = {}) {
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
    Contribution("1000");
    Publish(Numbers(1000, 250) << "v1");
    offer_.assets["9"] = Hit("9");
    offer_.assets["9"]["collection_code"] = "LB1";
    Serve();
    const auto known = std::make_shared<Term>(5, "Sea");
    known->Change([](TermFields& f) { f.LocalText = "Meer"; });
    Dbs::Terms().AddOrUpdate(known);
    EXPECT_TRUE(Macro_GetPortfolio::ImportNeeded());

    const qint64 start = clock_.MonotonicMs();
    ASSERT_TRUE(Import());
    EXPECT_GE(clock_.MonotonicMs() - start, 200 * agency_.CountRequests("images/"));
    EXPECT_EQ(Dbs::Assets().Count(), 251);
    EXPECT_FALSE(Stored("9")) << "a namesake at the second brand";
    EXPECT_EQ(CountEvents(AppEvent::SecondBrandCollectionCount), 1);
    EXPECT_EQ(agency_.CountRequests("images/artists/images"), 3);
    EXPECT_FALSE(Macro_GetPortfolio::ImportNeeded());
    EXPECT_EQ(Dbs::Admin().Data().PortfolioCountQuarrin1, 1);

    const auto found = Stored("1249");
    EXPECT_EQ(found->Title() + ' ' + found->City() + ' ' + found->FileOrigPath(), "Title 1249 Oslo 1249.jpg");
    EXPECT_TRUE(found->Batch()->IsPortfolio() && found->PublishedValid() && found->PublishedQUARRIN());
    EXPECT_EQ(found->TermRefs().IDs, std::vector{5});
    EXPECT_EQ(Dbs::Terms()[5]->Data().LocalText, "Meer");
    EXPECT_EQ(Stored("v1")->Batch()->Type(), BatchType::Video);
    EXPECT_EQ(Stored("1000")->Title() + ' ' + Stored("1000")->ArtistName(), "Mine Ann Example");
    EXPECT_EQ(Macros::GetPortfolio().LastImportMap()->Count(), 251);
    EXPECT_FALSE(Macros::GetPortfolio().LastImportMap()->Images().back().QUARRIN) << "it is kept all day";

    const auto before = Catalogue();
    TakeHistory();
    ASSERT_TRUE(Import());
    EXPECT_TRUE(Catalogue() == before);
    EXPECT_EQ(TakeHistory().filter("portfolio asset "), QStringList());
    ASSERT_TRUE(Import(true));
    EXPECT_EQ(TakeHistory().filter("Updated portfolio asset ").size(), 251);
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
    EXPECT_TRUE(Stored("1") && Stored("v2"));
}

TEST_F(PortfolioTest, APhotoThatHasOnlyALumbreIDIsNotAddedAgain) {
    SetDomain(Literals::LumbreDomain);
    Dbs::Admin().Change([](AdminFields& f) { f.LumbreUserName = "ann"; });
    const auto photo = Contribution("", ""), video = Contribution("", "");
    photo->SetLumbreID(77);
    video->SetLumbreID(88);
    video->SetType(AssetType::Video);
    Publish({"1", "2"});
    offer_.assets["1"]["alternative_ids"] = QJsonObject{{"LumbrePhoto", "77"}};
    offer_.assets["2"]["alternative_ids"] = QJsonObject{{"LumbrePhoto", "88"}};
    Serve();
    ASSERT_TRUE(Import());
    EXPECT_EQ(Stored("1"), photo);
    EXPECT_NE(Stored("2"), video);
    EXPECT_EQ(Dbs::Assets().Count(), 3);
}

TEST_F(PortfolioTest, UnsentEditsAndThePathOfTheFileAreKept) {
    const auto edited = Contribution("1", "");
    edited->SetStockDirty(true);
    Contribution("2", "")->SetFileOrigPath("/home/ann/2.jpg");
    Publish({"1", "2"});
    ASSERT_TRUE(Import(true));
    EXPECT_EQ(edited->Title(), "Mine");
    EXPECT_TRUE(edited->StockDirty() && edited->PublishedQUARRIN());
    EXPECT_EQ(Stored("2")->Title() + ' ' + Stored("2")->FileOrigPath(), "Title 2 /home/ann/2.jpg");
}

TEST_F(PortfolioTest, ABadAnswerToAnyRequestChangesNoAsset) {
    Contribution("1");
    Contribution("v1");
    Publish({"1", "2", "v1"});
    ASSERT_TRUE(Import());
    const auto before = Catalogue();
    const auto importedOn = Dbs::Admin().Data().PortfolioImportedOn;
    for (const QString path : {"images/images", "images/videos", "images/artists/images", "images/artists/videos"})
        for (const AgencyAnswer& bad : BadAnswers()) {
            Serve();
            agency_.SetAnswer(path, bad);
            TakeHistory();
            EXPECT_FALSE(Import());
            EXPECT_TRUE(Catalogue() == before && HasErrorInTakenHistory())
                << qPrintable(path) << ' ' << bad.body.data();
            EXPECT_EQ(Dbs::Admin().GetMainQuarrinArtistName(), "Ann Example");
            EXPECT_FALSE(Macros::GetPortfolio().LastImportMap() || Macros::GetPortfolio().Running());
        }
    EXPECT_EQ(Dbs::Admin().Data().PortfolioImportedOn, importedOn);
}

TEST_F(PortfolioTest, APageIsImportedDespiteNineRefusedIDsButNotDespiteTen) {
    for (const QString& id : Numbers(1, 9, "bad") + QStringList{"1"})
        Contribution(id);
    Publish({"1"});
    ASSERT_TRUE(Import());
    EXPECT_EQ(CountEvents(AppEvent::PortfolioAssetSkipped), 9);
    EXPECT_TRUE(Stored("1")->PublishedValid() && !Stored("bad1")->PublishedValid());
    Contribution("bad10");
    EXPECT_FALSE(Import());
}

TEST_F(PortfolioTest, TheHistoryListsAssetsThatCustomersCannotFind) {
    for (const QString& id : Numbers(100, 60) + QStringList{"3", "20", "v1"})
        Contribution(id);
    Stored("v1")->SetType(AssetType::EditorialVideo);
    offer_.unlisted = Numbers(100, 60) << "v1";
    offer_.unindexed = {"159"};
    Publish(offer_.unlisted);
    ASSERT_TRUE(Import());
    EXPECT_EQ(agency_.CountRequests("images/search/images"), 2);
    EXPECT_EQ(agency_.CountRequests("images/search/videos/editorial"), 1);
    const QStringList history = TakeHistory();
    EXPECT_TRUE(history.contains("2 assets are not on the website: | 20,3")) << qPrintable(history.join('\n'));
    EXPECT_TRUE(history.contains("1 asset is missing from the search index: | 159"));
    EXPECT_TRUE(Stored("3")->PublishedValid() && !Stored("3")->PublishedQUARRIN());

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
    Contribution("1");
    Publish({"1", "2"});
    Offer atAgency = offer_;
    atAgency.assets["1"]["collection_code"] = "TPS";
    atAgency.assets["2"]["collection_code"] = "LB1";
    offer_.assets["1"]["graphical_style"] = "illustration";
    const QByteArray agencyKey = Deployment::Current().keys.Quarrin.ApiKey.toUtf8();
    agency_.SetAnswer("images/", [=, atBrand = offer_](const AgencyRequest& request) {
        return AnswerAbout(request.headers.Get("Api-Key") == agencyKey ? atAgency : atBrand, request);
    });
    agency_.SetAnswer("quarrin/portfolio/photos", AgencyAnswer::Html(R"(<div data-result-count="1,234">)"));
    agency_.SetAnswer("quarrin/portfolio/videos", AgencyAnswer::Html("<p>Back soon"));

    ASSERT_TRUE(Import());
    EXPECT_EQ(GetLastRequest("images/artists/").query.queryItemValue("artist_name"), "ann");
    EXPECT_EQ(Stored("1")->Type(), AssetType::Illustration);
    EXPECT_TRUE(Stored("1")->PublishedLUMBRE() && Stored("1")->PublishedQUARRIN());
    EXPECT_TRUE(Stored("2")->PublishedLUMBRE() && !Stored("2")->PublishedQUARRIN());
    EXPECT_EQ(Stored("2")->RawLumbreCollection(), AssetLumbreCollection::Brisel);
    const AdminFields& account = Dbs::Admin().Data();
    EXPECT_EQ(std::tuple(account.PortfolioCountLumbre0, account.PortfolioCountQuarrin0, account.PortfolioCountQuarrin1),
              std::tuple(2, 1234, -1));

    // One key fails while the other is still under way.
    agency_.SetAnswer("images/images", [=](const AgencyRequest& request) {
        return request.headers.Get("Api-Key") == agencyKey ? AgencyAnswer::Nonsense() : AgencyAnswer::Stall();
    });
    auto import = Macros::GetPortfolio().ImportAsync(MakeSyncRun(), false);
    ASSERT_TRUE(RunUntil([&] { return CountEvents(AppEvent::AnswerUnreadable) > 0; }));
    ProcessDueEvents();
    EXPECT_FALSE(import.isReady());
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
            brand.assets[id] = Hit(id);
        for (const QString& id : atQuarrin)
            agency.assets[id] = Hit(id);
        const QByteArray agencyKey = Deployment::Current().keys.Quarrin.ApiKey.toUtf8();
        agency_.SetAnswer("images/", [=](const AgencyRequest& request) {
            return AnswerAbout(request.headers.Get("Api-Key") == agencyKey ? agency : brand, request);
        });
        EXPECT_TRUE(Import());
        return PageText(WaitFor(SyncPreview::AppendHTML(PreviewMode::SyncPortfolio)));
    };
    using testing::EndsWith, testing::HasSubstr;
    for (const char* id : {"1", "2", "3"})
        Contribution(id)->SetTitle(id[0] == '2' ? "<b>" : "Mine");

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

    const std::string many = import(Numbers(1000, 260), {});
    EXPECT_THAT(many, testing::AllOf(HasSubstr("|Newly found: 260|"), HasSubstr("|Title 1249|(only the first 250")));
    EXPECT_EQ(CountEvents(AppEvent::SyncPreviewFailed), 0);
}

} // namespace Velmora
