import './pool-clip-card.css';
import { ChevronDown, ChevronRight, X } from 'lucide-react';
import { type CSSProperties, memo, type SyntheticEvent } from 'react';
import { desktopBridge } from '../../../bridge.ts';
import { formatMinutesSeconds } from '../../../shared/format.ts';
import type { PoolClip } from './clips.ts';
import { isLongClip } from './grid-layout.ts';
import type { Pool } from './pool.ts';
import { PoolPosterImage } from './pool-poster-image.tsx';
import { ScrubPreview, usePointer } from './scrub-preview.tsx';

interface Props {
  clip: PoolClip;
  /** In the whole list. */
  index: number;
  offline: boolean;
  /** Of its section, when the palette has it. */
  tagColor?: string;
  selected: boolean;
  open: boolean;
  pool: Pool;
}

/** Letters that fit into every card. */
const ROOMY_NAME = 13;

const keep = (event: SyntheticEvent) => event.stopPropagation();

export const PoolClipCard = memo((props: Props) => {
  const { clip, index, offline, tagColor, selected, open, pool } = props;
  const { id, path, name, duration, moments = [] } = clip;
  const { pointerX, isOver: hovered, ...pointing } = usePointer();
  const states = { 'is-tagged': tagColor, 'is-selected': selected, 'is-offline': offline };
  const shown = Object.entries(states).flatMap(([state, holds]) => (holds ? state : []));
  const Chevron = open ? ChevronDown : ChevronRight;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the grid takes the keys
    // biome-ignore lint/a11y/useKeyWithClickEvents: the grid takes the keys
    <div
      className={['mp-card', ...shown].join(' ')}
      data-clip-idx={index}
      style={tagColor ? ({ '--tag': tagColor } as CSSProperties) : undefined}
      onClick={(event) => pool.pressCard(id, event)}
      onDoubleClick={() => void desktopBridge()?.openFile(path)}
      {...pointing}
    >
      <PoolPosterImage key={`${offline}`} clipId={`${id}`} path={path} />
      {hovered && !offline && <ScrubPreview path={path} duration={duration} pointerX={pointerX} />}
      <div className="mp-face">
        {duration > 0 && !hovered && (
          <span className="mp-duration">{formatMinutesSeconds(duration)}</span>
        )}
        {offline && <span className="mp-badge">Offline</span>}
        <span className={`mp-name ${name.length > ROOMY_NAME ? 'is-long' : ''}`} title={name}>
          <small>#{index + 1}</small>
          {name}
        </span>
        {isLongClip(clip) && (
          <button
            type="button"
            className="mp-moments"
            title="Open as tiles and mark the moments you want"
            aria-expanded={open}
            onMouseDown={keep}
            onDoubleClick={keep}
            onClick={(event) => {
              keep(event);
              pool.onToggleMomentsOpen(id);
            }}
          >
            <Chevron aria-hidden="true" />
            {moments.length > 0 && `★${moments.length}`}
          </button>
        )}
      </div>
      {hovered && (
        <button
          type="button"
          className="mp-remove"
          title="Remove clip"
          aria-label={`Remove ${name}`}
          onDoubleClick={keep}
          onClick={(event) => {
            keep(event);
            pool.onRemoveClip(id);
          }}
        >
          <X aria-hidden="true" />
        </button>
      )}
    </div>
  );
});
