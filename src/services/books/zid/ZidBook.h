#pragma once

#include "books/Book.h"
#include "volcore/CoreDeco.h"

#include <mutex>
#include <optional>
#include <string>
#include <tuple>

class CLMBookLocation;
class CLMBookMap;
class CLMZidBookStructure;
namespace lm
{
class SearchRuns;
}

/// A book in the program's own single-file format.
class CLMZidBook : public CLMBook
{
public:
    /// The search runs, whose hits are marked on the pages, outlive the book. So does the map; without one, all
    /// passages are taken to be counted as the book does.
    explicit CLMZidBook(const lm::SearchRuns& runs, const CLMBookMap* map = nullptr);

    void Open(const CLMLibraryLocation& location) override;

    CLMMemBufPtr GetContent(const CLMLocation& location, CLMPageRequest request) const override;
    bool CanDisplay(const CLMLocation& location) const override;
    CLMMemBufPtr GetRangeContent(const BCVRange& range) const override;

    std::shared_ptr<const CLMBookInformation> GetInformation() const override { return m_information; }
    std::shared_ptr<CLMBookStructure> GetStructure() const override;
    std::shared_ptr<const CLMContentFormat> GetContentFormat() const override;
    std::shared_ptr<const CLMImageLoader> GetImageLoader() const override { return m_imageLoader; }
    std::shared_ptr<CLMSearchWordFinder> GetWordFinder() const override;
    std::shared_ptr<const CLMBookWordList> GetWordList() const override;

private:
    std::optional<int> FindNode(const CLMBookLocation& location) const;
    /// The range has the book's own numbers.
    void AppendRange(const BCVRange& range, CLMMemBuf& text) const;
    /// A reader that writes pages as the user wants to see them now.
    CCoreDeco GetPageReader() const;
    /// The page that holds the node.
    QByteArray WritePage(int node, const std::vector<TokenPosition>& hits) const;

    const lm::SearchRuns& m_runs;
    const CLMBookMap* const m_map;
    CCoreDeco m_reader;

    /// Several books side by side ask for each verse, and styles take longer to make than a verse to write.
    using Wishes = std::tuple<int, int, std::string>; ///< layout, size and face
    mutable std::mutex m_pageReaderMutex;
    mutable CCoreDeco m_pageReader;
    mutable std::optional<Wishes> m_wishes; ///< those that it writes by
    std::shared_ptr<const CLMBookInformation> m_information;
    std::shared_ptr<CLMZidBookStructure> m_structure;
    std::shared_ptr<const CLMImageLoader> m_imageLoader;
};
