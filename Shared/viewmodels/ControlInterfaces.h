#pragma once

#include "base/DateTime.h"
#include "base/Event.h"
#include "base/Exception.h"

#include <QImage>
#include <QString>

#include <memory>
#include <optional>
#include <vector>

/// How the core's view-models see the controls on the screen. The desktop implements these with one adapter a kind of
/// control. Events come from the user alone, and a setter with Silent in its name never causes one.
namespace Velmora {

/// Colours go to controls by name. Whatever a control does not know gives its usual colour.
namespace ColorName {
inline constexpr QStringView Plain = u"plain";
/// A field whose records differ.
inline constexpr QStringView Mixed = u"mixed";
inline constexpr QStringView Warning = u"warning";
inline constexpr QStringView Error = u"error";
/// The account that is open.
inline constexpr QStringView Active = u"active";
/// A filter that hides records.
inline constexpr QStringView Filter = u"filter";
} // namespace ColorName

/// Thrown by a control that is asked for what its kind cannot do.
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

    /// Whether the user is composing a text in it that isn't entered yet, as Japanese is written. Until then the
    /// control lacks both that text and what it will replace. Each change of it is an edit.
    virtual bool IsComposing() const { return false; }

    /// Enters what is being composed, as it stands. To be called before the control's value is taken for good.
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
    /// An image of the program's icons.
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

    /// None stands for the mixed state, which a click never leads to.
    virtual std::optional<bool> CheckedState() const = 0;
    virtual void SetCheckedState(std::optional<bool> state) = 0;
    virtual void SetSilentCheckedState(std::optional<bool> state) = 0;
};

class ITextBoxVM : public virtual IControlVM {
public:
    /// Every edit.
    Event<> Changed;
    /// Return in a field of one line.
    Event<> Entered;

    virtual QString Text() const = 0;
    virtual void SetText(const QString& text) = 0;
    virtual void SetSilentText(const QString& text) = 0;
};

/// One of several items: a pop-up, radio buttons or segments. The latter two have their items fixed by the window.
class IChoiceVM : public virtual IControlVM {
public:
    Event<> SelectionChanged;

    /// -1 when nothing is selected.
    virtual int SelectedIndex() const = 0;
    virtual void SetSelectedIndex(int index) = 0;
    virtual void SetSilentSelectedIndex(int index) = 0;
    virtual int ItemCount() const = 0;

    virtual void Clear() { throw NotImplemented("Clear"); }

    virtual void AddItem(const QString&) { throw NotImplemented("AddItem"); }

    virtual void SetText(int, const QString&) { throw NotImplemented("SetText"); }

    virtual void SetTooltip(int, const QString&) { throw NotImplemented("SetTooltip"); }
};

/// A text with a list of proposals.
class IComboBoxVM : public IChoiceVM, public ITextBoxVM {
public:
    using IChoiceVM::SetText;
    using ITextBoxVM::SetText;

    /// Of a text that doesn't fit, the beginning is seen.
    virtual void ScrollToStart() = 0;
};

class IDateVM : public virtual IControlVM {
public:
    Event<> Changed;

    /// None while the field is empty or holds no date.
    virtual std::optional<DateTime> Value() const = 0;
    /// Whether nothing is entered. A date that is only half typed is something.
    virtual bool IsEmpty() const = 0;
    virtual void SetValue(std::optional<DateTime> value) = 0;
    virtual void SetSilentValue(std::optional<DateTime> value) = 0;
    virtual void SetMinDate(DateTime date) = 0;
    virtual void SetMaxDate(DateTime date) = 0;
};

class IDateComboVM : public virtual IDateVM {
public:
    /// Return in the field, or a choice from its list.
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

/// Segments of which any number may be on.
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

/// The small icon beside a field that tells whether it is required, right or wrong.
class IFieldStatusVM : public virtual IControlVM {
public:
    Event<> Clicked;

    virtual bool Obliged() const = 0;
    virtual void SetObliged(bool obliged) = 0;
    virtual void SetRevealError(bool reveal) = 0;

    /// In this form the icon offers to copy the field's values.
    virtual bool Copy() const = 0;
    virtual void SetCopy(bool copy) = 0;

    /// Empty for none.
    virtual void SetError(const QString& error) = 0;
};

class IWebBrowserVM : public virtual IControlVM {
public:
    /// The user clicked an action link of the page. It carries the link's action text.
    Event<QString> Navigating;

    virtual void NavigateToString(const QString& html) = 0;
    virtual void SendInvokeScript(const QString& function, const QString& argument) = 0;
};

class Term;

/// How widely the assets being edited carry a keyword.
enum class TermPresence { OnAll = 0, OnTagged = 1, OnSome = 2, OnNone = 3 };

/// What the boxes of the keyword panels ask of the pane that they are in.
class IKeywordsController {
public:
    virtual ~IKeywordsController() = default;

    virtual bool IsMulti() const = 0;
    virtual TermPresence TermIsInTermPanel(const std::shared_ptr<Term>& term, const QString& tag) const = 0;
    virtual TermPresence CandidateIsInTermPanel(const QString& text) const = 0;
    virtual void RemoveTag(const QString& tag) = 0;

    /// To all assets being edited, or only to those that carry the tag.
    virtual void AddTerm(int termID, bool toAll, const QString& tag) = 0;
    virtual void AddTermRemoveTag(int termID, bool toAll, const QString& tag) = 0;
    virtual void RemoveTerm(const std::shared_ptr<Term>& term) = 0;
    virtual void UpdateTagPanel() = 0;
};

enum class ViewSectionID;

/// What any list tells of itself.
class IListEvents {
public:
    /// The list's rows have changed.
    Event<> Changed;
    Event<> SelectionChanged;

    virtual ~IListEvents() = default;
};

/// The list of a pane, as commands, dialogs and the asset editor see it.
template <typename T>
class IDataGridVM : public virtual IListEvents {
public:
    /// For windows that may outlive the list.
    std::weak_ptr<IDataGridVM> GetWeakPointer() { return self_; }

    virtual ViewSectionID GetViewSectionID() const = 0;
    virtual int ItemCount() const = 0;
    virtual int SelectedItemCount() const = 0;
    virtual int SelectedIndex() const = 0;

    /// With exactly one row selected, these go to the one beside it and return its record; else, or at the end, none.
    virtual std::shared_ptr<T> SelectNextItem() = 0;
    virtual std::shared_ptr<T> SelectPreviousItem() = 0;

private:
    /// Owns nothing: it only ends with the list.
    const std::shared_ptr<IDataGridVM> self_{this, [](IDataGridVM*) {}};
};

/// Says which records of a list are chosen for something, such as the assets being edited: the list shows it in a
/// column of check boxes.
template <typename T>
class ISelectionHandler {
public:
    virtual ~ISelectionHandler() = default;

    /// None for the mixed state.
    virtual std::optional<bool> IsSelected(const T& record) const = 0;
    virtual bool AllowToggle() const = 0;
    virtual void ToggleSelection(const std::shared_ptr<T>& record) = 0;
};

/// A few records side by side, by their pictures.
template <typename T>
class IListVM {
public:
    virtual ~IListVM() = default;

    virtual void SetItems(const std::vector<std::shared_ptr<T>>& items) = 0;
};

/// The list of a pane, as the upload screen drives it.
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
