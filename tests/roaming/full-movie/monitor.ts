/*
 * Plays chapters in the monitor and checks what is seen there: the colour of the picture for a
 * finished chapter, and a new video source for the ceremony while an export runs. Both actions go
 * through `watch`, which returns once the clock in the viewer's foot has passed zero, and both
 * close the monitor at the end. Tiles, pills and chapters are matched by position alone, so an
 * index found in one list is used in the others.
 */
import { strict as assert } from 'node:assert';
import { join } from 'node:path';
import { readColourShots } from '../../../scripts/sample/colour-clips.ts';
import type { Action } from '../engine.ts';
import { canExportCeremony, ceremonyOf, deliver } from './films.ts';
import type { Known, World } from './movies.ts';
import { comeBack, isOnScreen, look, openOf, pills } from './page.ts';

const dockOf = ({ desk }: World) => desk.page.getByRole('complementary', { name: 'Chapters' });
export const tilesOf = (world: World) => dockOf(world).locator('.vel-dockround');
/** The highlights, which stay behind the movie, have one as well. */
const viewerOf = ({ desk }: World) =>
  desk.page.locator('.vel-boardviewer').filter({ visible: true });
/**
 * Only a visible viewer matches, so with the monitor closed this finds nothing and `isVisible` on
 * it answers false.
 */
export const monitorOf = (world: World) => viewerOf(world).locator('.vel-boardviewerbody');
export const footOf = (world: World) => viewerOf(world).locator('.vel-viewerfoot');

/**
 * The clock's text is split at the colon: “1:05” gives 1 and 5, thus 65 seconds. A part that is
 * absent counts as 0.
 */
const secondsSeen = async (world: World): Promise<number> => {
  const [minutes = 0, seconds = 0] = (await footOf(world).locator('time').innerText())
    .split(':')
    .map(Number.parseFloat);
  return minutes * 60 + seconds;
};

/**
 * `place` is the position of the chapter's tile in the dock. A click on the tile of the chapter
 * that is already shown closes the monitor, so visibility decides whether a second click is
 * needed.
 */
const watch = async (world: World, place: number): Promise<void> => {
  const { until } = world.desk;
  const tile = tilesOf(world).nth(place);
  await comeBack(world);
  await tile.click();
  // It was open with this chapter.
  if (!(await monitorOf(world).isVisible())) await tile.click();
  await footOf(world).getByRole('button', { name: 'Play' }).click();
  await until(async () => (await secondsSeen(world)) > 0, 'a chapter to play');
};

export const closeMonitor = (world: World): Promise<void> =>
  dockOf(world).getByRole('button', { name: 'Monitor' }).click();

/** The chapters' films as they are played above the cards. */
export const monitorActions: Action<Known>[] = [
  {
    name: 'Watch a chapter',
    isPossible: async (world) => (await isOnScreen(world)) && (await pills(world)).includes('Done'),
    act: async (world, { of }) => {
      const movie = openOf(world);
      // Keeps the positions and not the texts: pills of Done, Ready, Done give 0 and 2.
      const places = (await pills(world)).flatMap((pill, place) => (pill === 'Done' ? place : []));
      await watch(world, of(places));
      const picture = join(world.desk.stage.folder, 'watched.png');
      await monitorOf(world).screenshot({ path: picture });
      // Another one may have been finished meanwhile: it takes the place of one that stands still.
      const place = await tilesOf(world).evaluateAll((all) =>
        all.findIndex(({ classList }) => classList.contains('is-active')),
      );
      // The name is looked up from the tile that is active after the picture was taken, not from
      // the one that was clicked. With no active tile the index is -1 and the name stays empty.
      const name = (await look(world))[place]?.name ?? '';
      const [seen] = await readColourShots(picture);
      // A picture in which no colour was read counts as clip -1, and a name without an entry in
      // `colours` gives undefined; both fail here instead of passing unnoticed.
      assert.ok(movie.colours[name]?.includes(seen?.clip ?? -1), `${name} shows ${seen?.clip}`);
      await closeMonitor(world);
      return `${movie.name}: watched ${name}`;
    },
  },
  {
    name: 'Watch the ceremony while it is exported',
    often: 0.5,
    // That of the whole film exports it as well.
    isPossible: async (world) =>
      world.exports.length === 0 &&
      (await canExportCeremony(world)) &&
      // A chapter that is finished takes the monitor once the ceremony has played to its end.
      !(await pills(world)).includes('Processing'),
    act: async (world) => {
      const { page, until } = world.desk;
      const movie = openOf(world);
      const place = movie.chapters.findIndex(({ name }) => name === ceremonyOf(movie)?.name);
      deliver(world);
      await watch(world, place);
      const film = () => monitorOf(world).locator('video.film-video').getAttribute('src');
      // Both are read before the export starts. Afterwards the source must differ and the clock
      // must get past this second, so a film that starts over and stands still at 0 does not pass.
      const [seconds, before] = [await secondsSeen(world), await film()];
      await page.getByRole('button', { name: 'EXPORT', exact: true }).click();
      await until(async () => (await film()) !== before, 'the ceremony in full quality');
      const isGoingOn = async () => (await secondsSeen(world)) > seconds;
      await until(isGoingOn, `the ceremony to go on after ${seconds} s`);
      await closeMonitor(world);
      return `${movie.name}: watched its ceremony while it was exported`;
    },
  },
];
