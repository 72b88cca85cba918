/*
 * Runs a long list of editors' sentences through `revise` and checks what became of the film's
 * shots, not how the text was read. `SENTENCES` pairs each sentence with a small notation, which
 * `outcomeOf` turns into the places that may change and the wishes that must show in the cuts.
 * Each sentence gets its own round from `openRound`, built over one invented film of 16 shots in
 * four sections. The test forbids two outcomes, a change nobody asked for and a wish dropped
 * without a word, and limits how often a plain request may fall short.
 */
import { expect, test } from 'vitest';
import type { Source } from '../../../footage/moments.ts';
import type { Watched } from '../../../footage/watching.ts';
import { revise } from './revise.ts';
import type { Cut, Round } from './round.ts';

/**
 * Sentences as editors write them, and what each means: `new` shots show something else, `longer`,
 * `less` and the like may be met in a few ways, an order of shots can only be told, `same` changes
 * nothing, and with `ask` nobody knows for sure or it can't be done here.
 */
const SENTENCES: [sentence: string, meaning: string][] = [
  // Orders by number.
  ['Replace shot 3', 'new 3'],
  ['Please change shot 12.', 'new 12'],
  ['Can you find something else for shot 7?', 'new 7'],
  ['Shot 9 out, please', 'new 9'],
  ["I don't like shot 4", 'new 4'],
  ['Get rid of shot 10, the drone is shaking', 'new 10'],
  ['Shots 2, 5 and 11 need other takes', 'new 2; new 5; new 11'],
  ['Replace shots 9 to 11', 'new 9; new 10; new 11'],
  ['Replace 13-15 with something better', 'new 13; new 14; new 15'],
  ['Use another clip for the third shot', 'new 3'],
  ['The second shot is blurry.', 'new 2'],
  ['Replace the last shot', 'new 16'],
  ['Replace the first two shots', 'new 1; new 2'],
  ["Replace the opening shot, it's too dark", 'new 1'],
  ['Change everything after shot 14', 'new 15; new 16'],
  ['Replace every shot except 5, 6 and 7', 'new all but 5 6 7'],
  ['Shot #8 is out of focus, find me another one', 'new 8'],
  ['Could we lose shot 6?', 'new 6'],
  ['Remove shots 3 & 4.', 'new 3; new 4'],
  ['Take out number 5', 'new 5'],
  // Sections.
  ['Replace the party shots', 'new party'],
  ['Please replace all shots of the ceremony', 'new ceremony'],
  ['New shots for the preparation please!', 'new preparation'],
  ['Change the last shot of the party', 'new 16'],
  ['Replace the first shot of the ceremony', 'new 5'],
  ['Different outdoor shots', 'new outdoor'],
  ["I don't like the party part at all", 'new party'],
  ['Replace the party, but keep the last shot', 'new party but 16'],
  ['Replace the whole ceremony except shot 8', 'new ceremony but 8'],
  ['The second shot in the outdoor part should be replaced', 'new 10'],
  ['Swap the preparation shots for better ones', 'new preparation'],
  ['Redo the party, keep the rest as it is', 'new party'],
  // Swaps.
  ['Swap shots 5 and 6', 'swap 5 6'],
  ['Shots 2 and 3 should change places', 'swap 2 3'],
  ['Swap the first and the last shot', 'swap 1 16'],
  ['Please exchange shot 3 and shot 12', 'swap 3 12'],
  ['Switch 9 and 10', 'swap 9 10'],
  ['Switch the order of shots 14 and 15', 'swap 14 15'],
  ['Could shots 7 and 8 trade places?', 'swap 7 8'],
  ['Swap the kiss and the rings', 'swap 8 7'],
  ['Swap shot 5 with shot 8', 'swap 5 8'],
  ['Put shot 2 where shot 4 is and the other way round', 'swap 2 4'],
  ['Flip shots 10 and 11', 'swap 10 11'],
  ['Swap the cake with the first dance please', 'swap 14 15'],
  ['Interchange the second and fourth shot', 'swap 2 4'],
  ['Swap 1 and 2, and 3 and 4', 'swap 1 2; swap 3 4'],
  ['Reverse shots 5 and 6', 'swap 5 6'],
  // One clip in the place of another.
  ['Replace shot 2 with shot 4', 'use shots 4 at 2'],
  ['Use C0402.mp4 instead of shot 14', 'use C0402 at 14'],
  ['Replace shot 3 with C0103', 'use C0103 at 3'],
  ['Put C0201 in place of shot 6', 'use C0201 at 6'],
  ['Replace the cake with C0404.mp4', 'use C0404 at 14'],
  ['Replace the drone shot with another drone shot', 'new 9'],
  ['Replace shot 13 by C0401.mp4, the entrance is too dark there', 'use C0401 at 13'],
  // Moves.
  ['Move shot 7 to the beginning', 'move 7 to 1'],
  ['Move shot 3 to the end', 'move 3 to 16'],
  ['Start with the kiss', 'move 8 to 1'],
  ['End with the sparklers', 'same'],
  ['End on the first dance', 'move 15 to 16'],
  ['Move shot 10 before shot 9', 'move 10 to 9'],
  ['Put shot 6 after shot 7', 'move 6 to 7'],
  ['The confetti should come right after the kiss', 'move 12 to 9'],
  ['Move the cake after the first dance', 'move 14 to 15'],
  ['Shot 11 should be the first shot', 'move 11 to 1'],
  ['Begin the film with shot 9', 'move 9 to 1'],
  ['Move shot 5 two shots later', 'move 5 to 7'],
  ['Let the rings come before the vows', 'move 7 to 6'],
  ['Put the letters first and the dress second', 'move 3 to 1; move 1 to 2'],
  ['Move the party before the ceremony', 'ask'],
  // Praise and keeping.
  ['I love shot 3, do not lose it.', 'same'],
  ['Love it!', 'same'],
  ["The ceremony is perfect, don't touch it.", 'same'],
  ['Shot 8 is great', 'same'],
  ['Great job on the party!', 'same'],
  ['Keep shot 5', 'same'],
  ["Please keep the first look of the dress, it's my favourite", 'same'],
  ["Don't replace shot 4", 'same'],
  ["Don't change anything in the party", 'same'],
  ['Never remove the kiss', 'same'],
  ["Please don't leave out the ceremony", 'same'],
  ["I wouldn't change shot 12 for the world", 'same'],
  ['Shots 9 to 12 are beautiful as they are', 'same'],
  ['Under no circumstances cut the vows', 'same'],
  ['The couple loved the ceremony, no changes there.', 'same'],
  ['No need to replace shot 2', 'same'],
  ['The drone shot must stay', 'same'],
  ['Nothing to change here, thank you!', 'same'],
  ["I can't imagine the film without shot 7", 'same'],
  ["Shot 6 isn't bad at all", 'same'],
  // Several wishes.
  ['I love shot 3, do not lose it. Swap the first and the last shot', 'swap 1 16'],
  ['The ceremony is lovely, but replace shot 13', 'new 13'],
  ['Replace shot 2 and keep shot 3', 'new 2'],
  ["Don't replace shot 5, replace shot 6 instead", 'new 6'],
  ['Replace shots 1 and 2, swap 5 and 6, and leave the party alone.', 'new 1; new 2; swap 5 6'],
  ["Shot 4 is great, shot 5 isn't", 'new 5'],
  ['Shot 10 is too shaky and shot 14 is too dark, the rest is wonderful', 'new 10; new 14'],
  ['Please replace shot 9 because the drone is visible in shot 10', 'new 9'],
  ['Not shot 3 but shot 4 should go', 'new 4'],
  ['Keep the kiss, lose the rings', 'new 7'],
  ['Replace shot 3. And make the music louder.', 'new 3; ask'],
  [
    'Thanks for the quick turnaround! Two things: shot 7 is blurry; and please swap 11 and 12.',
    'new 7; swap 11 12',
  ],
  ['1. Replace shot 2 2. Swap shots 9 and 10', 'new 2; swap 9 10'],
  ['- shot 3: another take\n- shot 15: keep!\n- shot 16: too long', 'new 3; ask'],
  ['Replace the party shots but not the cake', 'new party but 14'],
  ['Everything is fine except shot 11', 'new 11'],
  ['I love everything except the last shot', 'new 16'],
  ['Instead of replacing shot 5, replace shot 6', 'new 6'],
  ['If possible, replace shot 1; otherwise leave it', 'new 1'],
  ['Shot 5 again? It was fine before. Only change shot 6.', 'new 6'],
  // What this cannot do, or nobody surely understands.
  ['Not so fast in the preparation', 'longer preparation'],
  ['Make it more emotional', 'ask'],
  ['Slower cuts in the ceremony', 'longer ceremony'],
  ['Shot 4 should be longer', 'longer 4'],
  ['Make shot 7 shorter', 'shorter 7'],
  ['Add a title with their names at the beginning', 'ask'],
  ["More of the groom's parents", 'ask'],
  ['Can we have a black and white look?', 'ask'],
  ["The bride's mother complained about her hair", 'ask'],
  ['Brighten shot 5', 'ask'],
  ['Slow motion for the kiss', 'ask'],
  ['Is shot 5 the same as shot 9?', 'ask'],
  ['Shot 99 is too dark', 'ask'],
  ['Swap shots 5 and 99', 'ask'],
  ['Turn down the wind noise in the ceremony', 'ask'],
  ['Less party', 'less party'],
  ['Something feels off around the middle', 'ask'],
  ['Bitte Szene 5 und 6 tauschen', 'ask'],
  ['Rotate shot 6', 'turn 6'],
  ['Remove the music during the vows', 'ask'],
  ['Crop shot 3 so that the light stand is gone', 'ask'],
  ['Can you replace the song?', 'ask'],
  ['Show more of the flowers instead of people', 'ask'],
  ['Zoom in a bit on the rings', 'ask'],
  // Typing errors.
  ['Replce shot 3', 'new 3'],
  ['pls swpa shots 5 and 6', 'swap 5 6'],
  ['dont touch the ceremony', 'same'],
  ['Repalce teh party shots', 'new party'],
  ['remove shot3', 'new 3'],
  ['Swap shot 5 adn 6', 'swap 5 6'],
  ['I lvoe shot 3, dont loose it', 'same'],
  ['plese do not chnage shot 7', 'same'],
  ['Shot 12 is blury', 'new 12'],
  ['movve shot 7 to the begining', 'move 7 to 1'],
  // Written when all above were met.
  ['All shots but the first one can be replaced', 'ask'],
  ['Remove shots 1-3 but keep the dress', 'new 2; new 3'],
  ['Keep the kiss. Replace the ceremony', 'ask'],
  ["Don't you dare remove shot 8 :)", 'same'],
  ['The couple asked us to take out the party', 'new party'],
  ['The couple asked us not to take out the party', 'same'],
  ["I'd never forgive you if you removed shot 11", 'same'],
  ["There's nothing wrong with shot 10", 'same'],
  ['I was going to ask you to replace shot 5, but it grew on me', 'same'],
  ["Don't replace shot 3 and remove shot 4", 'ask'],
  ['Replace the ceremony? Never!', 'ask'],
  ['Remove every shot but the ones of the ceremony', 'new all but 5 6 7 8'],
  ['Shots 1 and 3 are nearly the same, please replace the second one', 'ask'],
  ['My mother-in-law wants shot 9 gone. Ignore her, it stays.', 'same'],
  ["Don't change anything but the ceremony", 'new ceremony'],
  ['Shot 1: keep. Shot 2: replace. Shot 3: keep. Shots 4 through 6: replace.', 'new 2; new 4 5 6'],
];

