/*
 * Lets the reader choose what a link in his text leads to, and turns the choice into an address.
 * The dialog for links of any kind leaves all but web addresses to a dialog of their own and keeps
 * the address that comes back; what is typed for the web is checked only on OK. An accept that
 * isn't content returns without calling the base class, which leaves the dialog open. In the map
 * dialog the two number boxes hold the position: the map and the searches by name write to them,
 * and the map follows when the reader changes them.
 */
#include "views/LinkDialogs.h"

#include "base/ChosenFile.h"
#include "books/BookCache.h"
#include "books/DefaultBooks.h"
#include "books/maps/MapFile.h"
#include "core/GlobalObjects.h"
#include "core/Settings.h"
#include "kit/ScreenReader.h"
#include "kit/TaskDialog.h"
#include "kit/Theme.h"
#include "libraryui/contents/BCVFinder.h"
#include "libraryui/contents/SelectTopicDialog.h"
#include "locations/BookLocation.h"
#include "locations/BookLookup.h"
#include "locations/InternalUrl.h"
#include "locations/MediaLocation.h"
#include "locations/ReferenceFormatter.h"
#include "views/TypedReference.h"
#include "web/HtmlView.h"

#include <QComboBox>
#include <QDoubleSpinBox>
#include <QFileDialog>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>

using LM::services;

namespace
{

// Latitude and longitude at which the map dialog begins when the library's maps don't have the
// words for the link.
constexpr double jerusalem[] = {31.7767, 35.2345};

/// An edit field with a button behind it.
QWidget* makeRow(QLineEdit* edit, QPushButton* button)
{
    auto* const row = new QWidget;
    auto* const layout = new QHBoxLayout(row);
    layout->setContentsMargins({});
    layout->setSpacing(lm::look::gap);
    edit->setMinimumWidth(320);
    layout->addWidget(edit, 1);
    layout->addWidget(button);
    // The label's letter leads to the field.
    row->setFocusPolicy(edit->focusPolicy());
    row->setFocusProxy(edit);
    return row;
}

/// Who has chosen from its list goes on with what he has chosen.
class KindBox : public QComboBox
{
public:
    explicit KindBox(std::function<void()> goOn)
        : m_goOn(std::move(goOn))
    {
    }

    // The list also closes without a new choice, so the function has to ask which kind is current.
    // A call that is still queued when the box is destroyed is dropped.
    void hidePopup() override
    {
        QComboBox::hidePopup();
        QMetaObject::invokeMethod(this, m_goOn, Qt::QueuedConnection); // then it is known what he has chosen
    }

private:
    std::function<void()> m_goOn;
};

void refuse(QWidget* parent, const QString& reason, const QString& whatToDo)
{
    ShowMessageTaskDialog(parent, whatToDo, reason, OkButton, lm::TaskIcon::warning);
}

/// What the reader types without "https://" is meant to have it. Empty for what can't be one.
std::string toWebAddress(const QString& text)
{
    const QString typed = text.trimmed();
    const bool isMail = typed.contains(u'@') && !typed.contains(u'/') && !typed.contains(u':');
    const QUrl url = isMail ? QUrl("mailto:" + typed) : QUrl::fromUserInput(typed);
    const QString scheme = url.scheme();
    const bool isOutside = scheme == u"http" || scheme == u"https" || scheme == u"ftp";
    // fromUserInput makes an address even of a single word such as "hello", so a host must have a
    // dot. A mail address has no host to look at, and its scheme is enough. Other schemes, such as
    // file, end up empty.
    const bool isAddress = url.isValid() && ((isOutside && url.host().contains(u'.')) || scheme == u"mailto");
    return isAddress ? url.toString(QUrl::FullyEncoded).toStdString() : std::string();
}

} // namespace

// --- verses

std::string PickVerseLink(QWidget* parent, lm::BookId id, const BCV& place)
{
    const CLMBookPtr bible = services().m_bookCache->GetBook(id);
    if (!bible)
        return {};
    CLMBCVFinder finder(parent, *services().m_bookMap, bible->GetInformation()->GetAbbreviation(), place);
    finder.m_bNavigateOnFinish = false;
    if (finder.exec() != QDialog::Accepted)
        return {};
    // The address and its name are both made from a range, so the one chosen verse is its
    // beginning and its end.
    const BCVRange verse{finder.GetSelection(), finder.GetSelection()};
    return lm::makeLastingUrl(*services().m_bookMap, id, verse, FormatBCVRange(*services().m_bookMap, verse));
}

// --- links of any kind

