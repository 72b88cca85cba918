/*
 * Mounts the transcript board inside its popup window, with two spoken files, as soon as it is
 * loaded. What the board and the window report goes into one array, which is also put on the
 * window object for a script outside to read. Handlers that do not matter here do nothing.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import type { SpeechClip } from '../../common/films/documentary.ts';
import { TranscriptBoard } from '../../ui/documentary/script/transcript/transcript-board.tsx';
import { DocumentaryPopupWindow } from '../../ui/documentary/script/viewer/popup-window.tsx';
import { spokenFile } from './spoken-film.ts';

/** Runs in a page: what was said, in a window of its own, and what is taken from it. */

const LONG = Array(30).fill('So we met, and it rained. Did it? It did, all day long.').join(' ');
/**
 * One text is long, thirty repeats, and the other is short and runs from right to left.
 */
const files = [spokenFile('/en.mp4', LONG), spokenFile('/he.mp4', 'נפגשנו בגשם. באמת? כל היום.')];
const taken: (string | undefined)[] = [];
const ignore = () => {};

const Page = () => {
  const [isOpen, setOpen] = useState(true);
  return (
    <DocumentaryPopupWindow
      open={isOpen}
      kind="clips"
      title="Script"
      onClose={() => {
        // The close is noted and also obeyed, since the popup is open only as long as this state
        // says so.
        taken.push('closed');
        setOpen(false);
      }}
    >
      <TranscriptBoard
        map={{ files }}
        files={files}
        revealClip={null}
        playback={{ id: 'any', path: '/en.mp4', playing: false, time: 1 }}
        onAdd={(clip: SpeechClip) => taken.push(clip.text)}
        onPlay={ignore}
        onTogglePlayback={() => taken.push('played')}
        onDragClip={ignore}
        onPointerDragClip={ignore}
        onDragEnd={ignore}
        onPositionsChange={ignore}
        onResetFile={ignore}
      />
    </DocumentaryPopupWindow>
  );
};

createRoot(document.body.appendChild(document.createElement('div'))).render(<Page />);

declare global {
  interface Window {
    taken: (string | undefined)[];
  }
}

// This is the very array the handlers push to, so later entries show up here too.
window.taken = taken;
