import type { Holds } from '../control/holds.ts';
import type { Jobs, MakeJob } from '../jobs/jobs.ts';
import type { Route } from '../requests/router.ts';
import type { Files } from '../storage/files.ts';

export type House = { dataFolder: string; files: Files; holds: Holds; jobs: Jobs };

/** What else than jobs a kind of film answers and works on. */
export type Opened = { routes: Route[]; close?(): Promise<void> };

/** What the folder of a kind of film gives to the service. */
export type FilmKind = {
  /** Makes the films of all jobs with this `mode` in their settings; the media pool's have none. */
  jobs?: { mode: string | undefined; make(files: Files): MakeJob };
  open?(house: House): Opened | Promise<Opened>;
};
