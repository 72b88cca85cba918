import { create } from 'zustand';
import { addToast } from '../kit/toasts.tsx';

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

/** The commands act on a media pool project. */
export const runCommand = (id: CommandId): void => {
  const { label } = PALETTE_COMMANDS.find((command) => command.id === id) ?? PALETTE_COMMANDS[0];
  addToast({ message: `${label}: The media pool is not part of this version yet.` });
};

const press = (event: KeyboardEvent): void => {
  if (event.key.toLowerCase() !== 'k' || !(event.metaKey || event.ctrlKey)) return;
  event.preventDefault();
  const { open } = usePalette.getState();
  // A question must be answered before anything else is typed.
  if (open || !document.querySelector('dialog[open]')) usePalette.setState({ open: !open });
};

/** Listens before the palette, whose own keys close it: a toggle after them would open it again. */
export const followShortcuts = (): (() => void) => {
  window.addEventListener('keydown', press, { capture: true });
  window.addEventListener('command-palette-open', openPalette);
  return () => {
    window.removeEventListener('keydown', press, { capture: true });
    window.removeEventListener('command-palette-open', openPalette);
    closePalette();
  };
};
