/*
 * Places pictures and sounds on the sequence's frames, fits them to their sources and writes the
 * whole as FCPXML. Source formats are awaited first, because camera sound, clocks and available
 * lengths depend on them. In a film of one layer the pictures form the spine and the sounds are
 * connected to the first of them. A layered film, or one without pictures, hangs everything on a
 * single gap instead.
 */
import type { ExportMedia } from '../../../common/films/export-media.ts';
import { shotStart } from '../../../common/films/shot-start.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';
import { beginOnFrame, closeSeams } from '../slices/seams.ts';
import { markersBetweenClips, type TimelineMarker } from '../slices/timeline-markers.ts';
import { isAudioFile } from '../sources/audio-files.ts';
import { sourceFormats } from '../sources/source-formats.ts';
import { withinSource } from '../sources/within-source.ts';
import { markerXml, type PlacedPiece, pictureXml, soundXml } from './pieces.ts';
import { assetsXml, createFormats, type Source, sourceOf } from './resources.ts';
import { soundTracks, withCameraSound } from './sounds.ts';
import { type SourceSpan, spanIn } from './spans.ts';
import { fcpxmlDocument, gapXml, type Place, spineXml } from './spine.ts';
import { fcpRational, framesOf, frameTime } from './times.ts';

/** A film's pieces as FCPXML, with all that Final Cut Pro can show of them. */

export interface FcpxmlTimeline {
  videoSlices: VideoSlice[];
  audioLanes?: AudioLane[];
  fps?: number;
  name?: string;
  /** Those on clips are told by the clips. */
  markers?: TimelineMarker[];
  /** Stands at moments that are to be looked at again. */
  reviewNote?: string;
}

type Piece = VideoSlice | AudioLane;

/** The chapters of a whole film overlap on tracks of their own. */
const isLayeredFilm = (slices: VideoSlice[]): boolean =>
  slices.some(({ videoTrack }) => videoTrack !== undefined);

const sourcesOf = (
  slices: VideoSlice[],
  lanes: AudioLane[],
  media: ReadonlyMap<string, ExportMedia | null>,
  formatOf: ReturnType<typeof createFormats>['formatOf'],
): Map<string, Source> => {
  // In a layered film, a file that no slice shows is declared as sound only, even if it has a
  // picture.
  const seen = new Set(slices.map(({ file }) => file));
  const files = [...new Set([...slices, ...lanes].map(({ file }) => file))];
  return new Map(
    files.map((file, index) => {
      const facts = media.get(file) ?? null;
      // Without facts about the file, its name decides whether it has a picture.
      const hasPicture = facts ? facts.hasVideo : !isAudioFile(file);
      const isSoundOnly = !hasPicture || (isLayeredFilm(slices) && !seen.has(file));
      const identity = { file, id: `a${index + 1}`, isSoundOnly, ...formatOf(facts) };
      return [file, sourceOf(identity, facts)];
    }),
  );
};

/**
 * The 0 gives an empty list an end, where the maximum of nothing would be minus infinity.
 */
const endOf = (clips: Pick<PlacedPiece<Piece>, 'at' | 'length'>[]): number =>
  Math.max(0, ...clips.map(({ at, length }) => at + length));