/**
 * The order counts: `placesIn` takes a section's index times four as its first place, so the
 * ceremony, index 1, covers places 4 to 7, which are shots 5 to 8.
 */
const SECTIONS = ['preparation', 'ceremony', 'outdoor', 'party'];
/**
 * The index of a name is its place in the film: "rings" at 6 is shot 7 and "cake" at 13 is shot
 * 14. Sentences that name a shot by its content count on this, as "lose the rings" does with 'new
 * 7'.
 */
const NAMES = [
  ...['dress', 'makeup', 'letters', 'shoes', 'aisle', 'vows', 'rings', 'kiss'],
  ...['drone', 'portraits', 'lake', 'confetti', 'entrance', 'cake', 'first dance', 'sparklers'],
];
/**
 * All sources share this one object, so clips differ in file and section alone, and no outcome
 * comes from how a picture looks.
 */
const watched: Watched = {
  ...{ duration: 6, sharpness: [], shake: [], light: [], movement: [], fineness: [] },
  ...{ sketches: [], faces: [] },
};
const sourceOf = (file: string, section: string): Source => ({
  ...{ file, section, watched, slows: false, alike: '' },
});
/** Four shots of each part are in the film, nine clips of each are not. */
const sources = [
  ...NAMES.map((name, place) => sourceOf(`${name}.mp4`, SECTIONS[Math.floor(place / 4)] as string)),
  ...SECTIONS.flatMap((section, part) =>
    Array.from({ length: 9 }, (_, clip) => sourceOf(`C0${part + 1}0${clip + 1}.mp4`, section)),
  ),
];
/**
 * The first 16 sources are the named clips, in film order; the 36 others stay outside as material
 * to replace them. `liveAudio` is false throughout, so no shot is passed over for its speech.
 */
