/*
 * Gives a simulated agency a past on both sites, up to the day of the server's first start. The
 * builder's constructor settles that day and creates the pictures. AddToSite then runs once per
 * site: it publishes works in the library, refers to them in boards and briefs, submits batches to
 * the portal, and derives monthly royalty statements from what was published. The picture number
 * ties all this together, since photo, title, trip, keywords and file follow from it. Except in
 * briefs, dates count from the stored first start, so that later starts arrive at the same past.
 */
#include "StandIn/SamplePast.h"

#include "StandIn/SamplePhotos.h"
#include "StandIn/SampleRoyalties.h"
#include "StandIn/ServiceTools.h"
#include "StandIn/SimulatedAgency.h"
#include "StandIn/keywords/Dictionary.h"
#include "StandIn/keywords/Lexicon.h"
#include "StandIn/portal/BatchKinds.h"
#include "StandIn/portal/SimulatedPortal.h"
#include "StandIn/services/SimulatedAccounting.h"
#include "StandIn/services/SimulatedBriefFeeds.h"
#include "StandIn/services/SimulatedLibrary.h"
#include "StandIn/services/SimulatedTokenService.h"
#include "catalogue/Refs.h"
#include "portal/PortalProtocol.h"

#include <QDir>
#include <QSaveFile>
#include <QThreadPool>

namespace Velmora {

namespace {

/// The number of pictures that the agency sells, although they were never uploaded to the portal. When the program
/// imports everything that the contributor sells, it puts them into a batch of their own. They are all photos, because
/// the program proposes the type of this latest batch for the user's next one.
constexpr int PicturesOutsideBatches = 96;
// The numbers 0 to 95 belong to the pictures outside batches, and batch b takes the 16 numbers
// from 96 + 16 * b. So the last batch, 11, has 272 to 287.
constexpr int BatchCount = 12, PicturesPerBatch = 16;
// These are 288 pictures, twelve for each of the 24 photos. SamplePhoto::MakeVariation knows
// twelve variations, so more pictures than this would repeat earlier ones.
constexpr int PictureCount = PicturesOutsideBatches + BatchCount * PicturesPerBatch;
// From the oldest batch to the latest. AddBatch closes those older than 30 days, which are the
// first eight, and leaves the last four open.
constexpr int BatchAgesInDays[BatchCount] = {1150, 1020, 880, 730, 590, 450, 330, 210, 24, 15, 6, 1};
/// The positions of the batches that don't contain ordinary photos.
constexpr int VideoBatches[] = {1, 5}, IllustrationBatch = 2, EditorialBatch = 3;

struct SampleBoard {
    const char* name;
    const char* description;
    /// The positions of the board's photos in SamplePhoto::All().
    std::vector<int> photoIndexes;
    bool invited = false;
};

// The order decides the age of the boards: AddBoards makes each one 90 days younger than the one
// before it.
const SampleBoard SampleBoards[] = {
    {"Above the tree line", "Ridges, passes and footpaths, all in side light", {1, 2, 3}},
    {"Backgrounds", "Surfaces without a subject, for designers", {20, 21, 23}},
    {"Coast and weather", "Mostly before breakfast", {10, 12, 13}},
    {"Insects, very close", "Tack sharp at 100% only", {9, 14}},
    {"Kitchen table", "Fruit, wine and whatever else stood there", {6, 8}},
    {"Autumn campaign", "Shared by the editors", {3, 15, 17}, true},
};

struct SampleBrief {
    const char* title;
    const char* summary;
    /// `needs` and `regions` are lists, whose items are separated by semicolons.
    const char* needs;
    const char* regions;
    // The position of a photo in SamplePhoto::All(). Its first three keywords become those of the
    // brief, and the works made from it become the examples.
    int photoIndex;
    /// When the brief starts and ends, in days from today. If `endsInDays` is 0, the brief has no end.
    int startsInDays, endsInDays;
    const char* contentTypes = "stills,video";
    const char* models = "none";
    // With 4 points or more, AddBriefs makes the brief "custom" instead of "creative".
    int points = 0;
};

constexpr SampleBrief SampleBriefs[] = {
    {"A garden through the year", "Customers ask for real gardens, in every season and in every weather.",
     "The same corner in several seasons;Beds that are not perfect;Room for text", "Worldwide", 15, -400, 0},
    {"Breakfast in a mountain hut", "A maker of outdoor clothing is looking for the quiet hour before the climb.",
     "Two to four people of different ages;Window light, no flash;No logos", "Alps;Pyrenees;Tatra", 2, -20, 12,
     "stills", "required", 4},
    {"Bridges that people love", "Not the famous ones: those that a town crosses every day.",
     "The bridge in its surroundings;Details of its making;Morning or evening light", "Europe", 10, -45, 30},
    {"Craft workshops, hands at work", "Show how things are made, with the tools and the mess that it takes.",
     "Hands in close-up;Real workshops;All steps of one piece", "Worldwide", 7, -12, 46, "stills,video", "required", 2},
    {"Dogs who travel by train", "A railway company wants to show that dogs are welcome on board.",
     "Calm dogs with their people;Platforms and compartments;No other passengers", "Netherlands;Germany;Denmark", 5, -8,
     5, "stills,video", "required", 5},
    {"Extreme weather", "Storms, floods and droughts, and those who clear up afterwards. Never put yourself at risk.",
     "Skies that tell what is coming;The day after", "Worldwide", 13, -300, 0, "stills,video", "optional"},
    {"Fruit and vegetables, imperfect", "Crooked, spotted and ripe: food as it grows.",
     "Single pieces on plain grounds;Hard light is welcome", "Worldwide", 6, -30, 21, "stills,illustration"},
    {"Insects at work", "Pollinators and their plants, for schoolbooks and for reports on biodiversity.",
     "Name the species in the title;Living animals only", "Worldwide", 9, -25, 40, "stills,video", "none", 1},
    {"Slow motion: water in everyday life", "Taps, puddles and kettles, at 120 frames a second or more.",
     "Clips of 10 to 30 seconds;A steady camera", "Worldwide", 22, -5, 55, "video"},
    {"Spring is late", "The first green, while the last snow is still there.", "Buds and shoots;Meltwater;Low sun",
     "Northern hemisphere", 0, 20, 110, "stills,video,illustration"},
};

class SamplePortfolioBuilder {
public:
    explicit SamplePortfolioBuilder(SimulatedAgency& server) : server_(server), folder_(server.Folder() + "/past") {
        // Calculate the dates of pictures and sales from the day of this server's first start, not from today.
        // Otherwise each start would create different royalty statements, which wouldn't match those that the user has
        // already imported.
        const QString file = folder_ + "/past.json";
        QJsonObject state = LoadJsonFile(file);
        isFirstStart_ = state.isEmpty();
        // Save the pictures before the file that marks the first start as done. If the program is
        // stopped in between, the next start finds no file and makes them again.
        if (isFirstStart_) {
            SavePictures();
            state["begun"] = TimeAsJson(GetCurrentUtcTime());
            SaveJsonFile(file, state);
        }
        // Read the time back even if it was created just now. So the first start calculates with
        // the same value that later starts will load.
        firstStart_ = TimeFromJson(state["begun"]);
        for (const SamplePhoto& photo : SamplePhoto::All())
            keywordsByPhoto_.push_back(FindTerms(photo));
    }

