/*
 * Turns a documentary edit into the input of a build: the speech clips in order, the cover shots
 * grouped by the speech they follow, and the overlays that still fit. Places are indexes into the
 * speech clips, and overlay times count speech alone, without the cover shots between. A rebuild
 * first gets an edit from the built film and then takes the same path.
 */
import type {
  Breath,
  BuiltDocumentary,
  DocumentaryBuildRequest,
  DocumentaryEdit,
  DocumentaryItem,
  DocumentaryPlan,
  SpeechOverlay,
} from '../../../common/films/documentary.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { clipRanges, clipSpeechDuration, documentaryClipKey } from './clips.ts';
import { documentaryEditFromDraft } from './edit.ts';

type SpeechItem = Extract<DocumentaryItem, { kind: 'speech' }>;

/** What the next film's documentary is built from. */
export interface DocumentaryBuildInput {
  plan: DocumentaryPlan;
  manualSelection: { breaths: Breath[]; overlays: SpeechOverlay[] };
}

const CLOSE = 0.001;

/** Pictures fit the speech they were laid over, and none that was trimmed since. */
const placeOverlay = (
  { sourcePlan }: DocumentaryEdit,
  speech: SpeechItem[],
  overlay: SpeechOverlay,
): SpeechOverlay[] => {
  // An overlay without a speech id falls back to the id that documentaryEditFromDraft gives by
  // position.
  const id = overlay.speechId ?? `speech-${overlay.speechIndex}`;
  const speechIndex = speech.findIndex((item) => item.id === id);
  const item = speech[speechIndex];
  if (!item) return [];
  const key = documentaryClipKey(item.original);
  const planned = sourcePlan.clips.find((clip) => documentaryClipKey(clip) === key);
  // Compares what the plan played with what is played now, so any change to the ranges drops the
  // overlay, while a changed text alone does not.
  if (!planned || !deepEqual(clipRanges(planned), clipRanges(item.clip))) return [];
  const { offset = 0, dur } = overlay;
  if (offset <= 0 || offset + dur > clipSpeechDuration(item.clip) + CLOSE) return [];
  // Counted anew because speeches may have moved: after clips of 4 and 6 seconds, an offset of 1.5
  // lands at 11.5.
  const before = speech
    .slice(0, speechIndex)
    .reduce((total, { clip }) => total + clipSpeechDuration(clip), 0);
  return [{ ...overlay, speechIndex, at: before + offset }];
};

export const documentaryBuildInput = (edit: DocumentaryEdit): DocumentaryBuildInput => {
  const { items, overlays, music, types, recorders } = edit;
  const speech: SpeechItem[] = [];
  const breaths: Breath[] = [];
  for (const item of items) {
    if (item.kind === 'speech') {
      speech.push(item);
      continue;
    }
    // Shots ahead of the first speech get -1. The order shot, speech, shot, shot gives one breath
    // at -1 and one at 0 with two shots.
    const afterClip = speech.length - 1;
    const last = breaths.at(-1);
    if (last?.afterClip === afterClip) last.shots.push(item.shot);
    else breaths.push({ afterClip, shots: [item.shot] });
  }
  if (speech.length === 0) throw new Error('Choose interview clips');
  const clips = speech.map(({ clip }) => ({ ...clip, ranges: clipRanges(clip) }));
  return {
    plan: { music, types, recorders, clips },
    manualSelection: {
      breaths,
      overlays: overlays.flatMap((overlay) => placeOverlay(edit, speech, overlay)),
    },
  };
};

/** For a film that is made again as it was. */
export const rebuildRequest = (
  built: BuiltDocumentary | null | undefined,
): DocumentaryBuildRequest | null => {
  const edit = documentaryEditFromDraft(built);
  return edit && { ...documentaryBuildInput(edit), edit };
};

/** All files that a film needs to open with its speech. */
export const speechFiles = (request: DocumentaryBuildRequest | null): string[] => {
  const { plan, manualSelection } = request ?? {};
  const { breaths = [], overlays = [] } = manualSelection ?? {};
  const shots = [...breaths.flatMap((breath) => breath.shots), ...overlays];
  const files = [
    ...(plan?.clips ?? []).flatMap(({ path, audioPath }) => [path, audioPath]),
    ...shots.map(({ file }) => file),
    plan?.music,
  ];
  // Sound paths and music may be absent or empty, and several clips often share a file, so each
  // path is listed once.
  return [...new Set(files.filter((file) => typeof file === 'string' && file !== ''))] as string[];
};
