import { useEffect, useState } from 'react';
import { useFlow } from '../flow/context.ts';
import { createSongDesk, DeskContext } from './song-desk.ts';
import { MusicTimeline } from './timeline/music-timeline.tsx';

/** The first step: one or two songs, as the film will play them. */
export const SongPage = ({ visible }: { visible: boolean }) => {
  const flow = useFlow();
  const [desk] = useState(() => createSongDesk(flow));

  useEffect(() => desk.open(), [desk]);
  useEffect(() => {
    if (!visible) desk.player.pause();
  }, [desk, visible]);

  return (
    <DeskContext value={desk}>
      <MusicTimeline />
    </DeskContext>
  );
};