    // The order of the steps matters. Works need their master IDs before anything refers to them.
    // Boards and briefs must come while a work's position in `portfolio` is still its picture
    // number, which ends when works from batches are appended. Batches must be reviewed before the
    // portal is asked for published works, and the statements need the complete portfolio.
    void AddToSite(AgencySite site, const QString& statementsFolder) {
        std::vector<PublishedWork> portfolio;
        // One picture was submitted every 12 days, from 2400 days before the first start (picture
        // 0) to 1260 days before it (picture 95). So all of them precede the oldest batch and the
        // first statement.
        for (int pictureNumber = 0; pictureNumber < PicturesOutsideBatches; ++pictureNumber) {
            PublishedWork& work =
                portfolio.emplace_back(MakeWork(site, pictureNumber, firstStart_.addDays(-2400 + 12 * pictureNumber)));
            work.masterID = server_.GetService<SimulatedLibrary>()->Publish(work);
        }
        AddBoards(site, portfolio);
        // Briefs are added once, not per site. Their examples are works from Quarrin, so they wait
        // for its portfolio.
        if (site == AgencySite::Quarrin)
            AddBriefs(portfolio);
        for (int batch = 0; isFirstStart_ && batch < BatchCount; ++batch)
            AddBatch(site, batch);
        server_.GetService<SimulatedPortal>()->ForEachPublished(
            site, [&](const PortalBatch&, const PortalContribution& contribution) {
                // Skip what was published since the first start, such as the user's own
                // submissions. It couldn't occur in a statement anyway, since the last one covers
                // the month before the first start.
                if (contribution.publishedAt >= firstStart_)
                    return;
                portfolio.push_back(server_.GetService<SimulatedLibrary>()->Find(site, contribution.masterID).value());
                // MakeRoyaltyStatement decides by `submitted` whether a work is on sale. With the
                // time of publication here, a work from a batch can't be sold before it was
                // accepted.
                portfolio.back().submitted = contribution.publishedAt;
            });
        AddStatements(site, portfolio, statementsFolder);
    }

private:
    QString GetPicturePath(int pictureNumber) const {
        return QStringLiteral("%1/%2.jpg").arg(folder_).arg(pictureNumber);
    }

