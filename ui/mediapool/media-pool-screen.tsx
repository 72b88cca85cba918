import './media-pool-screen.css';
import { CircleAlert, Images } from 'lucide-react';
import { useEffect } from 'react';
import { Button } from '../kit/controls.tsx';
import { EmptyState } from '../kit/empty-state.tsx';
import { ExportCompleteScreen } from '../projects/results/export-complete.tsx';
import { ProcessingCard, UploadCompleteCard } from '../projects/runs/run-cards.tsx';
import { clipMapOf } from '../projects/uploads/cloud-names.ts';
import { sanitizeErrorMessage } from '../shared/sanitize-error-message.ts';
import { cancelMediaPoolRun, canGenerate, isComplete, startSectionsGenerate } from './generate.ts';
import { useFilmJob, useLastFilm } from './last-film.ts';
import { requestNewProject } from './new-project.ts';
import { editMediaPool, useMediaPool } from './project.ts';
import { takeEndedRuns, useMediaPoolRun } from './run.ts';
import { nameOf } from './saving.ts';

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

/** Ways out of the media pool, which the window's frame knows. */
interface WaysOut {
  onOpenStudio: () => void;
  onOpenHighlights: () => void;
  onShowProjects: () => void;
}

const Result = ({
  resultPath,
  onOpenStudio,
}: { resultPath: string } & Pick<WaysOut, 'onOpenStudio'>) => {
  const project = useMediaPool();
  const { film } = project;
  const cloudJob = useFilmJob();
  return (
    <div className="media-pool-run">
      <ExportCompleteScreen
        resultPath={resultPath}
        cloudJob={cloudJob}
        projectName={nameOf(project)}
        localClipMap={clipMapOf(film.mpClips)}
        song1Path={film.songPath}
        song2Path={film.song2Path}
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

const TO_BE_MADE =
  'A project of an older version. Its film can be made anew; this version does not change its clips yet.';
const TO_FOLLOW =
  'A project of an older version. Its film can be made anew once the one that is being made is ready.';
const INCOMPLETE =
  'A project of an older version. A film needs clips in sections and a song, which this version cannot add to it yet.';

/** Stands where the media pool's editor is still to come; a film can be made all the same. */
const Project = ({ onShowProjects }: Pick<WaysOut, 'onShowProjects'>) => {
  const project = useMediaPool();
  const isReady = useMediaPoolRun((run) => canGenerate(project, run));
  return (
    <EmptyState
      alone
      icon={Images}
      title={nameOf(project)}
      action={
        <div className="media-pool-actions">
          {isReady && (
            <Button kind="primary" onClick={() => void startSectionsGenerate()}>
              Generate highlight
            </Button>
          )}
          <Button onClick={onShowProjects}>Show projects</Button>
        </div>
      }
    >
      {isReady ? TO_BE_MADE : isComplete(project) ? TO_FOLLOW : INCOMPLETE}
    </EmptyState>
  );
};

const NoProject = ({ onOpenHighlights, onShowProjects }: WaysOut) => (
  <EmptyState
    alone
    icon={Images}
    title="Media pool"
    action={
      <div className="media-pool-actions">
        <Button kind="primary" onClick={onOpenHighlights}>
          Open Highlights
        </Button>
        <Button onClick={onShowProjects}>Show projects</Button>
      </div>
    }
  >
    No project of an older version is open. New films are made in Highlights.
  </EmptyState>
);

/** The open media-pool project: its run, its film, or what it is made of. */
export const MediaPoolScreen = (ways: WaysOut) => {
  const { id, error, showsResult, film } = useMediaPool();
  const outputPath = useLastFilm();
  const status = useMediaPoolRun((run) => (run.projectId === id ? run.status : 'idle'));
  useEffect(takeEndedRuns, []);
  if (status === 'processing') return <RunCard />;
  if (error) return <Failure error={error} />;
  if (showsResult && outputPath)
    return <Result resultPath={outputPath} onOpenStudio={ways.onOpenStudio} />;
  return film.mpClips.length > 0 ? (
    <Project onShowProjects={ways.onShowProjects} />
  ) : (
    <NoProject {...ways} />
  );
};
