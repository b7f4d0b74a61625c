#pragma once

#include "kit/VistaDialog.h"

#include <functional>

class QHBoxLayout;
class QLineEdit;
namespace lm
{
class ProblemLine;

/// A title and an address, or what is wrong with them.
struct BookEntry {
    QString title;
    QString address;

    friend bool operator==(const BookEntry&, const BookEntry&) = default;
};

} // namespace lm

/// Asks for the title and the address of something that the library lists but doesn't hold. What is wrong is said
/// below the field, and the dialog stays open.
class CLMBaseAddBookDialog : public CLMVistaDialog
{
    Q_OBJECT

public:
    /// Looks at what the user has entered; both texts of the answer are empty when all is well.
    using Check = std::function<lm::BookEntry(const lm::BookEntry&)>;

    QString GetTitle() const;
    QString GetLocation() const;
    void SetEntry(const lm::BookEntry& entry);
    void SetCheck(Check check) { m_check = std::move(check); }

    void accept() override;

protected:
    struct Words {
        QString caption;
        QString instruction;
        QString icon;
        QString address;
        int helpTopic;
    };
    CLMBaseAddBookDialog(QWidget* parent, const Words& words);

    QLineEdit* m_title;
    QLineEdit* m_location;
    QHBoxLayout* m_locationRow; ///< takes a button behind the field

private:
    lm::ProblemLine* m_titleProblem;
    lm::ProblemLine* m_locationProblem;
    Check m_check;
};

class CLMAddPdfDialog : public CLMBaseAddBookDialog
{
    Q_OBJECT

public:
    explicit CLMAddPdfDialog(QWidget* parent);

protected:
    CLMAddPdfDialog(QWidget* parent, const Words& words);
};

class CLMEditPdfBookDialog : public CLMAddPdfDialog
{
    Q_OBJECT

public:
    explicit CLMEditPdfBookDialog(QWidget* parent);
};

class CLMAddWebPageDialog : public CLMBaseAddBookDialog
{
    Q_OBJECT

public:
    explicit CLMAddWebPageDialog(QWidget* parent);
};

class CLMEditWebPageDialog : public CLMBaseAddBookDialog
{
    Q_OBJECT

public:
    explicit CLMEditWebPageDialog(QWidget* parent);
};

/// The title of a new feed comes from the feed.
class CLMAddRssDialog : public CLMBaseAddBookDialog
{
    Q_OBJECT

public:
    explicit CLMAddRssDialog(QWidget* parent);
};

/// Only the title can be changed: another address is another feed.
class CLMEditRssDialog : public CLMBaseAddBookDialog
{
    Q_OBJECT

public:
    explicit CLMEditRssDialog(QWidget* parent);
};
