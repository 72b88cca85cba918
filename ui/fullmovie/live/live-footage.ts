/*
 * Keeps the clips and sections of a Live chapter in step with the wedding's shared footage, with
 * other films' tags and with the order of filming. `follow` seeds the chapter, takes what is new
 * and then listens to both sides, while `changeFiles` and `changeSections` carry the user's own
 * edits. All of them read the chapter from `part` and write through `change`. `sharedOfferedPaths`
 * remembers which clips were offered before, so that a clip taken out doesn't return.
 */
import type { FootageFile } from '../../../common/films/footage.ts';
import { normalizeSectionId } from '../../../common/films/section-id.ts';
import type { Section } from '../../../common/films/sections.ts';
import type { FlowLike } from '../../../common/projects/flow-like.ts';
import { FLOW_KEY } from '../../../common/projects/storage-keys.ts';
import { chapterKey, createFilmKeys } from '../../film/keys.ts';
import { sectionColor } from '../../film/model/sections.ts';
import {
  type CaptureTimes,
  findCaptureTimes,
  isAnyStamped,
  sortOnceKnown,
} from '../../projects/library/capture-order.ts';
import { findFilmsWith } from '../../projects/library/films-with.ts';
import {
  filesInSections,
  mergeSharedFiles,
  reofferSharedFiles,
} from '../../projects/library/footage-library.ts';
import {
  applyRememberedTags,
  latestTagsByPath,
  preserveTagStamps,
  tagsOfSections,
} from '../../projects/library/footage-tags.ts';
import { earlierPlacesOf, noteMoved } from '../../projects/library/moved-footage.ts';
import { adoptNewerSectionStyles } from '../../projects/library/section-styles.ts';
import { readStored } from '../../shared/stored-json.ts';
import { takeFound } from '../moved-files.ts';
import { noteAdded } from '../sources.ts';
import { followWedding, weddingFootage } from '../wedding-footage.ts';
import {
  filmedIn,
  pathsOf,
  seedLiveChapterFootage,
  withFootage,
  withMovedFiles,
  withOnlySection,
} from './footage-rules.ts';
import type { LiveHost } from './host.ts';

/** A burst of changes is one copy. */
const COPY_AFTER_MS = 300;

/** The footage of a Live chapter, in step with that of the wedding. */
export interface LiveFootage {
  /** `moved`: files that were found elsewhere, by where they were. */
  changeFiles(files: FootageFile[], moved?: ReadonlyMap<string, string>): void;
  changeSections(sections: Section[]): void;
  /** Takes what the wedding has for it, and what its owner's other films remember. */
  follow(): () => void;
}

