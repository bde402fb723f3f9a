#pragma once

#include <QMap>
#include <QString>

#include <optional>
#include <vector>

namespace Velmora {

/// A term of the vocabulary that the portal finds for a keyword.
struct KRT_SubmissionTerm {
    QString term_id;
    QString term;
    std::vector<QString> aliases;

    template <class V>
    void Fields(V& v) {
        v("term_id", term_id)("term", term)("aliases", aliases);
    }
};

/// What it finds for each of several keywords.
using KRT_SubmissionTerms = QMap<QString, std::vector<KRT_SubmissionTerm>>;

/// A keyword of a contribution. Without an ID it is free text.
struct KRT_SubmissionTermUpdate {
    std::optional<QString> term_id;
    QString term;
    bool valid = false;

    template <class V>
    void Fields(V& v) {
        v("term_id", term_id)("term", term)("valid", valid);
    }

    bool operator==(const KRT_SubmissionTermUpdate&) const = default;
};

} // namespace Velmora
