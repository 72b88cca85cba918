/*
 * Runs prepareBoardResume against a small in-memory storage and compares both the reported action
 * and the flow that is stored afterwards. The cases cover a film found at the service, in a saved
 * project or in the flow itself, and those where nothing may be written. One job serves them all;
 * each test varies what is stored and what the service answers.
 */
import { expect, test } from 'vitest';
import type { StoredFlow } from '../../../common/films/flow.ts';
import type { Review } from '../../../common/films/review.ts';
import type { ProjectRecord } from '../../../common/projects/highlights-project.ts';
import type { CloudJob } from '../../service/jobs.ts';
import { prepareBoardResume } from './board-resume.ts';

/**
 * Its settings name proj_1 as its project. A film that gets a project of its own takes its id from
 * the job instead: job_newest01 becomes proj_newest01.
 */
const job: CloudJob = {
  jobId: 'job_newest01',
  name: 'Maya & Tom',
  status: 'done',
  createdAt: 1,
  settings: {
    clientProjectId: 'proj_1',
    veloranSections: [{ id: 'party' }],
    songFilename: 'a.mp3',
    weddingDate: '2026-06-20',
  },
  uploads: [],
  uploadsComplete: true,
  selectedClipsUrl: 'review',
};
const review: Review = {
  schema: 'new',
  song_contract: { slots: [], content_sections: [{ id: 'party', color: '#abc' }] },
};
/**
 * Differs from the other review in its schema, so a test can tell whose review ended up in the
 * flow.
 */
const oldReview: Review = { schema: 'old' };
const files = [{ path: '/a.mp4', name: 'a.mp4' }];
const songs = [{ path: '/a.mp3', name: 'a' }];

interface Case {
  flow?: StoredFlow;
  projects?: ProjectRecord[];
  /**
   * Laid over the job when the service is asked for it again.
   */
  fresh?: Partial<CloudJob>;
  answer?: { ok: true; data: unknown } | { ok: false; error: string };
}

const resume = async ({ flow, projects = [], fresh, answer }: Case) => {
  const kept = new Map([['projects', JSON.stringify(projects)]]);
  if (flow) kept.set('flow', JSON.stringify(flow));
  // Compared as text with what is there afterwards, so even a rewrite with another order of
  // members would count as a change.
  const before = kept.get('flow');
  const result = await prepareBoardResume({
    job,
    keys: { flowKey: 'flow', projectsKey: 'projects', boardLayoutKey: 'board' },
    storage: {
      getItem: (key) => kept.get(key) ?? null,
      setItem: (key, value) => void kept.set(key, value),
      removeItem: (key) => void kept.delete(key),
    },
    getJob: async () => ({ ...job, ...fresh }),
    fetchJson: async () => answer ?? { ok: true, data: review },
  });
  const after = kept.get('flow');
  return { ...result, flow: after && JSON.parse(after), isUntouched: after === before };
};

// The job's section has no colour; #abc comes from the section with the same id in the review.
test('on a computer that knows nothing of it a film opens from the service alone', async () => {
  expect(await resume({})).toMatchObject({
    action: 'restored-from-cloud',
    flow: {
      projectId: 'proj_newest01',
      weddingDate: '2026-06-20',
      songs: [{ name: 'a.mp3', path: '' }],
      sections: [{ id: 'party', color: '#abc' }],
      review,
      cloudJobId: job.jobId,
      initialRoundPreparedJobId: job.jobId,
    },
  });
});

test('a later job of a project opens with its own film; the project keeps the earlier one', async () => {
  const saved: StoredFlow = {
    projectId: 'proj_1',
    cloudJobId: 'job_before',
    review: oldReview,
    drafts: [{ round: 1 }],
    // The page was left while one was rendered.
    roundAsked: 'round_2',
    boardEdits: { order: ['a'] },
    files,
    songs,
  };
  // The saved flow holds job_before and a review, so it is not this job's film: footage and songs
  // carry over, while review, rounds and edits start empty.
  const { action, flow } = await resume({ projects: [{ id: 'proj_1', flow: saved }] });
  expect(action).toBe('restored-from-snapshot');
  expect(flow).toMatchObject({
    projectId: 'proj_newest01',
    cloudJobId: job.jobId,
    review: null,
    drafts: [],
    boardEdits: { order: [] },
    generateState: 'running',
    initialRoundPreparedJobId: null,
    roundAsked: null,
    files,
    songs,
  });
});

// proj_1 stands first in the list and is named by the job, yet proj_2 wins because its flow holds
// the job's id.
test('the project that holds the job’s film counts before the one it was made from', async () => {
  const { flow } = await resume({
    projects: [
      { id: 'proj_1', flow: { cloudJobId: 'job_later', review: oldReview } },
      { id: 'proj_2', flow: { projectId: 'proj_2', cloudJobId: job.jobId, review, songs } },
    ],
  });
  expect(flow).toMatchObject({ projectId: 'proj_2', review, generateState: 'done', stepIndex: 4 });
});

// The flow has a review but neither a song file nor rounds, so those and the footage come from the
// project, while its own review stays.
test('a film that came from the cloud takes over what it was saved with', async () => {
  const flow = { cloudJobId: job.jobId, review, songs: [{ path: '' }] };
  const saved = { cloudJobId: job.jobId, files, songs, drafts: [{ round: 1 }] };
  const resumed = await resume({ flow, projects: [{ id: 'proj_1', flow: saved }] });
  expect(resumed).toMatchObject({ action: 'open', flow: { ...saved, review, stepIndex: 4 } });
});

// In the last row the flow already belongs to the job and has its footage, so it opens as it is
// although the job is still processing.
test.each<[string, Case, string]>([
  ['whose service does not answer', { answer: { ok: false, error: 'HTTP 500' } }, 'fetch-failed'],
  ['that is not finished and not here', { fresh: { status: 'processing' } }, 'no-local-copy'],
  [
    'that is on its way from here',
    { flow: { cloudJobId: job.jobId, files }, fresh: { status: 'processing' } },
    'open',
  ],
])('a film %s changes nothing that is stored', async (_what, given, action) => {
  expect(await resume(given)).toMatchObject({ action, isUntouched: true });
});
