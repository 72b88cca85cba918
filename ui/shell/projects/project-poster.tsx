import './project-poster.css';
import { Cloud, Play } from 'lucide-react';
import { useMemo } from 'react';
import type { SourceFile } from '../../../common/media/source.ts';
import { useOwnFiles } from '../../media/own-files.ts';
import { PosterTile } from '../../media/posters/poster-tile.tsx';

interface Props {
  /** The clip it shows; without one it stays empty. */
  clip?: SourceFile;
  /** Whether its film can be played, the service has it in hand, or it is still to be made. */
  sign: 'play' | 'cloud' | 'dot';
  /** The film is finished. */
  ready?: boolean;
  /** The film is being made. */
  busy?: boolean;
  /** How far the service is with it, from 0 to 1. */
  progress?: number;
}

/** Another wedding's clip that took its place is no picture of its film, and may be one of the next. */
const ClipPoster = ({ path, bytes, duration }: SourceFile) => {
  const files = useMemo(() => [{ path, bytes, duration }], [path, bytes, duration]);
  return useOwnFiles(files) && <PosterTile path={path} clipId={path} lazy />;
};

export const ProjectPoster = ({ clip, sign, ready = false, busy = false, progress }: Props) => (
  <span
    className="project-poster"
    data-sign={sign}
    data-ready={ready}
    data-busy={busy}
    aria-hidden="true"
  >
    {clip && <ClipPoster {...clip} />}
    <i>
      {sign === 'play' && <Play />}
      {sign === 'cloud' && <Cloud />}
    </i>
    {progress !== undefined && <b style={{ width: `${progress * 100}%` }} />}
  </span>
);
