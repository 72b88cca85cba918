/*
 * Draws the CRM page: the tabs, and below them the panel of the chosen one. Saved projects, jobs
 * and highlights films are joined into one list of couples for all three panels, and into a second
 * list, newest first, for the projects panel. The panels share one book of notes, so what is noted
 * in one is there in the next.
 */
import './crm-view.css';
import './cells.css';
import { useEffect, useMemo, useState } from 'react';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import { isFullMovie, type LegacyProject } from '../../../common/projects/legacy-project.ts';
import { timeOf } from '../../../common/projects/times.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { getUserId } from '../../service/session.ts';
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import { refreshFilms, useSavedFilms } from '../projects/saved-films.ts';
import { filmsWithoutJob, formerProjects, jobsToShow } from '../projects-list/films-without-job.ts';
import { AllProjects } from './all-projects.tsx';
import type { SavedProject } from './couple.ts';
import { Couples } from './couples.tsx';
import { openCrmBook } from './crm-records.ts';
import { CRM_TABS, type CrmTab, CrmTabs } from './crm-tabs.tsx';
import { Deliveries } from './deliveries.tsx';

const TAB_KEY = 'tovix-crm-view';

const readTab = (): CrmTab => {
  const stored = safeLocalStorage?.getItem(TAB_KEY);
  // A stored id that is no tab, or none at all, leads to the deliveries.
  return CRM_TABS.find(({ id }) => id === stored)?.id ?? 'deliveries';
};

const writeTab = (tab: CrmTab): void => {
  try {
    safeLocalStorage?.setItem(TAB_KEY, tab);
  } catch {
    // The next visit begins with the tab before it.
  }
};

/**
 * Projects without an id are left out, because notes and rows are kept by id.
 */
const hasId = (project: LegacyProject): project is SavedProject => Boolean(project.id);

/** A highlights film has a store of its own; its wedding is delivered like any other. */
const asSavedProject = (film: ProjectIndexEntry, former?: string): SavedProject => {
  const { id, isDamaged, name, savedAt, createdAt, cloudJobId, lastMovie: outputPath } = film;
  // Films of earlier versions don't tell their wedding.
  const { weddingId = former } = film;
  // Picked one by one, so that nothing else of the film's entry gets into the project.
  const facts = { id, isDamaged, name, savedAt, createdAt, cloudJobId, weddingId };
  return { ...facts, outputPath, isFilm: true };
};

const useProjects = () => {
  const { projects: saved, jobs } = useProjectsAndJobs();
  const { films } = useSavedFilms();
  const shownJobs = useMemo(() => jobsToShow(films, jobs), [films, jobs]);
  // Asks for the films once each time the view is shown.
  useEffect(() => void refreshFilms(), []);
  // Jobs are told anew every few seconds, which changes no couple.
  const formerText = JSON.stringify(formerProjects(films, jobs));
  const couples = useMemo(() => {
    // Text is compared by its content, so equal answers leave the list and its rows alone. The
    // object itself would be a new one at each render and make the memo useless.
    const former: Record<string, string> = JSON.parse(formerText);
    const here = new Set(films.map(({ id }) => id));
    // The ids of the saved full movies, which are compared with the wedding that a film tells.
    const movies = new Set(saved.filter(isFullMovie).map(({ id }) => id));
    // The film that was made anew stands for its wedding, and a full movie for its chapters' earlier films.
    const isReplaced = ({ id, weddingId }: ProjectIndexEntry) =>
      here.has(former[id] ?? '') || movies.has(weddingId);
    // With former { f1: 'f2' } and both films here, f1 is left out and f2 stays. Without f2, f1
    // stays, and 'f2' is taken as its wedding if it tells none itself.
    const own = films.filter((film) => !isReplaced(film));
    return [...saved.filter(hasId), ...own.map((film) => asSavedProject(film, former[film.id]))];
  }, [saved, films, formerText]);
  const withoutJob = useMemo(() => {
    // Gives each project the wedding of the film with the same id; those without such a film get
    // undefined.
    const weddings = new Map(films.map(({ id, weddingId }) => [id, weddingId]));
    return [...saved, ...filmsWithoutJob(films, saved, jobs)]
      .filter(hasId)
      .map((project) => ({ ...project, weddingId: weddings.get(project.id) }))
      .sort((a, b) => timeOf(b.savedAt) - timeOf(a.savedAt));
  }, [saved, jobs, films]);
  return { jobs: shownJobs, couples, withoutJob };
};

/** The couples of a season, with what the studio notes about each. */
export const CrmView = () => {
  // The tab is also the panel's key, so a change mounts the panel anew and what it kept in its own
  // state is gone.
  const [tab, setTab] = useState(readTab);
  // Made in the state's initializer, since each opening reads the storage and starts a save timer
  // of its own. The book keeps the account that was signed in at that moment.
  const [book] = useState(() =>
    openCrmBook({ page: safeLocalStorage, disk: tovixProjectStorage, owner: getUserId }),
  );
  const { jobs, couples, withoutJob } = useProjects();
  const choose = (chosen: CrmTab) => {
    setTab(chosen);
    writeTab(chosen);
  };
  return (
    <section className="crm-view">
      <CrmTabs chosen={tab} onChoose={choose} />
      <div key={tab} className="ui-card crm-card" role="tabpanel" aria-label={tab}>
        {tab === 'deliveries' && <Deliveries projects={couples} book={book} />}
        {tab === 'projects' && (
          <AllProjects jobs={jobs} projects={withoutJob} saved={couples} book={book} />
        )}
        {tab === 'couples' && <Couples projects={couples} book={book} />}
      </div>
    </section>
  );
};
