#include "support/HungDrive.h"

#include <QFile>

#include <atomic>
#include <condition_variable>
#include <cstdarg>
#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <mutex>
#include <sys/stat.h>
#include <unistd.h>

namespace Velmora {

namespace {

std::atomic<bool> isWatched = false;
std::mutex driveMutex;
std::condition_variable woken;
// These are only touched while it is locked.
bool hangs = false;
HungDrive::Kind kind = {};
std::string folder;
QStringList mainThreadAccesses;
QStringList flushedFiles;
int waitingCount = 0;

void RecordMainThreadAccess(const char* call, const char* path) {
    mainThreadAccesses << QString::fromLatin1(call) + ' ' + QFile::decodeName(path);
}

/// Only while it is locked.
bool IsOnDrive(std::string_view path) {
    return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

void WaitUntilResumed(std::unique_lock<std::mutex>& lock) {
    ++waitingCount;
    woken.wait(lock, [] { return !hangs; });
    --waitingCount;
    woken.notify_all();
}

/// What every look at a file goes through.
void OnFileAccess(const char* call, const char* path) {
    if (!isWatched || !path)
        return;
    std::unique_lock lock(driveMutex);
    if (!IsOnDrive(path))
        return;
    if (::gettid() == ::getpid())
        return RecordMainThreadAccess(call, path);
    if (kind == HungDrive::Kind::Dead)
        WaitUntilResumed(lock);
}

/// What everybody goes through who waits until a file has reached the drive.
void OnFlush(int file) {
    if (!isWatched)
        return;
    const QString path = QFile::symLinkTarget(QStringLiteral("/proc/self/fd/%1").arg(file));
    std::unique_lock lock(driveMutex);
    if (!IsOnDrive(QFile::encodeName(path).toStdString()))
        return;
    WaitUntilResumed(lock);
    flushedFiles << path;
}

template <typename Function>
Function* Real(Function*, const char* name) {
    return reinterpret_cast<Function*>(::dlsym(RTLD_NEXT, name));
}

} // namespace

HungDrive::HungDrive(const QString& path, Kind ofWhichKind) {
    const std::lock_guard lock(driveMutex);
    folder = QFile::encodeName(path).toStdString();
    kind = ofWhichKind;
    mainThreadAccesses.clear();
    flushedFiles.clear();
    isWatched = hangs = true;
}

HungDrive::~HungDrive() {
    Resume();
    // Whoever wakes up too late would wait for the next drive, too.
    std::unique_lock lock(driveMutex);
    woken.wait(lock, [] { return waitingCount == 0; });
    isWatched = false;
}

void HungDrive::Resume() {
    const std::lock_guard lock(driveMutex);
    hangs = false;
    woken.notify_all();
}

int HungDrive::GetWaitingCount() {
    const std::lock_guard lock(driveMutex);
    return waitingCount;
}

QStringList HungDrive::TakeMainThreadAccesses() {
    const std::lock_guard lock(driveMutex);
    return std::exchange(mainThreadAccesses, {});
}

QStringList HungDrive::GetFlushedFiles() {
    const std::lock_guard lock(driveMutex);
    return flushedFiles;
}

} // namespace Velmora

// These take the place of the C library's own, for Qt and all other libraries too.

#define REAL(function) static auto* const real = Velmora::Real(&::function, #function)

extern "C" {

int stat(const char* path, struct stat* found) noexcept {
    REAL(stat);
    Velmora::OnFileAccess("stat", path);
    return real(path, found);
}

int stat64(const char* path, struct stat64* found) noexcept {
    REAL(stat64);
    Velmora::OnFileAccess("stat", path);
    return real(path, found);
}

int lstat(const char* path, struct stat* found) noexcept {
    REAL(lstat);
    Velmora::OnFileAccess("lstat", path);
    return real(path, found);
}

int lstat64(const char* path, struct stat64* found) noexcept {
    REAL(lstat64);
    Velmora::OnFileAccess("lstat", path);
    return real(path, found);
}

int statx(int base, const char* path, int flags, unsigned mask, struct statx* found) noexcept {
    REAL(statx);
    Velmora::OnFileAccess("statx", path);
    return real(base, path, flags, mask, found);
}

int access(const char* path, int mode) noexcept {
    REAL(access);
    Velmora::OnFileAccess("access", path);
    return real(path, mode);
}

ssize_t readlink(const char* path, char* target, size_t size) noexcept {
    REAL(readlink);
    Velmora::OnFileAccess("readlink", path);
    return real(path, target, size);
}

DIR* opendir(const char* path) {
    REAL(opendir);
    Velmora::OnFileAccess("opendir", path);
    return real(path);
}

FILE* fopen64(const char* path, const char* mode) {
    REAL(fopen64);
    Velmora::OnFileAccess("fopen", path);
    return real(path, mode);
}

int open(const char* path, int flags, ...) {
    REAL(open);
    va_list more;
    va_start(more, flags);
    const auto mode = va_arg(more, mode_t);
    va_end(more);
    Velmora::OnFileAccess("open", path);
    return real(path, flags, mode);
}

int open64(const char* path, int flags, ...) {
    REAL(open64);
    va_list more;
    va_start(more, flags);
    const auto mode = va_arg(more, mode_t);
    va_end(more);
    Velmora::OnFileAccess("open", path);
    return real(path, flags, mode);
}

int fsync(int file) {
    REAL(fsync);
    Velmora::OnFlush(file);
    return real(file);
}

int fdatasync(int file) {
    REAL(fdatasync);
    Velmora::OnFlush(file);
    return real(file);
}
}
