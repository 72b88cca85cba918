/** Typing has an undo of its own. The target may belong to another window's document. */
const takesText = (target: EventTarget | null): boolean => {
  const { tagName, type, isContentEditable } = (target ?? {}) as Partial<HTMLInputElement>;
  if (tagName === 'INPUT') return type !== 'range';
  return tagName === 'TEXTAREA' || tagName === 'SELECT' || Boolean(isContentEditable);
};

type KeyPress = Pick<
  KeyboardEvent,
  'key' | 'code' | 'altKey' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'defaultPrevented' | 'target'
>;

export const undoRedoShortcut = (
  press: KeyPress,
  /** For a text that has its own steps. */
  { inText = false } = {},
): 'undo' | 'redo' | null => {
  const { altKey, ctrlKey, metaKey, shiftKey, code } = press;
  if (press.defaultPrevented || altKey || !(metaKey || ctrlKey)) return null;
  if (!inText && takesText(press.target)) return null;
  const key = press.key.toLowerCase();
  if (key === 'z' || code === 'KeyZ') return shiftKey ? 'redo' : 'undo';
  if (ctrlKey && !metaKey && (key === 'y' || code === 'KeyY')) return 'redo';
  return null;
};
