/*
 * Builds the ribbon's galleries for font size, font face and Bible view. addDisplayGallery picks
 * the items, cell sizes and enabling test for a gallery id and hands them to add, which makes a
 * small gallery for the ribbon and a larger one for its menu. Both are wired alike: a preview
 * refreshes the views of the active document, a choice those of all documents. Whenever the
 * window's commands are updated, both are enabled or disabled by what the active document is.
 */
#include "frame/DisplayGalleries.h"

#include "books/ContentFormat.h"
#include "kit/Icons.h"
#include "kit/Ribbon.h"
#include "kit/SettingGallery.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "shell/OpenDocument.h"
#include "views/BookDoc.h"
#include "web/HtmlView.h"

#include <QMenu>

namespace lm
{

namespace
{

QFont sample(const QString& family, int pixels)
{
    QFont font(family);
    font.setPixelSize(pixels);
    return font;
}

/// Smallest first.
std::vector<GalleryItem> fontSizes()
{
    return {{CLMContentFormat::Smallest, MainWindow::tr("Smallest"), {}, sample("serif", 10)},
            {CLMContentFormat::Small, MainWindow::tr("Small"), {}, sample("serif", 12)},
            {CLMContentFormat::Normal, MainWindow::tr("Normal"), {}, sample("serif", 14)},
            {CLMContentFormat::Medium, MainWindow::tr("Medium"), {}, sample("serif", 16)},
            {CLMContentFormat::Large, MainWindow::tr("Large"), {}, sample("serif", 19)},
            {CLMContentFormat::Huge, MainWindow::tr("Huge"), {}, sample("serif", 23)}};
}

std::vector<GalleryItem> fontFaces()
{
    // One size for all faces, so that the samples differ by family alone.
    constexpr int size = 20;
    return {{CLMContentFormat::DefaultFace, MainWindow::tr("Default"), {}, sample("serif", size)},
            {CLMContentFormat::Times, MainWindow::tr("Times"), {}, sample("Times New Roman", size)},
            {CLMContentFormat::Garamond, MainWindow::tr("Garamond"), {}, sample("Garamond", size)},
            {CLMContentFormat::Verdana, MainWindow::tr("Verdana"), {}, sample("Verdana", size)},
            {CLMContentFormat::CourierNew, MainWindow::tr("Courier"), {}, sample("Courier New", size)}};
}

std::vector<GalleryItem> bibleViews()
{
    return {{CLMContentFormat::Paragraph, MainWindow::tr("Paragraph"), icon("view-paragraphs")},
            {CLMContentFormat::VersePerLine, MainWindow::tr("Verse Per Line"), icon("view-lines")},
            {CLMContentFormat::WithDividers, MainWindow::tr("With Dividers"), icon("view-verses")}};
}

/// Whether the active window goes by the font settings.
bool hasBookText()
{
    const CLMDocBase* const document = GetActiveDocument();
    // Books of type ebcUserBooks are ruled out here, before the document's kind is looked at. With
    // no active document the cast gives null, the kind falls to dtNone, and the answer is false.
    if (const auto* const book = dynamic_cast<const CLMBookDoc*>(document))
        return book->GetBookType() != ebcUserBooks;
    const _DocType kind = document ? document->GetDocumentKind() : dtNone;
    return kind == dtParallel || kind == dtGospels || kind == dtReadingPlan;
}

bool isBible()
{
    const auto* const book = dynamic_cast<const CLMBookDoc*>(GetActiveDocument());
    return book && book->GetBookType() == ebcBibles;
}

template <class SettingGallery>
QMenu* add(MainWindow& window, RibbonGroup& group, const QString& title, const std::vector<GalleryItem>& items,
           QSize itemSize, int columns, QSize largerItemSize, bool (*isEnabled)())
{
    constexpr int arrowWidth = 24;
    auto* const gallery = new SettingGallery(items, itemSize, columns);
    auto* const larger = new SettingGallery(items, largerItemSize, 3);
    // The casts give both pointers one type, which the braced list needs to be looped over.
    for (CLMSettingGallery* const one :
         {static_cast<CLMSettingGallery*>(gallery), static_cast<CLMSettingGallery*>(larger)}) {
        one->setAccessibleDescription(title);
        QObject::connect(one, &CLMSettingGallery::previewed, one, RefreshActiveDocumentViews);
        // Qt calls slots in the order of their connection, so ShowNewStyles comes before the
        // refresh of all views.
        QObject::connect(one, &Gallery::chosen, one, &CLMHtmlView::ShowNewStyles);
        QObject::connect(one, &Gallery::chosen, one, RefreshAllDocumentViews);
        QObject::connect(&window.commands(), &Commands::updated, one, [one, isEnabled] {
            // Asked anew at each update, since another document may be active by then.
            one->setEnabled(isEnabled());
            one->refresh();
        });
    }
    // The ribbon shows one full row of cells and the arrow: for font sizes 3 * 40 + 24 = 144
    // pixels, for font faces 5 * 72 + 24 = 384.
    return group.addGallery(gallery, larger, columns * itemSize.width() + arrowWidth);
}

} // namespace

void addDisplayGallery(MainWindow& window, RibbonGroup& group, int gallery)
{
    // An id that is none of the three adds nothing to the group.
    switch (gallery) {
    case fontSizeGallery:
        add<CLMFontSizeGallery>(window, group, MainWindow::tr("Font Size"), fontSizes(), {40, 34}, 3, {80, 60},
                                hasBookText);
        break;
    case fontFaceGallery:
        add<CLMFontTypeGallery>(window, group, MainWindow::tr("Font Face"), fontFaces(), {72, 68}, 5, {96, 64},
                                hasBookText);
        break;
    case bibleViewGallery: {
        QMenu* const menu = add<CLMBibleViewStyleGallery>(window, group, MainWindow::tr("Bible View"), bibleViews(),
                                                          {100, 68}, 3, {120, 80}, isBible);
        // Only this gallery's menu goes on with commands, below the larger gallery that add has
        // put there.
        menu->addSeparator();
        menu->addAction(window.commands().action(strongsNumbersCommand));
        menu->addAction(window.commands().action(refreshBooksCommand));
        break;
    }
    }
}

} // namespace lm