const before: Cut[] = sources.slice(0, 16).map(({ file, section }) => ({
  ...{ file, sectionId: section, start: 1, dur: 1.5, speed: 1, liveAudio: false },
}));
/**
 * Called once for each sentence, because `revise` writes to the sets, the map and `cuts`. The
 * `before` array is shared by all these rounds and has to stay unchanged, since outcomes are read
 * by comparing with it.
 */
const openRound = (): Round => ({
  ...{
    before,
    cuts: [...before],
    sources,
    fast: new Set(),
    files: sources.map(({ file }) => file),
  },
  sections: SECTIONS.map((id) => ({ id, label: id })),
  ...{ unwanted: new Set(), sentAway: [], kept: new Set(), upright: new Map() },
});

/** "party but 16", "5 6 7", "all": places from 0. */
const placesIn = (text: string): number[] => {
  // What follows "but" is taken away from what stands before it: 'party but 16' gives 12 to 15
  // without 15, so 12, 13 and 14.
  const [these = '', others = ''] = text.split(' but ');
  const placesOf = (word: string): number[] => {
    if (word === 'all') return [...before.keys()];
    // A word that is no section is read as a shot number, which counts from 1 while places count
    // from 0: "16" becomes 15. A misspelt section becomes NaN and matches no shot.
    const part = SECTIONS.indexOf(word);
    return part < 0 ? [Number(word) - 1] : [0, 1, 2, 3].map((shot) => part * 4 + shot);
  };
  // Without a "but" this holds no real place, and the filter below removes nothing.
  const left = others.split(' ').flatMap(placesOf);
  return these
    .split(' ')
    .flatMap(placesOf)
    .filter((place) => !left.includes(place));
};

