import './script.css';
import { MonitorPlay } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react';
import { useStore } from 'zustand';
import type { FootageFile } from '../../../common/films/footage.ts';
import { Dock, DockButton } from '../../kit/dock.tsx';
import type { RevisionNotes } from '../../kit/notes/model/notes.ts';
import { RevisionComposer, type Written } from '../../kit/notes/revision-composer.tsx';
import type { ScriptStore } from '../stored-script.ts';
import { pressKey, showPointed, toggleMonitor } from './actions.ts';
import type { ScriptStatus } from './model/status.ts';
import { createScript, type GivenFilm, type Script } from './script.ts';
import { ScriptWindow } from './script-window.tsx';
import { DocumentaryClipViewer } from './viewer/clip-viewer.tsx';
import { DocumentaryPopupWindow } from './viewer/popup-window.tsx';

export interface DocumentarySidebarProps extends Omit<GivenFilm, 'soundEnabled'> {
  /** Once it is loaded. */
  stored: ScriptStore;
  /** Behind another product nothing plays on. */
  visible: boolean;
  /** Excerpts may be asked for. */
  soundEnabled?: boolean;
  /** Why a film can't be made now. */
  gateError: string;
  /** `lookAgain` has excerpts proposed once more. */
  onStatus: (status: ScriptStatus, lookAgain: () => void) => void;
  /** Others may show its windows, until they get null. */
  onOpen: (script: Script | null) => void;
  /** Reads the sound again. */
  onRetry: () => void;
  preferences: RevisionNotes;
  onPreferencesChange: (change: Partial<Written>) => void;
  /** The clip of the page that the pointer is on, or was last. */
  pointed: FootageFile | null;
  /** The page's clips, above the bar that opens the script's windows. */
  children: ReactNode;
}

/** A clip that the pointer only crosses is not opened. */
const POINTED_MS = 150;

const Launchers = ({ script }: { script: Script }) => {
  const { view } = script;
  const { window, hasMonitor } = useStore(view);
  const launcher = (name: 'clips' | 'request', label: string) => (
    <DockButton
      open={window === name}
      onClick={() => view.setState({ window: window === name ? null : name })}
    >
      {label}
    </DockButton>
  );
  return (
    <Dock className="doc-launchers" role="toolbar" aria-label="Speech editing">
      {launcher('clips', 'Script')}
      {launcher('request', 'Request')}
      <DockButton
        open={hasMonitor}
        title="Monitor"
        aria-label="Show or hide monitor"
        onClick={() => toggleMonitor(script)}
      >
        <MonitorPlay aria-hidden="true" />
      </DockButton>
    </Dock>
  );
};

const Viewer = ({ playing, view }: Script) => {
  const hasMonitor = useStore(view, (shown) => shown.hasMonitor);
  return (
    <div hidden={!hasMonitor}>
      <DocumentaryClipViewer
        clip={useStore(playing.state, ({ clip }) => clip)}
        ready={useStore(playing.state, ({ ready }) => ready)}
        controlRef={playing.control}
        onError={playing.fail}
        onReadyError={playing.failReady}
        onPlaybackChange={(report) => playing.report.setState(report)}
      />
    </div>
  );
};

/** Where it is decided which speech a film opens with. It works in windows of its own. */
export const DocumentarySidebar = ({
  children,
  stored,
  visible,
  soundEnabled = true,
  gateError,
  onStatus,
  onOpen,
  onRetry,
  preferences,
  onPreferencesChange,
  pointed,
  ...film
}: DocumentarySidebarProps) => {
  const [script] = useState(() => createScript(stored));
  const { window } = useStore(script.view);
  const tell = useEffectEvent(onStatus);
  const tellOpen = useEffectEvent(onOpen);
  useLayoutEffect(() => {
    const { map, status, files, types } = film;
    script.give({ map, status, files, types, soundEnabled });
  });
  useEffect(() => script.open((status) => tell(status, script.speech.retry)), [script]);
  useEffect(() => {
    tellOpen(script);
    return () => tellOpen(null);
  }, [script]);
  useEffect(() => {
    if (!visible) script.playing.pause();
  }, [script, visible]);
  useEffect(() => {
    if (!pointed) return;
    const timer = setTimeout(() => showPointed(script, pointed), POINTED_MS);
    return () => clearTimeout(timer);
  }, [script, pointed]);

  const close = () => script.view.setState({ window: null });
  return (
    <>
      {children}
      <Launchers script={script} />
      <DocumentaryPopupWindow
        open={window === 'clips'}
        kind="clips"
        title="Script"
        onClose={close}
        onKeyDown={(event) => pressKey(script, event)}
      >
        <ScriptWindow script={script} gateError={gateError} onRetry={onRetry} />
      </DocumentaryPopupWindow>
      <DocumentaryPopupWindow
        open={window === 'request'}
        kind="request"
        title="Request"
        onClose={close}
      >
        <RevisionComposer embedded value={preferences} onChange={onPreferencesChange} />
      </DocumentaryPopupWindow>
      <Viewer {...script} />
    </>
  );
};
