/*
 * Draws the panel of a Live chapter and picks one of three views: the files, the progress of a
 * preparation, or the finished chapter. The panel makes one `live` object and opens it for as long
 * as it is mounted; the views subscribe to that object's stores and call its methods, so they hold
 * no chapter data of their own. Errors appear under the view, and on the movie's screen as well
 * while the panel is hidden.
 */
import '../screen/chapter-setup.css';
import './live-chapter.css';
import '../../veloran/run/run-status-page.css';
import { ArrowLeft } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import { useStore } from 'zustand';
import type { FootageFile } from '../../../common/films/footage.ts';
import { Button, Progress } from '../../kit/controls.tsx';
import { FootageStrip } from '../../kit/footage-strip.tsx';
import { KeepAlivePanel } from '../../kit/keep-alive-panel.tsx';
import { Notice } from '../../kit/notice.tsx';
import { useFileDrop } from '../../kit/use-file-drop.ts';
import { droppedPaths } from '../../media/dropped-files.ts';
import { withNotedSizes } from '../../media/noted-sizes.ts';
import { RelinkButton } from '../../media/relink-button.tsx';
import { counted } from '../../shared/format.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { FootagePool } from '../../veloran/footage/pool/footage-pool.tsx';
import { dayInPictures } from '../../veloran/run/day-in-pictures.ts';
import { useMovie, useRecord } from '../context.ts';
import type { PanelProps } from '../screen/chapter-panel.tsx';
import { EditorMenu } from '../screen/editor-menu.tsx';
import { RecordersAwayNotice } from '../screen/recorders-away-notice.tsx';
import { SoundDropArea } from '../screen/sound-drop-area.tsx';
import { weddingFootage } from '../wedding-footage.ts';
import { ChapterInTime } from './chapter-in-time.tsx';
import { createLive, type Live } from './live.ts';
import { MOST_FILES, TOO_MANY_FILES } from './preparing.ts';
import { RecorderOrderList } from './recorder-order.tsx';

const NO_FILES: string[] = [];
/**
 * Kept outside the component because the clips are a dependency of `useMemo`: a fresh `[]` on each
 * render would have the sizes joined again every time.
 */
const NO_CLIPS: FootageFile[] = [];

const RecorderBox = ({ live }: { live: Live }) => {
  const { recorders } = live;
  // The fallback stands outside the selector. A selector that returned a new array on each read
  // would look like a changed store to `useStore`.
  const files = useStore(live.part, (part) => part.recorders) ?? [];
  const message = useStore(live.page, ({ recorderMessage }) => recorderMessage);
  const { isOver, zone } = useFileDrop({
    onDrop: (dropped) => recorders.add(droppedPaths(dropped)),
  });
  return (
    <section aria-label="Sound recorder" className={isOver ? 'hm-row-drop' : ''} {...zone}>
      <h3>
        Sound recorder <small>(optional)</small>
      </h3>
      <RecordersAwayNotice recorders={live.recordersAway} />
      {files.length > 0 ? (
        <RecorderOrderList files={files} onChange={recorders.change} label="Recorder order" />
      ) : (
        <SoundDropArea onChoose={() => void recorders.choose()}>
          Drag files here or choose
        </SoundDropArea>
      )}
      {message && (
        <p className="hm-file-error" role="alert">
          {message}
        </p>
      )}
      <div className="hm-buttons">
        <Button size="small" onClick={() => void recorders.choose()}>
          Choose files
        </Button>
      </div>
    </section>
  );
};

const FootageView = ({ live }: { live: Live }) => {
  const { footage } = live;
  const clips = useStore(live.part, (part) => part.footage) ?? NO_CLIPS;
  const notes = useRecord((record) => record.sources);
  // Sizes come from the movie's notes on its sources, not from the chapter, so the list is rebuilt
  // when either of the two changes.
  const files = useMemo(() => withNotedSizes(clips, notes), [clips, notes]);
  const sections = useStore(live.part, (part) => part.sections) ?? [];
  const projectSections = useRecord((record) => weddingFootage(record).sections);
  return (
    <div className="hm-livefiles">
      <div className="hm-setup">
        <div className="hm-pool hm-livepool" data-empty={files.length === 0}>
          <FootagePool
            files={files}
            onFilesChange={footage.changeFiles}
            sections={sections}
            onSectionsChange={footage.changeSections}
            projectSections={projectSections}
            removeSectionFiles
            takesWhole
            compactDropCopy
            inlineLoading
          />
        </div>
        <div className="hm-side">
          <RecorderBox live={live} />
        </div>
      </div>
    </div>
  );
};

