/*
 * A dialog that keeps name and colour as a draft and passes both to `onSave` only on saving;
 * closing in any other way drops them. Keys are handled for the whole dialog, so Enter in the name
 * field saves without a form.
 */
import { X } from 'lucide-react';
import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react';
import { CUSTOM_SECTION_COLORS } from '../../../film/model/section-choice.ts';
import { ColorSwatches } from '../../../kit/color-swatches.tsx';
import { Button, IconButton } from '../../../kit/controls.tsx';
import { TextField } from '../../../kit/fields.tsx';
import { Modal } from '../../../kit/modal.tsx';
import type { PaletteSection } from './sections.ts';

interface Props {
  section: PaletteSection;
  /** Colours of the others. */
  used: string[];
  onSave: (id: string, name: string, color: string) => void;
  onClose: () => void;
}

/** Gives a section another name or colour. */
export const EditSection = ({ section, used, onSave, onClose }: Props) => {
  // The section only gives the starting value: if it changes while the dialog is open, what was
  // typed stays.
  const [name, setName] = useState(section.name);
  // Lower case gives one spelling to compare colours by: `#FFAA00` starts as `#ffaa00`.
  const [color, setColor] = useState(section.color.toLowerCase());

  const field = useRef<HTMLInputElement>(null);
  // An opening dialog gives the focus to its first button.
  useLayoutEffect(() => field.current?.select(), []);

  const save = () => {
    onSave(section.id, name, color);
    onClose();
  };
  const press = (event: KeyboardEvent) => {
    const isInField = event.target instanceof HTMLInputElement;
    // Escape closes from anywhere, but Enter saves only from an input. On a focused button it is
    // left alone, so that Enter on Cancel presses Cancel instead of saving.
    if (event.key !== 'Escape' && !(event.key === 'Enter' && isInField)) return;
    event.preventDefault();
    // Keeps the key from listeners that come later, which could otherwise act on the same Escape
    // or Enter.
    event.stopImmediatePropagation();
    if (event.key === 'Enter') save();
    else onClose();
  };

  return (
    <Modal label="Edit section" onKey={press} onPressOutside={onClose}>
      <div className="ui-dialog mp-edit" style={{ '--tag': color } as CSSProperties}>
        <header>
          <h2>Edit section</h2>
          <IconButton label="Close" size="small" onClick={onClose}>
            <X aria-hidden="true" />
          </IconButton>
        </header>
        <TextField
          ref={field}
          label="Name"
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        <ColorSwatches
          label="Color"
          colors={CUSTOM_SECTION_COLORS}
          used={used}
          chosen={color}
          onChoose={setColor}
        />
        <footer>
          <Button onClick={onClose}>Cancel</Button>
          <Button className="mp-edit-save" onClick={save}>
            Save
          </Button>
        </footer>
      </div>
    </Modal>
  );
};
