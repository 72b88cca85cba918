/*
 * Joins the footage and sections of a wedding's films into one library and hands it out again to
 * films and chapters. mergeFootageLibrary builds the library, filesInSections picks from it, and
 * mergeSharedFiles brings the picked files into a list. shareLibraryFootage does this for the
 * montage, Live and camera forms of a chapter, and switchChapterEngine carries footage between the
 * first two. Each form remembers the paths it was offered, so that removed files stay away. Forms
 * already made are left alone, and unchanged input is returned as the same object, which callers
 * rely on to see that nothing happened.
 */
import type { FootageFile } from '../../../common/films/footage.ts';
import type { StoredDupScan } from '../../../common/films/footage-scan.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { FlowLike } from '../../../common/projects/flow-like.ts';
import type {
  ChapterEngine,
  FullMovieChapter,
  LivePart,
  MulticamCamera,
  MulticamPart,
} from '../../../common/projects/full-movie-project.ts';
import {
  footageSignature,
  isDupScanComplete,
  normalizeDupScan,
  signatureEntries,
} from '../../film/model/scan-records.ts';
import { baseName } from '../../shared/base-name.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { mapSame, withChanges } from '../../shared/keep-identity.ts';
import { addDetectedCameras, detectCamerasFromFolders, MAX_CAMERAS } from './cameras.ts';
import { filesWithTags, footageOf, latestTagsByPath } from './footage-tags.ts';
import { foundSince, withoutMoved } from './moved-footage.ts';
import { mergeSectionLists, styleLevel } from './section-styles.ts';

/** One wedding's footage, shared by every film that is made of it. */
export interface FootageLibrary {
  files: FootageFile[];
  sections: (Section & { label: string; fileCount: number })[];
}

/**
 * Ids are normalized on the way, so files tagged with an old section id are found under the
 * current one.
 */
export const filesInSections = (flow: FlowLike, sections: Section[]): FootageFile[] =>
  filesWithTags(
    flow,
    sections.map(({ id }) => id),
    normalizeSectionId,
  );

export const mergeFootageLibrary = (flows: FlowLike[]): FootageLibrary => {
  // Tags are settled across all flows first, because the merge below lets the last flow win field
  // by field, which would make a tag depend on the order of the flows.
  const remembered = latestTagsByPath(flows);
  const sections = new Map<string, Section & { label: string }>();
  const files = new Map<string, FootageFile>();
  for (const flow of flows) {
    for (const section of flow.sections ?? []) {
      const id = normalizeSectionId(section?.id);
      const known = sections.get(id);
      // A section replaces the known one unless its style level is lower, so at equal level the
      // later flow wins. Sections without a usable id are skipped.
      if (!id || (known && styleLevel(section) < styleLevel(known))) continue;
      sections.set(id, { ...section, id, label: section.label || section.name || id });
    }
    // Fields that the later record lacks survive from the earlier one, such as a duration that one
    // film alone has measured.
    for (const file of footageOf(flow)) files.set(file.path, { ...files.get(file.path), ...file });
  }
  // Moved clips are folded before counting, or a clip listed under its old and its new place would
  // count twice in fileCount.
  const tagged = withoutMoved([...files.values()]).map((file) => {
    const known = remembered.get(file.path);
    return known ? { ...file, ...known, tag: normalizeSectionId(known.tag) || null } : file;
  });
  return {
    files: tagged,
    sections: [...sections.values()].map((section) => ({
      ...section,
      fileCount: tagged.filter(({ tag }) => tag === section.id).length,
    })),
  };
};

/** Nobody has tagged it in the film that it comes to: the film's own files still get their proposals. */
const taggedElsewhere = (file: FootageFile): FootageFile =>
  file.tag ? { ...file, rememberedTag: file.tag } : file;

/**
 * Brings a wedding's files into a film's list. Each is offered once, so that a file that was taken
 * out stays out: `offered` remembers them and is changed in place.
 */
