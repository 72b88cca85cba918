import { createStore, type StoreApi } from 'zustand/vanilla';
import type { SpeechClip } from '../../../common/films/documentary.ts';
import { desktopBridge } from '../../bridge.ts';
import { resolveMediaUrl } from '../../media/media-address.ts';
import { createKeptAnswers } from '../../shared/kept-answers.ts';
import { createRuns } from '../../shared/latest-run.ts';
import { clipRanges, clipSpeechDuration } from '../model/clips.ts';
import type { ScriptClip } from './model/changes.ts';
import type { ViewerControl } from './viewer/clip-viewer.tsx';
import type { ViewerClip, ViewerReport } from './viewer/model/viewer-clip.ts';

interface PlayingState {
  clip: ViewerClip | null;
  /** Id of the clip whose preview is being made. */
  loading: string | null;
  notice: string;
}

/** The clip that is heard, of the script or of the transcript. */
export interface Playing {
  state: StoreApi<PlayingState>;
  report: StoreApi<ViewerReport>;
  /** Filled by the viewer. */
  control: { current: ViewerControl | null };
  load(clip: ScriptClip, autoplay: boolean): Promise<void>;
  /** Begins to make the preview of what may be played next. */
  prepare(clip: SpeechClip): void;
  unload(): void;
  /** The viewer could not play what it was given. */
  fail(): void;
}

const SILENCE: ViewerReport = { id: null, path: null, playing: false, time: null };

export const createPlaying = (): Playing => {
  const state = createStore<PlayingState>(() => ({ clip: null, loading: null, notice: '' }));
  const report = createStore<ViewerReport>(() => SILENCE);
  const control: Playing['control'] = { current: null };
  const runs = createRuns();
  const previews = createKeptAnswers<string>();
  let loads = 0;

  const loadClipPreview = (clip: SpeechClip): Promise<string> => {
    const { path: file, audioPath: audioFile } = clip;
    const ranges = clipRanges(clip);
    return previews(JSON.stringify([file, audioFile, ranges]), async () => {
      const path = await desktopBridge()?.documentaryPreview({ file, audioFile, ranges });
      const url = path && (await resolveMediaUrl(path));
      if (!url) throw new Error('Clip unavailable.');
      return url;
    });
  };

  const fail = () => state.setState({ loading: null, notice: 'Clip unavailable.' });

  const load: Playing['load'] = async (clip, autoplay) => {
    const still = runs.begin();
    const { clip: before } = state.getState();
    // What is still to start must not be heard beside the next clip.
    const held = before && { ...before, autoplay: false };
    state.setState({ clip: held, loading: clip.id, notice: '' });
    try {
      const url = await loadClipPreview(clip);
      if (!still()) return;
      const { ranges, start, end, ...rest } = clip;
      const preview: ViewerClip = {
        ...{ ...rest, url, audioUrl: null, autoplay, playToken: ++loads },
        ...{ sourceRanges: clipRanges(clip), start: 0, end: clipSpeechDuration(clip) },
      };
      state.setState({ clip: preview, loading: null });
    } catch (error) {
      if (!still()) return;
      console.warn('[documentary] a clip has no preview', error);
      fail();
    }
  };

  return {
    ...{ state, report, control, load, fail },
    prepare: (clip) => void loadClipPreview(clip).catch(() => {}),
    unload: () => {
      runs.drop();
      state.setState({ clip: null, loading: null });
    },
  };
};
