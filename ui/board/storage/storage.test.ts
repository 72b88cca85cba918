/*
 * Tests Storage through a whole board on a made-up film: selecting, replacing a shot, taking clips
 * from files, and going to and fro between Storage and the reserves. Each test opens its board
 * with the helper below, acts on the storage object as the panel would, and reads the outcome from
 * what is shown or from the film's state. Clips are mostly named by their place in the shown
 * section, so the helpers read the list anew at each call.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Review } from '../../../common/films/review.ts';
import { openBoard, openRenders, settle } from '../../../tests/support/open-board.ts';
import { filmWithStorage } from '../../../tests/support/storage-film.ts';
import { restoreFilm } from '../../film/record.ts';

// Sets up the renders anew for each test, before its board is opened.
beforeEach(() => {
  openRenders();
});
afterEach(() => {
  vi.unstubAllGlobals();
});

/** Two sections of five clips, the first of each in the film; with four moments of the others. */
const open = (review: Partial<Review> = {}) => {
  // Ten files, C0 to C9, which the two sections share: C0 to C4 would be five of them and C5 to C9
  // the other five.
  const clips = Array.from({ length: 10 }, (_, index) => `/day/C${index}.mp4`);
  // With one shot of each section in the film, four of its five clips are left, and hence the four
  // ids that the first test expects.
  const contents = { clips, seconds: 40, sections: ['outdoor', 'party'], shots: 1, moments: 4 };
  const film = filmWithStorage('storage', contents);
  const opened = openBoard(restoreFilm({ ...film, review: { ...film.review, ...review } }));
  const { storage } = opened.board;
  storage.open();
  const shown = () => storage.shown();
  return {
    ...opened,
    storage,
    shown,
    // A function, because the list changes with the section, the view and the clips used in the
    // film.
    ids: () => shown().items.map(({ id }) => id),
    /** Places of what is selected in the section that is shown. */
    selected: () =>
      shown().items.flatMap(({ id }, place) => (shown().selected.has(id) ? [place] : [])),
  };
};

// Goes through plain and range presses, one undo, and a selection that spans two sections.
test('clips are selected alone, in ranges that add up, and kept over sections; each time is a step', async () => {
  const { board, storage, ids, selected, shown } = open();
  expect([shown().isReady, shown().hasClips, ids().length]).toEqual([true, true, 4]);
  const press = async (place: number, isRange = false) => {
    storage.press(ids()[place] ?? '', { isRange });
    await settle();
  };
  await press(1);
  await press(3, true);
  expect(selected()).toEqual([1, 2, 3]);
  // The second range adds to the first: 1 to 3 stay selected and 0 joins them.
  await press(0, true);
  expect(selected()).toEqual([0, 1, 2, 3]);
  // One undo takes back one press, so only place 0 is lost.
  board.undo();
  expect(selected()).toEqual([1, 2, 3]);
  // Two plain presses on a place in a selection of three leave nothing. Mere toggling would have
  // ended with 1, 2 and 3 again, so the first press must leave place 2 alone and the second clears
  // it.
  await press(2);
  await press(2);
  expect(selected()).toEqual([]);

  await press(0);
  const selectedIn = () => shown().selectedIn.map(({ id }) => id);
  // The selected clip lies in the section that is shown, so no other section is named.
  expect(selectedIn()).toEqual([]);
  storage.showSection('party');
  expect(selectedIn()).toEqual(['outdoor']);
  // The range began in another section.
  await press(2, true);
  // With its start in another section, the range selects just the clip that was pressed. As this
  // section now has a selection of its own, outdoor is no longer named, though its clip is still
  // selected, as the size of 2 below shows.
  expect([selected(), selectedIn()]).toEqual([[2], []]);
  expect(shown().selected.size).toBe(2);
  // A clip that is not selected is carried alone; a selected one brings the whole selection, here
  // with the clip from the other section.
  expect(storage.carried(ids()[1] ?? '')).toEqual([ids()[1]]);
  expect(storage.carried(ids()[2] ?? '')).toHaveLength(2);
});

