/*
 * Shows a clickable keyboard whose layouts and states come from an XML file, and sends letters to
 * a CLMKeyboardInput. Choosing a layout runs ShowStates(), which offers the states that have keys
 * and then runs ShowKeys() to relabel the same buttons. Clicked keys insert their letter directly;
 * text typed in the Latin field goes through Type(), which sends only the difference from what it
 * sent before. The layout that the reader picks is stored and chosen again next time.
 */
#include "searchui/KeyboardPanel.h"

#include "core/AppPaths.h"
#include "core/UserArchive.h"
#include "kit/ProblemLine.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "searchui/SearchForm.h"

#include <QComboBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>
#include <QToolButton>

using namespace lm;

namespace
{

constexpr int firstKey = 1068; // as the file of the keyboards numbers them
constexpr int keyCount = 52;
constexpr int keysInRow = 13;
constexpr QSize keySize{30, 34};

struct Named {
    const char* name; ///< in the file
    const char* caption;
};
/// In the order of lm::Script.
constexpr Named layouts[] = {{"Polytonic", QT_TRANSLATE_NOOP("CLMKeyboardDialog_", "Polytonic Greek")},
                             {"Hebrew", QT_TRANSLATE_NOOP("CLMKeyboardDialog_", "Hebrew Input")},
                             {"LatinEnglish", QT_TRANSLATE_NOOP("CLMKeyboardDialog_", "Latin (English)")}};
// The names are parts of the paths into the file, so "Standart" has to keep its spelling. The
// place in this array is what the items of m_state carry as data.
constexpr Named states[] = {{"Standart", QT_TRANSLATE_NOOP("CLMKeyboardDialog_", "Standard")},
                            {"Majuscule", QT_TRANSLATE_NOOP("CLMKeyboardDialog_", "Majuscule")},
                            {"Option", QT_TRANSLATE_NOOP("CLMKeyboardDialog_", "Option")},
                            {"OptionMajuscule", QT_TRANSLATE_NOOP("CLMKeyboardDialog_", "Option Majuscule")},
                            {"ControlDiagnostics", QT_TRANSLATE_NOOP("CLMKeyboardDialog_", "Control (Diacritics)")}};

/// What is chosen here stays chosen, in all forms.
std::string entryName()
{
    return MakeUserArchiveName(CLMAppPaths::GetSettingsFolder(), QStringLiteral("search.keyboard"));
}

// For the Hebrew layout in its first state this gives "/Keyboard/Hebrew/Standart".
QString pathOf(const Named& layout, const Named& state)
{
    return QStringLiteral("/Keyboard/%1/%2").arg(QLatin1String(layout.name), QLatin1String(state.name));
}

} // namespace

/// A letter, and in its corner the Latin one that stands for it.
class lm::KeyButton : public QToolButton
{
public:
    KeyButton()
    {
        setFocusPolicy(Qt::NoFocus);
        setFixedSize(keySize);
        setObjectName(QStringLiteral("key"));
        QFont letter = font();
        letter.setPointSizeF(letter.pointSizeF() * 1.25);
        setFont(letter);
    }

    // Takes the place of QWidget::show() for callers of this class. A null letter hides the
    // button, so a layout may leave places empty.
    void show(QChar letter, Script script)
    {
        const auto letters = GetTypedLetters(script);
        // Searches the table backwards, from the letter to the Latin key that types it. A letter
        // without such a key gets neither corner letter nor tooltip.
        const auto typed = std::ranges::find(letters, letter.unicode(), &TypedLetter::letter);
        m_letter = letter;
        m_latin = typed == letters.end() ? QChar() : QChar(QLatin1Char(typed->key));
        // A mark needs a letter to stand on.
        setText(letter.isMark() ? QStringLiteral("\u25CC") + letter : letter.isNull() ? QString() : QString(letter));
        setToolTip(typed == letters.end() ? QString() : QString::fromLatin1(typed->name));
        setVisible(!letter.isNull());
    }
    // The bare letter, without the dotted circle that the caption puts under a mark; this is what
    // a click inserts.
    QChar letter() const { return m_letter; }

protected:
    void paintEvent(QPaintEvent* event) override
    {
        // The button has to be painted first, or it would cover the Latin letter.
        QToolButton::paintEvent(event);
        if (m_latin.isNull())
            return;
        QPainter painter(this);
        painter.setFont(look::small());
        painter.setPen(colors().dim);
        painter.drawText(rect().adjusted(0, 0, -3, -1), Qt::AlignRight | Qt::AlignBottom, m_latin);
    }

private:
    QChar m_letter;
    QChar m_latin;
};

