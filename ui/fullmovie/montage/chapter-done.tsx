/*
 * Shows a montage chapter whose film is made: its cuts, its length and the ways on from there.
 * Cuts and length are read from the timeline in the chapter's report, while the buttons act on the
 * chapter's film.
 */
import { ArrowLeft } from 'lucide-react';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import { Button } from '../../kit/controls.tsx';
import { formatClockRounded } from '../../shared/format.ts';
import { useReport } from '../context.ts';
import { Cuts } from '../screen/cuts.tsx';
import { EditorMenu } from '../screen/editor-menu.tsx';
import type { ChapterFilm } from './chapter-film.ts';

interface Props {
  chapter: FullMovieChapter;
  film: ChapterFilm;
}

/** A montage chapter with its film. */
export const ChapterDone = ({ chapter, film }: Props) => {
  const { name = '' } = chapter;
  const { timeline } = useReport(chapter);
  // Without a timeline there are no clips and the length is 0: the text then names the place of
  // the saved film, and the editor menu and the export are disabled.
  const clips = timeline?.clips ?? [];
  const length = timeline?.duration ?? 0;
  // Back and New both do just this. The store merges the flag into its state, so files and song
  // stay as they are.
  const setUp = () => film.flow.film.setState({ isRenewed: true });
  return (
    <>
      <Cuts
        cuts={clips.map(({ file, start_in_file, duration }) => ({
          ...{ file, at: start_in_file ?? 0, length: duration ?? 0 },
        }))}
      />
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
