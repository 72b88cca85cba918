import type { FootageFile } from '../../../../common/films/footage.ts';
import { normalizeSectionId } from '../../../../common/films/section-id.ts';
import { fileKey } from '../../../film/model/file-tags.ts';
import { isAppleDoubleFile } from '../../../media/file-kinds.ts';
import { baseName } from '../../../shared/base-name.ts';
import { deepEqual } from '../../../shared/deep-equal.ts';
import { isSameList } from '../../../shared/is-same-list.ts';
import { nextLocalId } from '../../../shared/local-id.ts';

/** A file of the footage as a pool works with it: all that its host knows of it, and more. */
export interface PoolClip extends FootageFile {
  /** For the life of the page, also when the file moves. */
  id: number;
  duration: number;
  tag: string | null;
  sourceTag: string | null;
}

export const clipOf = (file: FootageFile, id = nextLocalId()): PoolClip => ({
  ...file,
  id,
  name: file.name || baseName(file.path),
  duration: file.duration || 0,
  tag: file.tag ?? null,
  sourceTag: file.sourceTag ?? null,
});

/** The host's records that clips were taken over from: neither is looked at while both stay. */
const origins = new WeakMap<PoolClip, FootageFile>();

const adopt = (file: FootageFile, known: PoolClip | undefined): PoolClip => {
  if (known && origins.get(known) === file) return known;
  const fresh = clipOf(file, known?.id);
  const clip = known && deepEqual(known, fresh) ? known : fresh;
  origins.set(clip, file);
  return clip;
};

/** The host's files as clips. What is known and unchanged comes back itself, the whole list too. */
export const adoptFiles = (clips: PoolClip[], files: FootageFile[]): PoolClip[] => {
  const known = new Map(clips.map((clip) => [fileKey(clip), clip]));
  const seen = new Set<string>();
  const adopted: PoolClip[] = [];
  for (const file of files) {
    const key = fileKey(file);
    const own = known.get(key);
    if (seen.has(key) || (!own && isAppleDoubleFile(file))) continue;
    seen.add(key);
    adopted.push(adopt(file, own));
  }
  return isSameList(clips, adopted) ? clips : adopted;
};

/** Where the files of clips lie now, by where they lay before. */
export const movedPaths = (before: PoolClip[], now: PoolClip[]): Map<string, string> => {
  const known = new Map(before.map(({ id, path }) => [id, path]));
  return new Map(
    now.flatMap(({ id, path }): [string, string][] => {
      const old = known.get(id);
      return old && old !== path ? [[old, path]] : [];
    }),
  );
};

/** Members that a pool decides about: where a clip has none, its host's record loses it. */
const ownMembers = (clip: PoolClip): Partial<FootageFile> => ({
  path: clip.path,
  name: clip.name,
  duration: clip.duration,
  moments: clip.moments?.length ? clip.moments : undefined,
  tag: clip.tag,
  sourceTag: clip.sourceTag,
  tagTouched: clip.tagTouched,
  taggedAt: clip.taggedAt,
  ...(clip.qualityReviewKey && {
    qualityReviewKey: clip.qualityReviewKey,
    qualityOriginalTag: clip.qualityOriginalTag,
    qualityOriginalSourceTag: clip.qualityOriginalSourceTag,
  }),
});

const withoutGaps = <Record extends object>(record: Record): Record =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as Record;

/** What the host gets: its own records with the pool's decisions. */
export const reportClips = (clips: PoolClip[], files: FootageFile[]): FootageFile[] => {
  const hosted = new Map(files.map((file) => [fileKey(file), file]));
  return clips.map((clip) => {
    const file = hosted.get(fileKey(clip));
    if (file && origins.get(clip) === file) return file;
    const { id: _id, ...known } = clip;
    return withoutGaps({ ...(file ?? known), ...ownMembers(clip) });
  });
};

export const isTagged = ({ tag }: Pick<PoolClip, 'tag'>, section: string): boolean =>
  tag !== null && normalizeSectionId(tag) === normalizeSectionId(section);

export const untagged = (clip: PoolClip): PoolClip =>
  clip.tag || clip.sourceTag ? { ...clip, tag: null, sourceTag: null } : clip;

/** A clip that had another tag remembers it. */
export const taggedAs = (clip: PoolClip, section: string): PoolClip =>
  isTagged(clip, section) ? clip : { ...clip, tag: section, sourceTag: clip.tag || clip.sourceTag };
