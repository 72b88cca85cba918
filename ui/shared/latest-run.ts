/** Whether what a run brings still counts; asked after every wait. */
export type StillCurrent = () => boolean;

export interface Runs {
  /** Begins a run; what the earlier ones bring counts no more. */
  begin(): StillCurrent;
  /** Nothing that runs counts any more. */
  drop(): void;
}

export const createRuns = (): Runs => {
  let latest = 0;
  return {
    begin: () => {
      const own = ++latest;
      return () => own === latest;
    },
    drop: () => {
      latest += 1;
    },
  };
};
