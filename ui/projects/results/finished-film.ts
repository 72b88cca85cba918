/*
 * Sends a finished film on: by mail, or as a timeline for Premiere. openInPremiere first clears
 * the last failure and looks for replaced source files, then has the timeline made from the
 * service's clip list if the job has one, else from the film's own folder. Errors thrown on either
 * way end in its catch, which prefers naming missing files to repeating the error.
 */
import { errorMessage } from '../../../common/coded-error.ts';
import { type MadeFilm, sourcesOf } from '../../../common/films/made-film.ts';
import type { SelectedClipRow } from '../../../common/films/selected-clips.ts';
import type { WrittenFilm } from '../../../common/films/written-film.ts';
import { desktopBridge } from '../../bridge.ts';
import { addToast, dismissToast } from '../../kit/toasts.tsx';
import { LONGEST_LOOK_MS } from '../../media/files-online.ts';
import { missingFiles } from '../../media/missing-files.ts';
import { findReplaced } from '../../media/offline-files.ts';
import { tellOffline } from '../../media/relink.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { baseName } from '../../shared/base-name.ts';
import { fileManager } from '../../shared/file-manager.ts';
import { isWebAddress } from '../../shared/local-film.ts';
import { revealInFolder } from './reveal.ts';

/** What can be done with a film that a run has finished. */

let failure: number | undefined;

/** Until it is closed, or tried again. */
const tellFailure = (message: string): void => {
  // Only the latest notice is remembered, for openInPremiere to take down when it is tried again.
  failure = addToast({ message, type: 'error', durationMs: Infinity });
};

export interface FinishedFilm {
  /** A file of this computer, or the service's address. */
  resultPath: string;
  cloudJob: CloudJob | null;
  made: MadeFilm;
}

const SUBJECT = 'Your wedding film is ready 🎬';

/** By mail when the service has it; a file has to be attached by hand. */
export const sendFilm = (film: string, written?: WrittenFilm | null): void => {
  // Encoding keeps a “&” or “?” in the film's address from being read as part of the mailto link.
  const body = encodeURIComponent(`${SUBJECT}\nWatch it here: ${film}`);
  const mail = `mailto:?subject=${encodeURIComponent(SUBJECT)}&body=${body}`;
  if (isWebAddress(film)) void desktopBridge()?.openExternal(mail);
  else revealInFolder(written ?? film);
};

export const hasTimeline = ({ resultPath, cloudJob }: FinishedFilm): boolean =>
  !isWebAddress(resultPath) || Boolean(cloudJob?.selectedClipsUrl);

const openServiceTimeline = async (made: MadeFilm, url: string): Promise<void> => {
  const bridge = desktopBridge();
  const list = await bridge?.fetchJson(url);
  // Also reached without a bridge or when the data is no list; both are told as “unknown error”.
  // Returning instead of throwing keeps this message from being replaced by the search for missing
  // files.
  if (!list?.ok || !Array.isArray(list.data)) {
    const reason = (list && !list.ok && list.error) || 'unknown error';
    return tellFailure(`Couldn't load clip list: ${reason}`);
  }
  const clips = (list.data as SelectedClipRow[]).map((clip) => ({
    ...clip,
    file: made.clips[baseName(clip.file)] ?? clip.file,
  }));
  const opened = await bridge?.openTimelineInEditor({
    clips,
    format: 'xmeml',
    editor: 'premiere',
    songs: made.songs,
  });
  // Thrown so that openInPremiere can check whether missing files are behind it.
  if (opened?.ok === false) throw new Error(opened.error);
  if (!opened?.opened)
    addToast({
      message: `Timeline saved: shown in ${fileManager()} — import it via File → Import`,
      durationMs: 7000,
    });
};

const exportLocalTimeline = async (film: string): Promise<void> => {
  // “/films/anna/cut.mp4” gives “/films/anna”, and backslashes work too. A bare “cut.mp4” leaves
  // nothing, and then no timeline is exported.
  const outputDir = film.replace(/[/\\]?[^/\\]*$/, '');
  if (!outputDir) return;
  const bridge = desktopBridge();
  await bridge?.exportTimelineXml({
    outputDir,
    format: 'xmeml',
    outputName: 'tovix_highlight.xml',
  });
  await bridge?.openFolder(outputDir);
};

export const openInPremiere = async (film: FinishedFilm): Promise<void> => {
  const { resultPath, cloudJob, made } = film;
  if (failure !== undefined) dismissToast(failure);
  const sources = sourcesOf(made);
  // Files that exist under the right path but are others would raise no error later, so they are
  // looked for before anything is exported.
  const others = await findReplaced(sources, LONGEST_LOOK_MS);
  if (others.size > 0) return tellOffline([...others], sources);
  try {
    if (cloudJob?.selectedClipsUrl) await openServiceTimeline(made, cloudJob.selectedClipsUrl);
    else await exportLocalTimeline(resultPath);
  } catch (error) {
    const away = await missingFiles(sources);
    if (away.length === 0) return tellFailure(`Export failed: ${errorMessage(error)}`);
    tellOffline(away, sources);
  }
};
