import { createStore, type StoreApi } from 'zustand/vanilla';
import { type ColorGrade, normalizeColor } from '../../../common/picture/color-grade.ts';
import type { FilmPlayer } from '../../media/playing/film-player.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import type { BoardChanges } from '../changes.ts';
import { colorShots, resetShotColors } from '../edits/color-shots.ts';
import type { FilmEntry } from '../model/film-entries.ts';
import { cutPicture, type ShotPicture } from '../model/shot-picture.ts';
import { rowSettingsKey } from '../model/shot-settings.ts';
import type { FilmPosition } from '../playback/film-position.ts';
import type { ShotPreview } from '../playback/shot-preview.ts';
import type { ShownFilmStore } from '../shown-film.ts';

export interface ColorState {
  /** The name of the shot that is coloured; null while none is. */
  shot: string | null;
  copied: ColorGrade | null;
  isAnalyzing: boolean;
  /** The shot is shown as it was filmed. */
  isComparing: boolean;
}

/** Gives the film's shots their colours, one after the other before the eyes. */
export interface ShotColors {
  state: StoreApi<ColorState>;
  /** The shot that is coloured, as the film has it now. */
  shot(): FilmEntry | null;
  /** Opens a shot, and has the monitor stand at it. */
  open(shot: FilmEntry): void;
  /** Opens the shot that the monitor is at. */
  openPlayed(): void;
  close(): void;
  /** The next change begins a step of its own; those after it belong to it. */
  beginChange(): void;
  change(grade: ColorGrade): void;
  reset(): void;
  copy(): void;
  paste(): void;
  compare(isComparing: boolean): void;
  /** Grades the whole film, each shot by its own picture. */
  autoColor(): Promise<void>;
  /** Goes along with the film while it plays, until the returned function is called. */
  follow(): () => void;
}

const CLOSED = { shot: null, isComparing: false };

interface Parts {
  changes: BoardChanges;
  shown: ShownFilmStore;
  monitor: FilmPlayer;
  position: FilmPosition;
  preview: ShotPreview;
  /** The names of the shots that are selected on the board. */
  selected: () => string[];
  analyze: (pictures: ShotPicture[]) => Promise<[string, ColorGrade][]>;
}

export const createShotColors = (parts: Parts): ShotColors => {
  const { changes, shown, monitor, position, preview, selected, analyze } = parts;
  const state = createStore<ColorState>(() => ({ ...CLOSED, copied: null, isAnalyzing: false }));
  let isNewStep = false;

  const included = () => shown.getState().entries.filter(({ excluded }) => !excluded);
  const shot = () => {
    const { shot: open } = state.getState();
    return shown.getState().entries.find(({ name }) => name === open) ?? null;
  };
  const pictureOf = (entry: FilmEntry) => cutPicture(shown.getState(), entry);

  const keysOf = (entries: FilmEntry[]): string[] =>
    entries.flatMap((entry) => rowSettingsKey(shown.getState().source, entry.rawRow) ?? []);

  const openKeys = (): string[] => {
    const open = shot();
    return open ? keysOf([open]) : [];
  };

  const selectedKeys = (): string[] => {
    const names = new Set(selected());
    return keysOf(included().filter(({ name }) => names.has(name)));
  };

  /** The selected shots, and without any the open one. */
  const chosenKeys = (): string[] => {
    const keys = selectedKeys();
    return keys.length > 0 ? keys : openKeys();
  };

  const color = (keys: string[], grade: ColorGrade, options?: Parameters<typeof changes.edit>[1]) =>
    changes.edit(colorShots(keys.map((key) => [key, grade])), options);

  const hold = (entry: FilmEntry) => {
    state.setState({ shot: entry.name, isComparing: false });
    preview.hold(pictureOf(entry));
  };

  const show = (entry: FilmEntry) => {
    monitor.pause();
    hold(entry);
    preview.show(pictureOf(entry));
  };

  const close = () => {
    if (state.getState().shot === null) return;
    state.setState(CLOSED);
    preview.hold(null);
    preview.end();
  };

  /** The open shot may be turned meanwhile, or leave the film. */
  const keepUp = () => {
    if (state.getState().shot === null) return;
    const open = shot();
    if (!open) return close();
    const { shot: seen } = preview.state.getState();
    const picture = pictureOf(open);
    const isOpen = seen?.settingsKey === picture.settingsKey;
    if (!isOpen || deepEqual(seen, picture)) return;
    preview.hold(picture);
    preview.show(picture);
  };

  const currentGrade = (): ColorGrade => {
    const [key = ''] = openKeys();
    return normalizeColor(changes.film.getState().boardEdits.shotColors?.[key]);
  };

  return {
    state,
    shot,
    open: (entry) => {
      show(entry);
      position.seek(entry);
    },
    openPlayed: () => {
      const played = shot() ?? position.shot() ?? included()[0];
      if (played) show(played);
    },
    close,

    beginChange: () => {
      isNewStep = true;
      monitor.pause();
      const open = shot();
      if (!open) return;
      const picture = pictureOf(open);
      if (preview.state.getState().shot?.settingsKey !== picture.settingsKey) preview.show(picture);
    },
    change: (grade) => {
      // What is seen in the monitor changes in any case.
      color([...openKeys(), ...selectedKeys()], grade, { undoable: isNewStep });
      isNewStep = false;
    },
    reset: () => changes.edit(resetShotColors(chosenKeys())),
    copy: () => state.setState({ copied: currentGrade() }),
    paste: () => {
      const { copied } = state.getState();
      if (copied) color(chosenKeys(), copied);
    },
    compare: (isComparing) => {
      if (state.getState().isComparing === isComparing) return;
      state.setState({ isComparing });
      preview.grade();
    },

    autoColor: async () => {
      if (state.getState().isAnalyzing) return;
      state.setState({ isAnalyzing: true });
      const { cloudJobId, boardEdits: before } = changes.film.getState();
      try {
        const grades = await analyze(included().map(pictureOf));
        const { cloudJobId: job, boardEdits: now } = changes.film.getState();
        if (job !== cloudJobId) return;
        // Who colours a shot meanwhile wants it so.
        const isUntouched = (key: string) => now.shotColors?.[key] === before.shotColors?.[key];
        changes.edit(colorShots(grades.filter(([key]) => isUntouched(key))));
      } finally {
        state.setState({ isAnalyzing: false });
      }
    },

    follow: () => {
      const stops = [
        monitor.playback.subscribe(({ playing }) => {
          const open = shot();
          const played = open && playing ? position.shot() : null;
          if (played && played.name !== open?.name) hold(played);
        }),
        shown.subscribe(keepUp),
      ];
      return () => {
        for (const stop of stops) stop();
      };
    },
  };
};
