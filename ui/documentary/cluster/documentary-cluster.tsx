/*
 * Draws a documentary's items as tiles and turns clicks and key presses on them into selections
 * and edits. One click handler and one key handler sit on the surrounding element and find the
 * tile from the event's target, so a tile only has to carry its item's id. Nothing is stored here:
 * the edit comes in as a prop, and a change goes out as a function from one edit to the next.
 */
import type { ComponentType, KeyboardEvent, MouseEvent } from 'react';
import type { DocumentaryEdit, DocumentaryItem } from '../../../common/films/documentary.ts';
import type { Place } from '../../shared/place.ts';
import { documentaryItemOffline } from '../model/edit.ts';
import { moveDocumentaryItem, removeDocumentaryItem } from '../model/edit-items.ts';

/** How the board draws an item; the element tells its id as `data-docu-item`. */
export interface DocumentaryTileProps {
  item: DocumentaryItem;
  label: string;
  offline: boolean;
  selected: boolean;
}

interface Props {
  /** On the board's plane. */
  place: Place;
  edit: DocumentaryEdit;
  onChange: (change: (edit: DocumentaryEdit) => DocumentaryEdit) => void;
  Tile: ComponentType<DocumentaryTileProps>;
  offlinePaths: ReadonlySet<string>;
  selected: string | null;
  /** A press on a tile; `presses` counts those that follow each other quickly. */
  onSelect: (id: string, tile: HTMLElement, presses: number) => void;
  onEdit: (id: string) => void;
}

const tileAt = (target: EventTarget): HTMLElement | null =>
  (target as Element).closest<HTMLElement>('[data-docu-item]');

/** The speeches and the shots between them, in the film's order. */
export const DocumentaryCluster = (props: Props) => {
  const { place, edit, onChange, Tile, offlinePaths, selected } = props;
  const { onSelect, onEdit } = props;
  const { items } = edit;

  const press = ({ target, detail }: MouseEvent) => {
    const tile = tileAt(target);
    const id = tile?.dataset.docuItem;
    if (!tile || !id) return;
    // Looks for a written role attribute, so a tile that is a plain button element does not match;
    // a tile with that role on itself would be removed by every press.
    const isRemoved = (target as Element).closest('[role="button"]');
    if (isRemoved) return onChange((now) => removeDocumentaryItem(now, id));
    onSelect(id, tile, detail);
    if (detail === 2) onEdit(id);
  };

  const move = (event: KeyboardEvent) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const index = items.findIndex(({ id }) => id === tileAt(event.target)?.dataset.docuItem);
    const item = items[index];
    if (!event.altKey || !step || !item) return;
    event.preventDefault();
    // Of A, B, C, moving A right puts it before C, two places on; B finds nothing there and goes
    // to the end.
    const before = step < 0 ? items[index - 1] : items[index + 2];
    // The first item cannot go further left; without this the missing neighbour would mean "at the
    // end".
    if (step < 0 && !before) return;
    onChange((now) => moveDocumentaryItem(now, item.id, before?.id));
  };

  return (
    // biome-ignore lint/a11y: its tiles are buttons
    <div
      className="vel-clustergrid"
      style={{ left: place.x, top: place.y }}
      onClick={press}
      onKeyDown={move}
    >
      {items.map((item) => (
        <Tile
          key={item.id}
          item={item}
          label={item.kind === 'speech' ? 'Interview' : 'B-roll'}
          offline={documentaryItemOffline(item, offlinePaths)}
          selected={item.id === selected}
        />
      ))}
    </div>
  );
};
