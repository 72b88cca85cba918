/*
 * Draws one clip of the script as a card that works like a checkbox, and turns clicks, keys and
 * drags on it into calls of the script's actions. Stores of the script tell it whether it was just
 * added, is loading or playing, or has a carried clip over it. The player hears of a clip in
 * steps: it is offered while its play button is in sight, approached when the pointer enters the
 * card, prepared when the button is pointed at or focused, and loaded or paused on a click.
 */
import { Check, GripVertical, Pause, Play, X } from 'lucide-react';
import {
  type KeyboardEvent,
  memo,
  type PointerEvent,
  useEffect,
  useLayoutEffect,
  useRef,
} from 'react';
import { useStore } from 'zustand';
import { Button, IconButton, Spinner } from '../../kit/controls.tsx';
import { keepFocus } from '../../kit/keep-focus.ts';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { clipSpeechDuration } from '../model/clips.ts';
import { ClipTextEditor } from '../words/clip-text-editor.tsx';
import { RestoreClipButton } from '../words/restore-clip-button.tsx';
import {
  grabClip,
  moveByKey,
  restore,
  sendBack,
  shorten,
  toggle,
  togglePlaying,
} from './actions.ts';
import type { CutClip } from './model/lists.ts';
import type { Script } from './script.ts';

const CONTROLS = 'button, textarea, input, select, a, [contenteditable="true"]';

/**
 * Looks up from the target through its parents, so a press on the icon inside a button counts as
 * the button. The card itself matches nothing in the list.
 */
const isOnControl = ({ target }: { target: EventTarget }): boolean =>
  (target as Element).closest(CONTROLS) !== null;

interface Props {
  script: Script;
  /**
   * Compared by identity, both by memo and by the effect that offers the clip: a changed clip must
   * arrive as a new object, or the card keeps showing and offering the old one.
   */
  clip: CutClip;
  isSelected: boolean;
  isEdited: boolean;
}

/** Comes into sight and takes the focus when it was just added. */
const useShowing = ({ view }: Script, id: string) => {
  const card = useRef<HTMLDivElement>(null);
  const isShown = useStore(view, ({ shown }) => shown === id);
  useLayoutEffect(() => {
    if (!isShown) return;
    card.current?.scrollIntoView({ block: 'nearest' });
    // The line before has already scrolled as little as needed; a plain focus could scroll once
    // more.
    card.current?.focus({ preventScroll: true });
    // Used up at once, so that the card does not take the focus again when it is next mounted, and
    // adding the same clip later is noticed as a change.
    view.setState({ shown: null });
  }, [isShown, view]);
  return card;
};

/** What can be pressed is open by then. */
const useOffer = ({ script: { playing }, clip }: Pick<Props, 'script' | 'clip'>) => {
  const button = useRef<HTMLButtonElement>(null);
  useEffect(() => {
    // The card is drawn into another window than this code runs in.
    const Observer = button.current?.ownerDocument.defaultView?.IntersectionObserver;
    if (!button.current || !Observer) return;
    // Holds the way to take back the latest offer, and does nothing while there is none.
    let withdraw = () => {};
    const observer = new Observer((entries) => {
      withdraw();
      // One delivery may carry several changes of the same button; only the last tells where it is
      // now. The earlier offer was withdrawn just before, so this card never has two standing.
      withdraw = entries.at(-1)?.isIntersecting ? playing.offer(clip) : () => {};
    });
    observer.observe(button.current);
    // Also runs when the clip changes, for example after shortening: the old offer goes, and the
    // new observer reports the button's position afresh.
    return () => {
      observer.disconnect();
      withdraw();
    };
  }, [playing, clip]);
  return button;
};

const PlayClip = ({ script, clip }: Pick<Props, 'script' | 'clip'>) => {
  const { playing } = script;
  // Selects a plain boolean, so the many reports about other clips or about progress do not redraw
  // the button.
  const isPlaying = useStore(playing.report, (report) => report.id === clip.id && report.playing);
  const isLoading = useStore(playing.state, ({ loading }) => loading === clip.id);
  const Icon = isPlaying ? Pause : Play;
  return (
    <Button
      ref={useOffer({ script, clip })}
      kind="quiet"
      size="small"
      className="doc-play"
      // What is pressed sounds at once.
      onPointerEnter={() => playing.prepare(clip)}
      onFocus={() => playing.prepare(clip)}
      onClick={() => togglePlaying(script, clip)}
    >
      {isLoading ? <Spinner label="Preparing the clip" /> : <Icon aria-hidden="true" />}
      {isPlaying ? 'Pause' : 'Play'}
    </Button>
  );
};

/** One clip of the script: chosen, put in its place and shortened here. */
export const ClipCard = memo(({ script, clip, isSelected, isEdited }: Props) => {
  const { id, start, text, words, name } = clip;
  const card = useShowing(script, id);
  // Says on which side of this card the carried clip would land; undefined for a card that is not
  // the target, which leaves the attribute out.
  const target = useStore(script.drag.state, ({ carried }) =>
    carried?.target?.id === id ? (carried.target.after ? 'after' : 'before') : undefined,
  );
  const press = (event: KeyboardEvent) => {
    // Keys typed in the text or pressed on a button bubble up to here; without the check on the
    // target, a space in the text would toggle the clip.
    if (event.target !== event.currentTarget || !/^( |Enter)$/.test(event.key)) return;
    event.preventDefault();
    toggle(script, clip);
  };
  const pressHandle = (event: KeyboardEvent<HTMLElement>) => {
    // Any other key finds no entry and keeps its usual effect.
    const by = ({ ArrowUp: -1, ArrowDown: 1 } as const)[event.key];
    if (!by) return;
    event.preventDefault();
    moveByKey(script, id, by);
    keepFocus(event.currentTarget);
  };
  // A press on the move handle bubbles to the card as well. The handle starts the drag itself, and
  // the card's check for controls keeps it from starting a second one.
  return (
    // biome-ignore lint/a11y/useSemanticElements: it holds a text that can be edited
    <div
      ref={card}
      role="checkbox"
      className="doc-clip"
      aria-label={`Select ${name}: ${text}`}
      aria-checked={isSelected}
      tabIndex={0}
      data-clip-id={id}
      data-drop={target}
      onPointerEnter={() => script.playing.approach(clip)}
      onClick={(event) => isOnControl(event) || toggle(script, clip)}
      onKeyDown={press}
      onPointerDown={(event: PointerEvent<HTMLElement>) =>
        isOnControl(event) || grabClip(script, event, clip)
      }
    >
      <header>
        <i>{isSelected && <Check aria-hidden="true" />}</i>
        <time>
          {formatMinutesSeconds(start)} · {formatMinutesSeconds(clipSpeechDuration(clip))}
        </time>
        <IconButton
          label="Move"
          aria-label="Move clip"
          size="small"
          onPointerDown={(event) => grabClip(script, event, clip)}
          onKeyDown={pressHandle}
        >
          <GripVertical aria-hidden="true" />
        </IconButton>
        <RestoreClipButton disabled={!isEdited} onClick={() => restore(script, id)} />
        <IconButton
          label="Remove"
          aria-label="Remove clip"
          size="small"
          onClick={() => sendBack(script, clip)}
        >
          <X aria-hidden="true" />
        </IconButton>
      </header>
      <ClipTextEditor clip={clip} words={words} onChange={(next) => shorten(script, next)} />
      <PlayClip script={script} clip={clip} />
    </div>
  );
});