    void SavePictures() const {
        QDir().mkpath(folder_);
        // The pool's destructor waits for all tasks, so every picture has been processed when this
        // method returns.
        QThreadPool pool;
        const int photoCount = int(SamplePhoto::All().size());
        // Each task reads one photo once and makes all its pictures. The task for photo 5 writes
        // 5, 29, 53 and so on up to 269, so no two tasks write the same file. A photo that can't
        // be read is skipped without an error.
        for (int photoIndex = 0; photoIndex < photoCount; ++photoIndex)
            pool.start([this, photoIndex, photoCount] {
                const QImage photo = SamplePhoto::All()[photoIndex].ReadImage(1280);
                for (int pictureNumber = photoIndex; pictureNumber < PictureCount && !photo.isNull();
                     pictureNumber += photoCount)
                    SamplePhoto::MakeVariation(photo, pictureNumber).save(GetPicturePath(pictureNumber), "JPG", 88);
            });
    }

    // Looks up each keyword in the lexicon and takes its first meaning. Unknown keywords are
    // dropped, and so is a term that is already in the list: one photo has "softness" twice, and
    // two keywords can also lead to the same term.
    static std::vector<PublishedWork::Keyword> FindTerms(const SamplePhoto& photo) {
        std::vector<PublishedWork::Keyword> terms;
        for (const QString& keyword : QString(photo.keywords).split(','))
            // Skip a keyword whose first meaning has a qualifier, as in "crane - wading bird". The dictionary doesn't
            // know which meaning the photo shows.
            if (const auto meanings = Lexicon::LookUp(keyword, "en");
                !meanings.empty() && !meanings[0].text.contains(Dictionary::QualifierSeparator))
                if (const QString id = QString::number(meanings[0].id);
                    !std::ranges::count(terms, id, &PublishedWork::Keyword::id))
                    terms.push_back({id, meanings[0].text});
        return terms;
    }

    // Derives a work from its picture number alone, apart from site and date. Picture 100 shows
    // photo 4 (100 % 24) and belongs to trip 6 (100 / 16), so the 16 pictures of a batch share one
    // place. The trip's country must exist in Refs::Countries(), because the result is used
    // without a check.
    PublishedWork MakeWork(AgencySite site, int pictureNumber, const QDateTime& submitted) const {
        const size_t photoIndex = size_t(pictureNumber) % keywordsByPhoto_.size();
        const SampleTrip& trip = SampleTrip::GetByNumber(pictureNumber / PicturesPerBatch);
        return {.site = site,
                .isTallisk = pictureNumber % 3 == 0,
                .title = SamplePhoto::GetTitle(pictureNumber),
                .caption = SamplePhoto::All()[photoIndex].description,
                .country = Refs::Countries().GetForIsoCode(trip.country)->KRTCode,
                .city = trip.city,
                .province = trip.province,
                .keywords = keywordsByPhoto_[photoIndex],
                .created = submitted.addDays(-9 - pictureNumber % 4),
                .submitted = submitted,
                .file = GetPicturePath(pictureNumber)};
    }

