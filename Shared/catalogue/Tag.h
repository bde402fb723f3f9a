#pragma once

#include "catalogue/Term.h"
#include "catalogue/TermRefs.h"

namespace Velmora {

/// The stored values of a tag: a keyword that the user typed, and the terms of the agency's vocabulary that it may
/// mean.
struct TagFields : PersistableObject {
    QString Text;
    /// The terms that the text may mean. Despite the name, this isn't only for English texts.
    TermRefs EnglishTermRefs;
    /// Part of the file format, but not used.
    TermRefs LocalTermRefs;
    /// The keyword language in which the text was looked up. In another language it may mean something else. Empty if
    /// the tag comes from an older file: then the text is looked up again.
    QString Locale;
    /// The ID by which assets in files before format 10 refer to the tag. It isn't saved any more.
    QUuid V36ID;

    const QString& Key() const { return Text; }

    void PersistData(BinaryWriter& to) const;
    bool UnpersistData(BinaryReader& from);

    bool operator==(const TagFields& other) const {
        return Text == other.Text && EnglishTermRefs == other.EnglishTermRefs && LocalTermRefs == other.LocalTermRefs
               && Locale == other.Locale;
    }
};

/// The result of Tag::EvaluateAutoTerm.
struct AutoTermInfo {
    /// The tag's term that has the same text as the tag, or null.
    std::shared_ptr<Term> AutoTerm;
    /// True if the asset has all terms that the keyword may mean, once AutoTerm is added. These terms then replace the
    /// keyword.
    bool AllTermsPresent = false;
};

/// A keyword that a user typed, in lower case, with the terms that the portal found for it.
class Tag : public Record<TagFields> {
public:
    using Record::Record;

    Tag(const QString& text, Velmora::TermRefs terms);

    const QString& Text() const { return Data().Text; }

    const Velmora::TermRefs& TermRefs() const { return Data().EnglishTermRefs; }

    /// Returns the tag's term that has the same text as the tag, or null.
    std::shared_ptr<Term> AutoMatchTerm() const;
    AutoTermInfo EvaluateAutoTerm(const Velmora::TermRefs& assetTerms) const;
};

} // namespace Velmora
