const WAITING = ['processing', 'queued', 'awaiting_upload'];

interface Job {
  status: string;
  createdAt?: string | number;
}

/** What the service still works on comes first; the newest first in each part. */
export const sortJobs = <Item extends Job>(jobs: readonly Item[]): Item[] => {
  const isOver = ({ status }: Item) => Number(!WAITING.includes(status));
  const created = ({ createdAt }: Item) => String(createdAt ?? '');
  return jobs.toSorted((a, b) => isOver(a) - isOver(b) || created(b).localeCompare(created(a)));
};
