/*
 * Chooses the page of a multicam cut from the phase the cut is in: setup, running, failed or
 * finished. The pages read the cut and the multicam from context and call its setup and making
 * parts, which change the phase and so bring up the next page. Only the texts and the setup
 * options come in as props. The running page joins two sources of progress, the cut's own
 * percentage and the state of the upload.
 */
import '../screen/chapter-setup.css';
import './multicam-panel.css';
import { Plus } from 'lucide-react';
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { Button } from '../../kit/controls.tsx';
import { RunTitle } from '../../kit/run-title.tsx';
import { findSharedCameraFile, MAX_CAMERAS } from '../../projects/library/cameras.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { dayInPictures } from '../../veloran/run/day-in-pictures.ts';
import { RunStatusPage } from '../../veloran/run/run-status-page.tsx';
import type { MulticamTexts } from '../model/status-texts.ts';
import type { CutSection } from './camera-footage.ts';
import { CameraMessage, FileError } from './camera-message.tsx';
import { MulticamCameraRow } from './camera-row.tsx';
import { SHARED_FILE } from './checks.ts';
import { useCut, useMulticam } from './context.ts';
import { FinishedCut } from './finished-cut.tsx';
import { RecorderBox, RoomToneBox } from './sound.tsx';

/**
 * The texts go to the finished page alone; the remaining props are handed to the setup page
 * unchanged.
 */
interface Props {
  copy: MulticamTexts;
  /** What files without a tag are. */
  defaultSection?: CutSection;
  showCamerasLabel?: boolean;
  /** Above the cameras. */
  projectNotice?: ReactNode;
}

/**
 * Compared with the whole error text further down, so it must stay letter for letter what a failed
 * upload writes to the cut.
 */
const UNREADABLE = 'Unable to read the source files';

/** What no camera can say of itself. */
const CamerasMessage = () => {
  // A file shared by two cameras is worked out from the cut at each change and goes before a
  // stored message. The message with cameraId null is the one that belongs to no single camera.
  const isShared = useCut(({ cameras }) => findSharedCameraFile(cameras) !== null);
  return isShared ? <FileError>{SHARED_FILE}</FileError> : <CameraMessage cameraId={null} />;
};

const SetupView = (props: Omit<Props, 'copy'>) => {
  const { defaultSection = 'ceremony', showCamerasLabel = true, projectNotice } = props;
  const { setup } = useMulticam();
  const cameras = useCut((cut) => cut.cameras);
  // At the limit the button stays in place, disabled, and its label names the maximum instead of
  // offering another camera.
  const isFull = cameras.length >= MAX_CAMERAS;
  return (
    <div className="hm-setup">
      <div>
        {showCamerasLabel && <h3>Cameras</h3>}
        {projectNotice}
        <CamerasMessage />
        {cameras.map((camera, index) => (
          <MulticamCameraRow
            key={camera.id}
            camera={camera}
            index={index}
            section={defaultSection}
          />
        ))}
        <button type="button" className="hm-textbutton" disabled={isFull} onClick={setup.addCamera}>
          {!isFull && <Plus aria-hidden="true" />}
          {isFull ? `Maximum ${MAX_CAMERAS} cameras` : 'Add camera'}
        </button>
      </div>
      <div className="hm-side">
        <RecorderBox />
        <RoomToneBox />
      </div>
    </div>
  );
};

/** The cameras in turn, as they are cut: a few wide slices would show a cheek and an ear. */
const SLICES = 12;
/**
 * Repeats the pictures until there are at least twelve: three give 0, 1, 2, 0, 1, 2 and so on four
 * times over, while fifteen are each used once. The early return for an empty list is needed
 * because place % 0 is NaN and would fill the strip with undefined.
 */
const camerasInTurn = (files: { path: string }[]): string[] => {
  const pictures = dayInPictures(files);
  if (pictures.length === 0) return [];
  return Array.from(
    { length: Math.max(SLICES, pictures.length) },
    (_, place) => pictures[place % pictures.length] as string,
  );
};

const RunningView = () => {
  const { making } = useMulticam();
  const cameras = useCut((cut) => cut.cameras);
  const pct = useCut((cut) => cut.pct);
  const stage = useCut((cut) => cut.stage);
  const upload = useStore(making.state, (state) => state.upload);
  // The wording of the stage is what separates uploading from analysing. A stage text that no
  // longer begins with one of these words would switch the page to the analysing phase, even with
  // an upload still going on.
  const isUploading = /^(Preparing|Uploading)/.test(stage);
  // One flat list in the order of the cameras; the status page and the strip of pictures are both
  // fed from it.
  const files = cameras.flatMap((camera) => camera.files.map((path) => ({ path })));
  return (
    <>
      <RunStatusPage
        running
        phase={isUploading ? 'upload' : 'analyze'}
        pct={upload?.pct ?? pct}
        stage={isUploading ? undefined : stage}
        fileIndex={upload?.fileIndex}
        filesTotal={upload?.filesTotal}
        songs={[]}
        files={files}
        sections={[]}
        pictures={camerasInTurn(files)}
        onCancel={(click) => void making.cancel(click)}
      />
      {/* What is sent waits for it, and its own number stands still meanwhile. */}
      {upload && isUploading && pct < 100 && (
        <p className="hm-hint">{`Preparing the next files · ${pct}%`}</p>
      )}
    </>
  );
};

const FailedView = () => {
  const { making } = useMulticam();
  const error = useCut((cut) => cut.error);
  // An older film can outlive a failed new attempt. Only then is there something to go back to,
  // and the second button appears.
  const hasFilm = useCut(({ result }) => result !== null);
  return (
    <div className="run-status" data-running={false}>
      <RunTitle
        title={error === UNREADABLE ? 'Upload failed' : 'Something went wrong'}
        sub={<span role="alert">{sanitizeErrorMessage(error)}</span>}
      />
      <Button kind="primary" size="large" onClick={making.retry}>
        Try again
      </Button>
      {hasFilm && (
        <Button kind="quiet" onClick={making.backToDone}>
          Back to the finished cut
        </Button>
      )}
    </div>
  );
};

/** A cut from several cameras: what it is made of, how its making goes on, and what came of it. */
export const MulticamPanel = ({ copy, ...setup }: Props) => {
  // The order of the checks matters little, but the result does: a cut marked done without a
  // result falls through to the setup page, as there would be no film to show.
  const phase = useCut((cut) => cut.phase);
  const result = useCut((cut) => cut.result);
  if (phase === 'running') return <RunningView />;
  if (phase === 'error') return <FailedView />;
  if (phase === 'done' && result) return <FinishedCut result={result} copy={copy} />;
  return <SetupView {...setup} />;
};
