/*
 * Shows what holds up a film on the Tag step, or what the film will lack, next to the button that
 * answers it. TagNotices reads the flow's stores and the tag step, picks the failure to show and
 * lays out the notices. The smaller components subscribe to what else they need and return null,
 * or an empty fragment, when there is nothing to say. The buttons hand control back to the step,
 * the cut map, the documentary or the script's view, so no state is kept here: a notice goes when
 * the store behind it changes.
 */
import { useStore } from 'zustand';
import type { SoundType } from '../../../common/films/documentary.ts';
import type { FootageFile } from '../../../common/films/footage.ts';
import { songSource } from '../../../common/media/source.ts';
import type { WithoutSpeech } from '../../documentary/model/film-sound.ts';
import { waitingClips } from '../../documentary/script/model/lists.ts';
import type { Script } from '../../documentary/script/script.ts';
import { ownPlan } from '../../documentary/stored-script.ts';
import { filmSources } from '../../film/model/film-sources.ts';
import { unreadableFiles } from '../../film/model/frame-rate-gate.ts';
import { Notice } from '../../kit/notice.tsx';
import { RelinkButton } from '../../media/relink-button.tsx';
import { baseName } from '../../shared/base-name.ts';
import { useFilm, useFlow } from '../flow/context.ts';
import type { TagStep } from './tag-step.ts';
import { useTagStep } from './use-tag-step.ts';

/**
 * The notice's label gives in one piece what its visible text spreads around a button, so the two
 * wordings have to be changed together.
 */
const LOW_BPM_MESSAGE = 'Low BPM needs high FPS. Switch to a faster song.';

const TryAgain = ({ onClick }: { onClick: () => void }) => (
  <button type="button" onClick={onClick}>
    Try again
  </button>
);

/**
 * An empty name counts as none, so such a file is called by the last part of its path.
 */
const namesOf = (files: FootageFile[]): string =>
  files.map(({ name, path }) => name || baseName(path)).join(', ');

/**
 * Of seven unreadable clips five are named, followed by "and 2 more".
 */
const MOST_NAMED = 5;

/** A damaged clip never tells its rate: only without it the film goes on. */
const UnreadableRates = ({ step }: { step: TagStep }) => {
  // Both the rates and the files are subscribed to, so the names follow when a clip is removed or
  // its rate becomes known.
  const fpsByPath = useStore(useFlow().frameRates.state, (state) => state.fpsByPath);
  const unreadable = unreadableFiles(
    useFilm(({ files }) => files),
    fpsByPath,
  );
  // Zero or negative when the names all fit: three clips give -2, and the test for more than zero
  // below leaves the tail out.
  const others = unreadable.length - MOST_NAMED;
  return (
    <Notice>
      Couldn't read the footage frame rates.{' '}
      <TryAgain onClick={() => void step.generate({ retryProbe: true })} />
      {unreadable.length > 0 && `, or remove ${namesOf(unreadable.slice(0, MOST_NAMED))}`}
      {others > 0 && ` and ${others} more`}
    </Notice>
  );
};

interface Props {
  step: TagStep;
  /** In place of the film's own way to its songs. */
  onSwitchSong?: () => void;
}

/** What the gate of frame rates says; the setup of a chapter does not wait for Generate with it. */
const GateNotice = ({ step, onSwitchSong = step.switchSong }: Props) => {
  const { frameRates } = useFlow();
  const { gate } = useStore(frameRates.state);
  const isInChapter = useStore(step.state, ({ chapter }) => chapter !== null);
  // The film handed to the selector is not read. Going through useFilm has the question asked
  // again when the film changes, since its clips and song decide the answer.
  const isTooSlow = useFilm(() => isInChapter && frameRates.isTooSlow());
  // A chapter goes by isTooSlow and ignores a blocked gate; elsewhere the gate alone decides. The
  // two error notices below apply to both, but a song that is too slow comes before them.
  if (isInChapter ? isTooSlow : gate === 'blocked')
    return (
      <Notice label={LOW_BPM_MESSAGE}>
        Low BPM needs high FPS.{' '}
        <button type="button" onClick={onSwitchSong}>
          Switch
        </button>{' '}
        to a faster song.
      </Notice>
    );
  if (gate === 'probe-error') return <UnreadableRates step={step} />;
  if (gate === 'song-error')
    return (
      <Notice>
        Couldn't finish the song check. <TryAgain onClick={() => void step.generate()} />
      </Notice>
    );
  return null;
};

