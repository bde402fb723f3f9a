#pragma once

#include <QStringList>

#include <map>

namespace Velmora {

/// The program as the trials run it: all but its windows. It saves each second.
namespace TestProgram {

/// The photos that it submits, with the names of their releases. Those that the portal has sent back are `Revised`.
using Photos = std::map<QString, QStringList>;
const Photos& GetPhotos();
constexpr auto Revised = "Sent back";

/// Fills a new account, queues all its photos, says "ready" and waits for a line. Then it uploads, says "done", and
/// goes on until it is killed. Its arguments are its folder, the stand-in's address, and the key and handle of a
/// sign-in.
int UploadUntilKilled(const QStringList& arguments);

/// Starts again on the same data, queues, uploads and syncs what there is, and quits.
int RestartAndFinish(const QStringList& arguments);

/// Tells this process where the program and its data are.
void SetEnvironment(const QString& folder);

/// Opens the catalogue of that folder.
void OpenCatalogue(const QString& folder);

} // namespace TestProgram
} // namespace Velmora
