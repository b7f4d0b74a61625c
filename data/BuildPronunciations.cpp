// Writes "lm_pronunciation.db3", how names of the Bible sound, from names.txt: a synthetic voice speaks each of them.
#include "BuildDatabase.h"

#include "base/SafeFile.h"

#include <flite/flite.h>
#include <lame/lame.h>

extern "C" cst_voice* register_cmu_us_slt(const char* folder);

namespace
{

constexpr int kilobitsPerSecond = 32;

const char* const schema = R"(
    create table words (word text primary key, waveid integer not null); -- "Jerusalem": a capital first, then small
    create table waves (id integer primary key, data blob not null);     -- MP3
)";

class Speaker
{
public:
    Speaker()
    {
        flite_init();
        m_voice = register_cmu_us_slt(nullptr);
        // This is the voice's own lexicon, not a copy. What teach adds to it is therefore used by
        // speak.
        m_lexicon = val_lexicon(feat_val(m_voice->features, "lexicon"));
    }

    /// From now on the name is spoken with these sounds.
    void teach(const QString& name, const QStringList& sounds)
    {
        // An entry reads "name nn : sounds", with the name in small letters.
        const QString entry = name.toLower() + QStringLiteral(" nn : ") + sounds.join(u' ');
        // Five sounds should give a list of seven. A shorter list means that a sound was dropped.
        cst_val* const known = cst_lex_make_entry(m_lexicon, entry.toUtf8().constData());
        // The name and its kind of word stand before the sounds; those that the voice lacks are left out.
        if (val_length(known) != sounds.size() + 2)
            throw std::runtime_error("the voice can't make these sounds: " + entry.toStdString());
        // Put in front of the earlier entries, which stay in the list behind it.
        m_lexicon->lex_addenda = cons_val(known, m_lexicon->lex_addenda);
    }

    QByteArray speak(const QString& name) const
    {
        // Both the wave and the encoder are released by their own C functions, also when an
        // exception leaves the method.
        const std::unique_ptr<cst_wave, decltype(&delete_wave)> wave(
            flite_text_to_wave(name.toUtf8().constData(), m_voice), delete_wave);
        const std::unique_ptr<lame_global_flags, decltype(&lame_close)> encoder(lame_init(), lame_close);
        lame_set_in_samplerate(encoder.get(), wave->sample_rate);
        lame_set_num_channels(encoder.get(), 1);
        lame_set_mode(encoder.get(), MONO);
        lame_set_brate(encoder.get(), kilobitsPerSecond);
        // Otherwise LAME would keep the first frame for a tag that has to be filled in after
        // encoding. The bytes go straight into the database, so nothing would fill it.
        lame_set_bWriteVbrTag(encoder.get(), 0);
        if (lame_init_params(encoder.get()) < 0)
            throw std::runtime_error("the sound can't be packed");

        // The size that the encoder asks for at most, with what it keeps until the end.
        QByteArray sound(wave->num_samples * 5 / 4 + 2 * 7200, Qt::Uninitialized);
        auto* const bytes = reinterpret_cast<unsigned char*>(sound.data());
        // With one channel the right one can be null. For 16000 samples the buffer has 20000 +
        // 14400 bytes.
        const int size =
            lame_encode_buffer(encoder.get(), wave->samples, nullptr, wave->num_samples, bytes, int(sound.size()));
        // A negative size is an error and is passed on, so the check below covers both calls. The
        // flush writes behind the first bytes and gets only the room that is left.
        const int rest = size < 0 ? size : lame_encode_flush(encoder.get(), bytes + size, int(sound.size()) - size);
        if (rest < 0)
            throw std::runtime_error("the sound can't be packed");
        // The buffer was made for the worst case; only the bytes written are sound.
        sound.truncate(size + rest);
        return sound;
    }

private:
    cst_voice* m_voice;
    cst_lexicon* m_lexicon;
};

void writePronunciations(const std::filesystem::path& names, sqlite3x::sqlite3_connection& database)
{
    database.run_script(schema);
    sqlite3x::sqlite3_statement addWord(database, "insert into words values (?, ?)");
    sqlite3x::sqlite3_statement addWave(database, "insert into waves values (?, ?)");
    Speaker speaker;
    int id = 0;
    for (const QString& line : QString::fromUtf8(lm::readFile(QString::fromStdString(names.string()))).split(u'\n')) {
        if (line.isEmpty() || line.startsWith(u'#'))
            continue;
        // The name comes first, then its sounds. A name without any is left to the voice's own
        // rules.
        QStringList sounds = line.split(u' ');
        const QString name = sounds.takeFirst();
        if (!sounds.isEmpty())
            speaker.teach(name, sounds);
        // The same number goes into both tables and ties the word to its sound. A name may stand
        // in the list only once, since it is the primary key of words.
        addWave.bind(1, ++id);
        addWave.bind_blob(2, speaker.speak(name));
        addWave.execute();
        addWord.bind_all(name, id).execute();
    }
}

} // namespace

int main(int argc, char** argv)
{
    return buildDatabase(argc, argv, writePronunciations);
}
