#pragma once

#include "agency/Brief.h"

namespace Velmora {

class Term;

struct CONT_Image {
    QString id, url, title, artist;

    template <class V>
    void Fields(V& v) {
        v("id", id)("url", url)("title", title)("artist", artist);
    }
};

struct CONT_Tag {
    QString term_id, text;

    std::shared_ptr<Term> AsTerm() const;

    template <class V>
    void Fields(V& v) {
        v("term_id", term_id)("text", text);
    }
};

/// A brief in the agency's app for contributors. The server sends most details only within the title and the
/// description, so the functions below search these texts for them.
struct CONT_Brief {
    qint32 brief_id = 0;
    /// Both texts are HTML.
    QString title, description;
    QString meid, start;
    /// When the brief expires: a date, the number of remaining days, or "Always needed".
    std::optional<QString> expiry;
    std::vector<CONT_Image> images;
    std::vector<CONT_Tag> tags;

    QString CleanTitle() const;

    QString CleanMeid() const { return meid.trimmed(); }

    bool AlwaysNeeded() const;

    bool NegativeDaysRemaining() const { return expiry && expiry->startsWith('-'); }

    bool ForContributorAppOnly() const;
    bool ExclusivesOnly() const;
    Velmora::ModelType ModelType() const;
    QString ExtractedMEID() const;
    QString Regions() const;

    std::optional<DateTime> StartsAt() const { return ParseDate(start); }

    /// Returns the day on which the brief expires. Returns none if it never expires or `expiry` is a negative number of
    /// days. If `expiry` can't be parsed, reports this to our backend and returns none.
    std::optional<DateTime> ExpiresAt() const;

    /// Parses a date in one of several formats. Ignores the time of day.
    static std::optional<DateTime> ParseDate(const QString& text);

    template <class V>
    void Fields(V& v) {
        v("brief_id", brief_id)("title", title)("description", description)("meid", meid)("start", start);
        v("expiry", expiry)("images", images)("tags", tags);
    }
};

} // namespace Velmora
