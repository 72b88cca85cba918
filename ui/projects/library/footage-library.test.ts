/*
 * Checks how the footage of one wedding travels between its films: flows are merged into a
 * library, the library is shared into a film or chapter, and a chapter switches between montage,
 * Live and cameras. Many cases use toBe instead of toEqual, because an unchanged input has to come
 * back as the same object. The offered sets are passed in and read again afterwards, since merging
 * changes them in place. Small builders make files whose name is their path and sections whose
 * label is their id, so each test spells out just the fields that matter to it.
 */
import { expect, test } from 'vitest';
import type { FootageFile } from '../../../common/films/footage.ts';
import type { LiveChapterResult } from '../../../common/films/live-chapter.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { FullMovieChapter } from '../../../common/projects/full-movie-project.ts';
import { applyReviewTags } from '../../film/model/quality-review.ts';
import {
  filesInSections,
  findReusableDupScan,
  libraryFromChapters,
  mergeFootageLibrary,
  mergeSharedFiles,
  pruneUntaggedFootage,
  reofferSharedFiles,
  shareLibraryFootage,
  switchChapterEngine,
} from './footage-library.ts';
import { noteMoved } from './moved-footage.ts';
import { adoptNewerSectionStyles, mergeSectionLists } from './section-styles.ts';

const file = (path: string, more: Partial<FootageFile> = {}): FootageFile => ({
  path,
  name: path,
  ...more,
});
const section = (id: string, more: Partial<Section> = {}): Section => ({ id, label: id, ...more });
const pathsOf = (files: FootageFile[] | null | undefined) => files?.map(({ path }) => path);

// Old section ids are folded into current ones: zaze becomes ceremony and dance becomes party.
// File a ends as ceremony although its party tag has taggedAt 9, so the submitted tag outweighs
// the later one. The third flow gives d and not old, because its submitted files stand in for its
// list.
test('three flows of one wedding share one library, its newest styles and its tags', () => {
  const library = mergeFootageLibrary([
    {
      files: [file('a', { tag: 'zaze', submittedAt: 2, duration: 4 }), file('b')],
      sections: [section('zaze', { label: 'Chuppah', color: 'red', sectionUpdatedAt: 5 })],
    },
    {
      files: [file('a', { tag: 'party', taggedAt: 9 }), file('c', { tag: 'dance', taggedAt: 1 })],
      sections: [section('ceremony', { color: 'blue', colorCustomized: true }), section('party')],
    },
    { files: [file('old')], submittedFiles: [file('d', { tag: 'party', taggedAt: 3 })] },
  ]);
  expect(library.files.map(({ path, tag }) => [path, tag ?? null])).toEqual([
    ['a', 'ceremony'],
    ['b', null],
    ['c', 'party'],
    ['d', 'party'],
  ]);
  // The second flow's record of a has no duration, so the 4 from the first one survives the merge.
  expect(library.files[0]?.duration).toBe(4);
  expect(library.sections).toMatchObject([
    { id: 'ceremony', label: 'Chuppah', color: 'red', fileCount: 1 },
    { id: 'party', fileCount: 2 },
  ]);
  // The wanted id is normalized too: asking for dance finds both party files.
  expect(pathsOf(filesInSections(library, [section('dance')]))).toEqual(['c', 'd']);
});

test('a file that was taken out is not offered again until the user asks', () => {
  const offered = new Set(['gone']);
  const shared = [
    file('gone', { tag: 'party' }),
    file('new'),
    file('own', { tag: 'party', taggedAt: 3 }),
  ];
  // Own is untagged and may take the shared tag; left was touched by the user and is not in the
  // shared list, so it has to come back as the very same object.
  const current = [file('own', { size: 5 }), file('left', { tagTouched: true })];
  const merged = mergeSharedFiles(current, shared, offered);
  expect(merged).toEqual([
    file('own', { size: 5, tag: 'party', rememberedTag: 'party', taggedAt: 3 }),
    current[1],
    file('new'),
  ]);
  // Every shared path is noted as offered, also those that were present or held back.
  expect([...offered].sort()).toEqual(['gone', 'new', 'own']);
  // With nothing left to add or tag, the second run returns its input array itself, which lets
  // callers detect that nothing changed.
  expect(mergeSharedFiles(merged, shared, offered)).toBe(merged);
  expect(pathsOf(reofferSharedFiles(merged, shared, offered))).toEqual([
    'own',
    'left',
    'new',
    'gone',
  ]);
  // A tag that the user cleared blocks sharing through tagTouched; asking again lifts that block,
  // so party returns.
  const untagged = [file('own', { tagTouched: true })];
  expect(reofferSharedFiles(untagged, shared.slice(2), offered)[0]?.tag).toBe('party');
});

