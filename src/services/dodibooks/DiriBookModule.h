#pragma once

#include "books/Book.h"
#include "books/BookStructure.h"
#include "dodibooks/VerseListPage.h"
#include "dodibooks/WordIndex.h"
#include "markupconv/RichPage.h"
#include "volumectl/DiriDocument.h"

class CLMBookLocation;
class CLMDiriBookStructure;
class CLMSearchLocation;
namespace lm
{
class SearchRuns;
}

/// A DODI book: a folder whose main file is "book.dat".
class CLMDiriBookModule : public CLMBook
{
public:
    /// What the books ask the program for: the searches and the map outlive them.
    struct Program {
        const lm::SearchRuns& runs;
        const CLMBookMap& map;
        lm::FindBook findBook;
    };
    explicit CLMDiriBookModule(Program program);
    ~CLMDiriBookModule() override;

    void Open(const CLMLibraryLocation& location) override;

    CLMMemBufPtr GetContent(const CLMLocation& location, CLMPageRequest request) const override;
    bool CanDisplay(const CLMLocation& location) const override;
    CLMMemBufPtr GetRangeContent(const BCVRange& range) const override;

    std::shared_ptr<const CLMBookInformation> GetInformation() const override { return m_information; }
    std::shared_ptr<CLMBookStructure> GetStructure() const override;
    std::shared_ptr<const CLMContentFormat> GetContentFormat() const override;
    std::shared_ptr<const CLMImageLoader> GetImageLoader() const override { return m_imageLoader; }
    std::shared_ptr<CLMSearchWordFinder> GetWordFinder() const override;
    std::shared_ptr<const CLMBookWordList> GetWordList() const override { return m_wordList; }

protected:
    void OpenFolder(const QString& folder);

private:
    std::optional<int> FindSection(const CLMBookLocation& location) const;
    /// The page that holds the section.
    const lm::RichPage& ReadPage(const cSectionsData& section) const;
    /// The text of that section and those behind it on its page, or why it can't be read.
    QByteArray WriteSections(const cSectionsData& first, int last) const;
    /// What the run has found in all sections that the text shows.
    QByteArray MarkHits(QByteArray text, const CLMSearchLocation& hit, CLMBookStructure::KeyRange shown) const;

    const Program m_program;
    QString m_folder;
    std::optional<DIRIDocument> m_document;
    std::shared_ptr<const lm::WordIndex> m_words;
    std::shared_ptr<const CLMBookInformation> m_information;
    std::shared_ptr<CLMDiriBookStructure> m_structure;
    std::shared_ptr<const CLMImageLoader> m_imageLoader;
    std::shared_ptr<const CLMBookWordList> m_wordList;
    mutable lm::RichPage m_page; ///< the last one read: who copies what was found wants one verse after the other
    mutable QByteArray m_textOfPage;
};
