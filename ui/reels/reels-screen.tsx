/*
 * Chooses what the reels page shows from the store of local reels: progress, a failure, the
 * finished film or the picker. Only a run of the open project can take the page over; a run of
 * another one merely keeps the picker from starting a second. The picker sends its snapshots and
 * orders back to the same store, whose changes then lead to the next view.
 */
import './reels-screen.css';
import { CircleAlert } from 'lucide-react';
import { useEffect } from 'react';
import { useStore } from 'zustand';
import { Button } from '../kit/controls.tsx';
import { EmptyState } from '../kit/empty-state.tsx';
import type { WayToProjects } from '../kit/show-projects.tsx';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { ExportCompleteScreen } from '../projects/results/export-complete.tsx';
import { ProcessingCard } from '../projects/runs/run-cards.tsx';
import { isLocalFilm } from '../shared/local-film.ts';
import { sanitizeErrorMessage } from '../shared/sanitize-error-message.ts';
import { unreadablePicks } from './model/picks.ts';
import { LastReel } from './picker/last-reel.tsx';
import type { LocalReels, ReelFilm } from './picker/local-reels.ts';
import { ReelPicker } from './picker/reel-picker.tsx';

const Result = ({ reels, film }: { reels: LocalReels; film: ReelFilm }) => {
  const { projectId } = useStore(reels.state);
  // The name is read from the project list, where saving puts it, and falls back to a plain word
  // while the project is not listed.
  const name = useProjectsAndJobs(
    ({ projects }) => projects.find(({ id }) => id === projectId)?.name,
  );
  return (
    <div className="reels-run">
      <ExportCompleteScreen
        isUpright
        resultPath={film.path}
        cloudJob={null}
        projectName={name ?? 'Reel'}
        made={{ clips: {}, songs: [] }}
        onEdit={reels.edit}
        onNewProject={() => reels.open()}
      />
    </div>
  );
};

const Failure = ({ reels, error }: { reels: LocalReels; error: string }) => {
  const snapshot = useStore(reels.state, (state) => state.snapshot);
  // Picks that cannot be read are something the user can act on, so they are named in place of the
  // run's own error.
  const unreadable = snapshot ? unreadablePicks(snapshot) : [];
  return (
    <EmptyState
      alone
      role="alert"
      icon={CircleAlert}
      title="The reel could not be made"
      action={<Button onClick={reels.edit}>Try again</Button>}
    >
      {unreadable.length > 0
        ? `Leave out what cannot be read: ${unreadable.join(', ')}`
        : sanitizeErrorMessage(error)}
    </EmptyState>
  );
};

/** What was made of a reel before Tovix was started. */
const useSavedFilm = (projectId: string | null): ReelFilm | null => {
  // Selects only the path, so other changes in the project list cause no render here.
  const path = useProjectsAndJobs(
    ({ projects }) => projects.find(({ id }) => id === projectId)?.outputPath,
  );
  // Only the path comes from the stored project, so the shot lengths are left empty.
  return isLocalFilm(path) ? { path, cuts: [] } : null;
};

/** A reel that is cut on this computer: its picks, its run and its film. */
export const ReelsScreen = ({ reels, ...way }: { reels: LocalReels } & WayToProjects) => {
  const { key, projectId, snapshot, run } = useStore(reels.state);
  const savedFilm = useSavedFilm(projectId);
  // With reel A open while B is being cut, this is null: A's picks stay on screen, though the
  // status passed below still says processing.
  const own = run?.projectId === projectId ? run : null;
  // The run's film comes first; the stored one serves when there is no run of this project or it
  // has no film yet.
  const film = own?.film ?? savedFilm;
  // Ended, well or badly, and not yet marked as seen.
  const isNew = own !== null && own.status !== 'processing' && !own.isSeen;
  useEffect(() => {
    // Changes the store, so it waits for the effect instead of happening during render. Marking it
    // seen makes isNew false, which ends the cycle after one call.
    if (isNew) reels.see();
  }, [reels, isNew]);
  if (own?.status === 'processing')
    return (
      <div className="reels-run">
        <ProcessingCard
          currentStage="Cutting"
          subtitle="Cutting your shots to the beat"
          progress={own.progress}
          onCancel={reels.cancel}
        />
      </div>
    );
  // Once the user has gone back, isLeft lets both an error and a film fall through to the picker.
  // A cancelled run that had an earlier film is marked the same way, so it lands there too.
  if (own?.status === 'error' && !own.isLeft)
    return <Failure reels={reels} error={own.error ?? ''} />;
  if (own?.status === 'done' && own.film && !own.isLeft)
    return <Result reels={reels} film={own.film} />;
  // The key changes when a reel is opened, moved or forgotten, which mounts a new picker with the
  // current snapshot. Snapshots from the picker's own edits leave the key alone, so editing does
  // not restart it.
  return (
    <div className="reels">
      <ReelPicker
        key={key}
        {...way}
        status={run?.status === 'processing' ? 'processing' : 'idle'}
        initial={snapshot}
        onSnapshot={reels.keep}
        onGenerate={reels.runLocalReel}
      />
      {film && <LastReel film={film} />}
    </div>
  );
};
