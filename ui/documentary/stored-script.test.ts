/*
 * Checks that a script survives being read from earlier storage, from damaged text and from a disk
 * that fails at first. The helpers build a script store around a given read function and a
 * rendered film, and lay out the keys and texts of the earlier storage. Most expectations concern
 * which source wins: what was stored, what the film was made with, or what the user has just
 * chosen.
 */
import { expect, test, vi } from 'vitest';
import type { DocumentaryPlan } from '../../common/films/documentary.ts';
import { mapStorage } from '../../tests/support/map-storage.ts';
import { NO_SPEECH, speechOfPlan } from '../film/model/round-speech.ts';
import { readEarlierScript } from './earlier-script.ts';
import { addRecorders, removeRecorder } from './sound/sound-files.ts';
import {
  createScriptStore,
  EMPTY_SCRIPT,
  ownPlan,
  restoreScript,
  type StoredScript,
} from './stored-script.ts';

/**
 * The film that was already made; where a stored script is missing or unusable, the tests expect
 * its speech instead.
 */
const RENDERED: DocumentaryPlan = {
  ...{ music: '/song.mp3', recorders: ['/rec.wav'], types: ['Vows'] },
  clips: [{ path: '/a.mp4', text: 'I do', ranges: [{ start: 1, end: 2 }] }],
};

/**
 * The spy stands for the storage, so a test can look at what was written last, and read is called
 * anew for each load.
 */
const open = (read: () => Promise<Partial<StoredScript>>, rendered = RENDERED) => {
  const set = vi.fn();
  return {
    set,
    script: createScriptStore({ kept: { set }, read, rendered: () => speechOfPlan(rendered) }),
  };
};

/** As version after version kept it: in the page, then in the project. */
const readKept = (project: Record<string, unknown>, page: Record<string, string> = {}) => {
  // Values other than texts are encoded twice: ['Speeches'] becomes a JSON text inside the value
  // member of another. Null stays null, which marks a key that the project has emptied.
  const texts = Object.entries(project).map(([key, value]): [string, string] => [
    `tovix.veloran.documentary.state.${key}`,
    JSON.stringify({ value: typeof value === 'string' ? value : value && JSON.stringify(value) }),
  ]);
  return readEarlierScript({
    readItem: async (key) => new Map(texts).get(key) ?? null,
    page: mapStorage(new Map(Object.entries(page))),
    ...{ base: 'film', typesKey: 'types', recordersKey: 'heard' },
  });
};

// The project goes before the page: its music is null, so '/removed.mp3' from the page must not
// come back. The transcript order is in the page alone and is taken from there.
test('a script of an earlier version opens with all that was decided in it', async () => {
  const [clip] = RENDERED.clips;
  const edit = { text: 'do', start: 1, end: 2, ranges: [{ start: 1.5, end: 2 }] };
  const card = { x: 1, y: 2, hidden: true };
  const stored = await readKept(
    {
      ...{ film: ['one', 'two'], types: ['Speeches'], heard: ['/b.wav'], 'film:music': null },
      ...{ 'film:returned': [{ ...clip, id: 'one' }], 'film:edits': { one: edit } },
      ...{
        'film:order': ['two', 'one'],
        'film:dismissed': ['three'],
        'film:seen-options': ['two'],
      },
      ...{ 'film:transcript-positions': { '/a.mp4': card }, 'film:plan': RENDERED },
    },
    { 'film:music': '/removed.mp3', 'film:transcript-order': '["/a.mp4"]' },
  );
  expect(stored).toEqual({
    ...{ types: ['Speeches'], recorders: ['/b.wav'], seen: ['two'], plan: RENDERED },
    script: {
      ...{ selected: ['one', 'two'], returned: [{ ...clip, id: 'one' }], edits: { one: edit } },
      ...{ order: ['two', 'one'], dismissed: ['three'], sampleOrder: [] },
      ...{ transcriptOrder: ['/a.mp4'], transcriptPositions: { '/a.mp4': card } },
    },
  });
});

// The empty music is a decision of its own and replaces '/song.mp3', while the clip, types and
// recorders come from the rendered film.
test('a project without a script has the speech that its film was made with', async () => {
  const { script } = open(() => readKept({ 'film:music': '' }));
  await script.load();
  const state = script.state.getState();
  expect(state.script?.selected).toHaveLength(1);
  expect(ownPlan(state)).toEqual({ ...RENDERED, music: '' });
});

// The changes are applied in their order to what is read later. To 1, 2 and 3 the addition brings
// 4 and 5: the text file is no recording, 2 is there already, and 6 would be the sixth. Then 1 is
// removed. Were the removal applied first, 6 would have found room.
test('what is chosen before the script was read is added to it, and nothing else is lost', async () => {
  let isReadable = false;
  const { script, set } = open(async () => {
    if (!isReadable) throw new Error('The disk is busy.');
    return { recorders: ['/1.wav', '/2.wav', '/3.wav'], music: '/song.mp3' };
  });
  // A failed read must leave the script unloaded, so that load can be called again and an unread
  // script is not taken for an empty one.
  await expect(script.load()).rejects.toThrow('busy');
  expect(script.loaded.getState()).toBe(false);
  isReadable = true;
  addRecorders(script, ['/notes.txt', '/2.wav', '/4.wav', '/5.wav', '/6.wav']);
  removeRecorder(script, '/1.wav');
  await script.load();
  const recorders = ['/2.wav', '/3.wav', '/4.wav', '/5.wav'];
  expect(set).toHaveBeenLastCalledWith(expect.objectContaining({ recorders, music: '/song.mp3' }));
});

// Each case spoils a single thing, and the whole stored script is then given up for the film's
// speech, even though its other members are sound.
test.each([
  ['that is a number', 7],
  ['with a clip that is none', { script: { ...EMPTY_SCRIPT, returned: [null] } }],
  ['with a text for its order', { script: { ...EMPTY_SCRIPT, order: 'one' } }],
  ['without its edits', { script: { ...EMPTY_SCRIPT, edits: null } }],
  ['whose plan has no clips', { plan: { types: ['Vows'] } }],
])('a script %s opens as its film was made', async (_what, damage) => {
  // An object is laid over an otherwise valid script; the number is stored bare, as a text that
  // parses but is no script.
  const stored = typeof damage === 'object' ? { ...NO_SPEECH, seen: [], ...damage } : damage;
  const { script } = open(async () => restoreScript(JSON.stringify(stored)));
  await script.load();
  expect(script.state.getState()).toMatchObject({ types: ['Vows'], recorders: ['/rec.wav'] });
});

// Unlike the damage above, a null member is dropped by itself and the rest is kept. The key has to
// be absent, not present with null.
test('a member of a script that became null is as none', () => {
  const script = { ...EMPTY_SCRIPT, order: ['one'] };
  const stored = { ...NO_SPEECH, seen: [], script, recorders: null };
  expect(restoreScript(JSON.stringify(stored))).toMatchObject({ script, types: [] });
  expect(restoreScript(JSON.stringify(stored))).not.toHaveProperty('recorders');
});
