/*
 * Shows one picture with a caption: the illustration of the verse being read, or the picture that
 * a link names. OnSync takes links to images and maps itself and leaves other places to the base
 * class, which calls showPassage for a new verse. Both ways end in ShowPicture, or in ShowProblem
 * when there is nothing to draw. m_shown tells which picture is in the view, so that the same one
 * isn't loaded twice in a row.
 */
#include "views/panes/ImagePane.h"

#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "books/ImageLoader.h"
#include "core/GlobalObjects.h"
#include "kit/Icons.h"
#include "locations/BookLocation.h"
#include "locations/ReferenceFormatter.h"
#include "pages/PictureExtractor.h"
#include "shell/CommandIds.h"
#include "shell/MainWindow.h"
#include "views/panes/ImageViewCtrl.h"

#include <QFileInfo>
#include <QVBoxLayout>

using LM::services;

CLMImagePane::CLMImagePane()
    : m_view(new CLMImageViewCtrl)
{
    auto* const layout = new QVBoxLayout(this);
    layout->setContentsMargins({});
    layout->addWidget(m_view);
}

void CLMImagePane::OnSync(const CLMLocationPtr& location, bool force)
{
    const auto* const media = dynamic_cast<const CLMMediaLocation*>(location.get());
    if (!media)
        return PassagePane::OnSync(location, force);
    // A link to another kind of medium changes nothing here.
    if (media->GetMediaType() != emtImage && media->GetMediaType() != emtMap)
        return;
    // Otherwise the base class would still hold its verse for shown, and a return to it would
    // leave the linked picture standing. It also drops a verse that waits for the pane to be seen,
    // which would replace this picture.
    forgetPassage();
    ShowPicture(*media, QString::fromStdString(media->GetCaption()));
}

void CLMImagePane::showPassage(const std::shared_ptr<CLMBookLocation>& passage)
{
    const LMLibrary::BookPtr record = FindIllustrationBook(*services().m_library);
    if (!record)
        return ShowProblem(tr("Not Available"), tr("There is no book of illustrations in the library."));
    const BCV& verse = passage->GetReference()->GetRange().start;
    const auto picture = FindPictureOfVerse(*services().m_bookCache, record->BOOKID, verse);
    if (!picture)
        return ShowProblem(tr("Not Available"), tr("There is no illustration of this passage."));
    ShowPicture(*picture, tr("%1 - %2").arg(QString::fromStdString(FormatBCV(*services().m_bookMap, verse)),
                                            QString::fromStdString(picture->GetCaption())));
}

void CLMImagePane::ShowProblem(const QString& description, const QString& problem)
{
    // The next ShowPicture then loads its picture, even the one that was there before the problem,
    // and a failed one is tried again.
    m_shown = {};
    m_view->SetProblem(description, problem);
}

void CLMImagePane::ShowPicture(const CLMMediaLocation& picture, const QString& description)
{
    const QString file = picture.FindFile(); // maps stand beside all kinds of books
    // From verse to verse it stays as the reader has zoomed it, until its file is changed.
    if (auto shown = std::pair(picture.GetURL(), QFileInfo(file).lastModified());
        std::exchange(m_shown, shown) == shown)
        return m_view->SetDescription(description);
    const CLMBookPtr book = services().m_bookCache->GetBook(picture.GetBookId());
    // The book's own loader comes first; the file is read only if that gives no image.
    const auto loader = book ? book->GetImageLoader() : nullptr;
    QImage image = loader ? loader->GetBitmap(picture) : QImage();
    if (QFile stored(file); image.isNull() && stored.open(QIODevice::ReadOnly))
        image = lm::readPicture(stored.readAll());
    const QString name = QString::fromStdString(picture.GetPath());
    // With neither a file nor data from the loader the picture is missing; with either, it is
    // there but couldn't be decoded.
    if (!image.isNull())
        m_view->SetPicture(std::move(image), description);
    else if (file.isEmpty() && (!loader || loader->GetImageData(picture).bytes().isEmpty()))
        ShowProblem(description, tr("The book lacks its picture “%1”.").arg(name));
    else
        ShowProblem(description, tr("The picture “%1” is damaged, or of a kind that can't be drawn.").arg(name));
}

void lm::addPicturePane(MainWindow& window)
{
    window.addPane({.id = picturePane,
                    .title = QObject::tr("Image View"),
                    .icon = icon("illustration"),
                    .create = [] { return new CLMImagePane; },
                    .commands = {picturesCommand, picturesBox},
                    .area = Qt::RightDockWidgetArea});
}