CLMKeyboardDialog_::CLMKeyboardDialog_(CLMKeyboardInput& input, QWidget* parent)
    : CLMDialogPanel(parent)
    , m_input(input)
    , m_layout(new QComboBox)
    , m_state(new QComboBox)
    , m_problem(new ProblemLine)
    , m_latin(new QLineEdit)
{
    // The items must stand in the order of lm::Script, because SetScript() and GetScript() convert
    // between index and script by a cast.
    for (const Named& layout : layouts)
        m_layout->addItem(tr(layout.caption));
    auto* const mode = new QHBoxLayout;
    mode->addWidget(makeLabel(tr("In&put Mode:"), m_layout));
    mode->addWidget(m_layout, 1);
    mode->addWidget(m_state, 1);
    form()->addRow(mode);
    form()->addRow(m_problem);
    form()->addRow(MakeKeys());
    form()->addRow(MakeBottomRow());
    form()->addRow(tr("T&ype Latin letters:"), m_latin);
    form()->setContentsMargins(look::gap, look::gap, look::gap, look::gap);

    // The stored text is the translated caption. If nothing is stored, or no item has that
    // caption, findText() gives -1 and the first layout is taken. This happens before the signals
    // are connected, so ShowStates() doesn't run until the file is loaded.
    m_layout->setCurrentIndex(std::max(
        m_layout->findText(QString::fromStdString(ReadUserArchiveText(entryName()).value_or(std::string()))), 0));
    connect(m_layout, &QComboBox::currentIndexChanged, this, &CLMKeyboardDialog_::ShowStates);
    // activated comes only from a choice by the reader, so a call of SetScript() doesn't overwrite
    // what is stored.
    connect(m_layout, &QComboBox::activated, this,
            [this] { WriteUserArchiveEntry(entryName(), m_layout->currentText().toStdString()); });
    connect(m_state, &QComboBox::currentIndexChanged, this, &CLMKeyboardDialog_::ShowKeys);
    m_latin->setObjectName(QStringLiteral("latin"));
    connect(m_latin, &QLineEdit::textEdited, this, &CLMKeyboardDialog_::Type);
    connect(m_latin, &QLineEdit::editingFinished, this, &CLMKeyboardDialog_::BeginWord);
    m_file.Load(CLMAppPaths().GetKeyboardFile());
    ShowStates();
}

void CLMKeyboardDialog_::SetScript(Script script)
{
    m_layout->setCurrentIndex(static_cast<int>(script));
}

Script CLMKeyboardDialog_::GetScript() const
{
    return static_cast<Script>(m_layout->currentIndex());
}

QWidget* CLMKeyboardDialog_::MakeKeys()
{
    auto* const board = new QWidget;
    auto* const grid = new QGridLayout(board);
    grid->setContentsMargins({});
    grid->setSpacing(2);
    for (int i = 0; i < keyCount; ++i) {
        auto* const key = new KeyButton;
        // The letter is read at the click, not now, so the connection stays right when ShowKeys()
        // gives the button another letter.
        connect(key, &QToolButton::clicked, this, [this, key] { m_input.InsertChar(key->letter()); });
        grid->addWidget(key, i / keysInRow, i % keysInRow);
        m_keys.push_back(key);
    }
    // An empty column behind the last one takes the spare width, so the keys stay close together.
    grid->setColumnStretch(keysInRow, 1);
    return board;
}