CLMCreateLinkDialog::CLMCreateLinkDialog(CLMBookPtr book, QWidget* parent, const BCV& named, QString words)
    : CLMVistaDialog(parent)
    , m_book(book ? std::move(book) : services().m_bookCache->GetDefaultDictionary())
    , m_named(named)
    , m_words(std::move(words))
    , m_kind(new KindBox([this] {
        // m_target is made after this box, but exists by the time a list can close. Only the web
        // kind is typed, so only there does the cursor go on to the field.
        if (kind() == web)
            m_target->setFocus();
    }))
    , m_target(new QLineEdit)
    , m_choose(new QPushButton(tr("C&hoose...")))
{
    setWindowTitle(tr("Create Hyperlink"));
    SetMainInstruction(tr("What does the link lead to?"));
    SetMainIcon("link");
    // choose() uses the default Bible and m_book without asking whether there are any. Leaving out
    // the kinds that need them keeps it from getting there.
    if (services().m_bookCache->GetDefaultBible())
        addKind(verse, tr("A verse of the Bible"));
    if (m_book)
        addKind(topic, tr("A section of \"%1\"").arg(QString::fromStdString(m_book->GetInformation()->GetTitle())));
    addKind(web, tr("A page on the web, or a mail address"));
    addKind(media, tr("A picture, a sound or another file"));
    addKind(map, tr("A place on the map"));
    form()->addRow(tr("&Kind:"), m_kind);
    form()->addRow(tr("&Target:"), makeRow(m_target, m_choose));
    m_target->setAccessibleName(tr("Target"));
    m_target->setObjectName("chosen");
    addOkCancel();
    // Connected after the kinds are in, because adding the first one already changes the current
    // index. The call below then prepares the field for that first kind.
    connect(m_kind, &QComboBox::currentIndexChanged, this, &CLMCreateLinkDialog::showKind);
    connect(m_choose, &QPushButton::clicked, this, &CLMCreateLinkDialog::choose);
    showKind();
}

void CLMCreateLinkDialog::addKind(Kind kind, const QString& text)
{
    // The kind goes along as data because the index doesn't tell it: without a default Bible,
    // topic can stand at index 0 though its value is 2.
    m_kind->addItem(text, kind);
}

CLMCreateLinkDialog::Kind CLMCreateLinkDialog::kind() const
{
    return Kind(m_kind->currentData().toInt());
}

void CLMCreateLinkDialog::showKind()
{
    // An address belongs to the kind for which it was chosen. If it stayed, OK would accept a
    // verse although the box says picture.
    m_url.clear();
    m_target->clear();
    // All others are chosen, and Tab leads to the button for it.
    m_target->setReadOnly(kind() != web);
    m_target->setFocusPolicy(kind() == web ? Qt::StrongFocus : Qt::ClickFocus);
    m_target->setPlaceholderText(kind() == web ? "www.example.org" : tr("Not chosen yet"));
    m_choose->setVisible(kind() != web);
}

void CLMCreateLinkDialog::choose()
{
    const auto take = [this](const std::string& url, const QString& name) {
        // Nothing was chosen this time, and an earlier choice of the same kind stays.
        if (url.empty())
            return;
        m_url = url;
        m_target->setText(name);
        m_target->setFocus(); // with the button, Return would choose once more
        lm::say(name);
    };
    if (kind() == verse) {
        const CLMBookPtr bible = services().m_bookCache->GetDefaultBible();
        const std::string url = PickVerseLink(this, bible->GetInformation()->GetBookId(), m_named);
        // The finder's answer is only an address, so the name for the field is read back from it.
        // One that leads to no place in a book isn't taken.
        const CLMLocationPtr location = url.empty() ? nullptr : CreateLocationFromUrl(url);
        if (const auto* place = dynamic_cast<const CLMBookLocation*>(location.get()))
            take(url, QString::fromStdString(FormatBCVRange(*services().m_bookMap, place->GetReference()->GetRange())));
    } else if (kind() == topic) {
        if (CLMSelectTopicDialog dialog(*m_book, this); dialog.exec() == Accepted)
            take(dialog.GetSelectedTopic(), dialog.GetTitle());
    } else if (kind() == media) {
        if (CLMMediaLinkDialog dialog(this); dialog.exec() == Accepted)
            take(dialog.GetLinkUrl(), dialog.GetFileName());
    } else if (kind() == map) {
        if (CLMMapLinkDialog dialog(this, m_words); dialog.exec() == Accepted)
            take(dialog.GetMapUrl(), dialog.GetPlace());
    }
}

