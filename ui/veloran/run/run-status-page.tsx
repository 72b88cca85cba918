import './run-status-page.css';
import { useStore } from 'zustand';
import { Button, Progress } from '../../kit/controls.tsx';
import { FootageStrip } from '../../kit/footage-strip.tsx';
import { RunTitle } from '../../kit/run-title.tsx';
import { line } from '../../service/request-while-heard.ts';
import { counted } from '../../shared/format.ts';
import {
  PREPARING,
  progressText,
  type RunReport,
  renderPercent,
  runningLine,
  runningTitle,
} from './run-status-text.ts';

interface Props extends RunReport {
  documentary?: boolean;
  songs: { name: string }[];
  files: unknown[];
  sections: unknown[];
  /** Posters of the footage. */
  pictures?: string[];
  /** Back to where a film is asked for. */
  onGenerate?: () => void;
  /** Asks for the film once more, as it was. */
  onStartAgain?: () => void;
  onCancel?: (click: { isTrusted: boolean }) => void;
  onRetry?: () => void;
  /** To the film whose place this one was to take. */
  onBack?: () => void;
}

const UNREADABLE = 'Unable to read the source files';

interface FailureProps {
  title: string;
  error: string;
  onTryAgain?: () => void;
}

const Failure = ({ title, error, onTryAgain }: FailureProps) => (
  <>
    <RunTitle title={title} sub={<span role="alert">{error}</span>} />
    <Button kind="primary" size="large" onClick={onTryAgain}>
      Try again
    </Button>
  </>
);

const Stopped = (props: Props) => {
  const { phase, error, songs, files, sections, onGenerate, onStartAgain, onRetry } = props;
  if (phase === 'processing' || phase === 'render')
    return (
      <Failure
        title={phase === 'render' ? 'Round 1 couldn’t be rendered' : 'Film couldn’t be prepared'}
        error={error || 'The film could not be completed.'}
        onTryAgain={onRetry}
      />
    );
  if (error === UNREADABLE)
    return <Failure title="Upload failed" error={error} onTryAgain={onGenerate} />;
  if (error)
    return (
      <Failure
        title="The film couldn’t be made"
        error={error}
        onTryAgain={onStartAgain ?? onGenerate}
      />
    );
  const summary = [
    songs[0]?.name || 'Song',
    counted(files.length, 'file'),
    counted(sections.length, 'section'),
  ];
  return (
    <>
      <RunTitle title="Ready to build your board" sub={summary.join(' · ')} />
      <Button kind="primary" size="large" onClick={onGenerate}>
        Generate
      </Button>
    </>
  );
};

/** The percentage stands out. */
const ProgressText = ({ text }: { text: string }) => {
  const [share, ...rest] = text.split(/(?= · )/);
  return (
    <span role="status">
      {rest.length > 0 ? <b>{share}</b> : share}
      {rest}
    </span>
  );
};

const BAR_LABELS: Record<string, string> = {
  upload: 'Footage upload progress',
  render: 'Round 1 render progress',
};

/** Every phase has its title, the strip and the bar in the same places. */
const Running = ({ documentary, pictures = [], onCancel, ...report }: Props) => {
  const { phase, pct, stage } = report;
  const isRender = phase === 'render';
  const isMeasured = isRender || phase === 'upload';
  const share = isMeasured ? (isRender ? renderPercent(report) : pct) / 100 : null;
  const text = isMeasured ? progressText(report) : '';
  // A film is rendered on this computer; everything else goes on with the service only.
  const isWaiting = useStore(line, ({ isSilent }) => isSilent) && !isRender;
  return (
    <>
      <RunTitle title={runningTitle(phase)} sub={runningLine(report, documentary)} />
      <FootageStrip pictures={pictures} lit={share ?? 1} />
      {/* Until a file is counted the bar moves: an empty one would look stuck. */}
      <Progress
        label={BAR_LABELS[phase] ?? 'Film progress'}
        value={text === PREPARING ? null : share}
      />
      <footer>
        {isWaiting && <span role="status">Waiting for a connection…</span>}
        {!isWaiting && isMeasured && <ProgressText text={text} />}
        {!isWaiting && !isMeasured && phase !== 'processing' && <span role="status">{stage}</span>}
        {phase === 'upload' && onCancel && (
          <Button size="small" onClick={({ nativeEvent }) => onCancel(nativeEvent)}>
            Cancel
          </Button>
        )}
      </footer>
    </>
  );
};

/** How the making of a film is getting on, or why it stopped. */
export const RunStatusPage = (props: Props) => (
  <div className="run-status" data-running={props.running}>
    {props.running ? <Running {...props} /> : <Stopped {...props} />}
    {!props.running && props.onBack && (
      <Button kind="quiet" onClick={props.onBack}>
        Back to the finished film
      </Button>
    )}
  </div>
);
