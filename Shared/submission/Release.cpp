#include "submission/Release.h"

namespace Velmora {

namespace {

std::shared_ptr<const ReleaseFields> NewReleaseFields() {
    auto fields = std::make_shared<ReleaseFields>();
    fields->ID = QUuid::createUuid();
    fields->AddedAt = DateTime::Now();
    return fields;
}

} // namespace

Release::Release() : Record(NewReleaseFields()) {}

} // namespace Velmora
