/*
 * Lists the commands whose labels contain the typed text and lets the user pick one by keyboard or
 * pointer. The search text and the highlighted row live in OpenPalette, which is mounted only
 * while the palette is open, so closing it drops both. Either way of choosing ends in the same
 * function, which reports the command's id to the owner and then closes; what a command does is
 * decided elsewhere.
 */
import './command-palette.css';
import { useState } from 'react';
import { Modal } from '../kit/modal.tsx';
import { type CommandId, PALETTE_COMMANDS } from './commands.ts';
import { useProduct } from './product.ts';

interface Props {
  onClose: () => void;
  onSelect: (id: CommandId) => void;
}

const OpenPalette = ({ onClose, onSelect }: Props) => {
  const [search, setSearch] = useState('');
  const [highlighted, highlight] = useState(0);
  // Only the media pool hears the commands' own keys.
  const hasKeys = useProduct(({ mode }) => mode === 'media-pool');
  const wanted = search.toLowerCase();
  // Matches anywhere in the label, ignoring case: "song" finds "Select song". An empty search
  // lists all commands, since each string includes the empty one.
  const listed = PALETTE_COMMANDS.filter(({ label }) => label.toLowerCase().includes(wanted));

  const choose = (id: CommandId) => {
    onSelect(id);
    onClose();
  };

  const press = (event: KeyboardEvent) => {
    // Undefined when nothing is listed; Enter then has no action and is left alone.
    const command = listed[highlighted];
    const actions: Record<string, (() => void) | undefined> = {
      // The outer max matters for an empty list: its last index is -1, which would otherwise
      // become the highlight. With four rows, index 3 stays at 3, so the highlight does not wrap
      // around.
      ArrowDown: () => highlight(Math.max(0, Math.min(highlighted + 1, listed.length - 1))),
      ArrowUp: () => highlight(Math.max(0, highlighted - 1)),
      Enter: command && (() => choose(command.id)),
      Escape: onClose,
      k: event.metaKey || event.ctrlKey ? onClose : undefined,
    };
    const act = actions[event.key];
    // Keys without an action return before preventDefault, so that typing still reaches the search
    // field.
    if (!act) return;
    event.preventDefault();
    act();
  };

  return (
    <Modal label="Commands" onKey={press} onPressOutside={onClose}>
      <div className="palette">
        <input
          type="text"
          aria-label="Command"
          placeholder="Type a command..."
          value={search}
          onChange={(event) => setSearch(event.target.value)}
        />
        <ul>
          {listed.map(({ id, label, shortcut }, index) => (
            <li key={id}>
              <button
                type="button"
                tabIndex={-1}
                data-highlighted={index === highlighted}
                onMouseMove={() => highlight(index)}
                onClick={() => choose(id)}
              >
                {label}
                {hasKeys && <kbd>{shortcut}</kbd>}
              </button>
            </li>
          ))}
        </ul>
        {listed.length === 0 && <p role="status">No command has this name.</p>}
      </div>
    </Modal>
  );
};

/** Each opening starts anew. */
export const CommandPalette = ({ open, ...rest }: Props & { open: boolean }) =>
  open && <OpenPalette {...rest} />;
