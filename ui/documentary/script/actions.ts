import type { PointerEvent } from 'react';
import type { SpeechClip } from '../../../common/films/documentary.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { ScriptClip } from '../../../common/films/script.ts';
import { isSameList } from '../../shared/is-same-list.ts';
import type { Place } from '../../shared/place.ts';
import { undoRedoShortcut } from '../../shared/undo-redo-shortcut.ts';
import { clipSourceWords } from '../model/words.ts';
import {
  addClip,
  resetFile,
  restoreClip,
  type ScriptChange,
  sendClipBack,
  shortenClip,
  stepClip,
  toggleClip,
} from './model/changes.ts';
import { moveIdBefore, sortByOrder } from './model/order.ts';
import type { Script } from './script.ts';
import { sampleClips } from './viewer/model/sample-excerpts.ts';
import type { ViewerClip } from './viewer/model/viewer-clip.ts';

/** What the user does in the script's windows. */

const idsOf = (clips: { id: string }[]): string[] => clips.map(({ id }) => id);
const listed = ({ lists }: Script): string[] => idsOf(lists.getState().list);

export const toggle = (script: Script, clip: ScriptClip): void =>
  script.change(toggleClip(clip, script.lists.getState().offered.has(clip.id)));

export const addFromTranscript = (script: Script, clip: ScriptClip): void => {
  // A recorder that is chosen later may understand other words: of those the text could not be shortened.
  const { map } = script.speech.state.getState();
  const words = clip.words?.length ? clip.words : clipSourceWords(clip, map?.files ?? []);
  script.change(addClip({ ...clip, words }, listed(script)));
  script.view.setState({ shown: clip.id });
};

const play = ({ playing, view }: Script, clip: ScriptClip): void => {
  view.setState({ hasMonitor: true });
  void playing.load(clip, true);
};

/** Pauses what the viewer holds, or goes on with it. */
export const toggleHeld = ({ playing, view }: Script): void => {
  view.setState({ hasMonitor: true });
  playing.control.current?.toggle();
};

export const togglePlaying = (script: Script, clip: ScriptClip): void => {
  if (script.playing.report.getState().id === clip.id) toggleHeld(script);
  else play(script, clip);
};

export const toggleMonitor = ({ playing, view }: Script): void => {
  const { hasMonitor } = view.getState();
  if (hasMonitor) playing.pause();
  view.setState({ hasMonitor: !hasMonitor });
};

/** What is read in the transcript is no clip of the script. */
export const playWords = (script: Script, clip: SpeechClip): void =>
  play(script, { ...clip, id: JSON.stringify([clip.path, clip.start, clip.end]) });

/** So much of a clip is shown: where the page cannot play its file, a preview is made of it. */
const LONGEST_LOOK = 20;

/** Shows a clip of the page in the monitor, unless one of the script is there. */
export const showPointed = (
  { view, playing }: Script,
  { path, name, duration }: FootageFile,
): void => {
  const { clip, loading } = playing.state.getState();
  const isFree = loading === null && (!clip || clip.id === clip.path);
  if (!view.getState().hasMonitor || !isFree || clip?.id === path) return;
  const ranges = [{ start: 0, end: Math.min(duration || LONGEST_LOOK, LONGEST_LOOK) }];
  void playing.load({ id: path, path, name, text: '', ranges }, false);
};

const unloadWhere = ({ playing }: Script, isGone: (clip: ViewerClip) => boolean): void => {
  const { clip } = playing.state.getState();
  if (clip && isGone(clip)) playing.unload();
};

/** Its words are selected on their card, where they can be taken from anew. */
export const sendBack = (script: Script, clip: ScriptClip): void => {
  script.change(sendClipBack(clip));
  unloadWhere(script, ({ id }) => id === clip.id);
  script.view.setState({ tab: 'transcript', reveal: { clip } });
};

export const resetTranscript = (script: Script, path: string, place: Place): void => {
  script.change(resetFile(path, place, script.lists.getState().known));
  unloadWhere(script, (clip) => clip.path === path);
};

/** What is heard follows the words, without starting by itself. */
const reload = ({ playing, lists }: Script, id: string): void => {
  const clip = lists.getState().list.find((other) => other.id === id);
  if (clip && playing.state.getState().clip?.id === id) void playing.load(clip, false);
};

export const shorten = (script: Script, clip: ScriptClip): void => {
  script.change(shortenClip(clip));
  reload(script, clip.id);
};

export const restore = (script: Script, id: string): void => {
  script.change(restoreClip(id));
  reload(script, id);
};

/** Past its neighbour above or below. */
export const moveByKey = (script: Script, id: string, by: 1 | -1): void =>
  script.change(stepClip(id, by, listed(script)));

const putInOrder =
  (list: 'order' | 'sampleOrder', before: string[], after: string[]): ScriptChange =>
  (script) =>
    isSameList(before, after) ? script : { ...script, [list]: after };

export const grabClip = (script: Script, press: PointerEvent, clip: ScriptClip): void =>
  script.drag.begin(press, clip, (target) => {
    const before = listed(script);
    script.change(putInOrder('order', before, moveIdBefore(before, clip.id, target)));
  });

export const grabSample = (script: Script, press: PointerEvent, clip: ScriptClip): void =>
  script.drag.begin(press, clip, (target) => {
    const before = idsOf(sortByOrder(sampleClips, script.state.getState().sampleOrder));
    script.change(putInOrder('sampleOrder', before, moveIdBefore(before, clip.id, target)));
  });

export const pressKey = (script: Script, event: KeyboardEvent): void => {
  // A text that is only read has nothing of its own to take back.
  const inText = (event.target as Partial<HTMLTextAreaElement>).readOnly;
  const direction = undoRedoShortcut(event, { inText });
  if (direction && script.step(direction)) event.preventDefault();
};
