/*
 * Draws what is cut from the song and how it fades, with sliders to change both. Trim and fade
 * handles are the same component: it looks up its time and bounds in CUT_HANDLES by name and hands
 * pointer and key presses on to cut-handles.ts. Positions are percentages of the timeline's span,
 * so they follow the width of the page by themselves. Nothing is drawn while the view has no cut,
 * and fades show only when the host listens for them.
 */
import { formatMinutesSeconds } from '../../../shared/format.ts';
import { useEditor, useGiven, useView } from './context.ts';
import { CUT_HANDLES, type CutHandle, dragCut, pressCutKey, resetFade } from './cut-handles.ts';

/**
 * Distance under which the two fade handles count as meeting.
 */
const HANDLE_PIXELS = 12;

interface HandleProps {
  name: CutHandle;
  label: string;
  title: string;
}

const Handle = ({ name, label, title }: HandleProps) => {
  const editor = useEditor();
  const span = useView((view) => view.timeline().span);
  const cut = useView((view) => view.cut());
  const secondsPerPixel = useView((view) => view.secondsPerPixel());
  const disabled = useGiven((given) => given.disabled);
  // Stays below the hooks: React needs the same hooks in the same order at each render, with a cut
  // or without.
  if (!cut) return null;
  const isFade = name === 'in' || name === 'out';
  // Seconds between the fade handles, turned into pixels: 20 s and 25 s at 0.5 s per pixel are 10
  // apart, less than 12, so the out handle is marked as below.
  const apart = (CUT_HANDLES.out.timeOf(cut) - CUT_HANDLES.in.timeOf(cut)) / secondsPerPixel;
  const time = CUT_HANDLES[name].timeOf(cut);
  const [least, most] = CUT_HANDLES[name].boundsIn(cut, span);
  return (
    <div
      role="slider"
      className="sections-handle"
      data-handle={name}
      // Where the fades meet, both can still be grabbed.
      data-below={name === 'out' && apart < HANDLE_PIXELS}
      tabIndex={disabled ? undefined : 0}
      aria-label={label}
      aria-disabled={disabled}
      aria-valuemin={least}
      aria-valuemax={most}
      aria-valuenow={time}
      aria-valuetext={formatMinutesSeconds(time)}
      title={title}
      style={{ left: `${(time / span) * 100}%` }}
      onPointerDown={(press) => dragCut(editor, press, name)}
      onKeyDown={(press) => pressCutKey(editor, press, name)}
      onDoubleClick={isFade ? () => resetFade(editor, name) : undefined}
    />
  );
};

/** On the rail, under those on the song. */
export const RailTrimHandles = () => (
  <>
    {(['start', 'end'] as const).map((edge) => (
      <Handle
        key={edge}
        name={edge}
        label={`Trim song ${edge} from sections`}
        title={`Trim song ${edge}`}
      />
    ))}
  </>
);

/** What is cut away from the song, how it is faded, and the handles for both. */
export const CutHandles = () => {
  const span = useView((view) => view.timeline().span);
  const cut = useView((view) => view.cut());
  const canFade = useGiven(({ onSongFades }) => onSongFades !== undefined);
  if (!cut) return null;
  // Seconds serve directly as x in the envelope, whose viewBox is as wide as the span. Its y runs
  // downwards, so a fade-in climbs from 94 to 22.
  const { start, end, fadeIn, fadeOut } = cut;
  const percent = (seconds: number) => `${(seconds / span) * 100}%`;
  return (
    <>
      <i className="sections-excluded" style={{ left: 0, width: percent(start) }} />
      <i className="sections-excluded" style={{ left: percent(end), right: 0 }} />
      {canFade && (
        <svg
          className="sections-envelope"
          viewBox={`0 0 ${span} 100`}
          preserveAspectRatio="none"
          aria-hidden="true"
        >
          {fadeIn > 0 && <line x1={start} y1={94} x2={start + fadeIn} y2={22} />}
          {fadeOut > 0 && <line x1={end - fadeOut} y1={22} x2={end} y2={94} />}
        </svg>
      )}
      {(['start', 'end'] as const).map((edge) => (
        <Handle
          key={edge}
          name={edge}
          label={`Trim ${edge}`}
          title={`Trim ${edge} · Shift for precision`}
        />
      ))}
      {canFade &&
        (['in', 'out'] as const).map((edge) => (
          <Handle
            key={edge}
            name={edge}
            label={`Fade ${edge}`}
            title={`Fade ${edge} · Shift for precision · Double-click to reset`}
          />
        ))}
    </>
  );
};
