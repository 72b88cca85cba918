/*
 * Shows a drop zone that is also a button: a dropped file and one chosen in the dialog both become
 * the song at index 0, through the desk taken from the context. It must be rendered inside
 * DeskContext, or useDesk throws.
 */
import '../footage/drop-zone.css';
import { Music } from 'lucide-react';
import { Button } from '../../kit/controls.tsx';
import { PageHead } from '../../kit/page-head.tsx';
import { useFileDrop } from '../../kit/use-file-drop.ts';
import { useDesk } from './song-desk.ts';
import { droppedSong } from './timeline/drops.ts';

/** Stands where there is no song yet, and takes the first one. */
export const FirstSong = () => {
  const { browse, put } = useDesk();
  const { isOver, zone } = useFileDrop({
    onDrop: (dropped) => {
      const song = droppedSong(dropped);
      // A drop in which droppedSong finds nothing leaves the list as it is.
      if (song) put(0, song);
    },
  });
  return (
    <>
      <PageHead title="Add the music" line="One or two songs, as the film will play them.">
        <Button kind="primary" size="large" disabled>
          Continue
        </Button>
      </PageHead>
      <button
        type="button"
        className={`vel-dropzone ${isOver ? 'is-over' : ''}`}
        onClick={() => void browse(0)}
        {...zone}
      >
        <Music aria-hidden="true" />
        <strong>Drop your song here</strong>
        <span>or click to browse</span>
        <small>MP3 · WAV · M4A</small>
      </button>
    </>
  );
};
