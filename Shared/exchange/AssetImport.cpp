#include "catalogue/Asset.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "exchange/CSV_Metadata.h"
#include "media/VideoTools.h"
#include "runtime/Dbs.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "submission/Release.h"
#include "vocabulary/ControlledValues.h"

namespace Velmora {

namespace {

/// Gives an asset what a line of a metadata file says, as far as the user could do so in the editor.
class RowReader {
public:
    explicit RowReader(Asset& asset) : asset_(asset) {}

    void Text(FieldDef field, const QString& text) {
        if (!text.isEmpty() && IsAllowed(field))
            asset_.SetField(field, text);
    }

    void Value(FieldDef field, const QString& text) {
        if (!text.isEmpty() && IsAllowed(field))
            asset_.SetField(field, ControlledValues::GetValueIndex(field, text));
    }

    void Flag(FieldDef field, std::optional<bool> on) {
        if (on && IsAllowed(field))
            asset_.SetField(field, *on);
    }

    bool IsAllowed(FieldDef field) const {
        return Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(asset_, field);
    }

private:
    Asset& asset_;
};

} // namespace

QString Asset::UpdateFromCSVMetadata(const CSV_Metadata& row) {
    RowReader reader(*this);
    try {
        if (const QString title = row.Title(); !title.isEmpty())
            SetTitle(title);
        if (const QString description = row.Description(); !description.isEmpty())
            SetDescription(description);
        if (const QString keywords = row.Keywords(); !keywords.isEmpty())
            SetIptcKeywords(keywords);
        if (const Country* country = row.Country())
            SetShootCountry(country);
        reader.Text(FieldDef::EventID, row.BriefCode());
        if (reader.IsAllowed(FieldDef::CreatedDate))
            if (const auto created = row.CreatedDate())
                SetShootDate(created);
        if (reader.IsAllowed(FieldDef::VisualColor))
            if (const qint32 colour = row.Color())
                SetVisualColor(colour);
        if (reader.IsAllowed(FieldDef::PosterTimecode))
            if (const QString timecode = row.PosterTimecode(); !timecode.isEmpty())
                SetPosterTimecode(timecode);
        for (const auto& release : row.Releases())
            Change([&](AssetFields& f) { f.ReleaseRefs.Edit().Add(release->ID()); });
        reader.Text(FieldDef::AlternateId, row.AlternateId());
        reader.Text(FieldDef::City, row.City());
        reader.Text(FieldDef::Copyright, row.Copyright());
        reader.Value(FieldDef::PreferredLicenseModel, row.PreferredLicenseModel());
        reader.Text(FieldDef::ProvinceState, row.ProvinceState());
        if (const QString rank = row.Rank(); !rank.isEmpty() && reader.IsAllowed(FieldDef::Rank))
            SetRank(rank.toInt());
        reader.Text(FieldDef::ContentProviderName, row.ProviderName());
        reader.Value(FieldDef::ContentProviderTitle, row.ProviderTitle());
        reader.Text(FieldDef::CreditLine, row.CreditLine());
        reader.Flag(FieldDef::ExclusiveCoverage, row.ExclusiveCoverage());
        reader.Flag(FieldDef::ReadyForSale, row.ReadyForSale());
        reader.Text(FieldDef::SpecialInstructions, row.SpecialInstructions());
        reader.Flag(FieldDef::ExclusiveToQuarrin, row.ExclusiveToQuarrin());
        reader.Value(FieldDef::ParentSource, row.ParentSource());
        if (const QString risk = row.RiskCategory(); !risk.isEmpty() && reader.IsAllowed(FieldDef::RiskCategory))
            SetRiskCategory(ControlledValues::GetKeyIndex(FieldDef::RiskCategory, risk));
    } catch (const Exception& e) {
        return e.Message();
    }
    return {};
}

void Asset::SetVideoInfo(const MediaInfo& info, const QString& path) {
    Change([&](AssetFields& f) {
        AssetVideo& video = f.Video.Edit();
        video.ClipLength = info.Duration;
        video.Format = info.FormatLongName;
        video.AudioCodec.clear();
        f.Set(AssetFlag::Audio, false);
        bool hasVideo = false;
        for (const MediaInfo::Stream& stream : info.Streams) {
            if (stream.CodecType == QStringLiteral("audio")) {
                video.AudioCodec = stream.CodecLongName;
                f.Set(AssetFlag::Audio, true);
            }
            if (stream.CodecType != QStringLiteral("video"))
                continue;
            if (hasVideo) {
                VL::ReportAppEvent(AppEvent::SecondVideoStream, nullptr,
                                   QStringLiteral("%1: %2x%3 %4 %5 %6, then %7x%8 %9 %10 %11")
                                       .arg(path)
                                       .arg(f.ImageWidth)
                                       .arg(f.ImageHeight)
                                       .arg(video.VideoCodec)
                                       .arg(video.VideoFramerate)
                                       .arg(video.VideoPixelFormat)
                                       .arg(stream.Width)
                                       .arg(stream.Height)
                                       .arg(stream.CodecLongName)
                                       .arg(stream.FrameRate)
                                       .arg(stream.PixelFormat));
                // The slower one is the clip; the other one plays it for a preview.
                if (stream.FrameRate <= 0 || stream.FrameRate >= video.VideoFramerate)
                    continue;
            }
            hasVideo = true;
            f.ImageWidth = stream.Width;
            f.ImageHeight = stream.Height;
            video.VideoCodec = stream.CodecLongName;
            video.VideoFramerate = stream.FrameRate;
            video.VideoPixelFormat = stream.PixelFormat;
        }
    });
    VL::ReportAppEvent(AppEvent::VideoInfo, nullptr, info.Report);
}

void Asset::AddTagAndTerms(const QString& text, const std::vector<std::shared_ptr<Term>>& terms) {
    Velmora::TermRefs refs;
    refs.RegisterAndAddTerms(terms);
    const auto tag = Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(KeywordText::Lower(text), refs));
    const auto [autoTerm, hasAllTerms] = tag->EvaluateAutoTerm(TermRefs());
    Change([&](AssetFields& f) {
        if (autoTerm)
            f.TermRefs.Add(autoTerm->ID());
        if (!hasAllTerms)
            f.Keywords.Edit().Add(text, true);
    });
}

bool Asset::ProcessKeywords(QSet<QString>& coveredKeywords, QSet<qint32>& matchedTermIDs,
                            std::optional<QStringList> keywords) {
    bool areAllKnown = true;
    QStringList matched;
    for (const QString& text : keywords.value_or(Keywords().Texts)) {
        const auto tag = Dbs::Tags()[text];
        areAllKnown &= tag != nullptr;
        if (!tag || !Keywords().NeedsAutoMatch(text))
            continue;
        const auto [autoTerm, hasAllTerms] = tag->EvaluateAutoTerm(TermRefs());
        if (autoTerm)
            matchedTermIDs << autoTerm->ID();
        if (hasAllTerms)
            coveredKeywords << text;
        matched << text;
    }
    if (!matched.isEmpty())
        Change([&](AssetFields& f) {
            for (const QString& text : matched)
                f.Keywords.Edit().WasAutoMatched(text);
        });
    return areAllKnown;
}

} // namespace Velmora
