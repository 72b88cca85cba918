import { ArrowLeft } from 'lucide-react';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import { Button } from '../../kit/controls.tsx';
import { PosterTile } from '../../media/posters/poster-tile.tsx';
import { formatClockRounded } from '../../shared/format.ts';
import { useReport } from '../context.ts';
import type { MontageTimeline } from '../model/hand-over.ts';
import { EditorMenu } from '../screen/editor-menu.tsx';
import type { ChapterFilm } from './chapter-film.ts';

const MOST_CUTS = 20;

/** The film at a glance: cuts from all of it, as wide as they are long. */
const Cuts = ({ clips }: Pick<MontageTimeline, 'clips'>) => {
  const step = Math.max(1, clips.length / MOST_CUTS);
  const shown = clips.filter(
    (_, index) => Math.floor(index / step) !== Math.floor((index - 1) / step),
  );
  return (
    <div className="hm-cuts" aria-hidden="true">
      {shown.map((clip) => (
        <div key={`${clip.file} ${clip.start_in_file}`} style={{ flexGrow: clip.duration }}>
          <PosterTile path={clip.file} clipId={clip.file} at={clip.start_in_file} lazy />
        </div>
      ))}
    </div>
  );
};

interface Props {
  chapter: FullMovieChapter;
  film: ChapterFilm;
}

/** A montage chapter with its film. */
export const ChapterDone = ({ chapter, film }: Props) => {
  const { name = '' } = chapter;
  const { timeline } = useReport(chapter);
  const clips = timeline?.clips ?? [];
  const length = timeline?.duration ?? 0;
  const setUp = () => film.isRenewed.setState(true, true);
  return (
    <>
      <Cuts clips={clips} />
      <div className="hm-done">
        <Button
          size="small"
          kind="quiet"
          title="View files and song"
          aria-label="Back to files and song"
          onClick={setUp}
        >
          <ArrowLeft aria-hidden="true" />
          Back
        </Button>
        <div>
          <h3>{name} is ready</h3>
          <p>
            {length > 0
              ? `${formatClockRounded(length)} · ${clips.length} cuts`
              : 'Saved under Projects › Full movie'}
          </p>
        </div>
        <Button kind="quiet" onClick={setUp}>
          New {name.toLowerCase() || 'chapter'}
        </Button>
        <EditorMenu disabled={clips.length === 0} onChoose={film.openEditor} />
        <Button disabled={clips.length === 0} onClick={film.exportFilm}>
          Export video
        </Button>
      </div>
    </>
  );
};
