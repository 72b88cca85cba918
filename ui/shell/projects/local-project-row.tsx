/*
 * Draws one project saved on this computer as a row of the projects list. A full movie is summed
 * up together with its jobs, and that summary feeds the poster, the busy mark and the line of
 * text; other projects go by their own status and contents. The local film, if there is one,
 * decides whether Watch and Send can be used. Opening, renaming and removing all work by the
 * project's id.
 */
import { isFullMovie, type LegacyProject } from '../../../common/projects/legacy-project.ts';
import { Button } from '../../kit/controls.tsx';
import { RemoveButton } from '../../kit/remove-button.tsx';
import { playFile } from '../../projects/results/reveal.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { localFilmOf } from '../../shared/local-film.ts';
import { CANNOT_READ, openProject } from '../opening/open-project.ts';
import { contentsOf } from '../projects-list/contents.ts';
import { firstSourceOf } from '../projects-list/first-clip.ts';
import { type FullMovieStatus, fullMovieStatusSummary } from '../projects-list/movie-status.ts';
import { renameProject } from './project-actions.ts';
import { ProjectPoster } from './project-poster.tsx';
import { ProjectRow } from './project-row.tsx';
import { removeWedding } from './removal.ts';
import { sendProjectFilm } from './send-film.ts';

interface Props {
  project: LegacyProject;
  name: string;
  /** Of a full movie. */
  jobs?: CloudJob[];
  time: number;
}

const metaOf = (project: LegacyProject, movie: FullMovieStatus | null): string => {
  // Comes first, so a damaged project says so even when its status is draft.
  if (project.isDamaged) return CANNOT_READ;
  // A draft is called that before any summary is looked at; contents are described only where no
  // summary text exists.
  return project.status === 'draft' ? 'Draft' : (movie?.text ?? contentsOf(project));
};

export const LocalProjectRow = ({ project, name, jobs, time }: Props) => {
  const { id = '', status } = project;
  const film = localFilmOf(project);
  const summary = isFullMovie(project) ? fullMovieStatusSummary(project, jobs) : null;
  const isDraft = status === 'draft';
  // Without a summary this is false, so only a full movie can be ready. Another project with a
  // local film still gets the play sign.
  const isReady = !isDraft && summary?.label === 'Ready';
  // The summary outranks the stored status: if it says `processing: false`, a project stored as
  // processing is not shown busy.
  const isBusy = summary?.processing ?? status === 'processing';
  const open = () => void openProject(id);
  return (
    <ProjectRow
      poster={
        <ProjectPoster
          clip={firstSourceOf(project)}
          sign={isReady || film ? 'play' : 'dot'}
          ready={isReady}
          busy={isBusy}
        />
      }
      name={name}
      meta={metaOf(project, summary)}
      title="Open project"
      time={time}
      onOpen={open}
      onRename={(name) => void renameProject(id, name)}
      menu={[
        { label: 'Edit project', onSelect: open },
        { label: 'Send', disabled: !film, onSelect: () => void sendProjectFilm(project, film) },
      ]}
      action={
        film && (
          <Button size="small" title="Watch video" onClick={() => playFile(film)}>
            Watch
          </Button>
        )
      }
      remove={
        <RemoveButton
          label="Remove"
          title="Remove project"
          className="project-remove"
          onRemove={() => void removeWedding({ name, projectId: id })}
        />
      }
    />
  );
};
