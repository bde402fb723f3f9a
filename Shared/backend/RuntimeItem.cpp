#include "backend/RuntimeItem.h"

#include "runtime/Dbs.h"
#include "runtime/Env.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

namespace {

/// Our file store has each video tool for several platforms. The keys of the tools for Linux end with this suffix.
const QString PlatformSuffix = QStringLiteral("l");

QString GetFileExtension(RuntimeItem::Kind kind) {
    switch (kind) {
    case RuntimeItem::Kind::TermData:
        return QStringLiteral(".data");
    case RuntimeItem::Kind::Phrases:
        return QStringLiteral(".txt");
    case RuntimeItem::Kind::Tool:
        break;
    }
    return {};
}

} // namespace

bool RuntimeItem::IsWanted() const {
    switch (kind) {
    case Kind::Tool:
        return Dbs::Admin().Data().Roles.UserCanUpload(MediaType::Video);
    case Kind::TermData:
        return name == "tdata0" || name == QStringLiteral("tdata%1").arg(Dbs::Options().KeywordLanguage().Index);
    case Kind::Phrases:
        return name == "texten" || name == "text" + Dbs::Options().Data().UILanguage;
    }
    return false;
}

QString RuntimeItem::FullKey() const {
    return kind == Kind::Tool ? key + PlatformSuffix : key;
}

QString RuntimeItem::Blobname(int version) const {
    return QStringLiteral("%1-%2").arg(FullKey()).arg(version);
}

QString RuntimeItem::FullFilename(int version) const {
    return QStringLiteral("%1-%2%3").arg(name).arg(version).arg(GetFileExtension(kind));
}

QString RuntimeItem::FullPath(int version) const {
    return Env::DataPathRuntime() + '/' + FullFilename(version);
}

} // namespace Velmora
