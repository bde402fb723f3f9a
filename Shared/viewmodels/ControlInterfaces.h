#pragma once

#include "base/DateTime.h"
#include "base/Event.h"
#include "base/Exception.h"

#include <QImage>
#include <QString>

#include <memory>
#include <optional>
#include <vector>

/// These interfaces let view-models use the controls on the screen without knowing Qt's widgets. The desktop has an
/// adapter class for each kind of control. Events report only what the user does, never a call of a setter with Silent
/// in its name.
namespace Velmora {

/// The names of the colours that view-models can give to controls. For any other name, a control has its usual colour.
namespace ColorName {
inline constexpr QStringView Plain = u"plain";
/// A field in which the selected records differ.
inline constexpr QStringView Mixed = u"mixed";
inline constexpr QStringView Warning = u"warning";
inline constexpr QStringView Error = u"error";
/// The open account.
inline constexpr QStringView Active = u"active";
/// A filter that hides some records.
inline constexpr QStringView Filter = u"filter";
} // namespace ColorName

/// Thrown when a view-model calls a function that this kind of control doesn't have.
class NotImplemented : public Exception {
public:
    explicit NotImplemented(const char* member) : Exception(QStringLiteral("Not implemented: ") + member) {}
};

class IControlVM {
public:
    virtual ~IControlVM() = default;

    virtual void SetEnabled(bool) { throw NotImplemented("Enabled"); }

    virtual void SetVisible(bool) { throw NotImplemented("Visible"); }

    virtual void SetBackgroundColor(const QString&) { throw NotImplemented("BackgroundColor"); }

    virtual void SetPlaceholder(const QString&) { throw NotImplemented("Placeholder"); }

    /// True while the user is composing text with an input method, for example in Japanese. Meanwhile, the value of the
    /// control contains neither this text nor the text that it will replace. Each change of the composed text raises an
    /// event, like any other edit.
    virtual bool IsComposing() const { return false; }

    /// Finishes the composed text as it is. Call this function before reading the control's final value.
    virtual void EndComposing() {}
};

class IButtonVM : public virtual IControlVM {
public:
    Event<> Clicked;

    virtual void SetText(const QString& text) = 0;
    virtual void SetToolTip(const QString& text) = 0;
};

class ILabelVM : public virtual IControlVM {
public:
    virtual void SetText(const QString& text) = 0;

    virtual void SetColor(const QString&) { throw NotImplemented("Color"); }
};

class IImageVM : public virtual IControlVM {
public:
    /// Shows one of the program's icons.
    virtual void SetName(const QString& name) = 0;
    virtual void SetPath(const QString& path) = 0;

    virtual void SetImage(const QImage&) { throw NotImplemented("SetImage"); }
};

class IViewVM : public virtual IControlVM {
public:
    virtual void SetText(const QString&) { throw NotImplemented("Text"); }

    virtual double Width() const { throw NotImplemented("Width"); }

    virtual double Height() const { throw NotImplemented("Height"); }
};

class ICheckBoxVM : public virtual IControlVM {
public:
    Event<> Changed;

    virtual void SetText(const QString& text) = 0;
    virtual bool Checked() const = 0;
    virtual void SetChecked(bool checked) = 0;

    /// Returns nullopt for the mixed state, which a click never sets.
    virtual std::optional<bool> CheckedState() const = 0;
    virtual void SetCheckedState(std::optional<bool> state) = 0;
    virtual void SetSilentCheckedState(std::optional<bool> state) = 0;
};

class ITextBoxVM : public virtual IControlVM {
public:
    /// Raised after each edit.
    Event<> Changed;
    /// Raised when the user presses Return in a field with one line.
    Event<> Entered;

    virtual QString Text() const = 0;
    virtual void SetText(const QString& text) = 0;
    virtual void SetSilentText(const QString& text) = 0;
};

/// A choice of one item: a drop-down list, radio buttons or segments. Only a drop-down list can get other items, since
/// the window determines those of the others.
class IChoiceVM : public virtual IControlVM {
public:
    Event<> SelectionChanged;

    /// Returns -1 if nothing is selected.
    virtual int SelectedIndex() const = 0;
    virtual void SetSelectedIndex(int index) = 0;
    virtual void SetSilentSelectedIndex(int index) = 0;
    virtual int ItemCount() const = 0;

    virtual void Clear() { throw NotImplemented("Clear"); }

    virtual void AddItem(const QString&) { throw NotImplemented("AddItem"); }

    virtual void SetText(int, const QString&) { throw NotImplemented("SetText"); }

    virtual void SetTooltip(int, const QString&) { throw NotImplemented("SetTooltip"); }
};

/// A text field with a list of suggestions.
class IComboBoxVM : public IChoiceVM, public ITextBoxVM {
public:
    using IChoiceVM::SetText;
    using ITextBoxVM::SetText;

    /// Scrolls a text that is too long for the field to its beginning.
    virtual void ScrollToStart() = 0;
};

class IDateVM : public virtual IControlVM {
public:
    Event<> Changed;

    /// Returns nullopt if the field is empty or contains no valid date.
    virtual std::optional<DateTime> Value() const = 0;
    /// True if the field contains no text at all. An incomplete date isn't empty.
    virtual bool IsEmpty() const = 0;
    virtual void SetValue(std::optional<DateTime> value) = 0;
    virtual void SetSilentValue(std::optional<DateTime> value) = 0;
    virtual void SetMinDate(DateTime date) = 0;
    virtual void SetMaxDate(DateTime date) = 0;
};

class IDateComboVM : public virtual IDateVM {
public:
    /// Raised when the user has pressed Return in the field or has chosen a date from its list.
    Event<> Entered;