export const mergeSharedFiles = (
  current: FootageFile[],
  shared: FootageFile[],
  offered: Set<string>,
): FootageFile[] => {
  // Entries without a path are dropped, and of two with the same path the later one counts.
  const sharedByPath = new Map(
    shared.filter((file) => file?.path).map((file) => [file.path, file]),
  );
  // The film's own paths are brought up to date before anything is compared: a clip it lists under
  // day that has since been found in archive must match the shared archive entry instead of being
  // added again.
  const moved = foundSince(current, shared);
  const own = mapSame(current, (file) => {
    const path = moved.get(file?.path);
    return path ? { ...file, path } : file;
  });
  const tagged = mapSame(own, (file) => {
    const source = sharedByPath.get(file?.path);
    // A tag of the film's own wins, and so does a tag the user has cleared, which leaves
    // tagTouched set.
    if (!source?.tag || file.tag || file.tagTouched) return file;
    const { tag, taggedAt } = source;
    // The film's own fields override the shared record, except for the tag and its time, which
    // come from the shared one.
    return taggedElsewhere({ ...source, ...file, tag, taggedAt });
  });
  // Built from the updated paths, not from current, for the same reason.
  const present = new Set(own.map((file) => file?.path));
  // Another film may still call a clip by where it lay before its folder was found.
  const there = new Set(withoutMoved([...own, ...sharedByPath.values()]));
  // Earlier places count too: a clip removed while it lay in day stays out after it has moved to
  // archive.
  const wasOffered = ({ path, earlierPaths = [] }: FootageFile): boolean =>
    [path, ...earlierPaths].some((place) => offered.has(place));
  const added = [...sharedByPath.values()]
    .filter((file) => there.has(file) && !present.has(file.path) && !wasOffered(file))
    .map(taggedElsewhere);
  // Must come after the filter above has run, or each new file would already count as offered and
  // none would be added.
  for (const path of sharedByPath.keys()) offered.add(path);
  // Without additions the array from mapSame goes back, which is current itself when no file
  // changed; switchChapterEngine compares by identity to decide whether a result still holds.
  return added.length > 0 ? [...tagged, ...added] : tagged;
};

/** The user asked for the wedding's files again. */
export const reofferSharedFiles = (
  current: FootageFile[],
  shared: FootageFile[],
  offered: Set<string>,
): FootageFile[] => {
  const paths = new Set(shared.map((file) => file?.path));
  // Forgetting the offers lets files that were taken out pass the filter in mergeSharedFiles once
  // more.
  for (const path of paths) offered.delete(path);
  // A cleared tag would block the shared one through tagTouched, so the mark is lifted for files
  // that are shared again. Files with a tag keep theirs.
  const untouched = mapSame(current, (file) =>
    !file.tag && file.tagTouched && paths.has(file.path)
      ? withChanges(file, { tagTouched: false })
      : file,
  );
  return mergeSharedFiles(untouched, shared, offered);
};

const pathsOf = (files: FootageFile[] | null | undefined): string[] =>
  (files ?? []).filter((file) => file?.path).map(({ path }) => path);

/** Older parts know only their paths, all of the chapter's own section. */
const liveFootage = (live: LivePart, sectionId: string | undefined): FootageFile[] =>
  live.footage ??
  (live.files ?? []).map((path) => ({
    path,
    name: baseName(path),
    tag: live.excludedFiles?.includes(path) ? null : (sectionId ?? null),
    tagTouched: true,
  }));

/**
 * Used when a chapter has no cameras yet, as the list that detected ones are added to.
 */
export const DEFAULT_CAMERAS: MulticamCamera[] = [
  { id: 'a', name: 'Camera A', role: 'primary', files: [] },
  { id: 'b', name: 'Camera B', role: 'wide', files: [] },
];

const shareIntoMulticam = (
  multicam: MulticamPart | null | undefined,
  footage: FootageFile[],
): MulticamPart | null | undefined => {
  // A camera film that is finished or handed to the cloud keeps the cameras it was made of.
  if (multicam?.result || multicam?.cloudId || multicam?.cloudJobId) return multicam;
  const offered = new Set(multicam?.sharedOfferedPaths);
  // To find cameras in a whole wedding's folders takes long.
  if (footage.every(({ path }) => offered.has(path))) return multicam;
  // Paths offered before are removed from each camera, and a camera left without files is no
  // camera to add.
  const detected = detectCamerasFromFolders(footage)
    .map((camera) => ({ ...camera, files: camera.files.filter((path) => !offered.has(path)) }))
    .filter(({ files }) => files.length > 0);
  if (detected.length === 0) return multicam;
  const known = multicam?.cameras?.length ? multicam.cameras : DEFAULT_CAMERAS;
  const cameras = addDetectedCameras(known, detected);
  // Too many cameras means that none is taken. The paths are not noted as offered either, so the
  // next run tries them again.
  if (cameras.length > MAX_CAMERAS) return multicam;
  for (const path of detected.flatMap(({ files }) => files)) offered.add(path);
  return { ...multicam, cameras, sharedOfferedPaths: [...offered] };
};

