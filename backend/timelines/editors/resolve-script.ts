import type { ReviewMarker } from '../../../common/bridge/timelines.ts';
import { framesAt } from '../timeline-frames.ts';

export interface ResolveTimeline {
  xmlPath: string;
  projectName: string;
  timelineName: string;
  /** Places of the clips on the first picture track that are marked. */
  flagged: number[];
  markers: ReviewMarker[];
  /** The names of Resolve's clip colours, by the clips' places on all picture tracks. */
  clipColors: Record<number, string>;
  fps: number;
}

/** Python reads a text in JSON's form unchanged, so that no name can alter the program. */
const textOf = (value: unknown): string => JSON.stringify(String(value));

const listOf = (items: (string | number)[][]): string =>
  `[${items.map((item) => `(${item.join(', ')})`).join(', ')}]`;

const isPlace = (place: number): boolean => Number.isSafeInteger(place) && place >= 0;

/** The program that brings a timeline into the running DaVinci Resolve and prints how it went. */
export const buildResolvePython = (timeline: ResolveTimeline): string => {
  const frames = framesAt(timeline.fps);
  const colors = Object.entries(timeline.clipColors)
    .map(([place, color]): [number, string] => [Number(place), textOf(color)])
    .filter(([place]) => isPlace(place));
  const markers = timeline.markers.map(({ sec, name, note }) => [
    frames(Number(sec) || 0),
    textOf(name || 'Review'),
    textOf(note ?? ''),
  ]);
  return `import sys
import time
import DaVinciResolveScript as scripting

XML_PATH = ${textOf(timeline.xmlPath)}
PROJECT = ${textOf(timeline.projectName)}
TIMELINE = ${textOf(timeline.timelineName)}
FLAGGED = [${timeline.flagged.map(Number).filter(isPlace).join(', ')}]
CLIP_COLORS = ${listOf(colors)}
MARKERS = ${listOf(markers)}


def finish(result):
    print("TOVIX_RESULT:" + result)
    sys.exit(0)


def connect():
    for _ in range(45):
        resolve = scripting.scriptapp("Resolve")
        if resolve:
            return resolve
        time.sleep(2)
    return None


def color_clip(items, place, color):
    if place >= len(items):
        return
    try:
        items[place].SetClipColor(color)
    except Exception:
        pass


resolve = connect()
manager = resolve.GetProjectManager() if resolve else None
if not manager:
    finish("NOCONNECT")

project = manager.LoadProject(PROJECT) or manager.CreateProject(PROJECT)
if not project:
    finish("NOPROJECT")

timeline = project.GetMediaPool().ImportTimelineFromFile(
    XML_PATH, {"timelineName": TIMELINE, "importSourceClips": True}
)
if not timeline:
    finish("NOIMPORT")
project.SetCurrentTimeline(timeline)

if FLAGGED:
    first_track = timeline.GetItemListInTrack("video", 1) or []
    for place in FLAGGED:
        color_clip(first_track, place, "Rose")

if CLIP_COLORS:
    items = []
    for track in range(1, int(timeline.GetTrackCount("video") or 0) + 1):
        items.extend(timeline.GetItemListInTrack("video", track) or [])
    for place, color in CLIP_COLORS:
        color_clip(items, place, color)

for frame, name, note in MARKERS:
    try:
        timeline.AddMarker(frame, "Sky", name, note, 1)
    except Exception:
        pass

finish("OK")
`;
};
