/*
 * Chooses the shots of a film from its music and clips. The music is cut into slots first; then
 * each section places the editor's marked moments, fills its open slots and, where its clips are
 * too few, holds fewer shots for longer instead. Sections are worked through in order, because
 * each one takes account of what the earlier ones already show.
 */
import { arrange } from '../../cutting/arrangement.ts';
import { castSlots, type Shot } from '../../cutting/casting.ts';
import { centreMarks, makeRoomForMarks, placeWanted } from '../../cutting/wanted-moments.ts';
import { type Footage, refuseSection } from '../../footage/job-footage.ts';
import type { Source } from '../../footage/moments.ts';
import type { Fields } from '../../requests/fields.ts';
import { buildContract, type Slot } from '../../songs/cut-map.ts';
import { cutWithinFootage, holdShots, isScarce, stumbles } from './scarce-footage.ts';
import type { SectionClips } from './section-clips.ts';
import type { Soundtrack } from './soundtrack.ts';

export type FilmMaterial = {
  /** Of the job: what the editor marked. */
  settings: Fields;
  music: Soundtrack;
  sections: SectionClips[];
  footage: Footage[];
  sources: Source[];
};

const cutMusic = ({ music, sections, sources }: FilmMaterial): Slot[] => {
  const { duration, rhythm, turns, joins } = music;
  const plan = { song: '', duration, ...rhythm, turns, joins, kinds: {} };
  // The callback runs once for each trial of the section borders, so it must build its slots from
  // the sections it is handed, not from the outer ones of the same name.
  return cutWithinFootage(sections, sources, (sections) => {
    const contract = buildContract({ ...plan, sections, trailingSilence: 0, silences: [] });
    return contract.slots as Slot[];
  });
};

/** A moment for every cut of the music, section by section, in the film's order. */
export const castFilm = async (material: FilmMaterial): Promise<Shot[]> => {
  const { settings, music, sections, footage, sources } = material;
  const slots = cutMusic(material);
  const { beats } = music.rhythm;
  const film: Shot[] = [];
  for (const { id, label, files } of sections) {
    const isOwn = ({ file }: { file: string }) => files.includes(file);
    const own = sources.filter(isOwn);
    const cuts = slots.filter(({ section }) => section === id);
    const inSection = makeRoomForMarks(cuts, own, settings, beats);
    const wanted = await arrange(placeWanted(inSection, own, settings), own, music.strength);
    // Slots are compared by identity: a copied slot would count as open and be filled twice.
    const open = inSection.filter((slot) => wanted.every((shot) => shot.slot !== slot));
    const seen = [...film, ...wanted];
    const cast =
      (await castSlots(
        open,
        own,
        beats,
        seen.map(({ moment }) => moment),
      )) ?? refuseSection(label, footage.filter(isOwn), own);
    const arranged = await arrange([...wanted, ...cast], own, music.strength);
    // What the editor asked for may lie close together.
    const isHeld = isScarce(cast, open, seen) || (wanted.length === 0 && stumbles(arranged));
    const shots = isHeld ? [...wanted, ...holdShots(open, own, { beats, seen })] : arranged;
    film.push(...centreMarks(shots));
  }
  // Marked shots stand before held ones in the list, whatever their time. Callers join the shots
  // in this order and take the end of the last one as the end of the picture.
  return film.sort((a, b) => a.slot.start - b.slot.start);
};
