/*
 * Builds the pool that the media-pool editor works with: a view store of its own for what is not
 * part of the project, and methods that change the open film. Presses, drops and section edits go
 * through functions of the model that answer a new list, which setClips and setSections write to
 * the project's store only when it is another one. Imports and the search for missing files are
 * handed setClips and so share that path. A pool belongs to the project that is open when it is
 * made; open starts its background work, and the function it returns ends the listening.
 */
import { createStore, type StoreApi } from 'zustand/vanilla';
import type { MediaPoolClip, PoolSection } from '../../../common/projects/media-pool-project.ts';
import { SECTION_PRESETS, type SectionPresetId } from '../../film/model/sections.ts';
import { createAppearing } from '../../media/tiles/appearing.ts';
import { toggled } from '../../shared/toggled.ts';
import { createOffline } from '../../veloran/footage/pool/offline.ts';
import type { Palette } from '../../veloran/footage/pool/palette.ts';
import { moveClips } from '../model/clips.ts';
import { withMoment } from '../model/moments.ts';
import { addSection, editSection, moveSection, removeSection } from '../model/sections.ts';
import { pressClip, type Tagging, withoutTag } from '../model/tagging.ts';
import { changeFilm, noteOpenProject, useMediaPool } from '../project.ts';
import { createImports, type ImportProgress, type Imports } from './imports.ts';

export interface CardDrag {
  /** The clip whose card is dragged. */
  id: number;
  /** The clip whose card is under the pointer, and the half that a drop would take. */
  over: number | null;
  side: 'left' | 'right';
}

/** What an editor knows beside the project; it goes with the editor. */
export interface PoolView extends Tagging {
  /** Clips whose moments are shown as tiles. */
  openClips: ReadonlySet<number>;
  offline: ReadonlySet<number>;
  progress: ImportProgress | null;
  drag: CardDrag | null;
}

/** One showing of the open project's footage: to be tagged, ordered, added and removed. */
export interface Pool extends Palette, Imports {
  view: StoreApi<PoolView>;
  press(id: number, keys: Pick<MouseEvent, 'shiftKey'>): void;
  select(ids: ReadonlySet<number>): void;
  removeClip(id: number): void;
  /** Puts the dragged clips where their drag has led them. */
  dropCard(): void;
  toggleMoments(id: number): void;
  toggleMoment(id: number, start: number): void;
  /** Milliseconds that a moment's tile waits to appear. */
  tileDelay(id: number, place: number): number | undefined;
  /** The file of the moment tile under the pointer, or null. */
  hoverTile(path: string | null): void;
  /** The file that a look is asked for. */
  shownFile(): string | undefined;
  /** Looks in a folder that is asked for for the files that are away. */
  relinkOfflineClips(): Promise<void>;
  /** Begins all that goes on by itself. */
  open(): () => void;
}

const NONE: ReadonlySet<number> = new Set();

const film = () => useMediaPool.getState().film;

/**
 * Answering the same array means no change, so the film is not replaced and its subscribers stay
 * quiet.
 */
const setClips = (change: (latest: MediaPoolClip[]) => MediaPoolClip[]): void => {
  const { mpClips } = film();
  const next = change(mpClips);
  if (next !== mpClips) changeFilm({ mpClips: next });
};

const setSections = (change: (latest: PoolSection[]) => PoolSection[]): void => {
  const { mpSections } = film();
  const next = change(mpSections);
  if (next !== mpSections) changeFilm({ mpSections: next });
};

/**
 * Offers the clips as a small store; a change to songs or sections alone is not passed on.
 */
const clipList = {
  getState: () => film().mpClips,
  subscribe: (hear: () => void) =>
    useMediaPool.subscribe((now, before) => now.film.mpClips !== before.film.mpClips && hear()),
};

