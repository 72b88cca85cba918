/*
 * Shows a finished multicam cut: its film, its length and number of cuts, the ways to take it out
 * of the program, and the moments worth another look. The result of the chapter decides most of
 * it, since a cloud result gets buttons that follow the export state, while a local one gets plain
 * buttons. What the result leaves out is filled in from elsewhere: length and count from the
 * loaded cuts, the audio tail from the sync data of the listed job. Errors come from the cut
 * itself and stand beside the film without hiding it.
 */
import './finished-cut.css';
import { ArrowLeft } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { ChapterResult } from '../../../common/projects/full-movie-project.ts';
import { Button } from '../../kit/controls.tsx';
import { RelinkButton } from '../../media/relink-button.tsx';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { counted, formatClockRounded } from '../../shared/format.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { useMovie } from '../context.ts';
import type { MulticamTexts } from '../model/status-texts.ts';
import { Cuts } from '../screen/cuts.tsx';
import { EditorMenu } from '../screen/editor-menu.tsx';
import { AUDIO_TAIL_NOTICE_SECONDS, audioTailOf } from './audio-tail.ts';
import { useCut, useMulticam } from './context.ts';
import { useCuts } from './use-cuts.ts';

/**
 * The percentage is rounded only for display, so 41.6 reads "Export 42%". A phase other than 'run'
 * and 'done' falls back to the plain offer to export.
 */
const exportText = ({ phase, pct }: { phase: string; pct: number }): string => {
  if (phase === 'run') return `Export ${Math.round(pct)}%`;
  return phase === 'done' ? 'Show export' : 'Export';
};

/**
 * Film and timeline are followed separately: a running film export disables its own button and
 * adds a cancel button, while the editor menu has its own progress and its own cancel.
 */
const CloudActions = () => {
  const { exports } = useMulticam();
  const { hd, isBuildingTimeline, timelinePct } = useStore(exports.state);
  return (
    <>
      {hd.phase === 'run' && (
        <Button kind="quiet" onClick={() => void exports.cancelFilm()}>
          Cancel export
        </Button>
      )}
      <EditorMenu
        isBuilding={isBuildingTimeline}
        pct={timelinePct}
        onCancel={exports.cancelTimeline}
        onChoose={(editor) => void exports.openEditor(editor)}
      />
      <Button disabled={hd.phase === 'run'} onClick={() => void exports.exportFilm()}>
        {exportText(hd)}
      </Button>
    </>
  );
};

const LocalActions = () => {
  const { exports } = useMulticam();
  return (
    <>
      <Button onClick={() => void exports.openEditor('premiere')}>Open in Premiere</Button>
      <Button onClick={() => void exports.exportFilm()}>Export video</Button>
    </>
  );
};

/** Seconds that the cameras went on after the recorder. */
const useAudioTail = ({ cloud, jobId, audioTailSeconds }: ChapterResult): number => {
  // Selecting only the address keeps the component from rendering again each time the job list is
  // replaced; it and the effect below react when the address itself changes.
  const syncUrl = useProjectsAndJobs(
    ({ jobs }) => jobs.find((job) => job.jobId === jobId)?.syncUrl,
  );
  // The seconds are kept together with their job, so that a number found for one job is not shown
  // for the next while that one is still being looked up.
  const [found, setFound] = useState<{ jobId: string; seconds: number } | null>(null);
  useEffect(() => {
    if (!cloud || !jobId || !syncUrl) return;
    // Cleared by the cleanup, which makes an answer that arrives after a change of job or an
    // unmount go unused. A failed lookup is swallowed: the notice is a hint, and without a number
    // the tail counts as 0.
    let isShown = true;
    audioTailOf(jobId, syncUrl).then(
      (seconds) => isShown && setFound({ jobId, seconds }),
      () => {},
    );
    return () => {
      isShown = false;
    };
  }, [cloud, jobId, syncUrl]);
  // A tail stored in the result wins, even when it is 0, because ?? passes over null and undefined
  // only.
  return audioTailSeconds ?? (found?.jobId === jobId ? (found?.seconds ?? 0) : 0);
};

const AudioTailNotice = ({ result }: { result: ChapterResult }) =>
  useAudioTail(result) >= AUDIO_TAIL_NOTICE_SECONDS && (
    <p className="hm-tail" role="status">
      Film shortened to match the audio recording.
    </p>
  );

/**
 * The || catches a text that is empty after cleaning, so a moment in the list has some words
 * beside its times.
 */
const reasonText = (reason?: string): string =>
  sanitizeErrorMessage(reason ?? '', 'Check this moment') || 'No clean camera angle was found';

const Moments = ({ result }: { result: ChapterResult }) => {
  // A saved result may hold something other than a list here, and map below would throw on it.
  const ranges = Array.isArray(result.reviewRanges) ? result.reviewRanges : [];
  // The stored count goes before the length of the list, so a reviewCount of 3 without ranges
  // still announces "3 moments". A stored 0 hides the whole block.
  const count = result.reviewCount ?? ranges.length;
  if (count === 0) return null;
  return (
    <details className="hm-moments">
      <summary>
        Review suggested · {count} moment{count === 1 ? '' : 's'}
      </summary>
      <ul>
        {ranges.map(({ start, end, reason }) => (
          <li key={`${start} ${reason}`}>
            <span>{[start, end].map(formatClockRounded).join('–')}</span>
            {reasonText(reason)}
          </li>
        ))}
      </ul>
    </details>
  );
};

const lineOf = (
  { duration = 0, segments = 0 }: ChapterResult,
  { cuts, length: known }: ReturnType<typeof useCuts>,
): string => {
  // A film of the service tells its length by its cuts alone.
  const length = duration || known;
  // Here || is meant, as 0 stands for "not told": with segments 0 and 14 loaded cuts the line says
  // 14. While neither source knows a length above 0, the text below names the place of saving
  // instead.
  const count = segments || cuts.length;
  return length > 0
    ? `${formatClockRounded(length)} · ${counted(count, 'cut')}`
    : 'Saved under Projects › Full movie';
};

/** The cut is there: what can be done with it, and what to look at again. */
export const FinishedCut = ({ result, copy }: { result: ChapterResult; copy: MulticamTexts }) => {
  const { making, isCeremony } = useMulticam();
  const { projectId } = useMovie();
  // A failed export writes its error to the cut but leaves the phase at done, which is why it has
  // to be shown on this page too.
  const error = sanitizeErrorMessage(useCut((cut) => cut.error));
  const film = useCuts(result);
  return (
    <div className="hm-finished">
      {film.cuts.length > 0 && <Cuts cuts={film.cuts} />}
      <header className="hm-done">
        <Button
          size="small"
          kind="quiet"
          title="View files and camera angles"
          aria-label="Back to files and camera angles"
          onClick={making.showFiles}
        >
          <ArrowLeft aria-hidden="true" />
          Back
        </Button>
        <div>
          <h3>{copy.ready}</h3>
          <p>{lineOf(result, film)}</p>
        </div>
        <Button kind="quiet" onClick={making.reset}>
          {copy.reset}
        </Button>
        {result.cloud ? <CloudActions /> : <LocalActions />}
      </header>
      {error && (
        <p className="hm-file-error" role="alert">
          {error} <RelinkButton of={projectId} />
        </p>
      )}
      {isCeremony && <AudioTailNotice result={result} />}
      <Moments result={result} />
    </div>
  );
};
