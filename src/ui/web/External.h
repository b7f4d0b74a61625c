#pragma once

#include <QDateTime>
#include <QJsonArray>
#include <QJsonObject>
#include <QUrl>

#include <functional>
#include <optional>

namespace lm
{

/// A bookmark or a highlight as a page draws it. Words count from 1 through the page's text.
struct PageMark {
    std::int32_t id = 0; ///< the view's own
    int position = -1;   ///< word beside which a bookmark's ribbon hangs; -1 for a highlight
    int start = -1;      ///< first and last word of a highlight
    int end = -1;
    std::int32_t colour = 0; ///< 0x00BBGGRR
    std::int32_t category = 0;
    QString name{};
    QString text{};
    QDateTime created{};
};

/// What the reader has selected in a page.
struct WordsToMark {
    int first; ///< counted as for a PageMark
    int last;
    QString text;
    std::string section; ///< anchor of the one in which they begin
    std::string next;    ///< of the one in which the text goes on behind them; empty at its end
};

/// A note that a page shows beside the text.
struct PageNote {
    std::int32_t id = 0;
    int position = -1;
    std::string anchor{}; ///< of the section that it belongs to
    QString name{};
    QString html{};
    QDateTime created{};
};

/// Where a Bible reference stands in a text, and the address that it leads to.
struct TypedReference {
    int start = 0;
    int end = 0;
    std::string url{};
    bool isVerse = true; ///< and not a chapter, nor what may mean something else
};

} // namespace lm

/// Hears where the reader moves a map.
class CLMMapListener
{
public:
    virtual ~CLMMapListener() = default;
    virtual void OnMoveEnd(double latitude, double longitude) = 0;
    virtual void OnZoomEnd(double zoom) = 0;
    virtual void OnGeoLookup(double latitude, double longitude) = 0;
};

/// What the script of a page asks of the view that shows it. Views override what they offer; a plain view has nothing.
/// Calls that answer something run while the page waits: never wait for the page in them.
class CLMExternalImpl
{
public:
    virtual ~CLMExternalImpl() = default;

    virtual void GoNextPage() {}
    virtual void GoPrevPage() {}
    /// The reader is at another section of the page, which he has chosen there, or come to by scrolling. Anchors go by
    /// their names in the book.
    virtual void AnchorChanged(const std::string& /*anchor*/, bool /*isChosen*/) {}
    /// Somewhere in its text, which leaves the reader at his verse. Empty before the first one.
    virtual void VerseClicked(const std::string& /*anchor*/) {}
    virtual void VerseContextMenu(const std::string& /*anchor*/) {}
    /// The lines in sight, in words of the page's own. A page that gets them back shows the same lines again.
    virtual void ReadingPlaceChanged(const std::string& /*place*/) {}
    virtual std::string GetReadingPlace() { return {}; }
    /// The section that the view is at; empty when there is none.
    virtual std::string GetDefaultAnchor() { return {}; }
    virtual void OnSelectionChange() {}
    /// Out of a Bible, text goes as the reader's options for copies ask.
    virtual bool ShowsBible() const { return false; }
    /// Written by the reader, with links of his own.
    virtual bool ShowsOwnText() const { return false; }
    /// What the reader takes out of the page, as it leaves the program.
    std::string CleanCopy(const std::string& html) const;

    /// Bookmarks and highlights of the page. The page draws them anew after each change.
    virtual std::vector<lm::PageMark> GetBookmarks() { return {}; }
    /// Asks the reader for the rest and keeps it. These answer whether the list has changed.
    virtual bool CreateBookmark(int /*word*/) { return false; }
    virtual bool CreateHighlight(const lm::WordsToMark&) { return false; }
    /// They have no highlight any longer.
    virtual bool ClearHighlights(const lm::WordsToMark&) { return false; }
    virtual bool EditBookmark(std::int32_t /*id*/) { return false; }
    virtual bool DeleteBookmark(std::int32_t /*id*/) { return false; }
    virtual std::int32_t GetHighlightColor() { return 0x0080FFFF; }

