/*
 * Takes contact sheets of filmed ranges, has them read and reviewed by a background task, and
 * names the section of each shot once the scans sent together have all been seen. A POST creates
 * the scan and hands out upload URLs, submit makes it pending, and the task leaves it as seen. The
 * step from seen to done is not the task's: a GET that finds the scan seen tries it through
 * settle.
 */
import { join } from 'node:path';
import type { Holds } from '../control/holds.ts';
import { fieldsOf, finite, listField, optionalText, textField } from '../requests/fields.ts';
import { refuse } from '../requests/refusal.ts';
import type { Route } from '../requests/router.ts';
import type { Files } from '../storage/files.ts';
import { newId, openCollection, ownedIn } from '../storage/records.ts';
import { createTasks } from '../work/tasks.ts';
import { readSheet } from './contact-sheets.ts';
import {
  type Candidate,
  type FootageReview,
  type Range,
  reviewFootage,
  type SeenFootage,
} from './footage-review.ts';
import { findPartsOfDay, type Section } from './parts-of-day.ts';

type FootageScan = {
  id: string;
  owner: string;
  /** The footage of a project comes in several scans at once. */
  project: string;
  begun: number;
  sheets: number;
  sections: Section[];
  /**
   * In the order of the rows on the sheets: the task finds the candidate of a row by its position
   * alone.
   */
  candidates: Candidate[];
  /** Seen: the sections are open until all scans of the footage are. */
  status: 'created' | 'pending' | 'seen' | 'done' | 'failed' | 'cancelled';
  /**
   * What the task has read, held until settle turns it into the result and clears it.
   */
  seen?: SeenFootage;
  /** Kept for good: the application asks again for scans of earlier days. */
  result?: FootageReview;
};

const LAYOUT = 'triplet_9_v1';
const QUALITY_VERSION = 1;
const RANGES_ON_SHEET = 3;
/**
 * Measured from the scan that is asked for; scans exactly this far apart no longer belong
 * together.
 */
const SENT_TOGETHER_MS = 60_000;

const candidateOf = (entry: unknown): Candidate => {
  const { id, max_moments, source, filmed } = fieldsOf(entry);
  const moments = finite(max_moments);
  return Number.isInteger(id) && moments !== undefined && Number.isInteger(moments) && moments >= 0
    ? { id: id as number, max_moments: moments, source: finite(source), filmed: finite(filmed) }
    : refuse(422, 'A candidate needs a whole "id" and "max_moments".');
};

