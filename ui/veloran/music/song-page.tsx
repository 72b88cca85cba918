import { useEffect } from 'react';
import { desktopBridge } from '../../bridge.ts';
import { Button } from '../../kit/controls.tsx';
import { PageHead } from '../../kit/page-head.tsx';
import { formatMinutesSeconds } from '../../shared/format.ts';
import { useFilm, useFlow } from '../flow/context.ts';
import { withDuration, withoutSong, withSongAt } from '../model/song-list.ts';

export const SongPage = () => {
  const { film, music, steps } = useFlow();
  const songs = useFilm((state) => state.songs);

  useEffect(() => {
    const unknown = songs.filter(({ duration }) => !duration).map(({ path }) => path);
    if (unknown.length === 0) return;
    desktopBridge()
      ?.probeDurations(unknown)
      .then(({ durationsByPath }) => {
        for (const [path, duration] of Object.entries(durationsByPath))
          music.changeSongs(withDuration(film.getState().songs, path, duration));
      })
      .catch(() => {});
  }, [songs, film, music]);

  const add = async () => {
    const path = await desktopBridge()?.selectFile();
    const current = film.getState().songs;
    if (path) music.changeSongs(withSongAt(current, current.length, path), { resetAnalysis: true });
  };

  return (
    <div className="vel-page">
      <PageHead title="Choose your music" line="One or two songs carry the film.">
        <Button
          kind="primary"
          size="large"
          disabled={songs.length === 0 || songs.some(({ duration }) => !duration)}
          onClick={steps.next}
        >
          Continue
        </Button>
      </PageHead>
      {songs.map((song, index) => (
        <p key={song.path}>
          {song.name} · {formatMinutesSeconds(song.duration)}{' '}
          <Button
            size="small"
            onClick={() => music.changeSongs(withoutSong(songs, index), { resetAnalysis: true })}
          >
            Remove
          </Button>
        </p>
      ))}
      {songs.length < 2 && <Button onClick={add}>Add a song</Button>}
    </div>
  );
};
