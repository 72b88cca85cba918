/*
 * Lists the saved projects as couples, each with its name, wedding date, film, revisions and
 * delivery status. useCouples works out the totals, the search result and the labels that tell
 * films apart; Couples draws them and gives each row its project and the shared book. A row reads
 * its record through useCouple and writes back through the same hook, so edits go to the book and
 * return through its store. Opening, sending and removing are handed to functions outside.
 */
import './couples.css';
import { memo } from 'react';
import type { WrittenFilm } from '../../../common/films/written-film.ts';
import { Button } from '../../kit/controls.tsx';
import type { MenuItem } from '../../kit/menu.tsx';
import { moveRowsInUse } from '../../kit/moving-rows.ts';
import { useAreListsLoading, useProjectsAndJobs } from '../../projects/jobs/projects-and-jobs.ts';
import { playFile } from '../../projects/results/reveal.ts';
import { fileManager } from '../../shared/file-manager.ts';
import { openProject } from '../opening/open-project.ts';
import { removeWedding } from '../projects/removal.ts';
import { sendProjectFilm } from '../projects/send-film.ts';
import { type SavedProject, useCouple } from './couple.ts';
import { CoupleNameEditor } from './couple-name-editor.tsx';
import { CrmEmptyState } from './crm-empty-state.tsx';
import type { CrmBook } from './crm-records.ts';
import { DateEditor } from './date-editor.tsx';
import { FindCouple, nobodyFound } from './find-couple.tsx';
import { KebabMenu } from './kebab-menu.tsx';
import { avatarColor, coupleInitials } from './model/avatar.ts';
import { formatLongDate, formatShortDate } from './model/calendar.ts';
import { countWeddings } from './model/season.ts';
import { Revisions } from './revisions.tsx';
import { StatusButton } from './status-button.tsx';
import { useCouples } from './use-couples.ts';

/**
 * Hidden from screen readers, since the name stands next to it as text. Without a name it has a
 * question mark and no colour of its own.
 */
const Avatar = ({ name }: { name: string }) => (
  <span
    className="crm-avatar"
    style={name ? { background: avatarColor(name) } : undefined}
    data-empty={!name}
    aria-hidden="true"
  >
    {name ? coupleInitials(name) : '?'}
  </span>
);

/**
 * Watching and showing need a file, so these two entries are left out, not disabled, when the
 * project has no local film. Continuing and removing are offered in both cases.
 */
const menuOf = (project: SavedProject, film: WrittenFilm | null): MenuItem[] => [
  { label: 'Continue editing', onSelect: () => void openProject(project.id) },
  ...(film
    ? [
        { label: 'Watch film', onSelect: () => playFile(film) },
        { label: `Show in ${fileManager()}`, onSelect: () => void sendProjectFilm(project, film) },
      ]
    : []),
  {
    label: 'Remove project',
    danger: true,
    // Removal goes by the project's id; a project without a name passes an empty string.
    onSelect: () => void removeWedding({ name: project.name ?? '', projectId: project.id }),
  },
];

interface RowProps {
  /**
   * The whole project is passed down, and memo compares it by reference: a row is drawn again only
   * for a new project object, version or book, or when a store that it reads changes.
   */
  project: SavedProject;
  /** Which one it is, where others are called the same. */
  version?: string;
  book: CrmBook;
}

/**
 * Memoized because typing in the search renders the whole list; rows whose props stay the same are
 * skipped.
 */
const CoupleRow = memo(({ project, version, book }: RowProps) => {
  const couple = useCouple(project, book);
  const { name, weddingDate, film, filmTitle, change } = couple;
  // Of a highlights film the service has none to download.
  const canDownload = useProjectsAndJobs(({ jobs }) =>
    jobs.some(({ jobId, resultUrl }) => jobId === project.cloudJobId && resultUrl),
  );
  // Used only when there is no local film. If the project's cloud job has a result address, the
  // tooltip tells the user to download it first; otherwise filmTitle reads "No rendered film yet".
  const missing = canDownload ? 'Download the film first (Projects view)' : filmTitle;
  return (
    <li className="crm-couple" title={project.name}>
      <Avatar name={name} />
      <div className="crm-who">
        <CoupleNameEditor
          name={name}
          projectName={project.name}
          film={version}
          onChange={(coupleName) => change({ coupleName })}
        />
        <DateEditor date={weddingDate} onChange={(date) => change({ weddingDate: date })}>
          {weddingDate ? `Married ${formatLongDate(weddingDate)}` : 'Set wedding date'}
        </DateEditor>
      </div>
      <p title={filmTitle}>
        {couple.filmLength}
        <small>Film</small>
      </p>
      <div>
        <Revisions count={couple.revisions} onChange={(revisions) => change({ revisions })} />
        <small>Revisions</small>
      </div>
      <StatusButton status={couple.status} onClick={couple.changeStatus}>
        {formatShortDate(couple.deliveredDay) || '—'}
      </StatusButton>
      <Button
        size="small"
        disabled={!film}
        title={film ? "Open the film's folder — send it to the couple from there" : missing}
        onClick={() => void sendProjectFilm(project, film)}
      >
        Send film
      </Button>
      <KebabMenu items={menuOf(project, film)} />
    </li>
  );
});

interface Props {
  projects: readonly SavedProject[];
  book: CrmBook;
}

/** Who has a film, who waits for one, and who is still to be sent theirs. */
export const Couples = ({ projects, book }: Props) => {
  // The heading and the empty state go by couples, the list by shown. A search without a match
  // therefore keeps the search field and says that nobody was found, instead of claiming that
  // there are no couples.
  const { couples, films, totals, shown, search, setSearch } = useCouples(projects, book);
  // Holds back the count while the lists load and no couple is there yet, so that a total of zero
  // is not shown too early. Once there are couples, the count stays visible during loading.
  const isLoading = useAreListsLoading();
  return (
    <>
      <header>
        <h2>Couples</h2>
        {(couples.length > 0 || !isLoading) && (
          <p>
            {countWeddings(totals.weddings)} · {totals.delivered} delivered
          </p>
        )}
        {couples.length > 0 && <FindCouple search={search} onSearch={setSearch} />}
      </header>
      {couples.length === 0 ? (
        <CrmEmptyState
          text="No couples yet"
          hint="Every saved project shows up here as a couple to track"
        />
      ) : (
        <ul ref={moveRowsInUse}>
          {shown.map((project) => (
            <CoupleRow
              key={project.id}
              project={project}
              version={films.get(project.id)}
              book={book}
            />
          ))}
          {shown.length === 0 && <li className="crm-nobody">{nobodyFound(search)}</li>}
        </ul>
      )}
    </>
  );
};
