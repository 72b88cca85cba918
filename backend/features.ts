import type { Feature } from './channels.ts';
import { cameraProbeChannels } from './cloud/camera-probes.ts';
import { downloadChannels } from './cloud/download-channels.ts';
import { proxyChannels } from './cloud/proxy-channels.ts';
import { uploadChannels } from './cloud/upload-channels.ts';
import { deliveryChannels } from './deliveries/delivery-channels.ts';
import { documentaryChannels } from './documentary/documentary-channels.ts';
import { recorderBedChannels } from './documentary/recorder-beds.ts';
import { ceremonyHdRenderChannels } from './full-movie/ceremony-hd-render.ts';
import { ceremonyRecorderChannels } from './full-movie/ceremony-recorders.ts';
import { ceremonyRunChannels } from './full-movie/ceremony-run.ts';
import { ceremonyTimelineBuildChannels } from './full-movie/ceremony-timeline.ts';
import { heldFilmChannels } from './full-movie/held-films.ts';
import { liveChapterChannels } from './full-movie/live-chapters.ts';
import { watchCutChannels } from './full-movie/watch-cut.ts';
import { wholeFilmExportChannels } from './full-movie/whole-film-export.ts';
import { wholeFilmTimelineChannels } from './full-movie/whole-film-timeline.ts';
import { dialogChannels } from './media/dialogs.ts';
import { fileAccessChannels } from './media/file-access.ts';
import { filmstripChannels } from './media/filmstrips.ts';
import { posterChannels } from './media/posters.ts';
import { probeChannels } from './media/probes.ts';
import { scrubChannels } from './media/scrub.ts';
import { waveformChannels } from './media/waveforms.ts';
import { pipelineChannels } from './pipeline/pipeline-channels.ts';
import { movieAndReelProjectChannels } from './projects/movie-and-reel-projects.ts';
import { projectDiskChannels } from './projects/project-disk-channels.ts';
import { draftChannels } from './renders/drafts.ts';
import { hdFilmChannels } from './renders/hd-films.ts';
import { musicBedChannels } from './renders/music-bed.ts';
import { previewChannels } from './renders/previews.ts';
import { songEndingChannels } from './renders/song-ending-analysis.ts';
import { duplicateScanChannels } from './scans/duplicate-scan.ts';
import { soundScanChannels } from './scans/sound-scan.ts';
import { signInChannels } from './sign-in/channels.ts';
import { studioEditChannels } from './studio/studio-edits.ts';
import { studioExportChannels } from './studio/studio-export.ts';
import { studioWindowChannels } from './studio/studio-window.ts';
import { ceremonyTimelineChannels } from './timelines/ceremony-timelines.ts';
import { localCorrectionChannels } from './timelines/local-corrections.ts';
import { openInEditorChannels } from './timelines/open-in-editor.ts';
import { saveTimelineChannels } from './timelines/save-timelines.ts';
import { trainingChannels } from './training/training-channels.ts';
import { deepLinkChannels } from './windows/deep-links.ts';
import { storageWindowChannels } from './windows/storage-window.ts';

/** Every concern that answers channels. */
export const features: Feature[] = [
  deepLinkChannels,
  storageWindowChannels,
  studioWindowChannels,
  studioEditChannels,
  studioExportChannels,
  signInChannels,
  projectDiskChannels,
  movieAndReelProjectChannels,
  uploadChannels,
  proxyChannels,
  cameraProbeChannels,
  downloadChannels,
  dialogChannels,
  fileAccessChannels,
  probeChannels,
  posterChannels,
  filmstripChannels,
  scrubChannels,
  waveformChannels,
  duplicateScanChannels,
  soundScanChannels,
  songEndingChannels,
  draftChannels,
  previewChannels,
  musicBedChannels,
  hdFilmChannels,
  deliveryChannels,
  openInEditorChannels,
  saveTimelineChannels,
  ceremonyTimelineChannels,
  localCorrectionChannels,
  pipelineChannels,
  trainingChannels,
  ceremonyRunChannels,
  watchCutChannels,
  ceremonyHdRenderChannels,
  ceremonyTimelineBuildChannels,
  liveChapterChannels,
  ceremonyRecorderChannels,
  recorderBedChannels,
  documentaryChannels,
  heldFilmChannels,
  wholeFilmExportChannels,
  wholeFilmTimelineChannels,
];
