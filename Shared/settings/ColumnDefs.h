#pragma once

#include "settings/ColumnID.h"

#include <QString>

#include <span>

namespace Velmora {

enum class Phrase;

/// The kind of cell that a column shows.
enum class ColumnType {
    Thumbnail = 10,
    Number = 11,
    DecimalNumber = 12,
    Text = 13,
    Date = 14,
    DateAndTime = 15,
    /// A check box that only works while its row is edited.
    EditCheckBox = 21,
    CheckBox = 22,
    Icon = 23,
};

enum class ColumnGridAlign { Left = 0, Centre = 1, Right = 2 };

/// What a list needs to know of a column, whichever view shows it.
struct ColumnBase {
    ColumnID ID;
    /// The key by which a list sorts. Columns of different lists share it when they show the same.
    QStringView Property;
    /// The phrases of its header and of its entry in the column chooser.
    Phrase CaptionRscID;
    Phrase ShortInfoRscID;
    ColumnType Type;
    ColumnGridAlign TextAlign;
    /// Nothing acts on it: 0 for a new column.
    int TotalsType;
    int DefaultWidth;
    bool AllowSort;
    /// Narrower than this, it shows the compact form of its property.
    int CompactWidthTresshold = 0;

    QString GetSmartProperty(int width) const;
    QString Caption() const;
    QString NameWithShortInfo() const;

    bool NeedsEditMode() const { return Type == ColumnType::EditCheckBox; }

    bool CanBeRemoved() const { return Type != ColumnType::EditCheckBox && Type != ColumnType::CheckBox; }
};

/// The catalogue of all columns.
class ColumnDefs {
public:
    /// In the order of their IDs.
    static std::span<const ColumnBase> All();

    static const ColumnBase* Find(ColumnID id);
};

} // namespace Velmora
