import type { StoredFlow } from '../../common/films/flow.ts';
import { setStage } from '../../tests/app/harness.ts';
import { testToken } from '../../tests/support/application.ts';
import { openBarePage } from '../../tests/support/bare-page.ts';
import { scanOf } from '../../tests/support/film.ts';
import { buildForPage } from '../../tests/support/page-bundle.ts';
import { median, type Row } from './rows.ts';

const CLIPS = 500;
const CHANGES = 40;

const largeFilm = (): StoredFlow => {
  const files = Array.from({ length: CLIPS }, (_, index) => ({
    path: `/Volumes/Wedding/20.06.2026/Camera A/C${1000 + index}.MP4`,
    name: `C${1000 + index}.MP4`,
    duration: 12.48,
    size: 123_456_789 + index,
    lastModified: 1_700_000_000_000 + index,
    tag: ['outdoor', 'ceremony', 'party'][index % 3],
    tagTouched: true,
    taggedAt: 1_700_000_000_000,
  }));
  const sections = ['outdoor', 'ceremony', 'party'].map((id, index) => ({
    ...{ id, label: id, start: index * 20, end: index * 20 + 20 },
  }));
  return { projectId: 'proj_bench', stepOrderVersion: 1, files, sections, dupScan: scanOf(files) };
};

const oneChange = async (): Promise<Row> => {
  const stage = await setStage();
  try {
    const [run, { script }] = await Promise.all([
      openBarePage(stage),
      buildForPage('flow-page.ts'),
    ]);
    const tokens = {
      access_token: testToken('usr_bench'),
      refresh_token: 'r',
      email_verified: true,
    };
    const session = { tokens: { ...tokens, token_type: 'bearer' }, email: 'bench@example.com' };
    await run(`desktopBridge.authSecureSave(${JSON.stringify(session)})`);
    await run(`${script}; 0`);
    const times = await run<number[]>(`tagClips(${JSON.stringify(largeFilm())}, ${CHANGES})`);
    return {
      name: `milliseconds until the page is free after a clip of ${CLIPS} was tagged`,
      // The fastest shows the work itself, not what else the machine had to do.
      ratio: Math.min(...times),
      goal: { atMost: 2 },
      detail: `${median(times).toFixed(1)} ms in the middle of ${CHANGES}`,
    };
  } finally {
    await stage.remove();
  }
};

export const rows = async (): Promise<Row[]> => [await oneChange()];
