/*
 * Draws the Studio from its store: the failure if there is one, else the editor once there is an
 * edit, else the loading notice. `Editor` hands the edit to its panels, asks for offline sources
 * to be found again, and follows the keys for as long as it is mounted. All of it needs a
 * `StudioContext` provider above it, since the hooks throw without one.
 */
import './app.css';
import { useEffect, useRef } from 'react';
import type { SourceFile } from '../common/media/source.ts';
import { Button, Spinner } from '../ui/kit/controls.tsx';
import { Notice } from '../ui/kit/notice.tsx';
import { ToastStack } from '../ui/kit/toast-stack.tsx';
import { RelinkButton } from '../ui/media/relink-button.tsx';
import { useStudio, useStudioState } from './context.ts';
import { followKeys } from './keys.ts';
import { type StudioEdit, sourcesOf } from './model/edit.ts';
import { ExportOverlay } from './panels/export-overlay.tsx';
import { Inspector } from './panels/inspector.tsx';
import { MediaPanel } from './panels/media-panel.tsx';
import { Monitor } from './panels/monitor.tsx';
import { StudioMark, TopBar } from './panels/top-bar.tsx';
import { StudioTimeline } from './timeline/studio-timeline.tsx';

const Loading = () => (
  <div className="studio-alone" role="status">
    <Spinner label="Opening your film" />
    Opening your film…
  </div>
);

const Failure = ({ reason }: { reason: string }) => (
  <div className="studio-alone" role="alert">
    <StudioMark />
    <h1>Can't open this project in Studio</h1>
    <p>{reason}</p>
    <Button onClick={useStudio().close}>Back to Tovix</Button>
  </div>
);

/** After a drag on a slider the keys belong to the film again. */
const letGoOfSlider = () => {
  // A slider keeps the focus after the pointer is released, and `followKeys` leaves the keys to
  // whichever input has it. Only sliders are let go: a text field must stay focused to be typed
  // in.
  const focused = document.activeElement;
  if (focused instanceof HTMLInputElement && focused.type === 'range') focused.blur();
};

const Editor = ({ edit }: { edit: StudioEdit }) => {
  const studio = useStudio();
  // Both selections keep the notice current: a change of the offline set or of the shots renders
  // the editor again, and the lost files are worked out anew.
  const offline = useStudioState((state) => state.offline);
  // What was looked at a moment ago may have been found elsewhere since: that is not asked for again.
  const shots = useStudioState((state) => state.shots);
  const isLost = ({ path }: SourceFile) => offline.has(path);
  const lost = sourcesOf(edit, shots).filter(isLost);
  const page = useRef<HTMLDivElement>(null);
  // The page is handed over as a function, so the element is read when it is needed and not fixed
  // when the effect runs. What `followKeys` returns is the effect's cleanup: without it, a new
  // `studio` would leave the old listener acting on the old film.
  useEffect(() => followKeys(studio, () => page.current), [studio]);
  return (
    <div ref={page} className="studio" onPointerUp={letGoOfSlider}>
      <TopBar />
      <div className="studio-main">
        <MediaPanel edit={edit} />
        <div className="studio-middle">
          {lost.length > 0 && (
            <Notice>
              Connect the drive with the original files.{' '}
              {/* Shots that are not in the film lie with those that are, and may take their place. */}
              <RelinkButton files={[...shots.filter(isLost), ...lost]} />
            </Notice>
          )}
          <Monitor edit={edit} />
        </div>
        <Inspector edit={edit} />
      </div>
      <StudioTimeline edit={edit} />
      <ExportOverlay />
    </div>
  );
};

export const StudioApp = () => {
  // Each part is selected by itself, so changes elsewhere in the store, such as the progress of an
  // export, do not render the whole app again from here.
  const edit = useStudioState((state) => state.edit);
  const failure = useStudioState((state) => state.failure);
  const view = () => {
    // A failure goes before an edit that may also be there. The comparison is with null, so even
    // an empty reason shows the failure page and not the spinner.
    if (failure !== null) return <Failure reason={failure} />;
    return edit ? <Editor edit={edit} /> : <Loading />;
  };
  // The toasts stand beside the view and not in it, so they stay mounted when the view goes from
  // loading to the editor or to a failure.
  return (
    <>
      {view()}
      <ToastStack />
    </>
  );
};