void CLMCreateLinkDialog::accept()
{
    if (kind() == web) {
        m_url = toWebAddress(m_target->text());
        if (m_url.empty())
            return refuse(this, tr("This is no address"), tr("Type one such as www.example.org or name@example.org."));
    }
    // OK without a choice opens the choice first. If the reader cancels that, m_url is still empty
    // and this dialog stays open.
    if (m_url.empty())
        choose();
    if (!m_url.empty())
        CLMVistaDialog::accept();
}

// --- pictures, sounds and other files

CLMMediaLinkDialog::CLMMediaLinkDialog(QWidget* parent)
    : CLMVistaDialog(parent)
    , m_file(new QLineEdit)
{
    setWindowTitle(tr("Edit link to media"));
    SetMainInstruction(tr("Choose a picture, a sound or another file"));
    SetMainIcon("link-media");
    auto* const button = new QPushButton(tr("&Browse..."));
    connect(button, &QPushButton::clicked, this, &CLMMediaLinkDialog::browse);
    form()->addRow(tr("&File:"), makeRow(m_file, button));
    addOkCancel();
}

void CLMMediaLinkDialog::browse()
{
    const QString filters = tr("Pictures (*.png *.jpg *.jpeg *.gif *.bmp *.tif *.tiff);;Sounds (*.wav *.mp3 *.wma "
                               "*.snd);;Videos (*.mpg *.avi *.mov);;All files (*)");
    // Begins at what the field holds. Cancelling returns an empty string, which mustn't wipe that
    // out.
    const QString file = QFileDialog::getOpenFileName(this, windowTitle(), lm::typedPath(m_file->text()), filters);
    if (!file.isEmpty())
        m_file->setText(file);
}

QString CLMMediaLinkDialog::GetFileName() const
{
    return QFileInfo(m_file->text()).fileName();
}

void CLMMediaLinkDialog::accept()
{
    const QFileInfo file(lm::typedPath(m_file->text()));
    if (!file.isFile())
        return refuse(this, tr("There is no such file"), tr("Choose another one with \"Browse...\"."));
    const std::string path = file.absoluteFilePath().toStdString();
    // This location is made only to be asked for its type. A file that is no known medium gets a
    // plain file address, which carries no separate name.
    const bool isMedium = CLMMediaLocation({}, path, {}).GetMediaType() != emtOther;
    m_url = isMedium ? MakeMediaUrl({}, path, GetFileName().toStdString(), {}) : MakeFileUrl(path);
    CLMVistaDialog::accept();
}

// --- places of the world

namespace
{

/// Maps on the web write "31.7767" in all countries.
class DegreeBox : public QDoubleSpinBox
{
    QValidator::State validate(QString& text, int& position) const override
    {
        // Both signs become the one of the reader's locale before the base class judges the text:
        // where that is a comma, "31.7767" is read as "31,7767", and the other way round. Neither
        // can therefore separate thousands, which degrees don't need.
        text.replace(u'.', locale().decimalPoint()).replace(u',', locale().decimalPoint());
        return QDoubleSpinBox::validate(text, position);
    }
};

} // namespace

CLMMapLinkDialog::CLMMapLinkDialog(QWidget* parent, const QString& words)
    : CLMVistaDialog(parent)
    , m_map(new CLMHtmlView)
    , m_place(new QLineEdit(words.trimmed()))
    , m_latitude(new DegreeBox)
    , m_longitude(new DegreeBox)
{
    setWindowTitle(tr("Link to a place on the map"));
    SetMainInstruction(tr("Move the map to the place, or type where it lies"));
    SetMainIcon("link-map");
    auto* const find = new QPushButton(tr("&Find"));
    connect(find, &QPushButton::clicked, this, &CLMMapLinkDialog::findPlace);
    form()->addRow(tr("&Place:"), makeRow(m_place, find));
    for (const auto& [box, limit, value, label] :
         {std::tuple(m_latitude, 90, jerusalem[0], tr("&North (south below 0):")),
          std::tuple(m_longitude, 180, jerusalem[1], tr("&East (west below 0):"))}) {
        box->setRange(-limit, limit);
        // One step of the last decimal is about 11 metres from north to south.
        box->setDecimals(4);
        box->setSuffix("°");
        // Set before the signal is connected, or moveMap would run before the map has a page.
        box->setValue(value);
        connect(box, &QDoubleSpinBox::valueChanged, this, &CLMMapLinkDialog::moveMap);
        form()->addRow(label, box);
    }
    body()->addWidget(m_map, 1);
    addOkCancel();
    resize(640, 640);

    // Left in the field, words that the maps don't have would be taken by GetPlace as the name of
    // the place.
    if (!findOnMaps())
        m_place->clear();
    // Needed also when nothing was found: accept compares with it to see whether the position has
    // changed since.
    m_foundAt = position();
    m_map->m_mapListener = this;
    m_map->Navigate(MakeMapUrl(m_latitude->value(), m_longitude->value(), m_zoom, true, {}));
    m_place->setFocus();
    m_place->selectAll();
}

