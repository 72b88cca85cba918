/*
 * Draws the editing page of a media-pool project: section palette, clips or a first drop area,
 * song cards, music timeline and the Generate button. MediaPoolEditor creates one pool and shares
 * it through PoolContext, while the film itself is read through useMediaPoolFilm. User actions go
 * to the pool, to the song functions or to startSectionsGenerate, and the parts redraw from the
 * state these change. Moving to another project is left to the callbacks that the caller passes
 * in.
 */
import './editor.css';
import { Plus } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import type { MediaPoolFilm } from '../../common/projects/media-pool-project.ts';
import { Button, Spinner } from '../kit/controls.tsx';
import { ErrorBoundary } from '../kit/error-boundary.tsx';
import { ShowProjects, type WayToProjects } from '../kit/show-projects.tsx';
import { droppedPaths } from '../media/dropped-files.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import { DropFootage } from '../veloran/footage/pool/empty-pool.tsx';
import { ClipCount, OfflineNotice } from '../veloran/footage/pool/pool-actions.tsx';
import { PoolLoadingOverlay } from '../veloran/footage/pool/pool-loading.tsx';
import { SectionPalette } from '../veloran/footage/pool/section-palette.tsx';
import { browseSong, chooseSong } from './editing.ts';
import { startSectionsGenerate } from './generate.ts';
import { hasTaggedClips } from './model/generate-request.ts';
import { countTags } from './model/tagging.ts';
import { SongPickerCard } from './music/song-card.tsx';
import { MusicTimeline } from './music/timeline.tsx';
import { MediaPoolGrid } from './pool/clip-grid.tsx';
import { PoolContext, useMediaPoolFilm, usePool, usePoolView } from './pool/context.ts';
import { keyFolderOf } from './pool/imports.ts';
import { createPool } from './pool/pool.ts';
import { changeFilm } from './project.ts';
import { projectOfFolder } from './project-names.ts';
import { useMediaPoolRun } from './run.ts';
import { songMembers, songOf, TRACKS, type Track } from './songs.ts';

const Palette = ({ onShowProjects }: WayToProjects) => {
  const pool = usePool();
  const clips = useMediaPoolFilm(({ mpClips }) => mpClips);
  // A tag without clips has no entry in this map, which is why countOf falls back to 0.
  const counts = useMemo(() => countTags(clips), [clips]);
  return (
    <div className="mp-palette pool-palette">
      <SectionPalette
        sections={useMediaPoolFilm(({ mpSections }) => mpSections)}
        active={usePoolView(({ active }) => active)}
        countOf={(id) => counts.get(id) ?? 0}
        palette={pool}
        adding={{}}
      />
      <ShowProjects onShowProjects={onShowProjects} />
    </div>
  );
};

const Actions = ({ onNewProject }: { onNewProject: () => void }) => {
  const pool = usePool();
  const clips = useMediaPoolFilm(({ mpClips }) => mpClips);
  const taggedOnly = usePoolView((view) => view.taggedOnly);
  // Counted over the whole clip list, so the number stays the same when the view is narrowed to
  // tagged clips.
  const tagged = clips.filter(({ tag }) => tag).length;
  return (
    <div className="mp-actions">
      <p>Select your best shots for faster & better results</p>
      <Button size="small" onClick={() => void pool.browseFootage()}>
        <Plus aria-hidden="true" />
        Add
      </Button>
      <ClipCount
        all={clips.length}
        tagged={tagged}
        taggedOnly={taggedOnly}
        onChange={(on) => pool.view.setState({ taggedOnly: on })}
      />
      <Button kind="quiet" size="small" title="New Project" onClick={onNewProject}>
        New Project
      </Button>
    </div>
  );
};

/** Footage of a project that there is already opens that project. */
const FirstFootage = ({ onOpenProject }: { onOpenProject: (id: string) => void }) => {
  const pool = usePool();
  const drop = (dropped: DataTransfer) => {
    const paths = droppedPaths(dropped);
    const folder = keyFolderOf(paths);
    // The projects are read at the moment of the drop, so one saved since the last render is found
    // too. Without a common folder, or with a folder that no project has, the paths are added to
    // the open project.
    const known = folder && projectOfFolder(useProjectsAndJobs.getState().projects, folder);
    if (known) onOpenProject(known);
    else void pool.addFootage(paths);
  };
  return (
    <div className="pool-first">
      <DropFootage onBrowse={() => void pool.browseFootage()} onDrop={drop} />
    </div>
  );
};

/**
 * Choosing or browsing a song goes through chooseSong, which resets its trim and start time. The
 * timeline switch changes only the enabled member, so a song that is turned off and on again keeps
 * its trim.
 */
