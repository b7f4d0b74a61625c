/*
 * Reads the description of file types from a record and refuses it as a whole when one type goes
 * beyond the limit.
 */
#include "core/FileAssociations.h"

#include "base/RecordArchive.h"

#include <stdexcept>

CLMFileAssociations CLMFileAssociations::Load(QByteArrayView text)
{
    CLMFileAssociations associations;
    if (lm::readRecord(text, "FileAssociations", associations) != lm::RecordState::complete)
        throw std::runtime_error("The description of file associations is damaged.");
    // Exactly 48 commands still pass; a 49th throws.
    for (const CLMExtensionInfo& extension : associations.m_extensions) {
        if (extension.m_arr.size() > CLMExtensionInfo::maxVerbs)
            throw std::runtime_error("The file type " + extension.m_ext + " has too many commands.");
    }
    return associations;
}
