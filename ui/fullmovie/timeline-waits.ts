import type { EditorOpenResult } from '../../common/bridge/timelines.ts';
import { addToast } from '../kit/toasts.tsx';
import { fileManager } from '../shared/file-manager.ts';

/** Where no editor came up with a timeline, its user would wait for one. */
export const tellIfTimelineWaits = (reply: EditorOpenResult | boolean | undefined): void => {
  const isOpen = typeof reply === 'object' ? !reply.ok || reply.opened : reply !== false;
  if (!isOpen)
    addToast({ message: `The timeline is ready in ${fileManager()}. Import it in your editor.` });
};
