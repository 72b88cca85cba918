/*
 * Shows the clip that is selected on the timeline, with controls for its speed, its stabilizing
 * and its removal. The clip is looked up in the given edit by the store's selected id, and a
 * placeholder stands in where none is found. The slow motion button, the presets and the slider
 * share one setter, which hands the change to the studio's editing. Replacing a shot only sets a
 * flag in the store here.
 */
import './inspector.css';
import { ArrowLeftRight, Gauge, Sparkles, Trash2 } from 'lucide-react';
import type { ReactNode } from 'react';
import { Choice } from '../../ui/kit/choice.tsx';
import { Button } from '../../ui/kit/controls.tsx';
import { Slider } from '../../ui/kit/slider.tsx';
import { Toggle } from '../../ui/kit/toggle.tsx';
import { useStudio, useStudioState } from '../context.ts';
import { setClipSpeed, setClipStabilize } from '../model/clip-edits.ts';
import type { StudioClip, StudioEdit } from '../model/edit.ts';
import { formatSpeed, formatStudioSeconds } from '../model/labels.ts';

const SPEED_PRESETS = [0.25, 0.5, 0.75, 1, 1.5, 2].map((value) => ({ value, label: `${value}x` }));
/**
 * How near a speed must be to a preset to mark it: 1.005 marks 1x, 1.02 marks none.
 */
const SAME_SPEED = 0.01;
/**
 * Also one of the presets, so slow motion marks 0.5x among them.
 */
const SLOW_MOTION = 0.5;
const SLIDER = { min: 0.1, max: 2, step: 0.05 };

const speedNote = (speed: number): string => {
  if (speed === 1) return 'Original speed';
  return speed < 1 ? 'Slower · the moment breathes' : 'Faster · energy jump';
};

/**
 * The frame that the inspector's sections share; `more` stands inside the heading, after the
 * title.
 */
const Part = ({
  title,
  more,
  children,
}: {
  title: string;
  more?: ReactNode;
  children: ReactNode;
}) => (
  <section>
    <h3 className="caps">
      {title}
      {more}
    </h3>
    {children}
  </section>
);

const NothingSelected = () => (
  <aside className="studio-inspector" data-empty="true">
    <Sparkles aria-hidden="true" />
    <h2>Nothing selected</h2>
    <p>Click a clip in the timeline to fine-tune it.</p>
  </aside>
);

/**
 * Slow motion switches between two fixed speeds and does not remember the one before: a clip at
 * 0.75 goes to 0.5, and with the next click to 1.
 */
const QuickActions = ({
  clip,
  onSpeed,
}: {
  clip: StudioClip;
  onSpeed: (speed: number) => void;
}) => {
  const { state } = useStudio();
  // The media panel reads the same flag, and offers its shots for swapping in while it is set.
  const isReplacing = useStudioState((studio) => studio.isReplacing);
  const isSlow = clip.speed === SLOW_MOTION;
  return (
    <Part title="Quick actions">
      <div className="studio-quick">
        <Button
          title="Half-speed slow motion"
          aria-pressed={isSlow}
          onClick={() => onSpeed(isSlow ? 1 : SLOW_MOTION)}
        >
          <Gauge aria-hidden="true" />
          Slow motion
        </Button>
        <Button
          title="Pick a different shot for this moment"
          aria-pressed={isReplacing}
          onClick={() => state.setState({ isReplacing: !isReplacing })}
        >
          <ArrowLeftRight aria-hidden="true" />
          Replace shot
        </Button>
      </div>
      {isReplacing && <p className="studio-hint">Choose a shot on the left to fill this moment.</p>}
    </Part>
  );
};

/**
 * A clip may be faster than the slider reaches. At speed 3 the slider stands at 2 and no preset is
 * marked, but the clip keeps its 3 until one of the controls is used.
 */
const Speed = ({ speed, onSpeed }: { speed: number; onSpeed: (speed: number) => void }) => {
  const preset = SPEED_PRESETS.find(({ value }) => Math.abs(value - speed) < SAME_SPEED);
  return (
    <Part title="Speed" more={<output>{formatSpeed(speed)}x</output>}>
      <Choice
        label="Speed presets"
        size="small"
        options={SPEED_PRESETS}
        chosen={preset?.value ?? null}
        onChoose={onSpeed}
      />
      <Slider label="Speed" {...SLIDER} value={Math.min(SLIDER.max, speed)} onChange={onSpeed} />
      <p>{speedNote(speed)}</p>
    </Part>
  );
};

/**
 * What a clip uses of its source is its time on screen multiplied by its speed: 4 seconds on
 * screen take 2 seconds of footage at 0.5, and 8 seconds at 2.
 */
const Timing = ({ clip }: { clip: StudioClip }) => {
  const facts = {
    'On screen': formatStudioSeconds(clip.dur),
    'Source in': `${clip.in.toFixed(2)}s`,
    Uses: formatStudioSeconds(clip.dur * clip.speed),
    Speed: `${formatSpeed(clip.speed)}x`,
  };
  return (
    <Part title="Timing">
      <dl className="tabular">
        {Object.entries(facts).map(([name, value]) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </Part>
  );
};

/** What the selected clip is like, and what can be done with it. */
export const Inspector = ({ edit }: { edit: StudioEdit }) => {
  const { editing, removeSelected } = useStudio();
  const selectedId = useStudioState((state) => state.selectedId);
  // Without a selection, or with the id of a clip that has left the edit, this is -1 and there is
  // no clip at that place.
  const index = edit.clips.findIndex(({ id }) => id === selectedId);
  const clip = edit.clips[index];
  if (!clip) return <NothingSelected />;
  const { id, name, dur, speed, stabilize } = clip;
  // The key is made of the property and the clip, so all steps of one drag on the slider carry the
  // same key, and those of another clip a different one. Stabilizing passes no key.
  const setSpeed = (wanted: number) => editing.edit(setClipSpeed(id, wanted), `speed:${id}`);
  return (
    <aside className="studio-inspector">
      <header>
        <h2 title={name}>{name}</h2>
        <p className="tabular">
          Shot {index + 1} of {edit.clips.length} · {formatStudioSeconds(dur)} on screen
        </p>
      </header>
      <QuickActions clip={clip} onSpeed={setSpeed} />
      <Speed speed={speed} onSpeed={setSpeed} />
      <Part title="Enhance">
        {/* biome-ignore lint/a11y/noLabelWithoutControl: the switch is one */}
        <label>
          Stabilize shot
          <Toggle
            label="Stabilize shot"
            on={stabilize}
            onChange={(on) => editing.edit(setClipStabilize(id, on))}
          />
        </label>
      </Part>
      <Timing clip={clip} />
      <Button kind="danger" onClick={removeSelected}>
        <Trash2 aria-hidden="true" />
        Remove from film
      </Button>
    </aside>
  );
};
