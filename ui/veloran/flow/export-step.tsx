import { useMemo } from 'react';
import { useStore } from 'zustand';
import { VeloranBoard } from '../../board/veloran-board.tsx';
import { isFirstRoundPending } from '../../film/first-round.ts';
import { uploadClips } from '../../film/upload-clips.ts';
import { KeepAlivePanel } from '../../kit/keep-alive-panel.tsx';
import { dayInPictures } from '../run/day-in-pictures.ts';
import { isAtService } from '../run/run.ts';
import { RunStatusPage } from '../run/run-status-page.tsx';
import { useFilm, useFlow } from './context.ts';

/** The film's songs, clips and sections, as the status pages tell them. */
const useContents = () => {
  const songs = useFilm((film) => film.songs);
  const sections = useFilm((film) => film.sections);
  const footage = useFilm((film) => film.files);
  const review = useFilm((film) => film.review);
  const files = useMemo(() => uploadClips({ files: footage, review }), [footage, review]);
  const pictures = useMemo(() => dayInPictures(files), [files]);
  return { songs, sections, files, pictures };
};

const RunStatus = () => {
  const { run, steps } = useFlow();
  const progress = useStore(run.state);
  const running = useFilm(isAtService) || progress.requested;
  return (
    <RunStatusPage
      {...progress}
      {...useContents()}
      running={running}
      onGenerate={() => steps.show('assign')}
      onCancel={(click) => void run.cancel(click)}
    />
  );
};

const FirstRoundStatus = () => {
  const { firstRound } = useFlow();
  const { status, stage, ...round } = useStore(firstRound.state);
  return (
    <RunStatusPage
      {...round}
      {...useContents()}
      stage={stage || 'Preparing the film'}
      running={status !== 'error'}
      onRetry={firstRound.retry}
    />
  );
};

/** The film: being made, or on its board. */
export const ExportStep = ({ visible }: { visible: boolean }) => {
  const { board, steps } = useFlow();
  const hasReview = useFilm(({ review }) => review !== null);
  const isPending = useFilm(isFirstRoundPending);
  return (
    <KeepAlivePanel contents visible={visible} running={isPending}>
      {hasReview ? (
        <VeloranBoard
          board={board}
          visible={visible}
          onAdjustSections={() => steps.show('sections')}
        />
      ) : (
        <RunStatus />
      )}
      {isPending && <FirstRoundStatus />}
    </KeepAlivePanel>
  );
};
