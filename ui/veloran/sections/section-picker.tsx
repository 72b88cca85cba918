/*
 * Shows a dialog with the sections on offer and reports the chosen one to its host. OpenPicker
 * switches between two steps: the list of options, and Naming, which asks for the name and color
 * of a custom section. Both steps end in choose, which calls onSelect and then closes. The open
 * picker is mounted anew each time it is shown, so a half-typed name or a reached step does not
 * survive closing.
 */
import './section-picker.css';
import { X } from 'lucide-react';
import { type CSSProperties, type KeyboardEvent as KeyPress, useState } from 'react';
import type { Section } from '../../../common/films/sections.ts';
import {
  CUSTOM_SECTION_COLORS,
  freeSectionColor,
  type SectionChoice,
  type SectionOption,
  sectionOptions,
} from '../../film/model/section-choice.ts';
import { Badge } from '../../kit/badge.tsx';
import { ColorSwatches } from '../../kit/color-swatches.tsx';
import { Button, IconButton } from '../../kit/controls.tsx';
import { Modal } from '../../kit/modal.tsx';
import { softenColor } from '../../kit/soften-color.ts';

interface Props {
  onClose: () => void;
  onSelect: (choice: SectionChoice) => void;
  /** Ids of the picker that cannot be chosen again. */
  existingTypes?: string[];
  /**
   * Goes to freeSectionColor for the first color of a new section, and to the swatches as the
   * colors in use.
   */
  usedColors?: string[];
  projectSections?: Section[];
  /** A small panel at the button that opened it. */
  compact?: boolean;
  /** That button's place. */
  anchor?: Pick<DOMRect, 'left' | 'bottom'> | null;
  allowNewSection?: boolean;
}

interface OptionProps {
  option: SectionOption;
  /**
   * Disables the button, so an added option cannot call onChoose.
   */
  added: boolean;
  compact: boolean;
  onChoose: () => void;
}

const Option = ({ option, added, compact, onChoose }: OptionProps) => {
  const { id, title, subtitle, color, section } = option;
  // The id 'custom' stands for the way to the naming step, not for a section; its own title is not
  // shown, and neither is a file count.
  const isNew = id === 'custom';
  return (
    <button
      type="button"
      className="section-option"
      disabled={added}
      title={added ? 'Already added' : undefined}
      style={{ '--section': softenColor(color) } as CSSProperties}
      onClick={onChoose}
    >
      <i />
      <span>
        <b>{isNew ? 'New section' : title}</b>
        {!compact && subtitle && <small>{subtitle}</small>}
      </span>
      {compact && !isNew && <small>{section?.fileCount ?? 0} files</small>}
      {added && <Badge>Added</Badge>}
    </button>
  );
};

interface NamingProps {
  usedColors: string[];
  onBack: () => void;
  onAdd: (customName: string, customColor: string) => void;
}

const Naming = ({ usedColors, onBack, onAdd }: NamingProps) => {
  const [name, setName] = useState('');
  // Worked out once, when the step opens. Later changes of usedColors leave the chosen color as it
  // is, and going back and forth picks afresh.
  const [color, setColor] = useState(() => freeSectionColor(usedColors));
  // A name of blanks alone becomes empty, which disables the button and makes Enter add nothing; '
  // Party ' is added as 'Party'.
  const trimmed = name.trim();

  const press = (event: KeyPress) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    // Enter is kept from handlers further up even when the name is empty, so it cannot set off
    // anything else there.
    event.stopPropagation();
    if (trimmed) onAdd(trimmed, color);
  };

  return (
    <>
      <input
        className="ui-input"
        data-size="large"
        // biome-ignore lint/a11y/noAutofocus: the step asks for nothing else
        autoFocus
        aria-label="Name"
        placeholder="e.g. Family photos"
        value={name}
        onChange={({ target }) => setName(target.value)}
        onKeyDown={press}
      />
      <ColorSwatches
        label="Color"
        colors={CUSTOM_SECTION_COLORS}
        used={usedColors}
        chosen={color}
        onChoose={setColor}
      />
      <footer>
        <Button onClick={onBack}>Back</Button>
        <Button
          className="section-add"
          disabled={!trimmed}
          style={{ '--section': color } as CSSProperties}
          onClick={() => onAdd(trimmed, color)}
        >
          Add
        </Button>
      </footer>
    </>
  );
};

const OpenPicker = ({
  onClose,
  onSelect,
  existingTypes = [],
  usedColors = [],
  projectSections = [],
  compact = false,
  anchor = null,
  allowNewSection = false,
}: Props) => {
  const [naming, setNaming] = useState(false);

  const choose = (choice: SectionChoice) => {
    onSelect(choice);
    // The host handles the choice while the picker is still mounted; closing waits for the next
    // animation frame.
    requestAnimationFrame(onClose);
  };

  // The style sheet gets the place as custom properties. An anchor with left 300 and bottom 80
  // gives 300px and 80px; without one it is 24px and 100px. An anchor at 0 keeps its 0, as only
  // null and undefined fall back.
  const place = { '--left': `${anchor?.left ?? 24}px`, '--top': `${anchor?.bottom ?? 100}px` };
  return (
    <Modal label="Add section" onPressOutside={onClose}>
      <div
        className="ui-dialog section-picker"
        data-compact={compact}
        style={place as CSSProperties}
      >
        <h2>{naming ? 'Name your section' : 'Add section'}</h2>
        {naming ? (
          <Naming
            usedColors={usedColors}
            onBack={() => setNaming(false)}
            onAdd={(customName, customColor) => choose({ type: 'custom', customName, customColor })}
          />
        ) : (
          sectionOptions(projectSections, allowNewSection).map((option) => {
            // A 'custom' option is exempt from existingTypes, so more than one new section can be
            // made. Others pass their section along if they have one.
            const { id, section } = option;
            return (
              <Option
                key={section?.id ?? id}
                option={option}
                added={id !== 'custom' && existingTypes.includes(id)}
                compact={compact}
                onChoose={() =>
                  id === 'custom'
                    ? setNaming(true)
                    : choose({ type: id, ...(section && { section }) })
                }
              />
            );
          })
        )}
        <IconButton className="section-picker-close" label="Close" size="small" onClick={onClose}>
          <X aria-hidden="true" />
        </IconButton>
      </div>
    </Modal>
  );
};

/** Offers the sections that a film can get; what a choice does is its host's. */
export const SectionPicker = ({ open, ...rest }: Props & { open: boolean }) =>
  open && <OpenPicker {...rest} />;
