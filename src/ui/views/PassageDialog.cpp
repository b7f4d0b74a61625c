/*
 * Asks which passages to take, from which Bibles and what to do with them, and closes with OK only
 * when the answers can be used. The constructor fills the fields, and accept() has
 * readReferences() turn the typed text into m_passages, which the caller fetches after exec()
 * along with the action and the source. The ticked Bibles come from the settings and go back there
 * on OK. Both combo boxes are read by index, so the order of their entries is part of the logic.
 */
#include "views/PassageDialog.h"

#include "books/BookSelection.h"
#include "core/GlobalObjects.h"
#include "kit/ProblemLine.h"
#include "libraryui/BookNames.h"
#include "locations/ReferenceFormatter.h"
#include "locations/ReferenceGrammar.h"
#include "locations/Versification.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QListWidget>
#include <QRegularExpression>

namespace lm
{

namespace
{

// A reference to the settings themselves: accept() changes them by assigning to it. Each entry
// pairs a book's id with a flag.
LMBookSelect::BookList& chosenBibles()
{
    return CLMSettings::Instance()->m_booksettings.m_passagebibles;
}

} // namespace

PassageDialog::PassageDialog(QWidget* parent, Purpose purpose, const CLMBookMap& map, std::string translation,
                             const QString& references)
    : CLMVistaDialog(parent)
    , m_map(map)
    , m_translation(std::move(translation))
    , m_references(new QLineEdit(references))
    , m_referenceProblem(new ProblemLine)
    , m_source(new QComboBox)
    , m_bibles(new QListWidget)
    , m_bibleProblem(new ProblemLine)
    , m_action(new QComboBox)
{
    const bool isSent = purpose == Purpose::send;
    setWindowTitle(isSent ? tr("Send Passage") : purpose == Purpose::paste ? tr("Paste Passage") : tr("Copy Passage"));
    SetMainInstruction(windowTitle());
    SetMainIcon(isSent ? "mail" : "copy-passage");
    // In the order of PassageSource and of CLMPassagePages::Action.
    const LMLibrary::BookPtr book = findPassageBook();
    m_source->addItems({book ? tr("Current Book (%1)").arg(book->TITLE) : tr("Current Book"), tr("All Bibles"),
                        tr("All Open Bibles"), tr("Bible List")});
    if (isSent)
        m_action->addItems({tr("Standard Send"), tr("Enhanced Send")});
    else
        m_action->addItems({tr("Standard Copy"), tr("Enhanced Copy")});
    // Added last, so that it has index 2 and the two entries before it keep 0 and 1 for every
    // purpose.
    if (purpose == Purpose::copy)
        m_action->addItem(tr("Print"));
    listBibles();

    m_references->setMinimumWidth(320);
    form()->addRow(tr("&References:"), m_references);
    form()->addRow(QString(), m_referenceProblem);
    form()->addRow(tr("&From:"), m_source);
    form()->addRow(QString(), m_bibles);
    form()->addRow(QString(), m_bibleProblem);
    form()->addRow(tr("&Type:"), m_action);
    addOkCancel();
    m_references->selectAll();
    m_references->setFocus();

    // textEdited comes only from the reader's own typing. The complaint goes as soon as he starts
    // to mend the text.
    connect(m_references, &QLineEdit::textEdited, m_referenceProblem, [this] { m_referenceProblem->tell({}); });
    // The source starts at its first entry, which isn't the Bible list, and the handler below runs
    // only on a later change.
    m_bibles->hide();
    connect(m_source, &QComboBox::currentIndexChanged, this, [this] {
        m_bibles->setVisible(source() == PassageSource::bibleList);
        m_bibleProblem->tell({});
        partsChanged();
    });
}

CLMPassagePages::Action PassageDialog::action() const
{
    return static_cast<CLMPassagePages::Action>(m_action->currentIndex());
}

PassageSource PassageDialog::source() const
{
    return static_cast<PassageSource>(m_source->currentIndex());
}

void PassageDialog::listBibles()
{
    LMLibrary::CLibrary& library = *LM::services().m_library;
    // With nothing chosen yet, a first selection is made before the loop reads it, so that the
    // list can open with ticks.
    if (chosenBibles().empty())
        LMBookSelect::InitSecondBibleSelection(CLMSettings::Instance()->m_booksettings, library);
    for (const lm::NamedBook& bible : lm::listByName(library.FindBooksByCategory(ebcBibles))) {
        auto* const item = new QListWidgetItem(bible.name, m_bibles);
        item->setData(Qt::UserRole, int(bible.id));
        const auto& chosen = chosenBibles();
        // Only an id stored with true counts. A Bible stored with false is listed without a tick.
        const bool isChosen =
            std::find(chosen.begin(), chosen.end(), std::pair(std::int32_t(bible.id), true)) != chosen.end();
        item->setCheckState(isChosen ? Qt::Checked : Qt::Unchecked);
    }
    // Eight lines high, however many Bibles there are; the rest is scrolled to.
    m_bibles->setFixedHeight(m_bibles->fontMetrics().lineSpacing() * 8);
}

LMBookSelect::BookList PassageDialog::tickedBibles() const
{
    LMBookSelect::BookList ticked;
    // true goes with each id because listBibles() looks for just that pair when the dialog opens
    // again.
    for (int row = 0; row < m_bibles->count(); ++row)
        if (const QListWidgetItem* const item = m_bibles->item(row); item->checkState() == Qt::Checked)
            ticked.emplace_back(item->data(Qt::UserRole).toInt(), true);
    return ticked;
}

/// A list that was pasted may have one in each line.
QString PassageDialog::references() const
{
    // Trimmed first, so that a line break at the end doesn't become a separator. "John 3:16", a
    // line break and "Romans 8" give "John 3:16; Romans 8".
    return m_references->text().trimmed().replace(u'\n', "; ");
}

/// The first one, as it may stand in a long list. It goes on from what stands before it.
QString PassageDialog::findUnreadable() const
{
    static const QRegularExpression next(";(?!\\d)"); // "John 3;16" is one
    const QString text = references();
    std::vector<qsizetype> ends;
    for (const QRegularExpressionMatch& end : next.globalMatch(text))
        ends.push_back(end.capturedStart());
    // The end of the text closes the last reference, so there is at least one end even when the
    // field is empty.
    ends.push_back(text.size());
    // Reading each beginning of a long list would take minutes.
    const auto isReadable = [&](qsizetype end) { return readTypedReferences(text.first(end), m_map, m_translation); };
    // A binary search, which relies on every beginning being unreadable once it includes the bad
    // reference. A thousand references take about ten readings. The whole text isn't tried: it is
    // what remains when all shorter beginnings can be read.
    const auto end = std::partition_point(ends.begin(), std::prev(ends.end()), isReadable);
    // If "Foo 9" can't be read, "John 3:16; Foo 9; Romans 8" has its ends at 9, 16 and 26. The
    // search stops at 16, start is 9 + 1 = 10, and the slice of 6 characters is trimmed to "Foo
    // 9".
    const qsizetype start = end == ends.begin() ? 0 : *std::prev(end) + 1;
    return text.sliced(start, *end - start).trimmed();
}

/// Of a range that ends beyond the last verse, what is there.
bool PassageDialog::readReferences()
{
    QStringList missing;
    m_passages.clear();
    const auto passages = readTypedReferences(references(), m_map, m_translation);
    for (const BCVRange& passage : passages.value_or(std::vector<BCVRange>())) {
        // A passage that clips to nothing is kept as well. So m_passages is empty only when no
        // reference could be read, and `missing` names those that were read but aren't there.
        m_passages.push_back(m_map.ClipRange(passage.start.translation, passage));
        if (m_passages.back().IsEmpty())
            missing += QString::fromStdString(FormatBCVRange(m_map, passage));
    }
    // One missing passage is enough to refuse the whole list.
    if (!m_passages.empty() && missing.empty())
        return true;
    QString problem = tr("There is no %1.").arg(missing.join("; "));
    if (m_passages.empty()) {
        problem = tr("Write references like this: John 3:16-18; Romans 8");
        // With an empty field there is nothing to quote, and only the advice is shown.
        if (const QString unreadable = findUnreadable(); !unreadable.isEmpty())
            problem.prepend(tr("\"%1\" can't be read.").arg(unreadable) + u' ');
    }
    m_referenceProblem->tell(problem);
    m_references->setFocus();
    return false;
}

void PassageDialog::accept()
{
    const bool isFromList = source() == PassageSource::bibleList;
    // The references are checked before the ticks, so that one problem is told at a time and the
    // focus goes to its field.
    if (!readReferences())
        return;
    if (isFromList && tickedBibles().empty()) {
        m_bibleProblem->tell(tr("Tick the Bibles to take the passages from."));
        m_bibles->setFocus();
        return;
    }
    // Saved only after both checks and only for this source, so Cancel or another source leaves
    // the earlier choice as it was.
    if (isFromList)
        chosenBibles() = tickedBibles();
    CLMVistaDialog::accept();
}

} // namespace lm