/** The first list that says anything. */
const firstFilled = (...lists: (Section[] | null | undefined)[]): Section[] =>
  lists.find((list) => list?.length) ?? [];

export const shareLibraryFootage = (
  chapter: FullMovieChapter,
  defaultSections: Section[],
  library: FootageLibrary,
): FullMovieChapter => {
  const live = chapter.live ?? {};
  // The first filled list is used: the montage's sections, then Live's, then the defaults.
  const sections = firstFilled(chapter.flow?.sections, live.sections, defaultSections).map(
    (section): Section => {
      const id = normalizeSectionId(section.id);
      const known = library.sections.find((candidate) => candidate.id === id);
      // The library's style applies unless the chapter's own has a higher level; the chapter's
      // start and end are kept in either case.
      if (!known || styleLevel(known) < styleLevel(section)) return section;
      return { ...section, ...known, start: section.start, end: section.end };
    },
  );
  const shared = filesInSections(library, sections);
  if (shared.length === 0) return chapter;

  const flowFiles = chapter.flow?.files ?? [];
  // A chapter that has no record of offers yet starts from the files it holds.
  const offered = new Set(chapter.sharedOfferedPaths ?? pathsOf(flowFiles));
  // What came to the clips of a film that is there, or on its way, would have it made anew.
  const isMade = Boolean(chapter.flow?.review || chapter.flow?.cloudJobId);
  // For a film that is made, offered stays as it was, so the new files are still open to be
  // offered later.
  const files = isMade ? flowFiles : mergeSharedFiles(flowFiles, shared, offered);

  const liveOffered = new Set(live.sharedOfferedPaths ?? live.files);
  const known = liveFootage(live, sections[0]?.id);
  // A finished Live film keeps its recordings, as its result was made from them.
  const footage = live.result ? known : mergeSharedFiles(known, shared, liveOffered);

  // Cameras are looked for in the montage's files after merging, not in the whole shared list, so
  // clips that the user took out do not return as cameras.
  const multicam = shareIntoMulticam(chapter.multicam, files);
  const result: FullMovieChapter = {
    ...chapter,
    flow: { ...chapter.flow, files, sections },
    live: {
      ...live,
      footage,
      files: pathsOf(footage),
      sections: live.sections ?? sections,
      sharedOfferedPaths: [...liveOffered],
    },
    ...(multicam && { multicam }),
    sharedOfferedPaths: [...offered],
  };
  // The result is always a new object, so equal content has to be traded back for the given
  // chapter; otherwise each run would pass for a change.
  return deepEqual(result, chapter) ? chapter : result;
};

/**
 * Ceremony and party are section ids themselves; other chapters go by their first montage section,
 * and without one their cameras add nothing to the library.
 */
const chapterSectionId = ({ id, flow }: FullMovieChapter): string | undefined =>
  id === 'ceremony' || id === 'party' ? id : flow?.sections?.[0]?.id;

const cameraFootage = (
  chapter: FullMovieChapter,
  ceremonyCameras: MulticamCamera[],
): FlowLike[] => {
  const tag = chapterSectionId(chapter);
  if (!tag) return [];
  // Chapters with engine zaze are filmed by the cameras passed in, so their own camera list is
  // ignored.
  const cameras = chapter.engine === 'zaze' ? ceremonyCameras : (chapter.multicam?.cameras ?? []);
  const files = cameras.flatMap(({ id, name, files: paths, footage }) => {
    const known = new Map(footage?.map((file) => [file.path, file]));
    return (paths ?? []).map((path) => {
      // The camera's list holds bare paths; size and moves come from its footage record, where
      // there is one.
      const { earlierPaths, movedAt, bytes } = known.get(path) ?? {};
      const camera = { cameraId: id, cameraName: name };
      const own = { path, name: baseName(path), ...(bytes && { bytes }), tag, ...camera };
      // Earlier places are passed on together with the time of the move, so that the merge can
      // tell which of two places is the newer.
      return movedAt ? { ...own, earlierPaths, movedAt } : own;
    });
  });
  return [{ files, sections: chapter.flow?.sections ?? [{ id: tag, name: chapter.name }] }];
};

