/*
 * Shows one chapter of a full movie as one of three pages: a run under way or its error, the
 * finished film, or the setup. MontageChapter holds the chapter's film, opens it while mounted and
 * passes its flow down through context, where Stage reads it. Stage picks the page from the making
 * store and the film record. Once a film exists, `isRenewed` in that record decides between setup
 * and finished film, and the buttons here switch pages by writing it.
 */
import './montage-chapter.css';
import { ArrowLeft, ArrowRight } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { Button } from '../../kit/controls.tsx';
import { KeepAlivePanel } from '../../kit/keep-alive-panel.tsx';
import { FlowContext, useFilm, useFlow } from '../../veloran/flow/context.ts';
import { FilmStatus } from '../../veloran/flow/export-step.tsx';
import { useMovie } from '../context.ts';
import type { PanelProps } from '../screen/chapter-panel.tsx';
import { ChapterDone } from './chapter-done.tsx';
import { type ChapterFilm, createChapterFilm } from './chapter-film.ts';
import { ChapterSetup } from './chapter-setup.tsx';

const Stage = ({ film, chapter, visible }: PanelProps & { film: ChapterFilm }) => {
  const { film: record, making, run } = useFlow();
  const isMade = useStore(making, ({ what }) => what !== null);
  const error = useStore(making, (state) => state.error);
  const hasFilm = useFilm(({ review, lastFilm }) => review !== null || Boolean(lastFilm));
  const isRenewed = useFilm((state) => state.isRenewed);
  // With `isRenewed` true, neither an old error nor a finished film covers the setup any longer.
  const setUp = () => {
    run.dismiss();
    record.setState({ isRenewed: true });
  };
  const back = () => {
    run.dismiss();
    record.setState({ isRenewed: false });
  };

  // Order matters: a run under way comes before both other pages, while an error holds this page
  // only until the setup is opened again. With an error, nothing being made and `isRenewed` true,
  // ChapterSetup is shown.
  if (isMade || (error && !isRenewed))
    return (
      <div className="hm-intro-run">
        {!isMade && (
          <nav>
            <Button kind="quiet" onClick={setUp}>
              <ArrowLeft aria-hidden="true" />
              Back to files and song
            </Button>
            {hasFilm && (
              <Button kind="quiet" onClick={back}>
                Back to the finished film
                <ArrowRight aria-hidden="true" />
              </Button>
            )}
          </nav>
        )}
        <FilmStatus onGenerate={setUp} />
      </div>
    );
  if (hasFilm && !isRenewed) return <ChapterDone chapter={chapter} film={film} />;
  return <ChapterSetup film={film} visible={visible} />;
};

/** A chapter cut to a song. Its film goes on while its card is closed; its page comes with the card. */
export const MontageChapter = ({ chapter, visible }: PanelProps) => {
  const movie = useMovie();
  // The initializer keeps one film across renders; a later `chapter` prop does not create another.
  const [film] = useState(() => createChapterFilm(movie, chapter));
  // `open` returns its own closing function, which React calls on unmount.
  useEffect(() => film.open(), [film]);
  return (
    <FlowContext value={film.flow}>
      <KeepAlivePanel visible={visible} running={false}>
        <Stage film={film} chapter={chapter} visible={visible} />
      </KeepAlivePanel>
    </FlowContext>
  );
};
