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

/// A brief as the agency's app for contributors shows it. Most of what it says stands in texts written for people.
struct CONT_Brief {
    qint32 brief_id = 0;
    /// Both in HTML.
    QString title, description;
    QString meid, start;
    /// A date, a number of days that remain, or that it is always needed.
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

    /// Reports a text that it can't make sense of.
    std::optional<DateTime> ExpiresAt() const;

    /// The day alone.
    static std::optional<DateTime> ParseDate(const QString& text);

    template <class V>
    void Fields(V& v) {
        v("brief_id", brief_id)("title", title)("description", description)("meid", meid)("start", start);
        v("expiry", expiry)("images", images)("tags", tags);
    }
};

} // namespace Velmora
