#pragma once

#include "base/DateTime.h"

#include <optional>

namespace Velmora {

enum class ReleaseType;
enum class ReleaseEnhanced;

/// What is wrong with a release: a model's must say when the model was born and whether the picture was enhanced.
class ReleaseErrors {
public:
    ReleaseErrors(ReleaseType type, const std::optional<DateTime>& birthDate, ReleaseEnhanced enhanced);

    int ErrorCount() const { return int(birthDateMissing_) + int(birthDateImpossible_) + int(enhancedMissing_); }

    bool HasErrors() const { return ErrorCount() > 0; }

    /// The texts for the user, empty where nothing is wrong.
    QString BirthDateErrorString() const;
    QString EnhancedErrorString() const;

    /// All of them as a list for a page.
    QString ErrorStringHtml() const;

private:
    bool birthDateMissing_ = false;
    bool birthDateImpossible_ = false;
    bool enhancedMissing_ = false;
};

} // namespace Velmora
