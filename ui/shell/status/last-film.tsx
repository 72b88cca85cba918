/*
 * Shows the film that was exported last, with its still, its name and a button that plays it. The
 * path may be a local file or a web address, so both the name and the way to play are worked out
 * from the path alone.
 */
import { Play } from 'lucide-react';
import { desktopBridge } from '../../bridge.ts';
import { Button } from '../../kit/controls.tsx';
import { FilmStill } from '../../projects/results/film-still.tsx';
import { playFile } from '../../projects/results/reveal.ts';
import { baseName } from '../../shared/base-name.ts';
import { isWebAddress } from '../../shared/local-film.ts';
import { StatusBlock } from './status-column.tsx';

export const filmFileName = (path: string): string => {
  // Cutting at the first question mark drops a query, so '/f/My%20Film.mp4?x=1' ends as 'My
  // Film.mp4'.
  const name = baseName(path.split('?')[0] ?? '');
  try {
    return decodeURIComponent(name);
  } catch {
    // Decoding throws on a percent sign without two hex digits, as in '50% cut.mp4'; such a name
    // is shown undecoded.
    return name;
  }
};

const watch = (path: string): void => {
  const bridge = desktopBridge();
  // Without a desktop bridge a web address does nothing.
  if (!isWebAddress(path)) playFile(path);
  else bridge?.zazeWatch({ url: path }).catch(() => bridge.openExternal(path));
};

/** The last exported film: a still of it, its file's name, and a way to watch it. */
export const LastFilm = ({ path, isDone }: { path: string; isDone: boolean }) => {
  const name = filmFileName(path);
  return (
    <>
      <StatusBlock title="Last Export">
        <Button size="small" onClick={() => watch(path)}>
          <Play aria-hidden="true" />
          Watch
        </Button>
      </StatusBlock>
      <StatusBlock title="Output" data-done={isDone}>
        <figure>
          <FilmStill path={path}>
            <span className="status-no-film">
              <Play aria-hidden="true" />
            </span>
          </FilmStill>
          <figcaption title={name}>{name}</figcaption>
        </figure>
      </StatusBlock>
    </>
  );
};
