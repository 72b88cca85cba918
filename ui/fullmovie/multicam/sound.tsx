/*
 * Lets the user choose what a multicam cut takes its sound from, recorder files or one of the
 * cameras, and which camera gives a background tone under it. Both boxes read the cut through
 * useCut and hand each choice to setup, so they hold no copy of it and show whatever the cut says
 * next. The camera that soundCamera finds decides the form of the recorder box: with one, a hint
 * and a row of cameras take the place of the recorder files.
 */
import './sound.css';
import { useStore } from 'zustand';
import { Button } from '../../kit/controls.tsx';
import { useFileDrop } from '../../kit/use-file-drop.ts';
import { droppedPaths, isAudioDrop } from '../../media/dropped-files.ts';
import { SoundFile } from '../../media/playing/sound-file.tsx';
import { CAMERA_AUDIO_PATTERN } from '../model/cameras.ts';
import { RecordersAwayNotice } from '../screen/recorders-away-notice.tsx';
import { SoundDropArea } from '../screen/sound-drop-area.tsx';
import { Checking, useIsChecked } from './checking.tsx';
import { useCut, useMulticam } from './context.ts';
import { soundCamera } from './setup.ts';

interface Pick {
  /**
   * Null is a choice of its own, such as "None" for the room tone, and is marked as pressed when
   * the chosen id is null too.
   */
  id: string | null;
  name: string;
  disabled?: boolean;
}

interface PicksProps {
  label: string;
  picks: Pick[];
  chosen: string | null;
  onPick: (id: string | null) => void;
}

/** One of several, side by side. */
const Picks = ({ label, picks, chosen, onPick }: PicksProps) => (
  <fieldset className="hm-picks" aria-label={label}>
    {picks.map(({ id, name, disabled }) => (
      <button
        key={id}
        type="button"
        className={id === chosen ? 'hm-pick-on' : ''}
        aria-pressed={id === chosen}
        title={name}
        disabled={disabled}
        onClick={() => onPick(id)}
      >
        {name}
      </button>
    ))}
  </fieldset>
);

const RecorderFiles = ({ isOver }: { isOver: boolean }) => {
  const { setup } = useMulticam();
  const camera = useCut(soundCamera);
  const files = useCut(({ recorderFiles }) => recorderFiles);
  const isChecking = useStore(setup.state, (state) => state.isChecking);
  // Asked before the files: with a sound camera the list stays hidden even when recorderFiles has
  // entries.
  if (camera) return <p className="hm-hint">{camera.name} will be used for sync and sound</p>;
  if (files.length === 0)
    return (
      <SoundDropArea disabled={isChecking} onChoose={() => void setup.chooseRecorderFiles()}>
        {isOver ? 'Drop the audio file' : 'Drag the file here or choose'}
      </SoundDropArea>
    );
  return (
    <ul className="hm-recorders">
      {files.map((path) => (
        <SoundFile key={path} path={path} onRemove={() => setup.removeRecorder(path)} />
      ))}
    </ul>
  );
};

/** The sound of the cut: from recorders, or from one of the cameras. */
export const RecorderBox = () => {
  const { setup, isCeremony } = useMulticam();
  const cameras = useCut((cut) => cut.cameras);
  // Undefined while no camera gives the sound. The "Camera audio" button then calls
  // chooseCameraAudio without an id, and the row of cameras, which appears afterwards, calls it
  // with one.
  const chosen = useCut(soundCamera);
  const message = useStore(setup.state, (state) => state.recorderMessage);
  const isChecking = useStore(setup.state, (state) => state.isChecking);
  const isChecked = useIsChecked(null);

  const { isOver, zone } = useFileDrop({
    takes: isAudioDrop,
    onDrop: (dropped) => void setup.addRecorderFiles(droppedPaths(dropped, CAMERA_AUDIO_PATTERN)),
  });

  // The drop zone is the whole section, so files can also be dropped once the list has replaced
  // the drop area. "Camera audio" is disabled while no camera has files, which includes an empty
  // list of cameras.
  return (
    <section aria-label="Sound recorder" className={isOver ? 'hm-row-drop' : ''} {...zone}>
      <h3>Sound recorder {isChecked && <Checking />}</h3>
      {message && (
        <p className="hm-file-error" role="alert">
          {message}
        </p>
      )}
      {!chosen && <RecordersAwayNotice recorders={setup.recordersAway} />}
      <RecorderFiles isOver={isOver} />
      <div className="hm-buttons">
        {isCeremony && (
          <Button
            size="small"
            className={chosen ? 'hm-btn-on' : ''}
            aria-pressed={chosen !== undefined}
            disabled={cameras.every(({ files }) => files.length === 0)}
            onClick={() => setup.chooseCameraAudio()}
          >
            Camera audio
          </Button>
        )}
        <Button size="small" disabled={isChecking} onClick={() => void setup.chooseRecorderFiles()}>
          Choose files
        </Button>
      </div>
      {chosen && (
        <Picks
          label="Camera whose sound is used"
          picks={cameras.map(({ id, name, files }) => ({ id, name, disabled: !files.length }))}
          chosen={chosen.id}
          onPick={(id) => id && setup.chooseCameraAudio(id)}
        />
      )}
    </section>
  );
};

export const RoomToneBox = () => {
  const { setup } = useMulticam();
  const cameras = useCut((cut) => cut.cameras);
  // Left out of the choices below, so that the main sound is not offered as its own background.
  // The comparison is by identity and needs soundCamera to return the very object in cut.cameras.
  // With three cameras, one of them the sound camera, the row shows "None" and two names.
  const sound = useCut(soundCamera);
  const chosen = useCut(({ ambienceCam }) => ambienceCam);
  return (
    <section aria-label="Room tone">
      <h3>Room tone</h3>
      <p className="hm-hint">Optional background sound under the main audio.</p>
      <Picks
        label="Room tone"
        picks={[
          { id: null, name: 'None' },
          ...cameras
            .filter((camera) => camera !== sound)
            .map(({ id, name, files }) => ({ id, name, disabled: files.length === 0 })),
        ]}
        chosen={chosen}
        onPick={setup.setAmbience}
      />
    </section>
  );
};
