import type { ReactNode } from 'react';
import { isWebAddress } from '../../shared/local-film.ts';
import { useFileUrl } from './film-source.ts';

interface Props {
  /** A file of this computer, or the service's address. */
  path: string;
  /** Stands there until the film is found. */
  children?: ReactNode;
}

/** A picture of a film: its first ones are often black. */
export const FilmStill = ({ path, children }: Props) => {
  const fileUrl = useFileUrl(isWebAddress(path) ? null : path);
  const url = isWebAddress(path) ? path : fileUrl;
  return url ? <video src={`${url}#t=2`} muted preload="metadata" /> : children;
};