QWidget* CLMKeyboardDialog_::MakeBottomRow()
{
    auto* const row = new QWidget;
    auto* const layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    const auto add = [&](const QString& text, std::function<void()> press) {
        auto* const key = new QPushButton(text);
        // A click must not take the focus away from the field that gets the letters.
        key->setFocusPolicy(Qt::NoFocus);
        key->setAutoDefault(false);
        connect(key, &QPushButton::clicked, this, std::move(press));
        layout->addWidget(key);
    };
    add(tr("Space"), [this] { m_input.InsertChar(u' '); });
    add(tr("BkSp"), [this] { m_input.DeleteChar(); });
    layout->addStretch(1);
    return row;
}

/// Only those that the file has for the layout.
void CLMKeyboardDialog_::ShowStates()
{
    // Clearing and refilling the box changes its current index, and each change would run
    // ShowKeys() on a half-filled list. The call at the end does it once.
    const QSignalBlocker quiet(m_state);
    m_state->clear();
    for (const Named& state : states)
        if (SelectXmlNode(m_file.GetRoot(), pathOf(layouts[m_layout->currentIndex()], state) + "/*"))
            m_state->addItem(tr(state.caption), int(&state - states));
    m_state->setEnabled(m_state->count() > 1);
    // Who has a file of his own can mend or remove it.
    m_problem->tell(m_state->count() ? QString()
                                     : GetTaskDialogContent(QStringLiteral("KeyboardError")) + QStringLiteral(": ") +
                                           CLMAppPaths().GetKeyboardFile());
    m_latin->setEnabled(GetScript() != Script::latin);
    ShowKeys();
}

void CLMKeyboardDialog_::ShowKeys()
{
    // Places that the file doesn't mention stay null, and their buttons are hidden below.
    std::array<QChar, keyCount> letters{};
    if (m_state->count()) {
        const QString path = pathOf(layouts[m_layout->currentIndex()], states[m_state->currentData().toInt()]);
        for (const xmlNode* const key : CLMXMLNodeList(m_file.GetRoot(), path + QStringLiteral("/*"))) {
            // Id 1068 is place 0 and 1081 is place 13, the first key of the second row. A missing
            // Id counts as 0, gives a negative place and is dropped by the range check.
            const std::int32_t place = GetXmlAttributeInt(key, QStringLiteral("Id"), 0) - firstKey;
            if (const QString letter = GetXmlAttribute(key, QStringLiteral("lt"));
                place >= 0 && place < keyCount && !letter.isEmpty())
                letters[place] = letter[0];
        }
    }
    for (int i = 0; i < keyCount; ++i)
        m_keys[i]->show(letters[i], GetScript());
}

/// The field that is typed for goes through the same changes.
void CLMKeyboardDialog_::Type(const QString& text)
{
    // Both texts are transliterated whole, since a new Latin letter may change one that was
    // already sent. If "αβγ" turns into "αβδε", the first two letters are the same, so one is
    // deleted and δ and ε are inserted. This counts on the cursor of the input still standing
    // behind the last letter sent.
    const QString before = Transliterate(GetScript(), m_typed), after = Transliterate(GetScript(), text);
    const auto same = std::ranges::mismatch(before, after).in1 - before.cbegin();
    for (qsizetype i = same; i < before.size(); ++i)
        m_input.DeleteChar();
    for (const QChar letter : after.sliced(same))
        m_input.InsertChar(letter);
    m_typed = text;
}

void CLMKeyboardDialog_::BeginWord()
{
    // What was sent stays in the input; the next word is compared with nothing, so it deletes
    // nothing. clear() doesn't emit textEdited, so Type() isn't run by it.
    m_typed.clear();
    m_latin->clear();
}
