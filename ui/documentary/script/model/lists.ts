import type { TranscriptWord } from '../../../../common/films/documentary.ts';
import type { FootageFile } from '../../../../common/films/footage.ts';
import type { ScriptClip, ScriptState } from '../../../../common/films/script.ts';
import type { SpokenFile, SpokenMap } from '../../../../common/films/sound-map.ts';
import { baseName } from '../../../shared/base-name.ts';
import { type Excerpt, utteranceClips } from '../../model/excerpts.ts';
import { snapClipToWords } from '../../model/transcript-view.ts';
import { clipFromWordSelection, clipSourceWords, wordsText } from '../../model/words.ts';
import { sortByOrder } from './order.ts';

/** What of the film's speech can be in a script. */
export interface KnownSpeech {
  files: SpokenFile[];
  paths: ReadonlySet<string>;
  options: ScriptClip[];
  /** Proposed earlier, or just said. */
  others: ScriptClip[];
}

/** A clip as the film plays it. */
export interface CutClip extends ScriptClip {
  name: string;
  /** Of the clip before it was shortened. */
  words: TranscriptWord[];
}

export interface ScriptLists {
  /** Ids of what the service proposes. */
  options: string[];
  /** What the list of the script has even when it is not selected. */
  offered: ReadonlySet<string>;
  known: ScriptClip[];
  list: CutClip[];
  /** What goes into the film, in the list's order. */
  selected: CutClip[];
}

/** What is proposed for the film's sound type, and not selected. */
export const waitingClips = ({ options, list, selected }: ScriptLists): CutClip[] =>
  list.filter((clip) => options.includes(clip.id) && !selected.includes(clip));

const withIds = (excerpts: Excerpt[]): ScriptClip[] =>
  excerpts.map((clip) => ({ ...clip, id: JSON.stringify([clip.path, clip.start, clip.end]) }));

interface Speech {
  map: SpokenMap | null;
  options: Excerpt[] | null;
  history: Excerpt[];
}

export const knownSpeech = (
  { map, options, history }: Speech,
  footage: FootageFile[],
): KnownSpeech => ({
  files: map?.files ?? [],
  paths: new Set(footage.map(({ path }) => path)),
  options: withIds(options ?? []),
  others: [...(map ? utteranceClips(map, footage) : []), ...withIds(history)],
});

/**
 * A clip with all that its text says, and nothing else: the words may have been timed anew since it
 * was shortened.
 */
const playedClip = (clip: ScriptClip, words: TranscriptWord[], files: SpokenFile[]): ScriptClip => {
  // Whole, as it was chosen: moved by milliseconds, the board would take it for other speech, and give
  // up what was changed of it there.
  if (clip.words?.length && wordsText(clip.words) === clip.text) return clip;
  const chosen = clip.wordIndices?.flatMap((place) => words[place] ?? []) ?? [];
  const isSame = chosen.length > 0 && wordsText(chosen) === clip.text;
  return (isSame && clipFromWordSelection(clip, words, chosen)) || snapClipToWords(clip, files);
};

type Cut = { clip: CutClip; edit: unknown; files: SpokenFile[] };

/** A clip of which nothing changed stays the same object: its card is not drawn again. */
const cuts = new WeakMap<ScriptClip, Cut>();

const cutClip = (clip: ScriptClip, { edits }: ScriptState, files: SpokenFile[]): CutClip => {
  const edit = edits[clip.id];
  const known = cuts.get(clip);
  if (known?.edit === edit && known?.files === files) return known.clip;
  const file = files.find(({ path }) => path === clip.path);
  // A script of an earlier day knows what its clips were before they were shortened.
  const words = clip.words?.length ? clip.words : clipSourceWords(clip, files);
  const cut: CutClip = {
    ...playedClip({ ...clip, ...edit }, words, files),
    // Recorders come and go after a clip was chosen.
    ...(file && { audioPath: file.audioPath, recorderSync: file.recorderSync }),
    name: clip.name || baseName(clip.path),
    words,
  };
  cuts.set(clip, { clip: cut, edit, files });
  return cut;
};

const lettersOf = (text: string): string => text.toLowerCase().replace(/[^\p{L}\d]+/gu, ' ');

/** A recorder that is chosen later tells other times for the same words. */
const isHeldBy = (option: ScriptClip, held: ScriptClip[]): boolean => {
  const { path, text, start = 0, end = 0 } = option;
  const shared = held
    .filter((clip) => clip.path === path)
    .map((clip) => Math.min(end, clip.end ?? 0) - Math.max(start, clip.start ?? 0));
  const covered = shared.reduce((total, seconds) => total + Math.max(0, seconds), 0);
  if (covered > (end - start) / 2) return true;
  return held.some((clip) => lettersOf(clip.text) === lettersOf(text));
};

export const scriptLists = (
  script: ScriptState,
  { files, paths, options, others }: KnownSpeech,
): ScriptLists => {
  const { selected, returned, dismissed, order } = script;
  const byId = (clips: ScriptClip[]) => new Map(clips.map((clip) => [clip.id, clip]));
  const proposed = byId(options);
  const added = returned.filter(({ id, path }) => paths.has(path) && !proposed.has(id));
  // What went back to the transcript is not proposed again either, however a recorder understands it.
  const fresh = options.filter(
    (option) => selected.includes(option.id) || !isHeldBy(option, added),
  );
  const offered = byId([...fresh, ...added]);
  const known = byId([...others, ...options, ...offered.values()]);
  const listed = byId([...offered.values(), ...selected.flatMap((id) => known.get(id) ?? [])]);
  for (const id of dismissed) listed.delete(id);
  const list = sortByOrder([...listed.values()], order).map((clip) => cutClip(clip, script, files));
  const chosen = new Set(selected);
  return {
    options: [...proposed.keys()],
    offered: new Set(offered.keys()),
    known: [...known.values()],
    list,
    selected: list.filter(({ id }) => chosen.has(id)),
  };
};
