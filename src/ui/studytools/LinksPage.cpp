#include "studytools/LinksPage.h"

namespace
{

CLMSettings& settings()
{
    return *CLMSettings::Instance();
}

/// As the settings keep it.
enum Target { ownWindow, thisWindow, openWindows };

Target targetOf(const CLMLinkPolicy& policy)
{
    return policy.m_bSyncCurrentBook ? thisWindow : policy.m_bOpenDefaultBook ? ownWindow : openWindows;
}

} // namespace

CLMSettingsDialogLinks::CLMSettingsDialogLinks()
    : SettingsPage(tr("Links"), "link")
{
    addGroup(tr("Pointing"), tr("What a link leads to shows beside the pointer when that rests on it."));
    addNumber(tr("&After"), tr(" milliseconds"), 0, 5000, settings().m_quickinfodelay.m_value,
              [](int delay) { settings().m_quickinfodelay = delay; });
    addHover(tr("Links to &verses"), &CLMSettings::m_VerseLinkPolicy);
    addHover(tr("Links to &words"), &CLMSettings::m_DictionaryLinkPolicy);
    addHover(tr("&Strong's numbers"), &CLMSettings::m_StrongsLinkPolicy);
    addHover(tr("Links to the &glossary"), &CLMSettings::m_GlossaryLinkPolicy);
    addHover(tr("Links to &pictures"), &CLMSettings::m_MediaLinkPolicy);
    addHover(tr("Links within the &book"), &CLMSettings::m_InternalLinkPolicy);

    addGroup(tr("Clicking"));
    addBookLinks(tr("A v&erse opens in:"), &CLMSettings::m_VerseLinkPolicy);
    addBookLinks(tr("A w&ord opens in:"), &CLMSettings::m_DictionaryLinkPolicy);
    addBookLinks(tr("A Strong's &number opens in:"), &CLMSettings::m_StrongsLinkPolicy);
}

void CLMSettingsDialogLinks::addHover(const QString& text, Policy policy)
{
    addCheck(text, (settings().*policy).m_bHoverInformationWindow,
             [policy](bool on) { (settings().*policy).m_bHoverInformationWindow = on; });
}

void CLMSettingsDialogLinks::addBookLinks(const QString& label, Policy policy)
{
    addChoice(label,
              {{tr("The window of the default book"), ownWindow},
               {tr("The window with the link, where it can be shown there"), thisWindow},
               {tr("The windows that are open"), openWindows}},
              targetOf(settings().*policy), [policy](const QVariant& target) {
                  (settings().*policy).m_bSyncCurrentBook = target == thisWindow;
                  (settings().*policy).m_bOpenDefaultBook = target != openWindows;
              });
}
