#pragma once

/// Makes a type a record that can be stored, see RecordArchive.h. It names all members:
///
///     struct Place {
///         int left = 0;
///         std::vector<QString> names;
///         LM_RECORD(left, names)
///     };
///
/// A list that forgets one doesn't compile. Members that are not for the file are counted in `notStored`:
///
///         static constexpr int notStored = 1;
#define LM_RECORD(...)                                                                                                 \
    template <class Archive>                                                                                           \
    void listMembers(Archive& archive)                                                                                 \
    {                                                                                                                  \
        archiveMembers(archive, *this, #__VA_ARGS__, __VA_ARGS__);                                                     \
    }
