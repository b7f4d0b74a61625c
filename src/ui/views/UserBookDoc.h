#pragma once

#include "views/BookDoc.h"
#include "web/WrittenText.h"

class CLMUserBookTOCView;
namespace lm
{
class HtmlEditor;
}

/// A window in which the reader also writes: his own book. He edits a section in its page, and adds, renames, moves and
/// deletes them in the contents. Other windows with the same book show at once what he has done.
class CLMUserBookDoc : public CLMBookDoc
{
    Q_OBJECT

public:
    explicit CLMUserBookDoc(CLMBookCache& books);

    void OnSync(const CLMLocationPtr& location, bool force) override;
    void Refresh() override;
    /// Of the section that the reader has just been led to; its first word has the number 0.
    void ShowWord(std::int32_t number);
    /// In an item that is only shown; what the reader does with them begins to write there.
    bool HasMarkedWords() const;
    bool CanClose() override;
    bool BuildContextMenu(QMenu& menu) override;
    bool BuildTaskMenu(QMenu& menu) override;

protected:
    bool IsBeingWritten() const override;
    bool IsLeftWriting() const override;
    void OnVerseRead(const BCV& verse) override;
    std::int32_t FindStart() const override;
    QString FindWhereToWrite() override;
    /// Of a topic, the texts in it.
    void CompletePage() override;

private:
    void FollowName();
    void AddContentsCommands();
    void AddMoves();
    void AddEditorCommands();
    void RemoveMarkCommands();

    bool IsItemOnlyShown() const;
    void EditSection(std::int32_t key);
    WrittenText::Place FindText(const CLMBookLocation& place) const;
    void StopEditing();
    void LeaveSection(std::int32_t next);
    void KeepPlace();
    void ReturnToPlace();
    void NameItem();
    bool HasItem(const BCV& verse) const;
    bool IsAbout(const BCV& verse) const;

    static std::vector<CLMUserBookDoc*> FindWindows(const CLMBook& book);
    void ShowSectionChanges(std::int32_t section);
    void ShowContentsChanges();
    void FollowOthers();
    std::size_t CountOthersChanges() const;
    std::size_t GetTextMark() const;
    void ShowOthersText();

    CLMView* m_page;
    CLMUserBookTOCView* m_contents;
    lm::HtmlEditor* m_editor;
    std::int32_t m_edited = 0;       ///< the section in the editor; 0: none
    bool m_isLookingUp = false;      ///< a passage, from the item in sight
    std::size_t m_othersChanges = 0; ///< of the book, as far as they are shown
    std::size_t m_shownText = 0;     ///< its mark

    struct Place {
        std::string lines{}; ///< in sight
        QVariant letter{};   ///< behind which he goes on
        QVariant letters{};  ///< of the text as he left it
        std::int32_t word = 0;
    };
    std::map<std::int32_t, Place> m_places; ///< in sections that he has left, or is led to
};
