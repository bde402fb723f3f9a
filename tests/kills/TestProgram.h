#pragma once

#include <QStringList>

#include <map>

namespace Velmora {

/// The program without its windows, as a process that `kills` can kill. Like the real program, it saves its data every
/// second.
namespace TestProgram {

/// Lists the photos that the program submits: their titles, and the names of their releases. The reviewers have sent
/// back those whose titles begin with `Revised`, so they are submitted again.
using Photos = std::map<QString, QStringList>;
const Photos& GetPhotos();
constexpr auto Revised = "Sent back";

/// Fills a new account, queues its photos, prints "ready" and waits for a line of input. Then uploads the photos,
/// prints "done" and waits to be killed. The arguments are its data folder, the stand-in's address, and the API key and
/// the refresh token of a sign-in.
int UploadUntilKilled(const QStringList& arguments);

/// Starts with the data of the killed program, queues, uploads and syncs everything, and quits. Prints the failures
/// that the history shows. The arguments are the same.
int RestartAndFinish(const QStringList& arguments);

/// Sets the folders and the version of the program for this process.
void SetEnvironment(const QString& folder);

/// Loads the catalogue from a data folder.
void OpenCatalogue(const QString& folder);

} // namespace TestProgram
} // namespace Velmora
