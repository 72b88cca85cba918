/*
 * Draws the surface that takes footage by drop, click or key, and shows in it either how far the
 * reading is or how many files there are. Status, progress, flash and offline paths come from the
 * step's store and the files from the film's; user actions go back through the step's methods. The
 * surface acts as one large button that opens the file browser, so the Cancel and Files buttons
 * inside it must keep their clicks to themselves.
 */
import '../drop-zone.css';
import { Upload } from 'lucide-react';
import { useStore } from 'zustand';
import type { FootageFile } from '../../../../common/films/footage.ts';
import { Button, Progress } from '../../../kit/controls.tsx';
import { FootageStrip } from '../../../kit/footage-strip.tsx';
import { useFileDrop } from '../../../kit/use-file-drop.ts';
import { droppedPaths } from '../../../media/dropped-files.ts';
import { RelinkButton } from '../../../media/relink-button.tsx';
import { useFilm } from '../../flow/context.ts';
import type { FootageStep } from './footage-step.ts';
import { useFootagePictures } from './use-pictures.ts';

const Checking = ({ step }: { step: FootageStep }) => {
  const progress = useStore(step.state, (state) => state.progress);
  // Before the first report the total counts as 0: the text then speaks of looking for files, and
  // the bar gets null instead of 0 divided by 0.
  const { read, total } = progress ?? { read: 0, total: 0 };
  return (
    <>
      <h2>Reading your footage</h2>
      <p>{total > 0 ? `${read} of ${total} files` : 'Looking for video files'}</p>
      <Progress label="Footage read" value={total > 0 ? read / total : null} />
      <Button
        onClick={(event) => {
          // Otherwise the click would rise to the zone and open the file browser as well.
          event.stopPropagation();
          step.cancel();
        }}
      >
        Cancel
      </Button>
    </>
  );
};

const Offline = ({ away, all }: { away: FootageFile[]; all: number }) => {
  const count = away.length;
  // Used when only a part is away: 1 of 3 reads "1 of them is", 2 of 3 "2 of them are". When all
  // are, it is "It is" for a single file and "They are" for more. The count is never 0, as `Files`
  // shows this only when something is away.
  const some = count === 1 ? '1 of them is' : `${count} of them are`;
  const which = all === 1 ? 'It is' : 'They are';
  return (
    <p className="vel-offline" role="status">
      {count === all ? which : some} offline. Connect the drive with the original files.{' '}
      <RelinkButton files={away} />
    </p>
  );
};

const Files = ({ step }: { step: FootageStep }) => {
  const files = useFilm((film) => film.files);
  const offline = useStore(step.state, (state) => state.offline);
  const count = files.length;
  // Starts from the film's present files, so an offline path that is no longer among them is not
  // counted.
  const away = files.filter(({ path }) => offline.has(path));
  if (count === 0)
    return (
      <>
        <Upload aria-hidden="true" />
        <h2>Drop your footage</h2>
        <p>or click to browse</p>
      </>
    );
  return (
    <>
      <h2>
        <b>{count}</b> video {count === 1 ? 'file' : 'files'} {away.length === 0 && 'ready'}
      </h2>
      {away.length > 0 ? <Offline away={away} all={count} /> : <p>Drop or click to add more</p>}
      <Button
        onClick={(event) => {
          event.stopPropagation();
          step.showList(true);
        }}
      >
        Files
      </Button>
    </>
  );
};

/** Takes the day's footage: files and folders, dropped or chosen. */
export const FootageDropZone = ({ step }: { step: FootageStep }) => {
  const files = useFilm((film) => film.files);
  const isChecking = useStore(step.state, ({ status }) => status === 'checking');
  const flash = useStore(step.state, (state) => state.flash);
  const { isOver, isRefused, zone } = useFileDrop({
    // Nothing more is taken while files are being read; a refused drop gets the same class as a
    // duplicate one.
    takes: () => !isChecking,
    onDrop: (dropped) => void step.add(droppedPaths(dropped)),
  });
  const pictures = useFootagePictures(files);
  const states = {
    'has-files': files.length > 0,
    'is-over': isOver,
    'is-duplicate-drop': flash?.kind === 'duplicate' || isRefused,
    'is-recognized-import': flash?.kind === 'recognized',
  };
  // An empty array vanishes in `flatMap`, so only the names that hold remain: a drag over a zone
  // with files gives `has-files` and `is-over`.
  const shown = Object.entries(states).flatMap(([state, holds]) => (holds ? state : []));

  return (
    // biome-ignore lint/a11y/useSemanticElements: it holds buttons of its own
    <div
      className={['vel-dropzone', ...shown].join(' ')}
      role="button"
      tabIndex={0}
      aria-label="Add footage"
      onClick={() => void step.browse()}
      onKeyDown={(event) => {
        // Key presses on the inner buttons rise up to here too; without the check of the target,
        // Enter on Files would also open the browser.
        if (event.target !== event.currentTarget || ![' ', 'Enter'].includes(event.key)) return;
        // Space would scroll the page.
        event.preventDefault();
        void step.browse();
      }}
      {...zone}
    >
      {flash && <i key={flash.number} className="vel-dropflash" />}
      <FootageStrip pictures={pictures} />
      {isChecking ? <Checking step={step} /> : <Files step={step} />}
    </div>
  );
};
