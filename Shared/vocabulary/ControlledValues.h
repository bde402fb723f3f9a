#pragma once

#include "catalogue/AssetEnums.h"

#include <QStringList>

namespace Velmora {

/// The lists of values that the portal accepts in some fields. Assets store the position of a value in its list.
/// Position 0 means that the field has no value.
///
/// The lists are in MacApp/resources/vocabulary/, except that of the countries, which comes from Refs::Countries. Each
/// line has a text and, if the portal uses keys for this field, a key. The number of a line is the position that assets
/// store, so lines are never moved or removed.
///
/// Any thread may call these functions. They throw an Exception for a field without such a list. If a list lacks a
/// value, they report that to the backend and return no value.
class ControlledValues {
public:
    /// Some fields share a list of values. For example, FrameRate uses the list of OriginalFrameRate, so
    /// MappedDef(FrameRate) returns OriginalFrameRate. For most fields, returns `field` itself.
    static FieldDef MappedDef(FieldDef field);

    /// GetValues returns the texts of all values that the field accepts. GetKeys returns the portal's codes for them,
    /// which only some fields have. The index in these lists is the position that assets store.
    static const QStringList& GetValues(FieldDef field);
    static const QStringList& GetKeys(FieldDef field);

    static QString GetValue(FieldDef field, qint32 index);
    static QString GetKey(FieldDef field, qint32 index);

    static qint32 GetValueIndex(FieldDef field, const QString& text);
    static qint32 GetKeyIndex(FieldDef field, const QString& key);

    /// Returns the text that belongs to a key, or the key itself if it has no text.
    static QString GetKeyValue(FieldDef field, const QString& key);
};

} // namespace Velmora
