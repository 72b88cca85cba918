import type { FootageFile } from '../../common/films/footage.ts';
import type { DiskOperations, FoundFilm } from '../../common/projects/disk-store.ts';
import type { FlowLike } from '../../common/projects/flow-like.ts';
import { fileHolds } from '../files/file-holds.ts';
import { withoutDisk } from './project-media-relink.ts';

/** A film of the owner, and how to read it once its file has turned out to matter. */
export interface StoredFilm {
  name: string;
  file: string;
  read: () => FlowLike | null;
}

type Search = DiskOperations['find-footage'];

/** Nobody else is answered while the films are looked through. */
const LONGEST_WAIT_MS = 10;

const folderOf = (path: string): string =>
  path.slice(0, Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);

/** As it stands in a project's JSON, and in the JSON within the JSON of a page's entry. */
const storedForms = (text: string): string[] => {
  const once = JSON.stringify(text).slice(1, -1);
  return [once, JSON.stringify(once).slice(1, -1)];
};

const tagsOf = (files: FootageFile[] | null | undefined): FootageFile[] | undefined =>
  files
    ?.filter((file) => file?.path)
    .map(({ path, name, bytes, duration, tag, taggedAt, submittedAt, moments }) => ({
      path,
      name,
      bytes,
      duration,
      tag,
      taggedAt,
      submittedAt,
      moments,
    }));

const sentFiles = ({ made, submittedFiles }: FlowLike) => made?.files ?? submittedFiles;

const neededPart = ({
  projectId,
  formerChapter,
  files,
  dupScan,
  ...film
}: FlowLike): FoundFilm => ({
  projectId,
  formerChapter,
  files: tagsOf(files),
  submittedFiles: tagsOf(sentFiles(film)),
  dupScan,
});

/** Most films hold no file from the same folders: their bytes tell, without parsing them. */
export const findFootage = (
  films: StoredFilm[],
  { paths, after = '' }: Search['sent'],
): Search['value'] => {
  const wanted = new Set(paths);
  const folders = new Set(paths.map((path) => withoutDisk(folderOf(path))));
  const marks = [...new Set([...folders].flatMap(storedForms))];

  const look = ({ file, read }: StoredFilm): FoundFilm[] => {
    try {
      if (!fileHolds(file, marks)) return [];
      const film = read();
      const files = [...(film?.files ?? []), ...((film && sentFiles(film)) ?? [])];
      return film && files.some((file) => wanted.has(file?.path)) ? [neededPart(film)] : [];
    } catch {
      return [];
    }
  };

  const until = performance.now() + LONGEST_WAIT_MS;
  const left = films.filter(({ name }) => name > after).sort((a, b) => (a.name < b.name ? -1 : 1));
  const found: FoundFilm[] = [];
  for (const film of left) {
    found.push(...look(film));
    if (performance.now() > until) return { films: found, next: film.name };
  }
  return { films: found, next: null };
};
