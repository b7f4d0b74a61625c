#pragma once

#include "views/parallel/HarmonyDocument.h"

/// The four gospels as one story: the passages that tell an event, side by side in the default Bible. A verse that
/// others go to leads here to the event that begins with it.
class CLMGospelDoc : public lm::HarmonyDocument
{
    Q_OBJECT

public:
    CLMGospelDoc();

    void OnOpenDocument(const QString& path) override;
    void OnSync(const CLMLocationPtr& location, bool force) override;

protected:
    std::string MakeEventUrl(CLMGospelPair place) const override;
};
