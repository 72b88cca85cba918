import type {
  CutReel,
  PipelineRunRequest,
  PipelineRunResult,
  ReelRunRequest,
} from '../../common/bridge/pipeline.ts';
import type { Page } from '../../shell/types.ts';
import type { Application } from '../application.ts';
import type { Feature } from '../channels.ts';
import { killPipeline, slots } from '../tools/children.ts';
import { stageFootage } from './footage-staging.ts';
import { makeHighlights } from './highlight-run.ts';
import { makeReel } from './reel-run.ts';
import { listTemplates, runTemplate } from './template-runs.ts';

interface CurrentRun {
  stop: AbortController;
  ended: Promise<unknown>;
}

/** One film at a time: both would write into one folder. */
const createHighlightRuns = (app: Application) => {
  let current: CurrentRun | null = null;

  /** Answers whether there was one. */
  const stop = (): boolean => {
    const isRunning = current !== null || slots.pipelineProcess !== null;
    current?.stop.abort();
    killPipeline();
    return isRunning;
  };

  /** The film under way makes room, and has ended before the next one begins. */
  const start = async (film: PipelineRunRequest): Promise<PipelineRunResult> => {
    stop();
    const before = current?.ended ?? Promise.resolve();
    const controller = new AbortController();
    const result = before.then(() => makeHighlights(app, film, controller.signal));
    const own: CurrentRun = { stop: controller, ended: result.catch(() => {}) };
    current = own;
    try {
      return await result;
    } finally {
      if (current === own) current = null;
    }
  };

  return { start, stop };
};

/** Each has a folder of its own: they may be made side by side. */
const createReelRuns = (app: Application) => {
  const running = new Set<AbortController>();
  return {
    start: async (page: Page, reel: ReelRunRequest): Promise<CutReel> => {
      const run = new AbortController();
      running.add(run);
      // After a reload nobody would learn of the film.
      page.onGone(() => run.abort());
      try {
        return await makeReel(app, reel, run.signal);
      } finally {
        running.delete(run);
      }
    },
    /** Answers whether there was one. */
    stop: (): boolean => {
      for (const run of running) run.abort();
      return running.size > 0;
    },
  };
};

export const pipelineChannels: Feature = (app) => {
  const highlights = createHighlightRuns(app);
  const reels = createReelRuns(app);
  return {
    'run-pipeline': (_caller, film) => highlights.start(film),
    'cancel-pipeline': (_caller, what) => (what === 'reels' ? reels : highlights).stop(),
    'run-reel': ({ page }, reel) => reels.start(page, reel),
    'reels-list-templates': () => listTemplates(app),
    'reels-stage-footage': (_caller, picked) => stageFootage(picked),
    'run-reel-template': (_caller, reel) => runTemplate(app, reel),
  };
};
