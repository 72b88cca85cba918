/*
 * Defines the commands and carries them out, whether chosen in the palette or pressed as keys. The
 * same id leads to different work: in the media pool it acts directly, in a highlights film it
 * leads to the step where the user does it. runCommand makes that choice from the stores at the
 * moment of the call, while the direct keys work in the media pool alone. followShortcuts connects
 * the listeners, and its returned function must be called to take them off again.
 */
import { create } from 'zustand';
import { addToast } from '../kit/toasts.tsx';
import { chooseFolder } from '../media/choose-folder.ts';
import { browseSong } from '../mediapool/editing.ts';
import { canGenerate, startSectionsGenerate } from '../mediapool/generate.ts';
import { requestNewProject } from '../mediapool/new-project.ts';
import { noteOpenProject, useMediaPool } from '../mediapool/project.ts';
import { useMediaPoolRun } from '../mediapool/run.ts';
import { listenToKeys } from '../shared/keyboard.ts';
import type { Highlights } from '../veloran/flow/highlights.ts';
import { useOpenFilm } from './open-film.ts';
import { useProduct } from './product.ts';
import { showView } from './view.ts';

/**
 * The const assertion keeps the ids as literal types, from which CommandId is derived. A command
 * added here makes both action tables fail to compile until they have it too; its key goes into
 * the separate table of keys.
 */
export const PALETTE_COMMANDS = [
  { id: 'select-footage', label: 'Select footage folder', shortcut: '⌘1' },
  { id: 'select-song', label: 'Select song', shortcut: '⌘2' },
  { id: 'generate', label: 'Generate highlight', shortcut: '⌘↵' },
  { id: 'new-project', label: 'New project', shortcut: '⌘N' },
] as const;

export type CommandId = (typeof PALETTE_COMMANDS)[number]['id'];

export const usePalette = create<{ open: boolean }>(() => ({ open: false }));

export const openPalette = (): void => usePalette.setState({ open: true });
export const closePalette = (): void => usePalette.setState({ open: false });

const chooseFootage = async (): Promise<void> => {
  // Taken before the wait: the user may open another project while the folder dialog is up, and
  // the folder must not land in that one. A cancelled dialog changes nothing either.
  const isStillOpen = noteOpenProject();
  const footageFolder = await chooseFolder();
  if (footageFolder && isStillOpen()) useMediaPool.setState({ footageFolder });
};

/**
 * Reads both stores at the time of the call, as it runs outside of React's rendering.
 */
const isReady = (): boolean => canGenerate(useMediaPool.getState(), useMediaPoolRun.getState());

const actions: Record<CommandId, () => unknown> = {
  'select-footage': chooseFootage,
  'select-song': () => browseSong(1),
  // The palette offers this command at all times, so readiness is checked here as well as in the
  // key handler.
  generate: () => isReady() && startSectionsGenerate(),
  'new-project': () => requestNewProject() && showView('product'),
};

const isPoolShown = (): boolean => useProduct.getState().mode === 'media-pool';

/** In a highlights film they lead to where the same is done by hand. */
const highlightsActions: Record<CommandId, (flow: Highlights) => void> = {
  'select-footage': ({ steps }) => steps.lead('footage'),
  'select-song': ({ steps }) => steps.lead('song'),
  // A film that has a review goes to the grid, one without it to the assigning step.
  generate: ({ steps, film }) => steps.lead(film.getState().review ? 'grid' : 'assign'),
  'new-project': ({ newProjectQuestion }) => newProjectQuestion.setState({ open: true }),
};

export const runCommand = (id: CommandId): void => {
  const { flow } = useOpenFilm.getState();
  if (isPoolShown()) actions[id]();
  else if (flow && useProduct.getState().mode === 'highlights') {
    // The steps belong to the product's view, so it is brought up before the command leads to one
    // of them; the palette may have been opened over another view.
    showView('product');
    highlightsActions[id](flow);
  } else {
    // The fallback is there for the type of find, which may be undefined; each CommandId comes
    // from this list.
    const { label } = PALETTE_COMMANDS.find((command) => command.id === id) ?? PALETTE_COMMANDS[0];
    addToast({ message: `${label}: Open a highlights film or a media-pool project first.` });
  }
};

/**
 * Looked up by the lower-cased key name, so entries must be in lower case: "Enter" is found as
 * "enter", and "N" as "n".
 */
const keys: Record<string, CommandId> = {
  '1': 'select-footage',
  '2': 'select-song',
  enter: 'generate',
  n: 'new-project',
};

const pressCommand = (event: KeyboardEvent): void => {
  const { key, metaKey, ctrlKey, target, repeat } = event;
  const id = keys[key.toLowerCase()];
  // A held key repeats its event; without the repeat check one long press would start the command
  // several times.
  if (!id || !(metaKey || ctrlKey) || repeat || !isPoolShown()) return;
  if (target instanceof HTMLInputElement || target instanceof HTMLTextAreaElement) return;
  // Returns before preventDefault, so the key press stays untouched when there is nothing to
  // generate.
  if (id === 'generate' && !isReady()) return;
  event.preventDefault();
  actions[id]();
};

const press = (event: KeyboardEvent): void => {
  if (event.key.toLowerCase() !== 'k' || !(event.metaKey || event.ctrlKey)) return;
  // Comes before the check for dialogs, so the browser's own use of this shortcut is held back
  // even when the palette stays shut.
  event.preventDefault();
  const { open } = usePalette.getState();
  // A question must be answered before anything else is typed.
  if (open || !document.querySelector('dialog[open]')) usePalette.setState({ open: !open });
};

/** Listens before the palette, whose own keys close it: a toggle after them would open it again. */
export const followShortcuts = (): (() => void) => {
  // The capture flag must be the same on removal, or the listener would stay registered.
  window.addEventListener('keydown', press, { capture: true });
  const stopKeys = listenToKeys(() => document.body, pressCommand);
  window.addEventListener('command-palette-open', openPalette);
  return () => {
    window.removeEventListener('keydown', press, { capture: true });
    stopKeys();
    window.removeEventListener('command-palette-open', openPalette);
    // The store outlives the component that listens; without this the palette would still count as
    // open when the shortcuts are followed again.
    closePalette();
  };
};