    virtual std::vector<lm::PageNote> GetNotes() { return {}; }
    /// Each answers whether the notes have changed.
    virtual bool CreateNote(const QString& /*html*/) { return false; }
    virtual bool UpdateNote(std::int32_t /*id*/, const QString& /*html*/) { return false; }
    virtual bool DeleteNote(std::int32_t /*id*/) { return false; }
    virtual void EditNote(std::int32_t /*id*/) {}
    virtual bool CommentsEnabled() { return false; }
    virtual bool IsInplaceEditorEnabled() { return false; }
    virtual void SetCommentBarVisible(bool /*visible*/) {}
    virtual void ShowEditor(bool /*visible*/) {}

    /// The address of a word's recording; empty when there is none.
    virtual std::string GetPronounceUrl(const std::string& /*word*/) { return {}; }

    CLMMapListener* m_mapListener = nullptr;
    /// Finds the reference at the end of what the reader is writing, which then becomes a link.
    std::function<std::optional<lm::TypedReference>(const QString& text)> m_findReference;
    // For a text that the reader writes. HtmlEditing sets them, and they are called while the page waits. Other views
    // have none.
    std::function<int(const QString& source)> m_addEditorPicture; ///< answers the picture's number
    std::function<void(const QJsonArray& change)> m_changeEditor; ///< with numbers for the pictures
    std::function<QJsonArray(int knock)> m_nextForEditor;         ///< what the page is to do next
};

/// The object that page scripts know as `external`. An index counts within the list that the page got last, and one
/// that fits no entry gives -1 or an empty text.
class CLMExternal : public QObject
{
    Q_OBJECT

public:
    /// The view outlives this object.
    explicit CLMExternal(CLMExternalImpl& view);

    /// Runs the method of that name, in any letter case; numbers may come as text. A method that answers runs while
    /// the page waits. One that doesn't runs after the page has gone on, since the view may then want to ask it.
    QJsonValue Call(const QString& method, const QJsonArray& arguments);

    // What the reader does
    Q_INVOKABLE void GoNextPage();
    Q_INVOKABLE void GoPrevPage();
    Q_INVOKABLE void AnchorChanged(const QString& anchor, bool isChosen);
    Q_INVOKABLE void VerseClicked(const QString& anchor) { m_view.VerseClicked(anchor.toStdString()); }
    Q_INVOKABLE void VerseContextMenu(const QString& anchor);
    Q_INVOKABLE void ReadingPlaceChanged(const QString& place);
    Q_INVOKABLE void FireSelectionChange();
    Q_INVOKABLE void FireMoveEnd(double latitude, double longitude);
    Q_INVOKABLE void FireZoomEnd(double zoom);
    Q_INVOKABLE void FireGeoLookup(double latitude, double longitude);

    /// All that a page asks when it is loaded, since each call makes it wait: "anchor" of the section that the view is
    /// at, reading "place", "marks" as below, places of the "notes", and whether "comments" are shown.
    Q_INVOKABLE QJsonObject GetPageState();

    // Bookmarks and highlights, in one list
    Q_INVOKABLE QJsonArray GetPageMarks(); ///< all at once, and afresh
    Q_INVOKABLE int AddBookmark(int word);
    Q_INVOKABLE bool RemoveBookmark(int index);
    Q_INVOKABLE bool EditBookmark(int index);
    Q_INVOKABLE int AddHighlight(const QJsonObject& words);
    Q_INVOKABLE bool ClearHighlights(const QJsonObject& words);
    Q_INVOKABLE bool RemoveHighlight(int index);
    Q_INVOKABLE int GetBookmarkCount();
    Q_INVOKABLE int GetBookmarkPos(int index);
    Q_INVOKABLE QString GetBookmarkName(int index);
    Q_INVOKABLE QString GetBookmarkText(int index);
    Q_INVOKABLE int GetBookmarkCategory(int index);
    Q_INVOKABLE QString GetBookmarkDatetime(int index);
    Q_INVOKABLE int GetHighlightStartPos(int index);
    Q_INVOKABLE int GetHighlightEndPos(int index);
    Q_INVOKABLE int GetHighlightColor(int index);
    Q_INVOKABLE int GetDefaultHighlightColor();

