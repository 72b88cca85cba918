import { availableParallelism } from 'node:os';
import { resolve } from 'node:path';
import type { HdRenderFailure, HdRenderRequest } from '../../common/bridge/renders.ts';
import type { RenderPlan } from '../../common/films/render-plan.ts';
import { isRecord, type JsonRecord } from '../../common/record.ts';
import { sizeOf } from '../files/size-of.ts';
import type { CompareSource } from '../media/source-look.ts';
import type { MediaInput } from '../tools/media-input.ts';
import { findSeeks } from './clip-seeks.ts';
import { isFilterComplexSafe, isMapSafe } from './filter-graph-guard.ts';

/** Nothing of the plan has run yet. */
export class PlanRefused extends Error {
  readonly answer: HdRenderFailure;

  constructor(answer: HdRenderFailure) {
    super(answer.error);
    this.answer = answer;
  }
}

const refuse = (code: 'bad_spec' | 'unsafe_spec', error: string): never => {
  throw new PlanRefused({ ok: false, code, error });
};

const isAbsent = (value: unknown): value is null | undefined => value == null;

const isBlackSafe = ({ size, duration }: JsonRecord): boolean =>
  (isAbsent(size) || (typeof size === 'string' && /^\d+x\d+$/.test(size))) &&
  (isAbsent(duration) || (typeof duration === 'number' && duration > 0));

/** The plan, once nothing in it can reach more than the film's own clips; it came by the network. */
export const readRenderPlan = (spec: unknown): RenderPlan => {
  if (!isRecord(spec) || !Array.isArray(spec.inputs) || !spec.filter_complex)
    return refuse('bad_spec', 'Invalid render plan');
  if (!isFilterComplexSafe(spec.filter_complex))
    return refuse('unsafe_spec', 'Render plan could not be accepted');
  if (![spec.map_v, spec.map_a].every((map) => isAbsent(map) || isMapSafe(map)))
    return refuse('unsafe_spec', 'Invalid render mapping');
  const inputs = spec.inputs.filter(isRecord);
  if (!inputs.every((input) => input.type !== 'black' || isBlackSafe(input)))
    return refuse('unsafe_spec', 'Render plan could not be accepted');
  // What the service does not tell may also come as null.
  const told = Object.entries(spec).filter(([, value]) => !isAbsent(value));
  return { ...Object.fromEntries(told), inputs } as unknown as RenderPlan;
};

/** Of all clips together. */
const DECODING_THREADS = 32;

/**
 * A plan opens a clip for each cut, all at once, and each thread that decodes one holds frames: a
 * film of a hundred cuts would take more memory than there is.
 */
const threadsFor = (inputs: RenderPlan['inputs']): string[] => {
  const clips = inputs.filter(({ type }) => type === 'clip').length;
  const share = Math.min(availableParallelism(), Math.floor(DECODING_THREADS / clips));
  return ['-threads', String(Math.max(1, share))];
};

type LocalFiles = Pick<HdRenderRequest, 'clipMap' | 'sources' | 'song1Path' | 'song2Path'>;

/**
 * What the plan's inputs are on this computer, in their order; rejects with those that are gone, or have
 * another card's clip in their places.
 */
export const findInputs = async (
  plan: RenderPlan,
  { clipMap, sources = {}, song1Path, song2Path }: LocalFiles,
  compare: CompareSource,
): Promise<MediaInput[]> => {
  const { inputs, version = 1 } = plan;
  const seek = findSeeks(plan);
  const clips = new Map(Object.entries(clipMap ?? {}));
  // Such a plan turns the pictures itself; FFmpeg would turn them once more.
  const clipOptions = [...(version >= 2 ? ['-noautorotate'] : []), ...threadsFor(inputs)];
  const found: MediaInput[] = [];
  /** A clip is an input for each of its cuts. */
  const missing = new Set<string>();
  const add = async (name: string, path: string | null | undefined, options: string[] = []) => {
    if (path && (await sizeOf(path)) > 0) found.push({ options, file: resolve(path) });
    else missing.add(name);
  };
  const addClip = async (name: string) => {
    const known = clips.get(name);
    const mark = known && { ...sources[known], path: known };
    const isOther = mark && (await compare(mark).catch(() => null)) === false;
    const path = isOther ? null : known;
    const from = path ? seek(found.length, path) : [];
    await add(name, path, [...clipOptions, ...from]);
  };
  for (const input of inputs) {
    if (input.type === 'song') await add(input.name || 'song', song1Path);
    if (input.type === 'song2') await add(input.name || 'song2', song2Path);
    if (input.type === 'clip') await addClip(String(input.name));
    if (input.type !== 'black') continue;
    const { size, duration } = input;
    found.push({ lavfi: `color=black:size=${size ?? '1920x1080'}:duration=${duration ?? 1}` });
  }
  if (missing.size === 0) return found;
  const error = `${missing.size} source files are missing — reconnect the drive and try again`;
  throw new PlanRefused({ ok: false, code: 'missing_files', error, missing: [...missing] });
};
