import { createStore, type StoreApi } from 'zustand/vanilla';
import type { Section } from '../../../../common/films/sections.ts';
import { deepEqual } from '../../../shared/deep-equal.ts';
import { isSameList } from '../../../shared/is-same-list.ts';
import { mapSame } from '../../../shared/keep-identity.ts';
import { createUndoHistory } from '../../../shared/undo-history.ts';
import { adoptFiles, movedPaths, type PoolClip, reportClips } from './clips.ts';
import type { OwnSections } from './own-sections.ts';
import type { FootagePoolProps } from './props.ts';
import { type PaletteSection, paletteOf } from './sections.ts';

/** What can be taken back. */
interface Step {
  clips: PoolClip[];
  sections: Section[];
}

type ClipChange = (latest: PoolClip[]) => PoolClip[];

interface ChangeOptions {
  /** False for what was found out about files: it holds in all earlier steps too. */
  recordHistory?: boolean;
  /** The tags are proposals, no decisions of the user. */
  automaticTags?: boolean;
}

/** The lists of a pool and the one way to change them; every change goes on to the host. */
export interface Editing {
  /** The host's latest properties. */
  host(): FootagePoolProps;
  clips: StoreApi<PoolClip[]>;
  palette: StoreApi<PaletteSection[]>;
  /** The sections as their owner has them. */
  sections(): Section[];
  hasHostSections(): boolean;
  /** Whether anything changed. */
  setClips(change: ClipChange, options?: ChangeOptions): boolean;
  setSections(sections: Section[], options?: { recordHistory?: boolean }): void;
  /** Takes over what the host draws the pool with. */
  adopt(props: FootagePoolProps): void;
  /** Whether there was a step to take. */
  step(direction: 'undo' | 'redo'): boolean;
}

/** Marks the clips that a change gave another tag. */
const withTouched = (latest: PoolClip[], changed: PoolClip[]): PoolClip[] => {
  const old = new Set(latest);
  if (changed.every((clip) => old.has(clip))) return changed;
  const before = new Map(latest.map((clip) => [clip.id, clip]));
  return mapSame(changed, (clip) => {
    const known = before.get(clip.id);
    const isSame = !known || (known.tag === clip.tag && known.sourceTag === clip.sourceTag);
    return isSame || clip.tagTouched ? clip : { ...clip, tagTouched: true };
  });
};

const isUnchanged = (latest: PoolClip[], changed: PoolClip[]): boolean =>
  latest === changed ||
  (latest.length === changed.length &&
    changed.every((clip, index) => deepEqual(clip, latest[index])));

const idsOf = (clips: PoolClip[]): Set<number> => new Set(clips.map(({ id }) => id));

export const createEditing = (first: FootagePoolProps, ownSections: OwnSections): Editing => {
  const history = createUndoHistory<Step>();
  const clips = createStore(() => adoptFiles([], first.files));
  let host = first;
  let own: Section[] | null = null;

  const hasHostSections = () => Boolean(host.sections?.length);
  const sections = (): Section[] => {
    if (host.sections?.length) return host.sections;
    own ??= ownSections.read();
    return own;
  };
  const palette = createStore(() => paletteOf(sections()));
  const drawPalette = () => {
    const drawn = paletteOf(sections());
    if (!deepEqual(drawn, palette.getState())) palette.setState(drawn, true);
  };

  const now = (): Step => ({ clips: clips.getState(), sections: sections() });

  const write = (changed: PoolClip[]) => {
    const before = clips.getState();
    if (changed === before) return;
    clips.setState(changed, true);
    host.onFilesChange?.(reportClips(changed, host.files), movedPaths(before, changed));
  };

  const writeSections = (changed: Section[]) => {
    if (hasHostSections()) {
      host.onSectionsChange?.(changed);
      return;
    }
    own = changed;
    ownSections.write(changed);
    drawPalette();
  };

  return {
    host: () => host,
    clips,
    palette,
    sections,
    hasHostSections,

    setClips: (change, { recordHistory = true, automaticTags = false } = {}) => {
      const latest = clips.getState();
      const wanted = change(latest);
      const changed = automaticTags ? wanted : withTouched(latest, wanted);
      if (isUnchanged(latest, changed)) return false;
      if (recordHistory) history.record(now());
      else history.amend((step) => ({ ...step, clips: change(step.clips) }));
      write(changed);
      return true;
    },

    setSections: (changed, { recordHistory = true } = {}) => {
      if (deepEqual(changed, sections())) return;
      if (recordHistory) history.record(now());
      writeSections(changed);
    },

    adopt: (props) => {
      const { files } = host;
      host = props;
      drawPalette();
      if (files === props.files) return;
      const before = clips.getState();
      const adopted = adoptFiles(before, props.files);
      if (adopted === before) return;
      clips.setState(adopted, true);
      const [had, has] = [idsOf(before), idsOf(adopted)];
      const added = adopted.filter(({ id }) => !had.has(id));
      if (added.length === 0 && before.every(({ id }) => has.has(id))) return;
      // Taking back an older step neither loses nor returns files that the host saw to itself.
      history.amend((step) => {
        const kept = step.clips.filter(({ id }) => !had.has(id) || has.has(id));
        return { ...step, clips: [...kept, ...added] };
      });
    },

    step: (direction) => {
      const step = history[direction](now());
      if (!step) return false;
      write(isSameList(step.clips, clips.getState()) ? clips.getState() : step.clips);
      if (!deepEqual(step.sections, sections())) writeSections(step.sections);
      return true;
    },
  };
};
