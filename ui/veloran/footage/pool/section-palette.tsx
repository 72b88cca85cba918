/*
 * Draws a row of section chips that can be chosen, dragged into another order, edited and removed,
 * with a button for more where adding is allowed. The sections, the active one and the counts come
 * in as props, and changes go out through `palette`; what is kept here is only passing state: the
 * section being edited, the drag under way and the place where the picker opens. A drag carries
 * the index of its chip in the transfer data, and the drop passes that index on with the one of
 * the chip it landed on.
 */
import './palette-bar.css';
import { ArrowRight, Plus, X } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import { pickerId } from '../../../film/model/section-choice.ts';
import { Chip } from '../../../kit/chip.tsx';
import { IconButton } from '../../../kit/controls.tsx';
import { passFocusOn } from '../../../kit/pass-focus-on.ts';
import { softenColor } from '../../../kit/soften-color.ts';
import { SectionPicker } from '../../sections/section-picker.tsx';
import { EditSection } from './edit-section.tsx';
import type { Palette } from './palette.ts';
import type { FootagePoolProps } from './props.ts';
import type { PaletteSection } from './sections.ts';

/**
 * A type of its own tells a dragged section from files or text dragged in from elsewhere. It has
 * to be lower case: the browser lowers the name when the data is set, and the drag-over check
 * compares it exactly.
 */
const DRAGGED_SECTION = 'text/section';

interface AddProps extends Pick<FootagePoolProps, 'projectSections' | 'compactDropCopy'> {
  /** Besides the presets one of the user's own can be made. */
  allowNewSection?: boolean;
}

interface Props {
  sections: PaletteSection[];
  active: string | null;
  countOf: (id: string) => number;
  palette: Palette;
  /** Null: no section can be added. */
  adding: AddProps | null;
}

const AddSection = ({ sections, palette, adding }: Props) => {
  // The button's rectangle at the moment of the click doubles as the open flag: null is closed.
  const [anchor, setAnchor] = useState<DOMRect | null>(null);
  const isCompact = adding?.compactDropCopy;
  return (
    <>
      <IconButton
        label="Add section"
        size={isCompact ? 'small' : 'medium'}
        onClick={({ currentTarget }) => setAnchor(currentTarget.getBoundingClientRect())}
      >
        <Plus aria-hidden="true" />
      </IconButton>
      <SectionPicker
        open={anchor !== null}
        anchor={anchor}
        compact={isCompact}
        allowNewSection={adding?.allowNewSection}
        projectSections={adding?.projectSections}
        existingTypes={sections.map(({ id }) => pickerId(id))}
        usedColors={sections.map(({ color }) => color)}
        onSelect={palette.addPoolSection}
        onClose={() => setAnchor(null)}
      />
    </>
  );
};

/** The row has no bar to pull, and a mouse's wheel turns up and down only: it moves the row, too. */
const followWheel = (row: HTMLElement | null) => {
  // React may call a ref with null. The function stands outside the component so that it stays the
  // same one from render to render; a new one each time would make React remove and add the
  // listener again.
  if (!row) return;
  const turn = (event: WheelEvent) => {
    // A wheel or touchpad that already moves sideways is left to the browser.
    if (event.deltaX !== 0) return;
    const before = row.scrollLeft;
    // The browser keeps `scrollLeft` within its range, so comparing before and after shows whether
    // the row could move: at 0, a turn of -40 leaves 0, and the event is not held back.
    row.scrollLeft += event.deltaY;
    // At its end the page goes on.
    if (row.scrollLeft !== before) event.preventDefault();
  };
  // `preventDefault` has no effect in a passive listener, and React adds its own wheel listeners
  // as passive ones, hence the direct call.
  row.addEventListener('wheel', turn, { passive: false });
  return () => row.removeEventListener('wheel', turn);
};

/** The sections of the day, a chip each: to be chosen, ordered, edited and removed. */
export const SectionPalette = (props: Props) => {
  const { sections, active, countOf, palette, adding } = props;
  const [edited, setEdited] = useState<string | null>(null);
  // Both are indices in `sections`; `over` is -1 until another chip is reached.
  const [drag, setDrag] = useState<{ from: number; over: number } | null>(null);
  // Found anew at each render, so the editor goes away by itself when its section is removed.
  const editedSection = sections.find(({ id }) => id === edited);

  const drop = (event: DragEvent, to: number) => {
    const from = event.dataTransfer.getData(DRAGGED_SECTION);
    // The index travels as text, so the "0" of the first chip passes here; only a drag that
    // carries no section ends.
    if (!from) return;
    event.preventDefault();
    // Both indices count in the list as it is before the move.
    palette.movePoolSection(Number(from), to);
    setDrag(null);
  };

  return (
    <div className="mp-sections" ref={followWheel}>
      <span className="mp-palette-title">
        Section <ArrowRight aria-hidden="true" />
      </span>
      {sections.map(({ id, name, color }, index) => (
        // biome-ignore lint/a11y/noStaticElementInteractions: it is only dragged; its buttons do the rest
        <span
          key={id}
          className="mp-section"
          draggable={edited !== id}
          data-dragged={drag?.from === index}
          data-over={drag?.over === index && drag.from !== index}
          onDragStart={(event) => {
            event.dataTransfer.setData(DRAGGED_SECTION, String(index));
            event.dataTransfer.effectAllowed = 'move';
            setDrag({ from: index, over: -1 });
          }}
          onDragOver={(event) => {
            // While a drag is still moving the browser shows only the types of its data, not the
            // data, so the index cannot be read before the drop.
            if (!event.dataTransfer.types.includes(DRAGGED_SECTION)) return;
            // Without this the browser takes the chip for no drop target, and `onDrop` never
            // comes.
            event.preventDefault();
            // The event repeats as long as the pointer rests here; state is set only when the chip
            // under it changes.
            if (drag && drag.over !== index) setDrag({ ...drag, over: index });
          }}
          onDrop={(event) => drop(event, index)}
          onDragEnd={() => setDrag(null)}
        >
          <Chip
            color={softenColor(color)}
            count={countOf(id)}
            active={active === id}
            title="Drag to reorder · Click to select · Double-click to edit"
            onClick={() => palette.toggleSection(id)}
            onDoubleClick={() => setEdited(id)}
          >
            {name}
          </Chip>
          {sections.length > 1 && (
            <button
              ref={passFocusOn}
              type="button"
              className="mp-section-remove"
              title="Remove"
              aria-label={`Remove ${name}`}
              onClick={() => palette.removePoolSection(id)}
            >
              <X aria-hidden="true" />
            </button>
          )}
        </span>
      ))}
      {adding && <AddSection {...props} />}
      {editedSection && (
        <EditSection
          section={editedSection}
          used={sections.filter(({ id }) => id !== edited).map(({ color }) => color)}
          onSave={palette.editPoolSection}
          onClose={() => setEdited(null)}
        />
      )}
    </div>
  );
};
