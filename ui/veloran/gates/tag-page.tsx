/*
 * Lists the film's files, each with a choice of section, and starts the making of the film. A
 * choice goes through footage.changeFiles and comes back as the film's new files, so the rows hold
 * no state of their own. The button passes the frame rate gate first, then sees to the duplicate
 * scan, and only then goes on to the film.
 */
import { useStore } from 'zustand';
import { Button } from '../../kit/controls.tsx';
import { PageHead } from '../../kit/page-head.tsx';
import { useFilm, useFlow } from '../flow/context.ts';

export const TagPage = () => {
  const { film, footage, footageScan, frameRates, run, continueToFilm } = useFlow();
  const files = useFilm((state) => state.files);
  const sections = useFilm((state) => state.sections);
  const scan = useFilm((state) => state.dupScan.status);
  const error = useStore(run.state, (state) => state.error);
  const gate = useStore(frameRates.state, (state) => state.gate);

  const generate = async () => {
    // Any other outcome, such as 'wait' or 'retry-song', ends this press, and nothing after it
    // runs.
    if ((await frameRates.check()) !== 'allowed') return;
    // Read from the store after the wait, since `scan` is from the render that made this handler.
    if (film.getState().dupScan.status !== 'done') await footageScan.ensureDupScan({ retry: true });
    await continueToFilm();
  };

  return (
    <div className="vel-page">
      <PageHead
        title="Tag your clips"
        line={error || (gate === 'blocked' ? 'Low BPM needs high FPS.' : `Footage check: ${scan}`)}
      >
        <Button kind="primary" size="large" onClick={generate}>
          Generate
        </Button>
      </PageHead>
      {files.map((file) => (
        <p key={file.path}>
          {file.name}{' '}
          <select
            value={file.tag ?? ''}
            onChange={({ target }) =>
              footage.changeFiles(
                film
                  .getState()
                  .files.map((known) =>
                    known.path === file.path ? { ...known, tag: target.value || null } : known,
                  ),
              )
            }
          >
            <option value="">–</option>
            {sections.map(({ id, label }) => (
              <option key={id} value={id}>
                {label}
              </option>
            ))}
          </select>
        </p>
      ))}
    </div>
  );
};
