import { expect, test } from 'vitest';
import { undoRedoShortcut } from './undo-redo-shortcut.ts';

const press = (keys: string, tagName = 'BODY', more: object = {}) => {
  const [letter = '', ...held] = keys.split('+').reverse();
  return undoRedoShortcut({
    key: held.includes('Shift') ? letter : letter.toLowerCase(),
    code: `Key${letter}`,
    altKey: held.includes('Alt'),
    ctrlKey: held.includes('Ctrl'),
    metaKey: held.includes('Cmd'),
    shiftKey: held.includes('Shift'),
    defaultPrevented: false,
    target: { tagName, type: 'text' } as unknown as HTMLElement,
    ...more,
  });
};

test.each([
  ['Cmd+Z', 'undo'],
  ['Ctrl+Z', 'undo'],
  ['Shift+Cmd+Z', 'redo'],
  ['Shift+Ctrl+Z', 'redo'],
  ['Ctrl+Y', 'redo'],
  ['Cmd+Y', null],
  ['Alt+Ctrl+Z', null],
  ['Z', null],
  ['Ctrl+X', null],
])('%s asks for %s', (keys, asked) => {
  expect(press(keys)).toBe(asked);
});

test('a Hebrew keyboard undoes with the key where Z is', () => {
  expect(press('Ctrl+Z', 'BODY', { key: 'ז' })).toBe('undo');
});

test.each(['INPUT', 'TEXTAREA', 'SELECT'])('%s keeps its own undo', (tagName) => {
  expect(press('Ctrl+Z', tagName)).toBeNull();
});

test('a slider leaves the undo to the page, editable text does not', () => {
  expect(press('Ctrl+Z', 'INPUT', { target: { tagName: 'INPUT', type: 'range' } })).toBe('undo');
  expect(
    press('Ctrl+Z', 'DIV', { target: { tagName: 'DIV', isContentEditable: true } }),
  ).toBeNull();
});
