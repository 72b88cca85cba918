import './clip-card.css';
import { ChevronDown, ChevronRight, X } from 'lucide-react';
import { type CSSProperties, type HTMLAttributes, type SyntheticEvent, useMemo } from 'react';
import type { SourceFile } from '../../../common/media/source.ts';
import { desktopBridge } from '../../bridge.ts';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { useOwnFiles } from '../own-files.ts';
import { isReplaced } from '../replaced-files.ts';
import { ScrubPreview, usePointer } from './scrub-preview.tsx';
import { TilePoster } from './tile-poster.tsx';

interface Clip extends SourceFile {
  id: number;
  name: string;
  duration: number;
  moments?: number[];
}

export interface ClipCardProps extends HTMLAttributes<HTMLDivElement> {
  clip: Clip;
  /** In the whole list. */
  index: number;
  offline: boolean;
  /** Of its section, when there is one. */
  tagColor?: string;
  selected: boolean;
  /** Whether the moments of a long clip are shown; a short one has none. */
  open?: boolean;
  onToggleMoments(): void;
  onRemove(): void;
}

/**
 * A clip that is away keeps its picture, which another wedding's in its place is not: a film behind this
 * one may know that by the same path.
 */
const OfflinePoster = ({ id, path, bytes, duration }: Clip) => {
  const files = useMemo(() => [{ path, bytes, duration }], [path, bytes, duration]);
  const isOwn = useOwnFiles(files);
  return isOwn ? <TilePoster clipId={`${id}`} path={path} /> : <div className="mp-poster" />;
};

/** Letters that fit into every card. */
const ROOMY_NAME = 13;

const keep = (event: SyntheticEvent) => event.stopPropagation();

/**
 * One clip among others: its picture, its section, its length, and its frames under the pointer.
 * Whatever else an element takes goes onto it.
 */
export const ClipCard = (props: ClipCardProps) => {
  const { clip, index, offline, tagColor, selected, open, onToggleMoments, onRemove, ...rest } =
    props;
  const { id, path, name, duration, moments = [] } = clip;
  const { pointerX, isOver: hovered, ...pointing } = usePointer();
  const states = { 'is-tagged': tagColor, 'is-selected': selected, 'is-offline': offline };
  const shown = Object.entries(states).flatMap(([state, holds]) => (holds ? state : []));
  const Chevron = open ? ChevronDown : ChevronRight;
  const isLong = name.length > ROOMY_NAME;

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the grid takes the keys
    <div
      data-clip-idx={index}
      data-path={path}
      tabIndex={-1}
      onDoubleClick={() => {
        if (!isReplaced(path))
          void desktopBridge()
            ?.openFile(path)
            .catch(() => {});
      }}
      {...rest}
      className={['mp-card', ...shown, rest.className].filter(Boolean).join(' ')}
      style={tagColor ? ({ ...rest.style, '--tag': tagColor } as CSSProperties) : rest.style}
      {...pointing}
    >
      {offline ? <OfflinePoster {...clip} /> : <TilePoster clipId={`${id}`} path={path} />}
      {hovered && !offline && <ScrubPreview path={path} duration={duration} pointerX={pointerX} />}
      <div className="mp-face">
        {duration > 0 && !hovered && (
          <span className="mp-duration">{formatMinutesSeconds(duration)}</span>
        )}
        {offline && <span className="mp-badge">Offline</span>}
        <span
          className={`mp-name ${isLong ? 'is-long' : ''}`}
          dir={isLong ? 'auto' : undefined}
          title={name}
        >
          <small>#{index + 1}</small>
          {name}
        </span>
        {open !== undefined && (
          <button
            type="button"
            className="mp-moments"
            title="Open as tiles and mark the moments you want"
            aria-expanded={open}
            onMouseDown={keep}
            onDoubleClick={keep}
            onClick={(event) => {
              keep(event);
              onToggleMoments();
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
            onRemove();
          }}
        >
          <X aria-hidden="true" />
        </button>
      )}
    </div>
  );
};
