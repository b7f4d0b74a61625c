#pragma once

#include "web/TextHistory.h"

#include <QObject>
#include <QStringList>
#include <QTimer>

#include <functional>
#include <memory>

/// A text that the reader writes, such as a note. There is one for each place, in whatever number of pages he has it
/// open: they tell it what he changes, and take from it what he has written in others. What he writes is stored
/// within two seconds, and what can't be stored is tried again.
class WrittenText : public QObject
{
    Q_OBJECT

public:
    /// Where a text lies.
    struct Place {
        /// The same for all that mean this text. Without one it is shared with nobody.
        QString name{};
        /// What the reader calls it.
        QString title{};
        /// What stands in a page as long as nothing is written there. It may change with the reader's wishes.
        std::function<QString()> blank = [] { return QString(); };
        std::function<QString()> read{};
        /// One that somebody else has deleted seems empty, but what the reader has written stays.
        std::function<bool()> isThere = [] { return true; };
        /// Others may be writing there, too, such as the readers of a shared library.
        bool isShared = false;
        /// Stores the text, and answers why it couldn't. `known` is the one that he began with: what others have
        /// made of it since stays too, and then `html` is what both have made. Any thread may call.
        std::function<QString(QString& html, const QString& known, bool isWriting)> keep{};
    };

    /// The one that is open already, or a new one.
    static std::shared_ptr<WrittenText> Open(Place place);
    /// The reader goes on elsewhere, and waits for no disk. The text waits until it is stored, and whoever comes back
    /// to its place finds it.
    static void Leave(const std::shared_ptr<WrittenText>& text);
    /// Those that wait, and are in no page.
    static std::vector<std::shared_ptr<WrittenText>> GetWaiting();
    /// Tries to store whatever isn't stored yet, also what is being written; returns what can't be.
    static std::vector<std::shared_ptr<WrittenText>> StoreAll();
    /// Whether one is on its way into its place now. Others that ask for something there wait for it.
    static bool IsStoring();
    /// The page's own, which has no place, and is null until the page tells it.
    WrittenText();
    explicit WrittenText(Place place);
    /// Stores what hasn't been stored.
    ~WrittenText() override;

    const QString& GetName() const { return m_place.name; }
    const QString& GetTitle() const { return m_place.title; }
    /// Without the page around it.
    QString GetHtml() const;
    /// With numbers for its pictures, as `src="<0>"`.
    const QString& GetShortHtml() const { return m_html; }
    const QStringList& GetPictures() const { return m_pictures; }
    /// The number of a picture, which is added if it is a new one.
    int AddPicture(const QString& source);

    /// Tells whether a page has the latest text. It is never 0.
    int GetVersion() const { return m_version; }
    /// How often pages have changed it.
    int GetChanges() const { return m_changes; }
    /// What the reader has done in a page that had the given version. If others were quicker, both is joined, and the
    /// page has yet to take that. Unless `isOnlyPage` to have changed it, he has done so in other pages first.
    void Change(int& version, const QString& before, const QString& now, bool isOnlyPage);
    /// Whoever comes back later can have again what stands there now, before he does the next thing.
    void KeepFormer();
    /// Whether the last change was an "undo" or a "redo".
    void FollowStep(const QString& step, bool isOneOfMany);
    struct Formers {
        QStringList before, takenBack;
    };
    /// What the reader has written here before, in this session, and with what others have added since; the last one
    /// last, and with numbers for the pictures. Of the session before there is only what he may have lost by mistake.
    Formers TakeFormers();
    /// Somebody else may have changed it in its place.
    void Refresh();

    /// Whether something isn't stored yet, or only while the reader wrote.
    bool IsModified() const { return m_isModified; }
    /// False when something would be lost.
    bool Store();
    /// Why it couldn't be stored last; empty when it could.
    QString GetProblem() const { return m_problem.isEmpty() || IsInPlace() ? QString() : m_problem; }

signals:
    /// It has been stored, or can't be; or somebody else has changed it.
    void renewed();

private:
    /// On its way into the place.
    struct Copy {
        bool isWriting, isLate;
        QString shortHtml, html, known;
        std::vector<std::pair<QString, QStringList>> formers{}; ///< in the order in which he wants them again
        QString problem{};
        bool isJoined = false;
    };
    /// It was stored while he wrote, and only couldn't be finished.
    bool IsInPlace() const { return GetHtml() == m_known; }
    std::shared_ptr<Copy> makeCopy(bool isWriting, bool isLate) const;
    static void keep(Copy& copy, const Place& place);
    void keepFormer(const QString& html);
    void takeLostText();
    void storeLate();
    void takeAnswer();
    void join(const QString& known, const QString& theirs);
    QString shorten(const QString& html);
    int numberOf(const QString& picture);
    const QString& shown(const QString& stored) const { return stored.isEmpty() ? m_blank : stored; }

    const Place m_place;
    lm::TextHistory& m_history;
    QString m_html{}; ///< with numbers for the pictures
    QStringList m_pictures{};
    int m_version = 1;
    int m_changes = 0;
    QString m_known{}; ///< what stands in the place
    QString m_blank{}; ///< what the page has when that is nothing
    bool m_isModified = false;
    bool m_isLeft = false; ///< since the last change
    std::shared_ptr<Copy> m_copy{};
    QString m_problem{};
    QTimer m_keepTimer;
};

using WrittenTextPtr = std::shared_ptr<WrittenText>;
