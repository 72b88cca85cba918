/*
 * Applies what an editor wrote before the film was made to the shots already cast, and reports
 * what became of it. The shots are rewritten as cuts of a round, so that wishes are read and
 * granted by the same code as notes on a round. That round is the shared state: each wish acts on
 * what the ones before it left. Afterwards only replaced cuts become shots again, matched by their
 * place in the film.
 */
import { readFile } from 'node:fs/promises';
import type { PreferenceReport } from '../../../common/films/documentary.ts';
import type { Shot } from '../../cutting/casting.ts';
import type { Footage } from '../../footage/job-footage.ts';
import { footageFor, type Source } from '../../footage/moments.ts';
import { rate } from '../../footage/watching.ts';
import type { Job } from '../../jobs/job.ts';
import { listOf, recordOf } from '../../requests/fields.ts';
import type { Files } from '../../storage/files.ts';
import { readBrollWishes, reportWish } from '../documentary/broll-wishes.ts';
import { grant } from './revisions/granting.ts';
import { roundOf, sectionsOf } from './revisions/open-round.ts';
import { type Cut, footageOf, type Round } from './revisions/round.ts';
import { readWishes, type Wish } from './revisions/wishes.ts';

/** What an editor wrote before the film was made; it is read as notes on a round are. */

export const preferencesKey = (account: string, id: string): string =>
  `preferences/${account}/${id}.json`;

/**
 * The id becomes part of a storage key, so both ends are anchored: no slash or dot can get into
 * the path.
 */
const ID = /^preferences_[0-9a-f]+$/;

export type FilmWishes = { text: string; hasPictures: boolean };

export const readFilmWishes = async (
  { owner, settings }: Job,
  files: Files,
): Promise<FilmWishes> => {
  const id = settings.preferencesId;
  if (typeof id !== 'string' || !ID.test(id)) return { text: '', hasPictures: false };
  // Only a failed read falls back to an empty record; stored text that is not JSON rejects, and
  // the job with it.
  const stored = await readFile(files.path(preferencesKey(owner, id)), 'utf8').catch(() => '{}');
  const { text, images } = recordOf(JSON.parse(stored));
  return { text: typeof text === 'string' ? text : '', hasPictures: listOf(images).length > 0 };
};

const cutOf = ({ slot, moment }: Shot): Cut => {
  const dur = slot.end - slot.start;
  // Less footage than the slot lasts means half speed: a slot of 3 seconds keeps a dur of 3, with
  // speed 0.5.
  const isSlow = footageFor(moment.source, dur) < dur;
  return {
    ...{ file: moment.source.file, start: moment.start, dur, speed: isSlow ? 0.5 : 1 },
    ...{ sectionId: moment.source.section, liveAudio: false },
  };
};

/** The moment around a cut that came in. */
const shotOf = ({ slot }: Shot, cut: Cut, source: Source): Shot => {
  const length = footageFor(source, slot.end - slot.start);
  const latest = source.watched.duration - length;
  // The middle of the cut stays where it was, then the start is held inside the source. A cut from
  // 4 to 6 with a length of 3 starts at 3.5; in a source of 6 seconds, latest is 3 and wins.
  const start = Math.max(0, Math.min(cut.start - (length - footageOf(cut)) / 2, latest));
  const end = start + length;
  return { slot, moment: { ...rate(source.watched, start, end), source, start, end } };
};

/** Nobody has seen a shot of the film yet: a wish about some of them means nothing. */
const isAboutFilm = (wish: Wish): boolean =>
  ['without', 'none', 'more', 'less'].includes(wish.kind) ||
  ((wish.kind === 'longer' || wish.kind === 'shorter' || wish.kind === 'keep') && !wish.isNamed);

const follow = (round: Round, text: string): PreferenceReport[] => {
  const wishes = readWishes(text, { round, pictured: [], hasPictures: false });
  // Unwanted files are all noted before the first wish is granted, so an early wish already meets
  // what a later sentence rules out.
  for (const wish of wishes)
    if (wish.kind === 'without') for (const file of wish.files) round.unwanted.add(file);
  // Undefined leaves the verdict to reportWish below; true and false are final.
  const granted = wishes.map((wish) => {
    if (!isAboutFilm(wish)) return undefined;
    if (wish.kind === 'without' && round.cuts.every(({ file }) => !wish.files.includes(file)))
      return true;
    return grant(round, wish).reason === '';
  });
  const shown = new Set(
    round.cuts.flatMap(({ file }) => round.sources.find((own) => own.file === file)?.section ?? []),
  );
  const parts = round.sections.map(({ id }) => id);
  return wishes.flatMap(({ request }, place) =>
    readBrollWishes(request, parts).map((wish) => {
      // "Show the ceremony" asks for what a film has anyway.
      const isMet = granted[place] ?? reportWish(wish, shown).status === 'applied';
      return { request, kind: wish.kind, status: isMet ? 'applied' : 'unavailable' };
    }),
  );
};

/** Changes the shots as the film was wished for, and tells what became of each wish. */
export const followFilmWishes = (
  { text, hasPictures }: FilmWishes,
  job: Job,
  { shots, footage, sources }: { shots: Shot[]; footage: Footage[]; sources: Source[] },
): { shots: Shot[]; reports: PreferenceReport[] } => {
  const before = shots.map(cutOf);
  const round = roundOf(before, sectionsOf(job, before), { footage, sources });
  const reports = follow(round, text);
  if (hasPictures)
    reports.push({ request: 'Attached pictures', kind: 'other', status: 'unavailable' });
  return {
    reports,
    shots: shots.map((shot, place) => {
      const cut = round.cuts[place] as Cut;
      const source = sources.find(({ file }) => file === cut.file);
      // Identity tells which cuts were replaced: an untouched shot keeps its own moment and
      // rating.
      return cut === before[place] || !source ? shot : shotOf(shot, cut, source);
    }),
  };
};