const ProgressView = ({ live: { preparing, part } }: { live: Live }) => {
  // Rounded once, so that strip, bar and number agree: 41.6 gives 42% and a value of 0.42 in both
  // pictures.
  const pct = Math.round(useStore(preparing.state, (state) => state.pct));
  const files = useStore(part, (state) => state.files) ?? NO_FILES;
  return (
    <div className="run-status" data-running>
      <h3 className="vel-title">Processing</h3>
      <FootageStrip pictures={dayInPictures(files.map((path) => ({ path })))} lit={pct / 100} />
      <Progress label="Preparing Live chapter" value={pct / 100} />
      <footer>
        <b>{pct}%</b>
        <Button size="small" onClick={preparing.cancel}>
          Cancel
        </Button>
      </footer>
    </div>
  );
};

const FinishedView = ({ live, name }: { live: Live; name: string }) => {
  const result = useStore(live.part, (part) => part.result);
  const count = useStore(live.part, ({ files = [] }) => files.length);
  // A film can hold fewer files than the chapter. With 3 of 5 in `video`, "3 of " is put before
  // the count; without a result both numbers are equal and that part is dropped.
  const inFilm = result?.video.length ?? count;
  // Either job disables both ways out, while the changed label or the busy menu shows which of
  // them is running.
  const leaving = useStore(live.leaving);
  return (
    <div className="hm-livedone">
      {result && <ChapterInTime result={result} />}
      <div className="hm-done">
        <Button
          size="small"
          kind="quiet"
          title="View files"
          onClick={() => live.page.setState({ showsFiles: true })}
        >
          <ArrowLeft aria-hidden="true" />
          Back
        </Button>
        <div>
          <h3>{name} is ready</h3>
          <p>
            {inFilm < count && `${inFilm} of `}
            {counted(count, 'file')}
          </p>
        </div>
        <EditorMenu
          disabled={leaving !== null}
          isBuilding={leaving === 'timeline'}
          onChoose={live.openEditor}
        />
        <Button disabled={leaving !== null} onClick={live.exportFilm}>
          {leaving === 'film' ? 'Exporting…' : 'Export video'}
        </Button>
      </div>
    </div>
  );
};

/**
 * Errors are shown below whichever view is up, so a failed preparation stays visible when the page
 * falls back to the files.
 */
const Page = ({ live, name }: { live: Live; name: string }) => {
  const { projectId } = useMovie();
  const { isPreparing, error } = useStore(live.preparing.state);
  const hasResult = useStore(live.part, ({ result }) => Boolean(result));
  const warning = useStore(live.part, ({ result }) => result?.syncWarning);
  // Counts tagged clips, as untagged ones are left out of the film. The limit itself is still
  // allowed: 100 tagged clips pass where `MOST_FILES` is 100, and 101 bring up the message.
  const isTooMuch = useStore(
    live.part,
    ({ footage = [] }) => footage.filter(({ tag }) => tag).length > MOST_FILES,
  );
  const showsFiles = useStore(live.page, (page) => page.showsFiles);
  const shown = hasResult && !showsFiles ? FinishedView : FootageView;
  // A running preparation comes before everything else. After it, a result leads to the finished
  // view unless Back has set `showsFiles`, and without a result the files are shown whatever that
  // flag says.
  const View = isPreparing ? ProgressView : shown;
  return (
    <>
      <View live={live} name={name} />
      {warning && !isPreparing && <Notice>{warning}</Notice>}
      {[isTooMuch && !hasResult && TOO_MANY_FILES, sanitizeErrorMessage(error)].map(
        (text) =>
          text && (
            <p key={text} className="hm-file-error" role="alert">
              {text} <RelinkButton of={projectId} />
            </p>
          ),
      )}
    </>
  );
};

/** A chapter of whole recordings, one after another, with sound recorders synced under them. */
export const LiveChapter = ({ chapter, visible }: PanelProps) => {
  const movie = useMovie();
  const { id, name = '' } = chapter;
  // The function form keeps one `live` across renders. Calling `createLive` directly here would
  // build new stores each time and have the effect below close and open the chapter again.
  const [live] = useState(() => createLive(movie, id));
  // `open` returns the function that closes the chapter, which React runs as the effect's cleanup.
  useEffect(() => live.open(), [live]);
  const error = useStore(live.preparing.state, (state) => state.error);
  useEffect(() => {
    // The monitor asks for films of closed chapters as well.
    if (!error || visible) return;
    // Kept in a variable so the cleanup can compare against exactly the text that was set.
    const told = `${name}: ${sanitizeErrorMessage(error)}`;
    movie.screen.setState({ message: told });
    return () => {
      // The movie has one message for all its chapters. It is emptied only while it is still this
      // one, so a later message from elsewhere isn't wiped.
      if (movie.screen.getState().message === told) movie.screen.setState({ message: '' });
    };
  }, [movie, error, visible, name]);
  return (
    <KeepAlivePanel visible={visible} running={false}>
      <Page live={live} name={name} />
    </KeepAlivePanel>
  );
};
