import { Music } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import { useStore } from 'zustand';
import { Button } from '../../kit/controls.tsx';
import { droppedPaths, isAudioDrop } from '../../media/dropped-files.ts';
import { sanitizeErrorMessage } from '../../shared/sanitize-error-message.ts';
import { useFilm, useFlow } from '../../veloran/flow/context.ts';
import type { ChapterSong } from './chapter-song.ts';

/** Takes the chapter's song, dropped or chosen. */
export const SongZone = ({ song }: { song: ChapterSong }) => {
  const { music } = useFlow();
  const { isReading, error } = useStore(song.state);
  const known = useFilm(({ songs }) => songs[0]);
  const isHearing = useFilm(({ analysisState }) => analysisState === 'running');
  const [isOver, setOver] = useState(false);
  const over = (event: DragEvent): void => {
    event.preventDefault();
    const isWanted = isAudioDrop(event.dataTransfer);
    event.dataTransfer.dropEffect = isWanted ? 'copy' : 'none';
    setOver(isWanted);
  };
  const drop = (event: DragEvent): void => {
    event.preventDefault();
    setOver(false);
    const [path] = isAudioDrop(event.dataTransfer) ? droppedPaths(event) : [];
    if (path) void song.put(path);
  };
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: its button does the same */}
      <div
        className="hm-intro-song"
        data-over={isOver}
        onDragOver={over}
        onDragLeave={() => setOver(false)}
        onDrop={drop}
      >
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
