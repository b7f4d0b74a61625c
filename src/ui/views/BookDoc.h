#pragma once

#include "views/PageDocument.h"
#include "views/View.h"

class CLMBookLocation;
namespace lm
{
class BookWindow;
}

/// A window in which a book of the library is read. It follows the passage that others show, as far as the book has it,
/// and takes them along when the reader turns its pages.
class CLMBookDoc : public lm::PageDocument
{
    Q_OBJECT

public:
    explicit CLMBookDoc(CLMBookCache& books);

    void OnOpenDocument(const QString& path) override;
    void OnSync(const CLMLocationPtr& location, bool force) override;
    void ShowLocation(const CLMLocationPtr& location) override { OnSync(location, true); }
    bool IsAt(const CLMLocation& location) const override;
    std::string GetURL() const override { return m_view->GetAddress(); }
    std::string GetMeantURL() const override;
    std::optional<CLMStudyViewEntry> CreateStudyViewEntry() const override;
    void GoOnFrom(const CLMStudyViewEntry& entry) override;
    void Refresh() override;

    bool CanClose() override;
    std::vector<lm::BookId> GetSearchedBooks() const override { return {*GetBookId()}; }
    bool BuildContextMenu(QMenu& menu) override;
    bool BuildTaskMenu(QMenu& menu) override;

    const CLMBookPtr& GetBook() const { return m_view->GetBook(); }
    _EBookCategory GetBookType() const { return GetBook()->GetInformation()->GetCategory(); }
    /// Where the reader is, and the beginning of that page.
    std::shared_ptr<CLMBookLocation> GetLocation() const;
    std::shared_ptr<CLMBookLocation> GetSectionLocation() const { return m_view->GetPageLocation(); }
    /// A link or list in that window, or a note in this one, led the reader here. From this place Back leads to it.
    void ComeFrom(CLMDocBase* window);
    /// The same for a note about what he reads there: back to the text means that window.
    static void WriteNoteFrom(const CLMDocBase* window);
    /// The reader goes there, and the windows that follow too.
    void GoToSection(std::int32_t key);
    /// The same for a word that a bookmark stands at.
    void GoToWord(std::int32_t section, std::int32_t word) { m_view->GoToWord(section, word); }
    /// Whether the reader writes about the place that he sees here, or has only broken off.
    virtual bool IsBeingWritten() const;
    /// For a reader who types over a text that can only be read.
    static QString FindWhereToWrite(CLMDocBase* reader);
    /// For one who types on behind a window that he has closed in the midst of writing. Another book offers him the way
    /// back.
    static QString TellOfClosedText(CLMDocBase* reader);

protected:
    lm::BookWindow* GetWindow() const { return m_window; }
    void TakeName(const CLMBookInformation& book);
    /// Behind the name of the book.
    void AddToTitle(const QString& place);
    QString GetPaperTitle() const override;
    QString GetPaperSource() const override;
    /// In another window.
    virtual void OnVerseRead(const BCV& verse);
    /// Where the book opens.
    virtual std::int32_t FindStart() const;
    /// Whether he was writing in the book itself when this window was to close.
    virtual bool IsLeftWriting() const { return false; }
    /// He writes again, and needs no way back to what has closed.
    void ForgetClosedText();

private:
    /// Who types over the text goes on with the note that he has begun, if there is one: until he clicks another verse,
    /// the key for notes leads back to it.
    bool LeadsBackToNote();

    CLMBookDoc(lm::BookWindow* window);

    std::optional<std::int32_t> FindDay(QDate date) const;
    std::int32_t FindPlaceLeft() const;
    void BeginDay(QDate today);
    std::optional<std::int32_t> FindSection(const CLMLocation& location) const;
    void GoTo(const CLMLocation& location);
    void TellIfLacking(const BCV& verse);
    void TakeOthersAlong();
    void TellVerse(bool isClicked);
    bool IsWhereLinkLed() const { return m_origin && m_originStep == m_view->GetStep(); }
    void GoBack();
    void ChooseInContents(std::int32_t key);
    void FollowLink(const QString& address);
    void UpdateTitle();
    QString GetVerseName(std::int32_t section) const;

    void AddMoveCommands();
    bool HasSelection() const;
    void AddMarkCommands();
    void AddPassageCommands();
    void AddNoteCommands();
    std::int32_t FindNotedSection() const;
    QString GetNotedName(std::int32_t section) const;
    void FollowNotes();
    void FollowText();
    void ShowNotes(bool isShown);
    void WriteNote();
    void LeaveNote();
    void WriteNoteAbout(std::int32_t section);
    void BeginClickedNote();
    void GoOnInClosedText();
    CLMHtmlView* GetPage() const override;
    CLMHtmlView* GetPageToPrint() const override;
    void ShowSideBySide();
    void ShowVerseMenu(std::int32_t key);
    void BuildVerseMenu(QMenu& menu) const;
    void BuildWordMenu(QMenu& menu, std::initializer_list<int> ofVerse = {}) const;
    void AddHighlightChanges(QMenu& menu) const;

    lm::BookWindow* m_window;
    CLMView* m_view;
    QString m_name;                          ///< of the book, on the tab
    std::int32_t m_menuVerse = -1;           ///< on which the menu was last opened
    std::int32_t m_begun = 0;                ///< the section about which he was writing when the program ended
    CLMLocationPtr m_missedPlace;            ///< to which the others went while he was writing here
    std::optional<std::int32_t> m_placeLeft; ///< by the reader, when others led the window on from there
    std::int32_t m_shared = 0;               ///< the section to which the windows that follow came along
    QPointer<CLMDocBase> m_origin;           ///< has the link that led here
    std::size_t m_originStep = 0;
    bool m_isNoteOfOrigin = false;            ///< he reads there, and is here for his note only
    std::size_t m_stepFromNote = 0;           ///< to which a link in the notes led
    std::optional<std::int32_t> m_closedNote; ///< begun, and back when he opens it at once again, scrolled or not
    bool m_isLeftInNote = false;              ///< when he closed the book, he was writing there
    bool m_isTextGone = false; ///< from the book, since a new edition came while he was writing a note on it
    static inline const CLMBookDoc* s_lastNoted = nullptr; ///< the last one in whose notes he wrote; may have ended

    struct ClosedText {
        std::shared_ptr<CLMBookLocation> place;
        QString name;
        bool isNote;
    };
    static inline ClosedText s_closedText; ///< the last one whose window went while he was writing it
};
