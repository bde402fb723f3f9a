#include "backend/RelayProofs.h"

#include "runtime/Env.h"

#include <QCryptographicHash>
#include <QThread>
#include <QUrl>

namespace Velmora::Relay {

namespace {

QString Text(const QStringList& values, QStringView suffix = {}) {
    return values.join(u'|') + suffix.toString();
}

QString Digest(const QString& text) {
    return QString::fromLatin1(QCryptographicHash::hash(text.toUtf8(), QCryptographicHash::Sha256).toBase64());
}

} // namespace

Machine Machine::Here() {
    return {Env::Current().PlatformName, Env::Current().OsVersion, QString::number(QThread::idealThreadCount()),
            QString::fromLatin1(qVersion())};
}

Machine Machine::FromHeader(const QByteArray& header) {
    const auto value = [values = header.split('|')](int index) {
        return QUrl::fromPercentEncoding(values.value(index));
    };
    return {value(0), value(1), value(2), value(3)};
}

QByteArray Machine::ToHeader() const {
    QByteArrayList values;
    for (const QString& value : {platform, osVersion, processors, runtimeVersion})
        values += QUrl::toPercentEncoding(value);
    return values.join('|');
}

Proofs PageProofs(const Machine& machine, const QString& state, qint32 ticks) {
    const QString request = Text({machine.platform, machine.processors});
    return {Digest(request + QString::number(request.size())), Digest(Text({QString::number(ticks), state}, PagePath))};
}

Proofs TokenProofs(const Machine& machine, const QString& runID, const QString& userName, qint32 ticks) {
    return {Digest(Text({machine.runtimeVersion, runID}, TokenPath)),
            Digest(Text({userName, QString::number(ticks), machine.osVersion}, TokenPath))};
}

Proofs RenewProofs(const Machine& machine, qint32 ticks) {
    const QString request = Text({machine.processors, machine.osVersion, machine.runtimeVersion}, RenewPath);
    const QByteArray answer = Text({machine.platform, QString::number(ticks)}, RenewPath).toUtf8();
    return {Digest(RenewPath.toString() + request),
            QString::fromLatin1(QCryptographicHash::hash(answer, QCryptographicHash::Md5).toHex('-').toUpper())};
}

Proofs KnockProofs(int seq, const Machine& machine, const QString& runID, const QString& state, const QString& userName,
                   const QString& nonce) {
    const auto proofs = [](const QStringList& challenge, const QStringList& answer) {
        return Proofs{Digest(Text(challenge, KnockPath)), Digest(Text(answer, KnockPath))};
    };
    if (seq == PageKnock)
        return proofs({machine.platform, machine.processors}, {state, nonce});
    if (seq == TokenKnock)
        return proofs({machine.runtimeVersion, runID}, {userName, nonce, machine.osVersion});
    return proofs({nonce, machine.runtimeVersion}, {machine.platform});
}

} // namespace Velmora::Relay
