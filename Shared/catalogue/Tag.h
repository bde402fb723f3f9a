#pragma once

#include "catalogue/Term.h"
#include "catalogue/TermRefs.h"

namespace Velmora {

/// What is stored of a tag.
struct TagFields : PersistableObject {
    QString Text;
    TermRefs EnglishTermRefs;
    TermRefs LocalTermRefs;
    /// Of the keyword language in which it was looked up. In another one the same text means something else.
    /// Empty in files of older formats, so that it is looked up once more.
    QString Locale;
    /// What assets in files of the oldest format call it. Not stored.
    QUuid V36ID;

    const QString& Key() const { return Text; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);

    bool operator==(const TagFields& other) const {
        return Text == other.Text && EnglishTermRefs == other.EnglishTermRefs && LocalTermRefs == other.LocalTermRefs
               && Locale == other.Locale;
    }
};

/// What a tag would bring to an asset.
struct AutoTermInfo {
    /// The term that the tag's own text names, or none.
    std::shared_ptr<Term> AutoTerm;
    /// With AutoTerm, the asset has all terms of the tag, and the free keyword is no longer needed.
    bool AllTermsPresent = false;
};

/// A keyword of the user's, in lower case, and the terms that it was found to mean.
class Tag : public Record<TagFields> {
public:
    using Record::Record;

    Tag(const QString& text, Velmora::TermRefs terms);

    const QString& Text() const { return Data().Text; }

    const Velmora::TermRefs& TermRefs() const { return Data().EnglishTermRefs; }

    /// The tag's term with the tag's own text, or none.
    std::shared_ptr<Term> AutoMatchTerm() const;
    AutoTermInfo EvaluateAutoTerm(const Velmora::TermRefs& assetTerms) const;
};

} // namespace Velmora
