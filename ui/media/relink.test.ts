import { expect, onTestFinished, test, vi } from 'vitest';
import { useToastList } from '../kit/toasts.tsx';
import { relinked, relinkFiles } from './relink.ts';

test('a folder that went with its drive while it was chosen is asked for again', async () => {
  const selectFolder = () => Promise.reject(new Error('ENOENT'));
  vi.stubGlobal('window', { desktopBridge: { selectFolder } });
  onTestFinished(() => void vi.unstubAllGlobals());
  await relinkFiles([{ path: '/old/REC.wav' }]);
  expect(useToastList.getState().at(-1)?.message).toContain('Connect its drive');
});

test('files that are away are found in the chosen folder; another card’s clips are not taken for them', async () => {
  const lengths: Record<string, number> = {
    '/new/day/C0001.mp4': 60,
    '/new/day/C0002.mp4': 9,
    '/new/REC.wav': 300,
  };
  const there = new Set(['/new', '/new/day', ...Object.keys(lengths), '/old/here.mp4']);
  vi.stubGlobal('window', {
    desktopBridge: {
      selectFolder: async () => '/new',
      checkFilesExist: async (paths: string[]) => paths.map((path) => there.has(path)),
      probeDurations: async () => ({ ok: true, durationsByPath: lengths }),
    },
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  await relinkFiles([
    { path: '/old/day/C0001.mp4', duration: 60 },
    { path: '/old/day/C0002.mp4', duration: 60 },
    { path: '/old/REC.wav' },
    { path: '/old/here.mp4' },
  ]);
  expect([...relinked.getState().moved]).toEqual([
    ['/old/day/C0001.mp4', '/new/day/C0001.mp4'],
    ['/old/REC.wav', '/new/REC.wav'],
  ]);
  expect(useToastList.getState().at(-1)?.message).toBe('1 file not found in that folder.');
});
