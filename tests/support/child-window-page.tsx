import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { ChildWindow } from '../../ui/kit/child-window/child-window.tsx';

/** Runs in a page: a panel in a window of its own, and what its page hears of it. */

const told: string[] = [];

const Page = () => {
  const [title, setTitle] = useState('Script');
  const [isOpen, setOpen] = useState(true);
  if (!isOpen) return null;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it hears the window's keys
    <div onKeyDown={({ key }) => told.push(key)}>
      <ChildWindow
        name="tovix-clips"
        title={title}
        area={() => ({ left: 100, top: 120, width: 380, height: 300 })}
        marks={{ documentaryWindow: 'clips' }}
        onFailed={() => told.push('failed')}
        onClosed={() => {
          told.push('closed');
          setOpen(false);
        }}
      >
        <button type="button" onClick={() => setTitle('Script, changed')}>
          Change
        </button>
      </ChildWindow>
    </div>
  );
};

createRoot(document.body.appendChild(document.createElement('div'))).render(<Page />);

declare global {
  interface Window {
    childWindow: { told: string[] };
  }
}

window.childWindow = { told };
