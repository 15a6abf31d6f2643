/*
 * Writes songs as text, one string of notes for each instrument or drum, and turns them into
 * bytes. Two sections, search and hope, supply text that calm, worried and danger join into their
 * parts, so a change to a section can reach several songs. The finished songs are gathered in one
 * array, where a song's place is its number. Nothing is compiled until compiled_song is first
 * called; it then compiles the whole array and keeps the results, which song_data strings
 * together. The order of definitions matters, since sections, songs and array are filled at
 * start-up from top to bottom.
 */
#include "cartridge/sound/songs.hpp"

namespace cartridge {

// --- players ---------------------------------------------------------------------------------------------------------

static constexpr Instrument strings{
    .name = "strings",
    .wave = pad,
    .envelope = {1, 0, 30, 127, 60, 112, 40},
    .volume = 88,
    .reverb = 44,
    .voices = 6,
    .spread = 38,
};
// The title and quiet use all four voices; calm cuts them to three and danger to two through
// with_voices. A field left out, here vibrato, takes Instrument's default.
static constexpr Instrument marimba{
    .name = "marimba",
    .wave = mallet,
    .envelope = {1, 127, 0, 127, 0, 127, 70},
    .volume = 122,
    .pan = 84,
    .reverb = 40,
    .voices = 4,
    .spread = 12,
};
// Without pan, spread and vibrato, Instrument's defaults hold. Both voices stay in the title,
// quiet, calm and defeat, while hurt leaves it one.
static constexpr Instrument double_bass{
    .name = "double bass",
    .wave = bass,
    .envelope = {1, 127, 0, 127, 120, 84, 8},
    .volume = 114,
    .reverb = 8,
    .voices = 2,
};
// Named fields have to come in the order in which Instrument declares them, so a new one cannot be
// added just anywhere in the list.
static constexpr Instrument solo_flute{
    .name = "flute",
    .wave = flute,
    .envelope = {1, 40, 4, 127, 40, 108, 10},
    .volume = 109,
    .pan = 58,
    .reverb = 46,
    .voices = 2,
    .vibrato = {22, 16, 18},
};
// Its texts hold single notes and no chords, so one voice can still play each of them where calm
// and hurt take the second away.
static constexpr Instrument solo_cello{
    .name = "cello",
    .wave = cello,
    .envelope = {1, 10, 10, 127, 40, 112, 16},
    .volume = 127,
    .pan = 42,
    .reverb = 42,
    .voices = 2,
    .vibrato = {26, 18, 20},
};

// Makes the instrument for one drum line. Volume, pan and reverb come from the caller, so one wave
// can differ between songs: the rim has volume 109 in the title and 84 in danger.
static constexpr Instrument drum(const char* name, MakeWave* wave, u8 volume, u8 pan, u8 reverb) {
    // Voices and spread stay at Instrument's defaults. All drums share this envelope, which is the
    // marimba's but for the last value, 40 here and 70 there.
    return {.name = name,
            .wave = wave,
            .envelope = {1, 127, 0, 127, 0, 127, 40},
            .volume = volume,
            .pan = pan,
            .reverb = reverb};
}

// --- songs -----------------------------------------------------------------------------------------------------------

// The title: D minor, a way up that begins anew three times, and a brighter middle.
static const Song title{
    .tempo = 104,
    .parts =
        {
            {solo_flute, "r/1 | r | r | r |"

                         "@mf d5/4. e/8 f/4 a | g/4. f/8 d/2 | c/4. d/8 f/4 g | e/2. r/8 c |"
                         "bb4/4 d5 g/4. a/8 | f/4 e/8 d a4/2 | @< bb/4. c5/8 d/4 g | @f e/2 c# |"

                         "c5/4 f a/4. g/8 | g/4. e/8 c/2 | d/4 f a/4. c6/8 | bb5/4. a/8 f/2 |"
                         "c/4 f a/4. g/8 | bb/4. a/8 g/4 d | f/2 e/4 g | @> e/4. f/8 e/4 c# |"

                         "@mf d/4. e/8 f/4 a | g/4. f/8 d/4 f | @< c/4. d/8 f/4 g | a/4. g/8 e/2 |"
                         "@f bb/4. a/8 g/4 d | @> f/4 e/8 d a4/2 | @mf bb/4. c5/8 d/4 g | @> e/2. @p r/4 |"},

            {solo_cello, "r/1 | r | r | r |"
                         "r | r | r | r | r | r | r | r |"

                         "@mp a3/1 | g/2 c4/4 d | f/2. e/8 d | d/2 f/4 g |"
                         "a/2 f | d g | c bb3 | a g4 |"

                         "@mf f/2 d | d/4 f a/2 | a f | c/4 e g/2 |"
                         "d bb3 | a f4/4 e | g/2 bb3 | @> d4 c# @p |"},

            {marimba, "@mf d4/8 a f a e5 a4 f a | d a f a d5 a4 f a | c a f a c5 a4 f a | c g e g c5 g4 e g |"

                      "@p (d a f a d5 a4 f a |)*2 c a f a c5 a4 f a | c g e g c5 g4 e g |"
                      "d bb f bb d5 bb4 f bb | d a f a d5 a4 f a | d bb g bb d5 bb4 g bb | d a e a c# a e g |"

                      "@mp c a f a c5 a4 f a | c g e g c5 g4 e g | c a f a d5 a4 f a | d bb f bb d5 bb4 f bb |"
                      "c a f a c5 a4 f a | d bb g bb d5 bb4 g bb | c g f g c5 g4 e g | c# g e g c#5 g4 e g |"

                      "@p (d4 a f a d5 a4 f a |)*2 c a f a c5 a4 f a | c g e g c5 g4 e g |"
                      "d bb f bb d5 bb4 f bb | d a f a d5 a4 f a | d bb g bb d5 bb4 g bb | d a e a c# a e g |"},

            {strings, "@mp @< a3+d4+f4/1 | a3+d4+f4 | a3+c4+f4 | @mf g3+c4+e4 |"

                      "@p a3+d4+f4 | a3+d4+f4 | a3+c4+f4 | g3+c4+e4 |"
                      "bb3+d4+f4 | a3+d4+f4 | @< bb3+d4+g4 | a3+d4+g4/2 a3+c#4+g4 |"

                      "@mf a3+c4+f4/1 | g3+c4+e4 | a3+c4+f4 | bb3+d4+f4 |"
                      "a3+c4+f4 | bb3+d4+g4 | g3+c4+f4/2 g3+c4+e4 | g3+c#4+e4/1 |"

                      "@mp a3+d4+f4 | a3+d4+f4 | @< a3+c4+f4 | g3+c4+e4 |"
                      "@mf bb3+d4+f4 | a3+d4+f4 | @> bb3+d4+g4 | a3+d4+g4/2 a3+c#4+g4 @pp |"},

            {double_bass, "@f d2/1 | bb1 | a | c2 |"

                          "@mf d/4. d/8 a/4 d | bb1/4. bb/8 f2/4 bb1 | a/4. a/8 c2/4 f | c/4. c/8 g/4 e |"
                          "g1/4. g/8 d2/4 g | f/4. f/8 d/4 a1 | eb2/4. eb/8 bb1/4 g | a/4. a/8 e2/4 c# |"

                          "f/4. f/8 c/4 a1 | e2/4. e/8 c/4 g1 | d2/4. d/8 a1/4 c2 | bb1/4. bb/8 d2/4 f |"
                          "a1/4. a/8 c2/4 f | g1/4. g/8 bb/4 d2 | c/4. c/8 g/4 c | a1/4. a/8 c#2/4 e |"

                          "d/4. d/8 a/4 d | bb1/4. bb/8 f2/4 bb1 | a/4. a/8 c2/4 f | c/4. c/8 g/4 e |"
                          "g1/4. g/8 d2/4 g | f/4. f/8 d/4 a1 | eb2/4. eb/8 bb1/4 g | a/2. r/4 |"},
        },
    .drums =
        {
            {drum("kick", kick, 127, 64, 4),
             "................ | ................ | ................ | ........x.....x. |"
             "(X.....x...x..... |)*7 X.....x...x...x. |"
             "(X.....x.X.....x. |)*7 X.....x.X...x.x. |"
             "(X.....x...x..... |)*7 X............... |"},
            {drum("rim", rim, 109, 76, 30), "(................ |)*4"
                                            "(....x.......x..o |)*8"
                                            "(................ |)*16"},
            {drum("snare", snare, 127, 60, 24),
             "(................ |)*11 ............o.ox |"
             "(....x.......x... | ....x..o....x..o |)*4"
             "(....x.......x... | ....x..o....x..o |)*3 ....x.......x... | ................ |"},
            {drum("shaker", shaker, 99, 92, 12), "(................ |)*2 (o.x.o.x.o.x.o.x. |)*10"
                                                 "(o.xoo.xoo.xoo.xo |)*8"
                                                 "(o.x.o.x.o.x.o.x. |)*7 o............... |"},
            {drum("cymbal", cymbal, 104, 40, 40), "(................ |)*4 o............... | (................ |)*7"
                                                  "x............... | (................ |)*7"
                                                  "x............... | (................ |)*7"},
        },
};

// A quiet one for menus: slow chords that never quite settle.
static const Song quiet{
    .tempo = 66,
    .parts =
        {
            {marimba, "@ff r/4 c5/8 e g/2 | r/4 a4/8 c5 f/2 | r/4 d/8 f a/2 | r/4 g/8 f d/2 |"
                      "r/4 c/8 e a/2 | r/4 f/8 d c/2 | r/4 bb4/8 d5 f/2 | r/4 g4/8 bb c5/4 e |"
                      "r d/8 f a/2 | r/4 g/8 e c/2 | r/4 g4/8 bb d5/2 | r/4 f/8 d g4/2 |"},

            {solo_flute, "(r/1 |)*4"
                         "@mf e5/2. g/4 | f/2 e/4 c | d/2. f/4 | @< g/1 |"
                         "@ff a/2. f/4 | @> e/2 c | bb4 d5 | @mf c/2. r/4 |"},

            {{.name = "soft strings",
              .wave = pad,
              .envelope = {2, 0, 40, 127, 60, 112, 40},
              .volume = 104,
              .reverb = 56,
              .voices = 8,
              .spread = 42},
             "@mp a3+c4+e4+g4/1 | a3+c4+d4+f4 | a3+c4+d4+f4 | bb3+d4+f4+g4 |"
             "@< g3+c4+e4+a4 | a3+c4+d4+f4 | bb3+d4+f4+g4 | @f bb3+d4+f4+g4/2 bb3+c4+e4+g4 |"
             "@> a3+c4+d4+f4/1 | g3+c4+e4+a4 | bb3+d4+f4+g4 | @mp bb3+d4+f4+g4 |"},

            {double_bass, "@f f2/2. c/4 | d/2. a1/4 | bb/2. f2/4 | c/2. g/4 |"
                          "a1/2. e2/4 | d/2. a1/4 | g/2. d2/4 | c/2 c |"
                          "bb1/2. f2/4 | a1/2. e2/4 | g1/2. d2/4 | c/2. c/4 |"},
        },
    .drums = {},
};

// --- the castle at night ---------------------------------------------------------------------------------------------

// The title's first notes go through all of it, from D, G, C and E flat. Its brighter middle comes back from the cello.
struct Section {
    // Each string fills eight bars, so that the four fit together bar by bar; a shorter one would
    // shift whatever follows it in its part. They are joined with nothing between them, hence each
    // ends in a bar line and opens with its own loudness, octave and length. A note that names no
    // octave or length takes it from the one before: hope's chords end in halves, and search's
    // must begin with /1 to get whole notes again.
    std::string tune, arpeggios, chords, steps;
};
// A bar adds up to a whole note: d4/4. e/8 f/4 a is 3/8 + 1/8 + 1/4 + 1/4, the a taking its
// quarter from the f. Bar four of the chords has two halves, so bar five has to say /1 again. The
// steps divide each bar into 3/8, 3/8 and 2/8, which the rim in danger relies on.
static const Section search{
    .tune = "@mf d4/4. e/8 f/4 a | g/4. f/8 e/2 | f/4. e/8 d/4 f | e/4. d/8 c#/2 |"
            "g3/4. a/8 bb/4 d4 | c/4. d/8 eb/4 g | @< eb/4. f/8 g/4 bb | @f a/2 c# |",
    .arpeggios =
        "@mp d4/8 a f a d5 a4 f a | c a e a c5 a4 e a | d a f a d5 a4 f a | e a e a c#5 a4 e a |"
        "d g bb g d5 bb4 g bb | eb c5 g4 c5 eb c g4 c5 | @< eb4 bb g bb eb5 bb4 g bb | @mf e a g a c#5 a4 g a |",
    .chords = "@mp a3+d4+f4/1 | a3+e4+g4 | a3+d4+f4 | a3+d4+e4/2 a3+c#4+e4 |"
              "bb3+d4+g4/1 | c4+eb4+g4 | @< bb3+eb4+g4 | @f a3+c#4+g4 |",
    .steps = "@f d2/4. d a1/4 | c2/4. c g1/4 | bb/4. bb f2/4 | a1/4. a e2/4 |"
             "g1/4. g bb/4 | c2/4. c d/4 | eb/4. eb g1/4 | a/4. a e2/4 |",
};
// The first four bars of the tune are those of the flute's middle in the title, an octave lower;
// the other four differ. Bars four and five repeat one B flat chord and its arpeggio with *2,
// while the bass goes down from B flat to G. Like search, it closes on A with C sharp, which leads
// back to the D minor where search opens.
static const Section hope{
    .tune = "@mf c4/4 f a/4. g/8 | g/4. e/8 c/2 | d/4 f a/4. c5/8 | bb4/4. a/8 f/2 |"
            "g/4. a/8 bb/4 g | a/4. f/8 d/2 | @< e/4. f/8 g/4 bb | @f a/4. g/8 @> e/4 c# |",
    .arpeggios = "@mp c4/8 a f a c5 a4 f a | c g e g c5 g4 e g | d a f a d5 a4 f a | (d f bb f d5 bb4 f bb |)*2"
                 "d a f a d5 a4 f a | e bb g bb d5 bb4 g bb | e a e a c#5 a4 e a |",
    .chords = "@mp a3+c4+f4/1 | g3+c4+g4 | a3+d4+f4 | (bb3+d4+f4 |)*2 a3+d4+f4 |"
              "@< bb3+d4+g4 | @mf a3+d4+e4/2 @> a3+c#4+e4 |",
    .steps = "@f f2/4. f c/4 | e/4. e g1/4 | d2/4. d f/4 | bb1/4. bb d2/4 |"
             "g1/4. g d2/4 | f/4. f a1/4 | e2/4. e g1/4 | a/4. a e2/4 |",
};
// These are the notes of search.tune an octave higher, with one more @> before the last. The
// octave is part of the text, so the tune is written out again, and a change to one has to be made
// in the other, or flute and cello part ways in hurt.
static const std::string search_above = "@mf d5/4. e/8 f/4 a | g/4. f/8 e/2 | f/4. e/8 d/4 f | e/4. d/8 c#/2 |"
                                        "g4/4. a/8 bb/4 d5 | c/4. d/8 eb/4 g | @< eb/4. f/8 g/4 bb | @f a/2 @> c# |";

/// Music leaves voices to the sounds of the world.
static Instrument with_voices(u8 voices, Instrument instrument) {
    // The instrument came by value, so the shared one keeps its voices for other songs. Before
    // drums, the title's instruments add up to 16 voices, calm's to 13, danger's to 11 and
    // worried's to 9.
    instrument.voices = voices;
    return instrument;
}

// She calls and stops to listen, but only the walls answer. Later there is nothing but drops that fall somewhere.
static const Song calm{
    .tempo = 76,
    .parts =
        {
            {with_voices(1, solo_flute), "@mf r/1 | d5/4. e/8 f/4 a/2 r/2. | r/1 |"
                                         "r | g4/4. a/8 bb/4 d5/2 r/2. | r/1 |" +
                                             search_above +
                                             "(r/1 |)*16"
                                             "@mp r | c5/2. d/4 | d/2. c/4 | a4/1 |"
                                             "d5/2 g | g/2. f/4 | eb/2. d/4 | c#/2 e |"},
            {with_voices(3, marimba), "@f (r/1 |)*2 r/2 d4/4. e/8 | f/4 a r/2 | (r/1 |)*2 r/2 g3/4. a/8 | bb/4 d4 r/2 |"
                                      "r/1 | r/2 g4/8 f e/4 | r/1 | r/2 e/8 d c#/4 | (r/1 |)*3 r/2 a/8 g e/4 |" +
                                          hope.arpeggios +
                                          "@mf r/4 d5 g4/2 | r bb/4 d5 | r g e/2 | r c#/4 a4 |"
                                          "r f5 d/2 | r a4/4 f5 | r d bb4/2 | r e5/4 c# | (r/1 |)*8"},
            {with_voices(1, solo_cello), "(r/1 |)*16" + hope.tune + "(r/1 |)*8" + search.tune},
            {strings, "@mp (a3+d4+f4/1 |)*4 (bb3+d4+g4 |)*3 bb3+d4+g4/2 a3+c#4+e4 |" + search.chords + hope.chords +
                          "@mp (bb3+d4+g4/1 |)*3 a3+c#4+g4 | (a3+d4+f4 |)*2 bb3+d4+f4 | a3+d4+e4/2 a3+c#4+e4 |" +
                          search.chords},
            {double_bass, "@f (d2/4. d/8 r/2 | d/4. d/8 r/4 a1/8 c2 |)*2 (g1/4. g/8 r/2 |)*3 g/4. g/8 r/4 a/8 e2 |" +
                              search.steps + hope.steps + "@mf g1/1 | f2 | e | a1 | d2 | c | bb1 | a |" + search.steps},
        },
    .drums = {},
};

// When she is hurt, a heart beats, and the tune no longer waits for answers.
static Song hurt(u8 tempo, std::vector<Part> parts, std::vector<Part> drums) {
    // The four shared lines go behind the caller's parts, and each fills 32 bars: search and hope
    // make 16, played twice. The flute rests for 16, plays 8 and rests for 8, so it joins the
    // cello an octave above when search returns. Parts and drums handed in need 32 bars too if
    // they are to end with these.
    parts.insert(parts.end(), {
                                  {with_voices(1, solo_cello), "(" + search.tune + hope.tune + ")*2"},
                                  {with_voices(1, solo_flute), "(r/1 |)*16" + search_above + "(r/1 |)*8"},
                                  {strings, "(" + search.chords + hope.chords + ")*2"},
                                  {with_voices(1, double_bass), "(" + search.steps + hope.steps + ")*2"},
                              });
    // A bar has sixteen places, one for each sixteenth. The beats fall on 0 and 2, then on 8 and
    // 10, a pair for each half bar, and the higher the tempo, the faster the heart.
    drums.push_back({drum("heart", kick, 104, 64, 4), "(X.x.....X.x..... |)*32"});
    // The values go by position and rely on Song declaring tempo, parts and drums in this order.
    return {tempo, parts, drums};
}
// With empty lists, only the four shared lines and the heart remain. The call runs at start-up and
// reads search, hope and search_above, which therefore have to be defined before it.
static const Song worried = hurt(100, {}, {});
// The only song that uses search.arpeggios. The rim strikes on sixteenths 0, 6 and 12, just where
// the bass steps start, since 3/8 is six sixteenths; a new rhythm in the steps needs a new one
// here.
static const Song danger = hurt(132, {{with_voices(2, marimba), "(" + search.arpeggios + hope.arpeggios + ")*2"}},
                                {{drum("rim", rim, 84, 76, 30), "(x.....x.....x... |)*32"},
                                 {drum("shaker", shaker, 90, 92, 12), "(o.x.o.x.o.x.o.x. |)*32"}});

// The first notes backwards. They are down within two bars, since after three seconds she tries again.
static const Song defeat{
    .tempo = 112,
    .parts =
        {
            {solo_cello, "@f a4/4. f/8 e/2 | d/1 | r | r |"},
            {strings, "@mf a3+d4+f4/2 a3+c#4+e4 | @> a3+d4+f4/1 | a3+d4+f4 @pp | r |"},
            {double_bass, "@f a2/1 | d | r | r |"},
        },
    .drums = {},
};

// The order has to match SongIndex, because compiled_song uses that value as the position. One
// entry too many does not compile, but one too few leaves an empty song at the end. The entries
// are copies, made after the songs above are filled.
const Song songs[tune_count]{title, quiet, calm, worried, danger, defeat};

// Gives the bytes of one song. The reference stays valid until the program ends, as the list
// behind it is never changed after it is built.
const Bytes& compiled_song(SongIndex song) {
    // Runs once, on the first call, whichever song is asked for. That call must not come from
    // another file's start-up code, which may run before songs is filled.
    static const std::vector<Bytes> compiled = [] {
        std::vector<Bytes> all;
        // Going through the array in order keeps each result at its song's number.
        for (const Song& text : songs) all.push_back(compile(text));
        return all;
    }();
    // The index is not checked, so it has to be below tune_count.
    return compiled[song];
}

// Joins the songs in the order of their numbers, with no padding or table between them. A song
// starts at the sum of the sizes before it: after songs of 100 and 60 bytes, the third starts at
// 160. Whoever needs these places can get the sizes from compiled_song.
Bytes song_data() {
    Bytes all;
    for (u32 song = 0; song < tune_count; ++song) {
        const Bytes& bytes = compiled_song(SongIndex(song));
        all.insert(all.end(), bytes.begin(), bytes.end());
    }
    return all;
}

} // namespace cartridge