    // Notes beside the text
    Q_INVOKABLE int GetNotesCount();        ///< fetches them afresh
    Q_INVOKABLE QJsonArray GetNotePlaces(); ///< the same, and answers the anchors of their sections
    Q_INVOKABLE int GetNotePos(int index);
    Q_INVOKABLE QString GetNoteName(int index);
    Q_INVOKABLE QString GetNoteText(int index);
    Q_INVOKABLE QString GetNoteDatetime(int index);
    Q_INVOKABLE QString GetNoteAnchor(int index);
    Q_INVOKABLE bool AddNote(const QString& html);
    Q_INVOKABLE bool UpdateNoteText(int index, const QString& html);
    Q_INVOKABLE bool RemoveNote(int index);
    Q_INVOKABLE void FireEditNote(int index);
    Q_INVOKABLE void FireSaveEditor(const QString& html);
    Q_INVOKABLE void FireToggleCommentBar(const QString& show);
    Q_INVOKABLE void FireToggleEditor(const QString& show);
    Q_INVOKABLE bool CommentsEnabled();
    Q_INVOKABLE bool EnableInplaceEditor();

    Q_INVOKABLE QString GetDefaultAnchor();
    Q_INVOKABLE QString WordPronounceUrl(const QString& word);

    Q_INVOKABLE QString CleanCopy(const QString& html);
    /// What is copied out of a note, see lm::fitLetters().
    Q_INVOKABLE QString FitLetters(const QString& copied, const QString& note) const;
    Q_INVOKABLE int GetBegunSize(const QString& note) const;

    // What every page tells its view
    Q_INVOKABLE bool SetHitInfo(const QJsonObject& hit);
    Q_INVOKABLE void HoverLink(const QString& address);
    Q_INVOKABLE void OpenLink(const QString& address);

    // What a page tells whose text can be changed
    Q_INVOKABLE void EditorStarted();
    Q_INVOKABLE void SetEditorState(const QJsonObject& state);
    /// Its text is no longer what the program knows.
    Q_INVOKABLE bool TouchEditorText();
    /// What has changed in it. Its pictures come before, each once, and then go by their numbers, as `src="<0>"`.
    Q_INVOKABLE int AddEditorPicture(const QString& source);
    /// The picture in a file that was copied by another program, as a data address; empty when there is none.
    Q_INVOKABLE QString ReadPicture(const QString& address) const;
    /// The one that the clipboard holds, maybe beside a text that only names it.
    Q_INVOKABLE QString ReadCopiedPicture() const;
    Q_INVOKABLE bool TellEditorText(const QJsonArray& change);
    /// The same; the answer is what the page is to do next, see HtmlEditing.
    Q_INVOKABLE QJsonArray AnswerEditor(const QJsonArray& change, int knock);
    /// "start", "end" and "url" of the reference that has just been typed; null when there is none.
    Q_INVOKABLE QJsonValue LinkReferenceAtCaret(const QString& textBeforeCaret);
    /// Of what was pasted: there are too many of them.
    Q_INVOKABLE void TellReferencesLeft() { emit referencesLeft(); }

signals:
    void hitChanged(const QJsonObject& hit);
    void linkHovered(const QString& address);
    void linkClicked(const QString& address);
    /// By a click on a link, or on the sign of a note.
    void ledElsewhere();
    void editorStarted();
    void editorStateChanged(const QJsonObject& state);
    void editorTextTouched();
    void referencesLeft();

private:
    const lm::PageMark* GetMark(int index) const;
    const lm::PageNote* GetNote(int index) const;

    CLMExternalImpl& m_view;
    std::vector<lm::PageMark> m_marks;
    std::vector<lm::PageNote> m_notes;
};