export const createPool = (): Pool => {
  const view = createStore<PoolView>(() => ({
    ...{ active: null, last: null, anchor: null, selected: NONE },
    ...{ openClips: NONE, offline: NONE, progress: null, taggedOnly: false, drag: null },
  }));
  // isOpen holds the opening number of this moment, so an import that ends after another project
  // was opened drops its result.
  const imports = createImports({
    isOpen: noteOpenProject(),
    clips: clipList.getState,
    setClips,
    show: (progress) => view.setState({ progress }),
  });
  const offline = createOffline({ clips: clipList, setClips }, view);
  const appearing = createAppearing();
  // Kept out of the view, so that moving the pointer wakes no subscriber.
  let hoveredTile: string | null = null;

  const activate = (id: string) => view.setState({ active: id, last: id });

  return {
    view,
    ...imports,
    relinkOfflineClips: offline.relinkOfflineClips,

    press: (id, { shiftKey }) => {
      const { mpClips, mpSections } = film();
      const { clips, active, last, anchor, selected } = pressClip(
        { clips: mpClips, sections: mpSections },
        view.getState(),
        { id, shift: shiftKey },
      );
      view.setState({ active, last, anchor, selected });
      setClips(() => clips);
    },
    // Compared by content: a new set with the same ids leaves the view as it is.
    select: (selected) => {
      const known = view.getState().selected;
      const isSame = known.size === selected.size && [...selected].every((id) => known.has(id));
      if (!isSame) view.setState({ selected });
    },
    removeClip: (id) => setClips((latest) => latest.filter((clip) => clip.id !== id)),
    dropCard: () => {
      const { drag, selected } = view.getState();
      // Cleared first, so a drop that leads nowhere still ends the drag.
      view.setState({ drag: null });
      if (!drag || drag.over === null || drag.over === drag.id) return;
      setClips((latest) => {
        // Looked up in the latest list. With clips a, b, c and b under the pointer, left gives 1
        // and right gives 2, counted with the dragged clips still in the list. If that clip is
        // gone, place is -1 and nothing moves.
        const place = latest.findIndex(({ id }) => id === drag.over);
        const to = drag.side === 'left' ? place : place + 1;
        return place < 0 ? latest : moveClips(latest, { id: drag.id, to, selected });
      });
    },

    toggleMoments: (id) => {
      appearing.begin(id);
      view.setState(({ openClips }) => ({ openClips: toggled(openClips, id) }));
    },
    toggleMoment: (id, start) =>
      setClips((latest) => latest.map((clip) => (clip.id === id ? withMoment(clip, start) : clip))),
    tileDelay: appearing.delayOf,
    hoverTile: (path) => {
      hoveredTile = path;
    },
    // A moment tile under the pointer wins over the clip of the anchor; without either there is no
    // file.
    shownFile: () => {
      const { anchor } = view.getState();
      return hoveredTile ?? film().mpClips.find(({ id }) => id === anchor)?.path;
    },

    toggleSection: (id) => {
      // The last section stays noted when the active one is switched off.
      if (view.getState().active === id) view.setState({ active: null });
      else activate(id);
    },
    addPoolSection: ({ type }) => {
      // A type without a preset gets the title and colour of the custom one, yet keeps its own id.
      const { title, color } = SECTION_PRESETS[type as SectionPresetId] ?? SECTION_PRESETS.custom;
      setSections((latest) => addSection(latest, { id: type, name: title, color }));
      activate(type);
    },
    editPoolSection: (id, name, color) =>
      setSections((latest) => editSection(latest, id, { name, color })),
    removePoolSection: (id) => {
      const { mpSections, mpClips } = film();
      const rest = removeSection(mpSections, id);
      if (rest === mpSections) return;
      // Both go in one change, so no subscriber meets clips that still carry the tag of the
      // removed section.
      changeFilm({ mpSections: rest, mpClips: withoutTag(mpClips, id) });
      if (view.getState().active === id) view.setState({ active: null });
    },
    movePoolSection: (from, to) => setSections((latest) => moveSection(latest, from, to)),

    open: () => {
      void imports.measure();
      // Chosen with the palette or its key.
      const stopHearing = useMediaPool.subscribe(({ footageFolder }, before) => {
        // The store calls this on every change; only a newly set folder begins an import.
        if (footageFolder && footageFolder !== before.footageFolder)
          void imports.addFootage([footageFolder]);
      });
      const stopLooking = offline.follow();
      return () => {
        stopHearing();
        stopLooking();
      };
    },
  };
};
