#pragma once

#include "base/DateTime.h"

#include <optional>

namespace Velmora {

enum class ReleaseType;
enum class ReleaseEnhanced;

/// Finds the errors of a release. A model release must contain the date of birth of the photographed person, and say
/// whether the person's appearance was changed digitally.
class ReleaseErrors {
public:
    ReleaseErrors(ReleaseType type, const std::optional<DateTime>& birthDate, ReleaseEnhanced enhanced);

    int ErrorCount() const { return int(birthDateMissing_) + int(birthDateImpossible_) + int(enhancedMissing_); }

    bool HasErrors() const { return ErrorCount() > 0; }

    /// These two functions return a text for the user, or an empty text if there is no error.
    QString BirthDateErrorString() const;
    QString DigitalEnhancementErrorString() const;

    /// Returns all errors as an HTML list.
    QString ErrorStringHtml() const;

private:
    bool birthDateMissing_ = false;
    bool birthDateImpossible_ = false;
    bool enhancedMissing_ = false;
};

} // namespace Velmora
