#include "submission/Ethnicity.h"

#include "base/Exception.h"
#include "runtime/Env.h"

#include <QFile>

namespace Velmora {

namespace {

std::vector<Ethnicity> ReadEthnicities() {
    QFile file(Env::Resource("vocabulary/ethnicities.txt"));
    if (!file.open(QIODevice::ReadOnly))
        throw Exception(file.fileName() + QStringLiteral(": ") + file.errorString());
    std::vector<Ethnicity> all;
    for (const QString& line : QString::fromUtf8(file.readAll()).split('\n', Qt::SkipEmptyParts)) {
        const QStringList cells = line.split('\t');
        all.push_back({cells.value(0).toInt(), Phrase(cells.value(1).toInt()), cells.value(2)});
    }
    return all;
}

template <typename Test>
const Ethnicity* First(Test test) {
    const auto& all = Ethnicity::All();
    const auto found = std::ranges::find_if(all, test);
    return found == all.end() ? nullptr : &*found;
}

} // namespace

const std::vector<Ethnicity>& Ethnicity::All() {
    static const std::vector<Ethnicity> all = ReadEthnicities();
    return all;
}

QStringList Ethnicity::UINames() {
    QStringList names;
    for (const Ethnicity& ethnicity : All())
        names << Env::rsc(ethnicity.Phrase);
    return names;
}

const Ethnicity* Ethnicity::ForKRTName(const QString& name) {
    return First([&](const Ethnicity& ethnicity) { return ethnicity.KRTName == name; });
}

const Ethnicity* Ethnicity::ForDbsIdx(qint32 stored) {
    return First([&](const Ethnicity& ethnicity) { return ethnicity.DbsIdx == stored; });
}

int Ethnicity::IndexForDbsIdx(qint32 stored) {
    const Ethnicity* found = ForDbsIdx(stored);
    return found ? int(found - All().data()) : -1;
}

} // namespace Velmora