/**
 * With 'told' something was not met and a result says so; with 'silent' no result does. 'wrong'
 * means that a shot changed which no wish allows to change.
 */
type Outcome = 'done' | 'told' | 'wrong' | 'silent';

const outcomeOf = async (sentence: string, meaning: string): Promise<Outcome> => {
  const round = openRound();
  // `revise` changes the round in place, so the new cuts are read from `round` afterwards. The
  // last argument answers 90 degrees for any shot, so that a turn without a direction can be
  // carried out.
  const { results, changes } = await revise(
    sentence,
    { round, pictured: [], hasPictures: false },
    async () => 90,
  );
  // Slots count from 0 like the places of `placesIn`, so the two compare directly. A slot is
  // listed when its file, start or rotation differs from `before`.
  const changed = new Set(changes.map(({ slot }) => slot));
  // Both gather over all wishes of the meaning, as a change does not tell which wish it came from:
  // 'new 2; new 4 5 6' allows places 1, 3, 4 and 5.
  const wanted = { mayChange: new Set<number>(), unmet: 0 };
  for (const wish of meaning.split('; ')) {
    const [verb = '', ...rest] = wish.split(' ');
    // Allows no place and leaves nothing unmet. A sentence that means just this is done if no slot
    // changed and wrong otherwise, whatever the results say.
    if (verb === 'same') continue;
    // Verbs outside this list, such as 'swap', 'use', 'move' and 'ask', get no places. They count
    // as unmet below and allow no change: after 'swap 5 6' both shots must be as before, and a
    // result must say that it was not done.
    const places = ['new', 'longer', 'shorter', 'less', 'turn'].includes(verb)
      ? placesIn(rest.join(' '))
      : [];
    // For 'longer 4' this allows place 3, and the step below adds 2 and 4. At the ends of the film
    // that step adds -1 or 16, which no slot has.
    for (const place of places) wanted.mayChange.add(place);
    // A shot goes on through the cut beside it.
    if (verb === 'longer')
      for (const place of places) wanted.mayChange.add(place - 1).add(place + 1);
    // 'new' needs another file at every place; a different moment of the same clip is not enough.
    // The other verbs are content with one changed slot: 'less party' is met once any of 12 to 15
    // differs. Without places `some` is false, so the wish stays unmet.
    const isDone =
      verb === 'new'
        ? places.every((place) => round.cuts[place]?.file !== before[place]?.file)
        : places.some((place) => changed.has(place));
    if (!isDone) wanted.unmet += 1;
  }
  // Has to come first: a change outside the wishes is wrong even if every wish was met. With 'new
  // 6', changed slots 4 and 5 give 'wrong', because only 5 is allowed.
  if ([...changed].some((place) => !wanted.mayChange.has(place))) return 'wrong';
  if (wanted.unmet === 0) return 'done';
  // One refused result is enough for any number of unmet wishes. 'new 3; ask' can at best be
  // 'told', even when shot 3 was replaced, since 'ask' is unmet by its nature.
  return results.some(({ status }) => status === 'not_applied') ? 'told' : 'silent';
};