test('files that one film has found elsewhere are the same in all others, not new ones', () => {
  const at = (folder: string, more: Partial<FootageFile> = {}) =>
    file(`/${folder}/1.mp4`, { tag: 'party', ...more });
  const move = (files: FootageFile[], from: string, to: string, time: number) =>
    noteMoved(files, new Map([[`/${from}/1.mp4`, `/${to}/1.mp4`]]), time);
  const chapter = { files: [at('day')] };
  // The clip now lies in archive and remembers day as an earlier place, while the chapter still
  // lists it under day.
  const highlights = { files: move([at('archive')], 'day', 'archive', 1) };
  const shared = filesInSections(mergeFootageLibrary([highlights, chapter]), [section('party')]);
  // One clip under two paths gives one entry, at the place where it was found last.
  expect(pathsOf(shared)).toEqual(['/archive/1.mp4']);
  expect(pathsOf(mergeSharedFiles(chapter.files, shared, new Set()))).toEqual(['/archive/1.mp4']);
  // Nor the other way round, where the other film has not heard of it.
  const found = move([at('archive', { duration: 9 })], 'day', 'archive', 1);
  expect(mergeSharedFiles(found, [at('day')], new Set())).toBe(found);
  // The next card has another clip in its place.
  const next = at('day', { duration: 4 });
  // Durations 4 and 9 tell two clips apart even though the path day matches the earlier place of
  // the found one.
  expect(mergeSharedFiles(found, [next], new Set())).toHaveLength(2);
  // Taken out of a film, it stays out.
  expect(mergeSharedFiles([], shared, new Set(['/day/1.mp4']))).toEqual([]);

  // And back again, which a film that was not open since has not heard of.
  const back = { files: move(move([at('day')], 'day', 'archive', 1), 'archive', 'day', 2) };
  for (const flows of [
    [back, highlights],
    [highlights, back],
  ])
    expect(pathsOf(mergeFootageLibrary(flows).files)).toEqual(['/day/1.mp4']);
});

test('a clip of another card is not taken for one of its name that lay at the same place once', () => {
  const first = file('/card/1.mp4', { tag: 'party', duration: 4 });
  const moved = new Map([['/card/1.mp4', '/archive/1.mp4']]);
  // The moved clip lasts 4 and the chapter's clip at the old place lasts 9, so they are two
  // recordings. The chapter must keep its own path and get the archived clip as a second file.
  const highlights = { files: noteMoved([{ ...first, path: '/archive/1.mp4' }], moved) };
  const chapter = { files: [{ ...first, duration: 9 }] };
  const library = mergeFootageLibrary([highlights, chapter]);
  expect(pathsOf(library.files)).toEqual(['/archive/1.mp4', '/card/1.mp4']);
  const merged = mergeSharedFiles(chapter.files, library.files, new Set());
  expect(pathsOf(merged)).toEqual(['/card/1.mp4', '/archive/1.mp4']);
});

test.each<[string, FootageFile[]]>([
  ['come', []],
  ['get their tag', [file('theirs')]],
])(
  'clips that %s from another chapter leave the rest to the check of the footage',
  (_how, known) => {
    const theirs = file('theirs', { tag: 'party', taggedAt: 3 });
    // The shared clip either arrives as new or passes its tag to a known one. In both cases own
    // must still get the proposed couple, while theirs keeps party.
    const files = mergeSharedFiles([file('own'), ...known], [theirs], new Set());
    const propose = (all: FootageFile[]) => all.map((own) => ({ ...own, tag: 'couple' }));
    const tagged = applyReviewTags(files, 'checked', propose, true);
    expect(tagged.map(({ tag }) => tag)).toEqual(['couple', 'party']);
  },
);

