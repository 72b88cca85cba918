import './background-runs.css';
import { useStore } from 'zustand';
import { coupleOfMovie } from '../fullmovie/couple-of-movie.ts';
import type { Movie } from '../fullmovie/movie.ts';
import { movieExports } from '../fullmovie/whole-film.ts';
import { useMediaPool } from '../mediapool/project.ts';
import { useMediaPoolRun } from '../mediapool/run.ts';
import { useProjectsAndJobs } from '../projects/jobs/projects-and-jobs.ts';
import type { RunStatus } from '../projects/runs/run-status.ts';
import { getUserId, useSession } from '../service/session.ts';
import type { Flow } from '../veloran/flow/flow.ts';
import { localReels } from './local-reels.ts';
import { useOpenFilm } from './open-film.ts';
import { openProject } from './opening/open-project.ts';
import { showProduct, useProduct } from './product.ts';
import type { ProductMode } from './product-names.ts';
import { useOpenMovie } from './shown-movie.ts';
import type { RunReport } from './status/describe-run.ts';
import { useFilmReport, useMovieReport } from './status/film-status.tsx';
import { useView } from './view.ts';

const NOTABLE_PCT = 5;

const ends: Partial<Record<RunStatus, string>> = { done: 'Ready', error: 'Failed' };

interface RunProps {
  mode: ProductMode;
  status: RunStatus;
  projectId: string | null;
  /** The one that the product shows, where it is shown. */
  openId: string | null;
  name: string;
  progress: number;
}

/** Stands for a film that is made, or has ended, while something else is on screen. */
const Run = ({ mode, status, projectId, openId, name, progress }: RunProps) => {
  const isShown = useProduct((product) => product.mode === mode);
  const isProduct = useView(({ view }) => view === 'product');
  const isOpen = projectId === openId;
  if (status === 'idle' || (isOpen && isShown && isProduct)) return null;
  const pct = Math.round(progress);
  return (
    <button
      type="button"
      className="background-run"
      title="Background project — click to view"
      data-status={status}
      onClick={() => (isOpen ? showProduct(mode) : void openProject(projectId))}
    >
      <i />
      <span>{name || 'Background project'}</span>
      {pct > NOTABLE_PCT && <span className="tabular">{pct}%</span>}
      {ends[status] && <small>{ends[status]}</small>}
    </button>
  );
};

const MediaPoolRun = () => {
  const { status, projectId, projectName, progress } = useMediaPoolRun();
  const openId = useMediaPool(({ id }) => id);
  return <Run mode="media-pool" name={projectName} {...{ status, projectId, openId, progress }} />;
};

const ReelRun = () => {
  const { run, projectId: openId } = useStore(localReels.state);
  if (!run || run.isSeen) return null;
  return <Run mode="reels" name="Reel" openId={openId} {...run} />;
};

type MovieExport = NonNullable<ReturnType<typeof movieExports.getState>[string]>;

const ExportRun = ({ projectId, state }: Pick<MovieExport, 'state'> & { projectId: string }) => {
  const { phase, pct: progress } = useStore(state);
  const openId = useOpenMovie(({ movie }) => movie?.projectId ?? null);
  const couple = useProjectsAndJobs((listed) => coupleOfMovie(projectId, listed));
  const status = phase === 'run' ? 'processing' : 'idle';
  return (
    <Run
      mode="full-movie"
      name={`Exporting ${couple || 'full movie'}`}
      {...{ status, projectId, openId, progress }}
    />
  );
};

/** Movies that are exported while their user is elsewhere, and not those of an account that signed out. */
const ExportRuns = () => {
  const user = useSession(getUserId);
  return Object.entries(useStore(movieExports)).map(
    ([projectId, own]) =>
      own?.owner === user && <ExportRun key={projectId} {...{ projectId, state: own.state }} />,
  );
};

/** How the film or the movie gets on that lies behind the product on screen. */
const RunBehind = ({
  mode,
  name,
  report,
}: Pick<RunProps, 'mode' | 'name'> & { report: RunReport }) => {
  const { status, uploadProgress } = report;
  if (status !== 'processing') return null;
  const progress = uploadProgress ?? 0;
  return <Run {...{ mode, name, status, progress }} projectId={null} openId={null} />;
};

const FilmRun = ({ flow }: { flow: Flow }) => (
  <RunBehind mode="highlights" name="Making the highlights" report={useFilmReport(flow)} />
);

const MovieRun = ({ movie }: { movie: Movie }) => (
  <RunBehind mode="full-movie" name="Making the full movie" report={useMovieReport(movie)} />
);

/** Whoever reads "Ready" and closes Tovix ends the upload that nothing on screen tells of. */
const RunsBehind = () => {
  const mode = useProduct((product) => product.mode);
  const flow = useOpenFilm((open) => open.flow);
  const movie = useOpenMovie((open) => open.movie);
  // The header tells of it, also until the full movie is there.
  const isFilmTold = mode === 'highlights' || (mode === 'full-movie' && !movie);
  return (
    <>
      {flow && !isFilmTold && <FilmRun flow={flow} />}
      {movie && mode !== 'full-movie' && <MovieRun movie={movie} />}
    </>
  );
};

export const BackgroundRuns = () => (
  <div className="background-runs">
    <RunsBehind />
    <MediaPoolRun />
    <ReelRun />
    <ExportRuns />
  </div>
);
