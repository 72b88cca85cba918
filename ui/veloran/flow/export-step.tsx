import { useDeferredValue, useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import { VeloranBoard } from '../../board/veloran-board.tsx';
import { isFirstRoundPending } from '../../film/first-round.ts';
import { uploadClips } from '../../film/upload-clips.ts';
import { KeepAlivePanel } from '../../kit/keep-alive-panel.tsx';
import { dayInPictures } from '../run/day-in-pictures.ts';
import { RunStatusPage } from '../run/run-status-page.tsx';
import { useFilm, useFlow, useHighlights } from './context.ts';
import { EarlierRounds } from './earlier-rounds.tsx';

/** The film's songs, clips and sections, as the status pages tell them. */
const useContents = () => {
  const songs = useFilm((film) => film.songs);
  const sections = useFilm((film) => film.sections);
  const footage = useFilm((film) => film.files);
  const review = useFilm((film) => film.review);
  const files = useMemo(
    () => uploadClips({ files: footage, sections, review }),
    [footage, sections, review],
  );
  const pictures = useMemo(() => dayInPictures(files), [files]);
  return { songs, sections, files, pictures };
};

interface StatusProps {
  /** Back to where the film's footage is. */
  onGenerate?: () => void;
  onBack?: () => void;
  /** The film is there, its board is not drawn yet. */
  isReady?: boolean;
}

const READY = { phase: 'render', pct: 100, stage: 'Film ready' };

/** How the film's first version is getting on, from its upload to its first round. */
export const FilmStatus = ({ onGenerate, onBack, isReady = false }: StatusProps) => {
  const { making, run, firstRound, steps, documentary, continueToFilm } = useFlow();
  const { what, ...progress } = useStore(making);
  return (
    <RunStatusPage
      {...progress}
      {...(isReady && READY)}
      {...useContents()}
      running={isReady || what !== null}
      documentary={useStore(documentary.sound.outlook, ({ on }) => on)}
      onGenerate={onGenerate ?? (() => steps.show('assign'))}
      onStartAgain={() => void continueToFilm()}
      onCancel={(click) => void run.cancel(click)}
      onRetry={firstRound.retry}
      onBack={onBack}
    />
  );
};

/** A film that was given up for a new one, which did not come: its project still has it. */
const useWayBack = (): (() => void) | undefined => {
  const { making, project, projects } = useHighlights();
  const projectId = useFilm((film) => film.projectId);
  const hasReview = useFilm(({ review }) => review !== null);
  const isStopped = useStore(making, ({ what }) => what === null) && !hasReview;
  const [hasFilm, setHasFilm] = useState(false);
  useEffect(() => {
    let isWanted = isStopped;
    setHasFilm(false);
    const look = async () => {
      // A film that was given up a moment ago may be on its way there.
      await project.saveMeanwhile();
      const own = (await projects.list()).find(({ id }) => id === projectId);
      if (isWanted) setHasFilm(own?.hasBoard === true);
    };
    // The storage tells the user what fails.
    if (isStopped) look().catch(() => {});
    return () => {
      isWanted = false;
    };
  }, [project, projects, projectId, isStopped]);
  return hasFilm ? () => void projects.open(projectId) : undefined;
};

/** The board takes its place once it is drawn: in the task that ends the round it would hold up the page. */
const useFirstRoundPending = (): boolean => {
  const isPending = useFilm(isFirstRoundPending);
  return useDeferredValue(isPending) || isPending;
};

/** The film: being made, or on its board. */
export const ExportStep = ({ visible }: { visible: boolean }) => {
  const { board, steps } = useFlow();
  const hasReview = useFilm(({ review }) => review !== null);
  const isPending = useFirstRoundPending();
  const isReady = useFilm((film) => film.review !== null && !isFirstRoundPending(film));
  const onBack = useWayBack();
  return (
    <KeepAlivePanel contents visible={visible} running={isPending}>
      {hasReview && (
        <VeloranBoard
          board={board}
          visible={visible}
          concealed={isPending}
          onAdjustSections={steps.shortenSections}
          roundsNote={<EarlierRounds />}
        />
      )}
      {(!hasReview || isPending) && <FilmStatus onBack={onBack} isReady={isReady} />}
    </KeepAlivePanel>
  );
};
