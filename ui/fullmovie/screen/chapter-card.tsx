/*
 * Draws one chapter of the movie as a card: a header that is in sight while the card is closed,
 * and a body with the panel that makes the chapter. Whether it is open is the card's own state,
 * while names, order and the chapter being named live in the movie's stores. Edits go through
 * movie.changeChapters as functions of the current list. The chapter's report flows the other way,
 * into the status pill, the progress bar, the text on what is missing and the way back to the
 * finished film. While the pill is busy, deleting and changing the mode are disabled.
 */
import { ArrowRight, ChevronDown, ChevronRight, GripVertical } from 'lucide-react';
import { type KeyboardEvent, type MouseEvent, useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { isFootageName } from '../../../common/media/footage-name.ts';
import type { SourceFile } from '../../../common/media/source.ts';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import { Button, IconButton, Progress } from '../../kit/controls.tsx';
import { keepFocus } from '../../kit/keep-focus.ts';
import { RemoveButton } from '../../kit/remove-button.tsx';
import type { useReordering } from '../../kit/reordering.ts';
import { useOwnFiles } from '../../media/own-files.ts';
import { PosterTile } from '../../media/posters/poster-tile.tsx';
import { movedTo } from '../../shared/moved-to.ts';
import { useMovie, useRecord, useReport } from '../context.ts';
import { changeChapter, renameChapter } from '../model/chapter-list.ts';
import {
  chapterMetaText,
  chapterStatusPill,
  keepsLastFilm,
  sourceFilesOf,
} from '../model/chapter-status.ts';
import { removeChapter } from '../remove-chapter.ts';
import { sourcesIn } from '../sources.ts';
import { ChapterModeBar } from './chapter-mode.tsx';
import { ChapterPanel } from './chapter-panel.tsx';
import { InlineRenameField } from './inline-rename-field.tsx';

const DOUBLE_CLICK_MS = 500;
/**
 * Clicks on these inside the header do not open or close the card through the header's own
 * handler. Without them a press on the delete button or in a text field would toggle it too.
 */
const CONTROLS = 'button, input, .hm-grip';

const Poster = ({ chapter }: { chapter: FullMovieChapter }) => {
  const { record } = useMovie();
  const path = useRecord(({ ceremony }) => sourceFilesOf(chapter, ceremony).find(isFootageName));
  // Read so that a change of the notes renders the poster again and renews the memo below, which
  // takes its data from record.getState() and would not notice by itself.
  const sources = useRecord((movie) => movie.sources);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the notes are in the chapter and in the movie
  const source = useMemo(
    () => sourcesIn(record.getState(), path ? [path] : [])[0],
    [record, path, chapter, sources],
  );
  const { bytes, duration }: Partial<SourceFile> = source ?? {};
  // Built from plain values, so the list stays the same object until path, bytes or duration
  // differs, even if the source object is a new one.
  const files = useMemo(() => (path ? [{ path, bytes, duration }] : []), [path, bytes, duration]);
  const isOwn = useOwnFiles(files);
  return (
    <div className="hm-poster">
      {path && isOwn && <PosterTile path={path} clipId={path} lazy />}
    </div>
  );
};

/** How far the chapter is, while its card is closed as well. */
const ChapterProgress = ({ chapter }: { chapter: FullMovieChapter }) => {
  const { progress } = useReport(chapter);
  // An upload's progress goes before that of the work, also at 0, since ?? passes over null and
  // undefined alone.
  const pct = progress?.uploadProgress ?? progress?.pct;
  const label = [chapter.name, progress?.stage].filter(Boolean).join(': ');
  // 45 becomes 0.45. Both 0 and an unknown progress become null, so no bar at zero is asked for.
  return <Progress label={label} value={pct ? pct / 100 : null} />;
};

/** Of a card that is longer than the page only some part may be in sight. */
const showBeginning = (card: HTMLElement | null): void => {
  const [head] = card?.children ?? [];
  // The header normally starts where the card does. If it lies more than a pixel lower, it is
  // being held in view while the card's beginning has scrolled away: with the card at -300 and the
  // header at 0, the card is scrolled to its start. Otherwise "nearest" moves the page no further
  // than needed.
  const isStuck =
    head && card && head.getBoundingClientRect().top > card.getBoundingClientRect().top + 1;
  card?.scrollIntoView({ block: isStuck ? 'start' : 'nearest' });
};

interface Props {
  chapter: FullMovieChapter;
  /**
   * Counted from 0 and shown from 1 with two digits: 0 reads "01", 9 reads "10".
   */
  place: number;
  /** What makes it is at work, seen or not. */
  hasBegun: boolean;
  /** No other product lies over its movie. */
  isOnScreen: boolean;
  /**
   * The hook returns a function, and this is what that function returns for one card: its pointer
   * handlers.
   */
  reordering: ReturnType<ReturnType<typeof useReordering>>;
}

/** A chapter: its name and how it stands, and below them whatever makes it. */
export const ChapterCard = ({ chapter, place, hasBegun, isOnScreen, reordering }: Props) => {
  const { id, name = '' } = chapter;
  const movie = useMovie();
  const [isOpen, setOpen] = useState(false);
  const card = useRef<HTMLLIElement>(null);
  const contents = useRecord(({ ceremony }) => chapterMetaText(chapter, ceremony));
  const report = useReport(chapter);
  const { missing } = report.api ?? {};
  const meta = missing ? `${contents} · needs ${missing}` : contents;
  const { ceremony } = movie.record.getState();
  // The value is dropped on purpose. The ceremony above is read without subscribing, so this call
  // is what renders the card again, with a fresh pill, when the phase changes.
  useRecord((record) => record.ceremony.phase);
  const pill = chapterStatusPill(chapter, report, ceremony);
  // Also the key of the name field below: when it flips, the field is mounted anew and starts with
  // the right autoEdit.
  const isNaming = useStore(movie.screen, ({ namingId }) => namingId === id);
  const isMade = pill.tone === 'busy';
  const hasLastFilm = keepsLastFilm(chapter, report, ceremony);
  // A ref, as toggle sets it for the effect below and no render depends on it.
  const scrollAfterMs = useRef(0);
  useEffect(() => {
    if (!isOpen) return;
    // Closing the card before the time is up cancels the scroll.
    const timer = setTimeout(() => showBeginning(card.current), scrollAfterMs.current);
    return () => clearTimeout(timer);
  }, [isOpen]);
  const showsFiles = Boolean(report.backToFilm);
  // When the way back to the film turns up in an open card, the card's beginning is brought into
  // sight again. Nothing scrolls when it goes.
  useEffect(() => {
    if (isOpen && showsFiles) showBeginning(card.current);
  }, [isOpen, showsFiles]);

  const toggle = ({ target }: MouseEvent): void => {
    const pressed = target as Element;
    // A double-click renames it: a card that moved at the first would not be there at the second.
    const isName = pressed.closest('.hm-name') !== null;
    // Set on each click in the header, before the controls are sorted out. A press on the arrow
    // therefore also resets the wait to 0, although the arrow opens the card itself.
    scrollAfterMs.current = isName ? DOUBLE_CLICK_MS : 0;
    // A click on the name opens a closed card but never closes an open one, so the second click of
    // a double-click leaves it open. Elsewhere in the header a click does both.
    if (!pressed.closest(CONTROLS) && !(isName && isOpen)) setOpen(!isOpen);
  };
  const move = (event: KeyboardEvent<HTMLElement>): void => {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (!event.altKey || !step) return;
    event.preventDefault();
    const { currentTarget } = event;
    // The place is looked up in the list as it is now, not taken from the prop. At either end the
    // same list is returned: the last of five, at 4, would go to 5 and stays.
    movie.changeChapters((chapters) => {
      const from = chapters.findIndex((own) => own.id === id);
      const to = from + step;
      return to < 0 || to >= chapters.length ? chapters : [...movedTo(chapters, from, to)];
    });
    // A card that changes places may lose the focus on its grip, and the next Alt and arrow press
    // has to reach the same card.
    keepFocus(currentTarget);
  };

  // Typing writes the raw name into the chapter at once, while the finished name goes through
  // renameChapter. A panel whose work has begun stays mounted in the hidden body when the card
  // closes; any other is unmounted and loses its local state.
  return (
    <li
      ref={card}
      className="hm-card"
      id={`chapter-${id}`}
      data-film
      data-chapter-collapsed={!isOpen}
      onPointerDown={reordering.onPointerDown}
      onPointerMove={reordering.onPointerMove}
    >
      {/* biome-ignore lint/a11y: its arrow does the same by keys */}
      <header className="hm-head" onClick={toggle}>
        {/* biome-ignore lint/a11y/useSemanticElements: a button could not be dragged */}
        <span
          role="button"
          tabIndex={0}
          className="hm-grip"
          title="Drag to reorder"
          aria-label={`Reorder ${name}. Alt and arrow keys move it.`}
          onKeyDown={move}
        >
          <GripVertical aria-hidden="true" />
        </span>
        <span className="hm-place">{String(place + 1).padStart(2, '0')}</span>
        <Poster chapter={chapter} />
        <div className="hm-title">
          <InlineRenameField
            key={String(isNaming)}
            value={name}
            className="hm-name"
            autoEdit={isNaming}
            onType={(typed) =>
              movie.changeChapters((chapters) =>
                changeChapter(chapters, id, (own) => ({ ...own, name: typed })),
              )
            }
            onChange={(next) =>
              movie.changeChapters((chapters) => renameChapter(chapters, id, next))
            }
          />
          {isOpen && report.backToFilm && (
            <Button
              className="hm-tofilm"
              kind="quiet"
              size="small"
              title="Back to the finished film"
              aria-label="Back to the finished film"
              onClick={report.backToFilm}
            >
              Finished film
              <ArrowRight aria-hidden="true" />
            </Button>
          )}
        </div>
        <span className="hm-meta">{hasLastFilm ? `${meta} · its last film stays` : meta}</span>
        <span className={`hm-pill hm-pill-${pill.tone}`}>{pill.text}</span>
        <IconButton
          className="hm-caret"
          size="small"
          label={name}
          aria-expanded={isOpen}
          onClick={() => setOpen(!isOpen)}
        >
          {isOpen ? <ChevronDown aria-hidden="true" /> : <ChevronRight aria-hidden="true" />}
        </IconButton>
        <RemoveButton
          className="hm-delete"
          size="small"
          label="Delete chapter"
          disabled={isMade}
          onRemove={() => removeChapter(movie, id)}
        />
        {/* An open one says more of it below. */}
        {isMade && !isOpen && <ChapterProgress chapter={chapter} />}
      </header>
      <div className="hm-body" hidden={!isOpen}>
        <ChapterModeBar chapter={chapter} disabled={isMade} />
        {(hasBegun || isOpen) && <ChapterPanel chapter={chapter} visible={isOpen && isOnScreen} />}
      </div>
    </li>
  );
};
