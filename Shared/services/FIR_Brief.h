#pragma once

#include "agency/Brief.h"

#include <QMap>

namespace Velmora {

// Some functions in this file return HTML. They escape all texts of a brief, and leave out addresses that don't begin
// with http or https.

struct FIR_Bullet {
    QString bulletType, bodyText, linkDestination;

    QString asHTML() const;

    template <class V>
    void Fields(V& v) {
        v("bulletType", bulletType)("bodyText", bodyText)("linkDestination", linkDestination);
    }
};

struct FIR_BulletedList {
    /// The title of the list in camel case, such as `whatWeNeed`.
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

    // Summary and asHTML return HTML.

    QString Summary() const;
    QString asHTML() const;
    QString Regions() const;

    template <class V>
    void Fields(V& v) {
        v("title", title)("summary", summary)("hyperlinks", hyperlinks)("bulletedLists", bulletedLists);
    }
};

/// A brief, which is a request of the agency for certain pictures or videos. The portal sends briefs in this form, and
/// so do the services FIR and DO.
struct FIR_Brief {
    /// The languages in which a brief may have texts. English must be the first, since it is used if the user's
    /// language isn't in this list.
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
    /// The brief's texts in each language, in the order of Languages.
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

    /// Returns the brief's texts in the language of the user interface, or null if it has none. Briefs never have texts
    /// in some languages, such as Portuguese. Users of these languages get the English texts.
    const FIR_LocalizedInfo* LocalizedInfo() const;
    Velmora::ModelType ModelType() const;
    Velmora::BriefType BriefType() const;

    // BodyFallback and ExampleImages return HTML.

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

/// The list of briefs that the service FIR sends (see FIRCmd).
struct FIR_Briefs : std::vector<FIR_Brief> {
    /// Returns the first brief with this `meId`, or null.
    const FIR_Brief* GetForMeId(const QString& meId) const;

    static QString TitleAsHTML(const QString& text);

    /// Always empty, because the service reports errors only by the HTTP status.
    static QString ErrorStr() { return {}; }
};

/// Copies the data of a received brief to a brief of the catalogue. Keeps the flag `Interested`, which the user sets.
void ReadFromKRT(BriefFields& brief, const FIR_Brief& feed);

} // namespace Velmora
