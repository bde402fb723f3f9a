#include "catalogue/Asset.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Tags.h"
#include "catalogue/Terms.h"
#include "exchange/CSV_Metadata.h"
#include "media/VideoTools.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "runtime/VL.h"
#include "settings/Admin.h"
#include "vocabulary/ControlledValues.h"

#include <QStringBuilder>

#include <functional>

namespace Velmora {

namespace {

/// Copies cells of a metadata sheet to the fields of an asset, but only to those fields that the editor offers to the
/// user. An invalid cell is added to `problems`, and the others are still copied.
class FieldSetter {
public:
    explicit FieldSetter(Asset& asset) : asset_(asset) {}

    void SetText(FieldDef field, const QString& text) {
        if (!text.isEmpty() && IsAllowed(field))
            asset_.SetField(field, text);
    }

    void SetControlledValue(FieldDef field, const QString& text) {
        if (!text.isEmpty() && IsAllowed(field))
            SetNumber(field, text, ControlledValues::GetValueIndex(field, text));
    }

    /// Sets the field to `number`, the value that `text` stands for. If `text` is invalid, `number` is 0, and the field
    /// keeps its value.
    void SetNumber(FieldDef field, const QString& text, qint32 number) {
        if (number == 0)
            AddProblem(field, text);
        else
            asset_.SetField(field, number);
    }

    void SetFlag(FieldDef field, const QString& text, std::optional<bool> value) {
        if (text.isEmpty() || !IsAllowed(field))
            return;
        if (value)
            asset_.SetField(field, *value);
        else
            AddProblem(field, text);
    }

    /// Runs code that may throw Exception for an invalid cell, and adds the message to `problems`.
    void TryStep(const std::function<void()>& step) {
        try {
            step();
        } catch (const Exception& e) {
            problems << e.Message();
        }
    }

    void AddProblem(FieldDef field, const QString& text) {
        problems << Env::rsc(Phrase::InvalidValueFor, FieldRestriction::FieldLabel(field)) % Literals::LabelSeparator
                        % text;
    }

    bool IsAllowed(FieldDef field) const {
        return Dbs::Admin().Data().FieldRestrictions.FieldIsUIAllowed(asset_, field);
    }

