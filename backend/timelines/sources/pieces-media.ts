import type { ExportMedia } from '../../../common/films/export-media.ts';
import type { AudioLane, VideoSlice } from '../../../common/films/timeline-slices.ts';

export interface SourceRecord {
  file: string;
  /** Absent where nobody has read the file. */
  exportMedia?: ExportMedia;
}

/** Gives the pieces of a film what is known of their files; each file is read once. */
export const withMedia = async (
  videoSlices: VideoSlice[],
  audioLanes: AudioLane[],
  read: (records: SourceRecord[]) => Promise<SourceRecord[]>,
): Promise<{ videoSlices: VideoSlice[]; audioLanes: AudioLane[] }> => {
  const pieces: SourceRecord[] = [...videoSlices, ...audioLanes];
  const known = await read(pieces.map(({ file, exportMedia }) => ({ file, exportMedia })));
  const media = new Map(known.map(({ file, exportMedia }) => [file, exportMedia]));
  const know = <Piece extends SourceRecord>(piece: Piece): Piece => ({
    ...piece,
    exportMedia: media.get(piece.file),
  });
  return { videoSlices: videoSlices.map(know), audioLanes: audioLanes.map(know) };
};
