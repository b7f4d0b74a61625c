#pragma once

#include "books/parallel/ParallelBook.h"
#include "books/parallel/ParallelBookFile.h"
#include "views/parallel/HarmonyDocument.h"

class CLMBookStructure;
class QComboBox;

/// A parallel book: a passage in several Bibles side by side, or the events of the gospels in one. It follows the other
/// windows, and leads them when the reader steps on in it. How much it shows, and in which layout, belongs to the book
/// and is kept in its file.
class CLMParaDoc : public lm::HarmonyDocument
{
    Q_OBJECT

public:
    CLMParaDoc();

    void OnOpenDocument(const QString& path) override;
    void OnSync(const CLMLocationPtr& location, bool force) override;
    bool IsAt(const CLMLocation& location) const override;
    /// The reader may have changed the book, from here or from the library.
    void Refresh() override;

    const std::shared_ptr<CLMParallelBook>& GetParallelBook() const { return m_book; }
    /// The verse that the page begins with.
    const BCV& GetCurrentBCV() const { return m_verse; }
    QString GetPaperTitle() const override;

protected:
    void FollowPage(const std::string& url) override;
    std::string MakeEventUrl(CLMGospelPair place) const override;
    lm::BookId GetHarmonyBook() const override;
    std::vector<lm::BookId> GetSearchedBooks() const override;

private:
    using Step = std::int32_t (CLMBookStructure::*)(std::int32_t) const;
    struct Shown {
        _ParallelBookType kind;
        std::string title;
        std::vector<std::int32_t> books;
        std::vector<std::string> printings; ///< of the books
        bool operator==(const Shown&) const = default;
    };

    _ParallelBookType GetKind() const;
    Shown DescribeBook() const;
    void AddMoveCommands();
    void AddLayoutCommands();
    void FillVerseCounts();
    void ShowKind();
    void ShowPassage(const BCV& passage);
    void ShowStart();
    /// Whether any of its books has it.
    bool HasVerse(const BCV& verse) const;
    void ShowVerse(const BCV& verse);
    void SetVerse(const BCV& verse);
    void ShowWord(const std::string& word);
    BCV FindNext(const CLMBookStructure& structure, Step step) const;
    void Move(Step step);
    void ChangeSettings(const std::function<void(CLMParallelSettings&)>& change);
    void Edit();

    std::shared_ptr<CLMParallelBook> m_book;
    QComboBox* m_verseCounts;
    BCV m_verse;
    Shown m_shown{}; ///< of the parallel book
};
