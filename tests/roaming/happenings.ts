/*
 * Builds the actions that take the ground from under whoever works: the program ends, its window
 * reloads, the drive or the service goes. Those that leave and return run through comesBack, which
 * asks the player what it sees before and after and demands the same. The loss of the drive or the
 * service is left standing without a check, so that later work meets it, until the last action in
 * the list mends it.
 */
import { strict as assert } from 'node:assert';
import type { Action, Player, World } from './engine.ts';

/** To what films need. */
export const HAPPENED = ['The drive is unplugged', 'The service is away', 'All is there again'];
/**
 * Taken by place from HAPPENED: a text that moves there gives its action another name, and a
 * missing one leaves it empty.
 */
export const [UNPLUGGED = '', SILENT = '', RECONNECTED = ''] = HAPPENED;
/** Late with its list of jobs. */
export const STARTED = 'Start while the service is slow';

/** What happens to people, whatever they work on. */
export const happeningsTo = <Known extends object>({
  look,
  goOn,
}: Player<Known>): Action<Known>[] => {
  /** What the screen showed before, it shows after. */
  const comesBack = async (world: World<Known>, leave: () => Promise<void>): Promise<void> => {
    // The order matters: goOn follows leave, because leaving can end on another screen than the
    // one that was looked at, and the two looks would not compare.
    const before = await look(world);
    await leave();
    await goOn(world);
    assert.deepEqual(await look(world), before);
  };

  return [
    {
      name: 'Quit and start',
      often: 0.25,
      act: async (world) => {
        await comesBack(world, async () => {
          await world.desk.quit();
          await world.desk.start();
        });
        return 'Quit Tovix and started it again';
      },
    },
    {
      name: 'Kill and start',
      often: 0.25,
      act: async (world) => {
        await comesBack(world, async () => {
          await world.desk.kill();
          await world.desk.start();
        });
        return 'The computer went off, and Tovix was started again';
      },
    },
    {
      name: 'Load the window again',
      often: 0.25,
      act: async (world) => {
        await comesBack(world, async () => {
          await world.desk.page.reload();
        });
        return 'Loaded the window again';
      },
    },
    {
      name: 'Log out and in',
      often: 0.25,
      act: async (world) => {
        await comesBack(world, async () => {
          await world.desk.logOut();
          await world.desk.signIn();
        });
        return 'Logged out and in again';
      },
    },
    {
      name: STARTED,
      often: 0.25,
      act: async (world) => {
        const { desk } = world;
        await comesBack(world, async () => {
          await desk.quit();
          // Held between quit and start, so that it is in place before the new start. It is
          // released only after comesBack, which means that the screen has to be the same while
          // the list is still missing.
          await desk.control('hold', { path: '/jobs' });
          await desk.start();
        });
        await desk.control('release', { path: '/jobs' });
        return 'Started Tovix again; the service sent its list of jobs late';
      },
    },
    {
      name: UNPLUGGED,
      often: 0.25,
      act: async ({ desk }) => {
        desk.takeDrive();
        return 'The drive with the footage was unplugged';
      },
    },
    {
      name: SILENT,
      often: 0.25,
      act: async ({ desk }) => {
        await desk.stopService();
        return 'The service does not answer any more';
      },
    },
    {
      name: RECONNECTED,
      often: 4,
      anytime: true,
      isPossible: ({ desk }) => desk.isCutOff(),
      act: async ({ desk }) => {
        await desk.reconnect();
        return 'The drive and the service are there again';
      },
    },
  ];
};
