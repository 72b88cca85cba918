/*
 * Looks for editors in made-up application folders. Empty directories are enough, because the
 * search goes by names alone.
 */
import { mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { removeFolder } from '../../../tests/support/remove-folder.ts';
import { findFinalCutApp, findPremiereApp, findResolveAppBundle } from './editor-applications.ts';

const root = mkdtempSync(join(tmpdir(), 'tovix-editors-'));
afterAll(() => removeFolder(root));

test('the newest editor is found inside its folder', async () => {
  const folder = join(root, 'full');
  // Two years of Premiere test the choice of the newest, and the last entry begins like Final Cut
  // but is no application.
  const applications = [
    'Adobe Premiere Pro 2025/Adobe Premiere Pro 2025.app',
    'Adobe Premiere Pro 2026/Adobe Premiere Pro 2026.app',
    'Final Cut Pro.app',
    'Final Cut Pro Trial Notes',
  ];
  for (const name of applications) mkdirSync(join(folder, name), { recursive: true });
  expect(await findPremiereApp(folder)).toBe(join(folder, applications[1] ?? ''));
  expect(await findFinalCutApp(folder)).toBe(join(folder, 'Final Cut Pro.app'));
  expect(await findResolveAppBundle(folder)).toBeNull();
});

test('a folder without its application, or no folder at all, is no editor', async () => {
  const folder = join(root, 'left-over');
  // The name matches, but no bundle lies inside, so the folder itself must not be answered.
  mkdirSync(join(folder, 'Adobe Premiere Pro 2024'), { recursive: true });
  expect(await findPremiereApp(folder)).toBeNull();
  // A folder that cannot be listed counts as empty instead of raising an error.
  expect(await findFinalCutApp(join(root, 'nowhere'))).toBeNull();
});
