/*
 * Picks the one view that fills the screen for the open project: a run in progress, a failure, the
 * finished film or, when none applies, the editor. useFilmView tests them in that order, so a run
 * hides an older error and an error hides an older film; its null is what brings up the editor.
 * Run state is kept apart from the project and tied to it by projectId. The buttons call module
 * functions that change this state, and only leaving for the studio or the project list goes
 * through props.
 */
import './media-pool-screen.css';
import { CircleAlert } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '../kit/controls.tsx';
import { EmptyState } from '../kit/empty-state.tsx';
import { ShowProjects } from '../kit/show-projects.tsx';
import { ExportCompleteScreen } from '../projects/results/export-complete.tsx';
import { ProcessingCard, UploadCompleteCard } from '../projects/runs/run-cards.tsx';
import { sanitizeErrorMessage } from '../shared/sanitize-error-message.ts';
import { type EditorProps, MediaPoolEditor } from './editor.tsx';
import { cancelMediaPoolRun } from './generate.ts';
import { localFilmOnScreen, madeFilmOnScreen, useFilmJob, useLastFilm } from './last-film.ts';
import { requestNewProject } from './new-project.ts';
import { useMediaPool } from './project.ts';
import { editMediaPool, takeEndedRuns, useMediaPoolRun } from './run.ts';
import { nameOf } from './saving.ts';

/**
 * Does not check whose run it draws: useFilmView mounts it only after matching the run's projectId
 * to the open project.
 */
const RunCard = () => {
  const { phase, stage, progress } = useMediaPoolRun();
  const Card = phase === 'queued' ? UploadCompleteCard : ProcessingCard;
  // The service is done with the film by then: nothing is left to cancel.
  const isCancellable = stage !== 'Rendering HD';
  return (
    <div className="media-pool-run">
      <Card
        currentStage={stage}
        progress={progress}
        onCancel={isCancellable ? cancelMediaPoolRun : undefined}
      />
    </div>
  );
};

/**
 * onNewProject is left out because the screen passes requestNewProject itself, to the editor as
 * well as to the result.
 */
interface Props extends Omit<EditorProps, 'onNewProject'> {
  onOpenStudio: () => void;
}

const Result = ({
  resultPath,
  onOpenStudio,
}: { resultPath: string } & Pick<Props, 'onOpenStudio'>) => {
  // The helpers below take the whole project, so it is read without a selector.
  const project = useMediaPool();
  const cloudJob = useFilmJob();
  return (
    <div className="media-pool-run">
      <ExportCompleteScreen
        resultPath={resultPath}
        written={localFilmOnScreen(project)}
        cloudJob={cloudJob}
        projectName={nameOf(project)}
        made={madeFilmOnScreen(project, cloudJob)}
        onEdit={editMediaPool}
        onNewProject={requestNewProject}
        onOpenStudio={onOpenStudio}
      />
    </div>
  );
};

const Failure = ({ error }: { error: string }) => (
  <EmptyState
    alone
    role="alert"
    icon={CircleAlert}
    title="The film could not be made"
    action={<Button onClick={editMediaPool}>Try again</Button>}
  >
    {sanitizeErrorMessage(error)}
  </EmptyState>
);

/** What is shown of the film in place of what it is made of. */
const useFilmView = (onOpenStudio: () => void) => {
  // Another project's run counts as idle here, so it cannot cover this project. All three hooks
  // come before the first return, since React needs the same hooks in each render. showsResult
  // without an output path still ends in null, hence in the editor.
  const { id, error, showsResult } = useMediaPool();
  const outputPath = useLastFilm();
  const status = useMediaPoolRun((run) => (run.projectId === id ? run.status : 'idle'));
  if (status === 'processing') return <RunCard />;
  if (error) return <Failure error={error} />;
  return showsResult && outputPath ? (
    <Result resultPath={outputPath} onOpenStudio={onOpenStudio} />
  ) : null;
};

/** The open media-pool project: its run, its film, or what it is made of. */
export const MediaPoolScreen = ({ onOpenStudio, ...ways }: Props) => {
  // Serves as the editor's key: when it changes, React mounts a fresh editor and drops the local
  // state of the old one.
  const opening = useMediaPool((project) => project.opening);
  const film = useFilmView(onOpenStudio);
  useEffect(takeEndedRuns, []);
  if (!film) return <MediaPoolEditor key={opening} onNewProject={requestNewProject} {...ways} />;
  return (
    <div className="media-pool-film">
      {/* A film takes its time: meanwhile other weddings are worked on. */}
      <ShowProjects onShowProjects={ways.onShowProjects} />
      {film}
    </div>
  );
};