    PortalContribution MakeContribution(const PublishedWork& work, int pictureNumber, const BatchKind& kind) const {
        const bool isVideo = kind.medium == BatchKind::Video, isIllustration = kind.medium == BatchKind::Illustration;
        QJsonArray keywords;
        for (const auto& [id, text] : work.keywords)
            keywords << QJsonObject{{"term_id", id}, {"term", text}, {"valid", true}};
        QJsonObject fields{
            {"headline", work.title},
            {"caption", work.caption},
            {"keywords", keywords},
            {"country_of_shoot", work.country},
            {"file_name", QStringLiteral("DSC_%1.%2").arg(1000 + 17 * pictureNumber).arg(isVideo ? "mov" : "jpg")},
            {"mime_type", isVideo ? "video/quicktime" : "image/jpeg"}};
        // Name and format of the date depend on site and medium. The fifth of March is written as
        // year-3-5 for a video on Quarrin, and as 3/5/year otherwise.
        if (isVideo && work.site == AgencySite::Quarrin)
            fields["recorded_date"] = work.created.toString("yyyy-M-d");
        else
            fields[isIllustration ? "created_date" : "camera_shot_date"] = work.created.toString("M/d/yyyy");
        if (work.site == AgencySite::Quarrin) {
            fields["city"] = work.city;
            fields["province_state"] = work.province;
            fields["credit_line"] = server_.GetService<SimulatedPortal>()->Account(work.site).Name();
            fields["content_provider_title"] = "Contributor";
            fields["collection_code"] = "ATL";
            fields["preferred_license_model"] = "Royalty-free";
        }
        // The remainders make the figures look random, but they stay the same for a picture:
        // number 96 gets 81 views and 5 interactions.
        return {.state = PortalContribution::State::AwaitingReview,
                .fields = fields,
                .picturePath = work.file,
                .timesSubmitted = 1,
                .views = pictureNumber * 37 % 89,
                .interactions = pictureNumber % 7};
    }

    // The two sites name their types differently. Quarrin gets no type for illustrations here, so
    // its batch 2 consists of ordinary photos.
    static QStringView GetSubmissionType(AgencySite site, int batchIndex) {
        using namespace PortalProtocol::SubmissionType;
        const bool isLumbre = site == AgencySite::Lumbre;
        if (std::ranges::count(VideoBatches, batchIndex) > 0)
            return isLumbre ? LumbreVideo : Video;
        if (batchIndex == EditorialBatch)
            return isLumbre ? LumbreEditorial : Editorial;
        return !isLumbre ? Photo : batchIndex == IllustrationBatch ? LumbreIllustration : LumbrePhoto;
    }

    void AddBatch(AgencySite site, int batchIndex) {
        const int first = PicturesOutsideBatches + batchIndex * PicturesPerBatch;
        const QDateTime day = firstStart_.addDays(-BatchAgesInDays[batchIndex]);
        const SampleTrip& trip = SampleTrip::GetByNumber(first / PicturesPerBatch);
        PortalBatch batch{.site = site,
                          .fields = {{"submission_name", trip.city + day.toString(", MMMM yyyy")},
                                     {"submission_type", GetSubmissionType(site, batchIndex).toString()},
                                     {"note", ""}},
                          .closed = BatchAgesInDays[batchIndex] > 30,
                          .createdAt = day};
        // The offset grows by 5 for each batch and wraps around within its 16 numbers. Batch 2 has
        // 128 to 143 and begins with 138, followed by 139, and after 143 comes 128.
        for (int i = 0; i < PicturesPerBatch; ++i) {
            // Begin each batch with another photo than the batch before it. The program's list shows the first picture
            // of each batch, and neighbouring rows should look different.
            const int pictureNumber = first + (i + 5 * batchIndex) % PicturesPerBatch;
            batch.contributions.push_back(MakeContribution(MakeWork(site, pictureNumber, day), pictureNumber,
                                                           BatchKind::GetForType(batch.Type())));
        }
        const auto portal = server_.GetService<SimulatedPortal>();
        // Review the batch that the portal has stored, since the local one has been moved from.
        PortalBatch& added = portal->Add(std::move(batch));
        // Closed batches are accepted as a whole, and open ones are passed on without a fixed
        // verdict. The review takes place 20 hours after the submission, which is before the first
        // start even for the latest batch, one day old.
        portal->ReviewBatch(added, added.closed ? std::optional(Verdict::Accept) : std::nullopt,
                            day.addSecs(20 * 3600));
    }

    // Returns the master IDs of all works that were made from one of these photos. It takes the
    // position in `works` for the picture number, so `works` must start with picture 0 and have no
    // gaps. With 96 works, photo 1 yields the works 1, 25, 49 and 73.
    static QStringList FindWorksFromPhotos(const std::vector<int>& photoIndexes,
                                           const std::vector<PublishedWork>& works) {
        QStringList masterIDs;
        for (size_t pictureNumber = 0; pictureNumber < works.size(); ++pictureNumber)
            if (std::ranges::count(photoIndexes, int(pictureNumber % SamplePhoto::All().size())) > 0)
                masterIDs << works[pictureNumber].masterID;
        return masterIDs;
    }

