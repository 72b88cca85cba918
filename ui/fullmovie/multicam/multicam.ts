/*
 * Binds the parts of one multicam cut, its setup, its making and its exports, and passes their
 * state on through the host's reports. While it is open, a change in any of the four stores runs
 * tell, which looks at readiness, progress and the film in turn. Readiness and the film are
 * compared with what was told last and go out when they differ, while progress goes out on each
 * pass. Closing stops the subscriptions, drops a film pass under way and clears what was told.
 */
import { fileAddress } from '../../media/file-address.ts';
import { deepEqual } from '../../shared/deep-equal.ts';
import { formatClockRounded } from '../../shared/format.ts';
import { createRuns } from '../../shared/latest-run.ts';
import type { ChapterApi, ChapterMonitorEntry } from '../model/hand-over.ts';
import { type Cut, createCut } from './cut.ts';
import { type CutExports, createCutExports } from './exports.ts';
import type { CutHost } from './host.ts';
import { createSetup, type Setup } from './setup.ts';

/** One showing of a cut from several cameras: its setup, its making and its film. */
export interface Multicam extends Pick<CutHost, 'cut' | 'isCeremony' | 'kind'> {
  setup: Setup;
  making: Cut;
  exports: CutExports;
  /** Works, and tells the movie how it stands, until the returned function is called. */
  open(): () => void;
}

/**
 * The plain data of a monitor entry, kept for comparison. The callbacks are left out, since they
 * say nothing about whether the film changed.
 */
type Told = Omit<
  ChapterMonitorEntry,
  'findFullFilm' | 'onOpenEditor' | 'onExport' | 'onCancelExport'
>;

export const createMulticam = (host: CutHost): Multicam => {
  const { cut, reports } = host;
  const making = createCut(host);
  const setup = createSetup(host, making);
  const exports = createCutExports(host);

  /** The movie's user may not see the chapter, where it says what stands in its way. */
  const generate = async (): Promise<void> => {
    // A refusal does not make this reject: it resolves and leaves its reason in the setup's state.
    // The messages are therefore read afterwards and thrown to whoever called api.run.
    await setup.generate();
    const { cameraMessage, recorderMessage } = setup.state.getState();
    const refusal = cameraMessage || recorderMessage;
    if (refusal) throw new Error(refusal);
  };

  let api: ChapterApi | null = null;
  const tellReadiness = (): void => {
    const ready = setup.isReady();
    const isOutdated = making.isOutdated();
    const missing = setup.missing();
    // Before the first report api is null, so api?.ready is undefined, equals no boolean, and the
    // report goes out.
    if (api?.ready === ready && api.isOutdated === isOutdated && api.missing === missing) return;
    api = { ready, run: generate, isOutdated, missing };
    reports.onApi(api);
  };

  const tellProgress = (): void => {
    const { phase, pct, stage } = cut.getState();
    const { upload } = making.state.getState();
    const isRunning = phase === 'running';
    // A result that is still there in the setup phase is a finished film to go back to.
    const isSetUp = phase === 'setup' && cut.getState().result !== null;
    reports.onReport({ backToFilm: isSetUp ? making.backToDone : null });
    reports.onRunning(isRunning);
    const uploadProgress = upload && Number.isFinite(upload.pct) ? upload.pct : null;
    reports.onProgress(isRunning ? { pct, stage, uploadProgress } : null);
  };

  const runs = createRuns();
  let told: Told | null = null;

  /** What plays best: the film in full quality, the copy on this computer, the service's own. */
  const filmUrl = async (): Promise<string | null> => {
    const { result } = cut.getState();
    const { hd, cachedPath } = exports.state.getState();
    const made = hd.phase === 'done' ? hd.outPath : null;
    // A cloud result plays from its export, or else from the cached copy; any other result plays
    // from its own video path.
    const local = result?.cloud ? (made ?? cachedPath) : result?.video;
    if (!local) return exports.freshUrl();
    return fileAddress(local);
  };

  const exportLabel = (): string => {
    const { phase, pct } = exports.state.getState().hd;
    if (phase === 'run') return `${Math.round(pct)}%`;
    return phase === 'done' ? 'SHOW' : 'EXPORT';
  };

  const tellFilm = async (): Promise<void> => {
    // Finding the address can take a while, and another store change may start a newer pass
    // meanwhile. The check after the await keeps an overtaken pass from reporting an old film.
    const still = runs.begin();
    const { result } = cut.getState();
    const videoUrl = result?.video ? await filmUrl().catch(() => null) : null;
    if (!still()) return;
    const duration = result?.duration ?? 0;
    const next: Told | null = videoUrl
      ? {
          id: host.chapter().id,
          name: host.title(),
          videoUrl,
          duration,
          meta: duration ? formatClockRounded(duration) : 'Full film',
          exportLabel: exportLabel(),
        }
      : null;
    // The export's progress counts through its label: 41.6 and 41.7 both read 42%, so the second
    // sends nothing. An export that starts or ends changes the label, which also renews or removes
    // onCancelExport.
    if (deepEqual(next, told)) return;
    told = next;
    const isExporting = exports.state.getState().hd.phase === 'run';
    reports.onMonitor(
      next && {
        ...next,
        findFullFilm: exports.findFullFilm,
        onOpenEditor: exports.openEditor,
        onExport: exports.exportFilm,
        ...(isExporting && { onCancelExport: () => void exports.cancelFilm() }),
      },
    );
  };

  const tell = (): void => {
    tellReadiness();
    tellProgress();
    void tellFilm();
  };

  return {
    cut,
    isCeremony: host.isCeremony,
    kind: host.kind,
    setup,
    making,
    exports,
    open: () => {
      const stops = [
        making.follow(),
        exports.follow(),
        ...[cut, setup.state, making.state, exports.state].map((store) => store.subscribe(tell)),
      ];
      // Subscribers hear of changes only, so the present state is told once by hand.
      tell();
      return () => {
        for (const stop of stops) stop();
        runs.drop();
        // Forgetting both makes the next open() report afresh, even if nothing has changed.
        api = null;
        told = null;
        reports.onApi(null);
        reports.onMonitor(null);
        reports.onReport({ backToFilm: null });
      };
    },
  };
};
