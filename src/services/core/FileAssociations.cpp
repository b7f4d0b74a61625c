#include "core/FileAssociations.h"

#include "base/RecordArchive.h"

#include <stdexcept>

template <class Archive>
void members(Archive& archive, CLMVerbInfo& verb)
{
    archive("m_verb", verb.m_verb);
    archive("m_verbdesc", verb.m_verbdesc);
    archive("m_cmdswitch", verb.m_cmdswitch);
}

template <class Archive>
void members(Archive& archive, CLMExtensionInfo& extension)
{
    archive("m_ext", extension.m_ext);
    archive("m_progid", extension.m_progid);
    archive("m_iconindex", extension.m_iconindex);
    archive("m_arr", extension.m_arr);
}

template <class Archive>
void members(Archive& archive, CLMFileAssociations& associations)
{
    archive("m_extensions", associations.m_extensions);
}

CLMFileAssociations CLMFileAssociations::Load(QByteArrayView text)
{
    CLMFileAssociations associations;
    if (lm::readRecord(text, "FileAssociations", associations) != lm::RecordState::complete)
        throw std::runtime_error("The description of file associations is damaged.");
    for (const CLMExtensionInfo& extension : associations.m_extensions) {
        if (extension.m_arr.size() > CLMExtensionInfo::maxVerbs)
            throw std::runtime_error("The file type " + extension.m_ext + " has too many commands.");
    }
    return associations;
}
