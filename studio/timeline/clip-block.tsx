import { memo, type PointerEvent as Press, useEffect, useReducer, useRef } from 'react';
import { useStore } from 'zustand';
import { passFocusOn } from '../../ui/kit/pass-focus-on.ts';
import { followFirstPoster } from '../../ui/media/posters/poster-queue.ts';
import { usePoster } from '../../ui/media/posters/use-poster.ts';
import { followReplaced, replacedFiles } from '../../ui/media/replaced-files.ts';
import { usePosterPath, useStudio } from '../context.ts';
import type { StudioClip } from '../model/edit.ts';
import { formatSpeed } from '../model/labels.ts';
import type { Timeline } from './timeline.ts';

const TELLS_SPEED = 0.001;
/** A narrower clip has no room for more than a stripe, and hundreds of them are seen at once. */
const HAS_WORDS = 28;

const backgroundOf = (url: string | null | undefined): string | undefined =>
  url ? `url(${JSON.stringify(url)})` : undefined;

const useIsReplaced = (file: string): boolean =>
  useStore(replacedFiles, ({ paths }) => paths.has(file));

/** Pictures of sources' beginnings, for the many clips that show them. */
const stripes = new Map<string, string>();
followReplaced((file) => stripes.delete(file));

/** The picture of a source's beginning, once there is one; `null` asks for none. */
const useStripe = (file: string | null): string | undefined => {
  const path = usePosterPath(file ?? '');
  const isOther = useIsReplaced(path);
  const [, draw] = useReducer((count: number) => count + 1, 0);
  const known = isOther ? undefined : stripes.get(path);
  const isMissing = path !== '' && !isOther && known === undefined;
  useEffect(() => {
    if (!isMissing) return;
    return followFirstPoster(path, false, (url) => {
      stripes.set(path, url);
      draw();
    });
  }, [isMissing, path]);
  return known;
};

const Face = ({ clip }: { clip: StudioClip }) => {
  const { file, name, speed } = clip;
  const isOther = useIsReplaced(file);
  const { element, url, missing } = usePoster({
    path: usePosterPath(file),
    clipId: file,
    at: Math.round(clip.in),
  });
  const last = useRef({ file, url });
  // While its beginning is trimmed, the last picture stands until the next one is there.
  const isOver = isOther || (missing && last.current.file !== file);
  if (url || isOver) last.current = { file, url };
  return (
    <div ref={element} style={{ backgroundImage: backgroundOf(last.current.url) }}>
      <span>{name}</span>
      {Math.abs(speed - 1) > TELLS_SPEED && <em>{formatSpeed(speed)}×</em>}
    </div>
  );
};

interface Props {
  timeline: Timeline;
  clip: StudioClip;
  left: number;
  width: number;
  selected: boolean;
  offline: boolean;
  /** Pixels that a drag has carried it; null while none does. */
  carried: number | null;
}

export const ClipBlock = memo((props: Props) => {
  const { timeline, clip, left, width, selected, offline, carried } = props;
  const { id, file, name } = clip;
  const { select } = useStudio();
  const hasWords = width >= HAS_WORDS;
  const stripe = useStripe(hasWords ? null : file);
  const edge = (side: 'start' | 'end') => (
    <i onPointerDown={(press: Press) => timeline.pressEdge(press, id, side)} />
  );
  return (
    <button
      ref={passFocusOn}
      type="button"
      className="studio-clip"
      title={name}
      aria-label={name}
      aria-pressed={selected}
      data-selected={selected}
      data-offline={offline}
      data-carried={carried !== null}
      style={{
        left,
        width,
        backgroundImage: backgroundOf(stripe),
        transform: carried === null ? undefined : `translateX(${carried}px)`,
      }}
      onPointerDown={(press: Press) => timeline.pressClip(press, id)}
      // By a key: the pointer has selected it when it was pressed.
      onClick={({ detail }) => detail === 0 && select(id)}
    >
      {hasWords && <Face clip={clip} />}
      {(hasWords || selected) && edge('start')}
      {(hasWords || selected) && edge('end')}
    </button>
  );
});
