/*
 * Sets how links behave when pointed at and when clicked. Pointing has a delay and one check box
 * for each kind of link. Clicking offers three targets, which the settings keep as two flags:
 * targetOf() reads them and the handler in addBookLinks() writes them.
 */
#include "studytools/LinksPage.h"

namespace
{

/// As the settings keep it.
enum Target { ownWindow, thisWindow, openWindows };

// The sync flag wins: when both are set the result is thisWindow, and the other flag counts only
// when it is off.
Target targetOf(const CLMLinkPolicy& policy)
{
    return policy.m_bSyncCurrentBook ? thisWindow : policy.m_bOpenDefaultBook ? ownWindow : openWindows;
}

} // namespace

CLMSettingsDialogLinks::CLMSettingsDialogLinks()
    : SettingsPage(tr("Links"), "link")
{
    addGroup(tr("Pointing"), tr("What a link leads to shows beside the pointer when that rests on it."));
    CLMSettings& settings = *CLMSettings::Instance();
    addNumber(tr("&After"), tr(" milliseconds"), 0, 5000, settings.m_quickinfodelay.m_value);
    addCheck(tr("Links to &verses"), settings.m_VerseLinkPolicy.m_bHoverInformationWindow);
    addCheck(tr("Links to &words"), settings.m_DictionaryLinkPolicy.m_bHoverInformationWindow);
    addCheck(tr("&Strong's numbers"), settings.m_StrongsLinkPolicy.m_bHoverInformationWindow);
    addCheck(tr("Links to the &glossary"), settings.m_GlossaryLinkPolicy.m_bHoverInformationWindow);
    addCheck(tr("Links to &pictures"), settings.m_MediaLinkPolicy.m_bHoverInformationWindow);
    addCheck(tr("Links within the &book"), settings.m_InternalLinkPolicy.m_bHoverInformationWindow);

    addGroup(tr("Clicking"));
    addBookLinks(tr("A v&erse opens in:"), settings.m_VerseLinkPolicy);
    addBookLinks(tr("A w&ord opens in:"), settings.m_DictionaryLinkPolicy);
    addBookLinks(tr("A Strong's &number opens in:"), settings.m_StrongsLinkPolicy);
}

void CLMSettingsDialogLinks::addBookLinks(const QString& label, CLMLinkPolicy& policy)
{
    addChoice(label,
              {{tr("The window of the default book"), ownWindow},
               {tr("The window with the link, where possible"), thisWindow},
               {tr("The windows that are open"), openWindows}},
              targetOf(policy), [&policy](int target) {
                  // The flags (sync, default) become (false, true) for ownWindow, (true, true) for
                  // thisWindow and (false, false) for openWindows. targetOf() turns each pair back
                  // into the same target.
                  policy.m_bSyncCurrentBook = target == thisWindow;
                  policy.m_bOpenDefaultBook = target != openWindows;
              });
}
