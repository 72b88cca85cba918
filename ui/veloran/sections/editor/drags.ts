import type { KeyboardEvent as KeyPress, PointerEvent as Press } from 'react';
import type { Section } from '../../../../common/films/sections.ts';
import { moveBoundary, moveBoundaryToCutJoin } from '../../../film/model/cut-joins.ts';
import { moveSection, sameSpans } from '../../../film/model/sections.ts';
import { swallowClick } from '../../../kit/swallow-click.ts';
import type { Editor } from './editor.ts';
import { snapBoundary } from './snapping.ts';
import { timeAt } from './timeline.ts';

/** What is pressed is a child of the rail. */
const placesOnRail = ({ currentTarget }: Press): ((x: number) => number) => {
  const rail = (currentTarget.parentElement ?? currentTarget).getBoundingClientRect();
  return (x) => (x - rail.left) / rail.width;
};

/** The sections once the boundary behind one of them is let go: where the film's cuts are fixed, on one. */
const placeBoundary = ({ view }: Editor, index: number, time: number): Section[] => {
  const { sections, fixedCutSlots, keepBoundaryPosition } = view.state.getState().given;
  return fixedCutSlots?.length && !keepBoundaryPosition
    ? moveBoundaryToCutJoin(sections, index, time, fixedCutSlots)
    : moveBoundary(sections, index, time);
};

/** Drags the boundary behind a section. */
export const dragBoundary = (editor: Editor, press: Press, index: number): void => {
  const { view, edits } = editor;
  const { sections, disabled } = view.state.getState().given;
  if (disabled || press.button !== 0) return;
  const placeAt = placesOnRail(press);
  const was = Number(sections[index]?.end);
  let time = was;
  const dropped = (): Section[] => placeBoundary(editor, index, time);

  editor.drag(press, {
    move: ({ clientX }) => {
      const pointed = timeAt(view.timeline(), placeAt(clientX));
      // The grip is wider than the boundary: a mere press on it moves nothing.
      time = clientX === press.clientX ? was : snapBoundary(view, pointed);
    },
    preview: () => ({
      kind: 'boundary',
      sections: moveBoundary(sections, index, time),
      was,
      time: Number(dropped()[index]?.end),
    }),
    drop: () => {
      const next = dropped();
      if (time !== was && !sameSpans(next, sections)) edits.change(next);
    },
  });
};

const STEPS: Record<string, number> = { ArrowLeft: -0.5, ArrowRight: 0.5 };

/** Moves the boundary behind a section by an arrow key, with Shift by little. */
export const pressBoundaryKey = (editor: Editor, press: KeyPress, index: number): void => {
  const { sections, disabled } = editor.view.state.getState().given;
  const [before, behind] = sections.slice(index, index + 2);
  const step = (STEPS[press.key] ?? 0) * (press.shiftKey ? 0.2 : 1);
  if (press.key === 'Escape') editor.endDrag();
  if (!step || disabled || !before || !behind) return;
  press.preventDefault();
  // The film's next cut may be more than one step away.
  let time = Number(before.end) + step;
  while (time > Number(before.start) && time < Number(behind.end)) {
    const next = placeBoundary(editor, index, time);
    if (!sameSpans(next, sections)) {
      editor.edits.change(next);
      return;
    }
    time += step;
  }
};

/** A press that moves less is a click. */
const CLICK_PIXELS = 12;

/** Drags a section to another place among the others. */
export const dragSection = (editor: Editor, press: Press, index: number): void => {
  const { view, edits, layout } = editor;
  const { sections, disabled } = view.state.getState().given;
  const moving = sections[index];
  if (disabled || press.button !== 0 || sections.length < 2 || !moving) return;
  const placeAt = placesOnRail(press);
  const middles = sections
    .filter((section) => section !== moving)
    .map(({ start, end }) => (Number(start) + Number(end)) / 2);
  let isActive = false;
  let to = index;
  let shift = 0;

  editor.drag(press, {
    move: ({ clientX }) => {
      if (!isActive && Math.abs(clientX - press.clientX) < CLICK_PIXELS) return;
      if (!isActive) layout.leave();
      isActive = true;
      const { length, span, offset } = view.timeline();
      const time = placeAt(clientX) * span - offset;
      to = middles.filter((middle) => middle < time).length;
      const moved = (placeAt(clientX) - placeAt(press.clientX)) * span;
      shift = Math.min(length - Number(moving.end), Math.max(-Number(moving.start), moved));
    },
    preview: () =>
      isActive ? { kind: 'order', sections: moveSection(sections, index, to), index, shift } : null,
    drop: () => {
      if (!isActive) return;
      swallowClick({ released: true });
      edits.change(moveSection(sections, index, to));
    },
  });
};
