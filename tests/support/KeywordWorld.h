#pragma once

#include "StandIn/MadeVocabulary.h"
#include "StandIn/services/Library.h"
#include "catalogue/Assets.h"
#include "catalogue/Refs.h"
#include "operations/Macro_LookupKeywords.h"
#include "operations/Macros.h"
#include "submission/Batches.h"
#include "support/SignedIn.h"
#include "support/TestWorld.h"

#include <QDir>

namespace Velmora {

/// An account that has the vocabulary, and a stand-in that it isn't signed in at yet.
class KeywordWorld : public TestWorld {
protected:
    static constexpr auto LookupPath = "portal/api/keywords/lookup";
    static constexpr auto SuggestionsPath = "portal/api/keywords/suggestions";

    KeywordWorld() {
        agency_.Deploy();
        Env::Init(Env::Current().AccountDirName);
        Macros::Init();
        // Await returns only when the load has ended, so the vocabulary and the batch are added
        // afterwards. It throws if the load takes longer than 60 seconds.
        Await(Dbs::UnpersistFromFileAsync());
        Dbs::Terms().SetDefaultTermData(MadeVocabulary::In(Refs::Languages().DefaultLanguage()));
        batch_ = Dbs::Batches().AddOrUpdate(std::make_shared<Batch>());
    }

    ~KeywordWorld() override {
        agency_.Release();
        Macros::Close();
    }

    static qint32 IDOf(const QString& term) {
        return std::ranges::find(MadeVocabulary::Entries(), term, &MadeVocabulary::Entry::english)->id;
    }

    // The pixels of a new QImage are uninitialized, so fill must set them all.
    static QImage Plain(QColor color) {
        QImage picture(60, 40, QImage::Format_RGB32);
        picture.fill(color);
        return picture;
    }

    struct Photo {
        QString title = {};
        QStringList tags = {};
        QStringList terms = {};
        QColor color = Qt::red;
        AssetStatus status = AssetStatus::New;
    };

    // The image files are written before the asset is added, so they exist once the database has
    // it. Callers get the object that AddOrUpdate returns.
    std::shared_ptr<Asset> Add(const Photo& photo) {
        const auto asset = std::make_shared<Asset>(*batch_);
        asset->SetTitle(photo.title);
        asset->SetStatus(photo.status);
        Keywords tags;
        for (const QString& tag : photo.tags)
            tags.Add(tag, true);
        asset->SetKeywords(tags);
        TermRefs terms;
        for (const QString& term : photo.terms)
            terms.Add(IDOf(term));
        asset->SetTermRefs(terms);
        for (const ImgSize size : {ImgSize::Small, ImgSize::Large}) {
            QDir().mkpath(QFileInfo(asset->GetImagePath(size)).path());
            Plain(photo.color).save(asset->GetImagePath(size), "JPEG");
        }
        return Dbs::Assets().AddOrUpdate(asset, true);
    }

    /// Somebody else's picture on sale. Returns its ID.
    QString Publish(QColor color, const QStringList& terms) {
        // Each keyword carries its ID as text next to the English term, so an ID of 12 is passed
        // as "12".
        Published work{.artist = "Somebody Else", .pixels = Plain(color)};
        for (const QString& term : terms)
            work.keywords.push_back({QString::number(IDOf(term)), term});
        return agency_.The<Library>()->Publish(work);
    }

    static QStringList TextsOf(const TermRefs& terms) {
        return terms.Count() == 0 ? QStringList() : terms.AsCSV().split(',');
    }

    static void WaitFor(const Macro& macro) {
        ASSERT_TRUE(RunUntil([&] { return !macro.Running(); }));
    }

    // Declared before `agency_`, so the clock is constructed first and destroyed after it.
    ManualClock clock_{DateTime::UtcNow().Ticks()};
    AgencyServer agency_;
    std::shared_ptr<Batch> batch_;
};

} // namespace Velmora
