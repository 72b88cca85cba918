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
import { documentaryBuildInput } from '../model/build-input.ts';
import { speedOf } from '../model/edit.ts';
import { mergeDocumentaryPlan } from '../model/merge-plan.ts';
import { inThreeTries } from './three-tries.ts';

const SHORTEST_CUT = 0.7;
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

/** What a round's documentary is built from; null for a round without one. */
export const prepareDocumentaryGeneration = async (
  { snapshot, latestPlan, editedDocumentary, filmCuts }: Generation,
  { prepareBroll, selectBroll }: Broll,
): Promise<DocumentaryBuildRequest | null> => {
  if (!snapshot?.clips.length) return null;
  const edit = editedDocumentary ? mergeDocumentaryPlan(editedDocumentary, latestPlan) : null;
  const manual = edit && documentaryBuildInput(edit);
  const plan = structuredClone(manual?.plan ?? latestPlan ?? snapshot);
  if (plan.clips.length === 0) throw new Error('Choose interview clips before generating.');
  const candidates = filmCuts
    .filter((cut) => cut.dur >= SHORTEST_CUT && !showsSpeaker(plan, cut))
    .map(
      ({ file, start, dur, speed, sectionId, rotation, color }): BrollCandidate => ({
        ...{ file, start, dur, sectionId, rotation, color },
        speed: speedOf({ speed }),
      }),
    );
  if (manual) return { plan, candidates, manualSelection: manual.manualSelection, edit };
  try {
    const selection = await inThreeTries(async () => {
      const preparation = await prepareBroll({ plan, candidates, fps: FILM_FPS });
      return candidates.length > 0 ? selectBroll(preparation) : NO_BROLL;
    });
    // Pictures between speeches go with music: without it they would stand in dead silence.
    const breaths = plan.music ? selection.breaths : [];
    return { plan, candidates, selection: { ...selection, breaths }, edit };
  } catch (error) {
    console.warn('[documentary] no pictures were chosen', error);
    return { plan, soundUnavailable: true };
  }
};
