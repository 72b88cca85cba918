/*
 * Judges whether a drag consists of songs while it may still be in the air, and finds the paths of
 * files once they are dropped.
 */
import type { DesktopBridge } from '../../common/bridge/table.ts';
import { desktopBridge } from '../bridge.ts';
import { hasAudioExtension, type NamedFile } from './file-kinds.ts';

const isAudioItem = (item: DataTransferItem): boolean => {
  // A stated type decides alone; the extension counts only without one, and an item that gives no
  // file yet is not taken for audio.
  if (item.type) return item.type.startsWith('audio/') || item.type === 'application/ogg';
  return hasAudioExtension(item.getAsFile());
};

/** Whether a drag holds songs and nothing else. */
export const isAudioDrop = ({ items, files }: Pick<DataTransfer, 'items' | 'files'>): boolean => {
  const fileItems = Array.from(items ?? []).filter((item) => item.kind === 'file');
  if (fileItems.length) return fileItems.every(isAudioItem);
  const dropped = Array.from(files ?? []);
  // The length is checked because every() is true for an empty list.
  return dropped.length > 0 && dropped.every(hasAudioExtension);
};

export const droppedFilePath = (
  file: NamedFile,
  bridge: Partial<Pick<DesktopBridge, 'getDroppedFilePath'>> | undefined = desktopBridge(),
): string => {
  try {
    // An empty answer from the bridge falls through to the file's own path, as a missing bridge
    // does.
    return bridge?.getDroppedFilePath?.(file) || file.path || '';
  } catch {
    return file.path || '';
  }
};

/** Where the dropped files lie; with a pattern, only those that match it. */
export const droppedPaths = ({ files }: Pick<DataTransfer, 'files'>, pattern?: RegExp): string[] =>
  Array.from(files, (file) => droppedFilePath(file)).filter(
    (path) => path && (!pattern || pattern.test(path)),
  );