/** `isBusy`: while the chapter is being made it takes nothing by itself. */
export const createLiveFootage = (host: LiveHost, isBusy: () => boolean): LiveFootage => {
  const { movie, id, part, change } = host;
  const { storage, getUserId } = movie.account;
  const { userScopedKey } = createFilmKeys(storage, getUserId);
  const ownKey = userScopedKey(chapterKey(FLOW_KEY, `${movie.projectId}.live.${id}`));
  const library = () => weddingFootage(movie.record.getState());

  const seed = (): void => {
    const now = part.getState();
    // A chapter with all three was seeded earlier. Where just one is missing, the code below fills
    // that one and keeps the others as they are.
    if (now.footage && now.sections?.length && now.sharedOfferedPaths) return;
    const isKnown = now.footage || now.files;
    // The stored highlights film is consulted only for a chapter that knows neither footage nor
    // files; otherwise its clips could slip into a choice that was already made.
    const highlights = isKnown ? null : readStored<FlowLike>(storage, userScopedKey(FLOW_KEY));
    const footage = seedLiveChapterFootage(now, [library(), highlights ?? {}], id);
    // Chapters of one colour could not be told apart in the wedding's other films.
    const place = movie.record.getState().chapters.findIndex((chapter) => chapter.id === id);
    const own: Section = { id, label: host.name(), color: sectionColor(id, place) };
    change({
      ...withFootage(footage),
      sections: now.sections?.length ? now.sections : [own],
      sharedOfferedPaths: now.sharedOfferedPaths ?? pathsOf(footage),
    });
  };

  // Leaves a chapter alone that has a result or is being prepared, since new clips would no longer
  // match its film.
  const take = (): void => {
    takeFound(movie.record);
    const shared = library();
    const { footage = [], sections = [], sharedOfferedPaths = [], result } = part.getState();
    if (result || isBusy()) return;
    const styled = adoptNewerSectionStyles(sections, shared.sections);
    const offered = new Set(sharedOfferedPaths);
    const merged = mergeSharedFiles(footage, filesInSections(shared, styled), offered);
    // The size is compared too, because `offered` may have grown during the merge although no clip
    // was added. That must be stored, or the same paths would be offered again.
    const isSame = merged === footage && offered.size === sharedOfferedPaths.length;
    if (isSame && styled === sections) return;
    change({ ...withFootage(merged), sections: styled, sharedOfferedPaths: [...offered] });
  };

  const times: CaptureTimes = {};
  // The list as this code last sorted it. It is set before `change`, whose new footage makes the
  // subscription in `follow` call `putInOrder` again; that call then finds its own list and stops.
  let ordered: FootageFile[] | null = null;
  /** Speeches follow each other as they were held, whatever cards they come from. */
  const putInOrder = async (): Promise<void> => {
    const { footage: before = [] } = part.getState();
    if (before === ordered || before.length < 2 || !(await isAnyStamped(before))) return;
    await findCaptureTimes(times, before);
    // Read again after the awaits: sorting the older `before` would undo edits made while the
    // times were looked up.
    const { footage = [], result } = part.getState();
    if (result || isBusy()) return;
    ordered = sortOnceKnown(footage, times);
    if (ordered !== footage) change(withFootage(ordered));
  };

  /** New clips come with the section that another film gave them, where this chapter has it. */
  const remember = async (fresh: FootageFile[]): Promise<void> => {
    // A clip whose tag was touched by hand is skipped even when it has none now, so a deliberate
    // removal stands.
    const untagged = fresh.filter(({ tag, tagTouched }) => !tag && !tagTouched);
    if (untagged.length === 0 || !storage.available) return;
    const films = await findFilmsWith(storage, untagged, ownKey).catch(() => []);
    const { footage = [], sections = [] } = part.getState();
    const known = tagsOfSections(latestTagsByPath(films), sections);
    const tagged = applyRememberedTags(footage, known);
    if (tagged !== footage) change({ ...withFootage(tagged), result: null });
  };

  // The path of every edit to the clips. It moves the stored chapter to the new places first and
  // compares afterwards, so a clip that went from `/1.mp4` to `/new/1.mp4` counts as the same one
  // and the film stays.
  const changeFiles: LiveFootage['changeFiles'] = (files, moved = new Map()) => {
    const now = withMovedFiles(part.getState(), moved);
    const before = new Set(now.files);
    const chosen = withOnlySection(noteMoved(files, moved), now);
    const next = withFootage(preserveTagStamps(now.footage, chosen));
    // Paths and tags are compared in order: a newly read length keeps the result, a reordered or
    // untagged clip drops it.
    const isOther = filmedIn(next) !== filmedIn(now);
    const added = files.filter(({ path, bytes }) => !bytes && !before.has(path));
    if (added.length > 0) void noteAdded(movie.record, pathsOf(added));
    // While it has a film it is offered nothing: a clip that came and went meanwhile would come again.
    const gone = earlierPlacesOf(now.footage ?? [], files);
    const offered = new Set([...(now.sharedOfferedPaths ?? []), ...before, ...gone]);
    const changes = {
      ...{ ...next, sharedOfferedPaths: [...offered] },
      ...(isOther && { result: null }),
    };
    // After a move the whole followed chapter is written, because its result and recorders can
    // name the moved files as well.
    change({ ...(moved.size > 0 && now), ...changes });
    void remember(files.filter(({ path }) => !before.has(path)));
  };

  /** The owner's other films find the chapter's tags there. */
  const keepCopy = (): void => {
    const { footage: files, submittedFiles, sections } = part.getState();
    const copy = { files, submittedFiles, sections, parentProjectId: movie.projectId };
    void storage.writesOf(getUserId()).setChapterFlow(ownKey, JSON.stringify(copy));
  };

  return {
    changeFiles,
    changeSections: (sections) => {
      const { sections: before = [], footage = [], sharedOfferedPaths } = part.getState();
      const known = new Set(before.map((section) => normalizeSectionId(section.id)));
      const added = sections.filter((section) => !known.has(normalizeSectionId(section.id)));
      change({ sections });
      if (added.length === 0) return;
      const offered = new Set(sharedOfferedPaths);
      const files = reofferSharedFiles(footage, filesInSections(library(), added), offered);
      // Stored before `changeFiles`, which reads the offered paths from `part` and adds to them.
      change({ sharedOfferedPaths: [...offered] });
      if (files !== footage) changeFiles(files);
    },
    // The order matters: `take` merges into the sections that `seed` provides, and the first copy
    // should hold the outcome of both.
    follow: () => {
      seed();
      take();
      keepCopy();
      void putInOrder();
      const stopTaking = followWedding(movie.record, take);
      let timer: ReturnType<typeof setTimeout> | undefined;
      let copied = part.getState();
      const stopCopying = part.subscribe((now) => {
        if (now === copied) return;
        // A change of the result counts too: sorting is held back while there is a film, and can
        // be made up for once it is dropped.
        if (now.footage !== copied.footage || now.result !== copied.result) void putInOrder();
        copied = now;
        clearTimeout(timer);
        timer = setTimeout(keepCopy, COPY_AFTER_MS);
      });
      return () => {
        stopTaking();
        stopCopying();
        clearTimeout(timer);
        // The timer may have been cleared with a copy still waiting, so the last state is written
        // at once.
        keepCopy();
      };
    },
  };
};
