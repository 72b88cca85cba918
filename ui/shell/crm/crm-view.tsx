import './crm-view.css';
import './cells.css';
import { useEffect, useMemo, useState } from 'react';
import type { ProjectIndexEntry } from '../../../common/projects/highlights-project.ts';
import type { LegacyProject } from '../../../common/projects/legacy-project.ts';
import { timeOf } from '../../../common/projects/times.ts';
import { useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { tovixProjectStorage } from '../../projects/storage/tovix-project-storage.ts';
import { safeLocalStorage } from '../../shared/safe-local-storage.ts';
import { refreshFilms, useSavedFilms } from '../projects/saved-films.ts';
import { filmsWithoutJob, jobsToShow, replacedFilms } from '../projects-list/films-without-job.ts';
import { AllProjects } from './all-projects.tsx';
import type { SavedProject } from './couple.ts';
import { Couples } from './couples.tsx';
import { openCrmBook } from './crm-records.ts';
import { CRM_TABS, type CrmTab, CrmTabs } from './crm-tabs.tsx';
import { Deliveries } from './deliveries.tsx';

const TAB_KEY = 'tovix-crm-view';

const readTab = (): CrmTab => {
  const stored = safeLocalStorage?.getItem(TAB_KEY);
  return CRM_TABS.find(({ id }) => id === stored)?.id ?? 'deliveries';
};

const writeTab = (tab: CrmTab): void => {
  try {
    safeLocalStorage?.setItem(TAB_KEY, tab);
  } catch {
    // The next visit begins with the tab before it.
  }
};

const hasId = (project: LegacyProject): project is SavedProject => Boolean(project.id);

/** A highlights film has a store of its own; its wedding is delivered like any other. */
const asSavedProject = (film: ProjectIndexEntry): SavedProject => {
  const { id, isDamaged, name, savedAt, cloudJobId, lastMovie: outputPath } = film;
  return { id, isDamaged, name, savedAt, cloudJobId, outputPath };
};

const useProjects = () => {
  const { projects: saved, jobs } = useProjectsAndJobs();
  const { films } = useSavedFilms();
  const shownJobs = useMemo(() => jobsToShow(films, jobs), [films, jobs]);
  useEffect(() => void refreshFilms(), []);
  // Jobs are told anew every few seconds, which changes no couple.
  const replaced = replacedFilms(films, jobs).join(' ');
  const couples = useMemo(
    () => [
      ...saved.filter(hasId),
      ...films.filter(({ id }) => !replaced.split(' ').includes(id)).map(asSavedProject),
    ],
    [saved, films, replaced],
  );
  const withoutJob = useMemo(
    () =>
      [...saved, ...filmsWithoutJob(films, saved, jobs)]
        .filter(hasId)
        .sort((a, b) => timeOf(b.savedAt) - timeOf(a.savedAt)),
    [saved, jobs, films],
  );
  return { jobs: shownJobs, couples, withoutJob };
};

/** The couples of a season, with what the studio notes about each. */
export const CrmView = () => {
  const [tab, setTab] = useState(readTab);
  const [book] = useState(() => openCrmBook({ page: safeLocalStorage, disk: tovixProjectStorage }));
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
