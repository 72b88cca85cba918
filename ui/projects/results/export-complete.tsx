/*
 * Presents a finished film with its still, name and size, and leads on to watching, sending,
 * rendering in HD or editing it. Much turns on whether resultPath is a web address: a remote film
 * plays in the modal player and is saved from there, a local one is handed to playFile. The screen
 * holds one downloads store and HdSection one HD export, and effects mark both as shown while they
 * are mounted. A download that ends, or a render that fails, after the user has left is therefore
 * told by a toast. Download phases are kept here under resultPath, not under the job's id.
 */
import './export-complete.css';
import { Check, Play } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { sourcesOf } from '../../../common/films/made-film.ts';
import type { WrittenFilm } from '../../../common/films/written-film.ts';
import { desktopBridge } from '../../bridge.ts';
import { Button, Progress } from '../../kit/controls.tsx';
import { RelinkButton } from '../../media/relink-button.tsx';
import { baseName } from '../../shared/base-name.ts';
import { formatMegabytes } from '../../shared/format.ts';
import { isWebAddress } from '../../shared/local-film.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { downloadFilm, jobFilmName } from '../jobs/job-actions.ts';
import { useUnheardHint } from '../jobs/projects-and-jobs.ts';
import { createDownloads, saveJobFilm } from './downloads.ts';
import { FilmStill } from './film-still.tsx';
import { type FinishedFilm, hasTimeline, openInPremiere, sendFilm } from './finished-film.ts';
import { createHdExport } from './hd-export.ts';
import { useHdRender } from './hd-render.ts';
import { playFile, revealInFolder } from './reveal.ts';
import { WatchPlayerModal } from './watch-player.tsx';

interface Props extends FinishedFilm {
  projectName: string;
  /** As its project remembers it, where it is on this computer. */
  written?: WrittenFilm | null;
  /** A film for a phone. */
  isUpright?: boolean;
  /** Back to what the film is made of. */
  onEdit?: () => void;
  onNewProject: () => void;
  onOpenStudio?: () => void;
}

/**
 * Gives 0 while the size is unknown, when the lookup fails, and for a web address, which is not
 * looked up. The screen leaves the size out at 0.
 */
const useSize = (path: string): number => {
  const [size, setSize] = useState(0);
  useEffect(() => {
    let isWanted = true;
    // Otherwise the former film's size would stand beside the new name until the answer comes, or
    // for good if the lookup fails.
    setSize(0);
    if (!isWebAddress(path))
      desktopBridge()
        ?.getFileStats(path)
        .then((stats) => isWanted && setSize(stats.size))
        .catch(() => {});
    return () => {
      // A late answer for a path that has been left must not overwrite the size of the current
      // one.
      isWanted = false;
    };
  }, [path]);
  return size;
};

/** Makes the film anew in full quality, from the user's own files. */
const HdSection = ({ cloudJob: job, made }: FinishedFilm) => {
  // The function is passed uncalled, so React builds the store on the first render and keeps it;
  // the phase and error live in it.
  const [hd] = useState(createHdExport);
  // show() returns its own undoing, which React runs as the cleanup when the section goes.
  useEffect(() => hd.show(), [hd]);
  const { phase, error } = useStore(hd.state);
  // The render state also carries other jobs' films, which count as 0 here. A pct of 41.6 reads as
  // 42% in the text and fills 0.42 of the bar.
  const pct = useHdRender((render) => (render.jobId === job?.jobId ? Math.round(render.pct) : 0));
  if (!job) return null;
  if (phase === 'rendering')
    return (
      <div className="film-hd" role="status">
        <p>Rendering HD… {pct}%</p>
        <Progress label="Rendering HD" value={pct / 100} />
      </div>
    );
  if (phase === 'done')
    return (
      <p className="film-hd-ready" role="status">
        <Check aria-hidden="true" />
        HD ready — opening. Saved to Downloads.
      </p>
    );
  // Idle also covers a failed attempt: its error stands above the button, and pressing the button
  // clears it and starts again.
  return (
    <div className="film-hd">
      {error && (
        <p role="alert">
          {sanitizeErrorMessage(error)} <RelinkButton of={hd.state} />
        </p>
      )}
      <Button onClick={() => void hd.render(job, made)}>Render in full quality (HD)</Button>
      <p>The preview above is a fast draft.</p>
    </div>
  );
};

