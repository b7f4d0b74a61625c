#pragma once

#include <QByteArrayView>

#include <memory>

typedef struct _xmlDoc xmlDoc;

namespace lm
{

struct FreeXmlDocument {
    void operator()(xmlDoc* document) const;
};
using XmlDocument = std::unique_ptr<xmlDoc, FreeXmlDocument>;

enum class XmlFaults { refuse, repair };

/// The one way to parse XML of any origin: nothing is fetched, and entities that a document declares don't exist.
/// Null for a text with faults, unless they are to be repaired; `faulty` then tells whether there were any.
XmlDocument parseXml(QByteArrayView text, XmlFaults faults = XmlFaults::refuse, bool* faulty = nullptr);

} // namespace lm
