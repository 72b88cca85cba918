import './background-run.css';
import { useMediaPool } from '../mediapool/project.ts';
import { useMediaPoolRun } from '../mediapool/run.ts';
import type { RunStatus } from '../projects/runs/run-status.ts';
import { openProject } from './opening/open-project.ts';
import { showProduct, useProduct } from './product.ts';
import { useView } from './view.ts';

const NOTABLE_PCT = 5;

const ends: Partial<Record<RunStatus, string>> = { done: 'Ready', error: 'Failed' };

/** Stands for a media-pool film that is made, or has ended, while something else is on screen. */
export const BackgroundRun = () => {
  const { status, projectId, projectName } = useMediaPoolRun();
  const pct = useMediaPoolRun(({ progress }) => Math.round(progress));
  const openId = useMediaPool(({ id }) => id);
  const isPoolShown = useProduct(({ mode }) => mode === 'media-pool');
  const isProduct = useView(({ view }) => view === 'product');
  const isOpen = projectId === openId;
  if (status === 'idle' || (isOpen && isPoolShown && isProduct)) return null;
  return (
    <button
      type="button"
      className="background-run"
      title="Background project — click to view"
      data-status={status}
      onClick={() => (isOpen ? showProduct('media-pool') : void openProject(projectId))}
    >
      <i />
      <span>{projectName || 'Background project'}</span>
      {pct > NOTABLE_PCT && <span className="tabular">{pct}%</span>}
      {ends[status] && <small>{ends[status]}</small>}
    </button>
  );
};