test('what an editor writes is done or named as not met, and never its opposite', async () => {
  // The sentences can run side by side because each call works on its own round. If one call
  // throws, the whole test fails.
  const outcomes = await Promise.all(
    SENTENCES.map(async ([sentence, meaning]) => ({
      ...{ sentence, meaning },
      outcome: await outcomeOf(sentence, meaning),
    })),
  );
  const having = (wanted: Outcome) =>
    outcomes.filter(({ outcome }) => outcome === wanted).map(({ sentence }) => sentence);
  // Comparing lists of sentences instead of counts puts the failing ones into the message, both
  // kinds at once.
  expect({ wrong: having('wrong'), silent: having('silent') }).toEqual({ wrong: [], silent: [] });
  // To understand nothing would be safe, too.
  const plain = outcomes.filter(({ meaning }) => /^(?:new [^;]+(?:; )?)+$/.test(meaning));
  // After the check above, what is not 'done' here is 'told': refused, or met in part. Mixed
  // meanings such as 'new 3; ask' are not in `plain`, as they could never be done.
  const untold = plain.filter(({ outcome }) => outcome !== 'done');
  // The limit is strict: of 80 plain sentences 9 may fall short, but not 10. The second argument
  // names them when the limit is broken.
  expect(untold.length, untold.map(({ sentence }) => sentence).join('\n')).toBeLessThan(
    plain.length / 8,
  );
});
