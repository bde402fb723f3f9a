/*
 * Prepares an environment with a vocabulary and one batch, and gives tests helpers that build
 * assets, publish pictures and wait for macros. AddPhoto and PublishPicture both turn English
 * terms into IDs with GetTermID, so a local photo and a published picture can share the same
 * terms. Photos are created from `batch_`, which the constructor sets last.
 */
#pragma once

#include "StandIn/SampleVocabulary.h"
#include "StandIn/services/SimulatedLibrary.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macros.h"
#include "submission/Batches.h"
#include "support/SignedIn.h"
#include "support/TestWorld.h"

#include <QDir>

namespace Velmora {

/// The base class of tests with keywords. Loads the agency's vocabulary and starts a stand-in. Tests that need the
/// portal must still call SignIn.
class KeywordTest : public TestWorld {
protected:
    static constexpr auto LookupPath = "portal/api/keywords/lookup";
    static constexpr auto SuggestionsPath = "portal/api/keywords/suggestions";

    KeywordTest() {
        agency_.RedirectProgramHere();
        Env::Init(Env::Current().AccountDirName);
        Macros::Init();
        WaitFor(Dbs::UnpersistFromFileAsync());
        Dbs::Terms().SetDefaultTermData(SampleVocabulary::GetForLanguage(Refs::Languages().DefaultLanguage()));
        batch_ = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    }

    // The members are destroyed after this body, so `agency_` still exists while Macros::Close
    // runs.
    ~KeywordTest() override {
        agency_.SendHeldAnswers();
        Macros::Close();
    }

    // `term` must be exactly the English text of an entry, because the result of find is
    // dereferenced directly.
    static qint32 GetTermID(const QString& term) {
        return std::ranges::find(SampleVocabulary::Entries(), term, &SampleVocabulary::Entry::english)->id;
    }

    static QImage MakePlainPicture(QColor color) {
        QImage picture(60, 40, QImage::Format_RGB32);
        picture.fill(color);
        return picture;
    }

    // Each field has a default, so a test names only what matters to it: {.title = "Boat"} gives a
    // new, red photo without tags or terms.
    struct Photo {
        QString title = {};
        QStringList tags = {};
        QStringList terms = {};
        QColor color = Qt::red;
        AssetStatus status = AssetStatus::New;
    };

    std::shared_ptr<Asset> AddPhoto(const Photo& photo) {
        const auto asset = std::make_shared<Asset>(*batch_);
        asset->SetTitle(photo.title);
        asset->SetStatus(photo.status);
        Keywords tags;
        for (const QString& tag : photo.tags)
            tags.Add(tag, true);
        asset->SetKeywords(tags);
        TermRefs terms;
        for (const QString& term : photo.terms)
            terms.Add(GetTermID(term));
        asset->SetTermRefs(terms);
        // QImage::save doesn't create folders, so mkpath comes first. Both sizes get the same
        // picture of 60 by 40 pixels.
        for (const ImgSize size : {ImgSize::Small, ImgSize::Large}) {
            QDir().mkpath(QFileInfo(asset->GetImagePath(size)).path());
            MakePlainPicture(photo.color).save(asset->GetImagePath(size), "JPEG");
        }
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// Puts a picture by another artist on sale at the agency. Returns its master ID.
    QString PublishPicture(QColor color, const QStringList& terms) {
        PublishedWork work{.artist = "Somebody Else", .pixels = MakePlainPicture(color)};
        for (const QString& term : terms)
            work.keywords.push_back({QString::number(GetTermID(term)), term});
        return agency_.GetService<SimulatedLibrary>()->Publish(work);
    }

    // Splitting an empty text would give a list with one empty string, so the case without terms
    // returns early.
    static QStringList GetTexts(const TermRefs& terms) {
        return terms.Count() == 0 ? QStringList() : terms.AsCSV().split(',');
    }

    // ASSERT_TRUE leaves only this function. After a time-out of 20 seconds the test is marked as
    // failed, but its next lines still run.
    static void WaitForMacro(const Macro& macro) {
        ASSERT_TRUE(RunUntil([&] { return !macro.Running(); }));
    }

    ManualClock clock_{DateTime::UtcNow().Ticks()};
    SimulatedAgency agency_;
    std::shared_ptr<Batch> batch_;
};

} // namespace Velmora
