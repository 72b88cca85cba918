/*
 * Merges the channels and events of each area into two tables, then derives from them the names
 * and signatures that pages see. Names are worked out twice, once by functions at run time and
 * once in types, and the two must agree, or `DesktopBridge` promises methods that go by another
 * name. The areas are merged by spreading, so if two of them used the same name, the later entry
 * would silently replace the earlier.
 */
import type { Channel, Method, PushedEvent } from './define.ts';
import { deliveryChannels } from './deliveries.ts';
import { documentaryChannels } from './documentary.ts';
import { downloadChannels, downloadEvents } from './downloads.ts';
import { fullMovieChannels, fullMovieEvents } from './full-movie.ts';
import { liveChapterChannels, liveChapterEvents } from './live-chapters.ts';
import { mediaChannels, mediaEvents } from './media.ts';
import { pipelineChannels, pipelineEvents } from './pipeline.ts';
import { projectChannels, projectEvents } from './projects.ts';
import { recorderChannels } from './recorders.ts';
import { renderChannels, renderEvents } from './renders.ts';
import { scanChannels, scanEvents } from './scans.ts';
import { shellChannels, shellEvents } from './shell.ts';
import { signInChannels } from './sign-in.ts';
import { studioChannels, studioEvents } from './studio.ts';
import { timelineChannels } from './timelines.ts';
import { trainingChannels } from './training.ts';
import { uploadChannels, uploadEvents } from './uploads.ts';

/** Every channel that the back-end answers. */
export const channels = {
  ...shellChannels,
  ...signInChannels,
  ...projectChannels,
  ...uploadChannels,
  ...downloadChannels,
  ...mediaChannels,
  ...scanChannels,
  ...renderChannels,
  ...deliveryChannels,
  ...timelineChannels,
  ...pipelineChannels,
  ...trainingChannels,
  ...fullMovieChannels,
  ...liveChapterChannels,
  ...recorderChannels,
  ...documentaryChannels,
  ...studioChannels,
};

/** Every event that the back-end pushes to a page. */
export const events = {
  ...shellEvents,
  ...projectEvents,
  ...uploadEvents,
  ...downloadEvents,
  ...mediaEvents,
  ...scanEvents,
  ...renderEvents,
  ...pipelineEvents,
  ...fullMovieEvents,
  ...liveChapterEvents,
  ...studioEvents,
};

export type ChannelName = keyof typeof channels;
export type EventName = keyof typeof events;

export const channelNames = Object.keys(channels) as ChannelName[];
/**
 * The cast drops the entry's own argument and reply types; code that needs them takes them from
 * `Sent` and `Reply`.
 */
export const channelOf = (name: ChannelName): Channel => channels[name] as unknown as Channel;
export const eventOf = (name: EventName): PushedEvent => events[name];

type MethodOf<C> = C extends { readonly types?: { method: infer M extends Method } } ? M : never;
type SentBy<C> = C extends { readonly types?: { sent: infer S extends unknown[] } } ? S : never;
export type PayloadOf<E extends EventName> =
  (typeof events)[E] extends PushedEvent<infer P> ? P : never;

/** What a handler receives and what it must answer. */
export type Sent<C extends ChannelName> = SentBy<(typeof channels)[C]>;
/**
 * The plain answer, without a promise; `PageMethod` adds that for the page's side.
 */
export type Reply<C extends ChannelName> = ReturnType<MethodOf<(typeof channels)[C]>>;

/**
 * Takes one hyphen at a time: 'save-project-sync' is 'save' plus the capitalized result for
 * 'project-sync', which gives 'saveProjectSync'.
 */
type Camel<S extends string> = S extends `${infer Head}-${infer Tail}`
  ? `${Head}${Capitalize<Camel<Tail>>}`
  : S;

/**
 * Agrees with `Camel` as long as single hyphens stand between words; a doubled or trailing hyphen
 * would come out differently in the two.
 */
const camelCase = (name: string): string =>
  name.replace(/-(.)/g, (_dash, letter: string) => letter.toUpperCase());

/** The methods that are not named after their channel; null: pages have none. */
const renamedMethods = {
  'project-disk-chapter-write': 'writeChapterFlow',
  'zaze-state': 'getZazeState',
  'upload-receipt-read': 'readUploadReceipt',
  'upload-receipt-save': 'saveUploadReceipt',
  'ceremony-recorders-prepare': 'prepareCeremonyRecorders',
  'ceremony-recorders-cancel': 'cancelCeremonyRecorders',
  'live-chapter-prepare': 'prepareLiveChapter',
  'live-chapter-cancel': 'cancelLiveChapter',
  'live-chapter-discard-export': 'discardLiveExport',
  'song-ending-analysis': 'detectSongEnding',
  'select-folders': null,
} as const satisfies Partial<Record<ChannelName, string | null>>;

type RenamedMethods = typeof renamedMethods;

/**
 * A null in the table becomes never here, and a mapped type drops a key that is never, so
 * 'select-folders' has no method in `DesktopBridge`.
 */
type MethodName<C extends ChannelName> = C extends keyof RenamedMethods
  ? RenamedMethods[C] extends string
    ? RenamedMethods[C]
    : never
  : Camel<C>;

/**
 * Tests with `in` rather than falling back on null, because null is itself an answer:
 * 'select-folders' must stay without a method and not become 'selectFolders'.
 */
export const methodName = (channel: ChannelName): string | null =>
  channel in renamedMethods ? renamedMethods[channel as keyof RenamedMethods] : camelCase(channel);

/**
 * The prefix goes on before the conversion, so the event's first letter is raised too:
 * 'app-deep-link' becomes 'onAppDeepLink'.
 */
export const subscriptionName = (event: EventName): string => camelCase(`on-${event}`);

/**
 * Only an entry of kind 'request' has its result wrapped in a promise; any other keeps the
 * method's plain return type.
 */
type PageMethod<C extends ChannelName> = (typeof channels)[C] extends infer Entry
  ? MethodOf<Entry> extends (...args: infer Args) => infer Result
    ? (...args: Args) => Entry extends { kind: 'request' } ? Promise<Result> : Result
    : never
  : never;

/**
 * Maps each event to its own name or to never, and the lookup by `EventName` joins these into a
 * union from which never vanishes. An event without `subscription: true` therefore gets no `on…`
 * method.
 */
type Subscribable = {
  [E in EventName]: (typeof events)[E] extends { subscription: true } ? E : never;
}[EventName];

/** What pages see as `desktopBridge`. */
export type DesktopBridge = { [C in ChannelName as MethodName<C>]: PageMethod<C> } & {
  [E in Subscribable as `on${Capitalize<Camel<E>>}`]: (
    callback: (payload: PayloadOf<E>) => void,
  ) => () => void;
} & { getDroppedFilePath: (file: unknown) => string };
