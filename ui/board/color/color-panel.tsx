/*
 * Draws the panel for one shot's colours and ties its sliders, buttons and keys to the board's
 * colour state. That state holds only the shot's name; the entry and its stored grade are looked
 * up in the film, so the panel follows edits made elsewhere, undo included. The panel keeps no
 * grade of its own: a slider sends the whole grade with one value replaced, and the new value
 * comes back through the film's edits.
 */
import './color-panel.css';
import { X } from 'lucide-react';
import { useEffect } from 'react';
import { useStore } from 'zustand';
import { normalizeColor } from '../../../common/picture/color-grade.ts';
import { Button } from '../../kit/controls.tsx';
import { DockPanel } from '../../kit/dock-panel.tsx';
import { listenToKeys } from '../../shared/keyboard.ts';
import type { Board } from '../board.ts';
import { useBoard, useFilm, useShownFilm } from '../context.ts';
import { COLOR_GROUPS } from '../model/color-controls.ts';
import { sourceOfRow } from '../model/shot-picture.ts';
import { rowSettingsKey } from '../model/shot-settings.ts';
import { ColorSliderRow } from './color-slider.tsx';
import type { ShotColors } from './shot-colors.ts';

/**
 * Range inputs are left out, so the keys still copy and paste colours while a slider has the
 * focus.
 */
const TYPES_TEXT = 'textarea, [contenteditable], input:not([type="range"])';

/** Copies and pastes colours by the usual keys, until the returned function is called. */
const followKeys = ({ colors, canvas }: Board): (() => void) => {
  const { copy, paste, state } = colors;
  const press = (event: KeyboardEvent) => {
    const { code, key, target } = event;
    if (!(event.metaKey || event.ctrlKey) || event.altKey || event.shiftKey) return;
    if (target instanceof Element && target.matches(TYPES_TEXT)) return;
    // The letter depends on the keyboard layout and the code on the key's place, so a Cyrillic
    // layout, which types no Latin c there, works too.
    const isCopy = key.toLowerCase() === 'c' || code === 'KeyC';
    const isPaste = key.toLowerCase() === 'v' || code === 'KeyV';
    // With no colours copied, the paste key is left to the browser, as preventDefault is not
    // reached.
    if (!isCopy && !(isPaste && state.getState().copied)) return;
    event.preventDefault();
    (isCopy ? copy : paste)();
  };
  return listenToKeys(() => canvas.current, press);
};

/** Shows the shot as it was filmed while it is held. */
const OriginalButton = ({ compare, state }: ShotColors) => {
  const isComparing = useStore(state, (colors) => colors.isComparing);
  const begin = () => compare(true);
  // May come several times for one press, say on release and again on blur; compare ignores a
  // value that it already has.
  const end = () => compare(false);
  return (
    <Button
      size="small"
      aria-pressed={isComparing}
      onPointerDown={begin}
      onPointerUp={end}
      onPointerLeave={end}
      onPointerCancel={end}
      onBlur={end}
      onKeyDown={(event) => {
        // A held key repeats this event, and the repeats change nothing, since comparing is
        // already on.
        if (event.key !== ' ' && event.key !== 'Enter') return;
        // The space bar would play the film.
        event.preventDefault();
        begin();
      }}
      onKeyUp={end}
    >
      Original
    </Button>
  );
};

interface Props {
  onClose: () => void;
  /** Goes on to the film's rounds. */
  onRounds: () => void;
}

/** The colours of one shot, to be changed with the result in the monitor. */
export const ShotColorPanel = ({ onClose, onRounds }: Props) => {
  const board = useBoard();
  const { colors } = board;
  const { shot: name, copied, isAnalyzing } = useStore(colors.state);
  const source = useShownFilm((film) => film.source);
  const shot = useShownFilm(({ entries }) => entries.find((entry) => entry.name === name));
  // Undefined when no shot is open or it has left the film; the lookup below then finds no stored
  // colours.
  const key = shot && rowSettingsKey(source, shot.rawRow);
  const stored = useFilm(({ boardEdits }) => (key ? boardEdits.shotColors?.[key] : undefined));
  // Fills in what is not stored, so each slider has a value even for a shot that was never
  // coloured.
  const grade = normalizeColor(stored);
  // Has to stand before the early return, as React needs the same hooks in the same order at each
  // draw. The function that followKeys returns stops the listening when the panel goes.
  useEffect(() => followKeys(board), [board]);
  if (!shot) return null;

  const file = sourceOfRow(source, shot.rawRow).name;
  // Takes the groups by position: the first fills one side, the second stands above the buttons,
  // and a third would not be drawn.
  const [light, color] = COLOR_GROUPS.map(({ label, controls }) => (
    <section key={label} aria-label={label}>
      <h3>{label}</h3>
      {controls.map((id) => (
        <ColorSliderRow
          key={id}
          id={id}
          value={grade[id]}
          onBeginChange={colors.beginChange}
          onChange={(value) => colors.change({ ...grade, [id]: value })}
        />
      ))}
    </section>
  ));
  return (
    <DockPanel title="Color" aria-label="Shot color" onClose={onClose}>
      <div className="vel-colorhead">
        <span className="vel-colorshot" title={file}>
          <span>{file}</span>
          <button type="button" title="Close color" aria-label="Close color" onClick={onRounds}>
            <X aria-hidden="true" />
          </button>
        </span>
        <Button size="small" disabled={isAnalyzing} onClick={() => void colors.autoColor()}>
          {isAnalyzing ? 'Analyzing…' : 'Auto Color'}
        </Button>
      </div>
      <div className="vel-colorbody">
        {light}
        <div>
          {color}
          <div className="vel-coloractions">
            <OriginalButton {...colors} />
            <Button size="small" onClick={colors.reset}>
              Reset
            </Button>
            <Button size="small" onClick={colors.copy}>
              Copy
            </Button>
            <Button size="small" disabled={!copied} onClick={colors.paste}>
              Paste
            </Button>
          </div>
        </div>
      </div>
    </DockPanel>
  );
};