test('choosing clips leaves the film alone, and the next film leaves them chosen', async () => {
  // Called again in the test to get hold of the list of renders that are asked for.
  const { asked } = openRenders();
  const { board, storage, ids, selected } = open();
  const film = board.shown.getState();
  storage.press(ids()[1] ?? '', { isRange: false });
  // Compared by identity: a press may not even replace the film's state with an equal one.
  expect(board.shown.getState()).toBe(film);

  const { length: before } = asked;
  const built = board.build.generate();
  // The build asks for its render some time after it starts, so the test waits until the list has
  // grown before it finishes that render.
  while (asked.length === before) await settle();
  await asked[before]?.finish('/round2.mp4');
  expect(await built).toMatchObject({ ok: true });
  expect(selected()).toEqual([1]);
});

test('a clip takes the place of the shot that was clicked, as long as Storage is open', () => {
  const { board, storage, ids } = open();
  const name = () => board.shown.getState().entries[0]?.rawRow.file;
  const [first = ''] = ids();
  storage.press(first, { isRange: false });
  // Without a marked shot nothing is replaced, and the user is told what to do first.
  expect(storage.replace()).toBe(false);
  expect(storage.state.getState().message).toBe('Click a shot in the film first');
  const [shot] = board.shown.getState().entries;
  if (!shot) throw new Error('No film');
  expect(storage.mark(shot)).toBe(true);
  // The array is evaluated from left to right, so the name is read after the replacement. An id is
  // the file's path, an @ and the second, and the part before the @ is compared.
  expect([storage.replace(), `/day/${name()}`]).toEqual([true, first.split('@')[0]]);
  storage.close();
  // Closing forgets the marked shot, and a closed Storage does not take a new one.
  expect(board.view.getState().replaceTarget).toBeNull();
  expect(storage.mark(shot)).toBe(false);
});

test('where the review offers no clips they are taken from files, each time those that are left', async () => {
  const { film, storage, shown, ids } = open({
    storage_candidates: undefined,
    selector: { moment_policy: 'duration_5_10_v1' },
    score_curves: {
      'C1.mp4': [
        [1, 1],
        [2, 5],
        [12, 3],
      ],
      'C2.mp4': [],
    },
  });
  // Only C1 is offered as a file: the curve of C2 is empty, and the other files have none.
  expect([shown().hasClips, ids()]).toEqual([false, ['/day/C1.mp4']]);
  storage.switchView();
  expect(storage.state.getState().message).toBe('No clips selected here');

  storage.press('/day/C1.mp4', { isRange: false });
  await storage.extract();
  // Of the seconds 1, 2 and 12 the last two become clips. Second 1 scores 1 and lies right beside
  // second 2, which scores 5.
  expect([shown().hasClips, ids()]).toEqual([true, ['/day/C1.mp4@2.000', '/day/C1.mp4@12.000']]);
  const stored = film.getState().boardEdits.brollSession;
  storage.switchView();
  // The file is still chosen.
  await storage.extract();
  // Both clips of C1 are there already, so taking them again adds nothing, but it does lead back
  // to the clips.
  expect(film.getState().boardEdits.brollSession?.batch).toEqual(stored?.batch);
  expect(shown().hasClips).toBe(true);
});

test('a range may end at a clip that is in the film, which is not chosen', async () => {
  const { board, storage, shown, ids } = open({
    storage_candidates: undefined,
    selector: { moment_policy: 'duration_5_10_v1' },
    score_curves: { 'C1.mp4': [2, 12, 22].map((second) => [second, 1]) },
  });
  storage.press('/day/C1.mp4', { isRange: false });
  await storage.extract();
  // The clips are those at 2, 12 and 22 seconds; the middle one is skipped here.
  const [first = '', , last = ''] = ids();
  const [shot] = board.shown.getState().entries;
  if (shot) storage.mark(shot);
  storage.press(first, { isRange: false });
  expect(storage.replace()).toBe(true);

  storage.showUsed(true);
  expect(ids()).toContain(first);
  storage.press(first, { isRange: false });
  expect(storage.state.getState().message).toBe('Already in the film');
  storage.press(last, { isRange: false });
  storage.press(first, { isRange: true });
  // The range runs from 22 back to 2, and the clip at 2 is in the film, so those at 12 and 22 are
  // chosen.
  expect([...shown().selected]).toEqual(ids().slice(1));
});