    void AddBoards(AgencySite site, const std::vector<PublishedWork>& works) {
        // `days` is reduced before it's used, so the six boards are 610, 520, 430, 340, 250 and
        // 160 days old at the first start.
        for (int days = 700; const SampleBoard& board : SampleBoards)
            server_.GetService<SimulatedLibrary>()->Add({.brand = site,
                                                         .user = SimulatedTokenService::User,
                                                         .invited = board.invited,
                                                         .name = board.name,
                                                         .description = board.description,
                                                         .masterIDs = FindWorksFromPhotos(board.photoIndexes, works),
                                                         .created = firstStart_.addDays(-(days -= 90))});
    }

    /// Adds briefs whose dates are relative to today, so that some of them are always open.
    void AddBriefs(const std::vector<PublishedWork>& works) {
        const QDateTime today = GetCurrentUtcTime().date().startOfDay(Qt::UTC);
        // A brief without an end gets a null date. Taking the first three keywords requires that
        // each photo has at least three.
        for (const SampleBrief& brief : SampleBriefs)
            server_.GetService<SimulatedBriefFeeds>()->Add(
                {.title = brief.title,
                 .summary = brief.summary,
                 .needs = QString(brief.needs).split(';'),
                 .regions = QString(brief.regions).split(';'),
                 .keywords = QString(SamplePhoto::All()[brief.photoIndex].keywords).split(',').first(3),
                 .contentTypes = QString(brief.contentTypes).split(','),
                 .type = brief.points >= 4 ? "custom" : "creative",
                 .models = brief.models,
                 .points = brief.points,
                 .start = today.addDays(brief.startsInDays),
                 .end = brief.endsInDays == 0 ? QDateTime() : today.addDays(brief.endsInDays),
                 .examples = FindWorksFromPhotos({brief.photoIndex}, works)});
    }

    void AddStatements(AgencySite site, const std::vector<PublishedWork>& portfolio, const QString& statementsFolder) {
        const PortalAccount account = server_.GetService<SimulatedPortal>()->Account(site);
        const QString folder = statementsFolder + (site == AgencySite::Lumbre ? "/Lumbre" : "/Quarrin");
        QDir().mkpath(folder);
        const auto accounting = server_.GetService<SimulatedAccounting>();
        SimulatedAccounting::ContributorData& data = accounting->GetContributorData(site);
        // The first day of the month, from which MakeRoyaltyStatement counts the days of sales. A
        // first start in March leads to 36 statements, from March three years earlier to February.
        const QDate thisMonth(firstStart_.date().year(), firstStart_.date().month(), 1);
        for (QDate month = thisMonth.addYears(-3); month < thisMonth; month = month.addMonths(1)) {
            const QByteArray text = data.statements[month] =
                MakeRoyaltyStatement(accounting.service, account, portfolio, month);
            // Only statements from the year of the first start count as downloads, so a first
            // start in January adds none. One line of the text isn't counted.
            if (month.year() == thisMonth.year())
                data.downloads[0] += int(text.count('\n')) - 1;
            // A file that exists is left as it is, and one that the user has removed is written
            // again. QSaveFile replaces the target only in commit(), so a failure leaves no
            // half-written statement behind.
            QSaveFile file(folder + "/royalties-" + month.toString("yyyy-MM") + ".txt");
            if (!QFile::exists(file.fileName())
                && !(file.open(QFile::WriteOnly) && file.write(text) > 0 && file.commit()))
                throw Exception(file.fileName() + ": " + file.errorString());
        }
    }

    SimulatedAgency& server_;
    const QString folder_;
    bool isFirstStart_ = false;
    QDateTime firstStart_;
    /// The vocabulary's terms for the keywords of each photo in SamplePhoto::All().
    std::vector<std::vector<PublishedWork::Keyword>> keywordsByPhoto_;
};

} // namespace

void AddSamplePortfolio(SimulatedAgency& server, const QString& statementsFolder) {
    // Block all requests until all sample data exists. Otherwise the program could get half of it.
    const auto portalLock = server.GetService<SimulatedPortal>();
    // Both sites must share one builder. Its constructor writes past.json, so a second builder
    // would no longer see a first start, and its site would get no batches.
    SamplePortfolioBuilder builder(server);
    for (const AgencySite site : {AgencySite::Lumbre, AgencySite::Quarrin})
        builder.AddToSite(site, statementsFolder);
}

} // namespace Velmora
