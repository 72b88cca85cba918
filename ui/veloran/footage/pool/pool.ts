import { createStore, type StoreApi } from 'zustand/vanilla';
import { applyReviewTags } from '../../../film/model/quality-review.ts';
import { createAppearing } from '../../../media/tiles/appearing.ts';
import { toggled } from '../../../shared/toggled.ts';
import { clipOf, type PoolClip } from './clips.ts';
import { createEditing, type Editing } from './editing.ts';
import { createImports, type ImportProgress, type Imports } from './imports.ts';
import { followPoolKeys } from './keys.ts';
import { createOffline, type Offline } from './offline.ts';
import type { OwnSections } from './own-sections.ts';
import { createPalette, type Palette } from './palette.ts';
import type { FootagePoolProps } from './props.ts';
import { createTagging, type Tagging } from './tagging.ts';

/** What a pool knows beside its clips and sections; it goes with the pool. */
export interface PoolState {
  activeSection: string | null;
  /** Taken up again when a clip is tagged while none is active. */
  lastSection: string | null;
  selected: ReadonlySet<number>;
  /** The clip that a range begins with. */
  anchor: number | null;
  /** Clips whose moments are shown as tiles. */
  openClips: ReadonlySet<number>;
  offline: ReadonlySet<number>;
  /** Of all imports that have taken a while. */
  progress: ImportProgress | null;
  taggedOnly: boolean;
}

/** One showing of a list of footage: its clips can be seen, tagged, added and removed. */
export interface Pool extends Editing, Palette, Tagging, Imports, Offline {
  state: StoreApi<PoolState>;
  onToggleMomentsOpen(id: number): void;
  /** Milliseconds that a tile waits to appear, one after another; none once its clip is open. */
  tileDelay(id: number, place: number): number | undefined;
  handleToggleMoment(id: number, second: number): void;
  /** The file of the moment tile under the pointer, or null. */
  onTileHover(path: string | null): void;
  /** Begins all that goes on by itself, for the element that shows the pool. */
  open(container: HTMLElement): () => void;
}

const withMoment = (clip: PoolClip, second: number): PoolClip => {
  const { moments = [], ...rest } = clip;
  const marked = [...toggled(new Set(moments), second)].sort((a, b) => a - b);
  return marked.length > 0 ? { ...rest, moments: marked } : rest;
};

export const createPool = (props: FootagePoolProps, ownSections: OwnSections): Pool => {
  const state = createStore<PoolState>(() => ({
    activeSection: null,
    lastSection: null,
    selected: new Set(),
    anchor: null,
    openClips: new Set(),
    offline: new Set(),
    progress: null,
    taggedOnly: false,
  }));
  const editing = createEditing(props, ownSections);
  const tagging = createTagging(editing, state);
  const imports = createImports(editing, state);
  const offline = createOffline(editing, state);
  const { clips, host, setClips } = editing;
  let hoveredTile: string | null = null;
  const appearing = createAppearing();

  /** Tags what nobody has decided about, as the host proposes it. */
  const recommend = () => {
    const { recommendationKey, recommendFiles, recommendationsEnabled = false } = host();
    const change = (latest: PoolClip[]) =>
      applyReviewTags(latest, recommendationKey, recommendFiles, recommendationsEnabled).map(
        (file, index) => (file === latest[index] ? latest[index] : clipOf(file, latest[index]?.id)),
      );
    setClips(change, { automaticTags: true });
  };

  return {
    ...editing,
    ...createPalette(editing, state),
    ...tagging,
    ...imports,
    ...offline,
    state,

    adopt: (next) => {
      const before = host();
      editing.adopt(next);
      const isSame = (
        ['recommendationsEnabled', 'recommendationKey', 'recommendFiles'] as const
      ).every((name) => before[name] === next[name]);
      if (!isSame) recommend();
    },

    onToggleMomentsOpen: (id) => {
      appearing.begin(id);
      state.setState(({ openClips }) => ({ openClips: toggled(openClips, id) }));
    },
    tileDelay: appearing.delayOf,
    handleToggleMoment: (id, second) => {
      setClips((latest) =>
        latest.map((clip) =>
          clip.id === id ? tagging.withSection(withMoment(clip, second)) : clip,
        ),
      );
    },
    onTileHover: (path) => {
      hoveredTile = path;
    },

    open: (container) => {
      recommend();
      const stops = [
        imports.measure(),
        offline.follow(),
        followPoolKeys(container, {
          step: editing.step,
          hasSelection: () => state.getState().selected.size > 0,
          removeSelected: tagging.removeSelected,
          shownFile: () =>
            hoveredTile ?? clips.getState().find(({ id }) => id === state.getState().anchor)?.path,
        }),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
};