const SongCard = ({ track }: { track: Track }) => {
  const path = useMediaPoolFilm((film) => songOf(film, track).path);
  const enabled = useMediaPoolFilm((film) => songOf(film, track).enabled);
  return (
    <SongPickerCard
      title={`Song ${track}`}
      value={path}
      inTimeline={enabled}
      onChange={(chosen) => void chooseSong(track, chosen)}
      onBrowse={() => void browseSong(track)}
      onToggleTimeline={(on) => changeFilm(songMembers(track, { enabled: on }))}
    />
  );
};

const BUSY = 'Another film is being made. This one can follow it.';

/** Empty once the film has all that it is made of. */
const missingOf = (film: MediaPoolFilm): string => {
  // Only Song 1 counts here: a film with tagged clips and just a second song is still told to
  // choose Song 1. The text doubles as the condition, since Generate treats an empty string as
  // ready, so every unmet need must return some words.
  const hasSong = film.songPath !== null;
  if (hasTaggedClips(film)) return hasSong ? '' : 'Choose Song 1 first.';
  return hasSong
    ? 'Put clips into sections first.'
    : 'Put clips into sections and choose Song 1 first.';
};

const Generate = () => {
  const missing = useMediaPoolFilm(missingOf);
  // The run is shared by the whole page and may belong to another project, so this can be true
  // while the open film is idle.
  const isBusy = useMediaPoolRun(({ status }) => status === 'processing');
  /** Its files are looked for, which a sleeping drive can make a long wait. */
  const [isStarting, setStarting] = useState(false);
  const isReady = missing === '' && !isBusy;
  // startSectionsGenerate checks the files before it begins a run, and until then the run's status
  // does not hold the button back; isStarting does. The call also covers the upload, so it settles
  // only when that has ended or was never begun.
  const start = async () => {
    setStarting(true);
    await startSectionsGenerate();
    setStarting(false);
  };
  // What the film lacks is told before the other run is: with no clips tagged during a run, the
  // user reads about the clips, and BUSY appears once nothing is missing.
  return (
    <footer className="pool-foot">
      {!isReady && <p>{missing || BUSY}</p>}
      <Button
        kind="primary"
        size="large"
        disabled={!isReady || isStarting}
        onClick={() => void start()}
      >
        {isStarting && <Spinner label="Looking for the files" />}
        Generate Highlight
      </Button>
    </footer>
  );
};

const Offline = () => {
  const pool = usePool();
  const count = usePoolView(({ offline }) => offline.size);
  // The relink function is handed over detached from the pool, so it must not rely on `this`.
  return <OfflineNotice count={count} onRelink={pool.relinkOfflineClips} />;
};

const Preparing = () => {
  const progress = usePoolView((view) => view.progress);
  // Nothing is drawn while progress is null. Otherwise its members become the overlay's props, so
  // the two shapes have to stay in step.
  return progress && <PoolLoadingOverlay {...progress} />;
};

export interface EditorProps extends WayToProjects {
  onNewProject: () => void;
  /** Opens a saved project in its own product. */
  onOpenProject: (id: string) => void;
}

/** The open project's clips, sections and songs. */
export const MediaPoolEditor = ({ onNewProject, onOpenProject, onShowProjects }: EditorProps) => {
  // createPool is passed, not called, so React runs it for the first render and keeps the result.
  // Calling it here would build a new pool on each render and throw it away.
  const [pool] = useState(createPool);
  // Decides between the grid and the first drop area, so removing the last clip brings the drop
  // area back. It is read outside the PoolContext below, which only the child components can see.
  const hasClips = useMediaPoolFilm(({ mpClips }) => mpClips.length > 0);
  // Whatever pool.open returns becomes the effect's cleanup, so it must be a function that undoes
  // the opening, or undefined. As the pool never changes, this runs on mount and not on later
  // renders.
  useEffect(() => pool.open(), [pool]);
  // The timeline has an error boundary of its own, so an error while it renders leaves the clips,
  // song cards and Generate button in place.
  return (
    <PoolContext value={pool}>
      <div className="pool">
        <Palette onShowProjects={onShowProjects} />
        {hasClips ? (
          <>
            <Actions onNewProject={onNewProject} />
            <Offline />
            <MediaPoolGrid />
          </>
        ) : (
          <FirstFootage onOpenProject={onOpenProject} />
        )}
        <section className="pool-music">
          <div className="pool-songs">
            <h2>Background Music</h2>
            {TRACKS.map((track) => (
              <SongCard key={track} track={track} />
            ))}
          </div>
          <ErrorBoundary>
            <MusicTimeline />
          </ErrorBoundary>
        </section>
        <Generate />
        <Preparing />
      </div>
    </PoolContext>
  );
};
