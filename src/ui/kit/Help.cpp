/*
 * Shows help pages, HTML files of the resources, in one window that is reused while it is open.
 * The three public functions choose a page name and pass it to show(), which makes or reparents
 * the window and opens the page. HelpPages gets the text from loadResource(): a file through
 * readPage(), or the list of headings that makeIndex() builds for the name "index". Links, clicked
 * or followed with Enter, reach doSetSource(), which hands addresses with a scheme to ShellOpen().
 */
#include "kit/Help.h"

#include "base/Resources.h"
#include "base/Version.h"
#include "kit/Icons.h"
#include "kit/PartNames.h"
#include "kit/ShellOpen.h"
#include "kit/Theme.h"
#include "kit/WindowPos.h"

#include <QAccessible>
#include <QAction>
#include <QApplication>
#include <QCloseEvent>
#include <QDir>
#include <QFile>
#include <QPointer>
#include <QRegularExpression>
#include <QScreen>
#include <QShortcut>
#include <QTextBlock>
#include <QTextBrowser>
#include <QToolBar>
#include <QToolButton>
#include <QVBoxLayout>
#include <QWindow>

#include <map>

using namespace lm;

namespace
{

const QString contentsPage = QStringLiteral("contents.html");
const QString indexPage = QStringLiteral("index");

QString readPage(const QString& name)
{
    QFile file(GetResourceFile(QStringLiteral("help/") + name));
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

/// All headings of all pages by the alphabet.
QString makeIndex()
{
    // The id may be absent. The dot stops at line ends, so a heading that runs over two lines is
    // not found.
    static const QRegularExpression heading(QStringLiteral("<h[12](?: id=\"(.*?)\")?>(.*?)</h[12]>"));
    std::map<QString, QString> links;
    for (const QString& page : QDir(GetResourceFile(QStringLiteral("help"))).entryList({QStringLiteral("*.html")})) {
        if (page == contentsPage)
            continue;
        // The map sorts by title, and a title that occurs twice keeps the link read last. "Search"
        // with the id "find" in a.html becomes a.html#find; without an id nothing follows the #.
        for (const QRegularExpressionMatch& match : heading.globalMatch(readPage(page)))
            links[match.captured(2)] = page + u'#' + match.captured(1);
    }
    QString html = QStringLiteral("<h1>Index</h1>");
    for (const auto& [title, link] : links)
        html += QStringLiteral("<p><a href=\"%1\">%2</a></p>").arg(link, title);
    return html;
}

class HelpPages : public QTextBrowser
{
public:
    using QTextBrowser::QTextBrowser;

    void open(const QString& page) { setSource(QUrl(page)); }

protected:
    /// The keys of the main window's commands count in each window. These belong to the page that is read.
    bool event(QEvent* event) override
    {
        // An accepted override makes Qt deliver the key to keyPressEvent() instead of firing a
        // shortcut, so what is accepted here must be handled there. A zoom step of 0 counts too.
        if (event->type() == QEvent::ShortcutOverride) {
            const auto& key = static_cast<QKeyEvent&>(*event);
            event->setAccepted(key.matches(QKeySequence::Back) || key.matches(QKeySequence::SelectAll) ||
                               key.matches(QKeySequence::Copy) || findZoom(key));
            if (event->isAccepted())
                return true;
        }
        return QTextBrowser::event(event);
    }

    void keyPressEvent(QKeyEvent* event) override
    {
        const bool isReturn = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        if (event->matches(QKeySequence::Back))
            return backward();
        if (event->matches(QKeySequence::SelectAll))
            return selectAll();
        if (const std::optional<int> step = findZoom(*event))
            return zoomIn(*step);
        // With a selection, or without a link, Enter goes on to QTextBrowser. resolved() makes a
        // bare "#part" a place on the current page.
        if (const QString link = linkInLine(); isReturn && !textCursor().hasSelection() && !link.isEmpty())
            return setSource(source().resolved(QUrl(link)));
        QTextBrowser::keyPressEvent(event);
    }

    /// By how many points the letters grow, with the same keys as those of books.
    std::optional<int> findZoom(const QKeyEvent& key) const
    {
        if ((key.modifiers() & ~(Qt::ShiftModifier | Qt::KeypadModifier)) != Qt::ControlModifier)
            return {};
        if (key.key() == Qt::Key_Plus || key.key() == Qt::Key_Equal)
            return 1;
        if (key.key() == Qt::Key_Minus)
            return -1;
        // Ctrl+0 leads back to the parent's size: with 9 points there and 11 here the step is -2,
        // which zoomIn() adds.
        return key.key() == Qt::Key_0 ? std::optional(qRound(parentWidget()->font().pointSizeF() - font().pointSizeF()))
                                      : std::nullopt;
    }

    /// Whoever listens goes from line to line with a caret; others scroll.
    void focusInEvent(QFocusEvent* event) override
    {
        // Asked whenever the focus comes, so a screen reader that starts while the window is open
        // still gets its caret.
        setTextInteractionFlags(Qt::TextBrowserInteraction |
                                (QAccessible::isActive() ? Qt::TextSelectableByKeyboard : Qt::NoTextInteraction));
        QTextBrowser::focusInEvent(event);
    }

    // The first link of the caret's paragraph, which may span several lines on the screen. Anchors
    // without an address are passed over.
    QString linkInLine() const
    {
        const QTextBlock line = textCursor().block();
        for (auto part = line.begin(); part != line.end(); ++part)
            if (part.fragment().charFormat().isAnchor() && !part.fragment().charFormat().anchorHref().isEmpty())
                return part.fragment().charFormat().anchorHref();
        return {};
    }

    QVariant loadResource(int type, const QUrl& url) override
    {
        // path() leaves out what follows the #. Requests for anything but HTML, such as images,
        // get an empty answer.
        const QString name = url.path();
        return type != QTextDocument::HtmlResource ? QVariant() : name == indexPage ? makeIndex() : readPage(name);
    }

    void doSetSource(const QUrl& url, QTextDocument::ResourceType type) override
    {
        if (url.scheme().isEmpty())
            QTextBrowser::doSetSource(url, type);
        else
            ShellOpen(url.toString());
    }
};

class HelpWindow : public QWidget
{
public:
    HelpWindow()
        : m_pages(new HelpPages(this))
    {
        setWindowTitle(tr("%1 Help").arg(CLMVersion::GetProductName()));
        setWindowIcon(icon(QStringLiteral("help")));
        setAttribute(Qt::WA_DeleteOnClose);
        resize(640, std::min(720, screen()->availableGeometry().height() * 9 / 10));

        auto* const tools = new QToolBar(this);
        const auto add = [&](const char* name, const QString& text, auto act) {
            QAction* const action = tools->addAction(icon(QString::fromLatin1(name)), text);
            connect(action, &QAction::triggered, m_pages, act);
            return action;
        };
        tools->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        QAction* const back = add("back", tr("Back"), &QTextBrowser::backward);
        back->setShortcut(QKeySequence::Back);
        back->setEnabled(false);
        connect(m_pages, &QTextBrowser::backwardAvailable, back, &QAction::setEnabled);
        add("toc", tr("Contents"), [this] { open(contentsPage); });
        add("index", tr("Index"), [this] { open(indexPage); });
        for (QToolButton* const button : tools->findChildren<QToolButton*>())
            button->setFocusPolicy(Qt::TabFocus); // pages without links lead nowhere else
        new QShortcut(Qt::Key_Escape, this, [this] { close(); });

        m_pages->setFrameShape(QFrame::NoFrame);
        m_pages->document()->setDocumentMargin(look::margin);
        // Must come before the first page, since a document applies this style sheet to HTML that
        // is set afterwards.
        m_pages->document()->setDefaultStyleSheet(
            QStringLiteral(
                "h1 { color: %1; font-weight: normal; } h2 { font-size: medium; } p, li { line-height: 140%; }"
                "li { margin-bottom: 4px; } a { color: %1; text-decoration: none; }")
                .arg(colors().accent.name()));

        auto* const layout = new QVBoxLayout(this);
        layout->setContentsMargins(0, 0, 0, 0);
        layout->setSpacing(0);
        layout->addWidget(tools);
        layout->addWidget(m_pages);
        nameParts(*this);
    }

    void open(const QString& page) { m_pages->open(page); }

private:
    HelpPages* const m_pages;
};

QString pageOf(int topic)
{
    // A line "#12 = notes.html" gives notes.html for topic 12. The blank behind the number keeps
    // 12 from matching #120. Without a match the result is empty.
    const QRegularExpression line(QStringLiteral("^#%1 = (\\S+)").arg(topic), QRegularExpression::MultilineOption);
    return line.match(readPage(QStringLiteral("topics.map"))).captured(1);
}

void show(QWidget* owner, const QString& page)
{
    // Closing deletes the window, and so does the end of a dialog that is its parent. QPointer is
    // null after either, and the next call makes a new window.
    static QPointer<HelpWindow> window;
    const bool isNew = !window;
    if (isNew)
        window = new HelpWindow;
    // A modal dialog takes the input from all windows but those above it.
    QWidget* const dialog = owner && owner->window()->isModal() ? owner->window() : nullptr;
    if (window->parentWidget() != dialog) // it would lose the keys for a moment
        window->setParent(dialog, Qt::Window);
    window->open(page);
    if (isNew && owner)
        centerOn(*window, *owner);
    // Needed even if the window was visible before, since setParent() hides it.
    window->show();
    window->raise();
    window->activateWindow();
}

} // namespace

void ShowHelpContents(QWidget* owner)
{
    show(owner, contentsPage);
}

void ShowHelpIndex(QWidget* owner)
{
    show(owner, indexPage);
}

void ShowHelpTopic(QWidget* owner, int topic)
{
    const QString page = pageOf(topic);
    // If topics.map cannot be read, pageOf() finds nothing and the index opens too.
    show(owner, page.isEmpty() ? indexPage : page);
}
