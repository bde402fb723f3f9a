#pragma once

#include "base/DateTime.h"
#include "base/Event.h"
#include "base/Exception.h"

#include <QImage>
#include <QString>

#include <memory>
#include <optional>
#include <vector>

/// These interfaces let view-models use the controls on the screen without knowing Qt's widgets. MacApp/controls/ has
/// an adapter class for each kind of control. Events report what the user does. A control may also raise them when a
/// view-model calls a setter, but never for a setter with Silent in its name.
namespace Velmora {

/// The names of the colours that view-models can give to controls. With Plain or any unknown name, a control has its
/// usual colour.
namespace ColorName {
inline constexpr QStringView Plain = u"plain";
/// The background of a field in which the selected records differ.
inline constexpr QStringView Mixed = u"mixed";
inline constexpr QStringView Warning = u"warning";
inline constexpr QStringView Error = u"error";
/// The background of the selected account in the list of accounts.
inline constexpr QStringView Active = u"active";
/// The background of a control that limits which records a list shows.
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

    /// Inserts the composed text into the control as it is. Call this function before reading the control's final
    /// value.
    virtual void InsertInputMethodText() {}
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
    /// Shows the program's icon with this name.
    virtual void SetName(const QString& iconName) = 0;
    /// Shows a picture file.
    virtual void SetPath(const QString& path) = 0;

    virtual void SetImage(const QImage&) { throw NotImplemented("SetImage"); }
};

/// A window or another widget of which view-models need only the title or the size.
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

    /// Returns nullopt for the mixed state, for example if only some of the selected assets have a property. A click
    /// never sets this state.
    virtual std::optional<bool> CheckedState() const = 0;
    virtual void SetCheckedState(std::optional<bool> state) = 0;
    virtual void SetSilentCheckedState(std::optional<bool> state) = 0;
};

class ITextBoxVM : public virtual IControlVM {
public:
    /// Raised whenever the user has edited the text.
    Event<> Changed;
    /// Raised when the user presses Return in a field with one line.
    Event<> Entered;

    virtual QString Text() const = 0;
    virtual void SetText(const QString& text) = 0;
    virtual void SetSilentText(const QString& text) = 0;
};

/// A choice of one item: a drop-down list or a row of segments. View-models can add items only to a list. The window
/// defines the segments.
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

    /// If the text is longer than the field, scrolls to its beginning.
    virtual void ScrollTextToStart() = 0;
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

    /// If the year of the typed date has only two digits, shows the full year and raises Changed. Call this function
    /// only when the user has finished the text: while the user is typing, "5/6/20" may be the beginning of "5/6/2026".
    virtual void CompleteYear() = 0;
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

    /// Sets how far an arrow key moves the slider. Call it after each change of the range, which resets this distance.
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
    /// `value` is between 0 and 100.
    virtual void SetValue(int value) = 0;
    /// If true, the bar shows that an operation is running, but not how much of it is done.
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

    /// True if the field is required.
    virtual bool Obliged() const = 0;
    virtual void SetObliged(bool obliged) = 0;
    /// If true, the icon shows whether the field is correct or wrong. Otherwise it only marks a required field.
    virtual void SetRevealError(bool showsErrors) = 0;

    /// If true, the icon shows no errors. Instead, a click on it copies the value of the field.
    virtual bool Copy() const = 0;
    virtual void SetCopy(bool clickCopiesFieldToClipboard) = 0;

    /// Sets the error that the icon shows. Pass an empty text if there is none.
    virtual void SetError(const QString& error) = 0;
};

class IWebBrowserVM : public virtual IControlVM {
public:
    /// Raised when the user has clicked a link that runs a command. The argument is the command, in the form
    /// "command:argument".
    Event<QString> Navigating;

    /// Shows a page with this HTML.
    virtual void NavigateToString(const QString& html) = 0;
    /// Calls a JavaScript function of the page.
    virtual void SendInvokeScript(const QString& function, const QString& argument) = 0;
};

class Term;

/// Tells whether all, some or none of the edited assets have a certain term. Terms are offered as meanings of a keyword
/// that the user has typed. OnTagged means that every asset with this keyword has the term, but at least one other
/// asset lacks it.
enum class TermPresence { OnAll = 0, OnTagged = 1, OnSome = 2, OnNone = 3 };

/// The keyword pane of the asset editor shows keywords in boxes. These boxes call the pane through this interface, for
/// example when the user clicks one. A tag is a keyword that the user has typed. It may mean several terms, which are
/// entries of the agency's vocabulary.
class IKeywordsController {
public:
    virtual ~IKeywordsController() = default;

    virtual bool IsMulti() const = 0;
    /// Tells whether all, some or none of the edited assets have the term. Returns OnTagged if every asset with the
    /// keyword `tag` has the term, but at least one other asset lacks it.
    virtual TermPresence TermIsInTermPanel(const std::shared_ptr<Term>& term, const QString& tag) const = 0;
    /// Tells whether all, some or none of the edited assets have this text as a term of the user's own. The agency's
    /// vocabulary lacks such terms.
    virtual TermPresence CandidateIsInTermPanel(const QString& text) const = 0;
    virtual void RemoveTag(const QString& tag) = 0;

    /// Adds the term to all edited assets. If `toAllAssets` is false, adds it only to those that have the keyword
    /// `tag`.
    virtual void AddTerm(int termID, bool toAllAssets, const QString& tag) = 0;
    virtual void AddTermRemoveTag(int termID, bool toAllAssets, const QString& tag) = 0;
    virtual void RemoveTerm(const std::shared_ptr<Term>& term) = 0;
    /// Draws the boxes with keywords and suggestions again.
    virtual void UpdateTagPanel() = 0;
};

enum class ViewSectionID;

/// The base class of all lists. Contains the events that each list has.
class IListEvents {
public:
    /// Raised when the rows of the list have changed.
    Event<> Changed;
    Event<> SelectionChanged;

    virtual ~IListEvents() = default;
};

/// The functions of a list that commands, dialogs and the asset editor need.
template <typename T>
class IDataGridVM : public virtual IListEvents {
public:
    /// Returns a pointer that expires when the list is destroyed. Windows that may exist longer than the list need it.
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

/// Tells a list which of its records are chosen, for example which releases the edited assets have. The list shows this
/// in a column of check boxes.
template <typename T>
class ISelectionHandler {
public:
    virtual ~ISelectionHandler() = default;

    /// Returns nullopt if the record is chosen for only some of the edited assets.
    virtual std::optional<bool> IsSelected(const T& record) const = 0;
    virtual bool CanUserToggleCheckBoxes() const = 0;
    virtual void ToggleSelection(const std::shared_ptr<T>& record) = 0;
};

/// Shows the pictures of a few records side by side.
template <typename T>
class IListVM {
public:
    virtual ~IListVM() = default;

    virtual void SetItems(const std::vector<std::shared_ptr<T>>& items) = 0;
};

/// The functions of a list that the upload pane and the dialog for moving assets need.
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
