#include "backend/RuntimeItems.h"

#include "backend/Signature.h"
#include "base/Unzip.h"
#include "media/Img.h"
#include "runtime/AppEvent.h"
#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "runtime/InterfaceLanguages.h"
#include "runtime/RunAndReportAs.h"
#include "runtime/Singleton.h"
#include "runtime/Util.h"
#include "runtime/VL.h"
#include "settings/Options.h"

#include <QDir>
#include <QTemporaryDir>

namespace Velmora {

namespace {

constexpr int KeywordLanguageCount = 16;

/// Unpacks an archive into `folder`, checks the digest of the file, and moves the file to `target`. Runs on the pool.
void Install(const QString& archive, const QString& folder, const QString& name, const QString& expectedDigest,
             bool isTool, const QString& target) {
    Unzip(archive, folder);
    const QString unpacked = folder + '/' + name;
    const QString actualDigest = QFile::exists(unpacked) ? Util::CalcMD5FileString(unpacked) : QString();
    if (actualDigest != expectedDigest)
        throw Exception(
            QStringLiteral("%1 has the digest \"%2\" in place of \"%3\"").arg(name, actualDigest, expectedDigest));
    // `folder` may be on another disk, and std::rename can't move a file from one disk to another. So copy the file
    // into the target's folder first, and then rename it. This way, `target` is never incomplete.
    const QString partialPath = target + ".part";
    Util::CopyFileAndClearReadOnly(unpacked, partialPath);
    if (isTool)
        Util::MakeExecutable(partialPath);
    if (std::rename(QFile::encodeName(partialPath).constData(), QFile::encodeName(target).constData()) != 0)
        throw Exception(QStringLiteral("%1 cannot be put in place").arg(target));
}

} // namespace

RuntimeItems::RuntimeItems() {
    using Kind = RuntimeItem::Kind;
    for (int i = 0; i < KeywordLanguageCount; ++i)
        items_.push_back({Kind::TermData, QStringLiteral("td%1").arg(i + 3), QStringLiteral("tdata%1").arg(i)});
    for (const InterfaceLanguage& language : InterfaceLanguages)
        items_.push_back({Kind::Phrases, language.storeKey.toString(), "text" + language.code.toString()});
    // Put the texts in the order of their keys. InterfaceLanguages has the order in which users see the languages.
    std::ranges::sort(items_.end() - std::ssize(InterfaceLanguages), items_.end(), {}, &RuntimeItem::key);
    // The files are downloaded in this order. The tools come last, since they are large and the user may need the
    // vocabularies at once.
    items_.push_back({Kind::Tool, "ffm", "ffmpeg"});
    items_.push_back({Kind::Tool, "ffp", "ffprobe"});
}

void RuntimeItems::ScanFolder() {
    Env::Current().FindDownloadedPhrases = [](const QString& language) {
        return Singleton<RuntimeItems>::Instance().GetRscItemPath(language);
    };
    const auto files = QDir(Env::DataPathRuntime()).entryList(QDir::Files);
    for (auto& item : items_) {
        std::vector<int> versions;
        for (const auto& file : files) {
            const int version = file.section('-', -1).section('.', 0, 0).toInt();
            if (version > 0 && file == item.FullFilename(version))
                versions.push_back(version);
        }
        if (versions.empty())
            continue;
        item.activeVersion = std::ranges::max(versions);
        // A tool may have lost its permission to be executed, for example if the user has copied the data folder with a
        // USB stick.
        if (const QString path = item.FullActivePath();
            item.kind == RuntimeItem::Kind::Tool && !QFileInfo(path).isExecutable())
            RunAndReportAs(AppEvent::RuntimeItemFailed, [&] { Util::MakeExecutable(path); });
        for (const int version : versions)
            if (version != item.activeVersion)
                Img::DeleteIfExists(item.FullPath(version));
    }
}

const RuntimeItem& RuntimeItems::GetExeItem(RuntimeExe tool) const {
    return items_[KeywordLanguageCount + std::size(InterfaceLanguages) + size_t(tool)];
}

const RuntimeItem& RuntimeItems::GetVocabularyFile(int languageIndex) const {
    if (languageIndex < 0 || languageIndex >= KeywordLanguageCount)
        throw Exception(QStringLiteral("There is no vocabulary %1").arg(languageIndex));
    return items_[size_t(languageIndex)];
}

bool RuntimeItems::NeedsVocabularyDownload(int languageIndex) const {
    const RuntimeItem& item = GetVocabularyFile(languageIndex);
    return !item.IsActive() && storeIndex_ && storeIndex_->items.contains(item.FullKey());
}

QString RuntimeItems::GetRscItemPath(const QString& language) const {
    const auto item = std::ranges::find(items_, "text" + language, &RuntimeItem::name);
    return item == items_.end() ? QString() : item->FullActivePath();
}

Task<bool> RuntimeItems::TestIfValidAsync(RuntimeExe tool, std::stop_token stop) const {
    try {
        for (int remainingSeconds = 30; remainingSeconds > 0 && !GetExeItem(tool).IsActive(); --remainingSeconds)
            co_await Delay(1'000, stop);
    } catch (const TaskCancelled&) {
        co_return false;
    }
    co_return GetExeItem(tool).IsActive();
}

Task<> RuntimeItems::DownloadMissingItemsAsync(std::stop_token stop) {
    for (auto& item : items_)
        item.isUpdatePending = true;
    try {
        if (!storeIndex_)
            storeIndex_ = co_await Singleton<AZU>::Instance().RequestBlobAsync<AZU::RuntimeItems>("runtime.json", stop);
        QMap<QString, AZU::RuntimeItem> downloaded;
        for (auto& item : items_) {
            if (!item.IsWanted())
                continue;
            const auto storeItem = storeIndex_->items.value(item.FullKey());
            if (storeItem.version > item.activeVersion) {
                co_await DownloadAsync(&item, storeItem);
                downloaded[item.key] = storeItem;
            }
            item.isUpdatePending = false;
            if (stop.stop_requested())
                break;
        }
        if (!downloaded.isEmpty())
            VL::ReportAppEvent(AppEvent::RuntimeItemsUpdated, nullptr, QString::fromUtf8(Json::Write(downloaded)));
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::RuntimeItemsNotChecked, std::current_exception());
    }
}

Task<> RuntimeItems::DownloadAsync(RuntimeItem* item, AZU::RuntimeItem storeItem) {
    const QTemporaryDir temporary;
    const QString archive = temporary.filePath("archive.zip");
    const QString blobName = item->Blobname(storeItem.version);
    const QString target = item->FullPath(storeItem.version);
    const QString address = Dbs::Options().BlobDomain() + "runtime/" + blobName;
    try {
        const bool isTool = item->kind == RuntimeItem::Kind::Tool;
        // The program will execute this tool, so accept it only with a valid signature. The digest `storeItem.sig`
        // isn't enough: anybody who can replace a tool in our file store can also replace its digest.
        if (isTool) {
            co_await DownloadSignedFile(address, archive, {});
        } else {
            // There is no time limit, since a slow connection may need long for this file.
            const HttpClient client({.headers = API::JsonAndHtmlHeaders(), .timeout = std::nullopt});
            (co_await client.Send({.address = address, .saveTo = archive})).RequireSuccess();
        }
        co_await OnPool([=, folder = temporary.filePath("unpacked")] {
            Install(archive, folder, blobName, storeItem.sig, isTool, target);
        });
        item->activeVersion = storeItem.version;
        VL::ReportAppEvent(AppEvent::RuntimeItemDownloaded, nullptr,
                           QStringLiteral("%1 from %2, %3 bytes").arg(target, address).arg(QFileInfo(target).size()));
    } catch (const std::exception&) {
        VL::ReportAppEvent(AppEvent::RuntimeItemFailed, std::current_exception(),
                           QStringLiteral("%1 from %2").arg(target, address));
    }
}

} // namespace Velmora
