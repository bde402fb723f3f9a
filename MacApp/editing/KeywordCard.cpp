/*
 * Turns a box of the keyword pane into a KeywordCard, that is, a tint and a list of rows with
 * texts and callbacks. FromBox chooses the builder by the box's type. The cards for tags and
 * suggestions begin with a heading, and the box's status decides which rows follow. Texts, colours
 * and counts are read once, so a changed box needs a new card, whereas getPresence asks the
 * controller when it is called. Callbacks that act on the box share its ownership, so a copied row
 * still works after the panel has dropped the box.
 */
#include "editing/KeywordCard.h"

#include "catalogue/Terms.h"
#include "editing/MultiTermBoxVM.h"
#include "editing/SuggestBoxVM.h"
#include "editing/TagsBoxVM.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/IPlatform.h"
#include "runtime/Literals.h"
#include "runtime/Phrase.h"
#include "settings/Admin.h"
#include "vocabulary/CVColor.h"

namespace Velmora {

namespace {

using Modifiers = Qt::KeyboardModifiers;

// The fourth number is the opacity out of 255. 44 is about 17 percent, so the panel's background
// stays visible through the tint.
const QColor TagTint(150, 150, 150, 44);
const QColor SuggestionTint(224, 163, 30, 56);
const QColor CueCardTint(105, 177, 190, 56);

QColor GetTermTint(const QString& name) {
    static const QHash<QString, QColor> tints{{QStringLiteral("term0"), QColor(74, 133, 19, 64)},
                                              {QStringLiteral("term1"), QColor(202, 109, 28, 72)},
                                              {QStringLiteral("term2"), QColor(153, 153, 153, 48)},
                                              {QStringLiteral("term3"), QColor(74, 133, 19, 24)},
                                              {QStringLiteral("term4"), QColor(202, 109, 28, 28)}};
    // A name that isn't in the table gives a default QColor, which is invalid, and not
    // Qt::transparent.
    return tints.value(name);
}

// Empty if the term has no default data or if the Popularity option isn't set in the Admin data.
// Otherwise the pair has the order that KeywordRow::popularity expects: first the number, then the
// bars.
std::optional<std::pair<int, int>> GetPopularity(qint32 termID) {
    const auto* data = Dbs::Terms().GetDefaultTermData(termID);
    if (!data || !Dbs::Admin().Data().KeywordSuggestions.IsOptionSet(KeywordSuggestionOption::Popularity))
        return {};
    return std::pair(int(data->Popularity), data->PopIdx());
}

// Leaves `onClick` null, because tags and suggestions handle clicks differently; the caller has to
// set it. An empty `tag` means that the term comes from a suggestion box. The row keeps the term
// alive but refers to the controller only by reference, so the controller must outlive the row.
KeywordRow MakeOfferedTermRow(const std::shared_ptr<Term>& term, const IKeywordsController& controller,
                              const QString& tag) {
    return {.kind = KeywordRow::OfferedTerm,
            .text = term->Text(),
            .toolTip = Env::rsc(tag.isEmpty() ? Phrase::SuggestionClickHint : Phrase::TagTermClickHint),
            .popularity = GetPopularity(term->ID()),
            .getPresence = [&controller, term, tag] { return controller.TermIsInTermPanel(term, tag); }};
}

KeywordRow MakeProgressRow(Phrase activity) {
    return {.kind = KeywordRow::Progress, .text = Env::rsc(activity) + Literals::Ellipsis.toString()};
}

// A sign-in error gives three rows: the message, a button for the preferences and Retry. Another
// error gives only the message and Retry.
void AddFailureRows(KeywordCard& card, bool isLoginError, const std::function<void()>& retry) {
    const QString message = isLoginError ? Env::rsc(Phrase::CheckYourSignInDetails)
                                         : Env::rsc(Phrase::ServerError) + '\n' + Env::rsc(Phrase::CheckConnection);
    card.rows.push_back({.kind = KeywordRow::Error, .text = message});
    if (isLoginError)
        card.rows.push_back({.kind = KeywordRow::Button,
                             .text = Env::rsc(Phrase::Preferences),
                             .onClick = [](Modifiers) { Env::Platform().DoPreferences(); }});
    card.rows.push_back(
        {.kind = KeywordRow::Button, .text = Env::rsc(Phrase::Retry), .onClick = [retry](Modifiers) { retry(); }});
}

// The card must have exactly one row. KeywordPanel relies on this: it counts a term's box as one
// row, with the height of a check row, before this card exists.
KeywordCard MakeCard(const std::shared_ptr<MultiTermBoxVM>& box) {
    KeywordRow row{.kind = KeywordRow::AssignedTerm,
                   .text = box->Text(),
                   .toolTip = box->ToolTip(),
                   .popularity = GetPopularity(box->Key()),
                   .checked = box->Selected(),
                   .isOwnKeyword = box->IsUserDefinedKeyword()};
    // Without `onClick`, a click on a disabled term does nothing, but the row keeps its check box
    // and tool tip.
    if (box->Enabled())
        row.onClick = [box](Modifiers) { box->ToggleSelection(); };
    if (!box->SingleSelect())
        row.count = {box->Count(), box->MaxCount()};
    return {GetTermTint(box->Background()), {row}};
}

KeywordCard MakeCard(const std::shared_ptr<TagsBoxVM>& box) {
    KeywordRow heading{.kind = KeywordRow::Heading,
                       .text = box->Key(),
                       .icon = QStringLiteral("Tag"),
                       .onRemove = [box] { box->OnRemoveClicked(); },
                       .removeToolTip = Env::rsc(Phrase::RemoveTag)};
    // There are three cases. If the tag is already on all assets, the heading gets neither a tool
    // tip nor a click. If something prevents adding it, the tool tip gives the reason. Otherwise a
    // click on the heading adds the tag as the user's own keyword.
    const bool isOnAll = box->Controller().CandidateIsInTermPanel(box->Key()) == TermPresence::OnAll;
    const QString obstacle = isOnAll ? QString() : box->GetReasonKeywordCannotBeAdded();
    if (!obstacle.isEmpty()) {
        heading.toolTip = obstacle;
    } else if (!isOnAll) {
        heading.toolTip = Env::rsc(Phrase::AddAsOwnKeyword);
        heading.onClick = [box](Modifiers modifiers) { box->OnLabelClicked(modifiers & Qt::ShiftModifier); };
    }
    // The card gets a copy of `heading`. Later changes must go to `card.rows.front()`, while
    // `heading` keeps its first tool tip and click for the button below.
    KeywordCard card{TagTint, {heading}};
    switch (box->DetermineStatus()) {
    case TagsBoxVM::Status::Failed:
        AddFailureRows(card, box->HasLoginError(), [box] { box->OnRetryClicked(); });
        break;
    case TagsBoxVM::Status::ContactingServer:
        card.rows.push_back(MakeProgressRow(Phrase::LookingForKeywords));
        break;
    case TagsBoxVM::Status::Known:
        for (const qint32 id : box->TermIDs()) {
            card.rows.push_back(MakeOfferedTermRow(Dbs::Terms()[id], box->Controller(), box->Key()));
            // Capture the ID and look at the modifiers only when the click comes. On macOS, Qt by
            // default reports the Command key as ControlModifier.
            card.rows.back().onClick = [box, id](Modifiers modifiers) {
                box->OnItemClicked(id, modifiers & Qt::ShiftModifier, modifiers & Qt::ControlModifier,
                                   modifiers & Qt::AltModifier);
            };
        }
        // One row means that only the heading is there, so the vocabulary offers no term for this
        // tag. If the tag can be added, a button repeats the heading's click; if not, a note says
        // why. If it is on all assets, the heading stays alone.
        if (card.rows.size() == 1 && heading.onClick) {
            card.rows.front().toolTip = Env::rsc(Phrase::NotInVocabularyClickToAdd);
            card.rows.push_back({.kind = KeywordRow::Button, .text = heading.toolTip, .onClick = heading.onClick});
        } else if (card.rows.size() == 1 && !obstacle.isEmpty()) {
            card.rows.push_back(
                {.kind = KeywordRow::Note, .text = Env::rsc(Phrase::KeywordUnknownToAgency), .toolTip = obstacle});
        }
        break;
    }
    return card;
}

// The card must already have a row, because the separator check looks at the last one.
void AddSuggestionRows(KeywordCard& card, const std::shared_ptr<SuggestBoxVM>& box) {
    for (const qint32 id : box->TermIDs()) {
        if (id == KeywordSuggestions::SeparatorID) {
            // Add a separator only directly after a term. Terms may be left out below, and two
            // separators could otherwise meet: separator, 5, separator, separator, 7 becomes 5,
            // separator, 7.
            if (card.rows.back().kind == KeywordRow::OfferedTerm)
                card.rows.push_back({.kind = KeywordRow::Separator});
            continue;
        }
        // Leave out terms whose text isn't known until the vocabulary is loaded.
        const auto term = Dbs::Terms()[id];
        if (!term->IsStored())
            continue;
        // This reference is valid only until the next row is added, since the vector may then move
        // its rows.
        KeywordRow& row = card.rows.emplace_back(MakeOfferedTermRow(term, box->Controller(), {}));
        row.onClick = [box, id](Modifiers modifiers) {
            box->OnItemClicked(id, modifiers & Qt::ControlModifier, modifiers & Qt::AltModifier);
        };
        // Only colour suggestions get a swatch. A transparent one is still a swatch, unlike an
        // empty optional.
        if (box->SuggestionType() == KeywordSuggestionType::Color) {
            const auto color = CVColor::FindColorNamedByTerm(id);
            row.swatch = color ? QColor(*color) : QColor(Qt::transparent);
        }
    }
    if (box->HasMoreTerms())
        card.rows.push_back({.kind = KeywordRow::Button,
                             .text = Env::rsc(Phrase::More) + Literals::Ellipsis.toString(),
                             .onClick = [box](Modifiers) { box->OnMoreClicked(); }});
}

KeywordCard MakeCard(const std::shared_ptr<SuggestBoxVM>& box) {
    KeywordCard card{box->IsRealSuggestion() ? SuggestionTint : CueCardTint,
                     {{.kind = KeywordRow::Heading,
                       .text = QLocale().toUpper(Env::rsc(box->TitleRscID())),
                       .icon = box->IconName(),
                       .onRemove = [box] { box->OnRemoveClicked(); },
                       .removeToolTip = Env::rsc(Phrase::Close)}}};
    // simplified() turns line breaks and runs of spaces into single spaces, so a query of several
    // lines becomes one paragraph.
    if (box->SuggestionType() == KeywordSuggestionType::Textual && !box->Query().isEmpty())
        card.rows.push_back({.kind = KeywordRow::Query, .text = box->Query().simplified()});
    switch (box->DetermineStatus()) {
    case SuggestBoxVM::Status::Failed:
        AddFailureRows(card, box->HasLoginError(), [box] { box->OnRetryClicked(); });
        break;
    case SuggestBoxVM::Status::ContactingServer:
        card.rows.push_back(MakeProgressRow(box->SuggestionType() == KeywordSuggestionType::Color
                                                ? Phrase::AnalyzingColors
                                                : Phrase::LookingForKeywords));
        break;
    case SuggestBoxVM::Status::NoneFound:
        card.rows.push_back({.kind = KeywordRow::Note, .text = box->EmptyResponseTxt()});
        break;
    case SuggestBoxVM::Status::Available:
        AddSuggestionRows(card, box);
        break;
    }
    return card;
}

} // namespace

// The casts aren't checked at run time, so Type() must match the real class. `box` must not be
// null; the panel gives its More button a finished card and so doesn't call this for it.
KeywordCard KeywordCard::FromBox(const std::shared_ptr<FlowPanelItem>& box) {
    switch (box->Type()) {
    case FlowPanelItemType::MultiTermBox:
        return MakeCard(std::static_pointer_cast<MultiTermBoxVM>(box));
    case FlowPanelItemType::TagsBox:
        return MakeCard(std::static_pointer_cast<TagsBoxVM>(box));
    case FlowPanelItemType::SuggestBox:
        return MakeCard(std::static_pointer_cast<SuggestBoxVM>(box));
    }
    // A new FlowPanelItemType needs its own case above, because reaching this line is undefined
    // behaviour.
    Q_UNREACHABLE();
}

} // namespace Velmora
