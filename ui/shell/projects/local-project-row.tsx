import { X } from 'lucide-react';
import type { LegacyProject } from '../../../common/projects/records.ts';
import { Button, IconButton } from '../../kit/controls.tsx';
import { playFile, revealInFolder } from '../../projects/results/reveal.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { baseName } from '../../shared/base-name.ts';
import { isLocalFilm } from '../../shared/local-film.ts';
import { openProject } from '../opening/open-project.ts';
import { firstClipOf } from '../projects-list/first-clip.ts';
import { fullMovieStatusSummary } from '../projects-list/movie-status.ts';
import { removeProject, renameProject } from './project-actions.ts';
import { ProjectPoster } from './project-poster.tsx';
import { ProjectRow } from './project-row.tsx';

const detailsOf = ({ mpClips, filesCount = 0, songPath }: LegacyProject): string => {
  const song = songPath ? ` · ♪ ${baseName(songPath)}` : '';
  return `${mpClips?.length ?? filesCount} clips${song}`;
};

interface Props {
  project: LegacyProject;
  name: string;
  /** Of a full movie. */
  jobs?: CloudJob[];
  time: number;
}

export const LocalProjectRow = ({ project, name, jobs, time }: Props) => {
  const { id = '', type, status, outputPath, zaze } = project;
  const film = isLocalFilm(outputPath) ? outputPath : null;
  const summary = type === 'zaze' ? fullMovieStatusSummary(project, jobs) : null;
  const isDraft = status === 'draft';
  const isReady = !isDraft && summary?.label === 'Ready';
  const isBusy = summary
    ? summary.processing
    : zaze?.runState?.status === 'processing' || status === 'processing';
  const open = () => void openProject(id);
  return (
    <ProjectRow
      poster={
        <ProjectPoster
          clip={firstClipOf(project)}
          sign={isReady || film ? 'play' : 'dot'}
          ready={isReady}
          busy={isBusy}
        />
      }
      name={name}
      meta={isDraft ? 'Draft' : (summary?.text ?? detailsOf(project))}
      title="Open project"
      time={time}
      onOpen={open}
      onRename={(name) => void renameProject(id, name)}
      menu={[
        { label: 'Edit project', onSelect: open },
        { label: 'Send', disabled: !film, onSelect: () => revealInFolder(film) },
      ]}
      action={
        film && (
          <Button size="small" title="Watch video" onClick={() => playFile(film)}>
            Watch
          </Button>
        )
      }
      remove={
        <IconButton
          label="Remove"
          title="Remove project"
          className="project-remove"
          onClick={() => void removeProject(id)}
        >
          <X aria-hidden="true" />
        </IconButton>
      }
    />
  );
};
