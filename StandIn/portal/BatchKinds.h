#pragma once

#include "StandIn/portal/PortalRecords.h"

#include <span>

namespace Velmora {

/// What a batch can hold, and the portal's rules for the fields of such contributions.
struct BatchKind {
    QStringView submissionType;
    /// Its name where the rules are asked for, and that of the role that may upload it.
    QStringView assetType;
    AgencySite site;

    enum Medium { Photo, Video, Illustration } medium;

    bool isEditorial;

    static std::span<const BatchKind> All();

    /// Throws Refusal for a type that there is not.
    static const BatchKind& GetForType(QStringView submissionType);

    /// By the names of the fields, as the portal tells them.
    QJsonObject Rules() const;

    /// Whether such contributions have a field that can be set.
    bool HasEditableField(QStringView field) const;

    /// The fields of a contribution after a write of its metadata. What that doesn't name stays, and an empty value
    /// takes a field away. Throws Refusal with all that is wrong in it.
    QJsonObject ApplyWrite(const QJsonObject& before, const QJsonObject& sent) const;

    /// What a contribution with these fields lacks to be submitted, as the `errors` of an answer.
    QJsonObject FindMissingFields(const QJsonObject& fields) const;
};

/// Null, or a text or list without anything in it.
bool IsEmptyValue(const QJsonValue& value);

/// The values of all fields that take one out of a list, by field.
QJsonObject PortalValueLists();

} // namespace Velmora
