import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { SourceFile } from '../../../common/media/source.ts';
import { Button } from '../../kit/controls.tsx';
import { watchOfflineFiles } from '../../media/offline-files.ts';
import { RelinkButton } from '../../media/relink-button.tsx';
import { useMovie, useRecord } from '../context.ts';
import { isMaking, messageNow } from '../generate.ts';
import {
  areOpen,
  isChapterDone,
  isInFilm,
  reportOf,
  sourceFilesOf,
} from '../model/chapter-status.ts';
import type { Movie } from '../movie.ts';
import { sourcesIn } from '../sources.ts';
import { CANCELLED, createWholeFilm, OLDER, type WholeFilm } from '../whole-film.ts';
import { EditorMenu } from './editor-menu.tsx';

const EXPORT_TEXTS = { idle: 'Export', run: 'Exporting', done: 'Show export' };

/** Beside what the bar says of a drive: that of a chapter, or those that an export asks for. */
const Relink = () => {
  const { screen, record, projectId } = useMovie();
  const awaited = useStore(screen, (state) => state.awaited);
  const movie = useStore(record);
  const chapter = movie.chapters.find(({ id }) => id === awaited?.chapterId);
  const files = chapter && sourcesIn(movie, sourceFilesOf(chapter, movie.ceremony));
  return <RelinkButton files={files} of={projectId} />;
};

interface LineProps {
  message: string;
  /** While there is nothing to say. */
  usual?: string;
}

/** A failure must not look like the line that is there when all is well. */
const Line = ({ message, usual = '' }: LineProps) => {
  const notice = useStore(useMovie().screen, (state) => state.notice);
  const line = notice || message || usual;
  const isAsking = line === message && message !== '' && message !== CANCELLED;
  return (
    <div className="hm-line">
      <p role="status" title={line} data-asking={isAsking}>
        {line}
      </p>
      <Relink />
    </div>
  );
};

interface FinishedProps {
  film: WholeFilm;
  /** Chapters in it. */
  count: number;
  message: string;
}

const CancelExport = ({ film }: Pick<FinishedProps, 'film'>) => (
  <Button kind="quiet" onClick={film.cancel}>
    Cancel export
  </Button>
);

const FinishedFilm = ({ film, count, message }: FinishedProps) => {
  const { phase, pct, isOlder, isBuildingTimeline, timelinePct } = useStore(film.state);
  const chapters = `${count} chapter${count === 1 ? '' : 's'}, in the order above`;
  return (
    <>
      <div>
        <h2>Full movie is ready</h2>
        <Line message={message} usual={phase === 'run' && isOlder ? OLDER : chapters} />
      </div>
      {/* Left of the two buttons, which stay where they are. */}
      {phase === 'run' && <CancelExport film={film} />}
      <EditorMenu
        size="large"
        isBuilding={isBuildingTimeline}
        pct={timelinePct}
        onCancel={film.cancelTimeline}
        onChoose={(editor) => void film.openEditor(editor)}
      />
      <Button
        kind="primary"
        size="large"
        disabled={phase === 'run'}
        onClick={() => void film.exportFilm()}
      >
        {EXPORT_TEXTS[phase]}
        {phase === 'run' && ` ${pct}%`}
      </Button>
    </>
  );
};

/** An export whose chapters were changed since: it goes on beside whatever is made next. */
const ExportBeside = ({ film, message }: Pick<FinishedProps, 'film' | 'message'>) => {
  const pct = useStore(film.state, (state) => state.pct);
  return (
    <>
      <div>
        <h2>Exporting the full movie {pct}%</h2>
        <Line message={message} usual={OLDER} />
      </div>
      <CancelExport film={film} />
    </>
  );
};

/** Once a chapter's files are back, or were found elsewhere, nobody is asked for their drive any more. */
const useAwaitedDrive = ({ screen, record }: Movie): void => {
  const awaited = useStore(screen, (state) => state.awaited);
  useEffect(() => {
    if (!awaited) return;
    const { message, chapterId } = awaited;
    const files = (): SourceFile[] => {
      const now = record.getState();
      const chapter = now.chapters.find(({ id }) => id === chapterId);
      return chapter ? sourcesIn(now, sourceFilesOf(chapter, now.ceremony)) : [];
    };
    const look = ({ size }: ReadonlySet<string>): void => {
      if (size > 0) return;
      const isShown = screen.getState().message === message;
      screen.setState({ awaited: null, ...(isShown && { message: '' }) });
    };
    return watchOfflineFiles(files, look, new Set(files().map(({ path }) => path)));
  }, [screen, record, awaited]);
};

/** What is done with all chapters together. */
export const FilmBar = () => {
  const movie = useMovie();
  const [film] = useState(() => createWholeFilm(movie));
  const bar = useRef<HTMLElement>(null);
  useAwaitedDrive(movie);
  // Behind another product it has no place on screen.
  useEffect(() => film.follow(() => Boolean(bar.current?.getClientRects().length)), [film]);
  const { message, isStarting } = useStore(movie.screen);
  const reports = useStore(movie.reports);
  const isBusy = useRecord((record) => isMaking(record, reports));
  const isOpening = useRecord((record) => !areOpen(record, reports));
  const count = useRecord(
    ({ chapters, ceremony }) => chapters.filter((chapter) => isInFilm(chapter, ceremony)).length,
  );
  const isFinished = useRecord(({ chapters, ceremony }) =>
    chapters
      .filter((chapter) => isInFilm(chapter, ceremony))
      .every((chapter) => isChapterDone(chapter, reportOf(reports, chapter), ceremony)),
  );
  const isReady = count > 0 && isFinished;
  // The export has films made that are missing, and goes on while chapters are changed.
  const isExporting = useStore(film.state, ({ phase }) => phase === 'run');
  const shown = useRecord((record) => messageNow(message, record, reports));
  return (
    <section ref={bar} className="hm-film" aria-label="Full movie">
      {isReady && (isExporting || !(isBusy || isStarting)) ? (
        <FinishedFilm film={film} count={count} message={shown} />
      ) : (
        <>
          {isExporting ? <ExportBeside film={film} message={shown} /> : <Line message={shown} />}
          <Button
            kind="primary"
            size="large"
            disabled={isStarting || isBusy || isOpening}
            onClick={() => void movie.generate()}
          >
            {isStarting ? 'Starting…' : 'Generate full movie'}
          </Button>
        </>
      )}
    </section>
  );
};
