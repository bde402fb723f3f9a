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
    /// A check box that the user can only click while its row is being edited.
    EditCheckBox = 21,
    CheckBox = 22,
    Icon = 23,
};

enum class ColumnGridAlign { Left = 0, Centre = 1, Right = 2 };

/// The definition of a column. It is the same in all views.
struct ColumnBase {
    ColumnID ID;
    /// Lists use this name to sort by the column. Columns of different kinds of records may have the same name.
    QStringView Property;
    /// The text of the column's header.
    Phrase CaptionRscID;
    /// The header's tooltip, which is also the column's name in the menu for choosing columns.
    Phrase ShortInfoRscID;
    ColumnType Type;
    ColumnGridAlign TextAlign;
    /// Nothing uses this value. Use 0 for a new column.
    int TotalsType;
    int DefaultWidth;
    bool AllowSort;
    /// If the column is narrower than this, GetSmartProperty returns another property, which has a shorter text. So
    /// far, nothing uses this.
    int CompactWidthTresshold = 0;

    QString GetSmartProperty(int width) const;
    QString Caption() const;
    QString NameWithShortInfo() const;

    bool NeedsEditMode() const { return Type == ColumnType::EditCheckBox; }

    bool CanBeRemoved() const { return Type != ColumnType::EditCheckBox && Type != ColumnType::CheckBox; }
};

/// The definitions of all columns.
class ColumnDefs {
public:
    /// Returns all columns, sorted by ID.
    static std::span<const ColumnBase> All();

    static const ColumnBase* Find(ColumnID id);
};

} // namespace Velmora
