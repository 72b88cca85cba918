import './shot-tile.css';
import { X } from 'lucide-react';
import { memo, type PointerEvent, type ReactNode } from 'react';
import type { DocumentaryItem } from '../../../common/films/documentary.ts';
import type { ColorGrade } from '../../../common/picture/color-grade.ts';
import { posterCache, posterCacheKey } from '../../media/posters/poster-cache.ts';
import { PosterTile } from '../../media/posters/poster-tile.tsx';
import { useBoard } from '../context.ts';
import { ShotMark } from '../feedback/shot-mark.tsx';
import { middleOf, type ShotPicture } from '../model/shot-picture.ts';
import { useSteadySize } from './use-steady-size.ts';

interface Props extends ShotPicture {
  /** The shot's original file is away. */
  offline?: boolean;
  /** Its clip ends before its cut does. */
  short?: boolean;
  /** The shot waits for its replacement. */
  excluded?: boolean;
  /** The next clip from Storage takes its place. */
  marked?: boolean;
  grade?: ColorGrade | null;
  /** Of a shot in the film, by which the monitor finds it, and its place there. */
  filmKey?: string;
  filmSlot?: string;
  /** By which the board finds it under the pointer. */
  dragName: string;
  /** Of its clip, wherever that lies: it slides to its next place. */
  transferKey: string;
  /** What its cross does; without it there is none. */
  removal?: string;
  /** The editor finds it bad; absent where nothing can be learnt from it. */
  disliked?: boolean;
  /** Of the documentary. */
  item?: Pick<DocumentaryItem, 'id' | 'kind'>;
  /** In place of its file's name. */
  label?: string;
  children?: ReactNode;
}

/** How far across a tile the pointer is. */
export const shareOf = ({ clientX, currentTarget }: PointerEvent<HTMLElement>): number => {
  const { left, width } = currentTarget.getBoundingClientRect();
  return Math.min(1, Math.max(0, (clientX - left) / width));
};

const Badge = ({ children }: { children: string }) => (
  <span ref={useSteadySize()} className="vel-offlinebadge">
    {children}
  </span>
);

const titleOf = ({ name, offline, short }: Props): string => {
  if (offline) return 'Original file is offline — connect the drive';
  return short ? `${name} is shorter than its cut: its last picture stands still` : name;
};

/** One shot: its picture, and under the pointer the shot itself. */
export const ShotTile = memo((props: Props) => {
  const { path, name, start, span, rotation, offline = false, excluded = false } = props;
  const { filmKey, filmSlot, dragName, transferKey, removal, marked, grade, settingsKey } = props;
  const { short, disliked, item, label, children } = props;
  const { preview } = useBoard();
  const at = middleOf(props);

  const follow = (event: PointerEvent<HTMLElement>, isEntered: boolean) => {
    const share = shareOf(event);
    event.currentTarget.style.setProperty('--scrub', `${share * 100}%`);
    if (!isEntered) preview.move(share);
    else if (path && !offline)
      preview.enter({ path, name, start, span, rotation, settingsKey }, event.currentTarget, share);
  };

  return (
    <button
      type="button"
      className={`vel-boardtile ${excluded ? 'is-dimmed' : 'is-instory'} ${offline ? 'is-offline' : ''}`}
      data-marked={marked}
      data-drag-name={dragName}
      data-transfer-key={transferKey}
      data-docu-item={item?.id}
      data-docu-kind={item?.kind}
      data-film-key={filmKey}
      data-film-slot={filmSlot}
      data-film-frame={filmKey && JSON.stringify([path, start, span, rotation])}
      aria-label={label}
      aria-description={`${(Math.round(span * 20) / 20).toFixed(2)}s`}
      title={titleOf(props)}
      onPointerEnter={(event) => follow(event, true)}
      onPointerMove={(event) => follow(event, false)}
      onPointerLeave={preview.leave}
    >
      <PosterTile
        // Asked for anew when its drive is back.
        key={`${offline}`}
        {...{ path, at, rotation, grade }}
        clipId={`${path}@${at}`}
        fallback={posterCache.get(posterCacheKey(path, 0, rotation))}
        lazy
      />
      {filmKey && <span className="vel-film-playhead" hidden />}
      {offline && <Badge>Offline</Badge>}
      {short && !offline && <Badge>Too short</Badge>}
      {children}
      {disliked !== undefined && <ShotMark marked={disliked} />}
      {removal && (
        // biome-ignore lint/a11y/useSemanticElements: a button holds no other one
        <span role="button" tabIndex={-1} className="vel-tilex" title={removal}>
          <X aria-hidden="true" />
        </span>
      )}
    </button>
  );
});