export const buildFcpxmlPro = async ({
  videoSlices,
  audioLanes = [],
  fps = 25,
  name = 'Tovix Export',
  markers = [],
  reviewNote = 'Tovix detected a moment to review',
}: FcpxmlTimeline): Promise<string> => {
  const sequence = fcpRational(fps);
  const isLayered = isLayeredFilm(videoSlices);
  const media = await sourceFormats([...videoSlices, ...audioLanes], 'fcp');
  // Lanes added here need sources and tracks too, so this comes before both are worked out.
  const lanes = withCameraSound(videoSlices, audioLanes, media);
  const formats = createFormats(sequence);
  const sources = sourcesOf(videoSlices, lanes, media, formats.formatOf);

  // Start and end are rounded separately and the length is their difference, so pieces sharing a
  // time share a frame: 1.52 to 4 seconds at 25 become frames 38 to 100, 62 long.
  const placeOf = <P extends Piece>(piece: P, track = 0) => ({
    piece,
    track,
    at: framesOf(piece.tlStart, sequence),
    end: framesOf(piece.tlEnd, sequence),
  });
  const clipOf = <P extends Piece>(
    { piece, at, end }: Place & { piece: P },
    isShot = true,
  ): PlacedPiece<P> => {
    const source = sources.get(piece.file) as Source;
    const { srcIn, speed } = beginOnFrame(piece, fps);
    const wanted = { srcIn, length: end - at, speed: speed || 1 };
    // Shots get their start adjusted and kept within the source. Other sounds skip this, since
    // moving their start would shift them against the film.
    if (isShot) {
      const begun = { ...piece, srcIn: shotStart(srcIn, wanted.speed, fps) };
      wanted.srcIn = withinSource(begun, source.media, fps).srcIn;
    }
    return { piece, source, at, ...spanIn(source, sequence, wanted) };
  };
  const hasLength = ({ length }: SourceSpan): boolean => length > 0;
  // Seams are closed before source spans are computed, because closing them can change how many
  // frames a piece has to fill.
  const pictures = closeSeams(videoSlices.map((slice) => placeOf(slice, slice.videoTrack)))
    .map((place) => clipOf(place))
    .filter(hasLength);
  // The camera's own sound goes with its shot, all others lie where they were recorded.
  const sounds = lanes.map((lane) => clipOf(placeOf(lane), lane.muted === true)).filter(hasLength);

  // Left undefined for a layered or pictureless film, which also makes sounds count from the start
  // of the sequence.
  const [host] = isLayered ? [] : pictures;
  const tracks = soundTracks(lanes, fps, isLayered);
  // Tracks are looked up by the lane object itself, so `clipOf` must hand back the same piece and
  // not a copy.
  const heard = sounds.map((clip) =>
    soundXml(clip, { track: tracks.get(clip.piece) ?? 1, host, sequence }),
  );
  // Track 0 becomes lane 1, above the gap that carries the layers. The host, recognised by
  // identity, takes all sounds inside its element.
  const seen = pictures.map((clip, index) => {
    const lane = isLayered ? (clip.piece.videoTrack ?? 0) + 1 : undefined;
    const place = { lane, number: index + 1, sequence, reviewNote };
    return { ...clip, xml: pictureXml(clip, place, clip === host ? heard : []) };
  });

  // A gap includes its first frame but not its end, so a marker on the border of two gaps is
  // written once. Its time counts from the gap's start: frame 110 in a gap from 100 stands at 10.
  const unseen = markersBetweenClips(markers, videoSlices);
  const markersIn = (gap: Pick<Place, 'at' | 'end'>): string[] =>
    unseen
      .map(({ start }) => framesOf(start, sequence))
      .filter((frame) => frame >= gap.at && frame < gap.end)
      .map((frame) => markerXml(frameTime(frame - gap.at, sequence), sequence, reviewNote));

  const pictureEnd = endOf(pictures);
  const end = Math.max(pictureEnd, endOf(sounds));
  const layers = [...seen.map(({ xml }) => xml), ...heard];
  const tail = { at: pictureEnd, end };
  // The tail is added when sound outlasts the pictures, so that the spine reaches the sequence's
  // full length.
  const spine = host
    ? [
        ...spineXml(seen, sequence, markersIn),
        ...(end > pictureEnd ? [gapXml('Music tail', tail, sequence, ...markersIn(tail))] : []),
      ]
    : [gapXml('Tovix Full Movie', { at: 0, end }, sequence, ...layers)];
  // Reading the formats here is late enough: the list was filled while the sources were being
  // made.
  return fcpxmlDocument({
    resources: [
      ...formats.written,
      ...assetsXml(
        sources.values(),
        [...videoSlices, ...lanes].map(({ file, srcIn, tlStart, tlEnd, speed = 1 }) => ({
          file,
          end: srcIn + (tlEnd - tlStart) * speed,
        })),
      ),
    ],
    event: 'Tovix',
    project: name,
    sequence,
    length: end,
    spine,
  });
};
