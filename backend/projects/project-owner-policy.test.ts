/*
 * These tests cover which ids may become file names, who may read a saved project, and what
 * reading does to the file. The last one works on a single real file, and its steps build on each
 * other: the claim stores an owner that later reads are measured against.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { removeFolder } from '../../tests/support/remove-folder.ts';
import {
  isValidProjectId,
  projectForOwner,
  readOwnedLocalProject,
} from './project-owner-policy.ts';

const folder = mkdtempSync(join(tmpdir(), 'tovix-owner-'));
afterAll(() => removeFolder(folder));

// Without the m flag, $ matches only at the very end, so a trailing line break makes an id
// invalid.
test.each([
  ['proj_mb2k', true],
  ['cloud_job_Ab-9_x', true],
  ['a'.repeat(200), true],
  ['a'.repeat(201), false],
  ['', false],
  ['proj_1.studio', false],
  ['../proj_1', false],
  ['proj_1\n', false],
  [7, false],
])('the project id %j is valid: %s', (id, valid) => expect(isValidProjectId(id)).toBe(valid));

test('a project is its owner’s alone, and an unowned one becomes the reader’s', () => {
  // Spaces around a stored owner are ignored in the comparison but stay in the data.
  const spaced = { ownerId: ' usr_a ', name: 'Dana & Omer' };
  expect(projectForOwner(spaced, 'usr_a')).toEqual({ allowed: true, changed: false, data: spaced });
  // An owner of blanks counts as none; the claim stores the reader's id trimmed.
  expect(projectForOwner({ ownerId: ' ', name: 'x' }, ' usr_a ')).toEqual({
    allowed: true,
    changed: true,
    data: { ownerId: 'usr_a', name: 'x' },
  });
  const refusals: [unknown, string | null][] = [
    [spaced, 'usr_b'],
    [spaced, ' '],
    [spaced, null],
    [[spaced], 'usr_a'],
    [null, 'usr_a'],
    ['text', 'usr_a'],
  ];
  for (const [data, owner] of refusals) {
    expect(projectForOwner(data, owner)).toEqual({ allowed: false, changed: false, data: null });
  }
});

test('reading claims an unowned file for good and leaves an owned one as it is', () => {
  const file = join(folder, 'proj_1.json');
  writeFileSync(file, '{"name":"x","flow":{"qualityReviewKey":"signature"}}');
  expect(readOwnedLocalProject(file, 'usr_b')).toEqual({
    name: 'x',
    flow: { qualityReviewKey: true },
    ownerId: 'usr_b',
  });
  expect(JSON.parse(readFileSync(file, 'utf8')).ownerId).toBe('usr_b');
  expect(readOwnedLocalProject(file, 'usr_a')).toBeNull();

  const owned = '{"ownerId":" usr_b "}';
  writeFileSync(file, owned);
  expect(readOwnedLocalProject(file, 'usr_b')).not.toBeNull();
  // A claim would have written indented JSON with a trimmed owner, so equal text shows that
  // nothing was saved.
  expect(readFileSync(file, 'utf8')).toBe(owned);

  writeFileSync(file, '{"ownerId":"usr_b"');
  expect(readOwnedLocalProject(file, 'usr_b')).toMatchObject({ name: 'x' });
  // The file is damaged again, now without the copy that answered the read before, so null is all
  // that is left.
  writeFileSync(file, '{"ownerId":"usr_b"');
  rmSync(`${file}.bak`);
  expect(readOwnedLocalProject(file, 'usr_b')).toBeNull();
  expect(readOwnedLocalProject(join(folder, 'gone.json'), 'usr_b')).toBeNull();
});
