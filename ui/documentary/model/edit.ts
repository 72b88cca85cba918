/*
 * Reads a built round as an editable documentary and answers small questions about its items. An
 * edit already kept with the round is used as it is; otherwise one is derived from the plan, each
 * speech followed by the shots of its breath. The derived ids come from positions, and overlays
 * refer to their speech by the same ids, so the two must be formed alike.
 */
import type {
  BuiltDocumentary,
  CoverShot,
  DocumentaryEdit,
  DocumentaryItem,
} from '../../../common/films/documentary.ts';

/** Seconds of its source that a shot shows. */
export const shotSpan = ({ start, dur, speed }: CoverShot): { start: number; end: number } => ({
  start,
  end: start + dur * speedOf({ speed }),
});

/**
 * Missing, zero, negative and NaN speeds count as 1, so callers may divide by the result.
 */
export const speedOf = ({ speed }: Pick<CoverShot, 'speed'>): number =>
  speed && speed > 0 ? speed : 1;

/** The documentary of a round, as the board changes it; null for a round without one. */
export const documentaryEditFromDraft = (
  built: BuiltDocumentary | null | undefined,
): DocumentaryEdit | null => {
  const { plan, edit, breaths = [], overlays = [] } = built ?? {};
  if (!plan?.clips?.length) return null;
  if (edit?.version === 1) return edit;
  const items = plan.clips.flatMap((clip, index): DocumentaryItem[] => [
    { kind: 'speech', id: `speech-${index}`, clip, original: clip },
    ...breaths
      .filter(({ afterClip }) => afterClip === index)
      .flatMap(({ shots }) => shots)
      .map(
        (shot, place): DocumentaryItem => ({
          kind: 'broll',
          id: `broll-${index}-${place}`,
          shot: { ...shot, sourceStart: shot.start, sourceEnd: shotSpan(shot).end },
        }),
      ),
  ]);
  return {
    version: 1,
    sourcePlan: plan,
    music: plan.music,
    types: plan.types ?? ['Interviews'],
    recorders: plan.recorders ?? [],
    items,
    overlays: overlays.map((overlay) => ({
      ...overlay,
      speechId: `speech-${overlay.speechIndex}`,
    })),
  };
};

/** Every file that an item needs. */
export const documentaryItemFiles = (item: DocumentaryItem): string[] =>
  (item.kind === 'speech' ? [item.clip.path, item.clip.audioPath] : [item.shot.file]).filter(
    (path): path is string => Boolean(path),
  );

export const documentaryItemOffline = (
  item: DocumentaryItem,
  offline: ReadonlySet<string>,
): boolean => {
  const files = documentaryItemFiles(item);
  // An item that names no file counts as offline; otherwise one offline file is enough.
  return files.length === 0 || files.some((path) => offline.has(path));
};
