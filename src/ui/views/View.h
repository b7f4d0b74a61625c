#pragma once

#include "books/BookCache.h"
#include "views/Way.h"
#include "web/HtmlView.h"

#include <map>

class CLMAnnotationStore;
class CLMBookLocation;
class CLMBookMark;
class CLMNote;
namespace lm
{
struct SameSections;
}

/// The pages of one book, with the reader's bookmarks and highlights. It knows the section that the reader is at, and
/// where he was before.
///
/// A page is loaded once it can be seen, so windows behind others cost nothing when a passage moves them all.
class CLMView : public CLMHtmlView
{
    Q_OBJECT

public:
    explicit CLMView(CLMBookCache& books, QWidget* parent = nullptr);

    /// Shows any address, and begins to load it at once. Where there is nothing to show, the page says why.
    void Open(const std::string& url);
    void SetBook(CLMBookPtr book);
    /// The same book in another printing: the reader stays at his place, and on his way.
    void SetPrinting(CLMBookPtr book);
    /// Whether that one has the section, too.
    bool IsIn(const CLMBook& printing, std::int32_t key) const;
    void GoToSection(std::int32_t key);
    /// To a word of the page that begins with the section, as bookmarks know it. Once it is in sight the reader is at
    /// its verse.
    void GoToWord(std::int32_t section, std::int32_t word);
    /// Begins to load the page although nobody can see it yet.
    void Load();
    /// Loads a page without text. That of the first book then only needs to be put into it.
    void LoadFrame();
    /// Loads the page anew, since the user's preferences have changed.
    void Refresh();

    /// Whether the page of a book is there.
    bool ShowsBook() const { return m_shownPage >= 0 && !m_isLoading; }
    /// Null before the first book, and when the last one couldn't be opened.
    const CLMBookPtr& GetBook() const { return m_book; }
    /// See CLMBookCache::GetPrinting(); empty for what the user writes.
    const std::string& GetPrinting() const { return m_printing; }
    std::int32_t GetSection() const { return m_section; }
    /// What a new note is about, and from where he goes on: where the reader has clicked last, unless he has gone
    /// elsewhere since.
    std::int32_t GetClickedSection() const { return m_clicked.value_or(m_section); }
    bool HasClicked() const { return m_clicked.has_value(); }
    void ForgetClick() { m_clicked.reset(); }
    /// The section that the page begins with, to which bookmarks and notes belong; null without a book.
    std::shared_ptr<CLMBookLocation> GetPageLocation() const;
    /// Such as "Genesis 1"; empty without a book.
    QString GetSectionTitle() const;
    /// The verses that a section is about; empty beside the text of the Bible.
    BCVRange GetVerseRange(std::int32_t key) const;
    /// From the verse in which the selection starts to the one in which it ends; empty unless both are verses.
    BCVRange GetSelectedVerseRange() const;
    /// From which Open() comes back here; empty without a book.
    std::string GetAddress() const;
    /// The address that a link of the book leads to; links may take any of the forms that older books know.
    std::string GetLinkTarget(const std::string& link) const;

    // Moves of the reader's
    void GoPreviousSection();
    void GoNextSection();
    void GoPreviousChapter();
    void GoNextChapter();
    void GoPrevPage() override; ///< to its end
    void GoNextPage() override;
    bool HasPreviousPage() const;
    bool HasNextPage() const;
    void GoBack() { Retrace(-1); }
    void GoForward() { Retrace(1); }
    bool CanGoBack() const { return m_way.CanStep(-1); }
    bool CanGoForward() const { return m_way.CanStep(1); }
    /// It begins where the reader is now.
    void ForgetWay();
    /// It leads past them.
    void ForgetDeletedSections();
    /// Grows with each place that he goes on to from here.
    std::size_t GetStep() const { return m_way.GetPosition(); }

    void AnchorChanged(const std::string& anchor, bool isChosen) override;
    void VerseClicked(const std::string& anchor) override;
    void ReadingPlaceChanged(const std::string& place) override;
    std::string GetReadingPlace() override { return m_readingPlace; }
    /// For the page that is loaded next.
    void SetReadingPlace(std::string place) { m_readingPlace = std::move(place); }
    std::string GetDefaultAnchor() override;
    bool ShowsBible() const override;
    QString GetLanguage() const override;

