/*
 * Draws the sections as a row of segments, with a slider on each boundary between two of them and
 * marker lines while a boundary is dragged. `Rail` walks the given list, but takes each section's
 * times from the preview, so a drag shows at once while the given sections stay as they are.
 * Pointer presses start drags, and arrow keys and the remove button edit directly. Both name a
 * section by its index in the given list, so that index must not be mixed up with a place in the
 * preview.
 */
import { X } from 'lucide-react';
import { type CSSProperties, Fragment, type KeyboardEvent } from 'react';
import type { Section } from '../../../../common/films/sections.ts';
import { sectionColor } from '../../../film/model/sections.ts';
import { IconButton } from '../../../kit/controls.tsx';
import { softenColor } from '../../../kit/soften-color.ts';
import { formatMinutesSeconds } from '../../../shared/format.ts';
import { useDrag, useEditor, useGiven, useSections, useStretch, useView } from './context.ts';
import { RailTrimHandles } from './cut-view.tsx';
import { dragBoundary, dragSection, pressBoundaryKey } from './drags.ts';
import { placeOf } from './timeline.ts';

interface SegmentProps {
  index: number;
  /** As a drag would leave it. */
  section: Section;
  /** Where it is drawn. */
  start: number;
  /**
   * For the section being dragged, `start` and `end` follow the pointer and can differ from the
   * times in `section`, which are the ones written on the segment.
   */
  end: number;
  dragged: boolean;
  /** The rail's corners are round. */
  isFirst: boolean;
  isLast: boolean;
}

/**
 * A press anywhere on the segment starts a reorder. The remove button stops its own press from
 * coming up here, else a click on it would begin a drag.
 */
const Segment = ({ index, section, start, end, ...place }: SegmentProps) => {
  const editor = useEditor();
  const stretch = useStretch();
  const disabled = useGiven((given) => given.disabled === true);
  // The last section left has no remove button, so the list cannot be emptied from here.
  const isOnly = useGiven(({ sections }) => sections.length < 2);
  const { id, label = id, color } = section;

  const pressKey = (event: KeyboardEvent<HTMLElement>) => {
    // Escape comes before the check below, so it ends a drag also while the editor is disabled and
    // without Alt.
    if (event.key === 'Escape') editor.endDrag();
    const steps: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1 };
    const step = steps[event.key];
    if (!event.altKey || !step || disabled) return;
    // Alt with a left or right arrow goes through the history in some browsers, which would leave
    // the page in the middle of an edit.
    event.preventDefault();
    // The target is an index in the given list. At the ends it lies outside: of three sections,
    // the first asks for -1 and the last for 3.
    editor.edits.move(index, index + step);
  };
  const remove = () => {
    editor.edits.remove(index);
    // The pressed button goes away with its segment and would take the keyboard focus with it.
    editor.focus();
  };

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be dragged as a whole
    <div
      role="group"
      className="sections-segment"
      data-dragged={place.dragged}
      data-first={place.isFirst}
      data-last={place.isLast}
      tabIndex={disabled ? undefined : 0}
      aria-label={`${label}. Drag to reorder, or Alt and arrow keys.`}
      title={`${label} · Drag to reorder`}
      style={
        {
          '--section': softenColor(color || sectionColor(id, index)),
          ...stretch(start, end),
        } as CSSProperties
      }
      onPointerDown={(press) => dragSection(editor, press, index)}
      onKeyDown={pressKey}
    >
      <b>{label}</b>
      <span>
        {formatMinutesSeconds(section.start)}–{formatMinutesSeconds(section.end)}
      </span>
      {!isOnly && (
        <IconButton
          label="Remove section"
          disabled={disabled}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={remove}
        >
          <X aria-hidden="true" />
        </IconButton>
      )}
    </div>
  );
};

/** The boundary behind a section. */
const Divider = ({ index, section }: Pick<SegmentProps, 'index' | 'section'>) => {
  const editor = useEditor();
  const stretch = useStretch();
  const disabled = useGiven((given) => given.disabled === true);
  // A boundary lies between the start of its own section and the end of the next. With sections
  // 0–10 and 10–25 the slider reaches from 0 to 25. `Rail` draws no divider behind the last
  // section, so there is a next one.
  const most = useGiven(({ sections }) => Number(sections[index + 1]?.end));
  const time = Number(section.end);
  return (
    <div
      role="slider"
      className="sections-divider"
      tabIndex={disabled ? undefined : 0}
      aria-label={`End of ${section.label ?? section.id}`}
      aria-disabled={disabled}
      aria-valuemin={Number(section.start)}
      aria-valuemax={most}
      aria-valuenow={time}
      aria-valuetext={formatMinutesSeconds(time)}
      title="Drag — snaps to transitions"
      style={{ left: stretch(time, time).left }}
      onPointerDown={(press) => dragBoundary(editor, press, index)}
      onKeyDown={(press) => pressBoundaryKey(editor, press, index)}
    />
  );
};

/** The sections in a row, each as long as its part of the song. */
export const Rail = () => {
  const sections = useGiven((given) => given.sections);
  const preview = useSections();
  // Found by id, not by index: while a section is being reordered, the preview can have another
  // order than the given list. Two sections with one id would both be drawn as the later one.
  const shown = new Map(preview.map((section) => [section.id, section]));
  const drag = useDrag();
  // While this is set the dividers are left out, since neighbours in the given list need not be
  // neighbours on screen then.
  const moved = drag?.kind === 'order' ? drag : null;

  // In the list's own order also while one is dragged: an element that moves loses its pointer.
  return (
    <div className="sections-rail">
      {sections.map((given, index) => {
        const section = shown.get(given.id);
        if (!section) return null;
        const isMoved = moved?.index === index;
        // The dragged section is drawn from its given start plus the shift, not from its slot in
        // the preview. Given at 10 and shifted by 4 it is drawn from 14, even if the preview
        // already has it at 12. The others stand where the preview puts them.
        const from = isMoved ? Number(given.start) + moved.shift : Number(section.start);
        const length = Number(section.end) - Number(section.start);
        return (
          <Fragment key={given.id}>
            <Segment
              index={index}
              section={section}
              start={from}
              end={from + length}
              dragged={isMoved}
              isFirst={section === preview[0]}
              isLast={section === preview.at(-1)}
            />
            {!moved && index < sections.length - 1 && <Divider index={index} section={section} />}
          </Fragment>
        );
      })}
      <RailTrimHandles />
    </div>
  );
};

/** Through song and rail: where a dragged boundary would go, and where it was. */
export const BoundaryPreview = () => {
  const drag = useDrag();
  const timeline = useView((view) => view.timeline());
  if (drag?.kind !== 'boundary') return null;
  // A share of the whole ruler, not of the film's music: with a span of 200 and an offset of 20,
  // time 30 lies at (30 + 20) / 200, so 25%.
  const left = (time: number) => ({ left: `${placeOf(timeline, time) * 100}%` });
  // False when no previewed section ends at exactly the time shown, so the marker can look
  // different while the boundary itself stands elsewhere.
  const isAtGrip = drag.sections.some(({ end }) => end === drag.time);
  return (
    <>
      <i className="sections-was" style={left(drag.was)} />
      <div className="sections-preview" data-at-grip={isAtGrip} style={left(drag.time)}>
        <output>{formatMinutesSeconds(drag.time)}</output>
      </div>
    </>
  );
};
