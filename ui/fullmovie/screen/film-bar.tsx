import { X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { Button, IconButton } from '../../kit/controls.tsx';
import { useMovie, useRecord } from '../context.ts';
import { isMaking, messageNow } from '../generate.ts';
import { isChapterDone, isInFilm, reportOf } from '../model/chapter-status.ts';
import { createWholeFilm, type WholeFilm } from '../whole-film.ts';
import { EditorMenu } from './editor-menu.tsx';

const EXPORT_TEXTS = { idle: 'Export', run: 'Exporting', done: 'Show export' };

interface Props {
  film: WholeFilm;
  /** False while an export goes on whose chapters were changed since. */
  isReady: boolean;
  /** Chapters in it. */
  count: number;
  message: string;
}

const FinishedFilm = ({ film, isReady, count, message }: Props) => {
  const { phase, pct, isBuildingTimeline, timelinePct } = useStore(film.state);
  const line = isReady
    ? `${count} chapter${count === 1 ? '' : 's'}, in the order above`
    : 'With the chapters as they were when it began';
  return (
    <>
      <div>
        <h2>{isReady ? 'Full movie is ready' : 'Exporting the full movie'}</h2>
        <p role="status">{message || line}</p>
      </div>
      <EditorMenu
        size="large"
        disabled={!isReady}
        isBuilding={isBuildingTimeline}
        pct={timelinePct}
        onCancel={film.cancelTimeline}
        onChoose={(editor) => void film.openEditor(editor)}
      />
      {phase === 'run' && (
        <IconButton label="Cancel export" onClick={film.cancel}>
          <X aria-hidden="true" />
        </IconButton>
      )}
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

/** What is done with all chapters together. */
export const FilmBar = () => {
  const movie = useMovie();
  const [film] = useState(() => createWholeFilm(movie));
  const bar = useRef<HTMLElement>(null);
  // Behind another product it has no place on screen.
  useEffect(() => film.follow(() => Boolean(bar.current?.getClientRects().length)), [film]);
  const { message, isStarting } = useStore(movie.screen);
  const reports = useStore(movie.reports);
  const isBusy = useRecord((record) => isMaking(record, reports));
  // Chapters open one after the other; what they know of themselves comes with them.
  const isOpening = useRecord(({ chapters }) =>
    chapters.some(({ id, modePending }) => !modePending && reports[id]?.api === undefined),
  );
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
      {isExporting || (isReady && !(isBusy || isStarting)) ? (
        <FinishedFilm film={film} isReady={isReady} count={count} message={shown} />
      ) : (
        <>
          <p role="status">{shown}</p>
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
