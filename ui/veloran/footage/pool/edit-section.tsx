import { X } from 'lucide-react';
import { type CSSProperties, useState } from 'react';
import { Button, IconButton } from '../../../kit/controls.tsx';
import { TextField } from '../../../kit/fields.tsx';
import { Modal } from '../../../kit/modal.tsx';
import { usePool } from './context.ts';
import type { PaletteSection } from './sections.ts';

const COLORS = [
  '#38bdf8',
  '#34d399',
  '#fbbf24',
  '#f87171',
  '#818cf8',
  '#f472b6',
  '#fb923c',
  '#a3e635',
  '#22d3ee',
  '#c084fc',
  '#e879f9',
  '#6ee7b7',
];

interface Props {
  section: PaletteSection;
  palette: PaletteSection[];
  onClose: () => void;
}

/** Gives a section another name or colour. */
export const EditSection = ({ section, palette, onClose }: Props) => {
  const pool = usePool();
  const [name, setName] = useState(section.name);
  const [color, setColor] = useState(section.color.toLowerCase());
  const used = new Set(
    palette.filter(({ id }) => id !== section.id).map((other) => other.color.toLowerCase()),
  );

  const save = () => {
    pool.editPoolSection(section.id, name, color);
    onClose();
  };
  const press = (event: KeyboardEvent) => {
    const isInField = event.target instanceof HTMLInputElement;
    if (event.key !== 'Escape' && !(event.key === 'Enter' && isInField)) return;
    event.preventDefault();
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
        <TextField label="Name" value={name} onChange={({ target }) => setName(target.value)} />
        <fieldset>
          <legend>Color</legend>
          {COLORS.map((swatch) => (
            <button
              key={swatch}
              type="button"
              title={used.has(swatch) ? 'Already used' : undefined}
              aria-label={swatch}
              aria-pressed={swatch === color}
              disabled={used.has(swatch)}
              style={{ '--tag': swatch } as CSSProperties}
              onClick={() => setColor(swatch)}
            />
          ))}
        </fieldset>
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
