import { createContext, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { ConfirmDialog } from '../../ui/kit/confirm-dialog.tsx';
import { Button } from '../../ui/kit/controls.tsx';
import { NumberField } from '../../ui/kit/fields.tsx';
import { Menu } from '../../ui/kit/menu.tsx';
import { AppHeader } from '../../ui/shell/app-header.tsx';
import { createFootagePortalView } from '../../ui/veloran/footage/footage-portal-view.tsx';
import { createFootageStore } from '../../ui/veloran/footage/footage-store.ts';
import type { FootageStoreMaker } from '../../ui/veloran/footage/footage-store-context.ts';

/** Runs in a page: parts of the frame that no screen uses yet, and two pools in one store. */

const stage = document.body.appendChild(document.createElement('div'));
stage.id = 'parts';
// The page's own root counts its ids from the same start.
const root = createRoot(stage, { identifierPrefix: 'parts' });

const StoreContext = createContext<FootageStoreMaker | null>(null);

interface PoolProps {
  name: string;
  files: string[];
  onPick?: (name: string) => void;
}

const draws: string[] = [];
const picks: string[] = [];

const Pool = ({ name, files, onPick }: PoolProps) => {
  draws.push(name);
  if (files.includes('broken')) throw new Error('This pool cannot be drawn');
  return (
    <button type="button" id={name} onClick={() => onPick?.(name)}>
      {files.length}
    </button>
  );
};

const PoolView = createFootagePortalView(Pool, StoreContext);

/** Hands its pools new callbacks and new lists of the same files whenever it is drawn. */
const Host = ({ round, pools }: { round: number; pools: Record<string, string[]> }) => {
  const [store] = useState(createFootageStore);
  return (
    <StoreContext value={store}>
      {Object.entries(pools).map(([name, files]) => (
        <PoolView
          key={name}
          name={name}
          files={[...files]}
          onPick={(picked) => picks.push(`${picked} in round ${round}`)}
        />
      ))}
    </StoreContext>
  );
};

const Question = ({ answers }: { answers: string[] }) => {
  const [open, setOpen] = useState(true);
  const answered = useRef((answer: string) => {
    answers.push(answer);
    setOpen(false);
  });
  return (
    <ConfirmDialog
      open={open}
      danger
      title="Delete project?"
      message="“Noa & Daniel” will be removed permanently, including its files on the cloud."
      confirmLabel="Delete"
      onConfirm={(event) => answered.current(event ? 'clicked' : 'confirmed')}
      onCancel={() => answered.current('cancelled')}
    />
  );
};

const Controls = ({ told }: { told: string[] }) => {
  const [seconds, setSeconds] = useState(12);
  return (
    <>
      <Menu
        label="Project"
        trigger={(props) => <Button {...props}>More</Button>}
        items={['Rename', 'Download', 'Delete'].map((label) => ({
          label,
          disabled: label === 'Download',
          onSelect: () => told.push(label),
        }))}
      />
      <NumberField
        label="Seconds"
        value={seconds}
        min={5}
        max={60}
        onChange={(seconds) => {
          told.push(`${seconds} s`);
          setSeconds(seconds);
        }}
      />
    </>
  );
};

const told: string[] = [];
const answers: string[] = [];
let questions = 0;

const parts = {
  ask: () => {
    questions += 1;
    root.render(<Question key={questions} answers={answers} />);
  },
  takeAnswers: () => answers.splice(0),
  switchTo: (product: 'full-movie' | null) =>
    root.render(<AppHeader productMode="highlights" loadingProduct={product} />),
  /** All is drawn when it returns. */
  showPools: (round: number, pools: Record<string, string[]>) =>
    flushSync(() => root.render(<Host round={round} pools={pools} />)),
  showControls: () => root.render(<Controls told={told} />),
  takeTold: () => told.splice(0),
  takeDraws: () => draws.splice(0),
  takePicks: () => picks.splice(0),
};

declare global {
  interface Window {
    parts: typeof parts;
  }
}

window.parts = parts;