const MissingFiles = ({ step }: { step: TagStep }) => {
  // Songs come as names and clips as a count, for example one song "Song" and 0 clips.
  const { songs, clips } = useStore(step.state, (state) => state.missingFiles);
  const film = useFilm((state) => state);
  // The count of clips is not enough for their notice: the footage store must say offline as well,
  // so the notice goes when reach changes, even if the step still holds the old count. The songs'
  // notice does not ask for this.
  const isOffline = useStore(useFlow().footage.state, ({ reach }) => reach === 'offline');
  return (
    <>
      {songs.length > 0 && (
        <Notice>
          {songs.join(', ')} {songs.length === 1 ? 'is' : 'are'} offline. Connect the drive with the
          original files. <RelinkButton files={film.songs.map(songSource)} />{' '}
          <TryAgain onClick={() => void step.generate()} />
        </Notice>
      )}
      {clips > 0 && isOffline && (
        <div className="tag-offline">
          <Notice>
            {clips === 1 ? '1 clip is offline. ' : `${clips} clips are offline. `}
            Connect the drive with the original files. <RelinkButton files={film.files} />
          </Notice>
        </div>
      )}
    </>
  );
};

/**
 * The reason "script" is left out because its words depend on the type of speech and are put
 * together in the component. The Record type makes a new reason fail to compile until it has a
 * text here.
 */
const WITHOUT_SPEECH: Record<Exclude<WithoutSpeech, 'script'>, string> = {
  service: 'Sound unavailable: speech cannot be chosen at the moment.',
  sound: 'Sound unavailable: the clips could not be heard.',
  recorders: 'Sound unavailable: the recorder audio could not be used.',
  proposals: 'Sound unavailable: no speech could be proposed.',
  silence: 'No speech was found in the clips.',
};

/** The film can be made all the same. */
const WithoutSpeechNotice = () => {
  const { sound, script, retry } = useFlow().documentary;
  const { on, without } = useStore(sound.outlook);
  // Without a plan the length is undefined, which is not 0, so a script that has no plan yet does
  // not count as one with nothing selected.
  const isUnselected = useStore(script.state, (stored) => ownPlan(stored)?.clips.length === 0);
  const type = useStore(script.state, ({ types }) => types[0]);
  const away = useStore(sound.recorders.state, (recorders) => recorders.away);
  const film = useFilm((state) => state);
  // Recorders that are away come before the other reasons: the user can act on them, and the
  // returns below would otherwise give a vaguer message.
  if (away.length > 0)
    return (
      <Notice>
        {away.map(baseName).join(', ')} {away.length === 1 ? 'is' : 'are'} offline. Connect the
        drive with the recordings, or remove them on the Footage step.{' '}
        <RelinkButton files={filmSources(film, away)} />
      </Notice>
    );
  // Sound is on and nothing went wrong, yet the plan holds no clips: the silence is the user's
  // choice, so there is nothing to try again.
  if (on && !without && isUnselected)
    return <Notice>No speech is selected in the script. The film will open without it.</Notice>;
  if (!without) return null;
  if (without === 'script')
    return (
      <Notice>
        No {type?.toLowerCase()} were found in the clips. Choose other speech in the script, or the
        film will open without it.
      </Notice>
    );
  // The reasons "service" and "silence" get their text without a button.
  const canRetry = without === 'sound' || without === 'recorders' || without === 'proposals';
  return (
    <Notice>
      {WITHOUT_SPEECH[without]} The film will open without it.{' '}
      {canRetry && <TryAgain onClick={retry} />}
    </Notice>
  );
};

/**
 * Matches the phrase at the very end, with the space before it: "Upload failed. Try again."
 * becomes "Upload failed." and a button. Having no g flag, the expression keeps no position
 * between calls and can be shared by replace and test.
 */
const TRY_AGAIN = / Try again\.$/;

/**
 * An empty text means that nothing failed.
 */
interface Failure {
  text: string;
  onRetry: () => void;
}

/** What went wrong; where trying again may help, its words do that. */
const FailureNotice = ({ text, onRetry }: Failure) => (
  <Notice>
    {text.replace(TRY_AGAIN, '')} {TRY_AGAIN.test(text) && <TryAgain onClick={onRetry} />}
  </Notice>
);

const MOST_SPEAKERS = 3;

/**
 * With 0 waiting nothing was found, 1 takes the singular, and 4 gives "4 clips found for" the type
 * "are not selected."
 */
const foundText = (type: SoundType, waiting: number): string => {
  if (waiting === 0) return `Nothing was found for ${type}.`;
  return waiting === 1
    ? `1 clip found for ${type} is not selected.`
    : `${waiting} clips found for ${type} are not selected.`;
};

