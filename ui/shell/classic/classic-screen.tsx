/*
 * Shows one view for the open media-pool project: a run in progress, an error, the finished film,
 * a summary of the project, or a hint that none is open. ClassicScreen reads the project, the run
 * and the last film from their stores and takes the first case that applies, so the order of its
 * checks is the rule of what wins. The views keep no state of their own: they read the same stores
 * or take props, and hand clicks to functions that start, cancel or reset.
 */
import './classic-screen.css';
import { CircleAlert, Images } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '../../kit/controls.tsx';
import { EmptyState } from '../../kit/empty-state.tsx';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { openStudio } from '../opening/studio.ts';
import { showProduct } from '../product.ts';
import { ExportCompleteScreen } from '../results/export-complete.tsx';
import { ProcessingCard, UploadCompleteCard } from '../status/run-cards.tsx';
import { showView } from '../view.ts';
import { editClassicProject, useClassicProject } from './classic-project.ts';
import { clipMapOf } from './clip-names.ts';
import { cancelClassicRun, canGenerate, isComplete, startSectionsGenerate } from './generate.ts';
import { useClassicJob, useLastFilm } from './last-film.ts';
import { requestNewProject } from './new-project.ts';
import { takeEndedRuns, useClassicRun } from './run.ts';
import { nameOf } from './saving.ts';

/**
 * Reads the run without checking whose it is; ClassicScreen mounts it only once the run's project
 * id has matched the open project.
 */
const RunCard = () => {
  const { phase, stage, progress } = useClassicRun();
  // A queued run gets the card for a completed upload; all other phases share the processing card,
  // which takes the same props.
  const Card = phase === 'queued' ? UploadCompleteCard : ProcessingCard;
  // The service is done with the film by then: nothing is left to cancel.
  const isCancellable = stage !== 'Rendering HD';
  return (
    <div className="classic-run">
      <Card
        currentStage={stage}
        progress={progress}
        onCancel={isCancellable ? cancelClassicRun : undefined}
      />
    </div>
  );
};

/**
 * Takes the film's path as a prop because ClassicScreen has already ruled out null; the job may
 * still be null, as for a film without a matching cloud job.
 */
const Result = ({ resultPath }: { resultPath: string }) => {
  const project = useClassicProject();
  const { film } = project;
  const cloudJob = useClassicJob();
  return (
    <div className="classic-run">
      <ExportCompleteScreen
        resultPath={resultPath}
        cloudJob={cloudJob}
        projectName={nameOf(project)}
        localClipMap={clipMapOf(film.mpClips)}
        song1Path={film.songPath}
        song2Path={film.song2Path}
        onNewProject={requestNewProject}
        onOpenStudio={() => void openStudio()}
      />
    </div>
  );
};

/**
 * The raw error goes through sanitizeErrorMessage before it is shown, so new error texts need no
 * cleaning where they are set.
 */
const Failure = ({ error }: { error: string }) => (
  <EmptyState
    alone
    role="alert"
    icon={CircleAlert}
    title="The film could not be made"
    action={<Button onClick={editClassicProject}>Try again</Button>}
  >
    {sanitizeErrorMessage(error)}
  </EmptyState>
);

/**
 * One of three texts that Project picks from: this one when a film can be started now.
 */
const TO_BE_MADE =
  'A project of an older version. Its film can be made anew; this version does not change its clips yet.';
/**
 * For a project that has all it needs while canGenerate still says no, which the text puts down to
 * another film in the making.
 */
const TO_FOLLOW =
  'A project of an older version. Its film can be made anew once the one that is being made is ready.';
const INCOMPLETE =
  'A project of an older version. A film needs clips in sections and a song, which this version cannot add to it yet.';

/** Stands where the media pool's editor is still to come; a film can be made all the same. */
const Project = () => {
  const project = useClassicProject();
  // The selector closes over the project, so the answer is worked out anew when either the project
  // or the run changes.
  const isReady = useClassicRun((run) => canGenerate(project, run));
  return (
    <EmptyState
      alone
      icon={Images}
      title={nameOf(project)}
      action={
        <div className="classic-actions">
          {isReady && (
            <Button kind="primary" onClick={() => void startSectionsGenerate()}>
              Generate highlight
            </Button>
          )}
          <Button onClick={() => showView('projects')}>Show projects</Button>
        </div>
      }
    >
      {isReady ? TO_BE_MADE : isComplete(project) ? TO_FOLLOW : INCOMPLETE}
    </EmptyState>
  );
};

const NoProject = () => (
  <EmptyState
    alone
    icon={Images}
    title="Media pool"
    action={
      <div className="classic-actions">
        <Button kind="primary" onClick={() => showProduct('veloran')}>
          Open Highlights
        </Button>
        <Button onClick={() => showView('projects')}>Show projects</Button>
      </div>
    }
  >
    No project of an older version is open. New films are made in Highlights.
  </EmptyState>
);

/** The open media-pool project: its run, its film, or what it is made of. */
export const ClassicScreen = () => {
  const { id, error, showsResult, film } = useClassicProject();
  const outputPath = useLastFilm();
  // A run of another project counts as idle here: with a run for project a and project b open, b
  // shows its own film or summary, not a's progress.
  const status = useClassicRun((run) => (run.projectId === id ? run.status : 'idle'));
  // The empty list makes this run when the screen mounts, not on later renders.
  useEffect(takeEndedRuns, []);
  // Tested before the error, so that a message left from an earlier attempt does not cover a run
  // that is under way.
  if (status === 'processing') return <RunCard />;
  if (error) return <Failure error={error} />;
  // Both are needed: a project can have a film and still show its summary while showsResult is
  // off.
  if (showsResult && outputPath) return <Result resultPath={outputPath} />;
  // Clips decide, not the id: an unsaved project with clips has its summary, a saved one without
  // clips counts as none.
  return film.mpClips.length > 0 ? <Project /> : <NoProject />;
};
