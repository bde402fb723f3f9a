#pragma once

#include "base/TimeSlice.h"
#include "export/ExportFields.h"
#include "grids/SharedList.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

/// What separates the values of a line in the account's format.
QChar GetExportDelimiter();

/// A value as it stands in a line.
QString FormatExportValue(const ShownValue& value, ExportQuoting quoting, QChar delimiter);

/// Lines of text about records of one kind, each with the values of the same fields. It goes by the account's rules and
/// choices at the time that it is made. Main thread.
template <typename T>
class ExportLines {
public:
    /// The fields that the account may see and that the user wants in files.
    ExportLines() {
        const Export& choices = Dbs::Admin().Data().Export;
        for (const auto& field : ExportFields<T>::All())
            if (field.Group == AlwaysIncluded || choices.IsGroupWanted(qint64(1) << field.Group))
                AddIfAllowed(field);
    }

    /// The fields of a list's columns, as far as they have one.
    explicit ExportLines(const ViewColumns& columns) {
        const auto& all = ExportFields<T>::All();
        for (const ViewColumn& column : columns.Columns)
            if (const auto field = std::ranges::find(all, column.ColumnID, &ExportField<T>::Column); field != all.end())
                AddIfAllowed(*field);
    }

    QString Header() const {
        return Join([](const ExportField<T>& field) { return field.Header; });
    }

    QString Line(const T& record) const {
        return Join([&](const ExportField<T>& field) {
            return FormatExportValue(field.Value(record), field.Quoting, delimiter_);
        });
    }

private:
    void AddIfAllowed(const ExportField<T>& field) {
        if (field.Access.IsAllowed())
            fields_.push_back(&field);
    }

    QString Join(auto getText) const {
        QString line;
        for (const auto* field : fields_) {
            if (field != fields_.front())
                line += delimiter_;
            line += getText(*field);
        }
        return line;
    }

    std::vector<const ExportField<T>*> fields_;
    QChar delimiter_ = GetExportDelimiter();
};

/// What copying these records puts on the clipboard: the columns that the list shows, below their names. For a few
/// records it is there at once.
template <typename T>
Task<QString> ExportColumns(ViewSectionID list, SharedList<T> records) {
    const ExportLines<std::remove_const_t<T>> lines(Dbs::Options().View(list).Settings.Active().Columns);
    const bool isShort = records->size() <= 100;
    QStringList text{lines.Header()};
    text.reserve(qsizetype(records->size() + 1));
    TimeSlice timeSlice;
    for (const auto& record : *records) {
        text << lines.Line(*record);
        if (!isShort && timeSlice.IsOver())
            co_await timeSlice.YieldAsync();
    }
    // To free a million lines takes as long as to join them, so that is done there too.
    auto join = [text = std::move(text)]() mutable { return std::exchange(text, {}).join(QStringLiteral("\r\n")); };
    co_return isShort ? join() : co_await OnPool(std::move(join));
}

} // namespace Velmora
