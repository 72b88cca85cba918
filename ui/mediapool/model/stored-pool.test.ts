/*
 * Checks that stored projects of several shapes open with usable clips and sections, and that a
 * film request is built from such a pool. readPool fills in ids, durations, tags and sections, and
 * the last test passes its result on to buildMediaPoolGenerateRequest, so the two are tested as
 * they work together.
 */
import { expect, test } from 'vitest';
import type { MediaPoolProject } from '../../../common/projects/media-pool-project.ts';
import { buildMediaPoolGenerateRequest } from './generate-request.ts';
import { defaultSections } from './sections.ts';
import { readPool } from './stored-pool.ts';

/**
 * Has no id, duration or tag, which leaves them for readPool to fill in.
 */
const clip = (name: string) => ({ name, path: `/${name}` });
const names = (project: MediaPoolProject) => readPool(project).mpSections.map(({ name }) => name);

test('a project restored from a cloud job gets its clips into their sections again', () => {
  const { mpClips, mpSections } = readPool({
    mpClips: [clip('a'), clip('b'), clip('c')],
    mpSections: { party: ['/b'], custom_1: ['/a', '/b'] },
    sectionOrder: ['custom_1', 'party', 'outside_photoshoot'],
    sectionMeta: { custom_1: { type: 'custom', customName: 'Family', color: '#123456', pct: 40 } },
  });
  // The second clip is listed under both sections and stays in party, the first key of the map;
  // sectionOrder has no say in this.
  expect(mpClips.map(({ id, tag, duration }) => [id, tag, duration])).toEqual([
    [1, 'custom_1', 0],
    [2, 'party', 0],
    [3, null, 0],
  ]);
  // A section needs clips or a meta entry to be kept, so outside_photoshoot is dropped. Party has
  // no meta and takes its name, colour and share from the defaults.
  expect(mpSections).toEqual([
    { id: 'custom_1', name: 'Family', color: '#123456', pct: 40 },
    { id: 'party', name: 'Party', color: '#C084FC', pct: 25 },
  ]);
});

// An empty mpSections map gives way to the older sections field, where outdoor has no clips and
// falls away. Of the two former sections, couple stays because a clip is tagged with it, while
// kiseh goes.
test.each<[string, MediaPoolProject, string[]]>([
  ['without a list', { mpClips: [clip('a')] }, defaultSections().map(({ name }) => name)],
  ['with an empty list', { mpSections: [] }, defaultSections().map(({ name }) => name)],
  [
    'of the first versions',
    { mpSections: {}, sections: { party: ['/a'], outdoor: [] }, mpClips: [clip('a')] },
    ['Party'],
  ],
  [
    'with a section that no film gets any more',
    {
      mpClips: [{ ...clip('a'), tag: 'couple' }],
      mpSections: ['kiseh', 'couple', 'party'].map((id) => ({ id, name: id, color: '#1', pct: 9 })),
    },
    ['couple', 'party'],
  ],
])('a project %s opens with its sections', (_what, project, expected) => {
  expect(names(project)).toEqual(expected);
});

test('outdoor sections get their colour, unless the user chose one', () => {
  const outside = { id: 'custom_1', name: 'Outside', color: '#000000', pct: 9 };
  const chosen = { ...outside, id: 'custom_2', colorCustomized: true };
  // Both sections have the same name and colour; colorCustomized alone makes the difference.
  const { mpSections } = readPool({ mpSections: [outside, chosen] });
  expect(mpSections.map(({ color }) => color)).toEqual(['#fb923c', '#000000']);
});

test('a film is asked for by sections in their order, with marked moments or a number of shots', () => {
  const [preparation, outdoor] = defaultSections();
  // The sections are put in the reverse of their default order, to show that the request follows
  // the pool's order.
  const pool = readPool({
    mpSections: [outdoor, preparation].filter((section) => section !== undefined),
    mpClips: [
      { ...clip('a'), tag: 'preparation', shotCount: 3, moments: [10, 30] },
      { ...clip('b'), tag: 'outdoor', shotCount: 2 },
      { ...clip('c'), tag: 'preparation', shotCount: 1, moments: [] },
      { ...clip('d'), tag: 'gone', shotCount: 4 },
      clip('e'),
    ],
  });
  // Marked moments win over a shot count, so the first clip sends 10 + 5 and 30 + 5 and no count.
  // A count of 1 is not sent, and an empty list of moments counts as none. The clip whose section
  // is missing and the untagged one are left out altogether.
  expect(buildMediaPoolGenerateRequest(pool)).toEqual({
    directSections: { outdoor: ['/b'], preparation: ['/a', '/c'] },
    directOrder: ['outdoor', 'preparation'],
    directMeta: {
      outdoor: { type: 'outdoor', customName: 'Outdoor', color: '#FB923C', pct: 30 },
      preparation: { type: 'preparation', customName: 'Preparation', color: '#38BDF8', pct: 20 },
    },
    shotCounts: { '/b': 2 },
    momentPicks: { '/a': [15, 35] },
  });
});
