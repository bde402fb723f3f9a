#include "operations/Macro_LoadTermData.h"

#include "backend/API.h"
#include "backend/RuntimeItems.h"
#include "base/Clock.h"
#include "base/Json.h"
#include "catalogue/KeywordText.h"
#include "catalogue/Refs.h"
#include "catalogue/Terms.h"
#include "operations/Macro_UpdateRuntime.h"
#include "operations/Macros.h"
#include "runtime/AppEvent.h"
#include "runtime/Crypto.h"
#include "runtime/Dbs.h"
#include "runtime/Singleton.h"
#include "runtime/VL.h"
#include "settings/Options.h"

#include <QFile>

namespace Velmora {

namespace {

struct MissingTerm {
    qint32 id = 0;
    QString text;

    template <class V>
    void Fields(V& v) {
        v("id", id)("text", text);
    }
};

struct MissingTerms {
    QString TagLanguage;
    qint32 TotalTermCount = 0;
    std::vector<MissingTerm> IDs;

    template <class V>
    void Fields(V& v) {
        v("TagLanguage", TagLanguage)("TotalTermCount", TotalTermCount)("IDs", IDs);
    }
};

Terms::Vocabulary ReadVocabulary(const QByteArray& file, bool isDefault) {
    const QByteArray records = Crypto::DecryptTermData(InflateFile(file));
    BinaryReader reader(records, {});
    const qint32 count = reader.ReadCount(isDefault ? 4 : 2);
    Terms::Vocabulary vocabulary;
    vocabulary.reserve(count);
    quint32 id = 0;
    for (qint32 i = 0; i < count; ++i) {
        // Each ID is stored as its difference from the previous one.
        id += reader.ReadVarInt();
        Terms::TermData data;
        if (isDefault) {
            data.Category = Enum<TermCategory>::CastOrDefault(reader.ReadByte(), TermCategory::None);
            data.Popularity = reader.ReadByte();
        }
        data.Text = reader.ReadString();
        vocabulary.insert(qint32(id), std::move(data));
    }
    return vocabulary;
}

Task<Terms::Vocabulary> LoadForLanguage(const Language& language) {
    const QString path = Singleton<RuntimeItems>::Instance().GetVocabularyFile(language.Index).FullActivePath();
    const bool isDefault = &language == &Refs::Languages().DefaultLanguage();
    return OnPool([path, isDefault] {
        QFile file(path);
        if (!file.open(QFile::ReadOnly))
            throw Exception(QStringLiteral("%1: %2").arg(path, file.errorString()));
        try {
            return ReadVocabulary(file.readAll(), isDefault);
        } catch (const Exception&) {
            // Delete the damaged file, so that the program downloads it again after its next start.
            file.remove();
            throw;
        }
    });
}

} // namespace

Task<> Macro_LoadTermData::LoadAsync() {
    needsAnotherLoad_ = true;
    if (Running() || !TestAndReportExecIsAllowed())
        co_return;
    const Run run(*this);
    while (std::exchange(needsAnotherLoad_, false))
        try {
            co_await LoadNewVocabularyVersionsAsync();
        } catch (const std::exception&) {
            VL::ReportAppEvent(AppEvent::TermDataNotLoaded, std::current_exception());
        }
}

Task<> Macro_LoadTermData::LoadNewVocabularyVersionsAsync() {
    auto& terms = Dbs::Terms();
    const auto getVersion = [](const Language& language) {
        return Singleton<RuntimeItems>::Instance().GetVocabularyFile(language.Index).activeVersion;
    };
    const Language& defaultLanguage = Refs::Languages().DefaultLanguage();
    if (const int version = getVersion(defaultLanguage);
        !terms.IsVocabularyLoaded() || version != loadedVersions_.value(&defaultLanguage)) {
        auto vocabulary = co_await LoadForLanguage(defaultLanguage);
        terms.SetDefaultTermData(std::move(vocabulary));
        loadedVersions_[&defaultLanguage] = version;
    }
    const Language& language = Dbs::Options().KeywordLanguage();
    if (const int version = getVersion(language);
        &language != &defaultLanguage
        && (&language != terms.LocalTermLanguage() || version != loadedVersions_.value(&language))) {
        auto vocabulary = co_await LoadForLanguage(language);
        terms.SetLocalTermData(language, std::move(vocabulary));
        loadedVersions_[&language] = version;
    }
    co_await terms.UpdateIndexAndNotifyAsync();
}

Task<> Macro_LoadTermData::WaitForVocabularyAsync(std::stop_token stop) {
    const auto isMissing = [] { return !Dbs::Terms().IsKeywordLanguageLoaded(); };
    auto& update = Macros::UpdateRuntime();
    const auto& items = Singleton<RuntimeItems>::Instance();
    const int language = KeywordText::Language().Index;
    const int defaultLanguage = Refs::Languages().DefaultLanguage().Index;
    const bool canDownload = items.NeedsVocabularyDownload(language) || items.NeedsVocabularyDownload(defaultLanguage);
    const qint64 start = Clock::Current().MonotonicMs();
    const bool isInNoWaitPeriod = start < noWaitUntil_.value(language);
    // The program downloads a vocabulary when its language is chosen, but the server may have been unavailable. So try
    // again.
    if (isMissing() && !update.Running() && canDownload && !isInNoWaitPeriod)
        update.Request();
    while (!isInNoWaitPeriod && isMissing() && update.Running() && items.GetVocabularyFile(language).isUpdatePending)
        co_await Delay(100, stop);
    // Load the files that have been downloaded. The vocabulary of another language can only be used together with that
    // of the default language.
    if (isMissing() && items.GetVocabularyFile(defaultLanguage).IsActive()
        && (items.GetVocabularyFile(language).IsActive() || !Dbs::Terms().IsVocabularyLoaded()))
        co_await LoadAsync();
    while (Running())
        co_await Delay(100, stop);
    if (const qint64 end = Clock::Current().MonotonicMs(); isMissing())
        noWaitUntil_[language] = std::max(noWaitUntil_.value(language), end + 5 * (end - start));
}

void Macro_LoadTermData::SendMissingTermData() {
    const Terms& terms = Dbs::Terms();
    // Without a vocabulary, the report would list all terms as missing.
    if (Dbs::Options().Is(Switch::SkipSendMissingTermData) || !terms.IsVocabularyLoaded())
        return;
    const Language* language = &Dbs::Options().KeywordLanguage();
    Forget(OnPool([language, terms = terms.Values(), vocabulary = terms.DefaultTermData()] {
        MissingTerms report = {language->Locale, qint32(terms.Count()), {}};
        terms.ForEach([&](const auto& term) {
            if (term->ID > 0 && !vocabulary.contains(term->ID))
                report.IDs.push_back({term->ID, KeywordText::ToLower(term->EnglishText, *language)});
        });
        VL::ReportAppEvent(AppEvent::MissingTerms, nullptr, QString::fromUtf8(API::Serialize(report)));
    }));
}

} // namespace Velmora
