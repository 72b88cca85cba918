/*
 * Draws the bar that divides the music among the sections that have clips, and lets the borders
 * between them be dragged. Sections and clips come from the open film, the start of the music from
 * the songs on the timeline, and the end from their total. A press on the bar scrubs, while a
 * press on a border stops there and moves percentages from one side to the other. Each drag step
 * writes to the film, which then draws the bar anew.
 */
import { type CSSProperties, Fragment, type PointerEvent } from 'react';
import type { PoolSection } from '../../../common/projects/media-pool-project.ts';
import { followPointer } from '../../kit/follow-pointer.ts';
import { softenColor } from '../../kit/soften-color.ts';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { shiftShare } from '../model/sections.ts';
import { changeFilm, useMediaPool } from '../project.ts';
import { totalMusicSeconds } from '../songs.ts';
import { useDesk, useScale, useSongClips } from './desk.ts';
import { scrub } from './drags.ts';

/** How the sections with clips divide the music; their borders can be dragged. */
export const SectionShareBar = () => {
  const desk = useDesk();
  const { span } = useScale();
  const { film } = useMediaPool();
  // An absent song gives an empty list, which flatMap drops, while a start of 0 stays in.
  const starts = useSongClips().flatMap((clip) => clip?.startTime ?? []);
  const total = totalMusicSeconds(film);
  const begin = starts.length > 0 ? Math.min(...starts) : 0;
  const used = new Set(film.mpClips.map(({ tag }) => tag));
  const shown = film.mpSections.filter(({ id, pct }) => pct > 0 && used.has(id));
  // Sections that are not shown may hold some of the percentages, so widths and times are measured
  // against this sum and not against 100.
  const sum = shown.reduce((all, { pct }) => all + pct, 0);
  if (shown.length === 0 || total <= begin) return null;

  const drag = (press: PointerEvent<HTMLElement>, border: number) => {
    if (press.button !== 0) return;
    press.stopPropagation();
    const width = press.currentTarget.parentElement?.clientWidth ?? 0;
    if (width < 1) return;
    // Each step is worked out from the sections as they were at the press and the whole distance
    // since, so rounding cannot add up over a long drag.
    const from = film.mpSections;
    let by = 0;
    const draw = () => {
      const shared = shiftShare(from, shown, { border, by });
      const pcts = new Map(shared.map(({ id, pct }) => [id, pct]));
      // Only percentages are laid over the film's present sections, so a name or colour changed
      // during the drag is kept.
      const change = (section: PoolSection) => ({
        ...section,
        pct: pcts.get(section.id) ?? section.pct,
      });
      changeFilm({ mpSections: useMediaPool.getState().film.mpSections.map(change) });
    };
    followPointer(press, {
      move: ({ clientX }) => {
        // Pixels become percentage points of what is shown: with a sum of 60 on a bar of 600 px,
        // 50 px to the right gives 5.
        by = ((clientX - press.clientX) / width) * sum;
      },
      draw,
      drop: draw,
    });
  };

  let time = begin;
  return (
    <div
      className="song-shares"
      style={{ left: `${(begin / span) * 100}%`, width: `${((total - begin) / span) * 100}%` }}
      onPointerDown={(press) => scrub(desk, press)}
    >
      {shown.map(({ id, name, color, pct }, index) => {
        const from = time;
        // Each range begins at the rounded end of the one before, so there are no gaps, but the
        // last may miss the total: three equal shares of 100 seconds end at 33, 66 and 99.
        time += Math.round((pct / sum) * (total - begin));
        const range = [from, time].map(formatMinutesSeconds).join('–');
        return (
          <Fragment key={id}>
            {index > 0 && (
              <i
                title="Drag to divide the music"
                onPointerDown={(press) => drag(press, index - 1)}
              />
            )}
            <span
              title={`${name} ${range}`}
              style={{ '--tag': softenColor(color), '--share': pct } as CSSProperties}
            >
              {name}
              <small>{range}</small>
            </span>
          </Fragment>
        );
      })}
    </div>
  );
};
