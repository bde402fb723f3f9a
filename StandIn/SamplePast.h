#pragma once

#include <QString>

namespace Velmora {

class SimulatedAgency;

/// Creates sample data for the contributors of both sites: a portfolio of real photos, batches with reviews, boards,
/// briefs, and royalty statements of three years. `server` must have been created with a folder, in which the photos
/// are saved.
///
/// The portal stores its batches, so only the first start creates them. The statements are written to
/// `statementsFolder`, from where the user can drop them on the program's window.
void AddSamplePortfolio(SimulatedAgency& server, const QString& statementsFolder);

} // namespace Velmora
