import { useEffect, useState } from 'react';
import { MOST_SONGS } from '../../film/model/song-list.ts';
import { droppedFilePath } from '../../media/dropped-files.ts';
import { useFlow } from '../flow/context.ts';
import { createSongDesk, DeskContext, type SongDesk } from './song-desk.ts';
import { MusicTimeline } from './timeline/music-timeline.tsx';

const SONG_FILE = /\.(mp3|wav|m4a|aac|flac|ogg)$/i;

/** Songs may be dropped anywhere in the window. */
const listenToDrops = (desk: SongDesk, countSongs: () => number): (() => void) => {
  const hasRoom = () => countSongs() < MOST_SONGS;

  const over = (event: DragEvent) => {
    if (!event.dataTransfer?.types.includes('Files') || !hasRoom()) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'copy';
  };
  const drop = (event: DragEvent) => {
    const paths = Array.from(event.dataTransfer?.files ?? [], (file) => droppedFilePath(file));
    const song = paths.find((path) => SONG_FILE.test(path));
    if (!song || !hasRoom()) return;
    event.preventDefault();
    desk.put(countSongs(), song);
  };

  window.addEventListener('dragover', over);
  window.addEventListener('drop', drop);
  return () => {
    window.removeEventListener('dragover', over);
    window.removeEventListener('drop', drop);
  };
};

/** The first step: one or two songs, as the film will play them. */
export const SongPage = ({ visible }: { visible: boolean }) => {
  const flow = useFlow();
  const [desk] = useState(() => createSongDesk(flow));

  useEffect(() => desk.open(), [desk]);
  useEffect(() => {
    if (visible) return listenToDrops(desk, () => flow.film.getState().songs.length);
    desk.player.pause();
  }, [desk, flow, visible]);

  return (
    <DeskContext value={desk}>
      <MusicTimeline />
    </DeskContext>
  );
};
