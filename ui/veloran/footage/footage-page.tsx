/*
 * Draws the page on which footage is added, listed and passed on to the next step. One step
 * object, made by `createFootageStep`, carries the state and the actions; the drop zone, the file
 * list and the Continue button all work on it. Effects open it with the page and let it listen
 * while the page is visible.
 */
import './footage-page.css';
import { useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { Button } from '../../kit/controls.tsx';
import { PageHead } from '../../kit/page-head.tsx';
import { SpeechChoice } from '../documentary/speech-steps.tsx';
import { useFilm, useHighlights } from '../flow/context.ts';
import { prepareSongPicture } from '../music/song-picture.ts';
import { ExistingProjectNotice } from './existing-project-notice.tsx';
import { FootageDropZone } from './step/drop-zone.tsx';
import { FileList } from './step/file-list.tsx';
import { createFootageStep, FOOTAGE_LIMIT_TEXT } from './step/footage-step.ts';

/** The second step: all the footage of the day. */
export const FootagePage = ({ visible }: { visible: boolean }) => {
  const flow = useHighlights();
  // Serves as the key of `SpeechChoice`: two recordings and then three more make it 2 and then 5,
  // and each new key mounts that part afresh.
  const [recorded, setRecorded] = useState(0);
  // The initializer runs once per mount, so the step and its state outlast every redraw.
  const [step] = useState(() =>
    createFootageStep({
      ...flow,
      onRecordings: (paths) => {
        flow.documentary.addRecorders(paths);
        // The callback stems from the first draw, where `recorded` is 0, so it has to add to the
        // current count rather than to that variable.
        setRecorded((count) => count + paths.length);
      },
    }),
  );
  const head = useRef<HTMLElement>(null);
  const { status, notice, isListOpen, imported } = useStore(step.state);
  const hasFiles = useFilm(({ files }) => files.length > 0);
  const projectId = useFilm((film) => film.projectId);

  useEffect(() => step.open(), [step]);
  useEffect(() => prepareSongPicture(flow.film), [flow]);
  useEffect(() => {
    // React fills refs before it runs effects, so the head is there to be passed; a hidden page
    // does not start listening.
    if (visible) return step.listen(head.current);
  }, [step, visible]);

  // An open list whose last file is gone gives way to the drop zone, and the text on the limit
  // takes precedence over a notice.
  return (
    <>
      <PageHead ref={head} title="Add the footage" line="Upload all the files you want to use.">
        <Button
          kind="primary"
          size="large"
          disabled={!hasFiles || status === 'checking'}
          onClick={() => void step.goOn()}
        >
          Continue
        </Button>
      </PageHead>
      {isListOpen && hasFiles ? <FileList step={step} /> : <FootageDropZone step={step} />}
      {(status === 'blocked' || notice) && (
        <p className="vel-limit" role="status" aria-live="polite">
          {status === 'blocked' ? FOOTAGE_LIMIT_TEXT : notice}
        </p>
      )}
      <ExistingProjectNotice
        files={imported.paths}
        projects={imported.projects}
        currentProjectId={projectId}
        isNewProject={flow.project.isNewProject}
        onOpen={({ id }) => id && void flow.projects.open(id)}
      />
      <SpeechChoice key={recorded} />
    </>
  );
};
