/*
 * Draws two kinds of table row, one for a job of the service and one for a saved project, through
 * one shared Row. JobRow and SavedProjectRow work out the status, the details, the click and the
 * actions, and Row lays them out. The note takes another path: Row reads it from the book's store
 * and writes it back there itself. Opening, renaming and removing are handed to actions that other
 * modules own.
 */
import { Play } from 'lucide-react';
import { memo, type ReactNode } from 'react';
import { useStore } from 'zustand';
import type { WrittenFilm } from '../../../common/films/written-film.ts';
import { isFullMovie } from '../../../common/projects/legacy-project.ts';
import { Button } from '../../kit/controls.tsx';
import type { MenuItem } from '../../kit/menu.tsx';
import { RemoveButton } from '../../kit/remove-button.tsx';
import type { DownloadPhase } from '../../projects/results/downloads.ts';
import { playFile, revealInFolder } from '../../projects/results/reveal.ts';
import { SaveFilmButton } from '../../projects/results/save-film-button.tsx';
import type { CloudJob } from '../../service/jobs.ts';
import { counted } from '../../shared/format.ts';
import { localFilmOf } from '../../shared/local-film.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { openProject } from '../opening/open-project.ts';
import { resumeJob } from '../opening/resume-job.ts';
import { CancelJobButton } from '../projects/cancel-job-button.tsx';
import type { CloudFilmActions } from '../projects/cloud-films.tsx';
import { InlineNameEditor } from '../projects/inline-name-editor.tsx';
import { renameFilmOfJob, renameProject } from '../projects/project-actions.ts';
import { clockOf } from '../projects/project-row.tsx';
import { removeWedding } from '../projects/removal.ts';
import { sendProjectFilm } from '../projects/send-film.ts';
import { contentsOf } from '../projects-list/contents.ts';
import { cloudJobStatusText } from '../projects-list/job-status.ts';
import { type FullMovieStatus, fullMovieStatusSummary } from '../projects-list/movie-status.ts';
import type { SavedProject } from './couple.ts';
import type { CrmBook } from './crm-records.ts';
import { KebabMenu } from './kebab-menu.tsx';
import { type CrmRecords, coupleKeyOf, noteIn } from './model/records.ts';
import { NoteEditor } from './note-editor.tsx';

/**
 * Made once for all rows, as a formatter costs more to make than to use. No time zone is given, so
 * the day is the user's own.
 */
const dayFormat = new Intl.DateTimeFormat('en-US', {
  month: 'short',
  day: 'numeric',
  year: 'numeric',
});

/** With the time of day, which tells a film from the one that was made anew of it under its name. */
const SavedDay = ({ time }: { time: number | string | undefined }) => {
  // 0, an empty text and a missing time all become an invalid date and show a dash; 0 would
  // otherwise read as a day around the start of 1970.
  const date = new Date(time || Number.NaN);
  if (Number.isNaN(date.getTime())) return '—';
  return (
    <p className="crm-day">
      {dayFormat.format(date)} <small>{clockOf(date.getTime())}</small>
    </p>
  );
};

interface RowProps {
  name: string;
  /**
   * Also begins the spoken label of the button that opens the row, as in “Open project Garden”, so
   * a row with onOpen needs one.
   */
  title?: string;
  time: number | string | undefined;
  /** Whose wedding the note is of, where that is known. */
  project?: SavedProject | null;
  /** The record that held the note before it was. */
  noteKey?: string;
  /**
   * Shown in the note's place while there is no note.
   */
  details: string;
  status: ReactNode;
  book: CrmBook;
  /**
   * Left out where a click has nothing to open; the row then has no such button.
   */
  onOpen?: () => void;
  onRename: (name: string) => void;
  /** Left of the name. */
  sign?: ReactNode;
  actions: ReactNode;
}

/** A click opens it; the name, the note and the actions lie above what is clicked for that. */
const Row = (props: RowProps) => {
  const { name, title, project, noteKey = '', book, onOpen } = props;
  // In the order they are asked: for a film of the wedding “day” made by job_2 that is “day”, then
  // “cloud:job_2”. An edit goes to the first key alone, and an older note under the second is
  // passed over from then on. Worked out anew from the records at hand, because a film that gets
  // notes of its own changes its key.
  const keysIn = (records: CrmRecords) =>
    project ? [coupleKeyOf(records, project), noteKey] : [noteKey];
  // Selects the text and not the record, so a change elsewhere in the book does not draw this row
  // again.
  const note = useStore(book.records, (records) => noteIn(records, keysIn(records)));
  return (
    <tr title={title}>
      <td>
        {onOpen && (
          <button
            type="button"
            className="crm-open"
            aria-label={`${title} ${name || 'Untitled'}`}
            onClick={onOpen}
          />
        )}
        {props.sign}
        <InlineNameEditor name={name} onRename={props.onRename} />
      </td>
      <td>
        <SavedDay time={props.time} />
      </td>
      <td className="crm-above">
        <NoteEditor
          note={note}
          fallback={props.details}
          onChange={(note) => book.patch(keysIn(book.records.getState())[0] ?? noteKey, { note })}
        />
      </td>
      <td>{props.status}</td>
      <td className="crm-above">{props.actions}</td>
    </tr>
  );
};