/**
 * Used by the next test: folders A and B each hold a party clip, enough to be detected as two
 * cameras, and the couple clip must stay out of a party chapter.
 */
const library = mergeFootageLibrary([
  {
    files: [
      file('/w/A/1', { tag: 'party', duration: 700 }),
      file('/w/B/1', { tag: 'party', duration: 700 }),
      file('/w/A/2', { tag: 'couple', duration: 700 }),
    ],
    sections: [section('party', { color: 'red', sectionUpdatedAt: 5 })],
  },
]);

test('a chapter gets the wedding’s footage of its sections in each of its forms', () => {
  const chapter: FullMovieChapter = { id: 'party', name: 'Party' };
  const parts = [section('party', { start: 0, end: 9 })];
  const shared = shareLibraryFootage(chapter, parts, library);
  // Colour comes from the library, while start 0 and end 9 stay those of the chapter.
  expect(shared.flow).toMatchObject({
    files: [{ path: '/w/A/1' }, { path: '/w/B/1' }],
    sections: [{ id: 'party', color: 'red', start: 0, end: 9 }],
  });
  expect(shared.live?.files).toEqual(['/w/A/1', '/w/B/1']);
  expect(shared.multicam?.cameras?.map(({ id, files }) => [id, files])).toEqual([
    ['a', ['/w/A/1']],
    ['b', ['/w/B/1']],
  ]);
  // Sharing twice must change nothing, or each run would look like an edit of the chapter.
  expect(shareLibraryFootage(shared, parts, library)).toBe(shared);
  expect(shareLibraryFootage(chapter, [section('reception')], library)).toBe(chapter);

  const result = {} as LiveChapterResult;
  // Each form is already made or under way: the flow has a cloud job, Live has a result and the
  // cameras have a cloud id. None of them may receive new clips.
  const finished = {
    id: 'party',
    ...{ flow: { files: [file('/x')], cloudJobId: 'job_1' }, live: { files: ['/x'], result } },
    multicam: { cloudId: 'c' },
  };
  const kept = shareLibraryFootage(finished, parts, library);
  expect(kept.flow?.files).toEqual(finished.flow.files);
  // The Live part knew only the path /x, so its record is built from that, with the chapter's
  // section as tag and marked as touched.
  expect(kept.live?.footage).toMatchObject([{ path: '/x', tag: 'party', tagTouched: true }]);
  expect(kept.multicam).toBe(finished.multicam);
});

test('a chapter made another way keeps its footage and what was decided on it', () => {
  const montage: FullMovieChapter = {
    id: 'x',
    engine: null,
    flow: { files: [file('a', { tag: 'party' }), file('b')], sections: [section('party')] },
  };
  // Live starts empty here, so both montage files are brought over and noted as offered.
  const live = switchChapterEngine(montage, 'live');
  expect(live.live).toMatchObject({ files: ['a', 'b'], sharedOfferedPaths: ['a', 'b'] });
  const footage = [file('a', { tag: 'party' }), file('c', { tag: 'couple' })];
  // File a is known to both sides and stays single; c exists only in the Live footage and is
  // appended.
  const back = switchChapterEngine({ ...live, live: { ...live.live, footage } }, null);
  expect(pathsOf(back.flow?.files)).toEqual(['a', 'b', 'c']);
  expect(back.flow?.sharedModeRevision).toBeGreaterThan(0);
  // Neither branch of the switch applies to multicam, so just the engine changes.
  expect(switchChapterEngine(montage, 'multicam')).toEqual({ ...montage, engine: 'multicam' });
});

test('the film of whole recordings outlasts a look at the montage, not the clips that came there', () => {
  const result = { duration: 5 } as LiveChapterResult;
  const footage = [file('a', { tag: 'party' })];
  // The result belongs to exactly the recordings in footage, here a alone.
  const live: FullMovieChapter = { id: 'x', engine: 'live', live: { footage, result } };
  const montage = switchChapterEngine(live, null);
  // Going to the montage and back brings no new file, so the Live footage stays the same array and
  // the result with it.
  expect(switchChapterEngine(montage, 'live').live?.result).toBe(result);
  // A clip b added in the montage changes the Live footage on return, and the old result no longer
  // fits it.
  const files = [...(montage.flow?.files ?? []), file('b', { tag: 'party' })];
  const grown = { ...montage, flow: { ...montage.flow, files } };
  expect(switchChapterEngine(grown, 'live').live).toMatchObject({
    files: ['a', 'b'],
    result: null,
  });
});