/** `shared`: footage that the chapters' own is joined with. */
export const libraryFromChapters = (
  chapters: FullMovieChapter[],
  ceremonyCameras: MulticamCamera[] = [],
  shared: FlowLike = {},
): FootageLibrary =>
  mergeFootageLibrary([
    shared,
    ...chapters.map(({ flow, intro }) => flow ?? intro ?? {}),
    ...chapters.map(({ live }) => ({
      files: live?.footage,
      submittedFiles: live?.submittedFiles,
      sections: live?.sections,
    })),
    ...chapters.flatMap((chapter) => cameraFootage(chapter, ceremonyCameras)),
  ]);

/** A chapter that is made another way keeps its footage. */
export const switchChapterEngine = (
  chapter: FullMovieChapter,
  engine: ChapterEngine,
): FullMovieChapter => {
  const switched = { ...chapter, engine };
  const flow = chapter.flow ?? {};
  const live = chapter.live ?? {};
  const flowFiles = flow.files ?? [];
  // An empty montage has nothing to carry over, so the Live part then stays as it is.
  if (engine === 'live' && flowFiles.length > 0) {
    const offered = new Set(live.sharedOfferedPaths ?? live.files);
    const known = liveFootage(live, flow.sections?.[0]?.id);
    // Returns known itself when the montage brings neither a new file, a new place nor a new tag;
    // the result below is kept in that case alone.
    const footage = mergeSharedFiles(known, flowFiles, offered);
    switched.live = {
      ...live,
      // A film of other recordings is not this chapter's.
      result: footage === known ? live.result : null,
      footage,
      files: pathsOf(footage),
      sections: mergeSectionLists(live.sections ?? [], flow.sections ?? []),
      sharedOfferedPaths: pathsOf(flowFiles),
    };
  }
  // A null engine is the montage. Its files come first and keep their order; Live recordings that
  // it was not offered before are appended.
  if (engine === null && live.footage?.length) {
    const offered = new Set(flow.sharedOfferedPaths ?? pathsOf(flowFiles));
    switched.flow = {
      ...flow,
      files: mergeSharedFiles(flowFiles, live.footage, offered),
      sections: mergeSectionLists(flow.sections ?? [], live.sections ?? []),
      sharedOfferedPaths: pathsOf(live.footage),
      sharedModeRevision: Date.now(),
    };
  }
  return switched;
};

export const pruneUntaggedFootage = <
  Part extends { files?: string[]; footage?: FootageFile[] | null },
>(
  parts: Part[],
): Part[] =>
  parts.map((part) => {
    // A part without footage records has no untagged files to find, so its files all stay and no
    // footage field is added.
    const footage = part.footage ?? [];
    const untagged = new Set(pathsOf(footage.filter((file) => !file.tag)));
    const files = (part.files ?? []).filter((path) => !untagged.has(path));
    // Footage is cut down to the remaining files, so a record whose path is not in files goes as
    // well, even if it is tagged.
    const kept = new Set(files);
    return {
      ...part,
      files,
      ...(part.footage && { footage: footage.filter(({ path }) => kept.has(path)) }),
    };
  });

/** A scan of another flow that has seen all of these files, the closest one first. */
export const findReusableDupScan = (flows: FlowLike[], files: FootageFile[]) => {
  const signature = footageSignature(files);
  // An exact match counts as 0, otherwise the number of entries in the scan's signature. All
  // candidates contain the wanted files, so a shorter signature means fewer foreign ones: 3
  // entries beat 4.
  const distance = (scan: { signature?: string }) =>
    scan.signature === signature ? 0 : signatureEntries(scan.signature ?? '').length;
  const scans = flows
    .map((flow) => normalizeDupScan(flow.dupScan as StoredDupScan | undefined, flow.files ?? []))
    .filter((scan) => isDupScanComplete(scan, files));
  // The sort works on the fresh array made by filter, so the flows keep their order; of equally
  // close scans the first flow's is taken.
  return scans.sort((a, b) => distance(a) - distance(b))[0] ?? null;
};
