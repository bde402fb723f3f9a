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

/// True while a HungDrive exists. Otherwise accesses to files needn't lock the mutex.
std::atomic<bool> isWatched = false;
std::mutex driveMutex;
std::condition_variable stateChanged;
// `driveMutex` protects the variables below.
bool hangs = false;
HungDrive::Kind kind = {};
std::string folder;
QStringList mainThreadAccesses;
QStringList flushedFiles;
int waitingCount = 0;

void RecordMainThreadAccess(const char* call, const char* path) {
    mainThreadAccesses << QString::fromLatin1(call) + ' ' + QFile::decodeName(path);
}

/// The caller must have locked `driveMutex`.
bool IsOnDrive(std::string_view path) {
    return path.starts_with(folder) && (path.size() == folder.size() || path[folder.size()] == '/');
}

void WaitUntilResumed(std::unique_lock<std::mutex>& lock) {
    ++waitingCount;
    stateChanged.wait(lock, [] { return !hangs; });
    --waitingCount;
    stateChanged.notify_all();
}

/// Called before each access to a file, on any thread.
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

QString GetPath(int fileDescriptor) {
    return QFile::symLinkTarget(QStringLiteral("/proc/self/fd/%1").arg(fileDescriptor));
}

/// Called before close, which waits for the server of a network drive.
void OnClose(int file) {
    if (isWatched)
        OnFileAccess("close", QFile::encodeName(GetPath(file)).constData());
}

/// Called before fsync, which blocks even the main thread. `file` is a file descriptor.
void OnFlush(int file) {
    if (!isWatched)
        return;
    const QString path = GetPath(file);
    std::unique_lock lock(driveMutex);
    if (!IsOnDrive(QFile::encodeName(path).toStdString()))
        return;
    WaitUntilResumed(lock);
    flushedFiles << path;
}

template <typename Function>
Function* FindOriginal(Function*, const char* name) {
    return reinterpret_cast<Function*>(::dlsym(RTLD_NEXT, name));
}

} // namespace

HungDrive::HungDrive(const QString& path, Kind newKind) {
    const std::lock_guard lock(driveMutex);
    folder = QFile::encodeName(path).toStdString();
    kind = newKind;
    mainThreadAccesses.clear();
    flushedFiles.clear();
    isWatched = hangs = true;
}

HungDrive::~HungDrive() {
    Resume();
    // Wait until all blocked threads have continued. Otherwise the HungDrive of the next test could block them again.
    std::unique_lock lock(driveMutex);
    stateChanged.wait(lock, [] { return waitingCount == 0; });
    isWatched = false;
}

void HungDrive::Resume() {
    const std::lock_guard lock(driveMutex);
    hangs = false;
    stateChanged.notify_all();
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

// Linux calls these functions instead of those with the same names in the C library, even from Qt and other libraries.
// Each of them first informs HungDrive, and then calls the original function.

#define FIND_ORIGINAL(function) static auto* const original = Velmora::FindOriginal(&::function, #function)

extern "C" {

int stat(const char* path, struct stat* result) noexcept {
    FIND_ORIGINAL(stat);
    Velmora::OnFileAccess("stat", path);
    return original(path, result);
}

int stat64(const char* path, struct stat64* result) noexcept {
    FIND_ORIGINAL(stat64);
    Velmora::OnFileAccess("stat", path);
    return original(path, result);
}

int lstat(const char* path, struct stat* result) noexcept {
    FIND_ORIGINAL(lstat);
    Velmora::OnFileAccess("lstat", path);
    return original(path, result);
}

int lstat64(const char* path, struct stat64* result) noexcept {
    FIND_ORIGINAL(lstat64);
    Velmora::OnFileAccess("lstat", path);
    return original(path, result);
}

int statx(int base, const char* path, int flags, unsigned mask, struct statx* result) noexcept {
    FIND_ORIGINAL(statx);
    Velmora::OnFileAccess("statx", path);
    return original(base, path, flags, mask, result);
}

int access(const char* path, int mode) noexcept {
    FIND_ORIGINAL(access);
    Velmora::OnFileAccess("access", path);
    return original(path, mode);
}

ssize_t readlink(const char* path, char* target, size_t size) noexcept {
    FIND_ORIGINAL(readlink);
    Velmora::OnFileAccess("readlink", path);
    return original(path, target, size);
}

DIR* opendir(const char* path) {
    FIND_ORIGINAL(opendir);
    Velmora::OnFileAccess("opendir", path);
    return original(path);
}

FILE* fopen64(const char* path, const char* mode) {
    FIND_ORIGINAL(fopen64);
    Velmora::OnFileAccess("fopen", path);
    return original(path, mode);
}

int open(const char* path, int flags, ...) {
    FIND_ORIGINAL(open);
    va_list arguments;
    va_start(arguments, flags);
    const auto mode = va_arg(arguments, mode_t);
    va_end(arguments);
    Velmora::OnFileAccess("open", path);
    return original(path, flags, mode);
}

int open64(const char* path, int flags, ...) {
    FIND_ORIGINAL(open64);
    va_list arguments;
    va_start(arguments, flags);
    const auto mode = va_arg(arguments, mode_t);
    va_end(arguments);
    Velmora::OnFileAccess("open", path);
    return original(path, flags, mode);
}

int close(int file) {
    FIND_ORIGINAL(close);
    Velmora::OnClose(file);
    return original(file);
}

int fsync(int file) {
    FIND_ORIGINAL(fsync);
    Velmora::OnFlush(file);
    return original(file);
}

int fdatasync(int file) {
    FIND_ORIGINAL(fdatasync);
    Velmora::OnFlush(file);
    return original(file);
}
}
