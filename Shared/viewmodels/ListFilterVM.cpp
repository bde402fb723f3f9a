/*
 * Keeps a row of segments in step with flags. ModelToView reads the flags into the segments, and a
 * click takes the opposite path through OnSelectionChanged, which then makes the list filter
 * again. Both go through the virtual functions IsAnyFlagSet and SetFlags, so a derived class can
 * keep its flags outside the settings.
 */
#include "viewmodels/ListFilterVM.h"

#include "catalogue/Refs.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

void ListFilterVM::OnLoad() {
    onSelection_ = select_.SelectionChanged.connect([this] { OnSelectionChanged(); });
    onLanguage_ = Dbs::Refs().Phrases().LanguageChanged.connect([this] { Localize(); });
    // A reset changes the flags without a click, so both the segments and the list must follow.
    onReset_ = Dbs::Options().WasReset.connect([this] {
        ModelToView();
        filter_.refilter();
    });
}

void ListFilterVM::OnUnload() {
    onSelection_.disconnect();
    onLanguage_.disconnect();
    onReset_.disconnect();
}

void ListFilterVM::ModelToView() {
    const auto segments = filter_.segments();
    for (int i = 0; i < int(segments.size()); ++i)
        select_.SetState(i, IsAnyFlagSet(segments[i].flags));
    // Must come after the states are set, because each tooltip ends with On or Off.
    Localize();
}

void ListFilterVM::Localize() {
    const auto segments = filter_.segments();
    for (int i = 0; i < int(segments.size()); ++i) {
        const Segment& segment = segments[i];
        if (segment.label != Phrase::NoText)
            select_.SetText(i, Env::rsc(segment.label));
        QStringList names;
        for (const Phrase name : segment.names)
            names << Env::rsc(name);
        const QString heading = filter_.heading != Phrase::NoText
                                    ? Env::rsc(filter_.heading) + Literals::LabelSeparator.toString()
                                    : QString();
        select_.SetTooltip(i, heading + names.join(QStringLiteral(", ")) + QStringLiteral(" – ") + OnOff(i));
    }
}

void ListFilterVM::OnSelectionChanged() {
    if (const auto event = filter_.usageEvent)
        Dbs::Admin().CountUse(*event);
    const auto segments = filter_.segments();
    // Write the flags of all segments before the list filters again, or it would still see old
    // ones. Flags that belong to no current segment keep their value.
    for (int i = 0; i < int(segments.size()); ++i)
        SetFlags(select_.GetState(i), segments[i].flags);
    filter_.refilter();
    Localize();
}

bool ListFilterVM::IsAnyFlagSet(qint32 flags) const {
    return Dbs::Options().IsFlagSet(filter_.bank, flags);
}

void ListFilterVM::SetFlags(bool on, qint32 flags) {
    Dbs::Options().SetFlag(filter_.bank, on, flags);
}

QString ListFilterVM::OnOff(int segment) const {
    return Env::rsc(select_.GetState(segment) ? Phrase::On : Phrase::Off);
}

} // namespace Velmora
