/*
 * Lets the user decide how a chapter is made. While the chapter's mode is pending, a picker of
 * types stands alone; afterwards a bar shows a heading, a hint and, for reception and party
 * chapters, a switch to Live. Both controls hand changeChapters a function that turns the current
 * list into a new one. No choice is kept here, so what is lit follows the chapter that is passed
 * in.
 */
import { useId } from 'react';
import type {
  ChapterEngine,
  FullMovieChapter,
} from '../../../common/projects/full-movie-project.ts';
import { Choice } from '../../kit/choice.tsx';
import { Toggle } from '../../kit/toggle.tsx';
import { switchChapterEngine } from '../../projects/library/footage-library.ts';
import { useMovie } from '../context.ts';
import { changeChapter, chooseEngine } from '../model/chapter-list.ts';
import { chapterMode, isReceptionOrPartyChapter } from '../model/chapters.ts';

/**
 * An engine of null means montage, so each option also has a string value to be chosen by.
 */
const TYPES: { label: string; value: string; engine: ChapterEngine }[] = [
  { label: 'Montage', value: 'montage', engine: null },
  { label: 'Multicam', value: 'multicam', engine: 'multicam' },
  { label: 'Live', value: 'live', engine: 'live' },
];

const FOOTAGE_WORDS = { multicam: 'Cameras', live: 'Footage', montage: '' };

interface Props {
  chapter: FullMovieChapter;
  disabled: boolean;
}

const TypePicker = ({ chapter, disabled }: Props) => {
  const { changeChapters } = useMovie();
  const choose = (value: string): void => {
    // Montage's own null and a value that matches no type both end as null, which makes a montage.
    const engine = TYPES.find((type) => type.value === value)?.engine ?? null;
    changeChapters((chapters) => changeChapter(chapters, chapter.id, chooseEngine(engine)));
  };
  return (
    <div className="hm-types" inert={disabled}>
      <Choice label="Chapter type" options={TYPES} chosen={null} onChoose={choose} />
      <p>Shots cut to a song, one cut from several cameras, or whole recordings.</p>
    </div>
  );
};

const LiveSwitch = ({ chapter, disabled }: Props) => {
  const { changeChapters } = useMovie();
  const id = useId();
  const isParty = chapter.id === 'party';
  const isLive = chapterMode(chapter) === 'live';
  const turn = (on: boolean): void => {
    // Where the switch goes back to when Live is turned off: multicam for the party, null and so a
    // montage for the other.
    const cut = isParty ? 'multicam' : null;
    changeChapters((chapters) =>
      changeChapter(chapters, chapter.id, (own) => switchChapterEngine(own, on ? 'live' : cut)),
    );
  };
  return (
    <fieldset className="hm-modeswitch" aria-label="Chapter mode" disabled={disabled}>
      <label htmlFor={id} className={isLive ? '' : 'is-lit'}>
        {isParty ? 'Multicam' : 'Montage'}
      </label>
      <Toggle id={id} label="Live" on={isLive} onChange={turn} />
      <label htmlFor={id} className={isLive ? 'is-lit' : ''}>
        Live
      </label>
    </fieldset>
  );
};

const liveHint = ({ live }: FullMovieChapter): string => {
  // Without the check for length, a chapter with no files would match 0 with 0 and ask for clips
  // that are not there. With 3 files, 3 excluded ones bring the request and 2 bring the usual
  // line.
  const { files = [], excludedFiles = [] } = live ?? {};
  // The chapter is not ready, and nothing else tells why.
  if (files.length > 0 && excludedFiles.length === files.length)
    return 'Click the clips that go into the film.';
  return 'Live will appear as is, with optional audio sync.';
};

/** How the chapter is made, where the user may choose. */
export const ChapterModeBar = (props: Props) => {
  const { chapter } = props;
  if (chapter.modePending) return <TypePicker {...props} />;
  const mode = chapterMode(chapter);
  const canSwitch = isReceptionOrPartyChapter(chapter);
  // Without a choice to offer, the bar is still needed in live mode for its heading and hint.
  if (!canSwitch && mode !== 'live') return null;
  return (
    <div className="hm-modebar">
      <h3>{mode && FOOTAGE_WORDS[mode]}</h3>
      <p className="hm-hint">{mode === 'live' && liveHint(chapter)}</p>
      {canSwitch && <LiveSwitch {...props} />}
    </div>
  );
};
