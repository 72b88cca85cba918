/*
 * Draws the documentary as one more cluster of the board, and the dialog that changes one of its
 * items. The items come from the shown film and the chosen one from the board's view; a press goes
 * through usePress, which selects the item and may then swap it or let it wait for a clip. Changes
 * go out through the board's documentary, and the stores bring the result back here.
 */
import './documentary-section.css';
import { Mic } from 'lucide-react';
import { useRef } from 'react';
import { useStore } from 'zustand';
import type { CoverShot } from '../../../common/films/documentary.ts';
import {
  DocumentaryCluster,
  type DocumentaryTileProps,
} from '../../documentary/cluster/documentary-cluster.tsx';
import { EditItemDialog } from '../../documentary/cluster/edit-item-dialog.tsx';
import { itemPicture } from '../../documentary/model/item-picture.ts';
import { soundTypesLabel } from '../../documentary/model/sound-types.ts';
import { useBoard, useBoardView, useShownFilm } from '../context.ts';
import { DOCUMENTARY, documentaryName } from '../model/shown-documentary.ts';
import { shake, turnIn } from './animate-tiles.ts';
import { ClusterFrame, type PlacedCluster } from './cluster-frame.tsx';
import { FirstPosters } from './first-posters.tsx';
import { ShotTile } from './shot-tile.tsx';
import { useSteadySize } from './use-steady-size.ts';

const GREY = '#9ca3af';

const VoiceMark = () => (
  <i ref={useSteadySize()} className="doc-voice">
    <Mic aria-hidden="true" />
  </i>
);

/**
 * Stands outside the section because it is handed on as a component: made anew at each render it
 * would be another type to React, which would then mount all tiles again.
 */
const Tile = ({ item, label, offline, selected }: DocumentaryTileProps) => (
  <ShotTile
    {...itemPicture(item)}
    {...{ item, label, offline }}
    marked={selected}
    dragName={documentaryName(item.id)}
    transferKey={documentaryName(item.id)}
    removal="Remove clip"
  >
    {item.kind === 'speech' && !offline && <VoiceMark />}
  </ShotTile>
);

/** What a press on an item does: the same as on a shot of the film. */
const usePress = () => {
  const { documentary, storage, undo } = useBoard();
  // Whether the last press swapped its item. It has to last from the first press of a double click
  // to the second, and needs no redraw.
  const isSwapped = useRef(false);
  return (id: string, tile: HTMLElement, presses: number) => {
    // The second press opens the item as it was before the first one.
    if (presses > 1 && isSwapped.current) undo();
    // Cleared at each press, so one swap is undone once at most: the first press swaps, the second
    // undoes, and a third finds nothing to undo.
    isSwapped.current = false;
    documentary.select(id);
    // A speech is only selected, and so is an item that was pressed again.
    if (presses > 1 || tile.dataset.docuKind === 'speech') return;
    // With the storage open a press swaps nothing; the item waits for a clip to be chosen there.
    if (storage.state.getState().isOpen) return documentary.waitAt(id);
    isSwapped.current = documentary.swap(id);
    if (!isSwapped.current) return shake(tile);
    // Only its picture turns: the tile itself may be pressed again.
    queueMicrotask(() => turnIn(tile.firstElementChild));
  };
};

interface Props extends PlacedCluster {
  onEdit: (id: string) => void;
}

/** The film of speeches that goes before the highlights. */
export const DocumentarySection = ({ onEdit, ...place }: Props) => {
  const { documentary, offline } = useBoard();
  const { shape, isAlone, isOverview } = place;
  const { grid, height } = shape;
  const selected = useBoardView((view) => view.activeShot);
  const offlinePaths = useStore(offline);
  const edit = useShownFilm((film) => film.documentary);
  const press = usePress();
  const steady = useSteadySize();
  // Without a documentary there is no section; the hooks above have run by then, as React needs.
  if (!edit) return null;
  const { length: count } = edit.items;
  // The active shot may be one of the film's own. Then no item is found and no words are shown
  // below the grid.
  const chosen = edit.items.find(({ id }) => id === selected);
  // Shots and places get the same number, so the bar reads, say, 4 / 4 and is never marked as
  // short or over.
  return (
    <ClusterFrame
      {...place}
      id={DOCUMENTARY}
      label={soundTypesLabel(edit.types)}
      color={GREY}
      count={{ shots: count, places: count }}
    >
      {isOverview && <FirstPosters pictures={edit.items.map(itemPicture)} />}
      {grid && (
        <DocumentaryCluster
          {...{ edit, offlinePaths, selected, onEdit, Tile }}
          place={grid}
          onChange={documentary.change}
          onSelect={press}
        />
      )}
      {grid && chosen?.kind === 'speech' && (
        <p
          ref={steady}
          className="doc-said"
          data-alone={isAlone}
          dir="auto"
          style={{ left: grid.x, top: height + 16 }}
        >
          “{chosen.clip.text}”
        </p>
      )}
    </ClusterFrame>
  );
};

/** Changes one item by its words or its times. */
export const EditedItem = ({ id, onClose }: { id: string; onClose: () => void }) => {
  const { documentary, storage } = useBoard();
  const item = useShownFilm((film) => film.documentary?.items.find((other) => other.id === id));
  // The dialog closes first, and the item is already waiting when the storage is asked for the
  // section of the chosen shot.
  const choose = (shot: CoverShot) => {
    onClose();
    documentary.waitAt(id);
    storage.reveal(shot.sectionId);
  };
  // If the item is removed while its dialog is open, it is no longer found and the dialog goes
  // with it.
  return (
    item && (
      <EditItemDialog
        {...{ item, onClose }}
        sourceMap={documentary.sourceMap()}
        onChange={documentary.change}
        onChoose={choose}
      />
    )
  );
};