test('files are measured first; one that cannot be holds up no other, and nothing comes after the end', async () => {
  const { film, storage, ids } = open({
    storage_candidates: undefined,
    score_curves: { 'C1.mp4': [[2, 1]], 'C2.mp4': [[2, 1]] },
  });
  // Holds the answers back, so that the test decides when the measuring ends.
  const measuring: (() => void)[] = [];
  Object.assign(window.desktopBridge ?? {}, {
    getVideoDuration: (path: string) =>
      new Promise((resolve, reject) =>
        measuring.push(() => (path.endsWith('C1.mp4') ? reject(new Error('Gone')) : resolve(40))),
      ),
  });
  const finish = () => {
    // Taking everything out of the list at once lets each measurement be answered a single time.
    for (const measured of measuring.splice(0)) measured();
  };
  // Without known durations the files have to be measured before clips can be taken.
  film.setState(({ files }) => ({
    files: files.map((file) => ({ ...file, duration: undefined })),
  }));
  const batch = () => film.getState().boardEdits.brollSession?.batch ?? [];

  storage.select(ids());
  const late = storage.extract();
  // Storage is closed and opened again while the files are still being measured. What then arrives
  // belongs to the earlier opening and must not be stored, although the panel is open.
  storage.close();
  storage.open();
  finish();
  await late;
  expect(batch()).toEqual([]);

  storage.select(ids());
  const extracted = storage.extract();
  finish();
  await extracted;
  // C1 fails and C2 measures 40 seconds, so the clip of C2 comes through alone.
  expect(batch().map(({ file }) => file)).toEqual(['/day/C2.mp4']);
  // Another job in the film closes the panel.
  film.setState({ cloudJobId: 'another' });
  expect(storage.state.getState().isOpen).toBe(false);
});

test('footage keeps its order when a film was made of some of it', () => {
  const { film, storage, ids } = open();
  const before = ids();
  const file = '/day/C1.mp4';
  // Every pick in every draft is made to point to C1, and the order must not follow from that.
  film.setState(({ drafts }) => ({
    drafts: drafts.map((round) => ({
      ...round,
      picks: round.picks.map((pick) => ({ ...pick, name: 'C1.mp4', file })),
    })),
  }));
  storage.restoreOrder();
  expect(ids()).toEqual(before);
});

test('what is sent to Storage is chosen there, and shown in its section', () => {
  const { board, storage, shown, ids } = open();
  storage.showSection('party');
  const [id = ''] = ids();
  board.clips.transfer([{ kind: 'storage', id }], { kind: 'reserves', sectionId: 'party' });
  storage.close();
  const [reserve] = board.film.getState().boardEdits.reserveShelves?.party ?? [];
  // The kind is given again at the call, because in this object TypeScript widens it to a plain
  // string.
  const item = { kind: 'reserves', id: String(reserve?.row.section_rank), sectionId: 'party' };
  expect(board.clips.sendToStorage([{ ...item, kind: 'reserves' }])).toBe(true);
  storage.reveal('party');
  expect([shown().current?.id, ...shown().selected]).toEqual(['party', id]);
  // The panel was closed, so reveal has opened it, and it seeks the clip that was sent, centred by
  // default.
  expect(storage.state.getState()).toMatchObject({ isOpen: true, sought: { id, centred: true } });
});

test('clips of a section that the film has no more can still be taken', () => {
  const { film, storage, shown, ids } = open();
  storage.showSection('party');
  const clips = ids();
  film.setState({ sections: film.getState().sections.filter(({ id }) => id !== 'party') });
  // The section is gone from the film but is still listed, after the other one, with its clips.
  expect(shown().sections.map(({ cluster }) => cluster.label)).toEqual(['outdoor', 'Party']);
  expect(ids()).toEqual(clips);
});