    // Bookmarks and highlights of the page
    std::vector<lm::PageMark> GetBookmarks() override;
    bool CreateBookmark(int word) override;
    bool CreateHighlight(const lm::WordsToMark& words) override;
    bool ClearHighlights(const lm::WordsToMark& words) override;
    bool EditBookmark(std::int32_t id) override;
    bool DeleteBookmark(std::int32_t id) override;
    std::int32_t GetHighlightColor() override;
    /// The highlight of exactly these words gets the colour that the reader chose last.
    void RecolorHighlight(std::int32_t first, std::int32_t last);
    /// Whether what the reader selected has one.
    bool CanDeleteHighlight();

    // Notes of the page
    std::vector<lm::PageNote> GetNotes() override;
    bool UpdateNote(std::int32_t id, const QString& html) override;
    bool DeleteNote(std::int32_t id) override;
    void EditNote(std::int32_t id) override;

    /// Back and Forward lead there, and not to where he has scrolled since on its page: he is writing about it.
    void KeepOnWay(std::int32_t section);
    /// To a section that the reader had before scrolling, if he still sees it.
    void LeadBack(std::int32_t section);
    /// The section changes since the reader scrolled, and not since he went to another.
    bool IsScrolling() const { return m_isScrolling; }

signals:
    void bookChanged();
    /// The reader is at another section, whoever brought him there.
    void sectionChanged(std::int32_t key);
    /// In a verse, which he means from now on.
    void clicked();
    /// He sees other lines.
    void scrolled();
    /// He went there himself, and other windows may want to follow.
    void readerMoved();
    void verseMenuRequested(std::int32_t key);
    /// He wants to read or change the note on it.
    void noteWanted(std::int32_t key);

protected:
    void LoadAgain() override;
    void VerseContextMenu(const std::string& anchor) override;
    void showEvent(QShowEvent* event) override;

private:
    std::optional<lm::SameSections> FindSectionsIn(const CLMBook& printing) const;
    void OpenBook(const CLMBookLocation& location);
    void SetSection(std::int32_t key);
    /// To the verse at which it is now, unless the reader has already gone elsewhere.
    bool FollowPage(const std::string& anchor, bool isChosen);
    void MoveTo(std::int32_t key);
    void Retrace(int step);
    void ShowSection();
    void LoadPage();
    void ScrollToSection();
    void ScrollToWord();
    /// What the page still tells is of no interest.
    bool IsLeavingPage() const { return m_isWanted || m_isLoading; }
    /// Nor is where it still is.
    bool IsLeavingVerse() const { return IsLeavingPage() || !m_call.expired(); }

    static CLMAnnotationStore& GetAnnotations();
    void FollowMarks();
    /// The page that the reader sees and marks; null while another takes its place.
    std::shared_ptr<CLMBookLocation> GetMarkedPage() const;
    /// What the section of that anchor is called; empty for none.
    std::string NameSection(const std::string& anchor) const;
    std::optional<CLMBookMark> FindBookmark(std::int32_t id);
    void ReloadMarks();
    void ReloadBookmarks(lm::BookId book, std::int32_t section);
    void ReloadNotes(const CLMNote& note);

    CLMBookCache& m_books;
    CLMBookPtr m_book;
    std::shared_ptr<CLMBookStructure> m_structure = CLMBookStructure::None();
    std::string m_printing;
    std::int32_t m_section = 0;
    std::optional<std::int32_t> m_clicked;
    std::string m_readingPlace; ///< in the page; empty when the section is what the reader wants to see

    lm::Way<std::int32_t> m_way;                     ///< of sections
    std::map<std::int32_t, std::string> m_linesLeft; ///< the reading place in each of them, for when he comes back

    bool m_hasFrame = false;
    std::int32_t m_shownPage = -1; ///< the first section of the page that the engine has or loads
    bool m_isWanted = false;       ///< the section is still to be shown
    bool m_isUnseen = false;       ///< it has never been
    std::int32_t m_wantedWord = -1;
    bool m_isLoading = false;
    std::weak_ptr<bool> m_call; ///< of the page to another verse, until it has followed
    bool m_isScrolling = false;
};