/** Speech that was selected for another type stays in the film: nobody has to open the script. */
const OtherSpeech = ({
  script,
  was,
  type,
}: {
  script: Script;
  was: SoundType;
  type: SoundType;
}) => {
  const lists = useStore(script.lists);
  // Options are null until the speech is known; until then nothing is said, so that no notice
  // claims too early that nothing was found.
  const isKnown = useStore(script.speech.state, ({ options }) => options !== null);
  const waiting = waitingClips(lists).length;
  // The Set tells a clip once however many of its passages are selected, so the rest is counted in
  // names too: five passages from four clips show three names "and 1 more".
  const clips = [...new Set(lists.selected.map(({ name }) => name))];
  // Nothing waits although there are options: the new type has what it needs, and the older
  // selection is not worth a notice.
  const isWanted = waiting === 0 && lists.options.length > 0;
  if (!isKnown || isWanted || clips.length === 0) return null;
  const others = clips.length - MOST_SPEAKERS;
  return (
    <Notice>
      The film will open with what was selected for {was}:{' '}
      {clips.slice(0, MOST_SPEAKERS).join(', ')}
      {others > 0 && ` and ${others} more`}. {foundText(type, waiting)}{' '}
      <button type="button" onClick={() => script.view.setState({ window: 'clips', tab: 'clips' })}>
        Choose in the script
      </button>
    </Notice>
  );
};

const OtherSpeechNotice = () => {
  const { script, editor } = useFlow().documentary;
  const opened = useStore(editor);
  const { types, selectedFor } = useStore(script.state);
  const [type] = types;
  // The notice is a component of its own because its hooks read the stores of an opened script,
  // and hooks cannot be called conditionally in here.
  if (!opened || !type || !selectedFor || selectedFor === type) return null;
  return <OtherSpeech script={opened} was={selectedFor} type={type} />;
};

/** Everything that stands between the clips and their film, each with what to do. */
export const TagNotices = ({ step, onSwitchSong }: Props) => {
  const { run, cutMap, documentary, footage } = useFlow();
  const check = useTagStep(step, step.check);
  // Without its drive the check cannot be tried again: the clips' own notice tells what to do.
  const isOffline = useStore(footage.state, ({ reach }) => reach === 'offline');
  const isBoardCurrent = useTagStep(step, step.isBoardCurrent);
  const isPartial = useFilm(({ audioScan }) => audioScan.map?.partial === true);
  const skipped = useFilm((film) => film.fpsSkippedFiles);
  const isRecorderAway = useStore(
    documentary.sound.recorders.state,
    ({ status }) => status === 'away',
  );
  const speechError = useStore(documentary.error);
  // The order is the order of importance: the first entry with a text is shown and the later ones
  // wait behind it. The hooks inside the list run at every render, so no entry may become
  // conditional.
  const failures: Failure[] = [
    {
      text: useStore(run.state, (state) => state.error),
      onRetry: () => void step.generate(),
    },
    {
      text: useStore(cutMap.state, (state) => state.error),
      onRetry: () => void cutMap.ensureContract(),
    },
    // Its own notice says what to do.
    { text: isRecorderAway ? '' : speechError, onRetry: documentary.retry },
  ];
  const failure = failures.find(({ text }) => text);
  // A failed check no longer matters once the board is current, as the finished film can be opened
  // without it.
  const isCheckIncomplete = check === 'failed' && !isBoardCurrent && !isOffline;
  // One button has it all checked again.
  const isSaid = isCheckIncomplete && failure !== undefined && TRY_AGAIN.test(failure.text);
  // A failure that offers no retry of its own is still shown beside an incomplete check, because
  // it is not covered by that notice's button.
  return (
    <div className="tag-notices">
      {isPartial && (
        <p role="status">
          Transcription partially completed. <TryAgain onClick={documentary.retry} />
        </p>
      )}
      {isCheckIncomplete && (
        <Notice>
          Footage check incomplete. <TryAgain onClick={step.retryScans} />
        </Notice>
      )}
      {skipped.length > 0 && <p>Skipped unreadable files: {namesOf(skipped)}</p>}
      <GateNotice step={step} onSwitchSong={onSwitchSong} />
      {!isBoardCurrent && <WithoutSpeechNotice />}
      {!isBoardCurrent && <OtherSpeechNotice />}
      <MissingFiles step={step} />
      {failure && !isSaid && <FailureNotice {...failure} />}
    </div>
  );
};
