#pragma once

#include "base/TimeSlice.h"
#include "export/ExportFields.h"
#include "grids/SharedList.h"
#include "runtime/Dbs.h"
#include "settings/Admin.h"
#include "settings/Options.h"

namespace Velmora {

/// Returns the character between the values of a line: a comma or a tab, depending on the user's choice.
QChar GetExportDelimiter();

/// Converts a value to the text that a line contains.
QString FormatExportValue(const ShownValue& value, ExportQuoting quoting, QChar delimiter);

/// Creates the lines of an exported text. Each line has the values of one record. The user's export settings are read
/// only once, by the constructor. Main thread only.
template <typename T>
class ExportLines {
public:
    /// Exports the groups of fields that the user has chosen, except fields that the account doesn't have.
    ExportLines() {
        const Export& choices = Dbs::Admin().Data().Export;
        for (const auto& field : ExportFields<T>::All())
            if (field.Group == AlwaysIncluded || choices.IsGroupWanted(qint64(1) << field.Group))
                AddFieldIfAccountHasIt(field);
    }

    /// Exports the fields that these columns of a list show. Some columns, such as thumbnails, have no field.
    explicit ExportLines(const ViewColumns& columns) {
        const auto& all = ExportFields<T>::All();
        for (const ViewColumn& column : columns.Columns)
            if (const auto field = std::ranges::find(all, column.ColumnID, &ExportField<T>::Column); field != all.end())
                AddFieldIfAccountHasIt(*field);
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
    void AddFieldIfAccountHasIt(const ExportField<T>& field) {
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

/// Returns the text that is copied to the clipboard for these records: the columns that the list shows, with a header
/// line. For up to 100 records, the task has finished when this function returns.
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
    // Joining a million lines takes long, and so does freeing them. So a thread of the pool does both: std::exchange
    // moves the lines into a temporary object, which is destroyed on that thread.
    auto join = [text = std::move(text)]() mutable { return std::exchange(text, {}).join(QStringLiteral("\r\n")); };
    co_return isShort ? join() : co_await OnPool(std::move(join));
}

} // namespace Velmora
