/*
 * Shows a couple's name and turns it into a text field on request. useCellEditing holds whether
 * the field is open, and its trigger ref goes to whichever button is shown, the one for a missing
 * name or the pencil. The typed name leaves through onChange only if it is usable; the field
 * closes in either case.
 */
import { Pencil } from 'lucide-react';
import { CellField, useCellEditing } from '../../kit/cell-field.tsx';
import { hasLetter } from './model/records.ts';

interface Props {
  /** Empty while the couple has none. */
  name: string;
  /** Tells couples without a name apart. */
  projectName?: string;
  /** Tells films of one name apart. */
  film?: string;
  onChange: (name: string) => void;
}

export const CoupleNameEditor = ({ name, projectName, film, onChange }: Props) => {
  const { isOpen, open, close, triggerRef } = useCellEditing();
  // The more telling part comes first. With the name set, film "2" and project "June" give "2 ·
  // June"; without a name they give "June · 2". A missing part is dropped along with its dot.
  const which = (name ? [film, projectName] : [projectName, film]).filter(Boolean).join(' · ');
  if (isOpen)
    return (
      <CellField
        value={name}
        aria-label="Couple name"
        placeholder="Maya & Tom"
        onEnd={(typed, byKey) => {
          // An empty entry, one without a letter, or the unchanged name is dropped, so a stored
          // name can't be erased here and no needless change is written.
          if (typed && hasLetter(typed) && typed !== name) onChange(typed);
          close(byKey);
        }}
      />
    );
  if (!name)
    return (
      <span className="crm-name">
        <button
          ref={triggerRef}
          type="button"
          className="crm-cell crm-missing"
          title="Name this couple"
          onClick={open}
        >
          Add couple name
          <Pencil aria-hidden="true" />
        </button>
        <small title={which}>{which}</small>
      </span>
    );
  return (
    <span className="crm-name">
      <strong title="Double-click to rename" onDoubleClick={open}>
        {name}
      </strong>
      <button
        ref={triggerRef}
        type="button"
        className="crm-cell crm-pencil"
        aria-label="Edit name"
        onClick={open}
      >
        <Pencil aria-hidden="true" />
      </button>
      {film && <small title={which}>{which}</small>}
    </span>
  );
};