test('the library of a full movie holds its flows, Live footage and cameras', () => {
  const cameras = (path: string) => [
    { id: 'a', name: 'Camera A', role: 'wide' as const, files: [path] },
  ];
  // The ceremony with engine zaze reads the cameras passed in as second argument, so its own file
  // unused is left out. The last chapter has neither a section id nor flow sections, so its
  // cameras give nothing.
  const { files } = libraryFromChapters(
    [
      { id: 'opening', flow: { files: [file('flow')] }, live: { footage: [file('live')] } },
      { id: 'ceremony', engine: 'zaze', multicam: { cameras: cameras('unused') } },
      { id: 'party', multicam: { cameras: cameras('/w/live.mp4') } },
      { id: 'no section', multicam: { cameras: cameras('none') } },
    ],
    cameras('main'),
  );
  expect(files.map(({ path, tag }) => [path, tag])).toEqual([
    ['flow', undefined],
    ['live', undefined],
    ['main', 'ceremony'],
    ['/w/live.mp4', 'party'],
  ]);
  expect(files[3]).toMatchObject({ name: 'live.mp4', cameraId: 'a', cameraName: 'Camera A' });
});

test('a camera’s untagged footage stays behind', () => {
  // File c has no footage record and therefore does not count as untagged: it stays, while b
  // leaves both lists.
  const footage = [file('a', { tag: 'x' }), file('b', { tag: null })];
  expect(pruneUntaggedFootage([{ files: ['a', 'b', 'c'], footage }])).toEqual([
    { files: ['a', 'c'], footage: footage.slice(0, 1) },
  ]);
});

test('missing sections share the last one’s time, styles follow the newer decision', () => {
  // The one section runs from 0 to 10; the added one takes the second half, 5 to 10, and dance is
  // stored as party.
  const own = [section('preparation', { start: 0, end: 10 })];
  expect(mergeSectionLists(own, [section('dance')])).toEqual([
    section('preparation', { start: 0, end: 5 }),
    { ...section('dance'), id: 'party', start: 5, end: 10 },
  ]);
  expect(
    mergeSectionLists([], [section('a'), section('b')], 8).map(({ start, end }) => [start, end]),
  ).toEqual([
    [0, 4],
    [4, 8],
  ]);
  expect(mergeSectionLists(own, own)).toBe(own);

  const blue = [section('ceremony', { color: 'blue', sectionUpdatedAt: 5 })];
  // Stamp 6 beats 5. An equal stamp, or a newer section without a colour, leaves the list
  // untouched.
  const newer = section('zaze', { color: 'red', label: 'Chuppah', sectionUpdatedAt: 6 });
  expect(adoptNewerSectionStyles(blue, [newer])).toEqual([{ ...newer, id: 'ceremony' }]);
  for (const older of [
    { ...newer, sectionUpdatedAt: 5 },
    { ...newer, color: undefined },
  ])
    expect(adoptNewerSectionStyles(blue, [older])).toBe(blue);
});

test('the closest finished scan that has seen all files serves again', () => {
  const scan = (scanId: string, ...paths: string[]) => ({
    files: [],
    dupScan: {
      status: 'done' as const,
      scanId,
      fileGroups: [],
      momentGroups: [],
      signature: paths.join('\x1f'),
    },
  });
  // For files a and b, big lists 4 paths and near 3, so near wins; part has not seen b and is out.
  const flows = [scan('big', 'a', 'b', 'c', 'd'), scan('near', 'a', 'b', 'c'), scan('part', 'a')];
  const files = [file('b'), file('a')];
  expect(findReusableDupScan(flows, files)?.scanIds).toEqual(['near']);
  // A scan of exactly these files has distance 0 and beats near, whatever the order of the flows
  // or files.
  expect(findReusableDupScan([...flows, scan('same', 'a', 'b')], files)?.scanIds).toEqual(['same']);
  expect(findReusableDupScan(flows, [file('z')])).toBeNull();
});