    virtual void Clear() = 0;
    virtual void AddItem(const QString& text) = 0;
};

class ISliderVM : public virtual IControlVM {
public:
    Event<> Changed;

    virtual double Value() const = 0;
    virtual void SetValue(double value) = 0;
    virtual void SetSilentValue(double value) = 0;
    virtual double Minimum() const = 0;
    virtual void SetMinimum(double minimum) = 0;
    virtual double Maximum() const = 0;
    virtual void SetMaximum(double maximum) = 0;

    /// Sets how far an arrow key moves the slider. Call it after each change of the range.
    virtual void SetStep(double) { throw NotImplemented("Step"); }
};

/// Segments that the user can switch on and off independently.
class ISegmentsMultiVM : public virtual IControlVM {
public:
    Event<> SelectionChanged;

    virtual void SetState(int segment, bool on) = 0;
    virtual bool GetState(int segment) const = 0;
    virtual void SetText(int segment, const QString& text) = 0;
    virtual void SetTooltip(int segment, const QString& text) = 0;
};

class IProgressBarVM : public virtual IControlVM {
public:
    virtual void SetValue(int value) = 0;
    virtual void SetIndeterminate(bool indeterminate) = 0;
};

class ITabContainerVM : public virtual IControlVM {
public:
    Event<> SelectionChanged;

    virtual int SelectedIndex() const = 0;
    virtual void SetSelectedIndex(int index) = 0;
};

/// The small icon beside a field. Shows whether the field is required, correct or wrong.
class IFieldStatusVM : public virtual IControlVM {
public:
    Event<> Clicked;

    virtual bool Obliged() const = 0;
    virtual void SetObliged(bool obliged) = 0;
    virtual void SetRevealError(bool reveal) = 0;

    /// If true, the icon offers to copy the value of the field instead.
    virtual bool Copy() const = 0;
    virtual void SetCopy(bool copy) = 0;

    /// Sets the error that the icon shows. Empty for none.
    virtual void SetError(const QString& error) = 0;
};

class IWebBrowserVM : public virtual IControlVM {
public:
    /// Raised when the user has clicked a link that starts an action. The argument is the link's action text.
    Event<QString> Navigating;

    virtual void NavigateToString(const QString& html) = 0;
    virtual void SendInvokeScript(const QString& function, const QString& argument) = 0;
};

class Term;

/// How many of the edited assets have a keyword.
enum class TermPresence { OnAll = 0, OnTagged = 1, OnSome = 2, OnNone = 3 };

/// The functions of the keyword pane that the boxes in its panels call.
class IKeywordsController {
public:
    virtual ~IKeywordsController() = default;

    virtual bool IsMulti() const = 0;
    virtual TermPresence TermIsInTermPanel(const std::shared_ptr<Term>& term, const QString& tag) const = 0;
    virtual TermPresence CandidateIsInTermPanel(const QString& text) const = 0;
    virtual void RemoveTag(const QString& tag) = 0;

    /// Adds the term to all edited assets. If `toAll` is false, adds it only to those that have the keyword `tag`.
    virtual void AddTerm(int termID, bool toAll, const QString& tag) = 0;
    virtual void AddTermRemoveTag(int termID, bool toAll, const QString& tag) = 0;
    virtual void RemoveTerm(const std::shared_ptr<Term>& term) = 0;
    virtual void UpdateTagPanel() = 0;
};

enum class ViewSectionID;

/// The events of every list.
class IListEvents {
public:
    /// Raised when the rows of the list have changed.
    Event<> Changed;
    Event<> SelectionChanged;

    virtual ~IListEvents() = default;
};

/// A list of records, as commands, dialogs and the asset editor use it.
template <typename T>
class IDataGridVM : public virtual IListEvents {
public:
    /// Returns a pointer that expires when the list is destroyed. For windows that may exist longer than the list.
    std::weak_ptr<IDataGridVM> GetWeakPointer() { return self_; }

    virtual ViewSectionID GetViewSectionID() const = 0;
    virtual int ItemCount() const = 0;
    virtual int SelectedItemCount() const = 0;
    virtual int SelectedIndex() const = 0;

    /// If exactly one row is selected, these functions select the next or previous one and return its record.
    /// Otherwise, or at the end of the list, they return null.
    virtual std::shared_ptr<T> SelectNextItem() = 0;
    virtual std::shared_ptr<T> SelectPreviousItem() = 0;

private:
    /// Doesn't own the list, but makes weak pointers expire when the list is destroyed.
    const std::shared_ptr<IDataGridVM> self_{this, [](IDataGridVM*) {}};
};

/// Tells a list which of its records are chosen, for example the releases of the edited assets. The list shows this in
/// a column of check boxes.
template <typename T>
class ISelectionHandler {
public:
    virtual ~ISelectionHandler() = default;

    /// Returns nullopt for the mixed state.
    virtual std::optional<bool> IsSelected(const T& record) const = 0;
    virtual bool AllowToggle() const = 0;
    virtual void ToggleSelection(const std::shared_ptr<T>& record) = 0;
};

/// Shows the pictures of a few records side by side.
template <typename T>
class IListVM {
public:
    virtual ~IListVM() = default;

    virtual void SetItems(const std::vector<std::shared_ptr<T>>& items) = 0;
};

/// A list of records, as the upload pane uses it.
template <typename T>
class ITableVM : public virtual IListEvents {
public:
    virtual void SetAllowMultiSelect(bool allow) = 0;
    virtual void UpdateContent() = 0;
    virtual void LocalizeColumns() = 0;
    virtual int ItemCount() const = 0;
    virtual std::vector<std::shared_ptr<T>> SelectedItems() const = 0;
};

} // namespace Velmora
