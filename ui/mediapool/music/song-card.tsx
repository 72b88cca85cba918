/*
 * Shows one place for a song as a card: a click or key asks for a file, a dropped file is taken
 * directly, and a card that has a song also offers to switch it on the timeline or remove it. The
 * card holds no song itself; what it shows comes from its props and each action goes out through a
 * callback.
 */
import './song-card.css';
import { Music, X } from 'lucide-react';
import type { KeyboardEvent, SyntheticEvent } from 'react';
import { Button, IconButton } from '../../kit/controls.tsx';
import { useFileDrop } from '../../kit/use-file-drop.ts';
import { droppedPaths } from '../../media/dropped-files.ts';
import { baseName } from '../../shared/base-name.ts';
import { takesSpace } from '../../shared/keyboard.ts';

interface Props {
  title: string;
  /** The song's file. */
  value: string | null;
  /**
   * Gets null when the song is removed.
   */
  onChange: (path: string | null) => void;
  /** Asks for a file. */
  onBrowse: () => void;
  /** Whether the song is on the timeline. */
  inTimeline: boolean;
  onToggleTimeline: (on: boolean) => void;
}

/** Takes a song, chosen or dropped. */
export const SongPickerCard = (props: Props) => {
  const { title, value, onChange, onBrowse, inTimeline, onToggleTimeline } = props;
  const { isOver, zone } = useFileDrop({
    onDrop: (dropped) => {
      // Only the first of several dropped files counts, and a drop that yields no path leaves the
      // present song alone.
      const [path] = droppedPaths(dropped);
      if (path) onChange(path);
    },
  });

  // Keys pressed on the inner buttons bubble up to here, and the target check leaves them to those
  // buttons.
  const press = (event: KeyboardEvent) => {
    const { key, target, currentTarget } = event;
    // Space plays the songs after a click on the card.
    if (target !== currentTarget || (key !== 'Enter' && !(key === ' ' && takesSpace(target))))
      return;
    // Otherwise Space would also scroll the page.
    event.preventDefault();
    onBrowse();
  };
  // Wraps the action of an inner button so that its click does not reach the card, whose own click
  // handler would ask for a file as well.
  const apart = (act: () => void) => (event: SyntheticEvent) => {
    event.stopPropagation();
    act();
  };
  // The title tells what a press will do, while the button's text tells the present state: a song
  // shown as On has the title "Remove from timeline".
  const [verb, from] = inTimeline ? ['Remove', 'from'] : ['Add', 'to'];

  return (
    // biome-ignore lint/a11y/useSemanticElements: it holds buttons of its own
    <div
      className="song-card"
      role="button"
      tabIndex={0}
      aria-label={value ? `${title}: ${baseName(value)}` : title}
      data-over={isOver}
      onClick={onBrowse}
      onKeyDown={press}
      {...zone}
    >
      <Music aria-hidden="true" data-set={Boolean(value)} />
      <p title={value ? baseName(value) : undefined}>
        <span className="caps">{title}</span>
        {value ? baseName(value) : 'Click or drag audio'}
      </p>
      {value && (
        <>
          <Button
            size="small"
            title={`${verb} ${from} timeline`}
            aria-label={`${verb} ${from} timeline: ${title}`}
            aria-pressed={inTimeline}
            onClick={apart(() => onToggleTimeline(!inTimeline))}
          >
            {inTimeline ? 'On' : 'Off'}
          </Button>
          <IconButton
            label={`Remove ${title}`}
            title="Remove song"
            size="small"
            onClick={apart(() => onChange(null))}
          >
            <X aria-hidden="true" />
          </IconButton>
        </>
      )}
    </div>
  );
};
