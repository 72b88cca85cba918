/*
 * Moves the user between products and, between highlights and full movie, takes the footage along.
 * switchProduct first asks isReady whether the other side already has what belongs there; if so,
 * or if an empty film just needs a fresh movie, it shows the product at once. Otherwise prepare
 * finds the linked project or begins a new one from the open side, under a check that drops the
 * work once it is no longer current. Pairs that were settled this way go into memo, which lets
 * isReady skip the search next time.
 */
import type { FlowState, StoredFlow } from '../../../common/films/flow.ts';
import type { ProjectRecord } from '../../../common/projects/highlights-project.ts';
import { fullMovieOf, type LegacyProject } from '../../../common/projects/legacy-project.ts';
import { desktopBridge } from '../../bridge.ts';
import { isGenerating } from '../../film/making.ts';
import { addToast } from '../../kit/toasts.tsx';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { createLinkMemo, findLinkedProject } from '../../projects/library/project-links.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { getUserId } from '../../service/session.ts';
import type { StillCurrent } from '../../shared/latest-run.ts';
import { replaceFilm, useOpenFilm } from '../open-film.ts';
import { areReelsEnabled, showProduct, useProduct } from '../product.ts';
import type { Product, ProductMode } from '../product-names.ts';
import { newMovieKey, startNewMovie, useOpenMovie } from '../shown-movie.ts';
import { sharedMovieFlow } from './open-movie.ts';
import { CANNOT_OPEN, openProject } from './open-project.ts';
import { beginOpening, endOpening } from './opens.ts';

/** Highlights and full movie of one wedding are one switch apart. */

const memo = createLinkMemo();

const openFilmState = (): FlowState | null => useOpenFilm.getState().flow?.film.getState() ?? null;

/**
 * The inner callback runs a frame after the outer one, so the browser gets to paint in between.
 */
const twoFrames = (): Promise<void> =>
  new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(() => done())));

/**
 * A link recorded on either side is enough. Without the test for a movie, a missing one would give
 * undefined, which would equal a film's unset sharedMovieId.
 */
const areLinked = (film: FlowState, movie: StoredFlow | null): boolean =>
  Boolean(movie) &&
  (movie?.highlightProjectId === film.projectId || film.sharedMovieId === movie?.projectId);

/** Nobody has made a full movie beside this empty film yet. */
const isUnclaimed = ({ projectId, files, made, sharedMovieId }: FlowState): boolean => {
  // Until the projects are loaded, the lack of a claim proves nothing, so the answer is then false
  // and the full search runs.
  const { projects, projectsLoaded } = useProjectsAndJobs.getState();
  const claims = [
    sharedMovieFlow()?.highlightProjectId,
    ...projects.map((project) => fullMovieOf(project)?.sharedHighlightsId),
  ];
  const isEmpty = files.length === 0 && !made?.files.length && !sharedMovieId;
  return isEmpty && projectsLoaded && !claims.includes(projectId);
};

/** Whether the product only has to be shown: what belongs there is there. */
const isReady = (from: ProductMode, to: Product): boolean => {
  const film = openFilmState();
  const movie = sharedMovieFlow();
  const { key, projectId: id, reopening } = useOpenMovie.getState();
  if (from === 'highlights' && to === 'full-movie')
    return (
      !film ||
      // Another movie in its place would give it up.
      reopening !== null ||
      areLinked(film, movie) ||
      memo.matches(to, getUserId(), film, { key, id })
    );
  if (from === 'full-movie' && to === 'highlights') {
    // With no movie open there is nothing to carry over, so highlights can be shown as they are.
    if (!movie || (film && areLinked(film, movie))) return true;
    const shown = { key: useOpenFilm.getState().key, id: film?.projectId };
    return memo.matches(to, getUserId(), movie, shown);
  }
  return true;
};

/** From the open movie back to this film, whatever else was made of the footage. */
const rememberWayBack = (): void => {
  const movie = sharedMovieFlow();
  if (movie) memo.remember('highlights', getUserId(), movie, { key: useOpenFilm.getState().key });
};

/** A film and a movie of two weddings: each is still there when its user comes back to it. */
const keepBoth = (from: ProductMode, to: Product): void => {
  // Applies only while a movie is still reopening: its id is stored under this film, so the way
  // back can match it.
  const film = openFilmState();
  const { reopening } = useOpenMovie.getState();
  if (from === 'full-movie' && to === 'highlights' && film && reopening)
    memo.remember('full-movie', getUserId(), film, { id: reopening });
};