const PremiereButton = ({ film, unheard }: { film: FinishedFilm; unheard: string | null }) => {
  const [isOpening, setOpening] = useState(false);
  const isPossible = hasTimeline(film);
  // A hint that the job is not known yet goes before the flat statement that there is no clip
  // list, which might still turn up.
  const lacking = unheard ?? 'Clip list not available for this render';
  const open = async () => {
    // Disables the button until openInPremiere has settled, so that a second click cannot start
    // another export beside the first.
    setOpening(true);
    await openInPremiere(film);
    setOpening(false);
  };
  return (
    <Button
      disabled={isOpening || !isPossible}
      title={isPossible ? 'Open the timeline in Adobe Premiere Pro' : lacking}
      onClick={() => void open()}
    >
      {isOpening ? 'Opening…' : 'Open in Premiere'}
    </Button>
  );
};

/** Shows what a media-pool run has made, and where it can go from here. */
export const ExportCompleteScreen = (props: Props) => {
  const { resultPath, written, cloudJob, made, projectName, onNewProject, onOpenStudio } = props;
  const isRemote = isWebAddress(resultPath);
  const hint = useUnheardHint();
  /** Why nobody knows yet what else the service has of its film. */
  const unheard = isRemote && !cloudJob ? hint : null;
  const size = useSize(resultPath);
  /** The service may give its film another address while it plays. */
  const [watched, watch] = useState<string | null>(null);
  const [downloads] = useState(createDownloads);
  useEffect(() => downloads.show(), [downloads]);
  const download = useStore(downloads.state)[resultPath];
  // A null cloudJob spreads to nothing, and an empty project name falls back on the job's own
  // name.
  const own = jobFilmName(
    { ...cloudJob, name: projectName || cloudJob?.name },
    Object.values(made.clips),
  );
  const name = props.isUpright ? projectName : own;
  // A remote film has no local file to name, so “Anna” is shown as “Anna.mp4”; a local film shows
  // the name it really has on disk.
  const file = isRemote ? `${name}.mp4` : baseName(resultPath);
  return (
    <section className="film-complete" data-upright={props.isUpright}>
      <figure>
        <FilmStill path={resultPath} />
      </figure>
      <h1 className="ui-title">
        <Check aria-hidden="true" />
        Export complete
      </h1>
      <p>
        {file}
        {size > 0 && <span> · {formatMegabytes(size)}</span>}
      </p>
      <div className="film-actions">
        <Button
          kind="primary"
          size="large"
          onClick={() => (isRemote ? watch(resultPath) : playFile(written ?? resultPath))}
        >
          <Play aria-hidden="true" />
          Watch
        </Button>
        <Button
          size="large"
          title="Open an email with the film ready to send"
          onClick={() => sendFilm(resultPath, written)}
        >
          Send
        </Button>
      </div>
      {isRemote && cloudJob?.renderSpecUrl && <HdSection {...props} />}
      {unheard && (
        <p className="film-hd" role="status">
          {unheard}
        </p>
      )}
      <footer>
        {props.onEdit && <Button onClick={props.onEdit}>Back to your picks</Button>}
        {onOpenStudio && <Button onClick={onOpenStudio}>Edit in Studio</Button>}
        <PremiereButton film={props} unheard={unheard} />
        <Button onClick={onNewProject}>New Project</Button>
      </footer>
      {watched && (
        <WatchPlayerModal
          url={watched}
          title={projectName || file}
          jobId={cloudJob?.jobId}
          downloadPhase={download}
          onDownload={() =>
            void downloads.take({ key: resultPath, name }, () => {
              const sources = sourcesOf(made).map(({ path }) => path);
              // Runs only as the fallback when there is a job: saveJobFilm first looks for an HD
              // film on this computer and copies that instead. Without a job it runs at once.
              const download = () => downloadFilm(resultPath, name, sources);
              return cloudJob ? saveJobFilm(cloudJob, download) : download();
            })
          }
          onRevealSaved={revealInFolder}
          onClose={() => watch(null)}
        />
      )}
    </section>
  );
};
