#pragma once

#include "agency/Brief.h"

#include <QMap>

namespace Velmora {

// Whatever gives HTML here escapes the feed's texts, and lets none but web addresses into links and images.

struct FIR_Bullet {
    QString bulletType, bodyText, linkDestination;

    QString asHTML() const;

    template <class V>
    void Fields(V& v) {
        v("bulletType", bulletType)("bodyText", bodyText)("linkDestination", linkDestination);
    }
};

struct FIR_BulletedList {
    /// In camel case.
    QString propertyName;
    std::vector<FIR_Bullet> bullets;

    QString Label() const;
    QString asHTML() const;
    QString Regions() const;

    template <class V>
    void Fields(V& v) {
        v("propertyName", propertyName)("bullets", bullets);
    }
};

struct FIR_Hyperlink {
    QString url, label;

    QString asHTML() const;

    template <class V>
    void Fields(V& v) {
        v("url", url)("label", label);
    }
};

struct FIR_Image {
    QString url, artist, assetId;

    QString asHTML() const;

    template <class V>
    void Fields(V& v) {
        v("url", url)("artist", artist)("assetId", assetId);
    }
};

/// The texts of a brief in one language.
struct FIR_LocalizedInfo {
    std::optional<QString> title;
    QString summary;
    std::optional<std::vector<FIR_Hyperlink>> hyperlinks;
    std::vector<FIR_BulletedList> bulletedLists;

    /// In HTML.
    QString Summary() const;
    QString asHTML() const;
    QString Regions() const;

    template <class V>
    void Fields(V& v) {
        v("title", title)("summary", summary)("hyperlinks", hyperlinks)("bulletedLists", bulletedLists);
    }
};

/// A creative brief as both feeds and the portal tell it.
struct FIR_Brief {
    /// English comes first.
    static constexpr std::array Languages = {"en", "fr", "de", "ru", "es", "ko", "ja", "it", "pl", "sv", "nl", "tr"};

    QString id, meId;
    std::optional<DateTime> startDate, endDate;
    qint32 rewardValue = 0;
    QMap<QString, bool> tags;
    QString title, description, briefType;
    QStringList contentTypes;
    QString modelRequirements, backgroundImageUrl;
    QStringList freewords;
    std::vector<FIR_Image> exampleImages;
    /// In the order of Languages.
    std::array<std::optional<FIR_LocalizedInfo>, Languages.size()> localized;

    bool GetTag(const QString& key) const { return tags.value(key); }

    bool LumbreOnly() const;
    bool QuarrinOnly() const;
    bool ShowOnDesktop() const;
    bool ShowOnMobile() const;
    bool ExclusiveQuarrin() const;
    bool ExclusiveLumbre() const;
    bool NonExclusiveLumbre() const;

    bool ExclusivesOnly() const { return ExclusiveQuarrin() || ExclusiveLumbre(); }

    bool IsStills() const;
    bool IsVideo() const;
    bool IsIllustration() const;
    bool IsFernick() const;
    bool UserCanUploadOneOfTheTypes() const;
    bool UserIsLumbreExclusiveForOneOfTheTypes() const;

    /// In the program's language; in English where the feeds don't know that language. Null when the brief lacks it.
    const FIR_LocalizedInfo* LocalizedInfo() const;
    Velmora::ModelType ModelType() const;
    Velmora::BriefType BriefType() const;
    /// Both in HTML.
    QString BodyFallback() const;
    QString ExampleImages() const;

    template <class V>
    void Fields(V& v) {
        v("id", id)("meId", meId)("startDate", startDate)("endDate", endDate)("rewardValue", rewardValue);
        v("tags", tags)("title", title)("description", description)("briefType", briefType);
        v("contentTypes", contentTypes)("modelRequirements", modelRequirements);
        v("backgroundImageUrl", backgroundImageUrl)("freewords", freewords)("exampleImages", exampleImages);
        for (size_t i = 0; i < Languages.size(); ++i)
            v(Languages[i], localized[i]);
    }
};

/// The answer of the creative-brief feed.
struct FIR_Briefs : std::vector<FIR_Brief> {
    /// The first with that ID, or null.
    const FIR_Brief* GetForMeId(const QString& meId) const;

    static QString TitleAsHTML(const QString& text);

    /// This service refuses by its status, never within such an answer.
    static QString ErrorStr() { return {}; }
};

/// Takes over what the feed says. What the user marked stays.
void ReadFromKRT(BriefFields& brief, const FIR_Brief& feed);

} // namespace Velmora
