/*
 * Shows the film of the chosen chapter in a monitor, with play and pause in its foot, ways to open
 * or export it above, and an error with a relink button below the picture. What plays comes from
 * the monitor's player; preparing, waiting, loading and error come from the monitor's store. A
 * press in the foot hands the entry to the monitor. The picture starts by itself once its files
 * have been looked at and the store's waitingId names its entry.
 */
import { ChevronDown, RotateCcw } from 'lucide-react';
import { useEffect, useEffectEvent } from 'react';
import { useStore } from 'zustand';
import type { SourceFile } from '../../../common/media/source.ts';
import { Menu } from '../../kit/menu.tsx';
import { Monitor, MonitorFoot, PlayedShare } from '../../kit/monitor/monitor.tsx';
import { useOwnFiles } from '../../media/own-files.ts';
import { FilmVideo } from '../../media/playing/film-video.tsx';
import { RelinkButton } from '../../media/relink-button.tsx';
import type { ChapterMonitorEntry } from '../model/hand-over.ts';
import { editorItems } from '../screen/editor-menu.tsx';
import type { ChapterMonitor } from './chapter-monitor.ts';

const WaysOut = ({ entry }: { entry: ChapterMonitorEntry }) => {
  const { onOpenEditor, onExport, exportLabel = 'EXPORT', onCancelExport } = entry;
  return (
    <>
      <Menu
        label="Editors"
        items={editorItems((editor) => onOpenEditor?.(editor))}
        trigger={(props) => (
          <button type="button" className="caps" {...props}>
            OPEN IN
            <ChevronDown aria-hidden="true" size={12} />
          </button>
        )}
      />
      <button type="button" className="caps" onClick={onExport}>
        {exportLabel}
      </button>
      {onCancelExport && (
        <button
          type="button"
          title="Cancel export"
          aria-label="Cancel export"
          onClick={onCancelExport}
        >
          <RotateCcw aria-hidden="true" size={14} />
        </button>
      )}
    </>
  );
};

interface Props {
  monitor: ChapterMonitor;
  entry: ChapterMonitorEntry | undefined;
}

const Foot = ({ monitor, entry }: Props) => {
  const { current, duration, playing } = useStore(monitor.player.playback);
  const isPreparing = useStore(monitor.state, (state) => state.isPreparing);
  // A finished entry called Intro reads "Intro · full film"; a pending one shows its meta there
  // instead, or nothing.
  const text = entry
    ? `${entry.name} · ${entry.pending ? (entry.meta ?? '') : 'full film'}`
    : 'Pick a chapter';
  // While the player's duration is 0, the entry's own length stands in for it.
  return (
    <MonitorFoot
      playing={playing}
      disabled={isPreparing || !entry || entry.pending}
      onToggle={() => entry && void monitor.playOrPause(entry)}
      current={current}
      duration={duration || (entry?.duration ?? 0)}
    >
      <span className={entry ? 'caps hm-playing' : 'hm-playing'}>{text}</span>
    </MonitorFoot>
  );
};

/**
 * Subscribes to the playback by itself, so that the passing time does not render the whole window
 * again.
 */
const Played = ({ monitor }: { monitor: ChapterMonitor }) => (
  <PlayedShare {...useStore(monitor.player.playback)} />
);

/**
 * One array for all renders: useOwnFiles starts its look again for each new array, so a fresh []
 * would make it look without end.
 */
const NO_FILES: SourceFile[] = [];

/** The picture of a chapter's film, or of its recordings one after another. */
const Picture = ({ monitor, entry }: { monitor: ChapterMonitor; entry: ChapterMonitorEntry }) => {
  const { id, videoUrl, sourceUrls = [], sourceDurations = [], duration = 0 } = entry;
  const { loading, waitingId } = useStore(monitor.state);
  const areOwn = useOwnFiles(entry.sourceFiles ?? NO_FILES);
  // Reads the entry of the latest render, so the effect below runs for a new answer only and not
  // for each new entry object.
  const miss = useEffectEvent(() => monitor.fail(entry));
  // Null, while nobody has looked yet, is no failure: only false is.
  useEffect(() => {
    if (areOwn === false) miss();
  }, [areOwn]);
  // The wait is cleared before the toggle, so that it counts once: another run of this effect
  // finds null and does not pause what has just begun.
  useEffect(() => {
    if (!videoUrl || !areOwn || waitingId !== id) return;
    monitor.state.setState({ waitingId: null });
    monitor.player.toggle();
  }, [monitor, id, videoUrl, areOwn, waitingId]);
  if (!videoUrl || !areOwn) return null;
  // Recordings are paired with their lengths by place: urls [a, b] with durations [4, 6] play a
  // for 4 and b for 6 seconds. Without recordings the film itself is the one file.
  const files =
    sourceUrls.length > 0
      ? sourceUrls.map((url, place) => ({ url, duration: sourceDurations[place] }))
      : [{ url: videoUrl }];
  // Another id or loading gives another key, and React then mounts a new video instead of reusing
  // the old one.
  return (
    <FilmVideo
      key={`${id} ${loading}`}
      player={monitor.player}
      files={files}
      length={duration}
      preload="metadata"
      onError={() => monitor.fail(entry)}
    />
  );
};

/** Plays the chosen chapter above the movie's cards. */
export const ChapterMonitorWindow = ({ monitor, entry }: Props) => {
  const error = useStore(monitor.state, (state) => state.error);
  return (
    <Monitor
      place={monitor.place}
      title={entry ? `MONITOR · ${entry.name.toUpperCase()}` : 'MONITOR · PREVIEW'}
      played={<Played monitor={monitor} />}
      foot={<Foot monitor={monitor} entry={entry} />}
      actions={entry && !entry.pending && <WaysOut entry={entry} />}
    >
      {entry && <Picture monitor={monitor} entry={entry} />}
      {error && (
        <p className="hm-monitor-error" role="status">
          {error} <RelinkButton of={monitor.state} />
        </p>
      )}
    </Monitor>
  );
};
