#pragma once

#include "base/Json.h"

namespace Velmora {

/// The members that most answers of the portal have in common. They explain why the portal refused a request.
struct KRT_Response {
    /// An error code, which isn't meant for users.
    QString error;
    QString error_description;
    std::optional<QString> message;
    /// The error texts for each field.
    std::optional<OrderedMap<std::optional<std::vector<QString>>>> errors;

    /// Returns the portal's reason for a refusal. Returns an empty text if the portal gave none.
    QString ErrorStr() const;
    QString ParsedErrorsField() const;

    /// True if the portal refused some fields. It may have accepted the others.
    bool HasErrors() const { return errors && !errors->empty(); }

    /// True if the portal refused the request. Use this only for requests that the portal accepts or refuses as a
    /// whole.
    bool IsRefusal() const { return HasErrors() || !error.isEmpty(); }

    /// Parses a date with the month first, with or without a time: `3/14/2021` or `3/14/2021 13:05:09`. Ignores text
    /// after the time, even `PM`. Returns none if the text is no such date, and reports the text unless it is empty.
    static std::optional<DateTime> ParseKRTDate(const QString& text);

    /// Joins several error texts.
    static QString Join(const std::vector<QString>& texts);

    template <class V>
    void Fields(V& v) {
        v("error", error)("error_description", error_description)("message", message)("errors", errors);
    }
};

/// An event that editorial photos and videos cover.
struct KRT_Event {
    qint32 event_id = 0;
    QString headline, source, date_from, date_to, last_mod_date;

    // These functions throw Exception if the text is neither empty nor a date.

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
