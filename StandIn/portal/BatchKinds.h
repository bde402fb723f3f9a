#pragma once

#include "StandIn/portal/PortalRecords.h"

#include <span>

namespace Velmora {

/// A type of batch, such as Lumbre videos, and the portal's rules for the metadata of its contributions.
struct BatchKind {
    QStringView submissionType;
    /// The name by which clients request these rules. The role that allows an account to create such batches has the
    /// same name.
    QStringView assetType;
    AgencySite site;

    enum Medium { Photo, Video, Illustration } medium;

    bool isEditorial;

    static std::span<const BatchKind> All();

    /// Throws an HttpError if the portal doesn't know this type.
    static const BatchKind& GetForType(QStringView submissionType);

    /// Returns the rules for each field, as the API sends them: whether it is required, whether clients may change it,
    /// and its default value.
    QJsonObject GetFieldRules() const;

    /// True if contributions of this type have this field, and clients may change it.
    bool HasEditableField(QStringView field) const;

    /// Returns the fields of a contribution after a write of its metadata. An empty value deletes a field. Fields that
    /// aren't in `sent` stay. Throws an HttpError that lists all invalid fields.
    QJsonObject ValidateAndMergeFields(const QJsonObject& before, const QJsonObject& sent) const;

    /// Returns the fields that must be filled in before the contribution can be submitted. The API sends this object as
    /// `errors`.
    QJsonObject FindMissingFields(const QJsonObject& fields) const;
};

/// True for null, an empty text and an empty list.
bool IsEmptyValue(const QJsonValue& value);

/// Returns the allowed values of each field that has a fixed list of them.
QJsonObject GetAllowedValuesByField();

} // namespace Velmora