/// Whoever types a name and nothing else means the place of that name, not the one where the map stands. A place that
/// was found may be called otherwise, or he has thought of another.
void CLMMapLinkDialog::accept()
{
    const QString name = m_place->text().trimmed();
    // After "Bethlehem" was found, typing "Hebron" and pressing OK at once gives a name that
    // doesn't fit the position. If the numbers have changed too, the reader has chosen the place
    // himself, and the name is simply what he calls it.
    const bool isNameOnly = !name.isEmpty() && name != m_found && position() == m_foundAt;
    if (isNameOnly && !findOnMaps()) {
        // No search has succeeded yet, so there is no place to offer under the new name. The
        // search goes on as with the button, and the dialog stays open for its result.
        if (m_found.isEmpty())
            return findPlace();
        const int answer = ShowMessageTaskDialog(
            this, tr("Do you want a link called \"%1\" that leads to \"%2\"?").arg(name, m_found),
            tr("The maps of your library don't have \"%1\"").arg(name), YesButton | NoButton, lm::TaskIcon::warning);
        if (answer != lm::idYes)
            return;
    }
    CLMVistaDialog::accept();
}

bool CLMMapLinkDialog::findOnMaps()
{
    const QString name = m_place->text().trimmed();
    const LMLibrary::BookPtr maps = FindMapBook(*services().m_library);
    const QString folder = maps ? lm::BookLookup::current().folder(maps->BOOKID) : QString();
    const auto place = folder.isEmpty() ? std::nullopt : FindPlaceOnMaps(folder, name);
    // A failed search changes neither the boxes nor m_found, so accept can still ask about the
    // place that was found before.
    if (!place)
        return false;
    OnMoveEnd(place->latitude, place->longitude);
    m_found = name;
    // Read back from the boxes, which round to four decimals: 31.77668 is held as 31.7767. With
    // the unrounded numbers, the exact comparison in accept would see a move where there was none.
    m_foundAt = position();
    return true;
}

/// On the maps of the library, else by the service on the web.
void CLMMapLinkDialog::findPlace()
{
    const QString name = m_place->text().trimmed();
    if (findOnMaps())
        return moveMap();
    if (!CLMSettings::Instance()->m_mapsearch.m_value.empty()) {
        // A result comes in through OnGeoLookup, which sets the boxes but not m_found or
        // m_foundAt. To accept it is then a position that has changed, and the typed name is taken
        // without a question.
        m_map->CallPageScript("geoLookup", {name});
    } else {
        refuse(this, tr("The maps of your library don't have \"%1\"").arg(name),
               tr("Type where it lies, or choose a service for maps in the preferences."));
    }
}

std::pair<double, double> CLMMapLinkDialog::position() const
{
    return {m_latitude->value(), m_longitude->value()};
}

void CLMMapLinkDialog::moveMap()
{
    if (CLMSettings::Instance()->m_mapservice.m_value.empty()) // the page says so, and where the place lies
        return m_map->Navigate(MakeMapUrl(m_latitude->value(), m_longitude->value(), m_zoom, true, {}));
    m_map->CallPageScript("positionMap", {m_latitude->value(), m_longitude->value(), m_zoom});
}

void CLMMapLinkDialog::OnMoveEnd(double latitude, double longitude)
{
    // Without the blockers each box would call moveMap, sending the map back while it reports its
    // own move, and the first call would pair the new latitude with the old longitude.
    const QSignalBlocker north(m_latitude), east(m_longitude);
    m_latitude->setValue(latitude);
    m_longitude->setValue(longitude);
}

QString CLMMapLinkDialog::GetPlace() const
{
    const QString name = m_place->text().trimmed();
    // Without a name the link is called by its numbers, such as "31.7767°, 35.2345°", with a point
    // in every locale.
    return name.isEmpty() ? QString("%1°, %2°").arg(m_latitude->value()).arg(m_longitude->value()) : name;
}

std::string CLMMapLinkDialog::GetMapUrl() const
{
    // Unlike the addresses that moveMap loads, this one carries a name, and GetPlace sees to it
    // that the name isn't empty.
    return MakeMapUrl(m_latitude->value(), m_longitude->value(), m_zoom, false, GetPlace().toStdString());
}
