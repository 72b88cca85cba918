/*
 * Puts single parts of the interface on a page and lets a test drive them through window.parts.
 * The calls that show something share one root, so each replaces what stood there before. What the
 * user does is pushed to two lists outside React, which takeAnswers and takeTold hand over and
 * empty.
 */
import { useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { ConfirmDialog } from '../../ui/kit/confirm-dialog.tsx';
import { Button } from '../../ui/kit/controls.tsx';
import { NumberField } from '../../ui/kit/fields.tsx';
import { Menu } from '../../ui/kit/menu.tsx';
import { AppHeader } from '../../ui/shell/app-header.tsx';

/** Runs in a page: parts of the frame that no screen uses yet. */

const stage = document.body.appendChild(document.createElement('div'));
stage.id = 'parts';
// The page's own root counts its ids from the same start.
const root = createRoot(stage, { identifierPrefix: 'parts' });

const Question = ({ answers, danger }: { answers: string[]; danger: boolean }) => {
  const [open, setOpen] = useState(true);
  // The ref keeps the function of the first render, which stays right because the list and setOpen
  // do not change while a question is mounted.
  const answered = useRef((answer: string) => {
    answers.push(answer);
    setOpen(false);
  });
  return (
    <ConfirmDialog
      open={open}
      danger={danger}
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
  ask: (danger: boolean) => {
    // A new key mounts a new Question, whose open state starts at true again; with the old key a
    // closed dialog would stay closed.
    questions += 1;
    root.render(<Question key={questions} answers={answers} danger={danger} />);
  },
  // Empties the list in place and returns what it held, since mounted components go on pushing to
  // this same array.
  takeAnswers: () => answers.splice(0),
  switchTo: (product: 'full-movie' | null) =>
    root.render(<AppHeader productMode="highlights" loadingProduct={product} />),
  showControls: () => root.render(<Controls told={told} />),
  takeTold: () => told.splice(0),
};

declare global {
  interface Window {
    parts: typeof parts;
  }
}

window.parts = parts;