export const openFootageScans = async (dataFolder: string, files: Files, holds: Holds) => {
  const scans = await openCollection<FootageScan>(join(dataFolder, 'footage-scans'));
  const sheetKey = (id: string, sheet: number) => `footage-scans/${id}/sheet-${sheet}`;

  const tasks = createTasks({
    records: scans,
    unfinished: ['pending'],
    width: 2,
    permitted: holds.permitted('footage'),
    run: async (id, signal) => {
      const scan = scans.get(id);
      if (!scan) return;
      const ranges: Range[] = [];
      for (let sheet = 0; sheet < scan.sheets; sheet++) {
        const rows = await readSheet(files.path(sheetKey(id, sheet)), signal);
        for (const [row, stills] of rows.entries()) {
          // With 7 candidates, row 0 of sheet 2 is candidate 2 * 3 + 0 = 6; rows 1 and 2 would
          // find none and are skipped.
          const candidate = scan.candidates[sheet * RANGES_ON_SHEET + row];
          if (candidate) ranges.push({ candidate, stills });
        }
      }
      const seen = reviewFootage(ranges);
      // An abort that came as the last sheet was read ends the run here, before seen could replace
      // a status set meanwhile.
      signal.throwIfAborted();
      // Saved before the sheets go: the other way round, a failed save would leave a pending scan
      // with nothing to read.
      await scans.update(id, { status: 'seen', seen });
      await files.remove(`footage-scans/${id}`);
    },
    fail: (id, error) => {
      console.error(`Footage scan ${id} failed:`, error.message);
      scans.show(id, { status: 'failed' });
      // Nobody awaits this removal, so its error must be caught here or it would be an unhandled
      // rejection.
      files.remove(`footage-scans/${id}`).catch(() => {});
    },
  });

  const owned = ownedIn(scans, 'This footage scan does not exist.');

  /** Finds the sections of all footage that was sent together, once the last of it was seen. */
  const settle = async ({ id, owner, project, begun, sections }: FootageScan): Promise<void> => {
    // The scan asked for is taken by its id, whatever its project. Other scans that failed, were
    // cancelled or are done are left out, so they hold nothing up.
    const together = scans
      .all()
      .filter(
        (scan) =>
          scan.id === id ||
          (project !== '' &&
            scan.project === project &&
            scan.owner === owner &&
            Math.abs(scan.begun - begun) < SENT_TOGETHER_MS &&
            ['created', 'pending', 'seen'].includes(scan.status)),
      );
    // One scan that is still created or pending leaves all of them as they are, and the next GET
    // tries again.
    if (together.some(({ status }) => status !== 'seen')) return;
    const parts = findPartsOfDay(
      together.flatMap(({ seen }) => seen?.glimpses ?? []),
      sections,
    );
    const results = together.map(({ id, seen }) => {
      const { groups = [], quality = [] } = seen ?? {};
      // The parts are found from all scans together but looked up by shot; a shot without a
      // glimpse gets an empty section.
      const placed = quality.map((range) => ({ ...range, section: parts.get(range.shot) ?? '' }));
      return scans.update(id, {
        ...{ status: 'done', seen: undefined },
        result: { groups, quality: placed },
      });
    });
    await Promise.all(results);
  };

  const routes: Route[] = [
    {
      method: 'POST',
      path: '/veloran/dup-scan',
      answer: async ({ account, body }) => {
        const from = fieldsOf(body);
        if (from.layout !== LAYOUT) refuse(422, 'This layout of pictures is not known.');
        const candidates = listField(from, 'candidates').map(candidateOf);
        const sheets = Math.ceil(candidates.length / RANGES_ON_SHEET);
        // The comparison is strict: 7 candidates need Math.ceil(7 / 3) = 3 sheets, and a count of
        // 3 sent as text is refused.
        if (sheets === 0 || from.sheet_count !== sheets)
          refuse(422, 'The number of sheets does not fit the candidates.');
        const sections = listField(from, 'sections', 100).map((entry) => {
          const section = fieldsOf(entry);
          return { id: textField(section, 'id', 200), label: optionalText(section, 'label', 200) };
        });
        const id = newId('scan');
        const project = optionalText(from, 'project_id', 200);
        const sent = { owner: account, project, begun: Date.now() };
        const scan = { id, ...sent, sheets, sections, candidates };
        await scans.save(id, { ...scan, status: 'created' });
        return {
          scanId: id,
          uploads: Array.from({ length: sheets }, (_, n) => ({
            url: files.putUrl(sheetKey(id, n)),
          })),
          layout: LAYOUT,
          qualityVersion: QUALITY_VERSION,
        };
      },
    },
    {
      method: 'POST',
      path: '/veloran/dup-scan/:id/submit',
      answer: async ({ account, params }) => {
        const { id, sheets } = owned(params.id, account);
        const keys = Array.from({ length: sheets }, (_, sheet) => sheetKey(id, sheet));
        const missing = (await Promise.all(keys.map(files.exists))).indexOf(false);
        // Cancelled or submitted already, also while the sheets were looked for.
        if (owned(id, account).status !== 'created') return { ok: true };
        if (missing >= 0) refuse(409, `Sheet ${missing + 1} has not arrived yet.`);
        // Stored before the task is added: in the other order this could overwrite the status of a
        // run that is already over.
        await scans.update(id, { status: 'pending' });
        tasks.add(id);
        return { ok: true };
      },
    },
    {
      method: 'GET',
      path: '/veloran/dup-scan/:id',
      answer: async ({ account, params }) => {
        const scan = owned(params.id, account);
        if (scan.status === 'seen') await settle(scan);
        const { status, result } = owned(params.id, account);
        if (status === 'done') return { status, ...result, qualityVersion: QUALITY_VERSION };
        // Created, pending and seen all look pending to the client, and cancelled looks failed.
        return { status: status === 'failed' || status === 'cancelled' ? 'failed' : 'pending' };
      },
    },
    {
      method: 'POST',
      path: '/veloran/dup-scan/:id/cancel',
      answer: async ({ account, params }) => {
        const scan = scans.get(params.id ?? '');
        // A client ends its earlier scans before it begins a new one: what is gone must not stop it.
        // Another project of the same footage may still ask for a finished one.
        if (scan?.owner !== account || scan.status === 'done') return { ok: true };
        const { id } = scan;
        // Stopped before the status is written, so that the run does not put seen over cancelled.
        tasks.cancel(id);
        await scans.update(id, { status: 'cancelled' });
        await files.remove(`footage-scans/${id}`);
        return { ok: true };
      },
    },
  ];

  return {
    routes,
    close: tasks.close,
  };
};
