/*
 * Lets the user give a chapter its song by drop or by file dialog, and shows the name of the
 * present one. Both ways go through the ChapterSong, whose store supplies the reading state and
 * the error, while the name and the analysis state come from the film record.
 */
import { Music } from 'lucide-react';
import { useStore } from 'zustand';
import { Button } from '../../kit/controls.tsx';
import { useFileDrop } from '../../kit/use-file-drop.ts';
import { droppedPaths, isAudioDrop } from '../../media/dropped-files.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { useFilm, useFlow } from '../../veloran/flow/context.ts';
import type { ChapterSong } from './chapter-song.ts';

/** Takes the chapter's song, dropped or chosen. */
export const SongZone = ({ song }: { song: ChapterSong }) => {
  const { music } = useFlow();
  const { isReading, error } = useStore(song.state);
  // Only the first song of the record counts here; without one the zone shows its hint.
  const known = useFilm(({ songs }) => songs[0]);
  const isHearing = useFilm(({ analysisState }) => analysisState === 'running');
  const { isOver, zone } = useFileDrop({
    takes: isAudioDrop,
    onDrop: (dropped) => {
      // Of several dropped files the first is taken, and a drop that yields no path changes
      // nothing.
      const [path] = droppedPaths(dropped);
      if (path) void song.put(path);
    },
  });
  // While a known song is analysed, the button cancels that instead of offering another song.
  return (
    <>
      <div className="hm-intro-song" data-over={isOver} {...zone}>
        <Music aria-hidden="true" />
        <span>{known?.name || 'Drag a song here or choose'}</span>
        {known && isHearing ? (
          <Button onClick={music.cancelAnalysis}>Cancel</Button>
        ) : (
          <Button disabled={isReading} onClick={() => void song.browse()}>
            {known ? 'Change song' : 'Choose song'}
          </Button>
        )}
      </div>
      {error && (
        <p className="hm-file-error" role="alert">
          {sanitizeErrorMessage(error)}
        </p>
      )}
    </>
  );
};