const openMovieOf = async (open: FlowState, still: StillCurrent): Promise<void> => {
  const bridge = desktopBridge();
  const { projects } = useProjectsAndJobs.getState();
  const { sharedMovieId: id } = open;
  const linked = id ? await bridge?.loadProject(id) : null;
  // The movie that it was linked with may have been deleted since.
  const film = linked ? open : { ...open, sharedMovieId: null };
  // The movie just loaded spares reading the whole list. If it is gone, the projects in the store
  // are searched before the bridge is asked.
  const known = linked && id ? { ...linked, id } : findLinkedProject(film, projects, 'movie');
  // Null when the list could not be read; the search then falls back on the store, and a movie
  // begun after that is not remembered.
  const listed = known ? [known] : await bridge?.listProjects().catch(() => null);
  if (!still()) return;
  const movie = findLinkedProject<LegacyProject>(film, listed ?? projects, 'movie');
  if (movie?.id) {
    // A false result is an error only while this switch is current; otherwise the next check
    // returns quietly.
    if (!(await openProject(movie.id, { onTheWay: still })) && still())
      throw new Error('Linked movie unavailable');
    if (!still()) return;
    memo.remember('full-movie', getUserId(), open, { id: movie.id });
    return rememberWayBack();
  }
  const key = newMovieKey(film.projectId);
  // Begun beside this film already, it may have been worked on.
  if (useOpenMovie.getState().key !== key) startNewMovie(key);
  // Remembered only after a real look at the projects. Without one, a linked movie might exist
  // unseen, and the memo would hide it from the next switch.
  if (listed) memo.remember('full-movie', getUserId(), open, { key });
};

const loadHighlights = async (wanted: string | null | undefined, still: StillCurrent) => {
  const found: ProjectRecord[] = [];
  // The wanted id may be that of the stored entry or of the film inside it. With none wanted,
  // every entry is a candidate.
  const entries = (await tovixProjectStorage.request({ op: 'list' })).filter(
    ({ id, projectId }) => !wanted || id === wanted || projectId === wanted,
  );
  // Loaded one at a time so the loop can stop midway. The list may then be incomplete, which is
  // why the caller checks still before using it.
  for (const { id } of entries) {
    if (!still()) break;
    const project = await tovixProjectStorage.request({ op: 'load', id });
    if (project) found.push(project);
  }
  return found;
};

const openHighlightsOf = async (movie: StoredFlow, still: StillCurrent): Promise<void> => {
  const { flow: open } = useOpenFilm.getState();
  if (open && isGenerating(open.making.getState())) throw new Error('Highlights are busy');
  // Taken out of the movie's state so that a new film made from the rest does not inherit a link
  // to highlights.
  const { highlightProjectId, ...shared } = movie;
  const candidates = await loadHighlights(highlightProjectId, still);
  if (!still()) return;
  const linked = findLinkedProject(movie, candidates, 'highlights');
  if (highlightProjectId && !linked) throw new Error('Linked highlights unavailable');
  // The linked film is the open one: only its link is set, and its state stays in place instead of
  // being replaced by the stored record.
  if (open && linked && linked.flow.projectId === open.film.getState().projectId) {
    open.film.setState({ sharedMovieId: movie.projectId });
    return;
  }
  // A linked film keeps its own id, or takes that of its record; a new id is made only when
  // nothing is linked.
  const projectId = linked?.flow.projectId ?? linked?.id ?? `proj_${crypto.randomUUID()}`;
  const flow: StoredFlow = linked?.flow ?? {
    ...shared,
    // Their times are those of other songs.
    sectionsProposed: true,
    sharedOfferedPaths: (movie.files ?? []).map(({ path }) => path),
  };
  // A linked record keeps its other fields. For a new film the spread adds nothing, so it starts
  // with its flow alone. Either way it now points to this movie.
  const film = { ...linked, flow: { ...flow, projectId, sharedMovieId: movie.projectId } };
  const key = replaceFilm(film);
  if (!key) throw new Error('The film could not be stored');
  memo.remember('highlights', getUserId(), movie, { key });
};

const prepare = async (product: Product, still: StillCurrent): Promise<void> => {
  const film = openFilmState();
  const movie = sharedMovieFlow();
  if (product === 'full-movie' && film) await openMovieOf(film, still);
  if (product === 'highlights' && movie) await openHighlightsOf(movie, still);
};

export const switchProduct = async (product: Product): Promise<void> => {
  const { mode, loading } = useProduct.getState();
  if (product === 'reels' && !areReelsEnabled()) return;
  // What is on its way there is what the click asks for.
  if (product === loading) return;
  const film = openFilmState();
  const isPlain = isReady(mode, product);
  // An empty film that no movie claims has nothing to search for, so its movie begins right here,
  // without the loading state.
  const beginsMovie = !isPlain && product === 'full-movie' && film !== null && isUnclaimed(film);
  if (beginsMovie) startNewMovie(newMovieKey(film.projectId));
  if (isPlain || beginsMovie) {
    beginOpening();
    keepBoth(mode, product);
    return showProduct(product);
  }
  const still = beginOpening(product);
  try {
    // Gives the screen time to paint before the loading work starts.
    await twoFrames();
    if (still()) await prepare(product, still);
    if (still()) showProduct(product);
  } catch (error) {
    console.error('[linked-project-open]', error);
    if (still()) addToast({ message: CANNOT_OPEN, type: 'error' });
  }
  await twoFrames();
  // Reached after a failure too, since the catch above does not throw again.
  endOpening(still);
};
