import { writeFile } from 'node:fs/promises';
import { parse } from 'node:path';
import type { EditorExportRequest } from '../../common/bridge/timelines.ts';
import { availableDelivery, deliveryBase } from '../deliveries/free-names.ts';
import { publishFile } from '../files/publish.ts';
import { createSlots } from '../tools/slots.ts';

export type TimelineEnding = 'xml' | 'fcpxml';

/** The name under which a film's timeline is delivered; its round may stand in the film's name. */
export const timelineTitle = (
  { name = '', label = 'Highlights', clips }: Pick<EditorExportRequest, 'name' | 'label' | 'clips'>,
  round?: number,
): Promise<string> =>
  deliveryBase({
    projectName: name,
    paths: clips.map(({ file }) => file),
    label,
    round: round ?? /round (\d+)/i.exec(name)?.[1],
  });

/** DaVinci Resolve takes no second timeline of a name: its file has one that is free. */
export const nameInResolve = (file: string): string => parse(file).name;

export const saveTimeline = (path: string, text: string): Promise<void> =>
  publishFile(path, (work) => writeFile(work, text, { flush: true }));

/** Two films written at once would find the same name free. */
const oneByOne = createSlots(1);

/** Answers the path, which no earlier timeline has. */
export const deliverTimeline = (
  folder: string,
  title: string,
  ending: TimelineEnding,
  text: string,
): Promise<string> =>
  oneByOne(async () => {
    const path = availableDelivery(folder, title, ending);
    await saveTimeline(path, text);
    return path;
  });