    /// Messages to the user about the invalid cells.
    QStringList problems;

private:
    Asset& asset_;
};

} // namespace

QStringList Asset::UpdateFromCSVMetadata(const CSV_Metadata& row) {
    FieldSetter setter(*this);
    if (const QString title = row.Title(); !title.isEmpty())
        SetTitle(title);
    if (const QString description = row.Description(); !description.isEmpty())
        SetDescription(description);
    if (const QString keywords = row.Keywords(); !keywords.isEmpty())
        SetIptcKeywords(keywords);
    if (const Country* country = row.Country())
        SetShootCountry(country);
    else if (const QString name = row.CountryName(); !name.isEmpty())
        setter.AddProblem(FieldDef::ShootCountry, name);
    setter.SetText(FieldDef::EventID, row.BriefCode());
    if (setter.IsAllowed(FieldDef::CreatedDate))
        setter.TryStep([&] {
            if (const auto created = row.CreatedDate(ShootDate()))
                SetShootDate(created);
        });
    if (setter.IsAllowed(FieldDef::VisualColor))
        setter.TryStep([&] {
            if (const qint32 colour = row.Color())
                SetVisualColor(colour);
        });
    if (setter.IsAllowed(FieldDef::PosterTimecode))
        setter.TryStep([&] {
            if (const QString timecode = row.PosterTimecode(); !timecode.isEmpty())
                SetPosterTimecode(timecode);
        });
    setter.SetText(FieldDef::AlternateId, row.AlternateId());
    setter.SetText(FieldDef::City, row.City());
    setter.SetText(FieldDef::Copyright, row.Copyright());
    setter.SetControlledValue(FieldDef::PreferredLicenseModel, row.PreferredLicenseModel());
    setter.SetText(FieldDef::ProvinceState, row.ProvinceState());
    if (const QString rank = row.Rank(); !rank.isEmpty() && setter.IsAllowed(FieldDef::Rank)) {
        bool isNumber = false;
        const qint32 number = rank.toInt(&isNumber);
        isNumber ? SetRank(number) : setter.AddProblem(FieldDef::Rank, rank);
    }
    setter.SetText(FieldDef::ContentProviderName, row.ProviderName());
    setter.SetControlledValue(FieldDef::ContentProviderTitle, row.ProviderTitle());
    setter.SetText(FieldDef::CreditLine, row.CreditLine());
    setter.SetFlag(FieldDef::ExclusiveCoverage, row.GetValue("ExclusiveCoverage"), row.ExclusiveCoverage());
    setter.SetFlag(FieldDef::ReadyForSale, row.GetValue("ReadyForSale"), row.ReadyForSale());
    // If the editor doesn't offer the field "Ready for sale", the agency sells every asset of this type. Tell the user
    // that the "no" in the sheet has no effect.
    if (row.ReadyForSale() == false && !setter.IsAllowed(FieldDef::ReadyForSale)) {
        setter.AddProblem(FieldDef::ReadyForSale, row.GetValue("ReadyForSale"));
        setter.problems.last() += ". " + Env::rsc(Phrase::AllowedValues, QStringLiteral("true"));
    }
    setter.SetText(FieldDef::SpecialInstructions, row.SpecialInstructions());
    setter.SetFlag(FieldDef::ExclusiveToQuarrin, row.GetValue("ExclusiveToQuarrin"), row.ExclusiveToQuarrin());
    setter.SetControlledValue(FieldDef::ParentSource, row.ParentSource());
    if (const QString risk = row.RiskCategory(); !risk.isEmpty() && setter.IsAllowed(FieldDef::RiskCategory))
        setter.SetNumber(FieldDef::RiskCategory, risk, ControlledValues::GetKeyIndex(FieldDef::RiskCategory, risk));
    return setter.problems;
}

void Asset::SetVideoInfo(const MediaInfo& info, const QString& path) {
    Change([&](AssetFields& f) {
        AssetVideo& video = f.Video.Edit();
        video.ClipLength = info.Duration;
        video.Format = info.FormatLongName;
        video.AudioCodec.clear();
        f.Set(AssetFlag::Audio, false);
        bool hasVideoStream = false;
        for (const MediaInfo::Stream& stream : info.Streams) {
            if (stream.CodecType == QStringLiteral("audio")) {
                video.AudioCodec = stream.CodecLongName;
                f.Set(AssetFlag::Audio, true);
            }
            if (stream.CodecType != QStringLiteral("video"))
                continue;
            if (hasVideoStream) {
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
                // Of several video streams, use the one with the lowest frame rate. The others are only previews.
                if (stream.FrameRate <= 0 || stream.FrameRate >= video.VideoFramerate)
                    continue;
            }
            hasVideoStream = true;
            // Use the length of the video stream, because the sound may be longer.
            video.ClipLength = stream.Duration > 0 ? stream.Duration : info.Duration;
            f.ImageWidth = stream.Width;
            f.ImageHeight = stream.Height;
            video.VideoCodec = stream.CodecLongName;
            video.VideoFramerate = stream.FrameRate;
            video.VideoPixelFormat = stream.PixelFormat;
        }
    });
    VL::ReportAppEvent(AppEvent::VideoInfo, nullptr, info.ToolOutput);
}

void Asset::AddTagAndTerms(const QString& text, const std::vector<std::shared_ptr<Term>>& terms) {
    Velmora::TermRefs refs;
    refs.RegisterAndAddTerms(terms);
    const auto tag = Dbs::Tags().AddOrUpdate(std::make_shared<Tag>(KeywordText::ToLower(text), refs));
    const auto [autoTerm, hasAllTerms] = tag->EvaluateAutoTerm(TermRefs());
    Change([&](AssetFields& f) {
        if (autoTerm)
            f.TermRefs.Add(autoTerm->ID());
        if (!hasAllTerms)
            f.Keywords.Edit().Add(text, !autoTerm);
    });
}

bool Asset::ProcessKeywords(QSet<QString>& coveredKeywords, QSet<qint32>& matchedTermIDs,
                            std::optional<QStringList> keywords) {
    bool areAllKnown = true;
    QStringList matched;
    for (const QString& text : keywords.value_or(Keywords().Texts)) {
        const auto tag = Dbs::Tags()[text];
        areAllKnown &= tag != nullptr;
        if (!tag)
            continue;
        const auto [autoTerm, hasAllTerms] = tag->EvaluateAutoTerm(TermRefs());
        const bool getsTerm = autoTerm && Keywords().NeedsAutoMatch(text);
        if (getsTerm) {
            matchedTermIDs << autoTerm->ID();
            matched << text;
        }
        // The asset no longer needs the keyword if it has all terms that the keyword can mean. `hasAllTerms` assumes
        // that the asset has autoTerm or gets it now. This is wrong if the user has removed that term, so check it.
        if (hasAllTerms && (getsTerm || !autoTerm || TermRefs().Exists(autoTerm->ID())))
            coveredKeywords << text;
    }
    if (!matched.isEmpty())
        Change([&](AssetFields& f) {
            for (const QString& text : matched)
                f.Keywords.Edit().WasAutoMatched(text);
        });
    return areAllKnown;
}

} // namespace Velmora
