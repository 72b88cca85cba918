import type { BrollRequest } from '../../../common/bridge/documentary.ts';
import type {
  BrollCandidate,
  BrollPreparation,
  BrollSelection,
  DocumentaryBuildRequest,
  DocumentaryEdit,
  DocumentaryPlan,
} from '../../../common/films/documentary.ts';
import { FILM_FPS } from '../../../common/films/frame-rate.ts';
import type { RoundPick } from '../../../common/films/rounds.ts';
import type { HeardFile } from '../../../common/films/sound-map.ts';
import { documentaryBuildInput } from '../model/build-input.ts';
import { speedOf } from '../model/edit.ts';
import { mergeDocumentaryPlan } from '../model/merge-plan.ts';
import { inThreeTries } from './three-tries.ts';

const SHORTEST_CUT = 0.7;
/** A pause between two speeches has no picture with fewer. */
const SHOTS_IN_PAUSE = 3;
/** So many seconds before and after its words a speech's camera still looks at who speaks. */
const AROUND_SPEECH = 300;
const NO_BROLL: BrollSelection = { breaths: [], overlays: [] };

export type FilmCut = Pick<
  RoundPick,
  'file' | 'start' | 'dur' | 'speed' | 'sectionId' | 'rotation' | 'color'
>;

interface Generation {
  /** What the film was asked for with. */
  snapshot: DocumentaryPlan | null;
  latestPlan?: DocumentaryPlan | null;
  /** As the board shows it. */
  editedDocumentary?: DocumentaryEdit | null;
  filmCuts: FilmCut[];
  /** What is said in the footage, as far as it is known. */
  heard?: HeardFile[];
}

interface Broll {
  prepareBroll: (input: BrollRequest) => Promise<BrollPreparation>;
  selectBroll: (preparation: BrollPreparation) => Promise<BrollSelection>;
}

/** Between or over the speeches, someone who speaks in them would move the lips without a word. */
const showsSpeaker = ({ clips }: DocumentaryPlan, { file, start }: FilmCut): boolean =>
  clips.some(
    ({ path, ranges }) =>
      path === file &&
      ranges.some(
        (range) => start > range.start - AROUND_SPEECH && start < range.end + AROUND_SPEECH,
      ),
  );

type Spoken = ReadonlyMap<BrollCandidate, number>;

/** For how many seconds of each cut somebody speaks. */
const spokenIn = (cuts: BrollCandidate[], heard: HeardFile[]): Spoken => {
  const files = new Map(heard.map(({ path, utterances = [] }) => [path, utterances]));
  const secondsIn = ({ file, start, dur, speed }: BrollCandidate): number =>
    (files.get(file) ?? [])
      .map((said) => Math.min(start + dur * speed, said.end) - Math.max(start, said.start))
      .reduce((total, shared) => total + Math.max(0, shared), 0);
  return new Map(cuts.map((cut) => [cut, secondsIn(cut)]));
};

/** Those without speech; where they are too few for the pauses, also those with the least of it. */
const quietest = (spoken: Spoken, { clips, music }: DocumentaryPlan): BrollCandidate[] => {
  const wanted = music ? SHOTS_IN_PAUSE * (clips.length - 1) : 0;
  const byQuiet = [...spoken].toSorted(([, one], [, other]) => one - other);
  const kept = new Set(
    byQuiet.flatMap(([cut, seconds], place) => (seconds === 0 || place < wanted ? cut : [])),
  );
  return [...spoken.keys()].filter((cut) => kept.has(cut));
};

/** What a round's documentary is built from; null for a round without one. */
export const prepareDocumentaryGeneration = async (
  { snapshot, latestPlan, editedDocumentary, filmCuts, heard = [] }: Generation,
  { prepareBroll, selectBroll }: Broll,
): Promise<DocumentaryBuildRequest | null> => {
  if (!snapshot?.clips.length) return null;
  const edit = editedDocumentary ? mergeDocumentaryPlan(editedDocumentary, latestPlan) : null;
  const manual = edit && documentaryBuildInput(edit);
  const plan = structuredClone(manual?.plan ?? latestPlan ?? snapshot);
  if (plan.clips.length === 0) throw new Error('Choose interview clips before generating.');
  const cuts = filmCuts
    .filter((cut) => cut.dur >= SHORTEST_CUT && !showsSpeaker(plan, cut))
    .map(
      ({ file, start, dur, speed, sectionId, rotation, color }): BrollCandidate => ({
        ...{ file, start, dur, sectionId, rotation, color },
        speed: speedOf({ speed }),
      }),
    );
  const spoken = spokenIn(cuts, heard);
  const candidates = quietest(spoken, plan);
  if (manual) return { plan, candidates, manualSelection: manual.manualSelection, edit };
  try {
    const selection = await inThreeTries(async () => {
      const preparation = await prepareBroll({ plan, candidates, fps: FILM_FPS });
      return candidates.length > 0 ? selectBroll(preparation) : NO_BROLL;
    });
    // Pictures between speeches go with music: without it they would stand in dead silence.
    const breaths = plan.music ? selection.breaths : [];
    const { overlays = [] } = selection;
    const speakers = candidates.map((cut) => Boolean(spoken.get(cut)));
    // Over a speech, the lips of another speaker would seem to say it.
    const silent = overlays.filter(({ candidate }) => !speakers[candidate]);
    return { plan, candidates, selection: { ...selection, breaths, overlays: silent }, edit };
  } catch (error) {
    console.warn('[documentary] no pictures were chosen', error);
    return { plan, soundUnavailable: true };
  }
};