/**
 * In characters; the row's title has the whole reason.
 */
const ERROR_LENGTH = 60;

interface JobProps extends CloudFilmActions {
  job: CloudJob;
  /** What it was made of, on this computer. */
  project?: SavedProject | null;
  book: CrmBook;
  download: DownloadPhase;
}

export const JobRow = (props: JobProps) => {
  const { job, project, book, download, onSave, onWatch } = props;
  const { jobId, name, status, resultUrl, uploadsComplete } = job;
  const isDone = status === 'done';
  // What is neither done nor failed counts as under way, whatever its status says, and can be
  // cancelled until its uploads are complete.
  const hasFailed = status === 'error' || status === 'cancelled';
  // Where there is a message it takes the place of the row's usual title.
  const reason = job.errorMessage ? sanitizeErrorMessage(job.errorMessage) : '';
  const edit = () => void resumeJob(job);
  // A highlights film lies in its rounds on this computer: the service has none to watch.
  const watch = resultUrl ? () => onWatch(job) : null;
  // Must say what the click below does: it watches where the service has a film, and edits where
  // it has none.
  const opening = watch ? 'Click to watch' : 'Open project';
  const menu: MenuItem[] = [
    {
      label: 'Delete permanently',
      danger: true,
      onSelect: () => void removeWedding({ name, job }),
    },
  ];
  // Put in front, so that deleting stays last. Where a click on the row plays the film, this is
  // the way to edit it.
  if (isDone) menu.unshift({ label: 'Edit project', onSelect: edit });
  return (
    <Row
      name={name}
      title={reason || (isDone ? opening : undefined)}
      time={job.createdAt}
      // A draft's note stays with its wedding when its film is made, and made again.
      project={project}
      noteKey={`cloud:${jobId}`}
      details={(hasFailed && reason.slice(0, ERROR_LENGTH)) || '—'}
      status={
        <span className="crm-job-status" data-status={status}>
          {cloudJobStatusText(job)}
        </span>
      }
      book={book}
      onOpen={isDone ? (watch ?? edit) : undefined}
      onRename={(typed) => void renameFilmOfJob(jobId, typed)}
      sign={
        isDone && (
          <span className="crm-play">
            <Play aria-hidden="true" />
          </span>
        )
      }
      actions={
        <>
          {isDone && resultUrl && (
            <SaveFilmButton
              label="Download mp4"
              download={download}
              onSave={() => onSave(job)}
              onReveal={revealInFolder}
            />
          )}
          {!isDone && !hasFailed && !uploadsComplete && <CancelJobButton jobId={jobId} audited />}
          <KebabMenu items={menu} />
        </>
      }
    />
  );
};

const statusOf = (
  { isDamaged }: SavedProject,
  film: WrittenFilm | null,
  movie: FullMovieStatus | null,
): string => {
  // Damage goes before everything else; after it a full movie's label goes before what a film
  // would say.
  if (isDamaged) return 'Damaged';
  return movie?.label ?? (film ? 'Rendered' : 'Draft');
};

interface SavedProps {
  project: SavedProject;
  /** Of a full movie. */
  jobs?: CloudJob[];
  book: CrmBook;
}

/**
 * Drawn anew by its parent only when project, jobs or book is another object, so a changed project
 * has to be a new one and not the old one altered in place. A new note gets through all the same,
 * as Row follows the store itself.
 */
export const SavedProjectRow = memo(({ project, jobs, book }: SavedProps) => {
  const { id } = project;
  const film = localFilmOf(project);
  // Null for other projects, whose status then goes by their film and whose details go by their
  // contents.
  const movie = isFullMovie(project) ? fullMovieStatusSummary(project, jobs) : null;
  const open = () => void openProject(id);
  const menu: MenuItem[] = [{ label: 'Edit project', onSelect: open }];
  // A project without a film on this computer has neither Send nor the Watch button.
  if (film) menu.push({ label: 'Send', onSelect: () => void sendProjectFilm(project, film) });
  return (
    <Row
      name={project.name ?? ''}
      title="Open project"
      time={project.savedAt}
      project={project}
      details={movie ? counted(movie.count, 'chapter') : contentsOf(project)}
      status={statusOf(project, film, movie)}
      book={book}
      onOpen={open}
      onRename={(name) => void renameProject(id, name)}
      actions={
        <>
          {film && (
            <Button size="small" title="Watch video" onClick={() => playFile(film)}>
              Watch
            </Button>
          )}
          <KebabMenu items={menu} />
          <RemoveButton
            label="Remove"
            title="Remove project"
            onRemove={() => void removeWedding({ name: project.name ?? '', projectId: id })}
          />
        </>
      }
    />
  );
});
