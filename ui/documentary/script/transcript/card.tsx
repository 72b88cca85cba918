/*
 * Draws one transcript card: a header to move it by, its text, and a footer to play, drag or add
 * from it. The card keeps no state; each action goes to the board with the file's path, and the
 * board works out whether the selected words or the full clip is meant. What has changed comes
 * back through the props.
 */
import { GripVertical, Pause, Play, RotateCcw, X } from 'lucide-react';
import { memo, type PointerEvent, useMemo } from 'react';
import { Button, IconButton } from '../../../kit/controls.tsx';
import { baseName } from '../../../shared/base-name.ts';
import type { TranscriptBoardModel } from './board.ts';
import { isHeard, type TranscriptRow, textDirection, type WordSpan } from './model/rows.ts';
import { TranscriptTextArea } from './text-area.tsx';

/**
 * `memo` compares these one by one, so `board`, `row` and `spoken` should stay the same objects
 * while nothing in them changes; a new object draws the card again.
 */
interface Props {
  board: TranscriptBoardModel;
  row: TranscriptRow;
  /** Else its text is not drawn yet. */
  isNear: boolean;
  /** Some of its text is. */
  isSelected: boolean;
  /**
   * Sets the label of the button and whether the text follows along; `spoken` is marked without it
   * too.
   */
  isPlaying: boolean;
  /** What is heard of it, also while it is paused. */
  spoken: WordSpan | undefined;
}

/** The text keeps its selection and the focus. */
const keepSelection = (event: { preventDefault(): void }) => event.preventDefault();

/** A file's speech, to read, hear and take from. */
export const TranscriptCard = memo(
  ({ board, row, isNear, isSelected, isPlaying, spoken }: Props) => {
    const { path, text } = row;
    const name = row.name || baseName(path);
    const dir = useMemo(() => textDirection(text), [text]);
    const hasSpeech = isHeard(row);
    const grab = (press: PointerEvent<HTMLElement>) => {
      // A press on Reset or Remove is left to the button; a grab would prevent its default and
      // start a move.
      if (!(press.target as Element).closest('button')) board.gestures.grab(path, press);
    };
    // Listens on the window, because a selection often ends with the pointer outside the text.
    // `once` removes the listener after the release.
    const snapWhereverReleased = ({ currentTarget }: PointerEvent<HTMLElement>) =>
      currentTarget.ownerDocument.defaultView?.addEventListener(
        'pointerup',
        () => board.text.snap(path),
        { once: true },
      );
    // Header and footer are there from the start, and just the text waits for `isNear`. The
    // footer's controls prevent the default of a mouse press, which would move the focus and could
    // clear the selection before the click reads it.
    return (
      <>
        <header title="Move transcript card" onPointerDown={grab}>
          <b>{name}</b>
          <IconButton label="Reset this file" size="small" onClick={() => board.reset(path)}>
            <RotateCcw aria-hidden="true" />
          </IconButton>
          <IconButton
            label={`Remove ${name} from transcript`}
            title="Remove from transcript"
            size="small"
            onClick={() => board.remove(path)}
          >
            <X aria-hidden="true" />
          </IconButton>
        </header>
        {isNear ? (
          <TranscriptTextArea
            ref={(box) => board.text.attachText(path, box)}
            aria-label={`Transcript ${name}`}
            value={text}
            dir={dir}
            spokenRange={spoken ?? null}
            following={isPlaying}
            onPointerDown={snapWhereverReleased}
            onKeyUp={({ key }) => key === 'Shift' && board.text.snap(path)}
            onKeyDown={(event) => {
              // Space plays or pauses, as the button does; with Alt, Ctrl or Meta it is left
              // alone.
              if (event.key !== ' ' || event.altKey || event.metaKey || event.ctrlKey) return;
              event.preventDefault();
              // A held key repeats: its default is prevented each time, but playback is switched
              // once.
              if (!event.repeat) board.play(path);
            }}
            onDragStart={(event) => board.dragText(path, event)}
            onDragEnd={board.endDrag}
          />
        ) : (
          <div className="doc-reading" />
        )}
        <footer>
          <Button
            kind="quiet"
            size="small"
            disabled={!hasSpeech}
            onMouseDown={keepSelection}
            onClick={() => board.play(path)}
          >
            {isPlaying ? <Pause aria-hidden="true" /> : <Play aria-hidden="true" />}
            {isPlaying ? 'Pause' : 'Play'}
          </Button>
          {/* biome-ignore lint/a11y/noStaticElementInteractions: "Add" does the same for those who cannot drag */}
          <span
            className="doc-drag"
            title="Drag selected text or full clip"
            onMouseDown={keepSelection}
            onPointerDown={(press) => board.drag(path, press)}
          >
            <GripVertical aria-hidden="true" size={16} />
          </span>
          <Button
            kind={isSelected ? 'primary' : 'plain'}
            size="small"
            disabled={!isSelected && !hasSpeech}
            onMouseDown={keepSelection}
            onClick={() => board.add(path)}
          >
            Add
          </Button>
        </footer>
      </>
    );
  },
);
