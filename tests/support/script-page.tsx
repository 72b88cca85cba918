/*
 * Fills a script with one two-second passage from each of three invented files and renders its
 * list in a popup window. Everything runs once, as the page loads, and the script lives in memory
 * only.
 */
import { createRoot } from 'react-dom/client';
import { addFromTranscript } from '../../ui/documentary/script/actions.ts';
import { createScript } from '../../ui/documentary/script/script.ts';
import { ScriptList } from '../../ui/documentary/script/script-list.tsx';
import { DocumentaryPopupWindow } from '../../ui/documentary/script/viewer/popup-window.tsx';
import { createScriptStore } from '../../ui/documentary/stored-script.ts';

/** Runs in a page: the clips of a film's script, in a window of their own. */

const openScript = async (): Promise<void> => {
  // Storage that reads as empty and drops what is set, so each load of the page begins with the
  // same script.
  const kept = createScriptStore({
    kept: { set: () => {} },
    read: async () => ({}),
    rendered: () => null,
  });
  // The store is loaded before a script is made over it and passages are added.
  await kept.load();
  const script = createScript(kept);
  const files = ['Ada', 'Ben', 'Cleo'].map((name) => ({ name, path: `/${name}.mp4` }));
  script.give({ map: null, status: 'done', files, types: [], soundEnabled: false });
  for (const { name, path } of files) {
    const ranges = [{ start: 0, end: 2 }];
    addFromTranscript(script, { id: name, path, name, text: name, start: 0, end: 2, ranges });
  }
  createRoot(document.body.appendChild(document.createElement('div'))).render(
    <DocumentaryPopupWindow open kind="clips" title="Script" onClose={() => {}}>
      <ScriptList script={script} />
    </DocumentaryPopupWindow>,
  );
};

void openScript();
