#pragma once

#include "base/Json.h"

namespace Velmora {

/// What most answers of the portal have in common: the members by which it refuses.
struct KRT_Response {
    /// A code, for programs.
    QString error;
    QString error_description;
    std::optional<QString> message;
    /// What is wrong with each field.
    std::optional<OrderedMap<std::optional<std::vector<QString>>>> errors;

    /// Why the portal refused, in its words. Empty when it didn't say.
    QString ErrorStr() const;
    QString ParsedErrorsField() const;

    /// Whether it names fields that were not taken. The rest may be a success.
    bool HasErrors() const { return errors && !errors->empty(); }

    /// For what is taken as a whole or not at all.
    bool IsRefusal() const { return HasErrors() || !error.isEmpty(); }

    /// Reads `3/14/2021` and `3/14/2021 13:05:09`. Anything else but the empty text is reported.
    static std::optional<DateTime> ParseKRTDate(const QString& text);

    /// Several complaints as one text.
    static QString Join(const std::vector<QString>& texts);

    template <class V>
    void Fields(V& v) {
        v("error", error)("error_description", error_description)("message", message)("errors", errors);
    }
};

/// An editorial event.
struct KRT_Event {
    qint32 event_id = 0;
    QString headline, source, date_from, date_to, last_mod_date;

    // They throw Exception for what is no date.

    std::optional<DateTime> DateFrom() const { return ParseDay(date_from); }

    std::optional<DateTime> DateTo() const { return ParseDay(date_to); }

    std::optional<DateTime> LastModDate() const { return ParseDay(last_mod_date); }

    template <class V>
    void Fields(V& v) {
        v("event_id", event_id)("headline", headline)("source", source)("date_from", date_from)("date_to", date_to);
        v("last_mod_date", last_mod_date);
    }

private:
    static std::optional<DateTime> ParseDay(const QString& text);
};

struct KRT_Events {
    std::vector<KRT_Event> events;
    std::vector<QString> errors;

    QString ErrorStr() const { return errors.empty() ? QString() : errors.front(); }

    template <class V>
    void Fields(V& v) {
        v("events", events)("errors", errors);
    }
};

using KRT_ControlledValues = OrderedMap<JsonValue>;

} // namespace Velmora
