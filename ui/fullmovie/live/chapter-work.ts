import type { LiveChapterRequest } from '../../../common/bridge/live-chapters.ts';
import type { LiveChapterResult } from '../../../common/films/live-chapter.ts';
import { liveSourceFiles } from '../../../common/films/live-source-plan.ts';
import { desktopBridge } from '../../bridge.ts';
import type { FilmWork } from '../model/hand-over.ts';

/** Has the back-end prepare a Live chapter; the work ends with its signal, not with who shows it. */
export const prepareLive = async (
  request: Omit<LiveChapterRequest, 'key'>,
  { signal, onProgress }: FilmWork,
): Promise<LiveChapterResult> => {
  const bridge = desktopBridge();
  const key = crypto.randomUUID();
  const cancel = () => void bridge?.cancelLiveChapter(key);
  const stop = bridge?.onLiveChapterProgress((event) => {
    if (event.key === key) onProgress(event.pct);
  });
  signal.addEventListener('abort', cancel);
  try {
    const reply = await bridge?.prepareLiveChapter({ ...request, key });
    signal.throwIfAborted();
    if (!reply?.ok) throw new Error(reply?.error || 'This chapter could not be prepared.');
    const { ok: _ok, ...result } = reply;
    return result;
  } finally {
    stop?.();
    signal.removeEventListener('abort', cancel);
  }
};

/** Without which a prepared chapter has no film: its recorders were mixed into sounds of its own. */
export const neededFiles = ({ preparedFiles, audio, outputDir }: LiveChapterResult): string[] => {
  const sounds = audio.flatMap(({ file }) => (file.startsWith(outputDir) ? [] : file));
  return [...new Set([...preparedFiles.map(({ path }) => path), ...sounds])];
};

/** One film of a prepared chapter. */
export const renderLive = async (
  prepared: LiveChapterResult,
  work: FilmWork,
): Promise<LiveChapterResult & { moviePath: string }> => {
  const { preparedFiles } = prepared;
  const sources = preparedFiles.length > 0 ? preparedFiles : liveSourceFiles(prepared);
  const made = await prepareLive({ files: sources.map(({ path }) => path), prepared }, work);
  const { moviePath } = made;
  if (!moviePath) throw new Error('The video could not be prepared.');
  return { ...made, moviePath };
};
