import '../footage/drop-zone.css';
import { Music } from 'lucide-react';
import { type DragEvent, useState } from 'react';
import { Button } from '../../kit/controls.tsx';
import { PageHead } from '../../kit/page-head.tsx';
import { useDesk } from './song-desk.ts';

/** Stands where there is no song yet, and takes the first one. */
export const FirstSong = () => {
  const { browse } = useDesk();
  const [isOver, setIsOver] = useState(false);
  const over = ({ dataTransfer }: DragEvent) => setIsOver(dataTransfer.types.includes('Files'));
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
        onDragOver={over}
        onDragLeave={() => setIsOver(false)}
        onDrop={() => setIsOver(false)}
      >
        <Music aria-hidden="true" />
        <strong>Drop your song here</strong>
        <span>or click to browse</span>
        <small>MP3 · WAV · M4A</small>
      </button>
    </>
  );
};
