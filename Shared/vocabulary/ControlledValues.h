#pragma once

#include "catalogue/AssetEnums.h"

#include <QStringList>

namespace Velmora {

/// The values that the portal accepts in fields that take one out of a list. Assets store positions in these lists;
/// position 0 means that there is no value.
///
/// The lists lie in resources/vocabulary/, a line an entry: its text and, where the portal exchanges one, its key. The
/// number of a line is the position that is stored, so lines are never moved or removed.
///
/// Any thread may ask. A field without such a list throws Exception. What a list lacks is reported, and read as none.
class ControlledValues {
public:
    /// The field whose list serves this one.
    static FieldDef MappedDef(FieldDef field);

    /// All texts, from that of position 0.
    static const QStringList& GetValues(FieldDef field);
    static const QStringList& GetKeys(FieldDef field);

    static QString GetValue(FieldDef field, qint32 index);
    static QString GetKey(FieldDef field, qint32 index);

    static qint32 GetValueIndex(FieldDef field, const QString& text);
    static qint32 GetKeyIndex(FieldDef field, const QString& key);

    /// The text of a key, or the key itself where it has none.
    static QString GetKeyValue(FieldDef field, const QString& key);
};

} // namespace Velmora
